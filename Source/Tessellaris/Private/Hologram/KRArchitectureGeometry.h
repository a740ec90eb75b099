#pragma once

#include "CoreMinimal.h"
#include "Engine/HitResult.h"
#include "GameFramework/Actor.h"
#include "Hologram/HologramHelpers.h"
#include "Math/RotationMatrix.h"

/** The thresholds and the small geometry that the holograms of architecture pieces share. */
namespace KRArchitectureGeometry
{
	/** Two unit vectors point roughly the same way, within about 45 degrees, if their dot product is above this. */
	inline constexpr double RoughlyAlignedDot = 0.7;

	/** Two unit vectors point the same way, within about 8 degrees, if their dot product is above this. */
	inline constexpr double AlignedDot = 0.99;

	/** The cell of the building grid, and the fine step within it. */
	inline constexpr double GridCellSize = 800.0;
	inline constexpr double FineGridStep = 100.0;

	/** Returns the end of the line along which a zoop follows the aim: one kilometre from the eye, far beyond the build gun's trace. */
	inline FVector GetEndOfZoopAim( const FHitResult& hit ) { return hit.TraceStart + ( hit.TraceEnd - hit.TraceStart ).GetSafeNormal() * 100000.0; }

	/** Returns where a segment crosses a plane, if it does. */
	inline TOptional<FVector> FindPlaneCrossing( const FVector& start, const FVector& end, const FVector& planeOrigin, const FVector& planeNormal )
	{
		FVector Crossing;
		return FMath::SegmentPlaneIntersection( start, end, FPlane( planeOrigin, planeNormal ), Crossing ) ? Crossing : TOptional<FVector>();
	}

	inline bool IsSloped( float elevation ) { return elevation > UE_KINDA_SMALL_NUMBER; }

	/** Returns 1 for 0 and above, else -1. */
	inline double SignOrPlus( double value ) { return value >= 0.0 ? 1.0 : -1.0; }

	/**
	 * Returns how far from the middle of an edge a piece lies that follows the aim in steps of half its size, without passing the edge's ends.
	 * A piece that is longer than the edge always overhangs its positive end.
	 */
	inline float GetSlideAlongEdge( double aim, float edgeLength, float pieceSize )
	{
		const float Limit = ( edgeLength - pieceSize ) * 0.5f;
		return FMath::Max( FMath::Min( FMath::GridSnap( static_cast<float>( aim ), pieceSize * 0.5f ), Limit ), -Limit );
	}

	/** Returns the rotation whose Z axis is up, and whose X axis comes as near to forward as it can. */
	inline FQuat MakeUpright( const FVector& up, const FVector& forward ) { return FRotationMatrix::MakeFromZX( up, forward ).ToQuat(); }

	/** Returns the rotation whose X axis is forward, and whose Z axis comes as near to up as it can. */
	inline FQuat MakeFacing( const FVector& forward, const FVector& up ) { return FRotationMatrix::MakeFromXZ( forward, up ).ToQuat(); }

	/** Returns the dot product of an axis of a hologram with an axis of a building. */
	inline double GetAxisDot( const AActor& hologram, EAxis::Type ownAxis, const AActor& building, EAxis::Type buildingAxis )
	{
		return hologram.GetActorTransform().GetUnitAxis( ownAxis ) | FHologramHelpers::GetInstanceActorTransform( building ).GetUnitAxis( buildingAxis );
	}

	inline double GetFacingDot( const AActor& hologram, const AActor& building ) { return GetAxisDot( hologram, EAxis::X, building, EAxis::X ); }
}
