#include "Power/KRBuildableLightSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableLightSettings )
