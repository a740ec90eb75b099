#pragma once

#include "UObject/ObjectMacros.h"

/**
 * Marks a function that a game's cheat board lists. The game asks this of its engine, which leaves the bit unused otherwise.
 * The specifier CheatBoard of UFUNCTION sets it; a header that uses the specifier includes this one.
 */
inline constexpr EFunctionFlags FUNC_CheatBoard = static_cast<EFunctionFlags>(0x00000010);
