#pragma once

#include "CoreMinimal.h"
#include "Inventory/ItemAmount.h"
#include "Templates/SubclassOf.h"

class AKRBuildable;
class AKRVehicle;
class UWorld;

/** A snapshot of how much has been built in a world. The maps and the lists are sorted with the largest number first. */
struct TESSELLARIS_API FFactoryStats
{
	/** Returns the snapshot as a block of text, with lengths in metres. */
	FString ToString() const;

	/** The buildings that are actors. Lightweight buildings, such as foundations, are not counted. */
	int32 NumBuildables = 0;
	TMap<TSubclassOf<AKRBuildable>, int32> BuildableCounts;
	int32 NumVehicles = 0;
	TMap<TSubclassOf<AKRVehicle>, int32> VehicleCounts;

	// Lengths in centimetres. A lift counts with its height.
	float ConveyorLength = 0.f;
	float ConveyorLiftLength = 0.f;
	float PipelineLength = 0.f;
	float RailroadLength = 0.f;
	float WireLength = 0.f;
	float HyperTubeLength = 0.f;

	/** What the buildings and vehicles cost, and what they hold. Each list has one entry for each item class. */
	TArray<FItemAmount> SpentOnBuilding;
	TArray<FItemAmount> StockInventory;

	/** The plants and trees that were picked up or removed. */
	int32 NumRemovedFoliage = 0;
};

/** Gathers statistics of a world; on a client, of what it has received. These functions walk all buildings, so they are not meant for every frame. */
struct TESSELLARIS_API FFactoryStatHelpers
{
	/** Fills out_stats, which must be empty. */
	static void GetFactoryStats( UWorld* world, FFactoryStats& out_stats );

	/** Returns the registered buildings that are not being destroyed. */
	static TArray<AKRBuildable*> GetBuildings( UWorld* world );
};
