#include "Representation/KRActorRepresentationManager.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRActorRepresentationManager)

AKRActorRepresentationManager* AKRActorRepresentationManager::Get( UWorld* world )
{
	return AKRGameState::FindSubsystem( world, &AKRGameState::mActorRepresentationManager );
}

AKRActorRepresentationManager* AKRActorRepresentationManager::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mActorRepresentationManager );
}
