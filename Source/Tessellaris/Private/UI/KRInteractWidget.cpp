#include "UI/KRInteractWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRInteractWidget )
