#include "Progression/KRResearchManager.h"

#include "KRGameState.h"
#include "Progression/KRSchematic.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRResearchManager)

AKRResearchManager* AKRResearchManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mResearchManager ); }

AKRResearchManager* AKRResearchManager::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mResearchManager );
}
