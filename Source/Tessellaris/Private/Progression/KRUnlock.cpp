/*
 * Unlock fires OnUnlock and then does everything Apply does, while Apply can also run alone;
 * ApplyEffect takes a reference and so needs a non-null subsystem.
 */
#include "Progression/KRUnlock.h"

#include "Progression/KRUnlockSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRUnlock )

bool UKRUnlock::IsRepeatPurchasesAllowed_Implementation() const { return false; }

void UKRUnlock::Unlock( AKRUnlockSubsystem* unlockSubsystem )
{
	OnUnlock( unlockSubsystem );
	Apply( unlockSubsystem );
}

void UKRUnlock::Apply( AKRUnlockSubsystem* unlockSubsystem )
{
	OnApply( unlockSubsystem );
	if( unlockSubsystem )
	{
		ApplyEffect( *unlockSubsystem );
	}
}
