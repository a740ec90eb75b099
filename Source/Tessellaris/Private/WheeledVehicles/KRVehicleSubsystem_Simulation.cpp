// The switch between real and simulated vehicles, the rescue of lost ones, and the chosen vehicle.

#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

// --- The simulation switch ---

void AKRVehicleSubsystem::TickVehicleSimulation()
{
	// Vehicles take turns, and the index carries over to the next tick. With 10 vehicles, a limit
	// of 4 and the index at 8, this tick visits 9, 0, 1 and 2. The limit is capped at the number
	// of vehicles, so a small fleet is not visited twice. The array is tested for emptiness before
	// each step because the modulo below would divide by zero.
	for( int32 Left = FMath::Min( mMaxVehicleIterationsPerTick, mVehicles.Num() ); Left > 0 && !mVehicles.IsEmpty(); --Left )
	{
		mSimulationIndex = ( mSimulationIndex + 1 ) % mVehicles.Num();
		AKRVehicle* const Vehicle = mVehicles[ mSimulationIndex ];
		if( !IsValid( Vehicle ) || Vehicle->GetIsDismantled() )
		{
			continue;
		}
		// Until the targets are initialized, vehicles are simulated however near a player is.
		if( !mHasInitializedTargets )
		{
			Vehicle->SetSimulated( true );
			continue;
		}
		const float DistanceSq = FindClosestPlayerSq( Vehicle );
		if( AKRWheeledVehicle* const Wheeled = Cast<AKRWheeledVehicle>( Vehicle ) )
		{
			Wheeled->mClosestPlayerDistanceSq = DistanceSq;
		}
		Vehicle->SetSimulated( DistanceSq > FMath::Square( GetEffectiveSimulationDistance( Vehicle ) ) );
	}
}

