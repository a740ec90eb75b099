/*
 * Completes a miner's cycles by a repeating timer, only on the machine of the player who holds it.
 */
#include "MiningEvents.h"

#include "Engine/World.h"
#include "Equipment/KRResourceMiner.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( MiningEvents )

void UMiningEvents::StartStriking( AKRResourceMiner* miner )
{
	if( miner->IsLocalInstigator() )
	{
		constexpr float StrikeDuration = 3.1f; // Just longer than a cycle, so that the miner takes each report.
		FTimerHandle Strikes;
		miner->GetWorldTimerManager().SetTimer( Strikes, miner, &AKRResourceMiner::LocalCompleteMiningCycle, StrikeDuration, true );
	}
}

void UMiningEvents::StopStriking( AKRResourceMiner* miner, AKRResourceNode* oldResourceNode )
{
	// StartStriking does not keep its timer handle, so the timer is cleared through its object,
	// together with any other timer bound to the miner.
	miner->GetWorldTimerManager().ClearAllTimersForObject( miner );
}
