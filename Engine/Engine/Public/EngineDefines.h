#pragma once

/** The largest extent of a world, in centimetres. */
#define WORLD_MAX 8796093022208.0
#define HALF_WORLD_MAX (WORLD_MAX * 0.5)
#define HALF_WORLD_MAX1 (HALF_WORLD_MAX - 1.0)
