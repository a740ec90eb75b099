#include "Debug/KRCheatManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRCheatManager)

bool GCheatTurboProductionMode = false;
bool GCheatNoMessages = false;
