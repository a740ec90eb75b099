#include "Buildables/KRBuildableLightSource.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRBuildableLightSource)
