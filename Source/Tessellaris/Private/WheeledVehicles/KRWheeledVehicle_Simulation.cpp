/*
 * Switches a vehicle between its real form, driven by physics, and a simulated one, in which the
 * info moves along the path and the vehicle itself is hidden. The server decides: SetSimulated and
 * StartGhosting enter the simulation, and TryLeaveSimulatedMode ends it if the place is free.
 * OnIsSimulatedChanged then carries out the switch, with the pose handed over through mInfo in
 * both directions. While simulated, TickSimulatedVehicle burns fuel, retries the return as a
 * player comes near and nudges the simulation away from what blocks it.
 */
#include "Components/SkeletalMeshComponent.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "InstancedFoliageActor.h"
#include "LandscapeProxy.h"
#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"
#include "WheeledVehicles/KRWheeledVehicleMovementComponent.h"

// --- The switch ---

void AKRWheeledVehicle::SetSimulated( bool isSimulated )
{
	if( !mIsServerVehicle || isSimulated == mIsSimulated )
	{
		return;
	}
	if( isSimulated )
	{
		// Entering happens at once, but leaving is only an attempt. A vehicle that ghosts along a
		// path is left out here, since its ghosting ends through TickSimulatedVehicle or
		// OnSimulationTargetReached.
		Super::SetSimulated( true );
	}
	else if( !IsGhostingOnPath() )
	{
		TryLeaveSimulatedMode();
	}
}

bool AKRWheeledVehicle::IsGhostingOnPath() const { return mInfo->IsGhosting() && mInfo->IsFollowingPath(); }

void AKRWheeledVehicle::TryLeaveSimulatedMode()
{
	if( mPendingSelfDriveStart )
	{
		return;
	}
	// Cleared first, so that TickSimulatedVehicle does not nudge the simulation away from an
	// obstacle found in an earlier attempt.
	mOverlappingActor = nullptr;
	if( mInfo->IsFollowingPath() )
	{
		// On a path, the vehicle returns only from the canon path and only where nothing solid
		// stands. Without a path, neither is checked.
		if( !mInfo->IsOnCanonPath() )
		{
			return;
		}
		mOverlappingActor = IsOverlappingOther( mInfo->GetActorTransform() );
		if( mOverlappingActor.IsValid() )
		{
			return;
		}
	}
	// Reached only when the return is certain to be asked for, so a failed attempt leaves the
	// ghosting as it was.
	if( mInfo->IsGhosting() )
	{
		mInfo->SetIsGhosting( false );
		mCanEndGhosting = false;
		mMesh->SetPhysicsLinearVelocity( FVector::ZeroVector );
	}
	Super::SetSimulated( false );
}

void AKRWheeledVehicle::StartGhosting()
{
	if( mIsServerVehicle && !mInfo->IsGhosting() )
	{
		// The base class may refuse, so mIsSimulated is read back afterwards instead of assuming
		// that the vehicle is now simulated.
		Super::SetSimulated( true );
		mInfo->SetIsGhosting( mIsSimulated ); // A jump pad may hold the vehicle in its real mode.
		mCanEndGhosting = false;
	}
}

void AKRWheeledVehicle::OnIsSimulatedChanged()
{
	if( !mInfo || !HasActorBegunPlay() || mIsDismantled )
	{
		return;
	}
	if( mIsServerVehicle )
	{
		mInfo->SetIsSimulated( mIsSimulated ); // A client's vehicle may know less than its info, and leave before it learns the rest.
	}
	// The pose is handed over before the visibility changes, so that whichever form appears
	// already stands in the right place.
	mIsSimulated ? EnterSimulation() : LeaveSimulation();
	mVehicleMovement->SetActive( !mIsSimulated );
	UpdateVehicleMeshVisibility( !mIsSimulated );
	mInfo->SetSimulationVisible( mIsSimulated );
}

// Takes the vehicle out of the physics and passes its transform to the info. The movement
// component loses its updated component so that it no longer moves the mesh, which traces can
// still find but nothing can push.
void AKRWheeledVehicle::EnterSimulation()
{
	mSimulationSpeedMatchTicks = 0;
	mVehicleMovement->StopMovementImmediately();
	mVehicleMovement->SetUpdatedComponent( nullptr );
	mMesh->SetSimulatePhysics( false );
	mMesh->SetCollisionEnabled( ECollisionEnabled::QueryOnly );

	mInfo->SetActorTransform( GetActorTransform() );
	if( UKRSplinePathMovementComponent* const Simulation = mInfo->GetSimulationMovement() )
	{
		// A vehicle that reaches a client simulated brings the place where it was real for the last time, which may be far behind.
		if( mInfo->IsFollowingPath() && ( mIsServerVehicle || mWasReal ) )
		{
			Simulation->TransitionToSimulation();
		}
		// UpdateSimulationPause may have halted the simulation to wait for the real vehicle, which
		// no longer needs to catch up.
		if( mIsServerVehicle )
		{
			Simulation->SetPaused( false );
		}
	}
	// Cleared only after the test above, which needs to know whether the vehicle was real on this
	// machine just before.
	mWasReal = false;
}

void AKRWheeledVehicle::LeaveSimulation()
{
	constexpr int32 SpeedMatchTicks = 5;
	mWasReal = true;
	UKRSplinePathMovementComponent* const Simulation = mInfo->GetSimulationMovement();
	if( Simulation )
	{
		// Drops what NudgeSimulation has added up, so that it does not carry over into the next
		// simulation.
		Simulation->SetSimulatedLocationOffset( FVector::ZeroVector );
	}
	// The pose has to be set before physics is switched on, or the body would start from the place
	// where it was hidden.
	SyncWithSimulation();
	mMesh->SetSimulatePhysics( true );
	mMesh->SetCollisionEnabled( ECollisionEnabled::QueryAndPhysics );
	mVehicleMovement->SetUpdatedComponent( mMesh );
	mVehicleMovement->RecreatePhysicsState();
	// Publishes the new pose at once if this machine owns it, and otherwise moves towards the one
	// in mInfo. Without it, mInfo would hold the pose from before the simulation until the next
	// tick.
	SmoothMovementReplication( 0.f );
	if( Simulation && mInfo->IsFollowingPath() )
	{
		mSimulationSpeedMatchTicks = SpeedMatchTicks;
	}
}

void AKRWheeledVehicle::UpdateVehicleMeshVisibility( bool isVisible )
{
	mMesh->SetVisibility( isVisible );
	TArray<USceneComponent*> Children;
	mMesh->GetChildrenComponents( true, Children );
	for( USceneComponent* const Child : Children )
	{
		// Actors attached to the vehicle have components among these children too, but they decide
		// on their own visibility.
		if( Child->GetOwner() == this )
		{
			Child->SetVisibility( isVisible );
		}
	}
	// The loop has just shown all of the vehicle's own children, so the state of lights that are
	// off has to be applied again.
	if( isVisible && !mVehicleLightsOn )
	{
		OnVehicleLightStatusChanged();
	}
}

// --- The simulated pose ---

FVector AKRWheeledVehicle::GetVehicleRealActorLocation() const { return mInfo ? mInfo->GetRealActorLocation() : GetActorLocation(); }

// Places the vehicle by the best source at hand: the simulated position while it follows a path,
// otherwise the info's transform on the server or the last authoritative pose on a client.
void AKRWheeledVehicle::SyncWithSimulation()
{
	if( !mInfo )
	{
		return;
	}
	// Without a path, the simulated pose is that of the last drive along one.
	UKRSplinePathMovementComponent* const Simulation = mInfo->IsFollowingPath() ? mInfo->GetSimulationMovement() : nullptr;
	if( Simulation && Simulation->HasSimulatedPosition() )
	{
		SetActorLocationAndRotation( Simulation->GetSimulatedLocation(), Simulation->GetSimulatedRotation() );
	}
	else if( mIsServerVehicle )
	{
		SetActorTransform( mInfo->GetActorTransform() );
	}
	else
	{
		// The info's transform is not replicated, so here it may be as old as the session.
		SetActorLocationAndRotation( mInfo->mAuthoritativeLocation, mInfo->mAuthoritativeRotation );
	}
}

