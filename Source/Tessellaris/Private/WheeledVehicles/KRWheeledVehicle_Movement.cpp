/*
 * Keeps the copies of a vehicle on several machines together and lets it run things over. One
 * machine owns the pose: while the vehicle is not simulated, SmoothMovementReplication writes its
 * physics result into mInfo there and sends it to the server, whereas the other machines draw
 * their copy towards the pose in mInfo. The owner also looks once a second whether a building has
 * appeared over the vehicle. The second half sweeps a box ahead along the velocity from
 * GetOwnedVelocity, then breaks objects, knocks characters over and removes plants that it hits.
 */
#include "WheeledVehicles/KRWheeledVehicle.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/BoxComponent.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "DamageTypes/KRDamageType.h"
#include "Engine/DamageEvents.h"
#include "Engine/Engine.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "GameFramework/PlayerController.h"
#include "HAL/IConsoleManager.h"
#include "KRFiniteNumbers.h"
#include "KRGameplayEventTags.h"
#include "WheeledVehicles/KRVehicleDestroyableInterface.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"
#include "WheeledVehicles/KRWheeledVehicleMovementComponent.h"
#include "World/KRFoliageRemovalSubsystem.h"
#include "World/KRFoliageResourceUserData.h"

static TAutoConsoleVariable<int32> CVarWheeledVehicleDebug( TEXT( "KRWheeledVehicle.Debug" ), 0, TEXT( "Whenever to enable KRWheeledVehicle debugging" ) );

// --- Replicating the pose ---

/** Returns whether buildings and the ground leave a vehicle room at a place if it stands there on its wheels, which need more than its body. */
static bool HasRoomAt( const AKRWheeledVehicle& vehicle, const FVector& place, const FRotator& rotation )
{
	constexpr double MaxDent = 10.0; // The physics resolves what a collision or a bump causes.
	constexpr double MaxDepth = 300.0;
	UWorld& World = *vehicle.GetWorld();
	// The bounds keep their present offset from the actor, so the centre moves along with the
	// place but does not turn with the rotation.
	const FVector Center = place + vehicle.GetMesh()->Bounds.Origin - vehicle.GetActorLocation();
	FComponentQueryParams Params( SCENE_QUERY_STAT( HasRoomAt ), false, &vehicle );
	Params.AddIgnoredActor( vehicle.GetDriver() );
	FHitResult Ground;
	World.LineTraceSingleByChannel( Ground, Center, Center - FVector( 0.0, 0.0, MaxDepth ), ECC_Vehicle, Params );
	// Raises the tested pose to the ground but does not lower it: for a place at 100, ground at
	// 130 gives a test at 130, while ground at 60 leaves it at 100.
	const FVector OnWheels( place.X, place.Y, Ground.bBlockingHit ? FMath::Max( place.Z, Ground.ImpactPoint.Z ) : place.Z );

	TArray<FOverlapResult> Overlaps;
	World.ComponentOverlapMultiByChannel( Overlaps, vehicle.GetMesh(), OnWheels, rotation.Quaternion(), ECC_Vehicle, Params );
	// Only blocking components of the type WorldStatic count as a building, so a pawn in the way
	// does not make a place taken.
	const bool IsInBuilding = Overlaps.ContainsByPredicate( []( const FOverlapResult& overlap )
		{ return overlap.bBlockingHit && overlap.GetComponent() && overlap.GetComponent()->GetCollisionObjectType() == ECC_WorldStatic; } );
	FVector Push;
	// An overlap alone does not decide: the place still has room if a push of at most MaxDent
	// would free the vehicle.
	return !IsInBuilding || !World.EncroachingBlockingGeometry( &vehicle, OnWheels, rotation, &Push ) || Push.Size() <= MaxDent;
}

