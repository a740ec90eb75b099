#include "Creature/KRCreatureSubsystem.h"

#include "Creature/KRCreature.h"
#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRCreatureSubsystem)

AKRCreatureSubsystem* AKRCreatureSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mCreatureSubsystem ); }

AKRCreatureSubsystem* AKRCreatureSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mCreatureSubsystem );
}

bool AKRCreatureSubsystem::IsProtectedCreature( TSubclassOf<AKRCreature> creatureClass ) const { return mProtectedCreatures.Contains( creatureClass ); }
