#include "Hologram/KRHologram.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRHologram)
