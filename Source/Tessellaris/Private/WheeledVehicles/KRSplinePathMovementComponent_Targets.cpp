// The targets of a simulated vehicle, and its claims on them. All of this happens on the server, apart from the change of the target.

#include "Buildables/KRBuildableDockingStation.h"
#include "WheeledVehicles/KRDockingStationInfo.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

bool UKRSplinePathMovementComponent::IsTheChosenVehicle() const
{
	return mIsServer && mVehicleSubsystem && mVehicle && mVehicleSubsystem->GetTheChosenWheeledVehicle() == mVehicle;
}

void UKRSplinePathMovementComponent::SetTarget( AKRTargetPoint* target, bool resetClaims )
{
	if( !target )
	{
		ClearTarget( resetClaims );
		return;
	}
	if( target == mTarget )
	{
		return;
	}
	// The order matters: releasing frees the old place together with its conflicting points, so
	// the place is claimed again right after, before the new target is tried.
	if( mIsServer )
	{
		ReleaseClaims();
		if( IsValid( mTarget ) )
		{
			ClaimPlace( *mTarget ); // The vehicle still stands at the point that it leaves.
		}
	}
	mPreviousTarget = mTarget;
	mTarget = target;
	mSegmentDuration = target->GetCachedTargetTime();
	if( mIsServer && !mIsDocked )
	{
		TryClaimTarget();
	}
}

// With resetClaims the movement ends and can be started afresh. Without it only the target and the
// claims go, while start, dock and wait are kept.
void UKRSplinePathMovementComponent::ClearTarget( bool resetClaims )
{
	if( mIsServer )
	{
		if( resetClaims && IsTheChosenVehicle() )
		{
			mVehicleSubsystem->ResetBeingTheChosenWheeledVehicle( mVehicle, false );
		}
		ReleaseClaims();
		ResetIsBlocked();
		if( AKRWheeledVehicle* const Vehicle = resetClaims ? mVehicle->GetVehicle() : nullptr )
		{
			Vehicle->SetTargetWaitTime( 0.f );
		}
	}
	mPreviousTarget = mTarget = nullptr;
	if( resetClaims )
	{
		mIsStarted = mIsDocked = mHasSimulatedPosition = false;
		ResetIsDeadlocked( true );
	}
}

void UKRSplinePathMovementComponent::ReleaseClaims()
{
	for( AKRTargetPoint* const Target : { mPreviousTarget.Get(), mTarget.Get() } )
	{
		if( IsValid( Target ) )
		{
			Target->Unclaim( mVehicle );
		}
	}
}

void UKRSplinePathMovementComponent::TryClaimTarget()
{
	if( !IsValid( mTarget ) || !mVehicleSubsystem )
	{
		return;
	}
	// CanClaimTarget fills the set with those in the way, and JoinDeadlockOfBlockers reads it. A
	// failed claim is no error: IsHeldUp tries again in the next tick.
	mBlockingVehicles.Reset();
	mIsBlocked = !CanClaimTarget();
	if( mIsBlocked )
	{
		JoinDeadlockOfBlockers();
		return;
	}
	mTarget->Claim( mVehicle, ETargetClaim::Wide );
	DockAtTarget();
}

bool UKRSplinePathMovementComponent::CanClaimTarget()
{
	if( !mTarget->CanClaim( mVehicle, mBlockingVehicles, ETargetClaim::Wide ) )
	{
		return false;
	}

	// A vehicle that had to wait on a crossing would block it. So it waits in front, until it can also go on from there.
	const bool IsOnItsWay = mSegmentTime > 0.f;
	const bool MayStandAtTarget = mTarget->IsTargetSpeedStill() || mTarget->GetConflictingTargets( ETargetClaim::Narrow ).IsEmpty();
	const AKRTargetPoint* const Next = mTargetList->GetNextTarget( mTarget );
	// The next point is only checked, not claimed. Say the target is a crossing and the next point
	// is held: a vehicle with segment time 0 stays in front, one at 0.5 s goes on.
	return IsOnItsWay || MayStandAtTarget || !Next || Next->CanClaim( mVehicle, mBlockingVehicles, ETargetClaim::Wide );
}

void UKRSplinePathMovementComponent::DockAtTarget()
{
	AKRBuildableDockingStation* const Station = mTarget->IsDockingTarget() ? mTarget->FindDockingStation() : nullptr;
	// A station that already is the current one is left alone. A docked vehicle whose new target
	// has no station keeps its dock until it may go.
	if( Station && Station != mVehicle->GetCurrentStation() )
	{
		mVehicle->LeaveCurrentStation();
		Station->DockActor( mVehicle->GetVehicle() );
	}
	else if( !Station && !mIsDocked )
	{
		mVehicle->LeaveCurrentStation();
	}
}

void UKRSplinePathMovementComponent::JoinDeadlockOfBlockers()
{
	for( const TWeakObjectPtr<AKRWheeledVehicleInfo>& Blocker : mBlockingVehicles )
	{
		const UKRSplinePathMovementComponent* const Movement = Blocker.IsValid() ? Blocker->GetSimulationMovement() : nullptr;
		// Only a vehicle without a deadlock of its own joins that of a blocker.
		if( mDeadlockId == INDEX_NONE && Movement && Movement->mDeadlockId != INDEX_NONE )
		{
			mVehicleSubsystem->JoinDeadlock( Movement->mDeadlockId, mVehicle );
		}
	}
}

AKRTargetPoint* UKRSplinePathMovementComponent::GetPlace() const
{
	// Before the start and on arrival the place is the target; on the way it is the point left
	// behind.
	AKRTargetPoint* const Place = !mIsStarted || HasReachedTarget() ? mTarget : mPreviousTarget;
	return IsValid( Place ) ? Place : nullptr;
}

void UKRSplinePathMovementComponent::ClaimPlace( AKRTargetPoint& place )
{
	// A vehicle that is only passing gives the point up, or others would follow it through this one.
	const AKRWheeledVehicleInfo* const Holder = place.GetClaimedBy();
	if( !Holder || Holder == mVehicle || Holder->GetSimulationMovement()->GetPlace() != &place )
	{
		place.ClaimPlace( mVehicle );
	}
}

void UKRSplinePathMovementComponent::RestoreEssentialClaims()
{
	if( AKRTargetPoint* const Place = GetPlace() )
	{
		ClaimPlace( *Place );
	}
}

void UKRSplinePathMovementComponent::ReclaimTarget()
{
	// Docked and blocked vehicles are left out because IsHeldUp claims for them.
	if( mIsStarted && !mIsDocked && !mIsBlocked && !HasReachedTarget() )
	{
		TryClaimTarget();
	}
}

void UKRSplinePathMovementComponent::OnBecameTheChosenWheeledVehicle()
{
	// Claims without asking CanClaim, which lets the chosen vehicle push through a deadlock.
	// TakeClaim still spares a point that another vehicle holds and at which another actor is
	// docked.
	mTarget->Claim( mVehicle, ETargetClaim::Wide );
	DockAtTarget();
	ResetIsBlocked();
}

void UKRSplinePathMovementComponent::ResetIsBlocked()
{
	mIsBlocked = false;
	mBlockingVehicles.Reset();
}

// Without notify only this vehicle's id is cleared, and the subsystem keeps the deadlock.
void UKRSplinePathMovementComponent::ResetIsDeadlocked( bool notify )
{
	if( notify && mDeadlockId != INDEX_NONE && mVehicleSubsystem )
	{
		mVehicleSubsystem->RemoveDeadlock( mDeadlockId );
	}
	mDeadlockId = INDEX_NONE;
}
