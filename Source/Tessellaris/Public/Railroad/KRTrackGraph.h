#pragma once

#include "CoreMinimal.h"
#include "Templates/SharedPointer.h"
#include "UObject/Class.h"
#include "KRTrackGraph.generated.h"

class AKRBuildableRailroadTrack;
class UKRPowerConnectionComponent;
struct FKRRailroadSignalBlock;

/** The tracks that are connected to each other, through joined ends or because they cross. The railroad subsystem of the server keeps the graphs. */
USTRUCT()
struct TESSELLARIS_API FTrackGraph
{
	GENERATED_BODY()

	/** The tracks in the order in which they were added. */
	UPROPERTY()
	TArray<TObjectPtr<AKRBuildableRailroadTrack>> Tracks;

	/** The only owners of the graph's signal blocks. */
	TArray<TSharedPtr<FKRRailroadSignalBlock>> SignalBlocks;

	/** The hidden power connection to which the locomotives and the station platforms of the graph are joined. */
	UPROPERTY()
	TObjectPtr<UKRPowerConnectionComponent> ThirdRail;

	/** Whether the graph may have fallen apart. */
	uint8 NeedsFullRebuild : 1 = true;

	/** Whether the signal blocks, and what refers to the graph by its ID, must be updated. */
	uint8 HasChanged : 1 = false;
};
