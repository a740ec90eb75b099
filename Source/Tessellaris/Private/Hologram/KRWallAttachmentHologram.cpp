/*
 * Places an attachment at the aimed point with zero pitch and roll, turned by scrolling alone, and
 * refuses construction while it is not snapped to a valid building.
 */
#include "Hologram/KRWallAttachmentHologram.h"

#include "Buildables/KRBuildable.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWallAttachmentHologram )

AKRWallAttachmentHologram::AKRWallAttachmentHologram()
{
	mCanSnapToFoundationFloor = false;
	mCanSnapToWalls = true;
	mNeedsValidFloor = false;
	mSnapAxis = EAxis::X;
}

void AKRWallAttachmentHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	SetActorLocationAndRotation( hitResult.Location, FRotator( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 ) );
	OnHologramTransformUpdated();
}

void AKRWallAttachmentHologram::CheckValidPlacement()
{
	// The base checks run first, so the reason below is added to theirs.
	Super::CheckValidPlacement();
	if( !IsValid( mSnappedBuilding ) )
	{
		AddConstructDisqualifier( UKRCDMustSnapWall::StaticClass() );
	}
}
