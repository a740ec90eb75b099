/*
 * Looks up the creature at each animation update and counts alert and fight as threatened; without
 * a creature, the flag keeps its last value.
 */
#include "Creature/KRCreatureAnimInstance.h"

#include "Creature/KRCreature.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureAnimInstance )

void UKRCreatureAnimInstance::NativeUpdateAnimation( float deltaSeconds )
{
	Super::NativeUpdateAnimation( deltaSeconds );
	mCachedCreature = Cast<AKRCreature>( TryGetPawnOwner() );
	if( IsValid( mCachedCreature ) )
	{
		const ECreatureState State = mCachedCreature->GetCurrentBehaviorState();
		mIsThreatened = State == ECreatureState::CS_Alert || State == ECreatureState::CS_Fight;
	}
}
