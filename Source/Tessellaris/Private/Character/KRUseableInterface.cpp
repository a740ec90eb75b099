#include "Character/KRUseableInterface.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/PrimitiveComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRUseableInterface )
