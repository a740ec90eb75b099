#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "KRPowerCircuitStats.generated.h"

class UPackageMap;

/** One sample of a power circuit's graph, in megawatts. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPowerGraphPoint
{
	GENERATED_BODY()

	bool NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success );

	UPROPERTY( BlueprintReadOnly, Category = "Power" )
	float Consumed = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Power" )
	float Produced = 0.f;

	/** Includes the boost. */
	UPROPERTY( BlueprintReadOnly, Category = "Power" )
	float ProductionCapacity = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Power" )
	float MaximumConsumption = 0.f;

	/** Positive while the batteries charge, negative while they discharge. */
	UPROPERTY( BlueprintReadOnly, Category = "Power" )
	float BatteryPowerInput = 0.f;

	/** The part of Produced that came from the production boost. */
	UPROPERTY( BlueprintReadOnly, Category = "Power" )
	float BoostProduced = 0.f;
};

template<> struct TStructOpsTypeTraits<FPowerGraphPoint> : public TStructOpsTypeTraitsBase2<FPowerGraphPoint>
{
	enum
	{
		WithNetSerializer = true,
	};
};

/** The current totals of a power circuit, and the graph of their recent history. Only the graph reaches clients. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPowerCircuitStats
{
	GENERATED_BODY()

	/** The largest ring that FirstIndex can address. */
	static constexpr int32 NUM_GRAPH_POINTS_LIMIT = 128;

	FPowerCircuitStats();

	/** Makes the oldest point the newest and returns it, for the caller to overwrite. */
	FPowerGraphPoint& AdvanceToNextGraphPoint();
	/** Adds the current values as the newest point. */
	FPowerGraphPoint& MakeAndAddGraphPoint() { return AdvanceToNextGraphPoint() = MakeGraphPoint(); }
	/** Returns the current values as a point. */
	FPowerGraphPoint MakeGraphPoint() const;

	/** Returns a point by its age: 0 is the oldest and Items.Num() - 1 the newest. */
	const FPowerGraphPoint& GetGraphPoint( int32 index ) const { return Items[ ( FirstIndex + 1 + index ) % NumGraphPointsMax ]; }

	/** Writes or reads the ring. A reader takes its ring size from the points that arrived. */
	bool NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success );

	/** The seconds between two points. */
	UPROPERTY( BlueprintReadOnly, Category = "Power" )
	float StatIntervalTime = 1.f;

	/** The seconds that the graph covers. Only the constructor reads it. */
	UPROPERTY( BlueprintReadOnly, Category = "Power" )
	float StatHistoryTime = 60.f;

	/** The world times of the last graph step and of the last blown fuse. */
	float LastStatTime = 0.f;
	float FuseTriggeredTime = 0.f;

	// The current values, in megawatts.
	UPROPERTY()
	float PowerProductionCapacity = 0.f;
	UPROPERTY()
	float PowerProduced = 0.f;
	UPROPERTY()
	float PowerConsumed = 0.f;
	UPROPERTY()
	float MaximumPowerConsumption = 0.f;
	UPROPERTY()
	float BatteryPowerInput = 0.f;
	UPROPERTY()
	float BoostProduced = 0.f;

	/** Whether the next graph step writes PinnedPoint, the values at the moment when the fuse blew, instead of the current values. */
	bool HasPinnedPoint = false;
	FPowerGraphPoint PinnedPoint;

	/** The ring of points. */
	UPROPERTY()
	TArray<FPowerGraphPoint> Items;

	/** The index of the newest point. */
	UPROPERTY()
	int8 FirstIndex = 0;

	/** The size of the ring. */
	int32 NumGraphPointsMax = 0;
};

template<> struct TStructOpsTypeTraits<FPowerCircuitStats> : public TStructOpsTypeTraitsBase2<FPowerCircuitStats>
{
	enum
	{
		WithNetSerializer = true,
	};
};
