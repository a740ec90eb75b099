#include "Buildables/KRBuildablePowerTower.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePowerTower )
