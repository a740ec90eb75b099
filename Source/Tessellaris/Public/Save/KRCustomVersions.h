#pragma once

#include "CoreTypes.h"
#include "Misc/Guid.h"

/** The version of the game's own objects, also outside of saves. */
struct TESSELLARIS_API FTessellarisCustomVersion
{
	static constexpr int32 LatestVersion = 28;
	static const FGuid GUID;
};

/** The version of what a save holds. */
struct TESSELLARIS_API FSaveCustomVersion
{
	static constexpr int32 LatestVersion = 46;

	// The versions that changed how a save is built. What changed within an object, the object knows.
	static constexpr int32 CompressedBody = 21;
	static constexpr int32 LevelRecords = 29; // before, one table held all objects
	static constexpr int32 PresentEngine = 37; // before, the engine's previous generation wrote the objects
	static constexpr int32 DataWithVersion = 38; // each object's data tells its own version, and a save tells of its world's cells
	static constexpr int32 LongCounts = 41; // bodies and blobs count their bytes in 64 bits

	static const FGuid GUID;
};
