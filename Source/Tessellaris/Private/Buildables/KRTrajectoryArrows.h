#pragma once

#include "Components/SplineComponent.h"
#include "Components/SplineMeshComponent.h"

/** Lays out the arrows with which jump pads and their hologram show an arc. The spline has a duration of 1, and the arrows are in its space. */
namespace KRTrajectoryArrows
{
	/** A vertical arc falls back through itself, so it is shown as one straight column. */
	inline bool IsVertical( float launchAngle ) { return FMath::IsNearlyEqual( launchAngle, 90.f, UE_SMALL_NUMBER ); }

	/** Returns arrows that follow the arc, and stop a little short of its end. */
	inline TArray<FSplineMeshParams> LayOutArch( const USplineComponent& spline, int32 numArrows )
	{
		constexpr float EndGap = 200.f;
		const float Covered = spline.GetSplineLength() - EndGap;
		const float TimeOfLast = Covered / FMath::Max( spline.GetSplineLength(), UE_KINDA_SMALL_NUMBER );
		const auto Sample = [ & ]( int32 joint, FVector& out_location, FVector& out_tangent )
		{
			const float Time = FMath::Max( TimeOfLast * joint / numArrows, 0.f );
			out_location = spline.GetLocationAtTime( Time, ESplineCoordinateSpace::Local, true );
			out_tangent = spline.GetDirectionAtTime( Time, ESplineCoordinateSpace::Local, true ) * ( Covered / numArrows );
		};

		TArray<FSplineMeshParams> Arrows;
		for( int32 Index = 0; Index < numArrows; ++Index )
		{
			FSplineMeshParams& Arrow = Arrows.AddDefaulted_GetRef();
			Sample( Index, Arrow.StartPos, Arrow.StartTangent );
			Sample( Index + 1, Arrow.EndPos, Arrow.EndTangent );
		}
		return Arrows;
	}

	/** Returns arrows that rise from startGap above the start to the end of the arc, or to its apex if it ends about where it began. */
	inline TArray<FSplineMeshParams> LayOutColumn( const USplineComponent& spline, int32 numArrows, float startGap )
	{
		constexpr double SameHeightTolerance = 200.;
		const auto HeightAt = [ &spline ]( float time ) { return spline.GetLocationAtTime( time, ESplineCoordinateSpace::Local, true ).Z; };
		const double Top = HeightAt( FMath::Abs( HeightAt( 0.f ) - HeightAt( 1.f ) ) <= SameHeightTolerance ? 0.5f : 1.f );
		const double Bottom = HeightAt( 0.f ) + startGap;

		TArray<FSplineMeshParams> Arrows;
		for( int32 Index = 0; Index < numArrows; ++Index )
		{
			FSplineMeshParams& Arrow = Arrows.AddDefaulted_GetRef();
			Arrow.StartPos = FVector::UpVector * ( Bottom + ( Top - Bottom ) * Index / numArrows );
			Arrow.EndPos = FVector::UpVector * ( Bottom + ( Top - Bottom ) * ( Index + 1 ) / numArrows );
			Arrow.StartTangent = Arrow.EndTangent = FVector::UpVector;
		}
		return Arrows;
	}
}
