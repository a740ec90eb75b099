/*
 * Lets a character hang from a wire and slide along it. On the server and on the rider's own
 * machine, Tick sweeps along the view for a wire while the player wants to grab and the cooldown
 * has run out. ZiplineStart and ZiplineEnd each act at once for the local player and use a
 * multicast for the other machines. The movement component holds the riding state, so IsRiding
 * asks it. An ended ride restarts the cooldown that TryToGrab waits for.
 */
#include "Equipment/KREquipmentZipline.h"

#include "AI/KRNoise.h"
#include "Buildables/KRBuildableWire.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/StaticMeshComponent.h"
#include "DrawDebugHelpers.h"
#include "Engine/World.h"
#include "GameFramework/Controller.h"
#include "Hologram/HologramHelpers.h"
#include "Input/KREnhancedInputComponent.h"
#include "KRGameplayTags.h"
#include "Kismet/GameplayStatics.h"
#include "Net/UnrealNetwork.h"
#include "Particles/ParticleSystem.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KREquipmentZipline )

AKREquipmentZipline::AKREquipmentZipline()
{
	mEquipmentSlot = EEquipmentSlot::ES_ARMS;
	mDefaultEquipmentActions = uint8( EDefaultEquipmentAction::PrimaryFire ) | uint8( EDefaultEquipmentAction::SecondaryFire );
}

void AKREquipmentZipline::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The owner is skipped because his own input sets the value first; a replicated copy could be
	// older and undo a fresh key press.
	DOREPLIFETIME_CONDITION( AKREquipmentZipline, mWantToGrab, COND_SkipOwner );
}

// Null unless equipped, so code that has checked this result may use mPlayerCharacter.
UKRCharacterMovementComponent* AKREquipmentZipline::GetRiderMovement() const { return IsEquipped() ? mPlayerCharacter->GetKRMovementComponent() : nullptr; }

bool AKREquipmentZipline::IsRiding() const { return GetRiderMovement() && GetRiderMovement()->IsOnZipline(); }

void AKREquipmentZipline::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	mReattachCooldownTimer = FMath::Max( mReattachCooldownTimer - deltaSeconds, 0.f );
	// Other clients don't search for wires; they learn of a ride through the multicasts.
	if( !GetRiderMovement() || ( !HasAuthority() && !IsLocalInstigator() ) )
	{
		return;
	}
	if( !IsRiding() )
	{
		TryToGrab();
	}
	else if( !IsValid( GetRiderMovement()->GetZiplineDataRef().AttachActor ) )
	{
		// The wire has gone during the ride, so the rider falls without a launch.
		ZiplineEnd( FVector::ZeroVector );
	}
}

void AKREquipmentZipline::UnEquip()
{
	// The ride has to end before the base class unequips, since IsRiding is false for equipment
	// that isn't equipped.
	if( IsRiding() )
	{
		ZiplineEnd( FVector::ZeroVector );
	}
	mWantToGrab = false;
	Super::UnEquip();
}

void AKREquipmentZipline::DisableEquipment()
{
	Super::DisableEquipment();
	// The base class releases keys that are still held. A wish switched on with secondary fire has
	// no held key left, so it is cleared here.
	SetWantsToGrab( false );
}

// ---------------------------------------------------------------------------------------------------------------------
// Input

void AKREquipmentZipline::HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent )
{
	const bool IsPressed = actionEvent == EDefaultEquipmentActionEvent::Pressed;
	if( action == EDefaultEquipmentAction::PrimaryFire )
	{
		SetWantsToGrab( IsPressed );
	}
	else if( action == EDefaultEquipmentAction::SecondaryFire && IsPressed )
	{
		// Primary fire holds the wish only while pressed, whereas a secondary press flips it and
		// the release changes nothing.
		SetWantsToGrab( !mWantToGrab );
	}
}

void AKREquipmentZipline::AddEquipmentActionBindings()
{
	Super::AddEquipmentActionBindings();
	if( UKREnhancedInputComponent* const Component = Cast<UKREnhancedInputComponent>( InputComponent ) )
	{
		Component->BindActionByTag( FKRGameplayTags::Input.PlayerMovement_Crouch, ETriggerEvent::Triggered, this, &AKREquipmentZipline::Input_Crouch );
		Component->BindActionByTag( FKRGameplayTags::Input.PlayerMovement_Jump, ETriggerEvent::Triggered, this, &AKREquipmentZipline::Input_Jump );
	}
}

