/*
 * Passes a value through by reference, without copying or moving it.
 */
#pragma once

#include "Templates/UnrealTemplate.h"

/** Returns its argument. */
struct FIdentityFunctor
{
	template<typename T> FORCEINLINE T&& operator()(T&& Val) const { return static_cast<T&&>(Val); }
};
