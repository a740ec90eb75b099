#include "WheeledVehicles/KRVehicle.h"

#include "Hologram/KRHologram.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRVehicle)
