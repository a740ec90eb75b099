/*
 * Asks the owning creature controller to update its state after a sensed stimulus has expired; an
 * owner of another class leaves mOwningController null, and nothing follows.
 */
#include "AI/KRAIPerceptionComponent.h"

#include "Creature/KRCreatureController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAIPerceptionComponent )

void UKRAIPerceptionComponent::OnRegister()
{
	Super::OnRegister();
	mOwningController = Cast<AKRCreatureController>( GetOwner() );
}

void UKRAIPerceptionComponent::HandleExpiredStimulus( FAIStimulus& stimulusStore )
{
	Super::HandleExpiredStimulus( stimulusStore );
	if( mOwningController )
	{
		mOwningController->TriggerStateUpdate( false );
	}
}
