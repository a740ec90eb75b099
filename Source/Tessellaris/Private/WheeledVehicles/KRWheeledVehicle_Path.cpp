/*
 * Records the path that a vehicle drives as a list of target points, and lets it save, load and
 * follow such lists. Requests from players arrive in the Server_ methods; TickRecording then adds
 * points until the vehicle comes back to the first one, which completes the loop, whereas
 * StopRecording( false ) drops the list. The methods share mTargetList, which is changed through
 * SetTargetList so that the visibility delegate and the simulation follow. mRecordingStatus tells
 * how far a recording has got, and PickNextTarget gives the vehicle its next point on the list.
 */
#include "Buildables/KRBuildableDockingStation.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRSavedWheeledVehiclePath.h"
#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

/** The seconds between two points of a recording. */
static constexpr float TargetPointInterval = 1.5f;

// --- Recording ---

void AKRWheeledVehicle::Server_ToggleRecording_Implementation() { IsRecording() ? StopRecording( false ) : StartRecording(); }

// Also drops a completed or loaded path, because StopRecording( false ) does not ask whether a
// recording is running.
void AKRWheeledVehicle::Server_ClearRecordedPath_Implementation() { StopRecording( false ); }

void AKRWheeledVehicle::StartRecording()
{
	if( !mTargetPointClass )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s cannot record a path, because its class has no mTargetPointClass." ), *GetName() );
		return;
	}
	// The previous path has to go first, or GetTargetList would return it and the new points would
	// be added to it.
	ClearTargetList();
	AKRDrivingTargetList* const TargetList = GetTargetList( true );
	TargetList->SetPathVisible( true );
	TargetList->SetIsBeingRecorded( true );
	SetRecordingStatus( ERecordingStatus::RS_RecordingStarted );
	mTargetPlacementTimer = TargetPointInterval; // The first point is placed at once.
	mFuelConsumedWhileRecording = 0.f;
}

// Restores the marks on the list and on its first point from mRecordingStatus, which stays as it
// is. The loop mark returns only if the vehicle had already got far enough away to close the loop.
void AKRWheeledVehicle::ResumeRecording()
{
	if( !IsRecording() )
	{
		return;
	}
	AKRDrivingTargetList* const TargetList = GetTargetList( true );
	TargetList->SetIsBeingRecorded( true );
	if( AKRTargetPoint* const First = TargetList->GetFirst(); First && mRecordingStatus == ERecordingStatus::RS_CompletionPossible )
	{
		First->SetIsLoopTarget( true );
	}
}

// Stands still while the menu is open or the driver's machine is silent, so that neither adds
// waiting time to the path.
void AKRWheeledVehicle::TickRecording( float deltaTime )
{
	constexpr double LoopClosingDistance = 250.0;
	if( !IsRecording() || mIsMenuOpen || IsDriverSilent() )
	{
		return;
	}
	AKRDrivingTargetList& TargetList = *GetTargetList( true );
	if( AKRTargetPoint* const First = TargetList.GetFirst() )
	{
		const double Distance = FVector::Dist( GetActorLocation(), First->GetActorLocation() );
		const double Length = mInfo->GetLocalBounds().GetSize().X;
		// The loop can close only after a second point exists and the vehicle has got more than
		// its own length away. Otherwise it would close right at the start: a vehicle 600 long
		// must first get beyond 600 and then return to within 250.
		if( mRecordingStatus == ERecordingStatus::RS_RecordingStarted && First != TargetList.GetLast() && Distance > Length )
		{
			SetRecordingStatus( ERecordingStatus::RS_CompletionPossible );
			First->SetIsLoopTarget( true );
		}
		if( mRecordingStatus == ERecordingStatus::RS_CompletionPossible && Distance < LoopClosingDistance )
		{
			// Nothing may be added after this, since the first point also serves as the end of the
			// loop.
			StopRecording( true );
			return;
		}
	}
	mTargetPlacementTimer += deltaTime;
	// Entering a station sets a point at once instead of waiting for the interval, so that the
	// path does not miss the station. The timer starts afresh, and the next regular point follows
	// a full interval later.
	if( HasEnteredStation( TargetList ) )
	{
		mTargetPlacementTimer = 0.f;
		AddTargetPoint( TargetList );
	}
	else if( mTargetPlacementTimer >= TargetPointInterval )
	{
		// Subtracting keeps the remainder, so 1.52 leaves 0.02 and the points stay 1.5 seconds
		// apart on average.
		mTargetPlacementTimer -= TargetPointInterval;
		PlaceTargetPoint( TargetList );
	}
}