void AKRWheeledVehicle::TickSimulatedVehicle( float deltaTime )
{
	UKRSplinePathMovementComponent& Simulation = *mInfo->GetSimulationMovement();
	Simulation.SetPaused( ShouldWaitForFuel() );

	if( ShouldConsumeFuel() && HasFuel() )
	{
		BurnFuel( deltaTime );
	}
	if( IsPlayerNear() )
	{
		SyncWithSimulation(); // The hidden vehicle already stands where it will appear.
	}
	// With the closest player beyond the effective distance, the vehicle stays simulated and the
	// checks of the place are spared. Both sides are squared, which saves a root.
	if( FMath::Square( AKRVehicleSubsystem::GetEffectiveSimulationDistance( this ) ) < mClosestPlayerDistanceSq )
	{
		return;
	}
	if( IsGhostingOnPath() )
	{
		// Once the simulation has been blocked, the permission stays until the ghosting ends or
		// starts anew, even if the way is free again in the next tick.
		mCanEndGhosting |= Simulation.IsBlocked();
		if( !mCanEndGhosting )
		{
			return;
		}
	}
	TryLeaveSimulatedMode();
	// An attempt has just failed because of an obstacle. The simulation is shifted only if a
	// player is near enough to need the real vehicle soon, or if it stands still and would not get
	// past by itself.
	if( mIsSimulated && mOverlappingActor.IsValid() && ( IsPlayerNear() || !Simulation.IsMoving() ) )
	{
		NudgeSimulation( *mOverlappingActor );
	}
}

// Uses 85 percent of the simulation distance: with 10000, a player counts as near within 8500.
bool AKRWheeledVehicle::IsPlayerNear() const
{
	constexpr float Share = 0.85f;
	return FMath::Square( Share * mSimulationDistance ) > mClosestPlayerDistanceSq;
}

// Shifts the simulation by up to 25 units in each call, and the shifts add up until
// LeaveSimulation clears them. Ground pushes it straight up, since the centre of a landscape says
// nothing about the way out. Other obstacles push it sideways by the level part of the direction:
// for ( 0.6, 0, 0.8 ) that is 15 units.
void AKRWheeledVehicle::NudgeSimulation( const AActor& obstacle )
{
	constexpr double Step = 25.0;
	const bool IsGround = obstacle.IsA<ALandscapeProxy>() || obstacle.IsA<AInstancedFoliageActor>();
	const FVector Away = ( mInfo->GetActorLocation() - obstacle.GetActorLocation() ).GetSafeNormal();
	UKRSplinePathMovementComponent& Simulation = *mInfo->GetSimulationMovement();
	Simulation.SetSimulatedLocationOffset( Simulation.GetSimulatedLocationOffset() + Step * ( IsGround ? FVector::UpVector : FVector( Away.X, Away.Y, 0.0 ) ) );
}

void AKRWheeledVehicle::OnSimulationTargetReached( AKRTargetPoint* target )
{
	if( !mIsServerVehicle )
	{
		return;
	}
	mInfo->SetTarget( target );
	if( mIsSimulated )
	{
		SyncWithSimulation();
	}
	// Each target reached is a chance to end the ghosting. If the attempt fails,
	// TickSimulatedVehicle may try again in each tick from now on.
	if( mInfo->IsGhosting() )
	{
		TryLeaveSimulatedMode();
		mCanEndGhosting = mInfo->IsGhosting();
	}
	if( !mInfo->GetCurrentStation() )
	{
		RestartFuelAccountAfterRefueling();
	}
}

// --- The real vehicle and its simulation ---

bool AKRWheeledVehicle::ShouldWaitForFuel() const
{
	const AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() );
	// The chosen vehicle of the subsystem is exempt and goes on without fuel.
	return !HasFuel() && !( Vehicles && Vehicles->GetTheChosenWheeledVehicle() == mInfo );
}

// Halts the simulation when it and the real vehicle are too far apart, so that the vehicle can
// close the gap, and lets it go on once they are near again.
void AKRWheeledVehicle::UpdateSimulationPause()
{
	UKRSplinePathMovementComponent& Simulation = *mInfo->GetSimulationMovement();
	Simulation.SetPaused( ShouldWaitForFuel() || FVector::Dist( GetActorLocation(), Simulation.GetSimulatedLocation() ) > mMaxDistanceToSimulation );
}

// Gives a vehicle that has just become real a push along the simulated velocity in up to five
// ticks, since it starts without the speed it seemed to have. It stops early without fuel or once
// the speed is reached.
void AKRWheeledVehicle::MatchSimulatedSpeed()
{
	constexpr double MaxSpeed = 2000.0;
	constexpr double ShareOfTick = 0.1;
	if( mSimulationSpeedMatchTicks <= 0 )
	{
		return;
	}
	const double Speed = mMesh->GetComponentVelocity().Size();
	const FVector SimulatedVelocity = mInfo->GetSimulationMovement()->GetSimulatedVelocity();
	if( !HasFuel() || Speed >= SimulatedVelocity.Size() )
	{
		mSimulationSpeedMatchTicks = 0;
		return;
	}
	// A simulated speed of 1500 adds 150 in each tick, while 3000 is limited to 2000 and adds 200.
	// A vehicle already above the limit gets no push, but the tick still counts.
	const double TargetSpeed = FMath::Min( SimulatedVelocity.Size(), MaxSpeed );
	if( TargetSpeed > Speed )
	{
		mMesh->AddImpulse( SimulatedVelocity.GetSafeNormal() * ( TargetSpeed * ShareOfTick ), NAME_None, true );
	}
	--mSimulationSpeedMatchTicks;
}

// Keeps only the yaw, so the vehicle stands upright and faces the same way. It is woken because a
// sleeping body would stay hanging in its new pose.
void AKRWheeledVehicle::TurnOverVehicle()
{
	SetActorRotation( FRotator( 0.0, GetActorRotation().Yaw, 0.0 ), ETeleportType::TeleportPhysics );
	mVehicleMovement->SetSleeping( false );
}

// --- The place ---

/** Returns the centre of the box around a vehicle without the lower half of its wheels, so that the ground does not count. */
static FVector GetCenterAboveWheels( const AKRWheeledVehicleInfo& info, const FTransform& transform )
{
	return transform.TransformPosition( info.GetLocalBounds().GetCenter() + FVector( 0.0, 0.0, info.GetWheelRadius() / 2.f ) );
}

// Components without collision or for queries only come before PhysicsOnly in the enumeration and
// do not count. So the mesh of another vehicle that EnterSimulation has hidden does not block a
// place.
static bool IsSolid( const UPrimitiveComponent* component ) { return component && component->GetCollisionEnabled() >= ECollisionEnabled::PhysicsOnly; }

AActor* AKRWheeledVehicle::IsOverlappingOther( const FTransform& transform ) const
{
	// Together with the raised centre, this lifts the bottom of the box by a full wheel radius and
	// leaves its top in place: for a radius of 60, the centre rises by 30 and the half height
	// shrinks by 30.
	const FVector Extent = mInfo->GetLocalBounds().GetExtent() - FVector( 0.0, 0.0, mInfo->GetWheelRadius() / 2.f );
	const FCollisionQueryParams Params( SCENE_QUERY_STAT( IsOverlappingOther ), false, this );
	TArray<FOverlapResult> Overlaps;
	GetWorld()->OverlapMultiByObjectType( Overlaps, GetCenterAboveWheels( *mInfo, transform ), transform.GetRotation(), FCollisionObjectQueryParams::AllObjects,
		FCollisionShape::MakeBox( Extent ), Params );
	const FOverlapResult* const Solid = Overlaps.FindByPredicate( []( const FOverlapResult& overlap ) { return IsSolid( overlap.GetComponent() ); } );
	return Solid ? Solid->GetActor() : nullptr;
}

// Looks straight down for as far as the simulation distance. A landscape is enough at any time,
// but other solid things count only if a player is within a quarter of that distance, such as 2500
// of 10000.
bool AKRWheeledVehicle::IsAboveSolidGround( const FTransform& transform ) const
{
	constexpr float NearShare = 0.25f;
	const bool IsPlayerVeryNear = FMath::Square( NearShare * mSimulationDistance ) > mClosestPlayerDistanceSq;
	const FVector Start = GetCenterAboveWheels( *mInfo, transform );
	const FCollisionQueryParams Params( SCENE_QUERY_STAT( IsAboveSolidGround ), false, this );
	TArray<FHitResult> Hits;
	GetWorld()->LineTraceMultiByObjectType(
		Hits, Start, Start - FVector( 0.0, 0.0, mSimulationDistance ), FCollisionObjectQueryParams::AllStaticObjects, Params );
	return Hits.ContainsByPredicate( [ IsPlayerVeryNear ]( const FHitResult& hit )
		{ return Cast<ALandscapeProxy>( hit.GetActor() ) || ( IsPlayerVeryNear && IsSolid( hit.GetComponent() ) ); } );
}
