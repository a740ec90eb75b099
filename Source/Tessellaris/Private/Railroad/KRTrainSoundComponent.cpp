#include "Railroad/KRTrainSoundComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRTrainSoundComponent)

void UKRTrainSoundComponent::RestartSounds_Implementation() {}
