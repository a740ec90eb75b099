/*
 * Gives an interrupt test its creature and controller in typed form, set from the general pawn and
 * controller.
 */
#include "Creature/KRCreatureInterruptTest.h"

#include "Creature/KRCreatureController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureInterruptTest )

void UKRCreatureInterruptTest::Initialize( APawn* pawn, AController* controller, UKRAction* ownerAction )
{
	Super::Initialize( pawn, controller, ownerAction );
	// A pawn or controller of another class ends up as null here.
	Initialize( Cast<AKRCreature>( pawn ), Cast<AKRCreatureController>( controller ) );
}

void UKRCreatureInterruptTest::Initialize( AKRCreature* creature, AKRCreatureController* creatureController )
{
	mCreature = creature;
	mCreatureController = creatureController;
}
