/*
 * Throws characters, vehicles and physics objects off a pad along a simulated arc, paid for from a
 * power bank that fills while the pad produces. Overlap events keep three lists of what stands on
 * the pad. A launch follows when something is listed and the bank covers the cost, whichever comes
 * second. Each launch simulates the arc anew and then solves, for each object, the velocity that
 * takes it from where it stands to the common landing point. A world subsystem counts the bounces
 * that a player chains across pads.
 */
#include "Buildables/KRBuildableJumppad.h"

#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/BoxComponent.h"
#include "Components/SplineComponent.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Factory/KRProductionStatus.h"
#include "Hologram/KRJumpPadLauncherHologram.h"
#include "KRGameThread.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "TimerManager.h"
#include "WheeledVehicles/KRVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableJumppad )

// Returns how many launches in a row the player has made without a long pause. With a reset time
// of 2, launches at 10, 11.5 and 15 seconds return 0, 1 and 0, as the last pause is 3.5. A pause
// of exactly 2 also resets.
int32 UKRJumpChainSubsystem::TrackLaunch( AKRCharacterPlayer& player, float resetTime )
{
	// Drops players that no longer exist. This must come before the search, because removing
	// entries later could move the one that Entry points to.
	mTrackedPlayers.RemoveAll( []( const FTrackedPlayer& entry ) { return !entry.Player.IsValid(); } );

	const float Now = static_cast<float>( GetWorld()->GetTimeSeconds() );
	FTrackedPlayer* const Entry = mTrackedPlayers.FindByPredicate( [ &player ]( const FTrackedPlayer& entry ) { return entry.Player == &player; } );
	if( !Entry )
	{
		mTrackedPlayers.Add( { &player, 0, Now } );
		UE_LOG( LogJumpPad, Verbose, TEXT( "Creating new jump pad tracking data for player \"%s\". Num tracked players: %i" ), *player.GetName(),
			mTrackedPlayers.Num() );
		return 0;
	}

	const float Pause = Now - Entry->LastLaunchTime;
	// Written in both cases, so the pause is measured from the latest launch, not from the start
	// of the chain.
	Entry->LastLaunchTime = Now;
	if( Pause >= resetTime )
	{
		Entry->NumChainedBounces = 0;
		UE_LOG( LogJumpPad, Verbose, TEXT( "Chained jumps for player \"%s\" reset. Time since last jump: %.2f" ), *player.GetName(), Pause );
	}
	else
	{
		++Entry->NumChainedBounces;
		UE_LOG( LogJumpPad, Verbose, TEXT( "Chained jump for player \"%s\" now at %i. Time since last jump: %.2f" ), *player.GetName(),
			Entry->NumChainedBounces, Pause );
	}
	return Entry->NumChainedBounces;
}

AKRBuildableJumppad::AKRBuildableJumppad()
{
	mHologramClass = AKRJumpPadLauncherHologram::StaticClass();

	mLauncherMeshComponent = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "LauncherMeshComponent" ) );
	mLauncherMeshComponent->SetupAttachment( RootComponent );
	mLauncherMeshComponent->ComponentTags.Add( TEXT( "HologramIgnore" ) );

	mLauncherBox = CreateDefaultSubobject<UBoxComponent>( TEXT( "LauncherBox" ) );
	// The box hangs on the launcher mesh and turns with it, which is why SetLaunchAngle also moves
	// the point where the arc starts.
	mLauncherBox->SetupAttachment( mLauncherMeshComponent );
	mLauncherBox->SetGenerateOverlapEvents( true );
}

void AKRBuildableJumppad::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( AKRBuildableJumppad, mLaunchAngle, COND_InitialOnly );
	DOREPLIFETIME( AKRBuildableJumppad, mHasPowerForLaunch );
}

void AKRBuildableJumppad::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() )
	{
		// Sets the level to itself to bring mHasPowerForLaunch in line with it.
		SetPowerLevel( mCurrentPowerLevel );
	}

	// A client gets no notify for the angle of the class, and would have no arc.
	SetLaunchAngle( mLaunchAngle );
	mLauncherBox->OnComponentBeginOverlap.AddDynamic( this, &AKRBuildableJumppad::OnOverlapBegin );
	mLauncherBox->OnComponentEndOverlap.AddDynamic( this, &AKRBuildableJumppad::OnOverlapEnd );

	// SetLaunchAngle has moved the box before its handlers were bound, so they missed whoever stands here already. He is thrown once all others have begun play.
	for( const FOverlapInfo& Overlap : mLauncherBox->GetOverlapInfos() )
	{
		AddToLaunch( Overlap.OverlapInfo.GetComponent() );
	}
	KRGameThread::Post( this, &AKRBuildableJumppad::LaunchIfReady );
}

void AKRBuildableJumppad::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( endPlayReason == EEndPlayReason::Destroyed )
	{
		GetWorldTimerManager().ClearTimer( mKillTimer );
	}
}

void AKRBuildableJumppad::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	// Rebuilds the launcher's rotation and the arc, which both follow from the angle.
	SetLaunchAngle( mLaunchAngle );
}

// --- Charging ---

void AKRBuildableJumppad::Factory_TickProducing( float dt )
{
	Super::Factory_TickProducing( dt );
	// Adds power times time, held between zero and the capacity. A level of 40, a consumption of
	// 20, a multiplier of 0.5 and a dt of 1 give 50.
	SetPowerLevel( FMath::Max( FMath::Min( mCurrentPowerLevel + GetProducingPowerConsumption() * mChargeRateMultiplier * dt, mPowerBankCapacity ), 0.f ) );

	// Every sub-step of a frame may post, so the task asks again.
	if( IsReadyToLaunch() )
	{
		KRGameThread::RunOrPost( this, &AKRBuildableJumppad::LaunchIfReady );
	}
}

// Level and flag must change together, so the level is written only here. The flag is what clients
// receive. A level equal to the cost is enough.
void AKRBuildableJumppad::SetPowerLevel( float level )
{
	mCurrentPowerLevel = level;
	mHasPowerForLaunch = mCurrentPowerLevel >= mLaunchPowerCost;
}

// A charged pad shows as producing whether or not it draws power. Standby means that it is still
// charging, and error that it is neither charged nor charging.
EProductionStatus AKRBuildableJumppad::GetProductionIndicatorStatus() const
{
	if( mHasPowerForLaunch )
	{
		return EProductionStatus::IS_PRODUCING;
	}
	return IsProducing() ? EProductionStatus::IS_STANDBY : EProductionStatus::IS_ERROR;
}

// --- The arc ---

void AKRBuildableJumppad::SetLaunchAngle( float Angle )
{
	mLaunchAngle = Angle;
	// A static component refuses to be moved during play, so it is made movable just for the turn.
	mLauncherMeshComponent->SetMobility( EComponentMobility::Movable );
	mLauncherMeshComponent->SetRelativeRotation( MakeLauncherRotation( Angle ) );
	mLauncherMeshComponent->SetMobility( EComponentMobility::Static );
	// Must come last, as the arc starts from the box that has just been turned.
	ResimulateTrajectory();
}

// Tilts from the pad's right vector towards its up vector: 0 degrees is flat, 90 is straight up,
// and 30 gives about 0.87 right and 0.5 up. The result has length 1, so the caller can multiply it
// by a speed.
FVector AKRBuildableJumppad::MakeLaunchDirection( const FQuat& padRotation, float launchAngle )
{
	const float Radians = FMath::DegreesToRadians( launchAngle );
	return padRotation.GetRightVector() * FMath::Cos( Radians ) + padRotation.GetUpVector() * FMath::Sin( Radians );
}

const FTrajectoryData& AKRBuildableJumppad::ResimulateTrajectory()
{
	mTrajectoryData = SimulateTrajectory(
		GetWorld(), mLauncherBox->GetComponentLocation(), GetLaunchDirection() * mLaunchVelocity, mTrajectoryGravityMultiplier, this );
	UpdateDestinationLocation();
	return mTrajectoryData;
}

// Follows the flight in steps of 0.05 seconds until something solid is hit, for 200 steps or about
// 10 seconds at most. If nothing is hit, the last point reached serves as the landing. The pad
// passed in is ignored, as the arc starts within it.
FTrajectoryData AKRBuildableJumppad::SimulateTrajectory(
	const UWorld* pWorld, const FVector& StartLocation, const FVector& LaunchVector, float GravityMultiplier, const AKRBuildableJumppad* pJumpPad )
{
	constexpr float StepTime = 0.05f;
	constexpr int32 MaxSteps = 200;
	const float Gravity = pWorld->GetGravityZ() * GravityMultiplier;
	FCollisionQueryParams Params;
	if( pJumpPad )
	{
		Params.AddIgnoredActor( pJumpPad );
	}

	FTrajectoryData Result;
	FVector Velocity = LaunchVector;
	FVector Current = StartLocation;
	FVector Next = StartLocation + Velocity * StepTime;
	double Highest = StartLocation.Z;
	for( int32 Step = 0; Step < MaxSteps; ++Step )
	{
		Result.Points.Add( Current );
		Velocity.Z += Gravity * StepTime;
		Current = Next;
		Next += Velocity * StepTime;
		Highest = FMath::Max( Highest, Current.Z );

		// A trace for no particular object type is stopped by all that blocks the static world, and so passes through triggers and holograms.
		FHitResult Hit;
		bool IsHit = pWorld->LineTraceSingleByChannel( Hit, Current, Next, ECC_WorldStatic, Params );
		// Each pass ignores one more actor and traces the same stretch again, until it is clear or
		// something lasting is hit.
		while( IsHit && Hit.GetActor() && ( Hit.GetActor()->IsA<APawn>() || Hit.GetComponent()->IsSimulatingPhysics() ) )
		{
			// What can move will be elsewhere when the pad throws, or is what it throws.
			Params.AddIgnoredActor( Hit.GetActor() );
			IsHit = pWorld->LineTraceSingleByChannel( Hit, Current, Next, ECC_WorldStatic, Params );
		}
		if( IsHit )
		{
			// Cuts the last stretch short at the obstacle, so the landing lies on its surface.
			Next = Hit.ImpactPoint;
			break;
		}
	}

	Result.Points.Add( Next );
	Result.LandingLocation = Next;
	// Height above the start, never negative because Highest begins there. The final point is
	// compared here because the loop has only looked at Current.
	Result.ApexHeight = static_cast<float>( FMath::Max( Highest, Next.Z ) - StartLocation.Z );
	return Result;
}

// Finds the velocity that rises to the apex and comes down at the landing point under the given
// gravity, which must be negative. With gravity -980, an apex of 490 and a landing 2000 away at
// equal height, rise and fall take 1 second each, so the speeds are 1000 across and 980 up. With
// no height to rise and none to fall, the flight time is zero and the result is not finite.
// Callers must therefore test ContainsNaN, which also catches infinity.
FVector AKRBuildableJumppad::CalculateLaunchVelocity( const FVector& startLocation, float gravity ) const
{
	const FVector ToLanding = mTrajectoryData.LandingLocation - startLocation;
	const float Climb = static_cast<float>( ToLanding.Z );
	// Something that starts lower than the box may have to climb beyond the simulated apex.
	// Raising the apex to the landing keeps the fall from having a negative height.
	const float Apex = FMath::Max( mTrajectoryData.ApexHeight, Climb );
	const float FlightTime = FMath::Sqrt( -2.f * Apex / gravity ) + FMath::Sqrt( FMath::Max( 0.f, 2.f * ( Climb - Apex ) / gravity ) );
	FVector Velocity( ToLanding.X / FlightTime, ToLanding.Y / FlightTime, FMath::Sqrt( -2.f * gravity * Apex ) );

	// The limit grows with gravity: a character with twice the world's gravity may leave at twice
	// mLaunchVelocity. Under the world's own gravity the limit is mLaunchVelocity itself.
	const float MaxSpeed = gravity / GetWorld()->GetGravityZ() * mLaunchVelocity;
	if( !Velocity.ContainsNaN() && Velocity.SizeSquared() > FMath::Square( MaxSpeed ) )
	{
		Velocity = Velocity.GetSafeNormal() * MaxSpeed;
		UE_LOG( LogJumpPad, Warning, TEXT( "Exceeding max launch velocity, reducing to max." ) );
	}
	UE_LOG( LogJumpPad, Display, TEXT( "Launch Velocity: %f" ), Velocity.Size() );
	return Velocity;
}

