#pragma once

#include "Components/Widget.h"
#include "KRLoadingScreen.generated.h"

class SKRMinimalLoadingScreen;

/** The minimal loading screen, with a status line that content sets. */
UCLASS()
class TESSELLARIS_API UKRLoadingScreen : public UWidget
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintCallable, Category = "Loading Screen" )
	void SetStatusText( const FText& inText );

	void SynchronizeProperties() override;
	void ReleaseSlateResources( bool releaseChildren ) override;

protected:
	TSharedRef<SWidget> RebuildWidget() override;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Loading Screen" )
	FText mStatusText;

private:
	/** Null unless the widget has been built. */
	TSharedPtr<SKRMinimalLoadingScreen> mLoadingScreen;
};