void AKREquipmentZipline::Input_Crouch( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() && IsRiding() )
	{
		DoDrop();
	}
}

void AKREquipmentZipline::Input_Jump( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() )
	{
		JumpExit();
	}
}

void AKREquipmentZipline::SetWantsToGrab( bool wantsToGrab )
{
	if( mWantToGrab == wantsToGrab )
	{
		return;
	}
	mWantToGrab = wantsToGrab;
	// A replication notify doesn't run by itself on the machine that sets the value in C++, so it
	// is called by hand.
	OnRep_WantToGrab();
	if( !wantsToGrab )
	{
		JumpExit();
	}
}

void AKREquipmentZipline::OnRep_WantToGrab() { OnWantToGrabChanged( mWantToGrab ); }

// ---------------------------------------------------------------------------------------------------------------------
// Grabbing a wire

bool AKREquipmentZipline::CanGrab( AActor* actor, const FVector& point1, const FVector& point2 ) const
{
	const FVector Along = ( point2 - point1 ).GetSafeNormal();
	// The limit is compared with the Z of a unit vector, the sine of the slope, and not with
	// degrees. Ends 400 apart across and 300 in height give 0.6, in either direction. Ends that
	// coincide give a zero vector and are refused.
	return IsValid( actor ) && !Along.IsZero() && FMath::Abs( Along.Z ) <= mMaxZiplineAngle;
}

void AKREquipmentZipline::TryToGrab()
{
	if( !mWantToGrab || mReattachCooldownTimer > 0.f )
	{
		return;
	}
	FVector ViewLocation;
	FRotator ViewRotation;
	mPlayerCharacter->GetActorEyesViewPoint( ViewLocation, ViewRotation );
	if( const AController* const Controller = mPlayerCharacter->GetController() )
	{
		// The eyes are only the fallback; with a controller, its view point replaces both values.
		Controller->GetPlayerViewPoint( ViewLocation, ViewRotation );
	}
	const FVector Start = ViewLocation + ViewRotation.Vector() * mTraceStartOffset;
	const FVector End = Start + ViewRotation.Vector() * mTraceDistance;
	if( mVisualizeTraceDistance )
	{
		DrawDebugSphere( GetWorld(), End, mTraceRadius, 12, FColor::Cyan );
	}

	FCollisionQueryParams Params( SCENE_QUERY_STAT( GrabWire ), false, this );
	Params.AddIgnoredActor( mPlayerCharacter );
	TArray<FHitResult> Hits;
	// Only wire meshes are looked for, so walls don't stop the sweep, and a refused wire doesn't
	// hide the next one.
	GetWorld()->SweepMultiByObjectType(
		Hits, Start, End, FQuat::Identity, FCollisionObjectQueryParams( KRCollisionChannel::WireMesh ), FCollisionShape::MakeSphere( mTraceRadius ), Params );
	for( const FHitResult& Hit : Hits )
	{
		AKRBuildableWire* const Wire = Cast<AKRBuildableWire>( Hit.GetActor() );
		const FWireInstance* const Strand = IsValid( Wire ) ? Wire->GetWireInstanceForMeshComponent( Cast<UStaticMeshComponent>( Hit.GetComponent() ) )
															: nullptr;
		if( !Strand || !CanGrab( Wire, Strand->Locations[ 0 ], Strand->Locations[ 1 ] ) )
		{
			continue;
		}
		// The wire must pass level with or above the view. With the view at height 260 a level
		// wire at 300 is taken and one at 200 is not. The line counts as endless, so the point may
		// lie beyond the strand's ends.
		if( FMath::ClosestPointOnInfiniteLine( Strand->Locations[ 0 ], Strand->Locations[ 1 ], ViewLocation ).Z >= ViewLocation.Z )
		{
			ZiplineStart( Wire, Strand->Locations[ 0 ], Strand->Locations[ 1 ], mPlayerCharacter->GetActorForwardVector() );
			return;
		}
	}
}

void AKREquipmentZipline::ZiplineStart( AActor* ziplineActor, const FVector& point1, const FVector& point2, const FVector& actorForward )
{
	if( IsLocalInstigator() )
	{
		Local_ZiplineStart( ziplineActor, point1, point2, actorForward );
	}
	// The multicast also runs on the server, which is how a remote player's ride starts there. On
	// a listen server's host both branches run, and the multicast then skips him.
	if( HasAuthority() )
	{
		Multicast_ZiplineStart( ziplineActor, point1, point2, actorForward );
	}
}

void AKREquipmentZipline::Multicast_ZiplineStart_Implementation( AActor* ziplineActor, FVector point1, FVector point2, FVector actorForward )
{
	// A client that has only just joined may not know the wire yet. It still sees the rider, because his movement is replicated.
	if( !IsLocalInstigator() && ziplineActor )
	{
		Local_ZiplineStart( ziplineActor, point1, point2, actorForward );
	}
}

void AKREquipmentZipline::Local_ZiplineStart( AActor* ziplineActor, const FVector& point1, const FVector& point2, const FVector& actorForward )
{
	if( !GetRiderMovement() || IsRiding() )
	{
		return;
	}
	GetRiderMovement()->StartZiplineMovement( ziplineActor, point1, point2, actorForward );
	// The movement component may not have begun a ride, and effects and noise belong only to a
	// real one.
	if( !IsRiding() )
	{
		return;
	}
	StartZiplineEffects();
	if( HasAuthority() && mActiveNoise && !GetWorldTimerManager().IsTimerActive( mActiveNoiseTimerHandle ) )
	{
		MakeActiveNoise();
		// The timer first fires after one full interval, hence the direct call before it.
		GetWorldTimerManager().SetTimer( mActiveNoiseTimerHandle, this, &AKREquipmentZipline::MakeActiveNoise, mActiveNoiseFrequency, true );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Letting go

void AKREquipmentZipline::JumpExit()
{
	if( !IsRiding() )
	{
		return;
	}
	if( !HasAuthority() )
	{
		Server_JumpExit();
	}
	FVector ViewLocation;
	FRotator ViewRotation;
	mPlayerCharacter->GetActorEyesViewPoint( ViewLocation, ViewRotation );
	// Pitch is ignored. Looking along X with a velocity of 500 gives (500, 0, 500), a jump at 45
	// degrees; looking straight up leaves only the upward part.
	ZiplineEnd( ( FVector::UpVector + ViewRotation.Vector().GetSafeNormal2D() ) * mZiplineJumpLaunchVelocity );
}

// The forwarded key release may already have ended the ride on the server, in which case JumpExit
// returns early.
void AKREquipmentZipline::Server_JumpExit_Implementation() { JumpExit(); }

void AKREquipmentZipline::DoDrop()
{
	if( !HasAuthority() )
	{
		Server_DoDrop();
	}
	if( IsRiding() )
	{
		ZiplineEnd( FVector::ZeroVector );
	}
}

void AKREquipmentZipline::Server_DoDrop_Implementation() { DoDrop(); }

void AKREquipmentZipline::ZiplineEnd( FVector exitForce )
{
	// Stopping the movement or reapplying the wish could lead back here, and the guard keeps one
	// ride from ending twice.
	if( mIsEndingRide )
	{
		return;
	}
	if( IsLocalInstigator() )
	{
		Local_ZiplineEnd( exitForce );
	}
	if( HasAuthority() )
	{
		Multicast_ZiplineEnd( exitForce );
	}
}

void AKREquipmentZipline::Multicast_ZiplineEnd_Implementation( FVector exitForce )
{
	if( !IsLocalInstigator() )
	{
		Local_ZiplineEnd( exitForce );
	}
}

void AKREquipmentZipline::Local_ZiplineEnd( const FVector& exitForce )
{
	const TGuardValue<bool> Ending( mIsEndingRide, true );
	// mWantToGrab can outlast the ride, as after a jump with the key held. Without this wait the
	// next Tick could catch the same wire again.
	mReattachCooldownTimer = mZiplineReattachCooldown;
	GetWorldTimerManager().ClearTimer( mActiveNoiseTimerHandle );
	if( IsRiding() )
	{
		GetRiderMovement()->StopZiplineMovement( exitForce );
	}
	StopZiplineEffects();
	ReapplyWantsToGrabAfterZiplineEnd( mWantToGrab );
}

void AKREquipmentZipline::MakeActiveNoise() { UKRNoise::MakeNoiseOfType( mActiveNoise, mPlayerCharacter, GetActorLocation() ); }

void AKREquipmentZipline::PlayZiplineEffects_Implementation( FVector inLocation )
{
	if( mZiplineParticle )
	{
		UGameplayStatics::SpawnEmitterAtLocation( this, mZiplineParticle, inLocation );
	}
}
