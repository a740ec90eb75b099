#include "Creature/KRCreatureController.h"
#include "Equipment/KREquipment.h"
#include "Character/KRCharacterPlayer.h"

AActor* AKRCreatureController::GetActualPerceivedActor( AActor* actor ) const
{
	if( const AController* const Controller = Cast<AController>( actor ) )
	{
		return Controller->GetPawn();
	}
	const AKREquipment* const Equipment = Cast<AKREquipment>( actor );
	return Equipment ? Equipment->GetInstigatorCharacter() : actor;
}

// TODO(AI): the choice of what is worth investigating.
bool AKRCreatureController::ShouldInvestigateStimulus( AActor* actor, const FAIStimulus& stimulus ) const { return false; }
bool AKRCreatureController::ShouldInvestigateNoise( AActor* actor, const FAIStimulus& stimulus ) const { return false; }
bool AKRCreatureController::GetStimulusLocationToInvestigate( FVector& out_location ) const { return false; }
bool AKRCreatureController::GetNearestAlertLocation( FVector& out_location ) const { return false; }
