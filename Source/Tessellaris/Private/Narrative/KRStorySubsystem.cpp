#include "Narrative/KRStorySubsystem.h"

#include "KRGameState.h"
#include "Narrative/KRMessage.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRStorySubsystem)

AKRStorySubsystem* AKRStorySubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mStorySubsystem ); }

AKRStorySubsystem* AKRStorySubsystem::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mStorySubsystem ); }
