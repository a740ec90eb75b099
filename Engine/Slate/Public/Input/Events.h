#pragma once

#include "InputCoreTypes.h"

/** A key that went down or up. */
struct FKeyEvent
{
	FKeyEvent() = default;
	explicit FKeyEvent(const FKey InKey)
		: Key(InKey)
	{}

	FKey GetKey() const { return Key; }

private:
	FKey Key;
};
