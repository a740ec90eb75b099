/*
 * Lasts as long as one montage: without a montage it succeeds at once, otherwise the authority
 * finishes it when that montage ends, as failed if interrupted.
 */
#include "Creature/KRCreatureActionAnimated.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureActionAnimated )

void UKRCreatureActionAnimated::PerformAction_Implementation()
{
	if( !mActionMontage )
	{
		FinishAction( true );
	}
	else if( mAutoStartAnimation )
	{
		StartActionAnimation( mActionMontage, true, true );
	}
}

void UKRCreatureActionAnimated::OnAnimationFinished_Implementation( UAnimMontage* montage, bool wasInterrupted )
{
	if( HasAuthority() && montage == mActionMontage )
	{
		FinishAction( !wasInterrupted );
	}
}
