#pragma once

class UWorld;

/** Logs reports about the sound components of a world, for those who look for leaked or misplaced sounds. */
struct AKAUDIO_API FAkComponentTracking
{
	/** Logs how many components there are and how many of them play, for each owning actor or for each class of owner. */
	static void TrackComponents(const UWorld* World, bool bByClass);

	/** Logs the components that belong to no actor, and those that are attached to nothing and were never moved from the origin. */
	static void TrackComponentsWithNoPositionOrOwner(const UWorld* World);
};
