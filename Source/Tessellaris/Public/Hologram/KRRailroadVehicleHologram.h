#pragma once

#include "Hologram/KRVehicleHologram.h"
#include "KRRailroadVehicleHologram.generated.h"

/** Previews a railroad vehicle. */
UCLASS()
class TESSELLARIS_API AKRRailroadVehicleHologram : public AKRVehicleHologram
{
	GENERATED_BODY()

	// TODO(Hologram): standing the vehicle on the track under the aim, and coupling it to the vehicle beside it.
};
