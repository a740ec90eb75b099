/*
 * Keeps the docking state that a train platform needs and ties the platform to its piece of track.
 * A station starts a docking through NotifyTrainDocked, which stores the vehicle, the station and
 * a status and queues a step on one timer; the timer runs UpdateDockingSequence.
 * FinishDockingSequence resets that state and reports back to the station. The same fields decide
 * whether the platform can be used, what goes into a save and how a loaded docking goes on. The
 * two ends of the track are handed to the two platform connections, and the track is dismantled
 * along with the platform.
 */
#include "Buildables/KRBuildableTrainPlatform.h"

#include "Buildables/KRBuildableRailroadStation.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Railroad/KRTrainPlatformConnection.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableTrainPlatform )

AKRBuildableTrainPlatform::AKRBuildableTrainPlatform()
{
	// Connections enter mPlatformConnections in the order they are made, so index 0 is
	// mPlatformConnection0 and index 1 is mPlatformConnection1.
	const auto MakeConnection = [ this ]( const TCHAR* name )
	{
		UKRTrainPlatformConnection* const Connection = CreateDefaultSubobject<UKRTrainPlatformConnection>( name );
		Connection->SetupAttachment( RootComponent );
		Connection->SetMobility( EComponentMobility::Static );
		mPlatformConnections.Add( Connection );
		return Connection;
	};
	mPlatformConnection0 = MakeConnection( TEXT( "PlatformConnection0" ) );
	mPlatformConnection1 = MakeConnection( TEXT( "PlatformConnection1" ) );
}

void AKRBuildableTrainPlatform::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableTrainPlatform, mRailroadTrack );
	DOREPLIFETIME( AKRBuildableTrainPlatform, mDockedRailroadVehicle );
	DOREPLIFETIME( AKRBuildableTrainPlatform, mPlatformDockingStatus );
	DOREPLIFETIME( AKRBuildableTrainPlatform, mDockWasCancelled );
}

void AKRBuildableTrainPlatform::BeginPlay()
{
	Super::BeginPlay();
	// Does nothing while there is no track. A track that was assigned before play has its ends
	// tied already, but joins the third rail only through this call.
	SetupRailroadTrack();
}

void AKRBuildableTrainPlatform::Destroyed()
{
	if( mStationDockingMaster )
	{
		FinishDockingSequence(); // The train would wait for ever.
	}
	Super::Destroyed();
}

// --- Saves ---

void AKRBuildableTrainPlatform::PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PreSaveGame_Implementation( saveVersion, gameVersion );
	// Only the saved copy is changed, so a docking that runs on after the save is not disturbed.
	// Loading, for example, is saved as WaitingToStart, while Complete stays Complete, so that a
	// finished transfer does not start over after loading.
	switch( mPlatformDockingStatus )
	{
	case ETrainPlatformDockingStatus::ETPDS_None:
	case ETrainPlatformDockingStatus::ETPDS_Complete: mSavedDockingStatus = mPlatformDockingStatus; break;
	default: mSavedDockingStatus = ETrainPlatformDockingStatus::ETPDS_WaitingToStart; // The timers are not saved, so the sequence starts again.
	}
}

void AKRBuildableTrainPlatform::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	mPlatformDockingStatus = mSavedDockingStatus;
	ResumeDockingSequence();
}

// --- Docking ---

void AKRBuildableTrainPlatform::NotifyTrainDocked( AKRRailroadVehicle* vehicle, AKRBuildableRailroadStation* station )
{
	// If either one is null, the platform keeps its present state and no step is queued.
	if( vehicle && station )
	{
		mDockedRailroadVehicle = vehicle;
		mStationDockingMaster = station;
		mPlatformDockingStatus = ETrainPlatformDockingStatus::ETPDS_WaitingToStart;
		QueueDockingStep();
	}
}

// One handle serves every step, so a new call replaces a shot that is still pending, even a paused
// one. At most one step is therefore outstanding, and a stalled sequence can be set going again by
// queueing.
void AKRBuildableTrainPlatform::QueueDockingStep( float delay )
{
	// A timer with a delay of 0 would never fire.
	GetWorldTimerManager().SetTimer(
		mDockingSequenceTimerHandle, this, &AKRBuildableTrainPlatform::UpdateDockingSequence, FMath::Max( delay, UE_KINDA_SMALL_NUMBER ) );
}

void AKRBuildableTrainPlatform::FinishDockingSequence()
{
	GetWorldTimerManager().ClearTimer( mDockingSequenceTimerHandle );
	mPlatformDockingStatus = ETrainPlatformDockingStatus::ETPDS_None;
	mDockedRailroadVehicle = nullptr;
	mDockWasCancelled = false;
	// The pointer is copied and cleared before the call, so the station finds the platform already
	// free. A docking that started from within the call would not be wiped by this method
	// afterwards.
	AKRBuildableRailroadStation* const Station = mStationDockingMaster;
	mStationDockingMaster = nullptr;
	if( IsValid( Station ) )
	{
		Station->NotifyPlatformDockingComplete( this );
	}
}