// --- Launching ---

void AKRBuildableJumppad::OnOverlapBegin( UPrimitiveComponent* OverlappedComponent, AActor* OtherActor, UPrimitiveComponent* OtherComp, int32 OtherBodyIndex,
	bool bFromSweep, const FHitResult& SweepResult )
{
	AddToLaunch( OtherComp );
	LaunchIfReady();
}

// Sorts what has arrived into the lists. A vehicle never goes in as a loose component, or it would
// be thrown twice. A character goes in once, however many of its parts overlap, and a part of it
// that simulates physics is listed as well.
void AKRBuildableJumppad::AddToLaunch( UPrimitiveComponent* component )
{
	AActor* const Actor = IsValid( component ) ? component->GetOwner() : nullptr;
	if( !IsValid( Actor ) || Actor == this )
	{
		return;
	}
	if( AKRCharacterBase* const Character = Cast<AKRCharacterBase>( Actor ) )
	{
		CharactersToLaunch.AddUnique( Character );
	}
	if( AKRVehicle* const Vehicle = Cast<AKRVehicle>( Actor ) )
	{
		VehiclesToLaunch.AddUnique( Vehicle );
	}
	else if( component->IsSimulatingPhysics() )
	{
		ComponentsToLaunch.AddUnique( component );
	}
}

// Whoever leaves while the pad is charging is not thrown. A failed cast gives null, which matches
// no listed object.
void AKRBuildableJumppad::OnOverlapEnd( UPrimitiveComponent* OverlappedComp, AActor* OtherActor, UPrimitiveComponent* OtherComp, int32 OtherBodyIndex )
{
	CharactersToLaunch.Remove( Cast<AKRCharacterBase>( OtherActor ) );
	VehiclesToLaunch.Remove( Cast<AKRVehicle>( OtherActor ) );
	ComponentsToLaunch.Remove( OtherComp );
}

bool AKRBuildableJumppad::IsReadyToLaunch() const
{
	return mHasPowerForLaunch && !( ComponentsToLaunch.IsEmpty() && CharactersToLaunch.IsEmpty() && VehiclesToLaunch.IsEmpty() );
}

// Tests at the moment of the launch, since a posted task may find that the power is spent or the
// pad is empty.
void AKRBuildableJumppad::LaunchIfReady()
{
	if( IsReadyToLaunch() )
	{
		Launch();
	}
}

void AKRBuildableJumppad::OnRep_HasPowerForLaunch()
{
	// LaunchVehicle also sets the velocity on the machine that controls the vehicle. That client
	// must launch by itself when the power arrives while its vehicle is waiting.
	if( mHasPowerForLaunch
		&& VehiclesToLaunch.ContainsByPredicate( []( const AKRVehicle* vehicle ) { return IsValid( vehicle ) && vehicle->IsLocallyControlled(); } ) )
	{
		Launch();
	}
}

