/*
 * Moves a simulated vehicle along the looped spline path of its target list. A tick either finds
 * the vehicle held up by a dock, a block or a wait, or it reads the clock, turns the time into a
 * place on the path and moves the vehicle's info there. The clock is a start time: server time
 * minus start time is the time spent on the path. The server decides on targets, claims and stops
 * and replicates its start and pause times. A client follows with a clock of its own that is drawn
 * towards the server's.
 */
#include "WheeledVehicles/KRSplinePathMovementComponent.h"

#include "Components/SplineComponent.h"
#include "Engine/World.h"
#include "GameFramework/GameStateBase.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "ServerTime.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSplinePathMovementComponent )

void UKRSplinePathMovementComponent::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRSplinePathMovementComponent, mTargetList );
	DOREPLIFETIME( UKRSplinePathMovementComponent, mSimulatedLocationOffset );
	DOREPLIFETIME( UKRSplinePathMovementComponent, mServerStartTime );
	DOREPLIFETIME( UKRSplinePathMovementComponent, mServerPauseTime );
	DOREPLIFETIME( UKRSplinePathMovementComponent, mIsMoving );
	DOREPLIFETIME_CONDITION( UKRSplinePathMovementComponent, mVehicle, COND_InitialOnly );
}

void UKRSplinePathMovementComponent::Init( AKRWheeledVehicleInfo* info, AKRDrivingTargetList* targetList )
{
	mVehicle = info;
	mTargetList = targetList;
	mVehicleSubsystem = AKRVehicleSubsystem::Get( info->GetWorld() );
	mIsServer = true;
}

void UKRSplinePathMovementComponent::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	ResetTarget( true );
	Super::EndPlay( endPlayReason );
}

bool UKRSplinePathMovementComponent::EnsurePath()
{
	if( mTargetList && !mTargetList->GetPath() )
	{
		mTargetList->CreatePath();
	}
	return mTargetList && mTargetList->GetPath();
}

// --- The step ---

void UKRSplinePathMovementComponent::TickComponent( float deltaTime, ELevelTick tickType, FActorComponentTickFunction* thisTickFunction )
{
	Super::TickComponent( deltaTime, tickType, thisTickFunction );
	if( !mVehicle )
	{
		mVehicle = Cast<AKRWheeledVehicleInfo>( GetOwner() );
	}
	// Kept before the reset below, so that TickServer can tell a vehicle that starts again from
	// one that was under way.
	const bool WasMoving = mIsMoving;
	if( mIsServer )
	{
		// The server must earn this flag anew each tick: whichever early exit or hold-up follows,
		// the vehicle counts as standing unless TickServer sets it.
		mIsMoving = false;
	}
	if( !mVehicle || ( mIsServer && mVehicleSubsystem && !mVehicleSubsystem->HasInitializedTargets() ) )
	{
		return;
	}

	if( mIsStarted && !IsValid( mTarget ) )
	{
		ResetTarget( true );
	}
	// A client that missed the multicast, perhaps because it joined later, starts from the
	// vehicle's target. Calling the implementation directly keeps the start local.
	if( !mIsStarted && !mIsServer && mVehicle->GetTarget() )
	{
		StartSplinePathMovement_Multi_Implementation( mVehicle->GetTarget() );
	}
	if( mIsStarted && EnsurePath() )
	{
		AdaptToNewPath();
		mIsServer ? TickServer( deltaTime, WasMoving ) : TickClient( deltaTime );
	}
	if( mIsStarted && mIsServer && !mIsMoving )
	{
		// The path time at which the vehicle stands. GetStartTime on a client subtracts it from
		// the running server time, so the place stays fixed.
		mServerPauseTime = mTarget->GetCachedTimeToPrevious() + mSegmentTime;
	}
	ShrinkTransitionOffsets();
}

