#include "WheeledVehicles/KRUseState_Vehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRUseState_Vehicle )
