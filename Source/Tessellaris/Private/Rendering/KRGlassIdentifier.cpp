#include "Rendering/KRGlassIdentifier.h"

#include "Materials/MaterialInterface.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGlassIdentifier )
