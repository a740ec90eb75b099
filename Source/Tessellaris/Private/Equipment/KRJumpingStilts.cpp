#include "Equipment/KRJumpingStilts.h"

#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRJumpingStilts )

void AKRJumpingStilts::Equip( AKRCharacterPlayer* character )
{
	Super::Equip( character );
	if( UKRCharacterMovementComponent* const Movement = character ? character->GetKRMovementComponent() : nullptr )
	{
		Movement->SetCachedJumpingStilts( this );
	}
}
