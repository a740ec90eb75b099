#include "Signs/KRSignSubsystem.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRSignSubsystem)

AKRSignSubsystem* AKRSignSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mSignSubsystem ); }

AKRSignSubsystem* AKRSignSubsystem::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mSignSubsystem ); }
