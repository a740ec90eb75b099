/*
 * Turns the state of the train scheduler into text, for the debug display on screen and for a
 * black box that records it on each tick while enabled. Both look for a deadlock first and then
 * describe the trains in their scheduled order, through the same method. The black box also
 * watches for a standing deadlock or a derailment, and on either one writes out what it has and
 * stops recording. Nothing here changes a reservation or the order of the trains.
 */
#include "Buildables/KRBuildableRailroadSignal.h"
#include "DisplayDebugHelpers.h"
#include "Engine/Canvas.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Railroad/KRRailroadSignalBlock.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainScheduler.h"

static FString JoinTrainNames( const TSet<TWeakObjectPtr<AKRTrain>>& trains )
{
	return FString::JoinBy(
		trains, TEXT( ", " ), []( const TWeakObjectPtr<AKRTrain>& train ) { return train.IsValid() ? train->GetTrainName().ToString() : TEXT( "null" ); } );
}

TPair<AKRTrain*, AKRTrain*> AKRTrainScheduler::Debug_CheckForDeadlock() const
{
	TArray<TPair<AKRTrain*, FTrainSet>> Blockers;
	Blockers.Reserve( mTrains.Num() );
	for( const auto& [ Train, Info ] : mTrains )
	{
		// Blockers are worked out afresh from the pending reservations, because the stored
		// dependencies may be older than the last approval when this is called for the display.
		FindBlockers( *Info, Blockers.Emplace_GetRef( Train, FTrainSet() ).Value );
	}
	for( const auto& [ First, FirstBlockers ] : Blockers )
	{
		for( const auto& [ Second, SecondBlockers ] : Blockers )
		{
			// Both must block each other directly. If A waits for B, B for C and C for A, no pair
			// matches and nothing is returned.
			if( FirstBlockers.Contains( Second ) && SecondBlockers.Contains( First ) )
			{
				return { First, Second };
			}
		}
	}
	return { nullptr, nullptr };
}

TArray<AKRTrain*> AKRTrainScheduler::Debug_CheckForDerailments() const
{
	TArray<AKRTrain*> Trains;
	for( const auto& [ Train, Info ] : mTrains )
	{
		if( Train->IsDerailed() )
		{
			Trains.Add( Train );
		}
	}
	return Trains;
}

void AKRTrainScheduler::DescribeTrain(
	const FTrainSchedulerInfo& info, const TPair<AKRTrain*, AKRTrain*>& deadlock, const TCHAR* overlapLabel, TArray<FString>& out_lines )
{
	// A train that does not drive itself adds no lines at all, so callers must cope with an empty
	// result.
	if( !info.Train->IsSelfDrivingEnabled() )
	{
		return;
	}
	const bool IsInDeadlock = info.Train == deadlock.Key || info.Train == deadlock.Value;
	out_lines.Add(
		FString::Printf( TEXT( "Priority: %06i, Train: %s, Dependency Level: %i, RN: %i, Potential Deadlock: %s, Reservations: %i, Dependencies: %i {%s}" ),
			info.Priority, *info.Train->GetTrainName().ToString(), info.DependencyLevel, info.ReservationNumber, IsInDeadlock ? TEXT( "Yes" ) : TEXT( "No" ),
			info.Reservations.Num(), info.Dependencies.Num(), *JoinTrainNames( info.Dependencies ) ) );

	for( const TWeakPtr<FKRRailroadBlockReservation>& Weak : info.Reservations )
	{
		const FReservationPtr Reservation = Weak.Pin();
		// The scheduler holds reservations weakly, so one may be gone already. It is skipped here
		// but still counted in the heading above.
		if( !Reservation )
		{
			continue;
		}
		const TCHAR* const Kind = Reservation->IsPathReservation ? TEXT( "P" ) : TEXT( "E" );
		const int32 NumSegments = Reservation->TrackList.Num();
		if( Reservation->Status == ERailroadBlockReservationStatus::RBRS_Approved )
		{
			out_lines.Add( FString::Printf( TEXT( "%s: Approved, Segments: %i" ), Kind, NumSegments ) );
		}
		else if( Reservation->Status == ERailroadBlockReservationStatus::RBRS_Cancelled )
		{
			out_lines.Add( FString::Printf( TEXT( "%s: Cancelled, Segments: %i" ), Kind, NumSegments ) );
		}
		else
		{
			// A pending reservation is held up by trains on its tracks or by approved reservations
			// that overlap it. The two are listed apart, the second after [R].
			FTrainSet Trains, Reserving;
			if( const TSharedPtr<FKRRailroadSignalBlock> Block = Reservation->Block.Pin() )
			{
				Block->FindOverlappingTrains( *Reservation, Trains );
				Block->FindOverlappingApprovedReservations( *Reservation, Reserving );
			}
			out_lines.Add( FString::Printf( TEXT( "%s: Pending, Segments: %i, Dependencies: [%s] %i {%s} [R] %i {%s}" ), Kind, NumSegments, overlapLabel,
				Trains.Num(), *JoinTrainNames( Trains ), Reserving.Num(), *JoinTrainNames( Reserving ) ) );
		}
	}
}

void AKRTrainScheduler::Debug_EnableBlackBox( bool enable, int32 numRecordsToKeep )
{
	mIsBlackBoxEnabled = enable;
	if( enable )
	{
		// Only enabling starts the black box. Disabling just ends the recording and leaves its
		// records alone.
		mBlackBox.Start( numRecordsToKeep );
	}
}

void AKRTrainScheduler::Debug_UpdateBlackBox()
{
	const TPair<AKRTrain*, AKRTrain*> Deadlock = Debug_CheckForDeadlock();
	TArray<FString> Lines;
	for( const auto& [ Train, Info ] : mTrains )
	{
		DescribeTrain( *Info, Deadlock, TEXT( "P" ), Lines );
	}
	// The tick calls this after sorting and before approving, so the record shows the state that
	// the approvals of this tick start from.
	mBlackBox.Commit( MoveTemp( Lines ) );

	const auto Report = [ this ]( const FString& line )
	{
		mBlackBox.Commit( { line } );
		mBlackBox.Dump();
		// The tick tests this flag before it calls here, so one incident is not dumped again on
		// each later tick. Recording must be enabled anew afterwards.
		mIsBlackBoxEnabled = false;
	};
	const auto StandsStill = []( const AKRTrain* train ) { return train && FMath::Abs( train->GetAtcData().CurrentSpeed ) <= UE_SMALL_NUMBER; };
	// One standing train of the pair is enough, as the other may still be rolling. The pair is
	// either set as a whole or null as a whole, so both names can be read once one train has
	// passed the test.
	if( StandsStill( Deadlock.Key ) || StandsStill( Deadlock.Value ) )
	{
		Report( FString::Printf(
			TEXT( "[DEADLOCK] Deadlock detected between %s and %s." ), *Deadlock.Key->GetTrainName().ToString(), *Deadlock.Value->GetTrainName().ToString() ) );
	}
	// This runs even after a deadlock was reported, so a single tick can dump twice.
	if( const TArray<AKRTrain*> Derailed = Debug_CheckForDerailments(); !Derailed.IsEmpty() )
	{
		Report( FString::Printf( TEXT( "[COLLISION] Collision detected, the following trains have derailed: %s." ),
			*FString::JoinBy( Derailed, TEXT( ", " ), []( const AKRTrain* train ) { return train->GetTrainName().ToString(); } ) ) );
	}
}

void AKRTrainScheduler::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos )
{
	if( !debugDisplay.IsDisplayOn( KRDebugDisplay::TrainScheduler ) )
	{
		return;
	}
	constexpr float Indent = 8.f;
	FDisplayDebugManager& Display = canvas->DisplayDebugManager;
	Display.SetDrawColor( FColor::White );
	Display.DrawString( FString::Printf( TEXT( "Scheduled Trains: %i" ), mTrains.Num() ) );

	const TPair<AKRTrain*, AKRTrain*> Deadlock = Debug_CheckForDeadlock();
	for( const auto& [ Train, Info ] : mTrains )
	{
		TArray<FString> Lines;
		DescribeTrain( *Info, Deadlock, TEXT( "T" ), Lines );
		for( int32 Index = 0; Index < Lines.Num(); ++Index )
		{
			// The first line is the train's heading, at 8 units; its reservations follow at 16.
			Display.DrawString( Lines[ Index ], Index == 0 ? Indent : 2.f * Indent );
		}
	}
	YPos += 10.f;
}
