#include "Character/KRCharacterAnimInstance.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRCharacterAnimInstance)

void UKRCharacterAnimInstance::OnAnyDamageTaken_Implementation() {}
void UKRCharacterAnimInstance::OnPointDamageTaken_Implementation( FVector shootDirection ) {}
void UKRCharacterAnimInstance::OnRadialDamageTaken_Implementation() {}
