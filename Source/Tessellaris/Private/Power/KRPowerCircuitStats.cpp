/*
 * Keeps a ring of power graph points and sends or receives it over the network.
 * AdvanceToNextGraphPoint moves the index on and hands out the slot to fill, while MakeGraphPoint
 * copies the current figures into a point.
 */
#include "Power/KRPowerCircuitStats.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPowerCircuitStats )

bool FPowerGraphPoint::NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success )
{
	ar << Consumed << Produced << ProductionCapacity << MaximumConsumption << BatteryPowerInput << BoostProduced;
	out_success = true;
	return true;
}

FPowerCircuitStats::FPowerCircuitStats()
	: NumGraphPointsMax( FMath::CeilToInt( StatHistoryTime / StatIntervalTime ) )
{
	check( NumGraphPointsMax <= NUM_GRAPH_POINTS_LIMIT );
	Items.SetNum( NumGraphPointsMax );
}

FPowerGraphPoint& FPowerCircuitStats::AdvanceToNextGraphPoint()
{
	checkf( FirstIndex >= 0 && FirstIndex < NumGraphPointsMax, TEXT( "Bad first index %i" ), static_cast<int32>( FirstIndex ) );
	// The last slot leads back to the first: with 60 points, 59 is followed by 0.
	FirstIndex = static_cast<int8>( ( FirstIndex + 1 ) % NumGraphPointsMax );
	return Items[ FirstIndex ];
}

FPowerGraphPoint FPowerCircuitStats::MakeGraphPoint() const
{
	FPowerGraphPoint Point;
	Point.Consumed = PowerConsumed;
	Point.Produced = PowerProduced;
	Point.ProductionCapacity = PowerProductionCapacity;
	Point.MaximumConsumption = MaximumPowerConsumption;
	Point.BatteryPowerInput = BatteryPowerInput;
	Point.BoostProduced = BoostProduced;
	return Point;
}

bool FPowerCircuitStats::NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success )
{
	constexpr int32 MaxPointsSent = NUM_GRAPH_POINTS_LIMIT - 1;
	uint8 NumPoints = static_cast<uint8>( FMath::Min( Items.Num(), MaxPointsSent ) );
	ar << FirstIndex << NumPoints;

	if( ar.IsLoading() )
	{
		// The array gets its size before points are read into it, and the index is forced into its
		// range: with 10 points an index of 12 becomes 9.
		NumGraphPointsMax = FMath::Min<int32>( NumPoints, MaxPointsSent );
		FirstIndex = static_cast<int8>( FMath::Clamp<int32>( FirstIndex, 0, FMath::Max( NumGraphPointsMax - 1, 0 ) ) );
		Items.SetNum( NumGraphPointsMax );
		// A count above the limit marks the archive as failed, so the loop below reads no points.
		if( NumPoints > MaxPointsSent )
		{
			ar.SetError();
		}
	}
	for( int32 Index = 0; Index < NumPoints && !ar.IsError(); ++Index )
	{
		Items[ Index ].NetSerialize( ar, map, out_success );
	}
	out_success = true;
	return true;
}
