#pragma once

#include "Blueprint/UserWidget.h"
#include "SkipLandingPrompt.generated.h"

class UInputAction;
class UInputMappingContext;

/** Tells a player in the starting pod how to skip the landing, and takes the key for it. It goes away when the landing can no longer be skipped. */
UCLASS()
class SAMPLECONTENT_API USkipLandingPrompt : public UUserWidget
{
	GENERATED_BODY()

protected:
	void NativeConstruct() override;
	void NativeDestruct() override;

private:
	UFUNCTION()
	void OnIntroSequenceStateUpdated();

	/** The skip is held for as long as this action is triggered. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputAction> mSkipAction;

	/** Bound while the prompt is on the screen. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContext;
};
