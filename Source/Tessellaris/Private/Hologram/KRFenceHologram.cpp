/*
 * Snaps a fence to the foundation under the aim with SnapToFloor, and leaves other targets to the
 * base.
 */
#include "Hologram/KRFenceHologram.h"

#include "Buildables/KRBuildableFoundation.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFenceHologram )

AKRFenceHologram::AKRFenceHologram()
{
	mPlacementRequirements = EFactoryBuildingPlacementRequirements::FBPR_None;
	mDefaultBlockedZoopDirections = VerticalZoopDirections;
	mFollowsRampSides = false;
}

bool AKRFenceHologram::TrySnapToActor( const FHitResult& hitResult )
{
	AKRBuildableFoundation* const Floor = Cast<AKRBuildableFoundation>( hitResult.GetActor() );
	// During a zoop even a foundation goes to the base, so the drag does not reset the snap target
	// here.
	if( !Floor || IsZooping() )
	{
		return Super::TrySnapToActor( hitResult );
	}

	BeginSnapAttempt();
	mSnappedBuilding = Floor;

	// SnapToFloor starts from the hit itself and the scrolled yaw.
	FVector Location = hitResult.Location;
	FRotator Rotation( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 );
	SnapToFloor( Floor, Location, Rotation );
	SetActorLocationAndRotation( Location, Rotation );
	return true;
}
