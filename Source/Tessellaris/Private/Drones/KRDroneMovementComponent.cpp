/*
 * Computes a drone's flight step by step, on the server and on clients. The server sets an
 * instruction with MoveToLocation or FollowPath, which registers the component with the drone
 * subsystem; replication brings it to the clients, which register in turn and run the same steps,
 * pulled towards what the server last sent. TickDroneMovement returns the new location and
 * rotation to its caller instead of moving the actor. On arrival the server clears the instruction
 * and then reports it; without a new one, the drone coasts until it is nearly still and
 * unregisters.
 */
#include "Drones/KRDroneMovementComponent.h"

#include "Components/PrimitiveComponent.h"
#include "Drones/KRDroneSubsystem.h"
#include "Drones/KRDroneVehicle.h"
#include "Drones/RepairDroneValues.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "KRGameThread.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDroneMovementComponent )

/** Returns the way from one rotation to another, the short way round on each axis. */
static FRotator GetShortestTurn( const FRotator& from, const FRotator& to ) { return ( to - from ).GetNormalized(); }

UKRDroneMovementComponent::UKRDroneMovementComponent()
{
	SetIsReplicatedByDefault( true );
	SetNetAddressable();
}

void UKRDroneMovementComponent::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRDroneMovementComponent, mFlyingMode );
	DOREPLIFETIME( UKRDroneMovementComponent, mCurrentMovementInstruction );
	DOREPLIFETIME( UKRDroneMovementComponent, mCurrentPath );
	DOREPLIFETIME( UKRDroneMovementComponent, mBrakeWhenApproachingDestination );
	DOREPLIFETIME( UKRDroneMovementComponent, mFacingDirectionInstruction );
	DOREPLIFETIME( UKRDroneMovementComponent, mCurrentPathIndex );
	DOREPLIFETIME( UKRDroneMovementComponent, mCurrentDestination );
	DOREPLIFETIME( UKRDroneMovementComponent, mDirectionToFaceAtDestination );
	DOREPLIFETIME( UKRDroneMovementComponent, mDesiredFacingDirection );
	DOREPLIFETIME( UKRDroneMovementComponent, mServerVelocity );
}

void UKRDroneMovementComponent::OnRegister()
{
	Super::OnRegister();
	mDrone = CastChecked<AKRDroneVehicle>( GetOwner() );
}

void UKRDroneMovementComponent::BeginPlay()
{
	Super::BeginPlay();
	if( !HasAuthority() )
	{
		// Until a first update arrives, the client's own transform stands in for the server's, so
		// that blending pulls the drone nowhere.
		mReceivedLocation = mDrone->GetActorLocation();
		mReceivedRotation = mDrone->GetActorRotation();
	}
	else if( mCurrentMovementInstruction != EDroneMovementInstruction::DMI_None )
	{
		// An instruction restored from a save did not pass through SetMovementInstruction, so the
		// component is registered here.
		SetRegistered( true, false );
	}
}

void UKRDroneMovementComponent::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	SetRegistered( false, true );
	Super::EndPlay( endPlayReason );
}

void UKRDroneMovementComponent::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	DroneValues::RemoveInvalidPoints( mCurrentPath );
	DroneValues::Repair( mCurrentDestination, FVector::ZeroVector );
	DroneValues::Repair( mDesiredFacingDirection, FVector::ForwardVector );
	DroneValues::Repair( mVelocity, FVector::ZeroVector );
}

bool UKRDroneMovementComponent::HasAuthority() const { return IsValid( mDrone ) && mDrone->HasAuthority(); }

float UKRDroneMovementComponent::GetMaxSpeed() const
{
	switch( mFlyingMode )
	{
	case EDroneFlyingMode::DFM_Flying: return mDrone->GetSpeedFlying();
	case EDroneFlyingMode::DFM_Travel: return mDrone->GetSpeedTraveling();
	default: return 0.f;
	}
}

// --- Instructions ---

void UKRDroneMovementComponent::MoveToLocation(
	const FVector& location, EDroneFlyingMode flyingMode, const FVector& directionToFace, EDroneDirectionFacingIstruction facingDirectionInstruction )
{
	if( !HasAuthority() )
	{
		return;
	}
	// Clears the old flight but not mVelocity, so a drone that gets a new target in flight keeps
	// its momentum. It also sets the instruction to none, so that SetMovementInstruction below
	// sees a change and registers the component even if the kind of instruction is the same.
	CancelCurrentMovement();
	if( flyingMode == EDroneFlyingMode::DFM_None )
	{
		return;
	}
	SetFlyingMode( flyingMode );
	mCurrentDestination = location;
	mDirectionToFaceAtDestination = directionToFace;
	mFacingDirectionInstruction = facingDirectionInstruction;
	// A vector close to zero gives no direction, so the drone then keeps its heading.
	if( facingDirectionInstruction == EDroneDirectionFacingIstruction::DFI_AtStart && !directionToFace.IsNearlyZero( 0.1 ) )
	{
		mDesiredFacingDirection = directionToFace;
	}
	SetMovementInstruction( EDroneMovementInstruction::DMI_MoveToLocation );
	SendInstruction();
}

void UKRDroneMovementComponent::FollowPath( const TArray<FVector>& path, EDroneFlyingMode flyingMode, bool brakeWhenApproaching )
{
	if( !HasAuthority() )
	{
		return;
	}
	// A drone that was loaded on its way would otherwise fly back to the start of the path.
	const int32 FirstPoint = mCurrentPath == path && path.IsValidIndex( mCurrentPathIndex ) ? mCurrentPathIndex : 0;
	// FirstPoint has to be found before this call, which empties the stored path and sets the
	// index to 0.
	CancelCurrentMovement();
	if( flyingMode == EDroneFlyingMode::DFM_None || path.IsEmpty() )
	{
		return;
	}
	mCurrentPath = path;
	mCurrentPathIndex = FirstPoint;
	mBrakeWhenApproachingDestination = brakeWhenApproaching;
	SetFlyingMode( flyingMode );
	SetMovementInstruction( EDroneMovementInstruction::DMI_FollowPath );
	SendInstruction();
}

void UKRDroneMovementComponent::SendInstruction()
{
	// Until the clients have the new instruction, their drones stop at the former destination. A station can order a take-off from the factory tick.
	KRGameThread::RunOrPost( mDrone.Get(), []( AKRDroneVehicle& drone ) { drone.ForceNetUpdate(); } );
}

void UKRDroneMovementComponent::CancelCurrentMovement()
{
	if( !HasAuthority() )
	{
		return;
	}
	mCurrentPath.Empty();
	mCurrentPathIndex = 0;
	mCurrentDestination = FVector::ZeroVector;
	mBrakeWhenApproachingDestination = false;
	mFacingDirectionInstruction = EDroneDirectionFacingIstruction::DFI_None;
	mDirectionToFaceAtDestination = FVector::ZeroVector;
	mIsBraking = false;
	SetFlyingMode( EDroneFlyingMode::DFM_None );
	SetMovementInstruction( EDroneMovementInstruction::DMI_None );
}

void UKRDroneMovementComponent::SetFlyingMode( EDroneFlyingMode flyingMode )
{
	if( flyingMode != mFlyingMode )
	{
		mFlyingMode = flyingMode;
		OnFlyingModeChanged.Broadcast( flyingMode );
	}
}

void UKRDroneMovementComponent::SetMovementInstruction( EDroneMovementInstruction instruction )
{
	if( instruction == mCurrentMovementInstruction )
	{
		return;
	}
	mCurrentMovementInstruction = instruction;
	if( instruction == EDroneMovementInstruction::DMI_None )
	{
		OnMovementStoppedDelegate.Broadcast(); // The drone coasts, so it stays registered.
	}
	else
	{
		SetRegistered( true, false );
	}
}

void UKRDroneMovementComponent::OnRep_MovementInstruction( EDroneMovementInstruction previousInstruction )
{
	if( mIsBraking ) // Only a new instruction tells a client that the drone has arrived.
	{
		mIsBraking = false;
		OnBrakingStateChanged.Broadcast( false );
	}
	if( mCurrentMovementInstruction != EDroneMovementInstruction::DMI_None )
	{
		SetRegistered( true, false );
	}
}

