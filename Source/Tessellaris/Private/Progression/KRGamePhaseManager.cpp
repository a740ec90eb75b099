#include "Progression/KRGamePhaseManager.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRGamePhaseManager)

AKRGamePhaseManager* AKRGamePhaseManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mGamePhaseManager ); }

AKRGamePhaseManager* AKRGamePhaseManager::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mGamePhaseManager );
}
