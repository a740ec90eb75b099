/*
 * Places a stair on a foundation or on whatever the base class can snap to, and rejects a
 * placement that has snapped to nothing. Both ways of finding a height rely on the origin lying
 * halfway up the stair.
 */
#include "Hologram/KRStairHologram.h"

#include "Buildables/KRBuildableFoundation.h"
#include "KRArchitectureGeometry.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRStairHologram )

void AKRStairHologram::BeginPlay()
{
	Super::BeginPlay();
	if( const AKRBuildableStair* const Defaults = GetDefaultBuildable<AKRBuildableStair>() )
	{
		mStairDirection = Defaults->mStairDirection;
		mHeight = Defaults->mHeight;
		mSize = Defaults->mSize;
	}
}

void AKRStairHologram::AdjustForGround( FVector& out_location, FRotator& out_rotation )
{
	Super::AdjustForGround( out_location, out_rotation );
	// Raises the origin by half the height so that the foot of the stair meets the ground.
	out_location.Z += mHeight * 0.5f;
}

bool AKRStairHologram::TrySnapToActor( const FHitResult& hitResult )
{
	BeginSnapAttempt();
	AKRBuildableFoundation* const Floor = Cast<AKRBuildableFoundation>( hitResult.GetActor() );
	if( !IsValid( Floor ) )
	{
		return Super::TrySnapToActor( hitResult );
	}

	mSnappedBuilding = Floor;
	// Half of both heights separates the two centres. A floor of 100 and a stair of 400 give 250,
	// which puts the foot of the stair on the top of the floor.
	ApplySnap( { Floor->GetActorLocation() + FVector::UpVector * ( ( Floor->mHeight + mHeight ) * 0.5f ), AddScrollToYaw( Floor->GetActorQuat() ) } );
	return true;
}

bool AKRStairHologram::IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const
{
	const AKRBuildableStair* const Other = Cast<AKRBuildableStair>( actor );
	// Stairs at one place still differ if they turn the other way or face elsewhere.
	return Other && Super::IsHologramIdenticalToActor( actor, hologramLocationOffset ) && Other->mStairDirection == mStairDirection
		&& KRArchitectureGeometry::GetFacingDot( *this, *Other ) > KRArchitectureGeometry::AlignedDot;
}

void AKRStairHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();
	if( !mSnappedBuilding )
	{
		AddConstructDisqualifier( UKRCDMustSnap::StaticClass() );
	}
}
