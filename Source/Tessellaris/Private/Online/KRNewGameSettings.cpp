#include "Online/KRNewGameSettings.h"

#include "Engine/World.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRNewGameSettings )
