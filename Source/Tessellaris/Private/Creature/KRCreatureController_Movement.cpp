/*
 * Moves the creature along paths and frees it when it has left the navigation mesh. A failed move
 * leads to TryUnstuckCreature, which may put the creature back on the mesh, and then to one more
 * attempt; mIsStuck records a failed rescue. The rest stops a path when the creature starts to
 * fall and tilts the control rotation to the floor.
 */
#include "Components/CapsuleComponent.h"
#include "Creature/KRCreatureController.h"
#include "Creature/KRCreatureMovementComponent.h"
#include "Engine/World.h"
#include "NavFilters/NavigationQueryFilter.h"
#include "NavMesh/RecastNavMesh.h"
#include "NavigationSystem.h"

/** A creature is searched a place on the navigation mesh within this multiple of its size. */
static constexpr double UnstuckExtentFactor = 3.0;

/** A creature that is nearer than this to the navigation mesh is not stuck. */
static constexpr double MinUnstuckDistance = 50.0;

FPathFollowingRequestResult AKRCreatureController::MoveTo( const FAIMoveRequest& moveRequest, FNavPathSharedPtr* out_path )
{
	FPathFollowingRequestResult Result = Super::MoveTo( moveRequest, out_path );
	if( Result.Code == EPathFollowingRequestResult::Failed )
	{
		if( !TryUnstuckCreature() )
		{
			mIsStuck = true;
			return Result;
		}
		// The same request is tried just once more, now from the new place.
		Result = Super::MoveTo( moveRequest, out_path );
	}
	if( Result.Code != EPathFollowingRequestResult::Failed )
	{
		mIsStuck = false;
	}
	return Result;
}

bool AKRCreatureController::OnCreatureStuckInGeometry()
{
	// The result is true if the creature is still stuck, not if it was freed.
	mIsStuck = !TryUnstuckCreature();
	return mIsStuck;
}

bool AKRCreatureController::TryUnstuckCreature()
{
	const UNavigationSystemV1* const Navigation = UNavigationSystemV1::GetCurrent( GetWorld() );
	if( !IsValid( mControlledCreature ) || mControlledCreature->GetCharacterMovement()->IsFalling() || !IsValid( Navigation ) )
	{
		return false;
	}
	const FVector Location = mControlledCreature->GetActorLocation();
	// The extent is half the size of the bounding box, non-colliding parts included. Half sizes of
	// 40, 40 and 90 give a search of 120, 120 and 270 to each side.
	const FVector Extent = mControlledCreature->GetComponentsBoundingBox( true ).GetExtent() * UnstuckExtentFactor;
	const ANavigationData* const NavData = mControlledCreature->GetCreatureNavData();
	const ARecastNavMesh* const NavMesh = Cast<ARecastNavMesh>( NavData );
	// While tiles around the creature are missing, the nearest ground found could be the wrong
	// one, so nothing is moved.
	if( NavMesh && !NavMesh->HasCompleteDataInRadius( Location, Extent.Size() ) )
	{
		return false;
	}

	const FSharedConstNavQueryFilter Filter = NavData ? UNavigationQueryFilter::GetQueryFilter( *NavData, DefaultNavigationFilterClass ) : nullptr;
	FNavLocation Ground;
	// Measured from the feet, because the mesh lies on the ground. From the centre, a creature
	// with a half height of 90 would seem 90 away on level ground, and so stuck.
	if( !Navigation->ProjectPointToNavigation( Location, Ground, Extent, &GetNavAgentPropertiesRef(), Filter )
		|| FVector::DistSquared( Ground.Location, mControlledCreature->GetNavAgentLocation() ) < FMath::Square( MinUnstuckDistance ) )
	{
		return false;
	}
	// The creature's location is the centre of its capsule.
	const FVector FeetToCentre( 0.0, 0.0, mControlledCreature->GetCapsuleComponent()->GetScaledCapsuleHalfHeight() );
	mControlledCreature->SetActorLocation( Ground.Location + FeetToCentre );
	// Tells the movement component not to take this jump for a distance walked and derive a
	// velocity from it.
	mControlledCreature->GetCharacterMovement()->bJustTeleported = true;
	return true;
}

void AKRCreatureController::OnCreatureMovementModeChanged( EMovementMode previousMovementMode, uint8 previousCustomMode )
{
	// Only a fall that starts from walking ends the path; other changes of mode leave it alone.
	const bool WasWalking = previousMovementMode == MOVE_Walking || previousMovementMode == MOVE_NavWalking;
	if( WasWalking && IsValid( mControlledCreature ) && mControlledCreature->GetCharacterMovement()->IsFalling() )
	{
		StopMovement();
	}
}

void AKRCreatureController::UpdateControlRotation( float deltaTime, bool updatePawn )
{
	Super::UpdateControlRotation( deltaTime, updatePawn );
	if( !mAlignRotationToFloor || !IsValid( mControlledCreature ) )
	{
		return;
	}
	const FVector Start = mControlledCreature->GetActorLocation();
	// From the centre, the trace reaches one half height below the feet, which also finds the
	// floor on a slope or step.
	const FVector End = Start - FVector( 0.0, 0.0, 2.0 * mControlledCreature->GetCapsuleComponent()->GetScaledCapsuleHalfHeight() );
	FHitResult Floor;
	if( GetWorld()->LineTraceSingleByChannel( Floor, Start, End, ECC_Visibility ) )
	{
		FRotator Rotation = GetControlRotation();
		// The floor's normal is kept exactly and the facing only as far as it fits. Of the result
		// only the pitch is used, so yaw and roll stay as the base class set them.
		Rotation.Pitch = FRotationMatrix::MakeFromZX( Floor.ImpactNormal, Rotation.Vector() ).Rotator().Pitch;
		SetControlRotation( Rotation );
	}
}
