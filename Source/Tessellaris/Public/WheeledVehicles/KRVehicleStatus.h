#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KRVehicleStatus.generated.h"

/** Whether a wheeled vehicle gets on, or why not. */
UENUM( BlueprintType )
enum class EVehicleStatus : uint8
{
	VS_Operational,
	VS_OutOfFuel,
	VS_Deadlocked,
};

/** Whether a docking station can serve its vehicles. */
UENUM( BlueprintType )
enum class EDockingStationStatus : uint8
{
	DSS_Operational,
	/** The station's fuel does not suit every vehicle that docks there. */
	DSS_FuelTypeWarning,
};
