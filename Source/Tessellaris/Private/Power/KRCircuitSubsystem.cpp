#include "Power/KRCircuitSubsystem.h"

#include "KRGameState.h"
#include "Power/KRCircuit.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRCircuitSubsystem)

AKRCircuitSubsystem* AKRCircuitSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mCircuitSubsystem ); }

AKRCircuitSubsystem* AKRCircuitSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mCircuitSubsystem );
}
