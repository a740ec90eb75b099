// Vehicles that wait for each other in a circle.
//
// A vehicle claims the points that it drives to. It is blocked while other vehicles have claimed what it needs, and it remembers which ones. If that leads
// back to itself, claims alone will never free it. The server then helps in three steps, from gentle to rough:
//
// 1. DetectDeadlocks gives the circle a number and makes it an active deadlock. Whoever gets stuck behind it joins it. One after another, its vehicles ask
//    TryToBeTheChosenWheeledVehicle. The first one with no other vehicle on the road to its next point becomes the chosen vehicle, of which there is at
//    most one. It takes the claims that it needs from the others and drives on. When it has arrived, the deadlock ends, and those that are still blocked
//    may form a new one.
// 2. If no vehicle has a free road, and nothing that is in the way moves, the deadlock becomes a hard one. Its vehicles stop asking, and content is told.
//    SanitizeDeadlocks makes it active again as soon as something in the way moves.
// 3. LetWaitingVehiclePass examines one vehicle of the world in each frame. One that has been blocked for some seconds is chosen although others are in its
//    way: it squeezes past them if there is a little room, and later drives through them. This also frees a vehicle that waits in no circle, but at a road
//    that is never empty. A vehicle that only keeps its dock because it waits for the dock of another one gives it up.

#include "Algo/AnyOf.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

namespace
{
	/**
	 * How close a vehicle may come to others, as a share of the distance at which they touch. Vehicles with a free road may brush others. After a while, a
	 * vehicle also squeezes through a tight gap.
	 */
	constexpr double FreeClearance = 0.8;
	constexpr double TightClearance = 0.5;

	/** Finds the vehicles on the chains of blocked vehicles that lead back to their source. */
	struct FBlockedCircle
	{
		const AKRWheeledVehicleInfo* Source = nullptr;
		TSet<const AKRWheeledVehicleInfo*> Visited;
		TSet<TWeakObjectPtr<AKRWheeledVehicleInfo>> Members;

		/** Returns whether the source blocks the vehicle, also by way of others. */
		bool IsBlockedBySource( const AKRWheeledVehicleInfo& vehicle )
		{
			bool WasVisited = false;
			Visited.Add( &vehicle, &WasVisited );
			if( WasVisited || !vehicle.GetVehicle()->HasFuel() )
			{
				return false;
			}
			bool IsBlocked = false;
			for( const TWeakObjectPtr<AKRWheeledVehicleInfo>& Blocker : vehicle.GetSimulationMovement()->GetBlockingVehicles() )
			{
				if( Blocker.IsValid() && ( Blocker == Source || IsBlockedBySource( *Blocker ) ) )
				{
					Members.Add( Blocker );
					IsBlocked = true;
				}
			}
			return IsBlocked;
		}
	};

	bool IsMoving( const TWeakObjectPtr<AKRWheeledVehicleInfo>& vehicle ) { return vehicle.IsValid() && vehicle->GetSimulationMovement()->IsMoving(); }

	/** Returns whether another vehicle stands at the point, or has docked there. */
	bool IsTaken( const AKRTargetPoint& target, const AKRWheeledVehicleInfo& info )
	{
		const AKRWheeledVehicleInfo* const Holder = target.GetClaimedBy();
		return target.IsLockedByDocking( &info ) || ( Holder && Holder != &info && Holder->GetSimulationMovement()->GetPlace() == &target );
	}

	/** Returns whether a vehicle keeps its dock only because it waits for the dock of another one, which waits for this vehicle in turn. */
	bool ShouldGiveUpDock( const AKRWheeledVehicleInfo& info )
	{
		const UKRSplinePathMovementComponent* const Movement = info.GetCurrentStation() ? info.GetSimulationMovement() : nullptr;
		return Movement && Movement->IsBlocked() && IsValid( Movement->GetTarget() ) && Movement->GetTarget()->IsLockedByDocking( &info )
			&& FBlockedCircle{ &info }.IsBlockedBySource( info );
	}

	/** Takes the members out of their deadlock, apart from those that have moved on to another one. */
	void ReleaseMembers( int32 id, const TSet<TWeakObjectPtr<AKRWheeledVehicleInfo>>& members )
	{
		for( const TWeakObjectPtr<AKRWheeledVehicleInfo>& Member : members )
		{
			if( Member.IsValid() && Member->GetSimulationMovement()->GetDeadlockId() == id )
			{
				Member->GetSimulationMovement()->ResetIsDeadlocked( false );
			}
		}
	}
}

void AKRVehicleSubsystem::DetectDeadlocks()
{
	if( mTheChosenWheeledVehicle || !mActiveDeadlocks.IsEmpty() )
	{
		return;
	}
	for( const AKRWheeledVehicleInfo* const Info : mWheeledVehicles )
	{
		const UKRSplinePathMovementComponent* const Movement = Info->GetSimulationMovement();
		if( !Movement || !Movement->IsBlocked() || Movement->GetDeadlockId() != INDEX_NONE )
		{
			continue;
		}
		FBlockedCircle Circle{ Info };
		if( !Circle.IsBlockedBySource( *Info ) )
		{
			continue;
		}
		const int32 Id = mNextDeadlockId++;
		for( const TWeakObjectPtr<AKRWheeledVehicleInfo>& Member : Circle.Members )
		{
			if( Member->GetVehicle()->IsSimulated() )
			{
				Member->GetVehicle()->SyncWithSimulation();
			}
			Member->GetSimulationMovement()->SetDeadlockId( Id );
		}
		mActiveDeadlocks.Add( Id, MoveTemp( Circle.Members ) );
	}
}

