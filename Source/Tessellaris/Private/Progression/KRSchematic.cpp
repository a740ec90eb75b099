#include "Progression/KRSchematic.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRSchematic)
