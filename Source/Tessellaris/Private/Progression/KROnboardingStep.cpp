/*
 * Returns the onboarding step assets as LoadAssetsOfClass delivers them, without sorting.
 */
#include "Progression/KROnboardingStep.h"

#include "LoadAssets.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KROnboardingStep )

TArray<UKROnboardingStep*> UKROnboardingStep::GetAllOnboardingStepAssets() { return LoadAssetsOfClass<UKROnboardingStep>(); }
