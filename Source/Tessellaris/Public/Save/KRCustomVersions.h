#pragma once

#include "CoreTypes.h"
#include "Misc/Guid.h"

/** The serialization version of the game's own objects, also used outside of saves. */
struct TESSELLARIS_API FTessellarisCustomVersion
{
	static constexpr int32 LatestVersion = 28;
	static const FGuid GUID;
};

/** The version of the save format. */
struct TESSELLARIS_API FSaveCustomVersion
{
	static constexpr int32 LatestVersion = 46;

	// The versions that changed the structure of a save. Changes within an object are handled by the object's class.
	static constexpr int32 CompressedBody = 21;
	static constexpr int32 LevelRecords = 29; // Before this, one table held all objects.
	static constexpr int32 PresentEngine = 37; // Before this, the engine's previous generation wrote the objects.
	static constexpr int32 DataWithVersion = 38; // Each object's data carries its own version, and a save describes its world's cells.
	static constexpr int32 LongCounts = 41; // The sizes of bodies and blobs are stored in 64 bits.

	static const FGuid GUID;
};
