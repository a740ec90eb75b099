#include "Player/KRPlayerSettings.h"

#include "Progression/KRRecipe.h"
#include "Resources/KRItemDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPlayerSettings )
