/*
 * Has the native gameplay tags initialized whenever an onboarding settings object is constructed.
 */
#include "Progression/KROnboardingSettings.h"

#include "KRGameplayTags.h"
#include "Progression/KROnboardingStep.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KROnboardingSettings )

UKROnboardingSettings::UKROnboardingSettings() { FKRGameplayTags::InitializeNativeTags(); }
