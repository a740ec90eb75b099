#include "Progression/KRResourceSinkSubsystem.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRResourceSinkSubsystem)

AKRResourceSinkSubsystem* AKRResourceSinkSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mResourceSinkSubsystem ); }

AKRResourceSinkSubsystem* AKRResourceSinkSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mResourceSinkSubsystem );
}
