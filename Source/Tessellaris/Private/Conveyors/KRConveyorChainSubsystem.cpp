#include "Conveyors/KRConveyorChainSubsystem.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRConveyorChainSubsystem)

AKRConveyorChainSubsystem* AKRConveyorChainSubsystem::Get( UWorld* world )
{
	return AKRGameState::FindSubsystem( world, &AKRGameState::mConveyorChainSubsystem );
}

AKRConveyorChainSubsystem* AKRConveyorChainSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mConveyorChainSubsystem );
}
