#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "KRFluidBox.generated.h"

/**
 * The fluid of one pipe, junction, pump, tank or machine port. Heights are in metres, volumes in cubic metres, flows in cubic metres per second.
 *
 * Only Content is saved. The owner derives the geometry when it begins play, and the simulation of the pipe network writes the rest.
 */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FFluidBox
{
	GENERATED_BODY()

	/** The share of the overfill range over which a full box builds up the whole pressure of its group. */
	static float OVERFILL_USED_FOR_PRESSURE_PCT;
	/** The factor on the pressure that a full box takes over from its group. */
	static float PRESSURE_LOSS;

	/** The least capacity with which the simulation is stable. */
	static constexpr float MinVolume = 5.f;
	/** The number of inventory items in one cubic metre. */
	static constexpr float ItemsPerVolume = 1000.f;

	/** Returns the content as a fraction of the nominal capacity; more than 1 while the box is overfilled. */
	float GetFill() const { return Content / MaxContent; }
	/** Returns the most that the box takes, including the overfill. */
	float GetMaxContentWithOverfill() const { return ( 1.f + MaxOverfillPct ) * MaxContent; }
	/** Returns the content at which the box has the whole pressure of its group. */
	float GetContentAtFullPressure() const { return MaxContent * ( 1.f + MaxOverfillPct * OVERFILL_USED_FOR_PRESSURE_PCT ); }

	/** Sets Height, LowZ and HighZ from the world locations of two connectors. */
	void SetHeightsBetween( const FVector& end0, const FVector& end1 );
	/** Sets the heights, the column and the opening of a straight tube between two connectors. The radius is in world units. */
	void SetTubeGeometry( const FVector& end0, const FVector& end1, float radius );

	/** Removes the fluid, and resets the flows and pressures that it caused. */
	void Flush();

	// In the factory tick, the machines at both ends of a pipe can reach its box at the same time. There, Content is used only through these functions.

	float GetContent_Threadsafe() const;
	/** Adds as many of the items as fit, and returns their number. */
	int32 AddItems_Threadsafe( int32 maxNumItems );
	/** Removes up to maxNumItems whole items, and returns their number. */
	int32 RemoveItems_Threadsafe( int32 maxNumItems );

	/** Reads or writes Content if the archive is a save. A stored value that is negative or not finite is read as 0. */
	bool Serialize( FArchive& ar );
	friend FArchive& operator<<( FArchive& ar, FFluidBox& box )
	{
		box.Serialize( ar );
		return ar;
	}

	/** Compares only the contents. */
	bool operator==( const FFluidBox& other ) const { return FMath::IsNearlyEqual( Content, other.Content, UE_SMALL_NUMBER ); }

	/** The mean height of the box's ends. A connection at or above it counts as lying at HighZ, any other as lying at LowZ. */
	float Height = 0.f;
	float LowZ = 0.f;
	float HighZ = 0.f;
	/** The height of the fluid above LowZ when the box is full. */
	float ColumnHeight = 1.f;
	/** The height of the opening at a connection. The flow out of the box is throttled while the fluid does not cover it. */
	float OpeningHeight = 1.f;

	float Content = 0.f;
	/** The nominal capacity. */
	float MaxContent = MinVolume;
	/** The fraction by which Content may exceed MaxContent. */
	float MaxOverfillPct = 0.4f;

	/** The signed flow through the box in the last step. In a pipeline it is positive from connection 0 to connection 1. */
	float FlowThrough = 0.f;
	/** The flow into the box in the last step. */
	float FlowFill = 0.f;
	/** The flow out of the box in the last step. */
	float FlowDrain = 0.f;
	/** The sign with which the flows of junctions count into FlowThrough. */
	float FlowDirection = 0.f;
	/** The largest flow through any junction of the box. */
	float FlowLimit = 10.f;

	/** The pressure group of the box during one step of a liquid, or -1. */
	int32 PressureGroup = INDEX_NONE;
	/** For a liquid, the pressure head above LowZ. For a gas, a pressure that is proportional to the fill. */
	float Pressure = 0.f;
	/** The height above LowZ of the box's own liquid, or of the highest liquid in its pressure group. */
	float LiquidHeight = 0.f;
	/** The head that a pump or the output of a machine adds, and the factor that switches it on and off. */
	float AddedPressure = 0.f;
	float AddedPressureScale = 1.f;

	/** Logs every step of a junction whose two boxes both have it set. */
	bool bTraceFlow = false;
	/** The PressureGroup of the last step, for the debug display. */
	int32 DebugPressureGroup = INDEX_NONE;

	// The pressure difference, flow limit and volume limit of the last junction that had this box on its current side.
	float DeltaPressure = 0.f;
	float EffectiveFlowLimit = 0.f;
	float MoveLimit = 0.f;
};

template<> struct TStructOpsTypeTraits<FFluidBox> : public TStructOpsTypeTraitsBase2<FFluidBox>
{
	enum
	{
		WithSerializer = true,
		WithIdenticalViaEquality = true,
	};
};
