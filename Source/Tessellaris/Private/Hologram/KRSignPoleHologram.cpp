/*
 * Snaps a sign pole to the top or the bottom of a foundation, so that it stands or hangs, and
 * later sets its height from where the player aims. The snap stores the direction as
 * mDirectionFactor, and the height step multiplies by it, so the height is right only for the
 * latest placement. Placement without a snap falls back to an upright pole with no building.
 */
#include "Hologram/KRSignPoleHologram.h"

#include "Buildables/KRBuildableFoundation.h"
#include "Hologram/HologramHelpers.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSignPoleHologram )

bool AKRSignPoleHologram::TrySnapToActor( const FHitResult& hitResult )
{
	ClearSnapTargets();
	AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( hitResult.GetActor() );
	if( !Foundation )
	{
		return false;
	}
	const FFoundationSideNormal Face = FHologramHelpers::FindHitSide( *Foundation, hitResult );
	const bool Hangs = Face.Side == EFoundationSide::FoundationBottom;
	if( ( !Hangs && Face.Side != EFoundationSide::FoundationTop ) || Foundation->mDisableAttachmentSnapOn.GetValueForSide( Face.Side ) )
	{
		return false;
	}

	mSnappedBuilding = Foundation;
	mDirectionFactor = Hangs ? -1.f : 1.f;
	FVector Location = hitResult.Location;
	FRotator Rotation = FRotator::ZeroRotator;
	SnapToFoundationSide( Foundation, Face.LocalNormal, EAxis::X, Location, Rotation );

	// The scroll yaw is rounded before the foundation's rotation is applied, so the steps count
	// from the foundation's axes, not the world's. With a step of 45, a scroll of 50 becomes 45
	// relative to the foundation.
	const float Yaw = FMath::GridSnap( ApplyScrollRotationTo( 0.f ), static_cast<float>( GetRotationStep() ) );
	Rotation = ( Foundation->GetActorQuat() * FRotator( 0., Yaw, 0. ).Quaternion() ).Rotator();
	Rotation.Pitch += Hangs ? 180. : 0.;
	SetActorLocationAndRotation( Location, Rotation );
	return true;
}

void AKRSignPoleHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	if( mIsAdjustingHeight )
	{
		// The location is left alone here, as the height is measured from it. For a hanging pole
		// the factor is -1, so a measured -300 becomes 300.
		SetPoleHeight( FHologramHelpers::CalcPoleHeight( hitResult, GetActorLocation() ) * mDirectionFactor );
		return;
	}
	mSnappedBuilding = nullptr;
	mDirectionFactor = 1.f;
	AKRFactoryHologram::SetHologramLocationAndRotation( hitResult );
}
