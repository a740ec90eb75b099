#pragma once

#include "CoreMinimal.h"

/** The console variables of lightweight buildings, as they are at one moment. */
struct TESSELLARIS_API FLightweightBuildableOptions
{
	static FLightweightBuildableOptions Read();

	/** Without management, every building is a full actor. */
	bool AllowManagement;
	float DefaultConverterRadius;

	bool ForceDisableTemporaries;
	bool ForceDisallowRefreshTemporaries;
	bool UsePool;
	int32 PreallocatePoolSize;
	int32 GrowPoolSize;

	// The pool lifts these three limits: with it, both budgets are unlimited and every frame culls.
	int32 MaxSpawnsPerSearch;
	int32 MaxDeletionsPerCull;
	float SecondsBetweenCulls;

	/** How many construction bundles of one player may have an unacknowledged chunk, and how many lightweights a chunk holds. */
	int32 MaxChunksInFlight;
	int32 MaxLightweightsPerChunk;
};
