#include "Progression/KRSchematicManager.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRSchematicManager)

AKRSchematicManager* AKRSchematicManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mSchematicManager ); }

AKRSchematicManager* AKRSchematicManager::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mSchematicManager );
}
