#include "UI/KRGameUI.h"

#include "Player/KRPlayerState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRGameUI)