void AKRVehicleSubsystem::JoinDeadlock( int32 id, AKRWheeledVehicleInfo* info )
{
	FVehicleSet Members;
	if( mHardDeadlocks.RemoveAndCopyValue( id, Members ) )
	{
		mActiveDeadlocks.Add( id, MoveTemp( Members ) );
	}
	if( FVehicleSet* const Active = mActiveDeadlocks.Find( id ) )
	{
		Active->Add( info );
		info->GetSimulationMovement()->SetDeadlockId( id );
	}
}

double AKRVehicleSubsystem::FindVehiclesInTheWay( AKRWheeledVehicleInfo* info )
{
	UKRSplinePathMovementComponent& Movement = *info->GetSimulationMovement();
	const TArray<FVector>& Segment = Movement.GetTarget()->GetPathSamples();
	const double HalfWidth = info->GetTargetList()->GetVehicleHalfWidth();
	const auto GetLocationOnPath = []( const AKRWheeledVehicleInfo& vehicle )
	{ return vehicle.GetSimulationMovement()->GetSimulatedLocation() + FVector( 0.0, 0.0, AKRDrivingTargetList::PathHeight ); };
	const auto DrivesOnConflictingSegment = [ & ]( const AKRWheeledVehicleInfo& vehicle )
	{
		const UKRSplinePathMovementComponent& Other = *vehicle.GetSimulationMovement();
		return Other.IsMoving()
			&& ( Other.GetTarget() == Movement.GetTarget() || Movement.GetTarget()->GetConflictingTargets( ETargetClaim::Wide ).Contains( Other.GetTarget() ) );
	};

	// The beginning of the segment lies under the vehicle itself.
	int32 FirstIndex = Segment.Num() - 1;
	while( FirstIndex > 0 && FVector::DistSquared( GetLocationOnPath( *info ), Segment[ FirstIndex - 1 ] ) >= FMath::Square( 2.0 * HalfWidth ) )
	{
		--FirstIndex;
	}

	Movement.mNearbyVehicles.Reset();
	double Clearance = MAX_dbl;
	for( AKRWheeledVehicleInfo* const Other : mWheeledVehicles )
	{
		const AKRDrivingTargetList* const OtherList = Other != info && Other->IsFollowingPath() ? Other->GetTargetList() : nullptr;
		if( !OtherList )
		{
			continue;
		}
		double MinDistance = MAX_dbl;
		for( int32 Index = FirstIndex; Index < Segment.Num(); ++Index )
		{
			MinDistance = FMath::Min( MinDistance, FVector::Dist( GetLocationOnPath( *Other ), Segment[ Index ] ) );
		}
		const double OtherClearance = MinDistance / ( HalfWidth + OtherList->GetVehicleHalfWidth() );
		if( OtherClearance < FreeClearance || DrivesOnConflictingSegment( *Other ) )
		{
			Movement.mNearbyVehicles.Add( Other );
		}
		Clearance = FMath::Min( Clearance, OtherClearance );
	}
	return Clearance;
}

bool AKRVehicleSubsystem::TryToResolveEasyDeadlock( AKRWheeledVehicleInfo* info )
{
	const UKRSplinePathMovementComponent& Movement = *info->GetSimulationMovement();
	if( Movement.GetTarget()->GetPathSamples().IsEmpty() || Movement.GetTarget()->IsLockedByDocking( info ) )
	{
		return false;
	}
	FindVehiclesInTheWay( info );
	if( !Movement.mNearbyVehicles.IsEmpty() )
	{
		return false;
	}
	ChooseWheeledVehicle( info );
	return true;
}

void AKRVehicleSubsystem::ChooseWheeledVehicle( AKRWheeledVehicleInfo* info )
{
	mTheChosenWheeledVehicle = info;
	info->GetSimulationMovement()->OnBecameTheChosenWheeledVehicle();
}

void AKRVehicleSubsystem::LetWaitingVehiclePass()
{
	if( mTheChosenWheeledVehicle || mWheeledVehicles.IsEmpty() )
	{
		return;
	}
	mPassIndex = ( mPassIndex + 1 ) % mWheeledVehicles.Num();
	AKRWheeledVehicleInfo* const Info = mWheeledVehicles[ mPassIndex ];
	if( MayPassOthers( *Info ) )
	{
		Info->GetSimulationMovement()->ResetIsDeadlocked( true );
		ChooseWheeledVehicle( Info );
		if( !Info->GetVehicle()->IsSimulated() )
		{
			Info->GetVehicle()->StartGhosting(); // A real vehicle would get stuck at the others.
		}
	}
	else if( ShouldGiveUpDock( *Info ) )
	{
		Info->LeaveCurrentStation(); // Now the other one may pass this vehicle.
	}
}

