// Vehicles that wait for each other in a circle.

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

bool AKRVehicleSubsystem::TryToResolveEasyDeadlock( AKRWheeledVehicleInfo* info )
{
	UKRSplinePathMovementComponent& Movement = *info->GetSimulationMovement();
	const TArray<FVector>& Segment = Movement.GetTarget()->GetPathSamples();
	if( Segment.IsEmpty() )
	{
		return false;
	}
	const double HalfWidth = info->GetTargetList()->GetVehicleHalfWidth();
	const FVector OwnLocation = Movement.GetSimulatedLocation();
	const auto StandsOnSegment = [ & ]( const FVector& location, double minDistance )
	{
		for( int32 Index = Segment.Num() - 1; Index >= 0; --Index )
		{
			// From here on, the segment lies under the vehicle itself.
			if( Index < Segment.Num() - 1 && FVector::DistSquared( OwnLocation, Segment[ Index ] ) < FMath::Square( 2.0 * HalfWidth ) )
			{
				return false;
			}
			if( FVector::DistSquared( location, Segment[ Index ] ) < FMath::Square( minDistance ) )
			{
				return true;
			}
		}
		return false;
	};

	// A vehicle that drives on a conflicting segment is in the way too, although it may still be far.
	const auto DrivesOnConflictingSegment = [ & ]( const AKRWheeledVehicleInfo& vehicle )
	{
		const UKRSplinePathMovementComponent& OtherMovement = *vehicle.GetSimulationMovement();
		return OtherMovement.IsMoving() && Movement.GetTarget()->GetConflictingTargets( ETargetClaim::Wide ).Contains( OtherMovement.GetTarget() );
	};

	Movement.mNearbyVehicles.Reset();
	for( AKRWheeledVehicleInfo* const Other : mWheeledVehicles )
	{
		const AKRDrivingTargetList* const OtherList = Other != info && Other->IsFollowingPath() ? Other->GetTargetList() : nullptr;
		if( OtherList
			&& ( DrivesOnConflictingSegment( *Other )
				|| StandsOnSegment( Other->GetSimulationMovement()->GetSimulatedLocation(), HalfWidth + OtherList->GetVehicleHalfWidth() ) ) )
		{
			Movement.mNearbyVehicles.Add( Other );
		}
	}
	if( !Movement.mNearbyVehicles.IsEmpty() )
	{
		return false;
	}
	mTheChosenWheeledVehicle = info;
	Movement.OnBecameTheChosenWheeledVehicle();
	return true;
}

bool AKRVehicleSubsystem::IsAnythingMovingInTheWay( const FVehicleSet& members )
{
	const auto IsMoving = []( const TWeakObjectPtr<AKRWheeledVehicleInfo>& vehicle )
	{ return vehicle.IsValid() && vehicle->GetSimulationMovement()->IsMoving(); };
	return Algo::AnyOf( members,
		[ & ]( const TWeakObjectPtr<AKRWheeledVehicleInfo>& member )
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
