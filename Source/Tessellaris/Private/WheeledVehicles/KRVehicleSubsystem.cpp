/*
 * Keeps the world's lists of vehicles, docking stations, paths and target points, and runs the
 * server's work on them in each frame. Objects add and remove themselves, and the path data is set
 * up once, when the loaded target points have all registered. After that, each tick rescues lost
 * vehicles, handles deadlocks and moves the simulated vehicles. Removing a vehicle or a point also
 * cleans up what depended on it, such as a path without users or the target of a vehicle.
 */
#include "WheeledVehicles/KRVehicleSubsystem.h"

#include "Buildables/KRBuildableDockingStation.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "Net/UnrealNetwork.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRSavedWheeledVehiclePath.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRVehicleSubsystem )

AKRVehicleSubsystem* AKRVehicleSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mVehicleSubsystem ); }

AKRVehicleSubsystem* AKRVehicleSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mVehicleSubsystem );
}

void AKRVehicleSubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Only these two lists come from the server. The others are filled on each machine by the
	// objects that register there.
	DOREPLIFETIME( AKRVehicleSubsystem, mWheeledVehicles );
	DOREPLIFETIME( AKRVehicleSubsystem, mSavedPaths );
}

void AKRVehicleSubsystem::Tick( float deltaTime )
{
	if( !HasAuthority() )
	{
		return;
	}
	if( !mHasInitializedTargets && HaveLoadedTargetPointsRegistered() )
	{
		mHasInitializedTargets = true;
		// The loop runs over a copy, because an update that adds or removes a list would change
		// the array during the iteration.
		for( AKRDrivingTargetList* const TargetList : TArray<AKRDrivingTargetList*>( mTargetLists ) )
		{
			UpdateTargetList( TargetList );
		}
		UpdateTargetPoints();
		AssignVehicleTargets();
	}
	RescueLostVehicles();
	// Dissolved deadlocks go first, so that their vehicles are free again. Detection comes after
	// the choice of a passing vehicle, since it does nothing while one is chosen or a deadlock is
	// active.
	SanitizeDeadlocks();
	LetWaitingVehiclePass();
	DetectDeadlocks();
	TickVehicleSimulation();
}

// --- Registration ---

void AKRVehicleSubsystem::AddVehicle( AKRVehicle* vehicle )
{
	check( vehicle );
	mVehicles.Add( vehicle );
}

void AKRVehicleSubsystem::AddWheeledVehicle( AKRWheeledVehicleInfo* info )
{
	// Clients receive the list by replication and must not change it themselves.
	if( HasAuthority() )
	{
		check( info );
		mWheeledVehicles.Add( info );
		UpdateUserCounts();
	}
}

void AKRVehicleSubsystem::RemoveWheeledVehicle( AKRWheeledVehicleInfo* info )
{
	if( !HasAuthority() )
	{
		return;
	}
	// The path is fetched first, because it is still needed after the vehicle has left the list.
	AKRDrivingTargetList* const TargetList = info ? info->GetTargetList() : nullptr;
	if( IsValid( TargetList ) )
	{
		TargetList->RemoveFromTouchedStations( info->GetVehicle() );
	}
	mWheeledVehicles.Remove( info );
	UpdateUserCounts();

	// The end of the world must not take the paths away before their vehicles.
	if( IsValid( TargetList ) && !GetWorld()->bIsTearingDown && !FindSavedPath( TargetList ) && !IsWheeledVehiclePathInUse( TargetList, nullptr ) )
	{
		TargetList->Destroy();
	}
}

void AKRVehicleSubsystem::AddDockingStation( AKRBuildableDockingStation* station ) { mDockingStations.Add( station ); }

void AKRVehicleSubsystem::RemoveDockingStation( AKRBuildableDockingStation* station ) { mDockingStations.Remove( station ); }

void AKRVehicleSubsystem::AddTargetList( AKRDrivingTargetList* targetList ) { mTargetLists.Add( targetList ); }

void AKRVehicleSubsystem::RemoveTargetList( AKRDrivingTargetList* targetList ) { mTargetLists.Remove( targetList ); }

void AKRVehicleSubsystem::AddLoadedTargetPoint( AKRTargetPoint* target ) { mLoadedTargetPoints.Add( target ); }

void AKRVehicleSubsystem::AddTargetPoint( AKRTargetPoint* target ) { mTargetPoints.Add( target ); }

bool AKRVehicleSubsystem::HaveLoadedTargetPointsRegistered()
{
	// Points that have registered or no longer exist are struck off. With three loaded points, two
	// registered and one destroyed, nothing is left to wait for. Weak pointers keep a destroyed
	// point from blocking the setup forever.
	mLoadedTargetPoints.RemoveAll(
		[ this ]( const TWeakObjectPtr<AKRTargetPoint>& target ) { return !target.IsValid() || mTargetPoints.Contains( target.Get() ); } );
	return mLoadedTargetPoints.IsEmpty();
}

void AKRVehicleSubsystem::RemoveTargetPoint( AKRTargetPoint* target, bool updateList )
{
	if( AKRDrivingTargetList* const TargetList = updateList && IsValid( target ) ? target->GetOwningList() : nullptr )
	{
		// The end of the point brings the second part of this function about.
		TargetList->RemoveItem( target );
		// The path can be built anew only after the point has left the list.
		InvalidateTargetList( TargetList );
		TargetList->CreatePath();
		UpdateTargetPoints();
		return;
	}
	mTargetPoints.Remove( target );
	for( AKRWheeledVehicleInfo* const Info : mWheeledVehicles )
	{
		// Content may spawn points of its own on a client, to which not every vehicle has come yet.
		if( target && Info && Info->GetTarget() == target )
		{
			// The old target is cleared first, so that the vehicle does not choose its next one
			// from a point that is going away.
			Info->SetTarget( nullptr );
			Info->GetVehicle()->PickNextTarget();
		}
	}
}

void AKRVehicleSubsystem::FindTargetPointsInBox( const FTransform& center, const FVector& extent, TArray<AKRTargetPoint*>& out_targets ) const
{
	// The extent holds half sizes along the axes of the centre, whose scale is ignored. With an
	// extent of 500 by 300 and a turn of 90 degrees, a point 400 away along the world's Y axis is
	// inside. Points on the border count, and results are added to what the array already holds.
	const FBox Box( -extent, extent );
	for( AKRTargetPoint* const Target : mTargetPoints )
	{
		if( Box.IsInsideOrOn( center.InverseTransformPositionNoScale( Target->GetActorLocation() ) ) )
		{
			out_targets.Add( Target );
		}
	}
}