void UKRDroneMovementComponent::SetRegistered( bool isRegistered, bool snapToFinalTransform )
{
	AKRDroneSubsystem* const Drones = AKRDroneSubsystem::Get( GetWorld() );
	if( isRegistered )
	{
		// Without a subsystem the flag stays false, so that a later call can try again. Once set,
		// it prevents a second registration.
		if( Drones && !mIsRegisteredForMovement )
		{
			mIsRegisteredForMovement = true;
			Drones->RegisterDroneMovement( this );
		}
		return;
	}

	if( snapToFinalTransform )
	{
		SnapToFinalTransform();
	}
	if( USceneComponent* const Root = mDrone->GetRootComponent() )
	{
		Root->ComponentVelocity = FVector::ZeroVector;
	}
	mIsRegisteredForMovement = false;
	if( Drones )
	{
		Drones->UnregisterDroneMovement( this );
	}
}

void UKRDroneMovementComponent::SnapToFinalTransform()
{
	// A client ends where the server last placed the drone. The server's own location is already
	// the true one, so only the heading is completed.
	if( !HasAuthority() )
	{
		mDrone->SetActorLocationAndRotation( mReceivedLocation, mReceivedRotation );
	}
	else if( !mDesiredFacingDirection.IsNearlyZero() )
	{
		mDrone->SetActorRotation( mDesiredFacingDirection.Rotation() );
	}
}

void UKRDroneMovementComponent::PostDroneReceiveLocationAndRotation( const FVector& location, const FRotator& rotation )
{
	if( !location.ContainsNaN() )
	{
		mReceivedLocation = location;
	}
	if( !rotation.ContainsNaN() )
	{
		mReceivedRotation = rotation;
	}
	if( mCurrentMovementInstruction != EDroneMovementInstruction::DMI_None )
	{
		SetRegistered( true, false ); // When a player joins, a drone in flight may arrive before the subsystem that moves it.
	}
}

// --- One step ---

void UKRDroneMovementComponent::TickDroneMovement( float deltaTime, FVector& out_location, FRotator& out_rotation )
{
	out_location = mDrone->GetActorLocation();
	out_rotation = mDrone->GetActorRotation();
	// Such a short step is skipped because velocities below are found by dividing by deltaTime.
	if( deltaTime < UCharacterMovementComponent::MIN_TICK_TIME )
	{
		return;
	}

	const FVector Start = out_location;
	const FVector StartVelocity = mVelocity;
	const bool WasBraking = mIsBraking;
	switch( mCurrentMovementInstruction )
	{
	case EDroneMovementInstruction::DMI_MoveToLocation: FlyToDestination( deltaTime, out_location ); break;
	case EDroneMovementInstruction::DMI_FollowPath: FlyAlongPath( deltaTime, out_location ); break;
	default:
		// At rest, Coast has returned the final transform and unregistering has zeroed the root's
		// velocity. Going on would count the jump to the final place as speed.
		if( !Coast( deltaTime, out_location, out_rotation ) )
		{
			return;
		}
	}
	if( mIsBraking != WasBraking )
	{
		OnBrakingStateChanged.Broadcast( mIsBraking );
	}
	if( HasAuthority() )
	{
		mServerVelocity = mVelocity;
	}
	else
	{
		// What the server has sent is old, and the next update may be far away. Until then it moves on as this drone does by itself.
		mReceivedLocation += out_location - Start;
		mServerVelocity += mVelocity - StartVelocity;
		BlendTowardsServer( deltaTime, out_location, out_rotation );
	}
	if( USceneComponent* const Root = mDrone->GetRootComponent() )
	{
		// Taken from the way really covered, so on a client it includes the blending.
		// ApplyVelocityToBody hands this value to the physics body and therefore has to run
		// afterwards.
		Root->ComponentVelocity = ( out_location - Start ) / deltaTime;
	}

	const FVector Facing = mDesiredFacingDirection.IsNearlyZero() ? out_rotation.Vector() : mDesiredFacingDirection;
	// A step takes a share of the turn that is left: with 90 degrees to go and 0.1 s, the drone
	// turns by 9, and ever more slowly as it closes in. The cap keeps a step of over a second from
	// turning too far. A direction has no roll, so any roll fades out too.
	out_rotation += GetShortestTurn( out_rotation, Facing.Rotation() ) * FMath::Min( deltaTime, 1.f );
}

void UKRDroneMovementComponent::ApplyVelocityToBody() const
{
	if( UPrimitiveComponent* const Root = Cast<UPrimitiveComponent>( mDrone->GetRootComponent() ) )
	{
		Root->SetPhysicsLinearVelocity( Root->ComponentVelocity );
	}
}

