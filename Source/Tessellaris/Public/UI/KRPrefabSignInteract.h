#pragma once

#include "UI/KRInteractWidget.h"
#include "UObject/SoftObjectPtr.h"
#include "KRPrefabSignInteract.generated.h"

/** The window in which a player chooses the layout of a sign. */
UCLASS()
class TESSELLARIS_API UKRPrefabSignInteract : public UKRInteractWidget
{
	GENERATED_BODY()

public:
	/** Replaces the list with the layouts that the sign's type allows. Leaves it alone without a sign, and for a sign without a type. */
	UFUNCTION( BlueprintCallable, Category = "Sign" )
	void GetAvailablePrefabLayouts( TArray<TSoftClassPtr<UUserWidget>>& out_prefabLayouts ) const;

	// These three change nothing: content edits the sign's data itself, and sends it.
	UFUNCTION( BlueprintCallable, Category = "Sign" )
	void SetPrefabLayout( TSubclassOf<UUserWidget> prefabLayout ) {}
	UFUNCTION( BlueprintCallable, Category = "Sign" )
	void SetElementText( const FString& elementName, const FString& newText ) {}
	UFUNCTION( BlueprintCallable, Category = "Sign" )
	void SetElementIconID( const FString& elementName, int32 iconID ) {}

protected:
	/** The sign that is edited, which implements IKRSignInterface. No code of the game sets it. */
	TWeakObjectPtr<UObject> mSign;
};