/** Takes a vehicle to a free place near it if a building has appeared over it, which would otherwise press it into the ground for good. */
static void LeaveNewBuilding( AKRWheeledVehicle& vehicle )
{
	constexpr double MaxDistance = 4000.0;
	constexpr double Step = 400.0;
	constexpr double Lift = 50.0;
	constexpr double MaxRise = 100.0; // It may end on a floor, but not on a machine that it could not drive down from.
	constexpr double MaxSlope = 0.1;
	const FVector Location = vehicle.GetActorLocation();
	if( HasRoomAt( vehicle, Location, vehicle.GetActorRotation() ) )
	{
		return;
	}
	const FRotator Upright( 0.0, vehicle.GetActorRotation().Yaw, 0.0 );
	// Searches in rings of eight directions, the nearest first, so that the vehicle is moved no
	// farther than needed. If nothing fits, it stays put and the next check in
	// SmoothMovementReplication tries again.
	for( double Distance = 0.0; Distance <= MaxDistance; Distance += Step )
	{
		for( double Angle = 0.0; Angle < 360.0; Angle += 45.0 )
		{
			FVector Place = Location + FRotator( 0.0, Upright.Yaw + Angle, 0.0 ).Vector() * Distance + FVector( 0.0, 0.0, Lift );
			// FindTeleportSpot may shift Place, so the height and the room are judged after it.
			// The permitted rise grows with the distance, from 100 on the spot to 140 at 400 and
			// 500 at 4000; Lift already uses up 50 of it.
			if( vehicle.GetWorld()->FindTeleportSpot( &vehicle, Place, Upright ) && Place.Z - Location.Z <= MaxRise + MaxSlope * Distance
				&& HasRoomAt( vehicle, Place, Upright ) )
			{
				vehicle.SetActorLocationAndRotation( Place, Upright, false, nullptr, ETeleportType::TeleportPhysics );
				return;
			}
		}
	}
}

// The machine whose player drives owns the pose, and the server does if the vehicle drives itself
// or has no controller. The others must follow mInfo, or their physics would drift apart.
bool AKRWheeledVehicle::OwnsPose() const { return IsLocallyControlled() || ( mIsServerVehicle && ( mIsSelfDriving || !Controller ) ); }

// A copy that only follows is moved by teleports, so its physics velocity does not tell how fast
// the vehicle drives.
FVector AKRWheeledVehicle::GetOwnedVelocity() const { return OwnsPose() ? mMesh->GetPhysicsLinearVelocity() : mInfo->mAuthoritativeLinearVel; }

// Can be true only on the server, for a vehicle driven from another machine. Only accepted poses
// renew mLastPoseTime, so a stream of rejected ones counts as silence too.
bool AKRWheeledVehicle::IsDriverSilent() const
{
	constexpr double LongestPause = 0.5;
	return mIsServerVehicle && !OwnsPose() && GetWorld()->GetTimeSeconds() - mLastPoseTime > LongestPause;
}

void AKRWheeledVehicle::SmoothMovementReplication( float deltaTime )
{
	if( mIsSimulated || !mMesh->IsRegistered() )
	{
		return;
	}
	if( !OwnsPose() )
	{
		if( IsDriverSilent() )
		{
			// Otherwise FollowAuthoritativePose would go on aiming ahead of the last pose,
			// although no newer one confirms the movement.
			mInfo->mAuthoritativeLinearVel = FVector::ZeroVector;
		}
		FollowAuthoritativePose( deltaTime );
		return;
	}
	constexpr double SecondsBetweenChecks = 1.0;
	const double Time = GetWorld()->GetTimeSeconds();
	// True in the frame in which the world time passes a full second: with a deltaTime of 0.03,
	// 12.01 gives 12 against 11, but 12.05 gives 12 twice. A deltaTime of 0, as LeaveSimulation
	// passes, does not trigger it.
	if( FMath::FloorToDouble( Time / SecondsBetweenChecks ) != FMath::FloorToDouble( ( Time - deltaTime ) / SecondsBetweenChecks ) )
	{
		LeaveNewBuilding( *this );
	}
	// The direct call fills the info on this machine; the one below travels to the server and
	// fills the info there.
	ReplicateMovementClientToServer_Implementation( GetActorLocation(), GetActorQuat(), mVehicleMovement->Velocity );
	if( !mIsServerVehicle )
	{
		ReplicateMovementClientToServer( GetActorLocation(), GetActorQuat(), mVehicleMovement->Velocity );
	}
}

// Stores a pose in mInfo, whether it comes from this machine or over the network. Numbers that are
// not finite, or a rotation too short to be normalized, leave the previous pose and mLastPoseTime
// untouched.
void AKRWheeledVehicle::ReplicateMovementClientToServer_Implementation( FVector AuthoritativeLoc, FQuat AuthoritativeQuat, FVector AuthoritativeVelocity )
{
	constexpr double MaxSpeed = 20000.0; // No vehicle falls faster.
	const double RotationSizeSq = AuthoritativeQuat.SizeSquared();
	if( mInfo && AreNumbersFinite( AuthoritativeLoc, AuthoritativeVelocity, RotationSizeSq ) && RotationSizeSq > UE_SMALL_NUMBER )
	{
		mInfo->mAuthoritativeLocation = AuthoritativeLoc;
		mInfo->mAuthoritativeRotation = AuthoritativeQuat.GetNormalized();
		// This velocity also sets how far FollowAuthoritativePose aims ahead and how far
		// TickPendingVehicleCollisions sweeps, so the limit bounds both.
		mInfo->mAuthoritativeLinearVel = AuthoritativeVelocity.GetClampedToMaxSize( MaxSpeed );
		mLastPoseTime = GetWorld()->GetTimeSeconds();
	}
}

void AKRWheeledVehicle::FollowAuthoritativePose( float deltaTime )
{
	constexpr double IgnoredError = 1.0;
	constexpr double IgnoredTurn = 0.02; // in radians
	constexpr double SmallError = 200.0;
	constexpr double SnapError = 1000.0;
	constexpr double MaxSecondsAstray = 1.0;
	constexpr double PredictedFrames = 2.0;

	const double Error = FVector::Dist( mInfo->mAuthoritativeLocation, GetActorLocation() );
	// A copy that is close enough is left to its own physics instead of being teleported by tiny
	// amounts in each frame.
	if( Error < IgnoredError && GetActorQuat().AngularDistance( mInfo->mAuthoritativeRotation ) < IgnoredTurn )
	{
		return;
	}
	const FDateTime Now = FDateTime::UtcNow();
	if( Error < SmallError )
	{
		mLastSmallErrorTime = Now;
	}
	// An error of 1000 or more is corrected at once. One between 200 and 1000 may last until the
	// last measured error below 200 is over a second old, which ends the wait for a copy that is
	// stuck.
	if( Error >= SnapError || ( Now - mLastSmallErrorTime ).GetTotalSeconds() > MaxSecondsAstray )
	{
		SetActorLocationAndRotation( mInfo->mAuthoritativeLocation, mInfo->mAuthoritativeRotation, false, nullptr, ETeleportType::TeleportPhysics );
		return;
	}

	// The share is one of each frame, however long that is.
	const double Share = FMath::Lerp( 0.2, 0.1, Error / SnapError );
	// The vehicle moves on while the copy closes only a share of the gap, so the aim lies ahead:
	// at 1000 units per second and 0.02 seconds per frame, by 40 units. The share falls from 0.2
	// without an error to 0.15 at 500.
	const FVector Target = mInfo->mAuthoritativeLocation + mInfo->mAuthoritativeLinearVel * ( PredictedFrames * deltaTime );
	const FVector NewLocation = FMath::Lerp( GetActorLocation(), Target, Share );
	FHitResult Obstacle;
	// The sweep stops the copy at an obstacle. The move is repeated without a sweep only if the
	// authoritative pose itself has room, so a copy is not dragged into a building.
	SetActorLocation( NewLocation, true, &Obstacle, ETeleportType::TeleportPhysics );
	if( Obstacle.bBlockingHit && HasRoomAt( *this, mInfo->mAuthoritativeLocation, mInfo->mAuthoritativeRotation.Rotator() ) )
	{
		// The vehicle itself has got past what holds this copy, such as a post at its corner or a block that it lies on.
		SetActorLocation( NewLocation, false, nullptr, ETeleportType::TeleportPhysics );
	}
	SetActorRotation( FQuat::Slerp( GetActorQuat(), mInfo->mAuthoritativeRotation, Share ).GetNormalized(), ETeleportType::TeleportPhysics );

	// Otherwise, a copy that lies on something falls and tips over faster and faster, as far in each frame as it has just been raised. Its velocity along the
	// ground is its own: with that of the vehicle, it would push on after a collision and throw others back.
	const FVector Velocity = mMesh->GetPhysicsLinearVelocity();
	// Limits the fall to that of the vehicle, or to 0 while it rises: if the copy falls at 900 and
	// the vehicle at 200, the copy is set to 200.
	const double FallVelocity = FMath::Min( mInfo->mAuthoritativeLinearVel.Z, 0.0 );
	if( Velocity.Z < FallVelocity )
	{
		mMesh->SetPhysicsLinearVelocity( FVector( Velocity.X, Velocity.Y, FallVelocity ) );
		// Keeps the turning about the vehicle's own up axis and drops the rest, which would tip it
		// over.
		mMesh->SetPhysicsAngularVelocityInRadians( mMesh->GetPhysicsAngularVelocityInRadians().ProjectOnToNormal( GetActorUpVector() ) );
	}
}

void AKRWheeledVehicle::MeasureVelocities( float deltaTime )
{
	const float Speed = float( mVehicleMovement->Velocity.Size() );
	// If no time has passed, the previous acceleration stands, since there is nothing to divide
	// by.
	if( deltaTime > 0.f )
	{
		mAcceleration = ( Speed - mLastSpeed ) / deltaTime;
	}
	mLastSpeed = Speed;
	mIsInReverseGear = mVehicleMovement->GetCurrentGear() < 0;
}

// --- Running things over ---

void AKRWheeledVehicle::TickPendingVehicleCollisions( float deltaTime )
{
	// Looks three frames ahead, but no more than a fifteenth of a second: at 60 frames per second
	// that is 0.05 seconds, while at 30 the limit of about 0.067 replaces 0.1.
	const float LookAhead = FMath::Min( 3.f * deltaTime, 1.f / 15.f );
	const FVector Start = mFoliageCollideBox->GetComponentLocation();
	FCollisionObjectQueryParams Objects( ECC_WorldStatic );
	Objects.AddObjectTypesToQuery( ECC_WorldDynamic );
	Objects.AddObjectTypesToQuery( ECC_Pawn );
	TArray<FHitResult> Hits;
	GetWorld()->SweepMultiByObjectType(
		Hits, Start, Start + GetOwnedVelocity() * LookAhead, GetActorQuat(), Objects, FCollisionShape::MakeBox( mFoliageCollideBox->GetScaledBoxExtent() ) );
	if( CVarWheeledVehicleDebug.GetValueOnGameThread() != 0 )
	{
		GEngine->AddOnScreenDebugMessage( INDEX_NONE, 0.f, FColor::Blue, FString::Printf( TEXT( "Number of overlaps: %d" ), Hits.Num() ) );
	}

	for( const FHitResult& Hit : Hits )
	{
		AActor* const Actor = Hit.GetActor();
		// One actor can appear in several hits, and a destroyable broken by an earlier one is no
		// longer valid here.
		if( !IsValid( Actor ) || Actor == mDriver.Get() )
		{
			continue;
		}
		// Destroyables are broken on whichever machine runs this, but characters are knocked over
		// only with authority.
		if( Actor->GetClass()->ImplementsInterface( UKRVehicleDestroyableInterface::StaticClass() ) )
		{
			BreakDestroyable( *Actor );
		}
		else if( AKRCharacterBase* const Character = HasAuthority() ? Cast<AKRCharacterBase>( Actor ) : nullptr )
		{
			KnockOver( *Character, Hit );
		}
	}
	RemoveRunOverFoliage( Hits );
}

void AKRWheeledVehicle::BreakDestroyable( AActor& destroyable )
{
	if( GetOwnedVelocity().Size() < IKRVehicleDestroyableInterface::Execute_GetForceThreshold( &destroyable ) )
	{
		return;
	}
	// The effect, the sound and the location are read from the object, so this has to come before
	// Destroy.
	if( GetNetMode() != NM_DedicatedServer )
	{
		Client_PlayFoliageDestroyedEffect( IKRVehicleDestroyableInterface::Execute_GetDestroyEffect( &destroyable ),
			IKRVehicleDestroyableInterface::Execute_GetDestroyAudioEvent( &destroyable ), destroyable.GetActorLocation() );
	}
	destroyable.Destroy();
}

