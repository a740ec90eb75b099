#pragma once

#include "CoreTypes.h"

struct FGuid;

/** A version that the engine's main line gives assets. */
struct CORE_API FFortniteMainBranchObjectVersion
{
	enum Type
	{
		BeforeCustomVersionWasAdded = 0,
		FirstVersion,

		VersionPlusOne,
		LatestVersion = VersionPlusOne - 1
	};

	static const FGuid GUID;

	FFortniteMainBranchObjectVersion() = delete;
};