void UKRSplinePathMovementComponent::TickServer( float deltaTime, bool wasMoving )
{
	bool HasReachedNow = false;
	const bool IsDisplaced = !mSimulatedLocationOffset.IsZero() || !IsOnPath();
	// This is more than a question: it may claim points, count down the wait and advance to the
	// next target.
	if( IsHeldUp( deltaTime, HasReachedNow ) )
	{
		mSimulatedVelocity = FVector::ZeroVector;
	}
	else if( !mIsPaused || !mHasSimulatedPosition )
	{
		// A paused vehicle also gets here as long as it has no simulated position, since the step
		// below gives it one.
		mIsMoving = true;
		mLastMoveTime = GetWorld()->GetTimeSeconds();
		if( !wasMoving )
		{
			SetClock(); // The time for which the vehicle has stood does not count.
		}
		HasReachedNow |= TickSplinePathMovement( deltaTime );
	}
	// A standing vehicle needs a new pose while its offsets shrink, or when it advanced in
	// IsHeldUp and was then stopped again.
	if( !mIsMoving && ( IsDisplaced || HasReachedNow ) )
	{
		UpdatePose();
	}

	// Nobody sees the info of a distant vehicle, so it moves rarely.
	if( HasReachedNow || ( IsDisplaced && !mIsMoving ) || MayBecomeReal() || mVehicle->WasRecentlyRendered() )
	{
		MoveVehicle();
	}
	if( HasReachedNow )
	{
		TargetReachedDelegate.ExecuteIfBound( mTarget );
	}
}

bool UKRSplinePathMovementComponent::MayBecomeReal() const
{
	const AKRWheeledVehicle& Vehicle = *mVehicle->GetVehicle();
	return Vehicle.IsSimulated() && Vehicle.mClosestPlayerDistanceSq < FMath::Square( Vehicle.GetSimulationDistance() );
}

bool UKRSplinePathMovementComponent::IsHeldUp( float deltaTime, bool& out_hasReachedTarget )
{
	if( mIsDocked )
	{
		mIsDocked = mVehicle->ShouldStayAtDock();
		if( mIsDocked )
		{
			return true;
		}
		// SetTarget claims nothing for a docked vehicle, so the claim is made up for here.
		TryClaimTarget();
	}
	if( ( mDeadlockId != INDEX_NONE || IsTheChosenVehicle() ) && !mVehicleSubsystem->TryToBeTheChosenWheeledVehicle( mVehicle ) )
	{
		// Not being chosen only marks the vehicle as blocked; the claim tried below may still
		// succeed and clear the mark.
		mIsBlocked = true;
	}
	if( mIsBlocked )
	{
		RestoreEssentialClaims(); // Another vehicle may have been passing when this one came here.
		TryClaimTarget();
		if( mIsBlocked )
		{
			return true;
		}
	}

	AKRWheeledVehicle& Vehicle = *mVehicle->GetVehicle();
	if( const float WaitTime = Vehicle.GetTargetWaitTime(); WaitTime > 0.f )
	{
		// With 0.05 s left and a tick of 0.02 s, 0.03 s remain and the vehicle stays. With 0.01 s
		// left the wait ends in this tick.
		Vehicle.SetTargetWaitTime( FMath::Max( WaitTime - deltaTime, 0.f ) );
		if( WaitTime > deltaTime )
		{
			return true;
		}
		if( HasReachedTarget() )
		{
			AdvanceOnSplinePath();
			out_hasReachedTarget = true;
		}
	}
	return mIsDocked || mIsBlocked;
}

void UKRSplinePathMovementComponent::TickClient( float deltaTime )
{
	if( mIsMoving )
	{
		const bool HasReachedTarget = TickSplinePathMovement( deltaTime );
		if( HasReachedTarget || mVehicle->WasRecentlyRendered() )
		{
			MoveVehicle();
		}
		return;
	}

	// The server stands at this target, and the client may have run past it or not have come so far.
	if( AKRTargetPoint* const ServerTarget = mVehicle->GetTarget(); ServerTarget && ServerTarget != mTarget )
	{
		SetTarget( ServerTarget, false );
	}
	mSimulatedVelocity = FVector::ZeroVector;
	// While the server stands, its start time rises by deltaTime a tick. A limit of twice that
	// holds the place and still closes a gap.
	CalculateSimulatedPosition( 2.f * deltaTime );
	MoveVehicle();
}

bool UKRSplinePathMovementComponent::TickSplinePathMovement( float deltaTime )
{
	// The limit counts on a client only. With a tick of 0.02 s its start time shifts by up to 0.04
	// s, so its path time changes by -0.02 to 0.06 s.
	ReadClock( 2.f * deltaTime );
	if( mIsServer && mSegmentTime < 0.f )
	{
		// A client's clock may run back over the point while it follows the server's.
		UE_LOG( LogGame, Error, TEXT( "Target time is negative on server" ) );
	}

	const bool IsAtTarget = HasReachedTarget();
	if( IsAtTarget && mTarget == mTargetList->GetFirst() )
	{
		mTimeSpentOnRegularPath -= mTargetList->GetPathTime();
		if( mIsServer )
		{
			mVehicle->GetVehicle()->ShiftAutomatedFuelConsumption( -mTargetList->GetPathTime() );
		}
	}
	if( const float WaitTime = IsAtTarget && mIsServer ? mTarget->GetWaitTime() : 0.f; WaitTime > 0.f )
	{
		mVehicle->GetVehicle()->SetTargetWaitTime( WaitTime );
		// While it waits, the vehicle keeps only the claims of the place where it stands. The
		// release must come first, since it frees that place too.
		ReleaseClaims();
		RestoreEssentialClaims();
		if( IsTheChosenVehicle() )
		{
			mVehicleSubsystem->ResetBeingTheChosenWheeledVehicle( mVehicle, false ); // Others may need to be chosen while this one waits.
		}
	}
	else if( IsAtTarget )
	{
		AdvanceOnSplinePath();
	}

	const FVector PreviousLocation = mSimulatedLocation;
	const bool HadPositionOnPath = mHasSimulatedPosition && !mIsAtDynamicStop;
	UpdatePose();
	constexpr double SmallMove = 0.1;
	constexpr double LongestMove = 10000.0;
	const FVector Move = mSimulatedLocation - PreviousLocation;
	// Moves too small or too long to be travel leave the last velocity as it is, and so do jumps
	// to or from a dynamic stop.
	if( HadPositionOnPath && !mIsAtDynamicStop && deltaTime > 0.f && !Move.IsNearlyZero( SmallMove ) && Move.Size() <= LongestMove )
	{
		mSimulatedVelocity = Move / deltaTime;
	}
	return IsAtTarget;
}

void UKRSplinePathMovementComponent::AdvanceOnSplinePath()
{
	if( mIsServer )
	{
		AKRWheeledVehicle& Vehicle = *mVehicle->GetVehicle();
		if( mTarget->HasHostStation() )
		{
			// Set before SetTarget, which claims the next point only for a vehicle that is not
			// docked.
			mIsDocked = true;
			if( mVehicle->IsSimulated() )
			{
				Vehicle.SyncWithSimulation();
			}
		}
		if( IsTheChosenVehicle() )
		{
			mVehicleSubsystem->ResetBeingTheChosenWheeledVehicle( mVehicle, false );
		}
	}
	const float TimeLeft = mSegmentTime - mSegmentDuration;
	// Zero during SetTarget, because CanClaimTarget takes a positive time for a vehicle already on
	// its way and would skip its look at the point after. The overshoot returns afterwards: 10.1 s
	// in a segment of 10 s carry 0.1 s over.
	mSegmentTime = 0.f;
	SetTarget( mTargetList->GetNextTarget( mTarget ), false );
	if( !mIsDocked && !mIsBlocked )
	{
		mSegmentTime = TimeLeft; // The vehicle must not enter a segment that it has not claimed.
	}
	SetClock();
	if( mIsServer && !mVehicle->GetVehicle()->HasAutomatedFuelConsumption() )
	{
		mVehicle->GetVehicle()->StartAutomatedFuelConsumption();
	}
}

// --- The start and the switches between real and simulated movement ---

void UKRSplinePathMovementComponent::StartSplinePathMovement_Server( AKRTargetPoint* target )
{
	mDynamicStops.Reset();
	StartSplinePathMovement_Multi( target );
}

void UKRSplinePathMovementComponent::StartSplinePathMovement_Multi_Implementation( AKRTargetPoint* target )
{
	if( mIsStarted || !IsValid( target ) || !EnsurePath() )
	{
		return;
	}
	if( !mVehicle )
	{
		mVehicle = CastChecked<AKRWheeledVehicleInfo>( GetOwner() );
	}
	SetTarget( target, false );
	mIsStarted = true;
	mPathRevision = mTargetList->GetPathRevision();
	mSegmentDuration = target->GetCachedTargetTime();
	mSegmentTime = 0.f;
	if( mIsServer && ( mIsDocked || mVehicle->GetVehicle()->GetTargetWaitTime() > 0.f ) )
	{
		mSegmentTime = mSegmentDuration; // The vehicle was loaded at its target.
	}
	else if( mIsServer && !mPreviousTarget )
	{
		// GetPlace returns the previous target only for a started vehicle that has not reached its
		// target, so mIsStarted and mSegmentTime are set first.
		mPreviousTarget = mTargetList->FindPreviousTarget( mTarget );
		RestoreEssentialClaims();
	}
	mLastMoveTime = GetWorld()->GetTimeSeconds();
	SetClock();
}

void UKRSplinePathMovementComponent::AdaptToNewPath()
{
	if( mPathRevision != mTargetList->GetPathRevision() )
	{
		// The share of the segment is kept, not the time: 3 s of 10 s become 6 s of 20 s. It must
		// be read before the duration changes.
		const float Progress = GetSegmentProgress();
		mPathRevision = mTargetList->GetPathRevision();
		mSegmentDuration = mTarget->GetCachedTargetTime();
		mSegmentTime = Progress * mSegmentDuration;
		SetClock();
	}
}

void UKRSplinePathMovementComponent::DestroyPath_Server()
{
	ResetIsDeadlocked( true );
	if( mTargetList )
	{
		mTargetList->DestroyPath_Server();
	}
}

void UKRSplinePathMovementComponent::TransitionToSimulation()
{
	if( mIsServer )
	{
		mDynamicStops.Reset();
	}
	mSimulatedLocation = mVehicle->GetActorLocation();
	mSimulatedRotation = mVehicle->GetActorRotation();
	mTransitionLocationOffset = FVector::ZeroVector;
	mTransitionRotationOffset = FRotator::ZeroRotator;
	if( mTarget && mTargetList && mTargetList->GetPath() )
	{
		const FTransform Place = GetPlaceOnPath();
		// The offset lets the simulation start from the real pose, and ShrinkTransitionOffsets
		// then leads the vehicle onto the path. Normalizing makes the rotation take the short way,
		// -10 degrees instead of 350.
		mTransitionLocationOffset = mSimulatedLocation - Place.GetLocation();
		mTransitionRotationOffset = ( mSimulatedRotation - Place.Rotator() ).GetNormalized();
	}

	// A client that has heard nothing of the vehicle for a while would blend for many seconds, so it jumps onto the path.
	constexpr double LongestBlendOnClient = 1500.0;
	if( !mIsServer && mTransitionLocationOffset.Size() > LongestBlendOnClient )
	{
		mTransitionLocationOffset = FVector::ZeroVector;
		mTransitionRotationOffset = FRotator::ZeroRotator;
	}
}

void UKRSplinePathMovementComponent::ShrinkTransitionOffsets()
{
	constexpr double Step = 10.0;
	constexpr double MinShareWhileGhosting = 0.1;
	const double Length = mTransitionLocationOffset.Size();
	if( Length < Step )
	{
		mTransitionLocationOffset = FVector::ZeroVector;
		mTransitionRotationOffset = FRotator::ZeroRotator;
		return;
	}
	// Rotation shrinks by the same share as the location, so both end together. An offset of 200
	// loses 10, or 5 percent; one of 1000 loses 10, or 100 while ghosting.
	const double Share = FMath::Max( Step / Length, mVehicle->IsGhosting() ? MinShareWhileGhosting : 0.0 );
	mTransitionLocationOffset *= 1.0 - Share;
	mTransitionRotationOffset *= 1.0 - Share;
}

bool UKRSplinePathMovementComponent::IsOnPath() const { return mTransitionLocationOffset.IsNearlyZero() && mTransitionRotationOffset.IsNearlyZero(); }

void UKRSplinePathMovementComponent::AddDynamicStops_Server( const TArray<FVector>& locations )
{
	mDynamicStops = locations;
	if( !mDynamicStops.IsEmpty() )
	{
		mIsAtDynamicStop = true;
		mSimulatedLocation = mDynamicStops[ 0 ];
		mDynamicStops.RemoveAt( 0 );
	}
}

// --- The clock ---

double UKRSplinePathMovementComponent::GetServerTime() const { return GetServerTimeOf( GetWorld() ); }

double UKRSplinePathMovementComponent::GetStartTime( float maxAdjust )
{
	if( mIsServer )
	{
		return mServerStartTime;
	}
	if( !mIsMoving )
	{
		mServerStartTime = GetServerTime() - mServerPauseTime;
	}

	// The path is a loop, so the shorter way to the server's place may lead over the first point.
	const double Lap = mTargetList->GetPathTime();
	double Difference = mServerStartTime - mClientStartTime;
	if( Lap > 0.0 )
	{
		// With a lap of 100 s, starts of 955 on the server and 1050 on the client differ by -95.
		// Adding a lap makes it 5, so the client goes 5 s back along the path instead of 95 s on.
		Difference -= Lap * FMath::RoundToDouble( Difference / Lap );
	}
	mClientStartTime += FMath::Clamp( Difference, -double( maxAdjust ), double( maxAdjust ) );
	return mClientStartTime;
}