void AKRBuildableTrainPlatform::ResumeDockingSequence()
{
	// A status without its vehicle or station cannot go on. The other branch then resets the
	// platform and tells the station, if there still is one, so that it does not wait for this
	// platform. For a platform that was not docking, the reset changes nothing.
	if( mPlatformDockingStatus != ETrainPlatformDockingStatus::ETPDS_None && mDockedRailroadVehicle && mStationDockingMaster )
	{
		QueueDockingStep();
	}
	else
	{
		FinishDockingSequence();
	}
}

// --- The track ---

void AKRBuildableTrainPlatform::AssignRailroadTrack( AKRBuildableRailroadTrack* track )
{
	// A track is assigned once and is not exchanged later.
	check( track && !mRailroadTrack );
	mRailroadTrack = track;
	SetupRailroadTrack();
}

void AKRBuildableTrainPlatform::SetupRailroadTrack()
{
	if( mRailroadTrack )
	{
		mRailroadTrack->SetIsOwnedByPlatform( true );
		mRailroadTrack->SetParentBuildableActor( this );
		mPlatformConnection0->SetRailroadTrackConnection( mRailroadTrack->GetConnection( 0 ) );
		mPlatformConnection1->SetRailroadTrackConnection( mRailroadTrack->GetConnection( 1 ) );
		// A power connection can join a circuit only once it has its power info.
		const bool CanJoinThirdRail = HasAuthority() && ( IsActorBeginningPlay() || HasActorBegunPlay() );
		// On clients, and on the server before play, the pointer is null and the power connection
		// is left alone. BeginPlay calls this method again once joining is possible.
		if( AKRRailroadSubsystem* const Railroad = CanJoinThirdRail ? AKRRailroadSubsystem::Get( GetWorld() ) : nullptr )
		{
			Railroad->UpdatePlatformPowerConnection( *this );
		}
	}
}

FRailroadTrackPosition AKRBuildableTrainPlatform::GetTrackPosition() const
{
	// The position lies a full track length along the track. Without a track the result is the
	// invalid position, which callers have to expect.
	return mRailroadTrack ? FRailroadTrackPosition( mRailroadTrack, mRailroadTrack->GetLength(), 1.f ) : FRailroadTrackPosition::InvalidTrackPosition;
}

int32 AKRBuildableTrainPlatform::GetTrackGraphID() const { return mRailroadTrack ? mRailroadTrack->GetTrackGraphID() : INDEX_NONE; }

UKRTrainPlatformConnection* AKRBuildableTrainPlatform::GetConnectionInOppositeDirection( const UKRTrainPlatformConnection* connection ) const
{
	for( UKRTrainPlatformConnection* const Candidate : mPlatformConnections )
	{
		// With two connections, the first one that differs is the other end. An argument that is
		// not in the array, null included, gets the first entry and no warning.
		if( Candidate != connection )
		{
			return Candidate;
		}
	}
	UE_LOG( LogRailroad, Warning, TEXT( "Failed to find the connection that is the opposite of %s on platform %s" ), *GetPathNameSafe( connection ),
		*GetFullName() );
	return nullptr;
}

// --- Use and dismantling ---

bool AKRBuildableTrainPlatform::IsUseable_Implementation() const
{
	// Complete and the waiting statuses count as docking too, so the platform becomes usable again
	// only after FinishDockingSequence.
	return Super::IsUseable_Implementation() && mPlatformDockingStatus == ETrainPlatformDockingStatus::ETPDS_None;
}

bool AKRBuildableTrainPlatform::CanDismantle_Implementation() const
{
	// The track goes when the platform goes, so vehicles standing on it hold up the dismantling.
	return Super::CanDismantle_Implementation() && ( !mRailroadTrack || !mRailroadTrack->HasStandingVehicles() );
}

void AKRBuildableTrainPlatform::GetChildDismantleActors_Implementation( TArray<AActor*>& out_childDismantleActors ) const
{
	Super::GetChildDismantleActors_Implementation( out_childDismantleActors );
	if( mRailroadTrack )
	{
		out_childDismantleActors.Add( mRailroadTrack );
	}
}

void AKRBuildableTrainPlatform::Dismantle_Implementation()
{
	for( UKRTrainPlatformConnection* const Connection : mPlatformConnections )
	{
		// Neighbours are released before the parent class dismantles the platform, while its
		// connections can still be asked who is at the other end. A free end gives null and is
		// passed over.
		if( UKRTrainPlatformConnection* const Neighbour = Connection->GetConnectedTo() )
		{
			Neighbour->DetachFromConnection();
		}
	}
	Super::Dismantle_Implementation();
}

// --- Blueprints ---

void AKRBuildableTrainPlatform::PreSerializedToBlueprint()
{
	Super::PreSerializedToBlueprint();
	if( UKRPowerConnectionComponent* const Connection = FindComponentByClass<UKRPowerConnectionComponent>() )
	{
		// The links are dropped before the platform is written, and PostSerializedToBlueprint has
		// the railroad subsystem update the power connection afterwards.
		Connection->ClearHiddenConnections();
	}
}

void AKRBuildableTrainPlatform::PostSerializedToBlueprint()
{
	Super::PostSerializedToBlueprint();
	if( AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( GetWorld() ) )
	{
		Railroad->UpdatePlatformPowerConnection( *this );
	}
}
