#include "WheeledVehicles/KRDockingStationInfo.h"

#include "Buildables/KRBuildable.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRDockingStationInfo)
