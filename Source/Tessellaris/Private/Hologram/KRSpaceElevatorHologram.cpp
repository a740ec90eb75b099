/*
 * Adds one rule to the inherited placement checks: once the game state reports a space elevator as
 * built, another is disqualified. Without a matching game state, the rule is skipped.
 */
#include "Hologram/KRSpaceElevatorHologram.h"

#include "Engine/World.h"
#include "Hologram/KRFactoryDisqualifiers.h"
#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSpaceElevatorHologram )

void AKRSpaceElevatorHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();

	const AKRGameState* const GameState = GetWorld()->GetGameState<AKRGameState>();
	if( GameState && GameState->IsSpaceElevatorBuilt() )
	{
		AddConstructDisqualifier( UKRCDUniqueBuilding::StaticClass() );
	}
}