// Compares the station here with that of the last point, so it turns false once a point at this
// station has been added. Without a last point, any station counts as newly entered.
bool AKRWheeledVehicle::HasEnteredStation( const AKRDrivingTargetList& targetList ) const
{
	const AKRBuildableDockingStation* const Station = AKRTargetPoint::FindStationAt( *this );
	const AKRTargetPoint* const Last = targetList.GetLast();
	return Station && ( !Last || Last->FindDockingStation() != Station );
}

// A vehicle that stands still lengthens the wait at its last point instead of piling up points:
// three more intervals there add 4.5 seconds to one point. A new point is set once it is 100 units
// away, or if the last one was passed at speed.
void AKRWheeledVehicle::PlaceTargetPoint( AKRDrivingTargetList& targetList )
{
	constexpr double StandingDistance = 100.0;
	AKRTargetPoint* const Last = targetList.GetLast();
	if( Last && Last->IsTargetSpeedStill() && FVector::Dist( GetActorLocation(), Last->GetActorLocation() ) < StandingDistance )
	{
		Last->IncreaseWaitTime( TargetPointInterval );
	}
	else
	{
		AddTargetPoint( targetList );
	}
}

void AKRWheeledVehicle::AddTargetPoint( AKRDrivingTargetList& targetList )
{
	const FTransform Place( GetActorRotation(), GetActorLocation() );
	// Spawning is deferred so that the point has its speed and its place in the list before
	// FinishSpawning completes it.
	AKRTargetPoint* const Target = GetWorld()->SpawnActorDeferred<AKRTargetPoint>( mTargetPointClass, Place, &targetList, this );
	if( !Target )
	{
		UE_LOG( LogGame, Error, TEXT( "%s: target-point creation failed" ), *GetName() );
		return;
	}
	// A point stores a speed without a direction, so driving backwards at 10 km/h is recorded as
	// 10.
	Target->SetTargetSpeed( FMath::Abs( mSpeedInKMH ) );
	targetList.AppendItem( Target );
	Target->FinishSpawning( Place );
}

// Ends a recording either way. A complete one needs a list with a first point, which TickRecording
// has made sure of; an incomplete one loses its list.
void AKRWheeledVehicle::StopRecording( bool isComplete )
{
	if( mTargetList )
	{
		mTargetList->SetIsBeingRecorded( false );
	}
	if( isComplete )
	{
		mTargetList->GetFirst()->SetIsLoopTarget( false );
		// The first point was recorded at the start, often at a standstill. The speed at which the
		// vehicle now closes the loop replaces it, so that later rounds pass through.
		mTargetList->GetFirst()->SetTargetSpeed( FMath::Abs( mSpeedInKMH ) );
		if( AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() ) )
		{
			Vehicles->UpdateTargetList( mTargetList );
			Vehicles->UpdateTargetPoints();
		}
		mTargetList->SetPathFuelConsumption( mFuelConsumedWhileRecording );
		mFuelConsumedWhileRecording = 0.f;
		if( mIsAutopilotEnabled )
		{
			mTargetList->AddToTouchedStations( this );
		}
	}
	else
	{
		ClearTargetList();
	}
	// Comes after the work on the list, because SetRecordingStatus tells the listeners at once and
	// they should find the list finished or gone.
	SetRecordingStatus( isComplete ? ERecordingStatus::RS_RecordingCompleted : ERecordingStatus::RS_RecordingAborted );
	mTargetPlacementTimer = 0.f;
}

// The engine calls a C++ OnRep function only where a value arrives by replication, so the machine
// that sets it calls it here. An unchanged status notifies nobody.
void AKRWheeledVehicle::SetRecordingStatus( ERecordingStatus status )
{
	if( status != mRecordingStatus )
	{
		mRecordingStatus = status;
		OnRep_RecordingStatus();
	}
}

// RS_CompletionPossible is a step within a running recording and therefore sends neither event.
void AKRWheeledVehicle::OnRep_RecordingStatus()
{
	if( mRecordingStatus == ERecordingStatus::RS_RecordingStarted )
	{
		OnStartRecordingDelegate.Broadcast();
	}
	else if( mRecordingStatus == ERecordingStatus::RS_RecordingCompleted || mRecordingStatus == ERecordingStatus::RS_RecordingAborted )
	{
		OnStopRecordingDelegate.Broadcast( mRecordingStatus == ERecordingStatus::RS_RecordingCompleted );
	}
}

// --- The target list ---

AKRDrivingTargetList* AKRWheeledVehicle::GetTargetList( bool createIfNeeded )
{
	// Only the authority creates a list. Elsewhere the result can be null even with
	// createIfNeeded, until a list has been replicated.
	if( createIfNeeded && !mTargetList && HasAuthority() )
	{
		FActorSpawnParameters Params;
		Params.Owner = AKRVehicleSubsystem::Get( GetWorld() );
		AKRDrivingTargetList* const TargetList = GetWorld()->SpawnActor<AKRDrivingTargetList>( Params );
		TargetList->SetVehicleType( GetClass() );
		SetTargetList( TargetList );
	}
	return mTargetList;
}

// Every change of mTargetList in this code goes through here: the old list is needed to release
// its delegate, and the simulation must follow the same list as the vehicle.
void AKRWheeledVehicle::SetTargetList( AKRDrivingTargetList* targetList )
{
	AKRDrivingTargetList* const Previous = mTargetList;
	mTargetList = targetList;
	OnRep_TargetList( Previous );
	if( mInfo && mInfo->GetSimulationMovement() )
	{
		mInfo->GetSimulationMovement()->SetTargetList( targetList );
	}
}

// Moves the binding from the old list to the new one. Without the removal, a list that other
// vehicles still use would go on calling this one.
void AKRWheeledVehicle::OnRep_TargetList( AKRDrivingTargetList* previousList )
{
	if( previousList )
	{
		previousList->OnPathVisibilityChanged.RemoveAll( this );
	}
	if( mTargetList )
	{
		mTargetList->OnPathVisibilityChanged.AddUObject( this, &AKRWheeledVehicle::OnPathVisibilityChanged );
	}
}

// Lets go of the list before asking who uses it. A list that is saved or still has a user
// survives; one with neither is destroyed, as nobody could reach it any more.
void AKRWheeledVehicle::ClearTargetList()
{
	AKRDrivingTargetList* const TargetList = mTargetList;
	if( !IsValid( TargetList ) )
	{
		return;
	}
	TargetList->RemoveFromTouchedStations( this );
	mInfo->SetTarget( nullptr );
	SetTargetList( nullptr );
	if( AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() ) )
	{
		bool IsSaved = false;
		int32 NumUsers = 0;
		Vehicles->CalculateWheeledVehiclePathStatus( TargetList, IsSaved, NumUsers );
		if( !IsSaved && NumUsers == 0 )
		{
			TargetList->Destroy();
		}
	}
}

// Creates an empty list if the vehicle has none, so that the choice is kept for it.
void AKRWheeledVehicle::Server_TogglePathVisibility_Implementation()
{
	AKRDrivingTargetList* const TargetList = GetTargetList( true );
	TargetList->SetPathVisible( !TargetList->IsPathVisible() );
}

// --- Saved paths ---

void AKRWheeledVehicle::Server_SavePath_Implementation( const FString& saveName )
{
	if( AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() ) )
	{
		// Cuts a name that is too long instead of refusing to save.
		Vehicles->SaveWheeledVehiclePath( saveName.Left( AKRSavedWheeledVehiclePath::MaxNameLength ), mInfo );
	}
}

void AKRWheeledVehicle::Server_UnsavePath_Implementation( AKRSavedWheeledVehiclePath* path )
{
	AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() );
	if( Vehicles && IsValid( path ) )
	{
		Vehicles->UnsaveWheeledVehiclePath( path );
	}
}

void AKRWheeledVehicle::Server_LoadPath_Implementation( AKRDrivingTargetList* targetList )
{
	// The vehicle's own list must be refused, because ClearTargetList could destroy it just before
	// it is set again. A list without a closed loop or one still being recorded would change or
	// end under the vehicle.
	if( !IsValid( targetList ) || targetList == mTargetList || targetList->IsBeingRecorded() || !targetList->IsComplete() || IsRecording() )
	{
		return;
	}
	ClearTargetList();
	SetTargetList( targetList );
	if( AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() ) )
	{
		Vehicles->UpdateTargetList( targetList );
		Vehicles->UpdateTargetPoints();
	}
	if( mIsAutopilotEnabled )
	{
		targetList->AddToTouchedStations( this );
	}
	if( !mInfo->GetTarget() ) // Docking points that were tidied up may have started the vehicle already.
	{
		PickNextTarget();
	}
	// Comes last, since list and target have to be set before the vehicle can start along the
	// path.
	mInfo->TryStartSplinePathMovement();
}

bool AKRWheeledVehicle::CanSavePath() const { return !IsRecording() && mTargetList && mTargetList->IsComplete(); }

bool AKRWheeledVehicle::CanLoadPath() const
{
	const AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() );
	return !IsRecording() && !( Vehicles && Vehicles->GetSavedPaths().IsEmpty() );
}

// A null class stands for no filter on the type. Without a subsystem or an info, out_result stays
// as the caller passed it.
void AKRWheeledVehicle::FindSavedPaths( const FString& textFilter, bool filterOnVehicleType, TArray<AKRSavedWheeledVehiclePath*>& out_result ) const
{
	const AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() );
	if( Vehicles && mInfo )
	{
		Vehicles->FindSavedWheeledVehiclePaths( textFilter, filterOnVehicleType ? GetClass() : nullptr, mInfo, out_result );
	}
}

// --- The autopilot ---

void AKRWheeledVehicle::Server_ToggleAutoPilot_Implementation() { SetIsAutopilotEnabled( !mIsAutopilotEnabled ); }

// A vehicle is entered at the stations of its path only while its autopilot is on; StopRecording
// and Server_LoadPath make the same entry for a list that arrives while it is already on.
void AKRWheeledVehicle::SetIsAutopilotEnabled( bool isEnabled )
{
	if( isEnabled == mIsAutopilotEnabled )
	{
		return;
	}
	mIsAutopilotEnabled = isEnabled;
	if( mTargetList )
	{
		isEnabled ? mTargetList->AddToTouchedStations( this ) : mTargetList->RemoveFromTouchedStations( this );
	}
	OnRep_IsAutopilotEnabled();
}

// Moves on to the point after the current target. Without one, it looks for a point within 45
// degrees and 10000 units, then searches again with -1 for both. The point found counts as already
// passed, so the vehicle heads for the one after it.
void AKRWheeledVehicle::PickNextTarget()
{
	constexpr float MaxAngle = 45.f;
	constexpr float MaxDistance = 10000.f;
	if( !mIsServerVehicle || !mTargetList )
	{
		return;
	}
	const AKRTargetPoint* Previous = mInfo->GetTarget();
	if( !Previous )
	{
		Previous = mTargetList->FindBestTarget( this, MaxAngle, MaxDistance );
	}
	if( !Previous )
	{
		Previous = mTargetList->FindBestTarget( this, -1.f, -1.f );
	}
	if( Previous )
	{
		mInfo->SetTarget( mTargetList->GetNextTarget( Previous ) );
	}
}
