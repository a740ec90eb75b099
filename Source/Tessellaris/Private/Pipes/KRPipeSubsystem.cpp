#include "Pipes/KRPipeSubsystem.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRPipeSubsystem)

AKRPipeSubsystem* AKRPipeSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mPipeSubsystem ); }

AKRPipeSubsystem* AKRPipeSubsystem::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mPipeSubsystem ); }