float AKRVehicleSubsystem::FindClosestPlayerSq( const AKRVehicle* vehicle ) const
{
	// The result if no player has a pawn. Its root, 2^43, lies far beyond ordinary simulation
	// distances, so vehicles become simulated when nobody is there.
	float ClosestSq = 0x1p86f;
	for( FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
	{
		if( const APlayerController* const Player = It->Get(); Player && IsValid( Player->GetPawn() ) )
		{
			FVector Eyes;
			FRotator View;
			Player->GetActorEyesViewPoint( Eyes, View );
			ClosestSq = FMath::Min( ClosestSq, float( FVector::DistSquared( Eyes, vehicle->GetVehicleRealActorLocation() ) ) );
		}
	}
	return ClosestSq;
}

// The margin keeps a vehicle near the limit from switching back and forth. With a simulation
// distance of 10000, a real vehicle becomes simulated beyond 11000, and a simulated one becomes
// real again at 10000 or less.
float AKRVehicleSubsystem::GetEffectiveSimulationDistance( const AKRVehicle* vehicle )
{
	constexpr float Margin = 1000.f;
	return vehicle->GetSimulationDistance() + ( vehicle->IsSimulated() ? 0.f : Margin );
}

// --- The rescue ---

void AKRVehicleSubsystem::RescueLostVehicles()
{
	// One vehicle is examined per call, in turn, which spreads the costly ground searches over
	// time.
	if( !mWheeledVehicles.IsEmpty() )
	{
		mRescueIndex = ( mRescueIndex + 1 ) % mWheeledVehicles.Num();
		TryRescueVehicle( *mWheeledVehicles[ mRescueIndex ] );
	}
}

void AKRVehicleSubsystem::TryRescueVehicle( AKRWheeledVehicleInfo& info )
{
	constexpr float CheckInterval = 60.f;
	constexpr float RetryInterval = 10.f;
	constexpr float SearchHeightRatio = 1.5f;
	constexpr double DefaultLift = 100.0;

	AKRWheeledVehicle& Vehicle = *info.GetVehicle();
	const float Now = Vehicle.GetLocalTime();
	if( Now < Vehicle.mNextRescueCheckTime )
	{
		return;
	}
	// Set before the conditions are tested, so a vehicle that needs no rescue also waits the full
	// interval until its next check.
	Vehicle.mNextRescueCheckTime = Now + CheckInterval;
	// A vehicle that follows its path, is not blocked and has fuel will move on by itself, even
	// with no solid ground below it.
	const bool GetsOn = info.IsFollowingPath() && !info.GetSimulationMovement()->IsBlocked() && Vehicle.HasFuel();
	if( !Vehicle.IsSimulated() || GetsOn || Vehicle.IsAboveSolidGround( info.GetActorTransform() ) )
	{
		return;
	}

	const FVector Start = info.GetActorTransform().TransformPosition( info.GetLocalBounds().GetCenter() + FVector( 0.0, 0.0, info.GetWheelRadius() / 2.f ) );
	const double SearchHeight = SearchHeightRatio * Vehicle.GetSimulationDistance();
	FVector Ground;
	if( !Vehicle.FindLandscapeAbove( Start, SearchHeight, Ground ) )
	{
		// If no landscape is found above, the next attempt comes after 10 instead of 60.
		Vehicle.mNextRescueCheckTime = Now + RetryInterval;
		return;
	}

	// Only the yaw is kept, so a tilted vehicle is set down level, straight above where it was.
	FTransform Place( FRotator( 0.0, info.GetActorRotation().Yaw, 0.0 ), FVector( info.GetActorLocation().X, info.GetActorLocation().Y, Ground.Z ) );
	const double HalfHeight = info.GetLocalBounds().GetExtent().Z;
	// Climbs in steps of half the vehicle's height until the place is free or the search height is
	// reached. With ground at 2000 and a half height of 150, it tries 2000, 2150, 2300 and so on.
	// Empty bounds would give a step of zero and an endless loop, hence the default lift.
	while( Place.GetLocation().Z < Start.Z + SearchHeight && Vehicle.IsOverlappingOther( Place ) )
	{
		Place.AddToTranslation( FVector( 0.0, 0.0, HalfHeight > 0.0 ? HalfHeight : DefaultLift ) );
	}
	info.SetActorTransform( Place );
	Vehicle.SyncWithSimulation();
}

// --- The chosen vehicle ---

bool AKRVehicleSubsystem::TryToBeTheChosenWheeledVehicle( AKRWheeledVehicleInfo* info )
{
	UKRSplinePathMovementComponent& Movement = *info->GetSimulationMovement();
	// A chosen vehicle that is blocked all the same has failed: it gives up the role, and its
	// deadlock, if still active, becomes hard.
	if( mTheChosenWheeledVehicle == info && Movement.IsBlocked() )
	{
		ResetBeingTheChosenWheeledVehicle( info, true );
		return false;
	}
	if( mTheChosenWheeledVehicle )
	{
		return mTheChosenWheeledVehicle == info;
	}
	const int32 Id = Movement.GetDeadlockId();
	const FVehicleSet* const Members = mActiveDeadlocks.Find( Id );
	// A vehicle whose deadlock is neither active nor hard holds an outdated id. Its deadlocked
	// state is reset, but only while other deadlocks are active.
	if( !Members )
	{
		if( !mHardDeadlocks.Contains( Id ) && !mActiveDeadlocks.IsEmpty() )
		{
			Movement.ResetIsDeadlocked( false );
		}
		return false;
	}

	if( TryToResolveEasyDeadlock( info ) )
	{
		return true;
	}
	if( IsAnythingMovingInTheWay( *Members ) )
	{
		return false; // It will get out of the way. Until then, every member tries in its own frame.
	}

	// This is the last chance, also for members that have failed before: what was in their way may have left.
	for( const TWeakObjectPtr<AKRWheeledVehicleInfo>& Member : *Members )
	{
		if( AKRWheeledVehicleInfo* const Other = Member.Get(); Other && Other != info && TryToResolveEasyDeadlock( Other ) )
		{
			// False even though the deadlock was resolved, because it was another member that
			// resolved it.
			return false;
		}
	}
	if( !IsAnythingMovingInTheWay( *Members ) )
	{
		AddHardDeadlock( Id );
	}
	return false;
}

void AKRVehicleSubsystem::ResetBeingTheChosenWheeledVehicle( AKRWheeledVehicleInfo* info, bool makeHard )
{
	if( !info )
	{
		return;
	}
	UKRSplinePathMovementComponent& Movement = *info->GetSimulationMovement();
	if( info == mTheChosenWheeledVehicle )
	{
		// Cleared before RestoreClaims, which would otherwise serve this vehicle first as the
		// chosen one. Passing it as the last one lets it claim only after all others.
		mTheChosenWheeledVehicle = nullptr;
		Movement.mNearbyVehicles.Reset();

		// It may have taken claims from any other vehicle, and these come first now.
		Movement.ReleaseClaims();
		RestoreClaims( info );
	}
	// This also runs for a vehicle that was not the chosen one, so any member can end its active
	// deadlock or make it hard.
	if( const int32 Id = Movement.GetDeadlockId(); mActiveDeadlocks.Contains( Id ) )
	{
		makeHard ? AddHardDeadlock( Id ) : RemoveDeadlock( Id );
	}
}
