#include "Blueprints/KRBlueprintTypes.h"

#include "GameFramework/Pawn.h"
#include "InstanceData.h"
#include "Progression/KRRecipe.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBlueprintTypes )
