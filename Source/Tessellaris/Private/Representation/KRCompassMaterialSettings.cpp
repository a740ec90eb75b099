#include "Representation/KRCompassMaterialSettings.h"

#include "Engine/Texture2D.h"
#include "Materials/MaterialInterface.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCompassMaterialSettings )
