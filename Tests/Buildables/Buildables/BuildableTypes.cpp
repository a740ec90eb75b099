#include "BuildableTypes.h"

#include "Conveyors/KRFactoryConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(BuildableTypes)
