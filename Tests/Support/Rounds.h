#pragma once

#include "SeedOf.h"

/** Returns a number from the environment, or the default if the variable is not set. */
inline int32 NumberOf(const char* Variable, int32 Default)
{
	const char* const Wanted = std::getenv(Variable);
	return Wanted ? std::atoi(Wanted) : Default;
}

/**
 * The rounds of a random play: as many as its short form has, from round 0 on. The environment variable TEST_ROUNDS sets another number of them, and
 * TEST_FIRST_ROUND another one to begin with. Each round takes its seeds from SeedOf, so the same TEST_SEED plays it again.
 */
struct FRounds
{
	explicit FRounds(int32 ShortForm)
		: First(NumberOf("TEST_FIRST_ROUND", 0))
		, Num(NumberOf("TEST_ROUNDS", ShortForm))
		, End(First + Num)
	{}

	const int32 First, Num, End;
};
