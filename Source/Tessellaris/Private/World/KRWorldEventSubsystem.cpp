#include "World/KRWorldEventSubsystem.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRWorldEventSubsystem)

AKRWorldEventSubsystem* AKRWorldEventSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mWorldEventSubsystem ); }

AKRWorldEventSubsystem* AKRWorldEventSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mWorldEventSubsystem );
}
