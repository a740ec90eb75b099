#include "Progression/KRRecipeManager.h"

#include "KRGameState.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRRecipeManager)

AKRRecipeManager* AKRRecipeManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mRecipeManager ); }

AKRRecipeManager* AKRRecipeManager::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mRecipeManager ); }

void AKRRecipeManager::NotifyGameStateReadyOnClient() { UE_LOG( LogSchematics, Verbose, TEXT( "The server tells of no recipes" ) ); }