void AKRWheeledVehicle::RemoveRunOverFoliage( const TArray<FHitResult>& hits )
{
	AKRFoliageRemovalSubsystem* const Foliage = AKRFoliageRemovalSubsystem::Get( GetWorld() );
	if( !Foliage )
	{
		return;
	}
	// Gathers the hits by component and removes the instances afterwards, because Hit.Item is an
	// index and removing one instance can change the indices of others.
	TMap<UHierarchicalInstancedStaticMeshComponent*, TArray<int32>> Instances;
	for( const FHitResult& Hit : hits )
	{
		UHierarchicalInstancedStaticMeshComponent* const Plants = Cast<UHierarchicalInstancedStaticMeshComponent>( Hit.GetComponent() );
		if( !AKRFoliageRemovalSubsystem::HasIdentifier( Plants, UKRFoliageIdentifier_VehicleDestroyable::StaticClass() ) || !Foliage->GetFoliageType( Plants ) )
		{
			continue;
		}
		TArray<int32>& InstancesOfPlants = Instances.FindOrAdd( Plants );
		// An instance that was hit twice gets one effect and one removal.
		if( InstancesOfPlants.Contains( Hit.Item ) )
		{
			continue;
		}
		InstancesOfPlants.Add( Hit.Item );
		if( GetNetMode() != NM_DedicatedServer )
		{
			const UKRFoliageResourceUserData* const UserData = UKRFoliageResourceUserData::Find( Plants->GetStaticMesh() );
			Client_PlayFoliageDestroyedEffect( UserData->mVehicleDestroyedEffect, UserData->mVehicleDestroyedEvent, Hit.ImpactPoint );
		}
	}
	for( const auto& Entry : Instances )
	{
		Foliage->RemoveFoliageInstances( nullptr, Entry.Key, Entry.Value, nullptr );
	}
}

void AKRWheeledVehicle::KnockOver( AKRCharacterBase& character, const FHitResult& hit )
{
	const FVector Velocity = GetOwnedVelocity();
	// Both limits must be passed: the vehicle's own in km/h, in either direction, and that of the
	// character in engine units per second.
	if( FMath::Abs( mSpeedInKMH ) <= mRagdollRunOverMinSpeed || Velocity.Size() < character.mMinVehiclePushVelocityForRagdoll )
	{
		return;
	}
	// Tells a first fall from a further hit: a character that already lies there is pushed again,
	// but neither counted nor damaged again.
	const bool WasDown = character.IsRagdolled();
	character.RagdollCharacter( true );
	// The call above need not succeed, so its result is read back before anything is pushed or
	// counted.
	if( !character.IsRagdolled() )
	{
		return;
	}
	const FVector Push = -hit.ImpactNormal;
	// Only the part of the velocity along the push counts: 1000 straight on gives 1000, but at 60
	// degrees to the push it gives 500.
	character.GetMesh3P()->AddImpulseAtLocation( Push * ( Velocity | Push ), hit.ImpactPoint );
	character.UpdateRagdollSyncData();
	if( WasDown )
	{
		return;
	}

	const bool IsPlayer = character.IsA<AKRCharacterPlayer>();
	// A player's fall counts for that player, a creature's for the player who owns the vehicle.
	// Without such a controller, no event is sent, but the damage below still follows.
	if( APlayerController* const Counted = IsPlayer ? character.GetController<APlayerController>() : Cast<APlayerController>( GetOwner() ) )
	{
		KRGameplayEventTags::Dispatch(
			GetWorld(), IsPlayer ? KRGameplayEventTags::PlayerKnockedOverByVehicle : KRGameplayEventTags::CreatureKnockedOverByVehicle, Counted );
	}
	const float Damage = mDamageAtSpeed.GetRichCurveConst()->Eval( float( mSpeedInKMH ) );
	if( CVarWheeledVehicleDebug.GetValueOnGameThread() != 0 )
	{
		GEngine->AddOnScreenDebugMessage( INDEX_NONE, 5.f, FColor::Purple, FString::Printf( TEXT( "Damage dealt: %f" ), Damage ) );
	}
	character.TakeDamage( Damage, FDamageEvent( mRunOverDamageTypeClass.Get() ), GetController(), this );

	constexpr float DefaultCharacterMass = 100.f;
	if( const float Mass = character.GetCharacterMovement()->Mass; Mass != DefaultCharacterMass )
	{
		character.GetMainMesh()->SetMassOverrideInKg( NAME_None, Mass );
	}
}
