#include "WheeledVehicles/KRVehicleSubsystem.h"

#include "KRGameState.h"
#include "WheeledVehicles/KRVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRVehicleSubsystem)

AKRVehicleSubsystem* AKRVehicleSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mVehicleSubsystem ); }

AKRVehicleSubsystem* AKRVehicleSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mVehicleSubsystem );
}
