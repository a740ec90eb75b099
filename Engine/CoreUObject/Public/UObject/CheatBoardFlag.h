#pragma once

#include "UObject/ObjectMacros.h"

/**
 * Marks a function that a game's cheat board lists. The engine itself does not use this bit.
 * The specifier CheatBoard of UFUNCTION sets it. A header with that specifier must include this one.
 */
inline constexpr EFunctionFlags FUNC_CheatBoard = static_cast<EFunctionFlags>(0x00000010);
