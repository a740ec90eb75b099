#include "Representation/KRDroneRepresentation.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDroneRepresentation )
