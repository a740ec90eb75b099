#pragma once

#include "Containers/UnrealString.h"

class UWorld;

/** Returns the paths of all numbers that are not finite, in a world and its objects, such as components and circuits; one in each line, and no more than twenty. */
FString FindInfiniteNumbers(UWorld* World);
