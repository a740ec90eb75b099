#pragma once

#include "Templates/TypeHash.h"

#include <cstdlib>

/** Returns the seed of a random test: the given one, or another for each number in the environment variable TEST_SEED. */
inline int32 SeedOf(int32 Seed)
{
	const char* const Wanted = std::getenv("TEST_SEED");
	return Wanted ? static_cast<int32>(HashCombine(Seed, std::atoi(Wanted))) : Seed;
}
