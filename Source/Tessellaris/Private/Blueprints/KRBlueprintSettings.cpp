#include "Blueprints/KRBlueprintSettings.h"

#include "Progression/KRRecipe.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBlueprintSettings )
