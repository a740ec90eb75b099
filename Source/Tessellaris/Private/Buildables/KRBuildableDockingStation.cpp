/*
 * Runs a station at which one vehicle can dock to exchange items while one that stands in the dock
 * area gets fuel; both may be the same vehicle. Overlaps with the dock area choose the vehicle to
 * refuel, while DockActor is what starts a docking. The server owns these states, and clients
 * receive the flags and rates. At begin play the station registers with the vehicle subsystem and
 * takes over the path targets that lie in its area on the same floor. On destruction it lets go of
 * its vehicles and targets before its info actor goes.
 */
#include "Buildables/KRBuildableDockingStation.h"

#include "Components/BoxComponent.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"
#include "WheeledVehicles/KRDockableInterface.h"
#include "WheeledVehicles/KRDockingStationInfo.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableDockingStation )

const FName AKRBuildableDockingStation::sFuelTag( TEXT( "Fuel" ) );

AKRBuildableDockingStation::AKRBuildableDockingStation()
{
	mInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "Inventory" ) );
	mFuelInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "FuelInventory" ) );
}

void AKRBuildableDockingStation::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableDockingStation, mIsInLoadMode );
	DOREPLIFETIME( AKRBuildableDockingStation, mIsLoadUnloading );
	DOREPLIFETIME( AKRBuildableDockingStation, mForceSignificance );
	DOREPLIFETIME( AKRBuildableDockingStation, mVehicleFuelConsumptionRate );
	DOREPLIFETIME( AKRBuildableDockingStation, mItemTransferRate );
	DOREPLIFETIME( AKRBuildableDockingStation, mMaximumStackTransferRate );
	DOREPLIFETIME_CONDITION( AKRBuildableDockingStation, mInfo, COND_InitialOnly );
}

// --- Life cycle ---

void AKRBuildableDockingStation::BeginPlay()
{
	if( HasAuthority() )
	{
		EnsureInfoCreated();
		// Entries that exist this early came with a save. The mark makes AddDockingVehicle keep
		// their averages, and RecordDocking leave out the time before the first docking after the
		// load.
		for( auto& Entry : mDockingVehicleStatistics )
		{
			Entry.Value.IsLoaded = true;
		}
	}
	Super::BeginPlay();

	mFuelInventory->mClassFilter.BindUObject( this, &AKRBuildableDockingStation::FilterFuelClasses );
	mInventory->SetDefaultSize( mStorageSizeX * mStorageSizeY );
	mFuelInventory->SetDefaultSize( mFuelInventorySizeX * mFuelInventorySizeY );
	mInventory->SetReplicationRelevancyOwner( this );
	mFuelInventory->SetReplicationRelevancyOwner( this );
	CacheInputs();

	mDockArea = FindDockArea();
	// Clients and stations inside a blueprint designer stop here: they are not registered and do
	// not listen to the dock area.
	AKRVehicleSubsystem* const Vehicles = HasAuthority() && !GetBlueprintDesigner() ? AKRVehicleSubsystem::Get( GetWorld() ) : nullptr;
	if( !Vehicles )
	{
		return;
	}
	Vehicles->AddDockingStation( this );
	if( mDockArea )
	{
		mDockArea->OnComponentBeginOverlap.AddDynamic( this, &AKRBuildableDockingStation::OnDockAreaBeginOverlap );
		mDockArea->OnComponentEndOverlap.AddDynamic( this, &AKRBuildableDockingStation::OnDockAreaEndOverlap );

		// Vehicles that were loaded before the station touched the area when nobody listened yet.
		TArray<AActor*> Parked;
		mDockArea->GetOverlappingActors( Parked, AKRWheeledVehicle::StaticClass() );
		for( AActor* const Vehicle : Parked )
		{
			CastChecked<AKRWheeledVehicle>( Vehicle )->FindRefuelingStation();
		}
	}
	AdoptTargets();
}

void AKRBuildableDockingStation::EnsureInfoCreated()
{
	// A valid info is kept. A new one is spawned deferred, so that Init has given it its station
	// before its own begin play runs.
	if( !IsValid( mInfo ) )
	{
		mInfo = GetWorld()->SpawnActorDeferred<AKRDockingStationInfo>( AKRDockingStationInfo::StaticClass(), GetActorTransform(), this );
		mInfo->Init( this );
		mInfo->FinishSpawning( GetActorTransform() );
	}
}

void AKRBuildableDockingStation::CacheInputs()
{
	for( UKRFactoryConnectionComponent* const Connection : GetConnectionComponents() )
	{
		// Inputs are sorted by the fuel tag into the two lists that Factory_CollectInput reads.
		// The other connections hand out items from the main inventory, never from the fuel.
		if( Connection->GetDirection() == EFactoryConnectionDirection::FCD_INPUT )
		{
			( Connection->ComponentHasTag( sFuelTag ) ? mFuelInputs : mItemInputs ).Add( Connection );
		}
		else if( HasAuthority() )
		{
			Connection->SetInventory( mInventory );
		}
	}
}

void AKRBuildableDockingStation::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	AKRVehicleSubsystem* const Vehicles = HasAuthority() && !GetBlueprintDesigner() ? AKRVehicleSubsystem::Get( GetWorld() ) : nullptr;
	if( !Vehicles )
	{
		return;
	}
	Vehicles->RemoveDockingStation( this );
	// Targets are let go when the station is destroyed, but not when the world closes and the
	// other actors end play as well.
	if( endPlayReason == EEndPlayReason::Destroyed )
	{
		TArray<AKRTargetPoint*> Targets;
		FindStationTargets( Targets );
		for( AKRTargetPoint* const Target : Targets )
		{
			// A dismantled station dissolves for a while, and a new one may have taken its place meanwhile.
			if( Target->GetHostStation() == mInfo )
			{
				Target->SetHostStation( nullptr );
			}
		}
	}
}

void AKRBuildableDockingStation::Destroyed()
{
	Super::Destroyed();
	if( !HasAuthority() )
	{
		return;
	}
	// The base class has already routed EndPlay by now, which still needed mInfo to recognise its
	// targets, so the info is destroyed last. ReleaseVehicle also undocks the refueling vehicle if
	// it is the docked one; the Undock after it serves a different docked actor and otherwise
	// returns at once.
	if( mRefuelingVehicle.IsValid() )
	{
		ReleaseVehicle( mRefuelingVehicle.Get() );
	}
	Undock( true );
	if( IsValid( mInfo ) )
	{
		mInfo->Destroy();
	}
}

// With the flag set, the range has no practical limit, so a station that was significant when a
// vehicle docked stays so until it leaves.
float AKRBuildableDockingStation::GetSignificanceRange() { return mForceSignificance ? MAX_flt : Super::GetSignificanceRange(); }

// --- Docking ---

bool AKRBuildableDockingStation::DockActor( AActor* actor )
{
	if( !HasAuthority() )
	{
		return false;
	}
	if( !IsValid( actor ) )
	{
		UE_LOG( LogFactory, Warning, TEXT( "%s::Dock failed, no nullptrs allowed." ), *GetName() );
		return false;
	}
	if( !actor->GetClass()->ImplementsInterface( UKRDockableInterface::StaticClass() ) )
	{
		UE_LOG( LogFactory, Warning, TEXT( "%s::Dock failed, actor must implement KRDockableInterface." ), *GetName() );
		return false;
	}
	if( actor == mDockedActor )
	{
		UE_LOG( LogFactory, Warning, TEXT( "%s::Trying to dock an already docked actor!" ), *GetName() );
		return false;
	}
	if( !IKRDockableInterface::Execute_CanDock( actor, EDockStationType::DST_TRUCK ) )
	{
		return false;
	}

	// The former actor has to leave only now, after the new one has passed all checks; a refused
	// docking changes nothing.
	Undock( true );
	mDockedActor = actor;
	// The transfer counts as running even if there is nothing to move. The first batch then fails
	// in Factory_TransferBatch, which ends the transfer and tells the actor that it is complete.
	mHasDockedActor = mIsLoadUnloading = true;
	if( AKRWheeledVehicle* const Vehicle = Cast<AKRWheeledVehicle>( actor ) )
	{
		Vehicle->LeaveOtherStations( this );
		RecordDocking( *Vehicle );
	}
	IKRDockableInterface::Execute_WasDocked( actor, this );

	const UKRInventoryComponent* const DockInventory = IKRDockableInterface::Execute_GetDockInventory( actor );
	// The actor hears of a beginning transfer just when the source has items: the station's
	// inventory in load mode, the actor's own otherwise.
	if( mIsInLoadMode && !mInventory->IsEmpty() )
	{
		IKRDockableInterface::Execute_OnBeginLoadVehicle( actor );
	}
	else if( !mIsInLoadMode && DockInventory && !DockInventory->IsEmpty() )
	{
		IKRDockableInterface::Execute_OnBeginUnloadVehicle( actor );
	}
	mForceSignificance = GetIsSignificant();
	return true;
}

// The test uses mHasDockedActor instead of the pointer, because the docked actor may have been
// destroyed and the station must still become free.
void AKRBuildableDockingStation::Undock( bool notifyDockedActor )
{
	if( !HasAuthority() || !mHasDockedActor )
	{
		return;
	}
	// This has to come first, as it needs mDockedActor for the statistics and for the notice to
	// the actor.
	LoadUnloadVehicleComplete();
	AActor* const Actor = mDockedActor;
	mDockedActor = nullptr;
	mHasDockedActor = mForceSignificance = false;
	if( notifyDockedActor && IsValid( Actor ) )
	{
		IKRDockableInterface::Execute_WasUndocked( Actor );
	}
}

void AKRBuildableDockingStation::SetIsInLoadMode( bool isInLoadMode )
{
	if( !HasAuthority() || isInLoadMode == mIsInLoadMode )
	{
		return;
	}
	mIsInLoadMode = isInLoadMode;
	for( auto& Entry : mDockingVehicleStatistics )
	{
		// The old averages describe the other direction. At 0, the next finished transfer sets the
		// average by itself instead of being mixed with them.
		Entry.Value.mWeightedAverageItemsTransferred = 0.f;
	}
	UpdateItemTransferRate();
}

// --- Vehicles that stand in the area ---

bool AKRBuildableDockingStation::CanBeRefuelingVehicle( const AKRWheeledVehicle* vehicle ) const
{
	// One vehicle is refueled at a time, so a second one in the area is refused until the first
	// has been released.
	return vehicle && mDockArea && mDockArea->IsOverlappingActor( vehicle ) && !mRefuelingVehicle.IsValid() && vehicle->CanBeRefueled();
}

void AKRBuildableDockingStation::SetRefuelingVehicle( AKRWheeledVehicle* vehicle )
{
	mRefuelingVehicle = vehicle;
	vehicle->SetRefuelingStation( this );
}

void AKRBuildableDockingStation::ReleaseVehicle( AKRWheeledVehicle* vehicle )
{
	if( vehicle == mDockedActor )
	{
		Undock( true );
	}
	if( vehicle == mRefuelingVehicle )
	{
		mRefuelingVehicle = nullptr;
		vehicle->SetRefuelingStation( nullptr );
	}
}

void AKRBuildableDockingStation::OnDockAreaBeginOverlap( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent,
	int32 otherBodyIndex, bool isFromSweep, const FHitResult& sweepResult )
{
	if( AKRWheeledVehicle* const Vehicle = Cast<AKRWheeledVehicle>( otherActor ); CanBeRefuelingVehicle( Vehicle ) )
	{
		SetRefuelingVehicle( Vehicle );
	}
}

void AKRBuildableDockingStation::OnDockAreaEndOverlap(
	UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent, int32 otherBodyIndex )
{
	AKRWheeledVehicle* const Vehicle = mRefuelingVehicle.Get();
	// The event comes for single components, so the vehicle is released only when no part of it
	// touches the area any more.
	if( Vehicle && Vehicle == otherActor && !mDockArea->IsOverlappingActor( Vehicle ) )
	{
		ReleaseVehicle( Vehicle );
		Vehicle->FindRefuelingStation();
	}
}

// --- Paths ---

bool AKRBuildableDockingStation::IsOnSameFloor( const FVector& place ) const
{
	// Looks for world geometry on a vertical line between the truck at this place and the dock
	// area. For a place at height 0 and an area from 200 to 400, the truck's point is clamp(300,
	// 50, 175) = 175 and the area's point 200, so a floor between 175 and 200 separates them. If
	// the truck's point is already within the area's heights, both points are equal and nothing
	// lies between them.
	constexpr double WheelHeight = 50.0;
	constexpr double TruckHeight = 175.0;
	constexpr double EdgeWidth = 50.0;
	if( !mDockArea )
	{
		return false;
	}
	const FBox Area = mDockArea->Bounds.GetBox();
	// A recording gets its point as soon as the truck touches the area, and a floor may end there, too.
	const FVector Inside = place + ( Area.GetCenter() - place ).GetSafeNormal2D() * EdgeWidth;
	// On a ramp, the place of a docking point may be inside the ramp. So the truck counts with its whole height, and often reaches the area.
	const FVector InTruck( Inside.X, Inside.Y, FMath::Clamp( Area.GetCenter().Z, place.Z + WheelHeight, place.Z + TruckHeight ) );
	const FVector InArea( Inside.X, Inside.Y, FMath::Clamp( InTruck.Z, Area.Min.Z, Area.Max.Z ) );
	FHitResult Floor;
	const bool IsBlocked = GetWorld()->LineTraceSingleByObjectType(
		Floor, InTruck, InArea, ECC_WorldStatic, FCollisionQueryParams( SCENE_QUERY_STAT( FindFloorAtDock ), false, this ) );
	return !IsBlocked || Floor.bStartPenetrating; // A floor that was laid over a path later does not take it away from its station.
}

void AKRBuildableDockingStation::FindStationTargets( TArray<AKRTargetPoint*>& out_targets ) const
{
	constexpr double ExtraHeight = 300.0;
	const AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() );
	if( Vehicles && mDockArea )
	{
		const FTransform Center( mDockArea->GetComponentQuat(), mDockArea->GetComponentLocation() );
		// The box has the rotation of the dock area and reaches 300 units farther both up and
		// down, since an extent is half a size. This also finds targets on other floors, which the
		// next line removes.
		Vehicles->FindTargetPointsInBox( Center, mDockArea->GetScaledBoxExtent() + FVector( 0.0, 0.0, ExtraHeight ), out_targets );
		out_targets.RemoveAll( [ this ]( const AKRTargetPoint* target ) { return !IsOnSameFloor( target->GetActorLocation() ); } );
	}
}

void AKRBuildableDockingStation::AdoptTargets()
{
	AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() );
	TArray<AKRTargetPoint*> Targets;
	FindStationTargets( Targets );
	TSet<AKRDrivingTargetList*> TargetLists;
	for( AKRTargetPoint* const Target : Targets )
	{
		Target->SetHostStation( mInfo );
		RaiseHighestDockingTargetHeight( float( Target->GetActorLocation().Z ) );
		// Several targets may belong to one list, and the set makes sure that each list is handled
		// once below.
		TargetLists.Add( Target->GetOwningList() );
	}

	bool HasChangedPath = false;
	for( AKRDrivingTargetList* const TargetList : TargetLists )
	{
		// A path that is still being recorded or is not complete is left as it is, and its
		// vehicles are not counted here.
		if( !TargetList || TargetList->IsBeingRecorded() || !TargetList->IsComplete() )
		{
			continue;
		}
		if( TargetList->CleanUpDockingTargets( this ) )
		{
			TargetList->CreatePath();
			HasChangedPath = true;
		}
		TArray<AKRWheeledVehicleInfo*> Users;
		Vehicles->FindVehiclesUsingPath( TargetList, Users );
		for( const AKRWheeledVehicleInfo* const User : Users )
		{
			// Vehicles that use the path but do not drive by autopilot are not expected to dock,
			// so they stay out of the rates.
			if( User->GetVehicle()->IsAutopilotEnabled() )
			{
				AddDockingVehicle( User->GetVehicle() );
			}
		}
	}
	// One update after the loop covers all changed paths. It is left out while the subsystem has
	// not initialized its targets.
	if( HasChangedPath && Vehicles->HasInitializedTargets() )
	{
		Vehicles->UpdateTargetPoints();
	}
}

FVector AKRBuildableDockingStation::GetWorldDockPosition() const { return GetActorTransform().TransformPosition( FVector( mDockPosition, 0.0 ) ); }
