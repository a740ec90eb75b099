#include "Character/KRCharacterAnimInstance.h"

#include "Character/KRAnimPlayer.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAnimPlayer )
#include UE_INLINE_GENERATED_CPP_BY_NAME(KRCharacterAnimInstance)

void UKRCharacterAnimInstance::OnAnyDamageTaken_Implementation() {}
void UKRCharacterAnimInstance::OnPointDamageTaken_Implementation( FVector shootDirection ) {}
void UKRCharacterAnimInstance::OnRadialDamageTaken_Implementation() {}