void UKRSplinePathMovementComponent::SetClock()
{
	constexpr double IgnoredDifference = 0.001;

	mTimeSpentOnRegularPath = mTarget->GetCachedTimeToPrevious() + mSegmentTime;
	double& StartTime = mIsServer ? mServerStartTime : mClientStartTime;
	// At server time 1000, 5 s after a point that lies 40 s along the path, the start is 955.
	// Passing a point does not change it, as 40 + 10.1 s before equal 50 + 0.1 s after. At the
	// first point it moves on by a lap.
	const double NewStartTime = GetServerTime() - mTimeSpentOnRegularPath;

	// A change is sent to all clients, and on its way along the path the vehicle causes none but rounding errors.
	if( !FMath::IsNearlyEqual( StartTime, NewStartTime, IgnoredDifference ) )
	{
		StartTime = NewStartTime;
	}
}

void UKRSplinePathMovementComponent::ReadClock( float maxAdjust )
{
	mTimeSpentOnRegularPath = float( GetServerTime() - GetStartTime( maxAdjust ) );
	mSegmentTime = mTimeSpentOnRegularPath - mTarget->GetCachedTimeToPrevious();
	if( const float Lap = mTargetList->GetPathTime(); !mIsServer && Lap > 0.f )
	{
		// A client's clock may be in the lap before or after that of its target.
		mSegmentTime -= Lap * FMath::RoundToFloat( ( mSegmentTime - mSegmentDuration / 2.f ) / Lap );
	}
}

void UKRSplinePathMovementComponent::OnRep_IsMoving()
{
	// The time for which the vehicle has stood does not count.
	if( mIsMoving && mIsStarted && mTarget )
	{
		SetClock();
	}
}

// --- The pose ---

float UKRSplinePathMovementComponent::GetSegmentProgress() const
{
	// A time before the segment gives 0. At or past the duration the result is 1, which also keeps
	// a segment of 0 s from dividing 0 by 0.
	return mSegmentTime < mSegmentDuration ? FMath::Max( mSegmentTime / mSegmentDuration, 0.f ) : 1.f;
}

FTransform UKRSplinePathMovementComponent::GetPlaceOnPath() const
{
	const USplineComponent* const Path = mTargetList->GetPath();
	// Spline points sit at whole keys: previous key 3 and a quarter of the segment give 3.25. The
	// target count is the key at which the loop closes.
	const float Key = FMath::Min( mTarget->GetCachedPreviousKey() + GetSegmentProgress(), float( mTargetList->GetTargetCount() ) );
	return FTransform( Path->GetQuaternionAtSplineInputKey( Key, ESplineCoordinateSpace::World ),
		Path->GetLocationAtSplineInputKey( Key, ESplineCoordinateSpace::World ) - FVector( 0.0, 0.0, AKRDrivingTargetList::PathHeight ) );
}

void UKRSplinePathMovementComponent::UpdatePose()
{
	const FTransform Place = GetPlaceOnPath();
	FVector Location = Place.GetLocation();
	mIsAtDynamicStop = !mDynamicStops.IsEmpty();
	if( mIsAtDynamicStop )
	{
		Location = mDynamicStops[ 0 ];
		mDynamicStops.RemoveAt( 0 );
	}
	mSimulatedLocation = Location + mSimulatedLocationOffset + mTransitionLocationOffset;
	mSimulatedRotation = Place.Rotator() + mTransitionRotationOffset;
	mHasSimulatedPosition = true;
}

void UKRSplinePathMovementComponent::MoveVehicle() { mVehicle->SetActorLocationAndRotation( mSimulatedLocation, mSimulatedRotation ); }

void UKRSplinePathMovementComponent::CalculateSimulatedPosition( float maxAdjust )
{
	if( !mIsStarted || !IsValid( mTarget ) || !mTargetList || !mTargetList->GetPath() )
	{
		return;
	}
	// The clock of a vehicle that stands runs on, but its time counts for nothing.
	if( !mIsServer || mIsMoving )
	{
		ReadClock( maxAdjust );
	}
	UpdatePose();
}

FVector UKRSplinePathMovementComponent::GetSimulatedLocation()
{
	if( !mHasSimulatedPosition )
	{
		// A limit of 0 keeps a mere query from drawing the client's clock towards the server's.
		CalculateSimulatedPosition( 0.f );
	}
	return mHasSimulatedPosition || !mVehicle ? mSimulatedLocation : mVehicle->GetVehicleLocation();
}

FRotator UKRSplinePathMovementComponent::GetSimulatedRotation()
{
	if( !mHasSimulatedPosition )
	{
		CalculateSimulatedPosition( 0.f );
	}
	return mHasSimulatedPosition || !mVehicle ? mSimulatedRotation : mVehicle->GetVehicleRotation();
}
