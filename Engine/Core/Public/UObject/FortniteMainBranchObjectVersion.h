#pragma once

#include "CoreTypes.h"

struct FGuid;

/** A version of assets that the engine's main branch counts. */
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
