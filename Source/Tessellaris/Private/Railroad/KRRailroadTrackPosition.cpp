#include "Railroad/KRRailroadTrackPosition.h"

#include "Buildables/KRBuildableRailroadTrack.h"
#include "Components/SplineComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadTrackPosition )

void FRailroadTrackPosition::GetWorldLocationAndDirection( FVector& out_location, FVector& out_direction ) const
{
	const USplineComponent* const Spline = Track.IsValid() ? Track->GetSplineComponent() : nullptr;
	out_location = Spline ? Spline->GetLocationAtDistanceAlongSpline( Offset, ESplineCoordinateSpace::World ) : FVector::ZeroVector;
	out_direction = Spline ? Spline->GetDirectionAtDistanceAlongSpline( Offset, ESplineCoordinateSpace::World ) * Forward : FVector::ZeroVector;
}
