/*
 * Samples a spline at even distances in world space, then finds an item's transform by blending
 * the two samples around its offset.
 */
#include "Conveyors/KRConveyorLookupTable.h"

#include "Components/SplineComponent.h"
#include "Math/RotationMatrix.h"

FConveyorLookupTable FConveyorLookupTable::Sample( const USplineComponent& spline )
{
	FConveyorLookupTable Table;
	// With a spacing of 100, a length of 250 gives 3 samples, at 0, 100 and 200. A length of zero
	// gives an empty table.
	const int32 NumSamples = FMath::Max( 0, FMath::CeilToInt( spline.GetSplineLength() / Spacing ) );
	Table.Locations.Reserve( NumSamples );
	Table.Rotations.Reserve( NumSamples );
	for( int32 Index = 0; Index < NumSamples; ++Index )
	{
		const float Distance = Index * Spacing;
		FQuat Rotation = spline.GetQuaternionAtDistanceAlongSpline( Distance, ESplineCoordinateSpace::World );

		// Where the spline's heading flips by half a turn, the items keep facing the way they came.
		if( Index > 0 && FVector::DotProduct( FVector( Table.Rotations.Last().GetAxisX() ), Rotation.GetAxisX() ) < 0.0 )
		{
			// The comparison uses the stored rotation, which may be turned already, so the samples
			// after a flip stay turned too.
			Rotation = FRotationMatrix::MakeFromXZ( -Rotation.GetAxisX(), Rotation.GetAxisZ() ).ToQuat();
		}
		Table.Locations.Emplace( spline.GetLocationAtDistanceAlongSpline( Distance, ESplineCoordinateSpace::World ) );
		Table.Rotations.Emplace( Rotation );
	}
	return Table;
}

FRenderTransform FConveyorLookupTable::GetTransformAt( float offset ) const
{
	// Offsets outside the samples take the nearest end. The table must not be empty, or the upper
	// limit would be -1.
	const float Position = FMath::Clamp( offset / Spacing, 0.f, static_cast<float>( Locations.Num() - 1 ) );
	const int32 Before = FMath::FloorToInt( Position );
	const int32 After = FMath::CeilToInt( Position );
	const float Alpha = Position - Before;

	const FQuat4f Rotation = FQuat4f::Slerp( Rotations[ Before ], Rotations[ After ], Alpha );
	const FVector3f Location = Locations[ Before ] + ( Locations[ After ] - Locations[ Before ] ) * Alpha;
	return FRenderTransform( Rotation.GetAxisX(), Rotation.GetAxisY(), Rotation.GetAxisZ(), Location );
}
