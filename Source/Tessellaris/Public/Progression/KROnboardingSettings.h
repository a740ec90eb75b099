#pragma once

#include "Engine/DeveloperSettings.h"
#include "KROnboardingSettings.generated.h"

/** The steps of the tutorial. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Onboarding Settings") )
class TESSELLARIS_API UKROnboardingSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	UKROnboardingSettings();
};
