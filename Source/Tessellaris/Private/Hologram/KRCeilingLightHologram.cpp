/*
 * Hangs a light from the underside of a foundation, turned by the scroll rotation. TrySnapToActor
 * records the foundation in mSnappedBuilding, and CheckValidPlacement later refuses the placement
 * if none is recorded there.
 */
#include "Hologram/KRCeilingLightHologram.h"

#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildableWall.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRFactoryDisqualifiers.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCeilingLightHologram )

AKRCeilingLightHologram::AKRCeilingLightHologram()
{
	mUseBuildClearanceOverlapSnapp = false;
	mNeedsValidFloor = false;
}

void AKRCeilingLightHologram::BeginPlay()
{
	Super::BeginPlay();
	// Foundations are valid for every hologram.
	AddValidHitClass( AKRBuildableWall::StaticClass() );
}

bool AKRCeilingLightHologram::TrySnapToActor( const FHitResult& hitResult )
{
	// Both are cleared before the early returns, or a failed snap would leave the previous
	// foundation in place and CheckValidPlacement would accept it.
	mSnappedBuilding = nullptr;
	mSnappedFloor = nullptr;

	AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( hitResult.GetActor() );
	if( !Foundation )
	{
		return false;
	}
	// The side is judged in the foundation's own space, so a rotated one works too. The inverse
	// transform also undoes scale, hence the normalizing.
	const FVector Normal = FHologramHelpers::GetInstanceActorTransform( *Foundation ).InverseTransformVector( hitResult.Normal ).GetSafeNormal();
	if( GetClosestFoundationSideForDirection( Normal, FFoundationSideSelectionFlags::NoEdges ).Side != EFoundationSide::FoundationBottom )
	{
		return false;
	}
	mSnappedBuilding = Foundation;

	FVector Location = hitResult.Location;
	FRotator Rotation( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 );
	SnapToFloor( Foundation, Location, Rotation );
	// The light keeps the height of the hit, whatever height SnapToFloor has chosen.
	Location.Z = hitResult.Location.Z;
	SetActorLocationAndRotation( Location, Rotation );
	return true;
}

void AKRCeilingLightHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	SetActorLocationAndRotation( hitResult.Location, FRotator( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 ) );
}

void AKRCeilingLightHologram::CheckValidPlacement()
{
	if( !IsValid( mSnappedBuilding ) )
	{
		AddConstructDisqualifier( UKRCDMustSnapToCeiling::StaticClass() );
	}
}