bool AKRVehicleSubsystem::MayPassOthers( AKRWheeledVehicleInfo& info )
{
	constexpr double SecondsToSqueezePast = 5.0;
	constexpr double SecondsToDriveThrough = 10.0;
	constexpr double SecondsAtBusyCrossing = 15.0;

	const UKRSplinePathMovementComponent* const Movement = info.GetSimulationMovement();
	const double Seconds = Movement && Movement->IsBlocked() ? GetWorld()->GetTimeSeconds() - Movement->mLastMoveTime : 0.0;
	const AKRTargetPoint* const Target = Seconds >= SecondsToSqueezePast && info.GetVehicle()->HasFuel() ? Movement->GetTarget() : nullptr;
	if( !IsValid( Target ) || Target->GetPathSamples().IsEmpty() || Target->IsLockedByDocking( &info ) )
	{
		return false;
	}
	const bool HasRoom = FindVehiclesInTheWay( &info ) >= TightClearance;
	if( Algo::AnyOf( Movement->mNearbyVehicles, IsMoving ) )
	{
		return false;
	}
	if( Movement->GetDeadlockId() != INDEX_NONE && FBlockedCircle{ &info }.IsBlockedBySource( info ) )
	{
		return HasRoom || Seconds >= SecondsToDriveThrough;
	}

	// The others are not waiting for this vehicle. It may cross their busy road, but must not queue on it.
	return HasRoom && Seconds >= SecondsAtBusyCrossing && !IsTaken( *info.GetTargetList()->GetNextTarget( Target ), info );
}

bool AKRVehicleSubsystem::IsAnythingMovingInTheWay( const FVehicleSet& members )
{
	return Algo::AnyOf( members, [ & ]( const TWeakObjectPtr<AKRWheeledVehicleInfo>& member )
		{ return member.IsValid() && Algo::AnyOf( member->GetSimulationMovement()->mNearbyVehicles, IsMoving ); } );
}

void AKRVehicleSubsystem::AddHardDeadlock( int32 id )
{
	constexpr double EventInterval = 5.0;
	FVehicleSet Members;
	mActiveDeadlocks.RemoveAndCopyValue( id, Members );
	mHardDeadlocks.Add( id, MoveTemp( Members ) );
	if( const double Now = GetWorld()->GetTimeSeconds(); Now >= mNextDeadlockEventTime )
	{
		mNextDeadlockEventTime = Now + EventInterval;
		OnThereBeDeadlocks();
	}
}

void AKRVehicleSubsystem::RemoveDeadlock( int32 id )
{
	for( FDeadlocks* const Deadlocks : { &mActiveDeadlocks, &mHardDeadlocks } )
	{
		if( FVehicleSet Members; Deadlocks->RemoveAndCopyValue( id, Members ) )
		{
			ReleaseMembers( id, Members );
		}
	}
}

void AKRVehicleSubsystem::SanitizeDeadlocks()
{
	for( const FDeadlocks* const Deadlocks : { &mActiveDeadlocks, &mHardDeadlocks } )
	{
		const auto HasLeft = [ & ]( const TWeakObjectPtr<AKRWheeledVehicleInfo>& member, int32 id )
		{
			const UKRSplinePathMovementComponent* const Movement = member.IsValid() ? member->GetSimulationMovement() : nullptr;
			if( !Movement || !member->IsFollowingPath() || !member->GetVehicle()->HasFuel() || Movement->GetDeadlockId() != id )
			{
				return true;
			}
			// No vehicle of a hard deadlock is chosen, so one that gets on has found its way free.
			return Deadlocks == &mHardDeadlocks && !Movement->IsBlocked();
		};
		for( const auto& [ Id, Members ] : *Deadlocks )
		{
			if( Algo::AnyOf( Members, [ & ]( const TWeakObjectPtr<AKRWheeledVehicleInfo>& member ) { return HasLeft( member, Id ); } ) )
			{
				UE_LOG( LogGame, Warning, TEXT( "SanitizeDeadlocks: deadlock %d has dissolved" ), Id );
				RemoveDeadlock( Id );
				break;
			}
		}
	}

	// What was in the way of a hard deadlock may leave it later, for example from a dock. Then its vehicles try again.
	for( auto& [ Id, Members ] : mHardDeadlocks )
	{
		if( IsAnythingMovingInTheWay( Members ) )
		{
			const int32 ReopenedId = Id;
			mActiveDeadlocks.Add( ReopenedId, MoveTemp( Members ) );
			mHardDeadlocks.Remove( ReopenedId );
			break;
		}
	}
}

void AKRVehicleSubsystem::ResetAllDeadlocks()
{
	for( FDeadlocks* const Deadlocks : { &mActiveDeadlocks, &mHardDeadlocks } )
	{
		for( const auto& [ Id, Members ] : *Deadlocks )
		{
			ReleaseMembers( Id, Members );
		}
		Deadlocks->Empty();
	}
}
