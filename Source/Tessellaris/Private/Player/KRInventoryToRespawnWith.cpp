#include "Player/KRInventoryToRespawnWith.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRInventoryToRespawnWith )
