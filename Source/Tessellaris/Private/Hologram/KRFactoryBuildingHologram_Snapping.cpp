/*
 * Turns the player's aim into the edge, slide and location that building holograms snap with. A
 * snap attempt first drops what the last one left behind, then computes a pose with the edge or
 * designer helpers here, and ApplySnap moves the hologram to it. For a floor, the hit becomes a
 * yaw relative to that floor, then a number of quarter turns, then a horizontal edge direction,
 * along which GetFloorEdgeOffset slides the piece.
 */
#include "Hologram/KRFactoryBuildingHologram.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableWall.h"
#include "Hologram/HologramHelpers.h"
#include "KRArchitectureGeometry.h"

namespace
{
	/** Returns the yaw of a direction seen from above, in radians. */
	float GetFloorYaw( const FVector& direction )
	{
		const FVector Flat = direction.GetSafeNormal2D();
		const float Angle = static_cast<float>( FMath::Acos( FMath::Clamp( Flat.X, -1.0, 1.0 ) ) );
		// The arc cosine cannot tell left from right, so the sign of Y does: (0, -1) gives -pi/2.
		return Flat.Y < 0.0 ? -Angle : Angle;
	}

	/** Returns the quarter turns from the edge nearest to the hit, which the flags call the front, to the edge that is used; nothing if none is free. */
	TOptional<int32> FindTurnsToFreeEdge( FFoundationSideSelectionFlags excluded, bool isHitRightOfFront )
	{
		if( !excluded.Front )
		{
			return 0;
		}
		if( !excluded.Right && isHitRightOfFront )
		{
			return 1;
		}
		if( !excluded.Left )
		{
			return -1;
		}
		if( !excluded.Back )
		{
			return 2;
		}
		return excluded.Right ? TOptional<int32>() : TOptional<int32>( 1 );
	}

	/** Returns the centre of the nearest cell in a row that is centred on 0. */
	double SnapToDesignerCell( double coordinate, double cellSize, int32 numCells )
	{
		if( numCells % 2 != 0 || cellSize <= 0.0 )
		{
			return FMath::GridSnap( coordinate, cellSize );
		}
		// With an even number of cells, 0 is a border and the centres lie half a cell off it: 900
		// in cells of 800 is in the second cell, so (2 - 0.5) * 800 = 1200.
		return FMath::Sign( coordinate ) * ( FMath::CeilToDouble( FMath::Abs( coordinate ) / cellSize ) - 0.5 ) * cellSize;
	}
}

void AKRFactoryBuildingHologram::BeginSnapAttempt()
{
	ClearSnapTargets();
	// Without this reset, directions blocked by an earlier snap would stay blocked after the
	// hologram has left that target.
	mBlockedZoopDirections = mDefaultBlockedZoopDirections;
}

void AKRFactoryBuildingHologram::ApplySnap( const FKRArchitectureSnap& snap )
{
	// The blocked direction is one of the hologram's own, so the hologram must have turned first.
	SetActorLocationAndRotation( snap.Location, snap.Rotation );
	BlockZoopDirectionsBasedOnSnapDirection( snap.Direction );
}

FQuat AKRFactoryBuildingHologram::AddScrollToYaw( const FQuat& rotation ) const
{
	FRotator Turned = rotation.Rotator();
	Turned.Yaw = ApplyScrollRotationTo( static_cast<float>( Turned.Yaw ) );
	return Turned.Quaternion();
}

FVector AKRFactoryBuildingHologram::GetFloorEdgeDirection(
	const FVector& floorLocation, const FRotator& floorRotation, const FVector& hitLocation, FFoundationSideSelectionFlags excludedSides )
{
	const FVector Forward = floorRotation.Vector().GetSafeNormal2D();
	const float Angle = GetFloorYaw( hitLocation - floorLocation ) - GetFloorYaw( Forward );
	// Rounds to the nearest quarter turn: 50 degrees gives 1 and lies left of that edge, while 30
	// degrees gives 0 and lies right of it.
	const int32 TurnsToNearest = FMath::FloorToInt32( Angle / UE_HALF_PI + 0.5f );

	const TOptional<int32> TurnsToFree = FindTurnsToFreeEdge( excludedSides.RotateEdges( TurnsToNearest ), Angle > TurnsToNearest * UE_HALF_PI );
	// A zero vector tells the caller that no edge is free.
	return TurnsToFree ? Forward.RotateAngleAxis( ( TurnsToNearest + *TurnsToFree ) * 90.0, FVector::UpVector ) : FVector::ZeroVector;
}

FVector AKRFactoryBuildingHologram::GetFloorEdgeOffset( const FVector& floorLocation, const FRotator& floorRotation, float floorSize,
	const FVector& hitLocation, float pieceSize, FFoundationSideSelectionFlags excludedSides )
{
	if( FMath::IsNearlyZero( floorSize ) || FMath::IsNearlyZero( pieceSize ) )
	{
		return FVector::ZeroVector;
	}
	const FVector AlongEdge = GetFloorEdgeDirection( floorLocation, floorRotation, hitLocation, excludedSides ) ^ FVector::UpVector;
	return AlongEdge * KRArchitectureGeometry::GetSlideAlongEdge( ( hitLocation - floorLocation ) | AlongEdge, floorSize, pieceSize );
}

FVector AKRFactoryBuildingHologram::GetWallEdgeDirection( const AKRBuildableWall* wall, const FVector& hitLocation )
{
	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( *wall );
	const FVector Forward = Frame.GetRotation().GetForwardVector();
	// The side is judged from half the angular depth, not from the wall's origin: with a depth of
	// 100, a hit 30 in front of the origin is 20 behind the middle and gives the backward
	// direction.
	const FVector Middle = Frame.GetLocation() + Forward * ( wall->mAngularDepth * 0.5f );
	return ( hitLocation - Middle ).GetSafeNormal2D().ProjectOnToNormal( Forward ).GetSafeNormal();
}

FVector AKRFactoryBuildingHologram::FindPlaceInDesigner(
	const AKRBuildableBlueprintDesigner& designer, const FVector& aim, const FVector2D& pieceSize, double cellSize, double height ) const
{
	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( designer );
	FVector Place = Frame.InverseTransformPositionNoScale( aim );
	for( int32 Axis = 0; Axis < 2; ++Axis )
	{
		const int32 NumCells = designer.GetBlueprintDimensions()[ Axis ];
		const double OnGrid = mSnapToGuideLines ? SnapToDesignerCell( Place[ Axis ], cellSize, NumCells )
												: FMath::GridSnap( Place[ Axis ], KRArchitectureGeometry::FineGridStep );
		// Keeps the whole piece inside, not just its centre: 4 cells of 800 and a piece of 800 let
		// the centre move 1200 either way.
		const double Limit = ( NumCells * AKRBuildableBlueprintDesigner::CellSize - pieceSize[ Axis ] ) * 0.5;
		Place[ Axis ] = FMath::Clamp( OnGrid, -Limit, Limit );
	}
	Place.Z = designer.GetFloorHeight() + height;
	return Frame.TransformPositionNoScale( Place );
}
