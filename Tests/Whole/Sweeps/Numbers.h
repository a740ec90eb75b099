#pragma once

#include "Containers/UnrealString.h"

class UWorld;

/** Returns the paths of all numbers that are not finite, in the actors of a world and in their components; one in each line, and no more than twenty. */
FString FindInfiniteNumbers(UWorld* World);
