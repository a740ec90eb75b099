#include "Buildables/KRBuildableRailroadTrack.h"

#include "Components/SplineComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableRailroadTrack )

AKRBuildableRailroadTrack::AKRBuildableRailroadTrack()
{
	mSplineComponent = CreateDefaultSubobject<USplineComponent>( TEXT( "SplineComponent" ) );
	mSplineComponent->SetupAttachment( RootComponent );
}

FRailroadTrackPosition AKRBuildableRailroadTrack::FindTrackPositionClosestToWorldLocation( const FVector& worldLocation )
{
	FRailroadTrackPosition Position;
	Position.Track = this;
	Position.Offset = mSplineComponent->GetDistanceAlongSplineAtLocation( worldLocation, ESplineCoordinateSpace::World );
	Position.Forward = 1.f;
	return Position;
}
