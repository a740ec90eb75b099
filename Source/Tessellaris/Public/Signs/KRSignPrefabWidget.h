#pragma once

#include "Blueprint/UserWidget.h"
#include "Signs/KRSignData.h"
#include "KRSignPrefabWidget.generated.h"

class UImage;
class URichTextBlock;

/** One layout of a sign's face. Content designs it, and fills its elements from mPrefabSignData. */
UCLASS( Abstract )
class TESSELLARIS_API UKRSignPrefabWidget : public UUserWidget
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintCallable, Category = "Sign" )
	void SetNameToTextWidgetMap( const TMap<FString, URichTextBlock*>& nameToTextWidget ) { mNameToTextWidget = nameToTextWidget; }
	UFUNCTION( BlueprintCallable, Category = "Sign" )
	void SetNameToIconWidgetMap( const TMap<FString, UImage*>& nameToIconWidget ) { mNameToIconWidget = nameToIconWidget; }

	/** Shows or collapses the widget named "mBackground", if the layout has one. */
	UFUNCTION( BlueprintCallable, Category = "Sign" )
	void OnToggleBackground( bool show );

	/** Whether the layout shows an icon. One that does is never drawn as plain light. */
	UPROPERTY( EditDefaultsOnly, Category = "Sign" )
	bool bContainsIcon = false;

	/** The content that the widget shows. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Sign" )
	FPrefabSignData mPrefabSignData;

protected:
	UPROPERTY( BlueprintReadOnly, Category = "Sign" )
	TMap<FString, URichTextBlock*> mNameToTextWidget;

	UPROPERTY( BlueprintReadOnly, Category = "Sign" )
	TMap<FString, UImage*> mNameToIconWidget;
};
