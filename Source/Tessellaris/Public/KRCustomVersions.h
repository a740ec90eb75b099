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
	static const FGuid GUID;
};
