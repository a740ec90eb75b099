#pragma once

#include "Engine/DeveloperSettings.h"
#include "GameplayTagContainer.h"
#include "UObject/SoftObjectPtr.h"
#include "KROnboardingSettings.generated.h"

class UKROnboardingStep;

/** The steps of the tutorial. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Onboarding Settings") )
class TESSELLARIS_API UKROnboardingSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	UKROnboardingSettings();

	/** The steps that the code completes, by their tags. */
	UPROPERTY( EditAnywhere, Config, Category = "Onboarding" )
	TMap<FGameplayTag, TSoftObjectPtr<UKROnboardingStep>> mOnboardingStepMapping;
};
