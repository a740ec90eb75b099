#pragma once

#include "WheeledVehicles/KRVehicle.h"
#include "KRWheeledVehicle.generated.h"

/** A vehicle that drives on the ground. */
// TODO(WheeledVehicles): driving, fuel, paths and saving.
UCLASS()
class TESSELLARIS_API AKRWheeledVehicle : public AKRVehicle
{
	GENERATED_BODY()
};