bool UKRDroneMovementComponent::Coast( float deltaTime, FVector& location, FRotator& rotation )
{
	constexpr double RestingSpeed = 1.0;
	constexpr float DecayPerSecond = 0.3f;
	// The test is made per axis: the drone rests once no axis is faster than 1. Until then a step
	// of 0.1 s lowers a speed of 100 to 97 and carries the drone 9.7 units.
	if( !mVelocity.IsNearlyZero( RestingSpeed ) )
	{
		mVelocity -= mVelocity * ( DecayPerSecond * deltaTime );
		location += mVelocity * deltaTime;
		return true;
	}

	SetRegistered( false, false );
	if( !HasAuthority() )
	{
		// While this drone still coasted, the place that the server had sent moved on with it. If the server's drone rests already, that place is its last.
		const FRepMovement& Sent = mDrone->GetReplicatedMovement();
		location = Sent.LinearVelocity.IsNearlyZero() ? Sent.Location : mReceivedLocation;
		rotation = mReceivedRotation;
	}
	else if( !mDesiredFacingDirection.IsNearlyZero() )
	{
		rotation = mDesiredFacingDirection.Rotation();
	}
	return false;
}

void UKRDroneMovementComponent::FlyToDestination( float deltaTime, FVector& location )
{
	if( MoveTowardsLocation( mCurrentDestination, deltaTime, location, true ) )
	{
		OnArrived();
	}
}

void UKRDroneMovementComponent::FlyAlongPath( float deltaTime, FVector& location )
{
	if( !mCurrentPath.IsValidIndex( mCurrentPathIndex ) )
	{
		// An empty path or an index beyond its end leaves nothing to fly to. The server drops the
		// instruction without reporting an arrival; on a client the cancel does nothing, so the
		// drone waits for the server.
		CancelCurrentMovement();
		return;
	}
	const bool IsLastPoint = mCurrentPathIndex == mCurrentPath.Num() - 1;
	// Points on the way are flown through without braking, and so is the last one unless braking
	// was asked for.
	if( !MoveTowardsLocation( mCurrentPath[ mCurrentPathIndex ], deltaTime, location, mBrakeWhenApproachingDestination && IsLastPoint ) )
	{
		return;
	}
	if( IsLastPoint )
	{
		OnArrived();
	}
	else
	{
		++mCurrentPathIndex;
	}
}

void UKRDroneMovementComponent::OnArrived()
{
	if( mFacingDirectionInstruction == EDroneDirectionFacingIstruction::DFI_AtDestination && !mDirectionToFaceAtDestination.IsNearlyZero() )
	{
		mDesiredFacingDirection = mDirectionToFaceAtDestination;
	}
	if( HasAuthority() )
	{
		// The cancel comes after the facing values are read, since it clears them, and before the
		// broadcast, since a listener may give the next instruction, which it would wipe out. A
		// client keeps its instruction and arrives again in each step until the server sends
		// another.
		CancelCurrentMovement();
		OnDestinationReachedDelegate.Broadcast();
	}
}

// Flies one step and returns whether the target is reached. Each axis has its own speed and is
// judged by its seconds to the target: above one second it speeds up, below that it brakes if
// asked to. Near the target the two alternate, so that the speed falls along with the distance
// left.
bool UKRDroneMovementComponent::MoveTowardsLocation( const FVector& target, float deltaTime, FVector& location, bool shouldBrake )
{
	constexpr double AxisTolerance = 1.0; // An axis that is closer than this keeps its velocity.
	constexpr double MinBrakingSpeed = 100.0; // No drone creeps into its target.
	constexpr double ArrivalMargin = 200.0; // In units for each second of the step.
	constexpr double MinFacingComponent = 0.1; // A drone that flies straight up keeps its heading.

	const double MaxSpeed = GetMaxSpeed();
	const FVector Distance = target - location;
	const FVector Direction = Distance.GetSafeNormal();
	bool IsBrakingOnAllAxes = true;
	for( int32 Axis = 0; Axis < 3; ++Axis )
	{
		if( FMath::Abs( Distance[ Axis ] ) <= AxisTolerance )
		{
			continue;
		}
		double Speed = mVelocity[ Axis ];
		const double Sign = FMath::Sign( Distance[ Axis ] );
		// An axis that stands still would never arrive, so it counts as very far away and speeds
		// up.
		const double SecondsToTarget = Speed != 0.0 ? FMath::Abs( Distance[ Axis ] / Speed ) : double( MAX_flt );
		if( SecondsToTarget > 1.0 )
		{
			// With a top speed of 1000, a speed of 500, 3000 units to go and a step of 0.1 s, the
			// axis is 6 s away and gains 100. Just above one second the gain shrinks, which
			// softens the change to braking.
			Speed += Sign * MaxSpeed * FMath::Min<double>( SecondsToTarget - 1.0, deltaTime );
			IsBrakingOnAllAxes = false;
		}
		else if( shouldBrake && FMath::Abs( Speed ) > UE_SMALL_NUMBER )
		{
			// A step of 0.1 s takes 40 percent off a speed of 1000, leaving 600. At low speeds
			// MaxSpeed sets the least deceleration, and the inner Min stops the axis at 0 instead
			// of reversing it.
			const double Deceleration = FMath::Max( MaxSpeed, 4.0 * FMath::Abs( Speed ) ) * deltaTime;
			Speed -= FMath::Sign( Speed ) * FMath::Min( FMath::Abs( Speed ), Deceleration );
		}
		else
		{
			Speed += Sign * MaxSpeed * deltaTime;
			IsBrakingOnAllAxes = false;
		}
		// Each axis gets its part of the top speed: for a direction of (0.6, 0.8, 0) and a top
		// speed of 1000 the limits are 600 and 800, which together make 1000.
		const double Limit = FMath::Abs( Direction[ Axis ] ) * MaxSpeed;
		mVelocity[ Axis ] = FMath::Clamp( Speed, -Limit, Limit );
	}

	if( IsBrakingOnAllAxes && mVelocity.SizeSquared() <= FMath::Square( MinBrakingSpeed ) )
	{
		mVelocity = mVelocity.GetSafeNormal() * MinBrakingSpeed;
	}
	for( int32 Axis = 0; Axis < 3; ++Axis )
	{
		const double Limit = FMath::Abs( Distance[ Axis ] ) / deltaTime; // No step goes beyond the target.
		mVelocity[ Axis ] = FMath::Clamp( mVelocity[ Axis ], -Limit, Limit );
	}
	// Stays set even if a later step speeds up again. CancelCurrentMovement or, on a client,
	// OnRep_MovementInstruction resets it.
	mIsBraking |= IsBrakingOnAllAxes && shouldBrake;

	const FVector Step = mVelocity * deltaTime;
	// Tests along the line of flight whether two steps bring the drone within 200 * deltaTime of
	// the target. With 30 units left, a speed of 100 and a step of 0.1 s, two steps cover 20 and
	// the other 10 lie within the margin of 20, so the drone is put on the target. If it is there
	// already, Direction is zero and the test holds.
	if( float( Direction | ( location + Step * 2.0 ) ) >= float( ( Direction | target ) - ArrivalMargin * deltaTime ) )
	{
		location = target;
		mVelocity = shouldBrake ? FVector::ZeroVector : mVelocity;
		return true;
	}
	location += Step;
	// With a facing instruction the heading is set elsewhere, and turning into the direction of
	// flight would overwrite it.
	if( mFacingDirectionInstruction == EDroneDirectionFacingIstruction::DFI_None
		&& ( FMath::Abs( Direction.X ) > MinFacingComponent || FMath::Abs( Direction.Y ) > MinFacingComponent ) )
	{
		mDesiredFacingDirection = Direction.GetSafeNormal2D();
	}
	return false;
}

void UKRDroneMovementComponent::BlendTowardsServer( float deltaTime, FVector& location, FRotator& rotation )
{
	// The larger the difference, the larger the share of it that a step takes back.
	const auto GetShare = [ deltaTime ]( double size ) { return FMath::Min( size / 100.0 * deltaTime, 1.0 ); };
	mVelocity += ( mServerVelocity - mVelocity ) * GetShare( mServerVelocity.Size() );
	// At 50 units apart, a step of 0.1 s takes back 5 percent, or 2.5 units; from 1000 units on it
	// takes back the whole difference.
	location += ( mReceivedLocation - location ) * GetShare( FVector::Dist( mReceivedLocation, location ) );
	rotation += GetShortestTurn( rotation, mReceivedRotation ) * FMath::Min( 2.f * deltaTime, 1.f );
}
