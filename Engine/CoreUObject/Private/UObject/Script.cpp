/*
 * Gives each thread its own tracker, created on its first call.
 */
#include "UObject/Script.h"

FBlueprintContextTracker& FBlueprintContextTracker::Get()
{
	static thread_local FBlueprintContextTracker Tracker;
	return Tracker;
}
