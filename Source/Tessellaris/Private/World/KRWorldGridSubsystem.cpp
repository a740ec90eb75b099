#include "World/KRWorldGridSubsystem.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRWorldGridSubsystem)

AKRWorldGridSubsystem* AKRWorldGridSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mWorldGridSubsystem ); }

AKRWorldGridSubsystem* AKRWorldGridSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mWorldGridSubsystem );
}