void AKRBuildableJumppad::Launch()
{
	UE_LOG( LogJumpPad, Display, TEXT( "LAUNCH [Components: %i, Characters: %i, Vehicles: %i]" ), ComponentsToLaunch.Num(), CharactersToLaunch.Num(),
		VehiclesToLaunch.Num() );

	ResimulateTrajectory(); // What stood in the way when the pad was built may be gone by now.

	// The lists are taken first, because a launch raises events that may change them.
	const TArray<TObjectPtr<UPrimitiveComponent>> Components = MoveTemp( ComponentsToLaunch );
	// Moving a list also empties it. What stays on the pad after a launch is not thrown again
	// until a new overlap lists it.
	const TArray<TObjectPtr<AKRCharacterBase>> Characters = MoveTemp( CharactersToLaunch );
	const TArray<TObjectPtr<AKRVehicle>> Vehicles = MoveTemp( VehiclesToLaunch );
	double HighestSpeed = 0.;
	for( UPrimitiveComponent* const Component : Components )
	{
		HighestSpeed = FMath::Max( HighestSpeed, IsValid( Component ) ? LaunchComponent( *Component ) : 0. );
	}
	for( AKRCharacterBase* const Character : Characters )
	{
		HighestSpeed = FMath::Max( HighestSpeed, IsValid( Character ) ? LaunchCharacter( *Character ) : 0. );
		if( AKRCharacterPlayer* const Player = Cast<AKRCharacterPlayer>( Character ) )
		{
			OnPlayerLaunched( Player, GetWorld()->GetSubsystem<UKRJumpChainSubsystem>()->TrackLaunch( *Player, mPlayerChainJumpResetTime ) );
		}
	}
	for( AKRVehicle* const Vehicle : Vehicles )
	{
		HighestSpeed = FMath::Max( HighestSpeed, IsValid( Vehicle ) ? LaunchVehicle( *Vehicle ) : 0. );
	}

	if( HasAuthority() )
	{
		// One launch costs the same however much it throws. Only the server pays, and clients
		// learn of it through mHasPowerForLaunch.
		SetPowerLevel( mCurrentPowerLevel - mLaunchPowerCost );
	}
	UE_LOG( LogJumpPad, Display, TEXT( "Highest Launch Velocity: %f" ), HighestSpeed );
	// The speed is captured by value, because this function has ended by the time the posted task
	// runs.
	KRGameThread::Post( this, [ HighestSpeed ]( AKRBuildableJumppad& pad ) { pad.OnLaunch( static_cast<float>( HighestSpeed ) ); } );
}

double AKRBuildableJumppad::LaunchComponent( UPrimitiveComponent& component )
{
	const FVector Velocity = CalculateLaunchVelocity( component.GetComponentLocation(), GetWorld()->GetGravityZ() );
	if( Velocity.ContainsNaN() )
	{
		return 0.;
	}
	// The last argument makes this a change of velocity that ignores mass. Subtracting the present
	// velocity leaves the component with exactly the calculated one.
	component.AddImpulse( Velocity - component.GetComponentVelocity(), NAME_None, true );
	return Velocity.Size();
}

double AKRBuildableJumppad::LaunchCharacter( AKRCharacterBase& character )
{
	UCharacterMovementComponent* const Movement = character.GetCharacterMovement();
	if( !IsValid( Movement ) )
	{
		return 0.;
	}
	// Starts from the feet and uses the character's own gravity, which may differ from the world's
	// and would otherwise change the arc.
	const FVector Velocity = CalculateLaunchVelocity( Movement->GetActorFeetLocation(), Movement->GetGravityZ() );
	if( Velocity.ContainsNaN() )
	{
		return 0.;
	}
	if( !Movement->IsA<UKRCharacterMovementComponent>() || Movement->MovementMode != MOVE_Custom )
	{
		// A walking character is held to the floor and would not take off. A custom mode of
		// UKRCharacterMovementComponent is left as it is.
		Movement->SetMovementMode( MOVE_Falling );
	}
	Movement->AddImpulse( Velocity - character.GetVelocity(), true );
	return Velocity.Size();
}

double AKRBuildableJumppad::LaunchVehicle( AKRVehicle& vehicle )
{
	// The multiplier is applied after the speed limit, so a factor above 1 can take a vehicle
	// beyond it.
	const FVector Velocity = CalculateLaunchVelocity( vehicle.GetActorLocation(), GetWorld()->GetGravityZ() ) * vehicle.mJumpPadForceMultiplier;
	UPrimitiveComponent* const Body = Cast<UPrimitiveComponent>( vehicle.GetRootComponent() );
	if( !Body || Velocity.ContainsNaN() )
	{
		return 0.;
	}
	// The server decides where any other vehicle is, and may have left it here because nobody was near.
	if( HasAuthority() || vehicle.IsLocallyControlled() )
	{
		Body->SetAllPhysicsLinearVelocity( Velocity );
	}
	// The speed is returned even where it was not applied, so OnLaunch gets it on every machine
	// that runs the launch.
	return Velocity.Size();
}
