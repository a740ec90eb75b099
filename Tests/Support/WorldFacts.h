#pragma once

#include "CoreMinimal.h"

#include <set>
#include <string>

class UWorld;

/** What all machines of a game must know alike, with a line for each fact. */
using FFacts = std::multiset<std::string>;

/** Returns what stands in a world and how it is set up, and which schematics are purchased. With an area, only the buildings in it. */
FFacts CollectFacts(UWorld* World, const FBox* Area = nullptr);

/** Returns what the server has put on the map and the compass of a world's players, wherever it is. */
FFacts CollectMapFacts(UWorld* World);

/** Returns the facts that the others lack. */
FFacts Without(const FFacts& Facts, const FFacts& Others);
