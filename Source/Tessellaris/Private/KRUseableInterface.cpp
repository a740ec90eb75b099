#include "KRUseableInterface.h"

#include "Components/PrimitiveComponent.h"
#include "KRCharacterPlayer.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRUseableInterface)
