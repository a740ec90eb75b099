#include "Factory/KRBuildEffectSettings.h"

#include "Factory/KRMaterialEffect_Build.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildEffectSettings )
