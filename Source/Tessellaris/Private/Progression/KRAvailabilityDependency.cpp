#include "Progression/KRAvailabilityDependency.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAvailabilityDependency )
