#include "Buildables/KRTriggerBoxTemplate.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTriggerBoxTemplate )
