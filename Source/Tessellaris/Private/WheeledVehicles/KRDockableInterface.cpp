#include "WheeledVehicles/KRDockableInterface.h"

#include "Buildables/KRBuildableDockingStation.h"
#include "Inventory/KRInventoryComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDockableInterface )
