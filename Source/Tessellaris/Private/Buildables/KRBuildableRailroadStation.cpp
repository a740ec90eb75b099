/*
 * Docks a train by pairing the vehicles behind its locomotive with the chain of platforms at the
 * station's output, then waits until the platforms have reported that they are done.
 * mDockingLocomotive marks a docking in progress, and mDockedPlatformList holds the platforms that
 * still have to report. StartDocking fills both, NotifyPlatformDockingComplete shortens the list,
 * and FinishDockingSequence clears both and releases the train. After loading, RestoreDockedTrain
 * drops the platforms that no longer serve this station and picks up the docking again or ends it.
 */
#include "Buildables/KRBuildableRailroadStation.h"

#include "Buildables/KRBuildableRailroadTrack.h"
#include "DrawDebugHelpers.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "HAL/IConsoleManager.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainPlatformConnection.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableRailroadStation )

static TAutoConsoleVariable<int32> CVarDebugStationDocking(
	TEXT( "KR.Trains.DebugStationDocking" ), 0, TEXT( "Draws a line from each platform to the vehicle that docks at it." ) );

// Factory_Tick measures the docking time and would not run without this.
AKRBuildableRailroadStation::AKRBuildableRailroadStation() { mFactoryTickFunction.bCanEverTick = true; }

void AKRBuildableRailroadStation::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableRailroadStation, mStationIdentifier );
}

void AKRBuildableRailroadStation::BeginPlay()
{
	Super::BeginPlay();
	// The pointer stays null on a client, so registration and the restored docking are left to the
	// server, while OnNameChanged runs on both.
	if( AKRRailroadSubsystem* const Railroad = HasAuthority() ? AKRRailroadSubsystem::Get( GetWorld() ) : nullptr )
	{
		Railroad->AddTrainStation( this );
		RestoreDockedTrain();
	}
	OnNameChanged();
}

void AKRBuildableRailroadStation::Dismantle_Implementation()
{
	Super::Dismantle_Implementation();
	// From now on, no save holds the station, so none may list it either.
	if( AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( GetWorld() ) )
	{
		Railroad->RemoveTrainStation( this );
	}
}

void AKRBuildableRailroadStation::Destroyed()
{
	if( mDockingLocomotive )
	{
		// The order matters: cancelling walks the list of docked platforms, and finishing empties
		// it.
		CancelDockingSequence();
		FinishDockingSequence();
	}
	if( AKRRailroadSubsystem* const Railroad = HasAuthority() ? AKRRailroadSubsystem::Get( GetWorld() ) : nullptr )
	{
		// Covers a station that is destroyed without being dismantled. For a dismantled one this
		// is a repeated call.
		Railroad->RemoveTrainStation( this );
	}
	Super::Destroyed();
}

void AKRBuildableRailroadStation::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	if( HasAuthority() && mDockingLocomotive )
	{
		mCurrentDockForDuration += dt;
	}
}

EProductionStatus AKRBuildableRailroadStation::GetProductionIndicatorStatus() const
{
	return HasPower() ? EProductionStatus::IS_PRODUCING : EProductionStatus::IS_ERROR;
}

void AKRBuildableRailroadStation::GetDismantleDisqualifiers_Implementation(
	TArray<TSubclassOf<UKRConstructDisqualifier>>& out_dismantleDisqualifiers, const TArray<AActor*>& allSelectedActors ) const
{
	Super::GetDismantleDisqualifiers_Implementation( out_dismantleDisqualifiers, allSelectedActors );
	if( IsDocking() )
	{
		out_dismantleDisqualifiers.AddUnique( UKRDDRailroadStationDocking::StaticClass() );
	}
}

void AKRBuildableRailroadStation::SetupRailroadTrack()
{
	Super::SetupRailroadTrack();
	if( mRailroadTrack )
	{
		// The station is attached to the connection with index 1, not to the one at the other end
		// of the track.
		mRailroadTrack->GetConnection( 1 )->SetStation( this );
	}
}

UKRTrainPlatformConnection* AKRBuildableRailroadStation::GetStationOutputConnection() const
{
	UKRTrainPlatformConnection* Output = nullptr;
	for( UKRTrainPlatformConnection* const Connection : mPlatformConnections )
	{
		// If several connections lead out, the last one wins. Null means that the station has no
		// output, and docking is then refused.
		Output = Connection->GetConnectionType() == ETrainPlatformConnectionType::ETPC_Out ? Connection : Output;
	}
	return Output;
}

// --- Docking ---

bool AKRBuildableRailroadStation::IsDocking() const { return IsValid( mDockingLocomotive ) && !mDockedPlatformList.IsEmpty(); }

// Any valid locomotive that is docking blocks the station, including the one that asks.
bool AKRBuildableRailroadStation::CanDock( const AKRLocomotive* locomotive ) const { return !IsValid( mDockingLocomotive ); }

bool AKRBuildableRailroadStation::StartDocking( AKRLocomotive* locomotive, float offset )
{
	check( locomotive );
	mCurrentDockForDuration = 0.f;
	mDockWasCancelled = false;
	// The locomotive is stored only if this succeeds, so a failed attempt does not occupy the
	// station.
	const bool HasDocked = DockVehiclesToPlatforms( locomotive );
	UE_LOG( LogRailroad, Log, TEXT( "%s::StartDocking, %s locomotive '%s'" ), *GetName(), HasDocked ? TEXT( "Docking to" ) : TEXT( "Skip docking to" ),
		*locomotive->GetName() );
	if( HasDocked )
	{
		mDockedVehicleOffset = offset;
		mDockingLocomotive = locomotive;
		mCurrentDockedWithRuleSet = FTrainDockingRuleSet(); // A train without a time table brings no rules.
		locomotive->GetTrain()->GetDockingRuleSetForCurrentStop( mCurrentDockedWithRuleSet );
		// Told last, so that the train finds the offset, the locomotive and the rule set already
		// in place.
		locomotive->GetTrain()->OnDocked( this );
	}
	return HasDocked;
}

bool AKRBuildableRailroadStation::DockVehiclesToPlatforms( AKRLocomotive* locomotive )
{
	mDockedPlatformList.Empty();

	// What stands behind the locomotive comes before it in the train while the locomotive is reversed.
	const bool IsReversed = locomotive->IsOrientationReversed();
	const auto FindVehicleBehind = [ IsReversed ]( const AKRRailroadVehicle& vehicle )
	{ return IsReversed ? vehicle.GetPreviousVehicle() : vehicle.GetNextVehicle(); };
	TArray<AKRRailroadVehicle*> Vehicles;
	// The locomotive itself is not in the list. In a train A, B, C with A docking, the walk gives
	// B, C; with C docking in reverse, it gives B, A.
	for( AKRRailroadVehicle* Vehicle = FindVehicleBehind( *locomotive ); Vehicle; Vehicle = FindVehicleBehind( *Vehicle ) )
	{
		if( !IsValid( Vehicle ) )
		{
			UE_LOG( LogRailroad, Warning, TEXT( "%s::DockVehiclesToPlatforms, %siterating over an invalid vehicle in the train." ), *GetName(),
				IsReversed ? TEXT( "--" ) : TEXT( "++" ) );
			// The vehicles found before the invalid one can still dock.
			break;
		}
		Vehicles.Add( Vehicle );
	}

	const UKRTrainPlatformConnection* Exit = GetStationOutputConnection();
	if( !Exit )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "%s::DockVehiclesToPlatforms, No output connection defined for this train station. Docking not possible." ),
			*GetName() );
		return false;
	}
	// Ends at the last connected platform or when there is one for each vehicle. Three vehicles at
	// five platforms use three; at two platforms the third vehicle is left out. The list is
	// therefore never longer than Vehicles, and the shared index below stays in range. A lone
	// locomotive gets no platform, and docking fails.
	while( Exit && IsValid( Exit->GetConnectedTo() ) && mDockedPlatformList.Num() < Vehicles.Num() )
	{
		UKRTrainPlatformConnection* const Entry = Exit->GetConnectedTo();
		mDockedPlatformList.Add( Entry->GetPlatformOwner() );
		// The train passes through the platform: it comes in at Entry, and the connection on the
		// opposite side leads to the next one.
		Exit = Entry->GetPlatformOwner()->GetConnectionInOppositeDirection( Entry );
	}

	for( int32 Index = 0; Index < mDockedPlatformList.Num(); ++Index )
	{
		mDockedPlatformList[ Index ]->NotifyTrainDocked( Vehicles[ Index ], this );
		if( CVarDebugStationDocking.GetValueOnGameThread() != 0 )
		{
			// The last argument makes the lines persistent, so they stay visible after the train
			// has left.
			DrawDebugLine( GetWorld(), mDockedPlatformList[ Index ]->GetActorLocation(), Vehicles[ Index ]->GetActorLocation(), FColor::Green, true );
		}
	}
	UE_LOG( LogRailroad, Log, TEXT( "%s::DockVehiclesToPlatforms, considered vehicles: %i, docked platforms: %i." ), *GetName(), Vehicles.Num(),
		mDockedPlatformList.Num() );
	return !mDockedPlatformList.IsEmpty();
}

void AKRBuildableRailroadStation::NotifyPlatformDockingComplete( AKRBuildableTrainPlatform* platform )
{
	if( !mDockingLocomotive )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "%s::NotifyPlatformDockingComplete, Docking completed notify called from '%s' while no dock was in progress." ),
			*GetName(), *GetNameSafe( platform ) );
		return;
	}
	if( mDockedPlatformList.Remove( platform ) == 0 )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "%s::NotifyPlatformDockingComplete, Attempted to undock a platform '%s' that is not in the docked list." ),
			*GetName(), *GetNameSafe( platform ) );
	}
	// The last report ends the docking. With three platforms the list shrinks to 2, then 1, then
	// 0, and only then is the train released. A platform that is not in the list leaves it
	// unchanged.
	if( mDockedPlatformList.IsEmpty() )
	{
		FinishDockingSequence();
	}
}

void AKRBuildableRailroadStation::CancelDockingSequence()
{
	Super::CancelDockingSequence();
	if( !mDockingLocomotive )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "Notify Cancel In Station Failed! No docked railroad vehicle" ) );
		return;
	}
	UE_LOG( LogRailroad, Log, TEXT( "Notify Cancel In Station" ) );
	// Set before the platforms are told, so the flag already holds when they react. The list is
	// not emptied here; Destroyed calls FinishDockingSequence for that.
	mDockWasCancelled = true;
	for( AKRBuildableTrainPlatform* const Platform : mDockedPlatformList )
	{
		Platform->CancelDockingSequence();
	}
}

void AKRBuildableRailroadStation::FinishDockingSequence()
{
	mDockedPlatformList.Empty();
	if( mDockingLocomotive )
	{
		AKRTrain* const Train = mDockingLocomotive->GetTrain();
		// The locomotive is cleared before the train is told, so that CanDock already answers true
		// if the train asks during OnDockingComplete.
		mDockingLocomotive = nullptr;
		if( Train )
		{
			Train->OnDockingComplete();
		}
	}
	else
	{
		// Without a docking locomotive the station acts as an ordinary platform and leaves the
		// work to the base class.
		Super::FinishDockingSequence();
	}
	UE_LOG( LogRailroad, Log, TEXT( "%s::FinishDockingSequence, Station docking status is ... COMPLETE." ), *GetName() );
}

void AKRBuildableRailroadStation::ResumeDockingSequence()
{
	// Entries that could not be resolved on loading are null and would never report, so the
	// docking could not end.
	const int32 NumRemoved = mDockedPlatformList.Remove( nullptr );
	UE_CLOG( NumRemoved > 0, LogSave, Warning, TEXT( "Warning, found %i nullpointers in mDockedPlatformList during load" ), NumRemoved );
	if( !mDockingLocomotive )
	{
		FinishDockingSequence();
	}
}

void AKRBuildableRailroadStation::RestoreDockedTrain()
{
	if( !mDockingLocomotive )
	{
		return;
	}
	// A platform that does not serve the train would never report.
	mDockedPlatformList.RemoveAll( [ this ]( const AKRBuildableTrainPlatform* platform ) { return !IsValid( platform ) || !platform->IsServing( this ); } );
	if( mDockedPlatformList.IsEmpty() )
	{
		// No platform is left to report, so the train is released at once instead of waiting at
		// the station for good.
		FinishDockingSequence();
		return;
	}
	if( AKRTrain* const Train = mDockingLocomotive->GetTrain() )
	{
		// A train that already counts as docked is not told a second time.
		if( !Train->IsDocked() )
		{
			Train->OnDocked( this );
		}
	}
	else if( HasActorBegunPlay() )
	{
		FinishDockingSequence();
	}
	else
	{
		// The locomotive gets its train when it begins play.
		GetWorldTimerManager().SetTimerForNextTick( this, &AKRBuildableRailroadStation::RestoreDockedTrain );
	}
}
