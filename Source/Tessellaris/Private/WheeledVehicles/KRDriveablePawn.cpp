#include "WheeledVehicles/KRDriveablePawn.h"

#include "Character/KRCharacterPlayer.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRDriveablePawn)
