#pragma once

#include "Containers/ArrayView.h"
#include "CoreMinimal.h"

/** Returns the puns with which the in-world assistant answers a player who asks for one. */
TESSELLARIS_API TArrayView<const TCHAR* const> GetAssistantPuns();

/** Picks one of the puns at random, each with the same probability. */
TESSELLARIS_API const TCHAR* PickAssistantPun();
