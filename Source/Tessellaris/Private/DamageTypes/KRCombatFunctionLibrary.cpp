#include "DamageTypes/KRCombatFunctionLibrary.h"

#include "Character/KRCharacterBase.h"
#include "GameFramework/Controller.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCombatFunctionLibrary )

AKRCharacterBase* UKRCombatFunctionLibrary::TryGetCharacterFromDamageCauser( AActor* damageCauser )
{
	if( !IsValid( damageCauser ) )
	{
		return nullptr;
	}
	if( AKRCharacterBase* const Character = Cast<AKRCharacterBase>( damageCauser ) )
	{
		return Character;
	}
	const AController* const Controller = Cast<AController>( damageCauser );
	return Cast<AKRCharacterBase>( Controller ? Controller->GetPawn() : damageCauser->GetInstigator() );
}
