#include "Map/KRMapManager.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRMapManager)

AKRMapManager* AKRMapManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mMapManager ); }

AKRMapManager* AKRMapManager::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mMapManager ); }
