#include "World/KRRadiationSettings.h"

#include "DamageTypes/KRDamageType.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRadiationSettings )
