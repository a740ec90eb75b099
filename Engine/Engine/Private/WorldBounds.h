#pragma once

class AActor;

namespace WorldBounds
{
	/** Tells an actor below the world's KillZ that it has fallen out of the world. Returns whether it is still in the world. */
	bool CheckStillInWorld(AActor& Actor);
}
