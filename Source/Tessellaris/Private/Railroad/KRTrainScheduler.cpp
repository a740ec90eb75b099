#include "Railroad/KRTrainScheduler.h"

#include "Buildables/KRBuildableRailroadSignal.h"
#include "KRLogCategories.h"
#include "Railroad/KRRailroadPath.h"
#include "Railroad/KRRailroadSignalBlock.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainConstants.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTrainScheduler )

static bool IsPendingReservation( const FKRRailroadBlockReservation& reservation )
{
	return reservation.Status == ERailroadBlockReservationStatus::RBRS_Pending;
}

static bool IsApprovedReservation( const FKRRailroadBlockReservation& reservation )
{
	return reservation.Status == ERailroadBlockReservationStatus::RBRS_Approved;
}

// ---------------------------------------------------------------------------------------------------------------------
// FTrainSchedulerInfo

void FTrainSchedulerInfo::CancelReservations()
{
	while( !Reservations.IsEmpty() )
	{
		if( const TSharedPtr<FKRRailroadBlockReservation> Reservation = Reservations.Pop( EAllowShrinking::No ).Pin() )
		{
			Reservation->Cancel();
		}
	}
	NeedsApproval = false;
}

void FTrainSchedulerInfo::AddReservation( const TWeakPtr<FKRRailroadBlockReservation>& reservation )
{
	Reservations.Add( reservation );
	NeedsApproval = true;
}

TSharedPtr<FKRRailroadBlockReservation> FTrainSchedulerInfo::FindReservation( const FKRRailroadSignalBlock& block ) const
{
	for( const TWeakPtr<FKRRailroadBlockReservation>& Weak : Reservations )
	{
		if( TSharedPtr<FKRRailroadBlockReservation> Reservation = Weak.Pin(); Reservation && Reservation->Block.Pin().Get() == &block )
		{
			return Reservation;
		}
	}
	return nullptr;
}

TSharedPtr<FKRRailroadBlockReservation> FTrainSchedulerInfo::TakeReservation( int32 entrySegment )
{
	for( int32 Index = 0; Index < Reservations.Num(); ++Index )
	{
		if( TSharedPtr<FKRRailroadBlockReservation> Reservation = Reservations[ Index ].Pin(); Reservation && Reservation->EntrySegment == entrySegment )
		{
			Reservations.RemoveAt( Index );
			return Reservation;
		}
	}
	return nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// The registry

void AKRTrainScheduler::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// The reservations must be cancelled while the signals still exist, and not when this actor is collected.
	mTrains.Empty();
	Super::EndPlay( endPlayReason );
}

void AKRTrainScheduler::AddTrain( AKRTrain* train )
{
	check( train );
	mTrains.Add( train, MakeUnique<FTrainSchedulerInfo>( *train ) );
}

void AKRTrainScheduler::RemoveTrain( AKRTrain* train )
{
	check( train );
	mTrains.Remove( train );
}

int32 AKRTrainScheduler::GetNextReservationNumber()
{
	mReservationNumber = mReservationNumber + 1 < mMaxReservationNumber ? mReservationNumber + 1 : 0;
	return mReservationNumber;
}

void AKRTrainScheduler::TickScheduler()
{
	UpdateReservations();
	MakeNewReservations();
	UpdateDependencies();
	UpdatePrioritiesAndSort();
	if( mIsBlackBoxEnabled )
	{
		Debug_UpdateBlackBox();
	}
	ApproveReservations();
}

// ---------------------------------------------------------------------------------------------------------------------
// Following the trains

void AKRTrainScheduler::UpdateReservations()
{
	for( const auto& [ Train, Info ] : mTrains )
	{
		// An equal path is another path: its segments may have been counted from another place.
		if( Train->GetAtcData().Path != Info->Path )
		{
			UE_LOG( LogRailroad, Verbose, TEXT( "UpdateReservations, train '%s', path has changed, cancel %i previous reservation(s)." ),
				*Train->GetTrainName().ToString(), Info->Reservations.Num() );
			Info->CancelReservations();
			Info->Path = Train->GetAtcData().Path;
			continue;
		}

		Info->NeedsApproval = false;
		Info->Reservations.RemoveAll(
			[ &Info ]( const TWeakPtr<FKRRailroadBlockReservation>& weak )
			{
				const FReservationPtr Reservation = weak.Pin();
				if( Reservation )
				{
					UpdateApprovedReservation( *Reservation );
					Info->NeedsApproval |= IsPendingReservation( *Reservation );
				}
				return !Reservation || Reservation->Status == ERailroadBlockReservationStatus::RBRS_Cancelled;
			} );
	}
}

void AKRTrainScheduler::UpdateApprovedReservation( FKRRailroadBlockReservation& reservation )
{
	const AKRTrain* const Train = reservation.Train.Get();
	check( Train );
	const int32 Segment = Train->GetAtcData().CurrentPathSegment;

	if( !reservation.IsPathReservation )
	{
		const TSharedPtr<FKRRailroadSignalBlock> Block = reservation.Block.Pin();
		if( !Block )
		{
			return;
		}
		if( Block->IsPathBlock() )
		{
			if( Segment > reservation.ExitSegment )
			{
				UE_LOG( LogRailroad, Verbose,
					TEXT(
						"RailroadBlockReservation::Update, train '%s', cancelling exclusive reservation inside path block, exit segment '%i' was passed, current '%i'." ),
					*Train->GetTrainName().ToString(), reservation.ExitSegment, Segment );
				reservation.Cancel();
			}
		}
		else if( Segment > reservation.EntrySegment )
		{
			// From here on, the train itself keeps the others out.
			UE_LOG( LogRailroad, Verbose,
				TEXT(
					"RailroadBlockReservation::Update, train '%s', cancelling exclusive reservation inside block, entry segment '%i' was passed, current '%i'." ),
				*Train->GetTrainName().ToString(), reservation.EntrySegment, Segment );
			reservation.Cancel();
		}
		return;
	}

	if( reservation.EntrySegment != INDEX_NONE )
	{
		if( Segment > reservation.EntrySegment )
		{
			UE_LOG( LogRailroad, Verbose,
				TEXT( "RailroadBlockReservation::Update, train '%s', passed the entry segment '%i' for a path reservation, current '%i'." ),
				*Train->GetTrainName().ToString(), reservation.EntrySegment, Segment );
			reservation.EntrySignal.Reset();
			reservation.EntrySegment = INDEX_NONE;
			reservation.UpdateSignalAspects();
		}
	}
	else if( Segment > reservation.ExitSegment )
	{
		UE_LOG( LogRailroad, Verbose,
			TEXT( "RailroadBlockReservation::Update, train '%s', cancelling path reservation, exit segment '%i' was passed, current '%i'." ),
			*Train->GetTrainName().ToString(), reservation.ExitSegment, Segment );
		reservation.Cancel();
	}
	else if( Segment > reservation.LastUpdatedSegment )
	{
		reservation.LastUpdatedSegment = Segment;
		const int32 NumAhead = reservation.ExitSegment - Segment;
		if( const int32 NumBehind = reservation.TrackList.Num() - NumAhead; NumBehind > 0 )
		{
			reservation.TrackList.RemoveAt( 0, NumBehind );
		}
		reservation.UpdateRemainingTracks();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Reserving

void AKRTrainScheduler::MakeNewReservations()
{
	TArray<FTrainSchedulerInfo*> Infos;
	for( const auto& [ Train, Info ] : mTrains )
	{
		if( Info->Path )
		{
			Infos.Add( Info.Get() );
		}
	}
	// After a load, all trains ask for their way at once. The faster one is, the less it can wait for the others.
	Infos.StableSort(
		[]( const FTrainSchedulerInfo& a, const FTrainSchedulerInfo& b ) { return a.Train->GetAtcData().CurrentSpeed > b.Train->GetAtcData().CurrentSpeed; } );
	for( FTrainSchedulerInfo* const Info : Infos )
	{
		ReserveCurrentBlock( *Info );
		ReserveNextBlock( *Info );
	}
}

void AKRTrainScheduler::ReserveCurrentBlock( FTrainSchedulerInfo& info )
{
	const FTrainAtcData& Atc = info.Train->GetAtcData();
	const UKRRailroadTrackConnectionComponent* const Connection = Atc.CurrentConnection.Get();
	const TSharedPtr<FKRRailroadSignalBlock> Block = Connection ? Connection->GetSignalBlock().Pin() : nullptr;
	if( !Block || Block->GetBlockValidation() != ERailroadBlockValidation::RBV_Valid || !Block->IsPathBlock() || info.HaveReservation( *Block ) )
	{
		return;
	}
	if( const FReservationPtr Reservation = Block->CreatePathReservationFromInside( info.Train, Atc.CurrentPathSegment, Atc.Path ) )
	{
		AddReservationChain( info, Reservation );
	}

	// The train is in the way of others, so it does not wait for its turn.
	if( !info.Reservations.IsEmpty() )
	{
		ApproveReservationsOf( info, {} );
	}
}

/**
 * Returns whether the path enters a faulty block from this segment on, with nothing but path blocks before it. A faulty block lets no train in. A train that set
 * out would have to wait right before it, and would be in the way of trains that come out of it once players have mended it.
 */
static bool LeadsToFaultyBlock( const FRailroadPath& path, int32 segment )
{
	for( ; segment < path.PathPoints.Num(); ++segment )
	{
		const UKRRailroadTrackConnectionComponent* const Connection = path.PathPoints[ segment ].TrackConnection.Get();
		const AKRBuildableRailroadSignal* const Signal = Connection ? Connection->GetFacingSignal() : nullptr;
		const TSharedPtr<FKRRailroadSignalBlock> Block = Signal ? Signal->GetObservedBlock().Pin() : nullptr;
		const bool IsFaulty = Block && Block->GetBlockValidation() != ERailroadBlockValidation::RBV_Valid;
		if( IsFaulty || ( Block && !Block->IsPathBlock() ) )
		{
			return IsFaulty;
		}
	}
	return false;
}

void AKRTrainScheduler::ReserveNextBlock( FTrainSchedulerInfo& info )
{
	const FTrainAtcData& Atc = info.Train->GetAtcData();
	const UKRRailroadTrackConnectionComponent* const Connection = Atc.NextSignal.Connection.Get();
	AKRBuildableRailroadSignal* const Signal = Connection ? Connection->GetFacingSignal() : nullptr;
	if( !Signal || Signal->GetBlockValidation() != ERailroadBlockValidation::RBV_Valid )
	{
		return;
	}
	const TSharedPtr<FKRRailroadSignalBlock> Block = Signal->GetObservedBlock().Pin();
	if( !Block )
	{
		return;
	}

	if( Signal->IsPathSignal() )
	{
		const bool ShowsStop = Signal->GetAspect() == ERailroadSignalAspect::RSA_Stop && Atc.NextSignal.Aspect == ERailroadSignalAspect::RSA_Stop;
		if( ShowsStop && !info.HaveReservation( *Block ) && !LeadsToFaultyBlock( *info.Path, Atc.NextSignal.PathSegment ) )
		{
			if( const FReservationPtr Reservation = Block->CreatePathReservation( info.Train, Signal, Atc.NextSignal.PathSegment, Atc.Path ) )
			{
				AddReservationChain( info, Reservation );
			}
		}
		return;
	}

	// A plain block is kept for a train only when the train can no longer stop in front of it.
	if( Atc.BrakeDistance > Atc.NextSignal.Distance && Signal->GetAspect() == ERailroadSignalAspect::RSA_Clear )
	{
		FReservationPtr Reservation = info.FindReservation( *Block );
		if( !Reservation )
		{
			Reservation = Block->CreateExclusiveReservation( info.Train, Signal, Atc.NextSignal.PathSegment );
			info.ReservationNumber = GetNextReservationNumber();
			info.AddReservation( Reservation );
		}
		if( IsPendingReservation( *Reservation ) )
		{
			ApproveReservation( *Reservation );
		}
	}
}

void AKRTrainScheduler::AddReservationChain( FTrainSchedulerInfo& info, FReservationPtr reservation )
{
	info.ReservationNumber = GetNextReservationNumber();
	while( reservation )
	{
		info.AddReservation( reservation );
		reservation = MakeFollowUpReservation( *reservation, info );
	}
}

AKRTrainScheduler::FReservationPtr AKRTrainScheduler::MakeFollowUpReservation( const FKRRailroadBlockReservation& reservation, FTrainSchedulerInfo& info )
{
	AKRBuildableRailroadSignal* const Signal = reservation.ExitSignal.Get();
	const TSharedPtr<FKRRailroadSignalBlock> Block = Signal ? Signal->GetObservedBlock().Pin() : nullptr;
	if( !Block || Block->GetBlockValidation() != ERailroadBlockValidation::RBV_Valid )
	{
		return nullptr;
	}
	// The train may have reserved this block before a player placed a signal near it. It keeps the block, because it may be too fast to stop in front of it.
	if( const FReservationPtr Existing = info.TakeReservation( reservation.ExitSegment ) )
	{
		return Existing;
	}
	return Block->IsPathBlock() ? Block->CreatePathReservation( info.Train, Signal, reservation.ExitSegment, info.Path )
								: Block->CreateExclusiveReservation( info.Train, Signal, reservation.ExitSegment );
}

// ---------------------------------------------------------------------------------------------------------------------
// The order of the trains

void AKRTrainScheduler::FindBlockers( const FTrainSchedulerInfo& info, FTrainSet& out_trains )
{
	for( const TWeakPtr<FKRRailroadBlockReservation>& Weak : info.Reservations )
	{
		const FReservationPtr Reservation = Weak.Pin();
		if( !Reservation || !IsPendingReservation( *Reservation ) )
		{
			continue;
		}
		if( const TSharedPtr<FKRRailroadSignalBlock> Block = Reservation->Block.Pin() )
		{
			Block->FindOverlappingTrains( *Reservation, out_trains );
			Block->FindOverlappingApprovedReservations( *Reservation, out_trains );
		}
	}
}

void AKRTrainScheduler::UpdateDependencies()
{
	for( const auto& [ Train, Info ] : mTrains )
	{
		Info->Dependencies.Reset();
		FindBlockers( *Info, Info->Dependencies );
	}
}

AKRTrainScheduler::FTrainSet AKRTrainScheduler::FindAllDependencies( const FTrainSchedulerInfo& info ) const
{
	FTrainSet Found;
	TArray<const FTrainSchedulerInfo*> Open = { &info };
	while( !Open.IsEmpty() )
	{
		for( const TWeakObjectPtr<AKRTrain>& Train : Open.Pop()->Dependencies )
		{
			bool IsKnown = false;
			Found.Add( Train, &IsKnown );
			if( const TUniquePtr<FTrainSchedulerInfo>* const Other = IsKnown ? nullptr : mTrains.Find( Train.Get() ) )
			{
				Open.Add( Other->Get() );
			}
		}
	}
	Found.Remove( info.Train );
	return Found;
}

void AKRTrainScheduler::UpdateDependencyLevels()
{
	mUnresolvedTrains.Reset();
	for( const auto& [ Train, Info ] : mTrains )
	{
		Info->DependencyLevel = Info->Dependencies.IsEmpty() ? 0 : INDEX_NONE;
		if( !Info->Dependencies.IsEmpty() )
		{
			mUnresolvedTrains.Add( Info.Get() );
		}
	}

	const auto TryToResolve = [ this ]( FTrainSchedulerInfo* info )
	{
		int32 Highest = 0;
		for( const TWeakObjectPtr<AKRTrain>& Train : info->Dependencies )
		{
			if( const TUniquePtr<FTrainSchedulerInfo>* const Dependency = mTrains.Find( Train.Get() ) )
			{
				if( ( *Dependency )->DependencyLevel < 0 )
				{
					return false;
				}
				Highest = FMath::Max( Highest, ( *Dependency )->DependencyLevel );
			}
		}
		info->DependencyLevel = Highest + 1;
		return true;
	};
	while( mUnresolvedTrains.RemoveAll( TryToResolve ) > 0 )
	{
	}

	// The others wait for each other in a circle, or for trains that do.
	for( FTrainSchedulerInfo* const Info : mUnresolvedTrains )
	{
		Info->DependencyLevel = mTrains.Num();
	}
	mUnresolvedTrains.Reset();
}

void AKRTrainScheduler::UpdatePrioritiesAndSort()
{
	UpdateDependencyLevels();

	bool IsSorted = true;
	int32 LastPriority = MIN_int32;
	for( const auto& [ Train, Info ] : mTrains )
	{
		Info->Priority = Info->DependencyLevel * mMaxReservationNumber + Info->ReservationNumber % mMaxReservationNumber;
		IsSorted &= Info->Priority >= LastPriority;
		LastPriority = Info->Priority;
	}
	if( !IsSorted )
	{
		mTrains.ValueSort( []( const TUniquePtr<FTrainSchedulerInfo>& a, const TUniquePtr<FTrainSchedulerInfo>& b ) { return a->Priority < b->Priority; } );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Approving

/** Returns whether another train stands on what a reservation needs. A train's own wagons move on with their engine, so they are never in its way. */
static bool IsOccupied( const FKRRailroadSignalBlock& block, const FKRRailroadBlockReservation& reservation )
{
	FKRRailroadSignalBlock::FTrainSet Trains;
	block.FindOverlappingTrains( reservation, Trains );
	Trains.Remove( reservation.Train );
	return !Trains.IsEmpty();
}

/**
 * Returns whether another train stands on what the pending reservations of a train need, and may come back towards it. None does if each signal on the way to
 * it is alone at its joint, without one for the other direction.
 */
static bool CanMeetTrain( const TArray<TWeakPtr<FKRRailroadBlockReservation>>& reservations )
{
	bool HasTwoWaySignal = false;
	for( const TWeakPtr<FKRRailroadBlockReservation>& Weak : reservations )
	{
		const TSharedPtr<FKRRailroadBlockReservation> Reservation = Weak.Pin();
		const TSharedPtr<FKRRailroadSignalBlock> Block = Reservation && IsPendingReservation( *Reservation ) ? Reservation->Block.Pin() : nullptr;
		if( !Block )
		{
			continue;
		}
		// A train that got its way inside the block has no entry signal there, and so none between itself and the others.
		const AKRBuildableRailroadSignal* const Entry = Reservation->EntrySignal.Get();
		HasTwoWaySignal |= Entry && Entry->IsBiDirectional();
		if( ( !Entry || HasTwoWaySignal ) && IsOccupied( *Block, *Reservation ) )
		{
			return true;
		}
	}
	return false;
}

void AKRTrainScheduler::ApproveReservation( FKRRailroadBlockReservation& reservation, const FTrainSet& dependencies )
{
	const TSharedPtr<FKRRailroadSignalBlock> Block = reservation.Block.Pin();
	if( Block && !IsOccupied( *Block, reservation ) && !Block->HasOverlappingApprovedReservations( reservation )
		&& ( dependencies.IsEmpty() || !Block->HasOverlappingPendingReservationsForDependencies( reservation, dependencies ) ) )
	{
		reservation.Approve();
	}
}

bool AKRTrainScheduler::ApproveReservationsOf( const FTrainSchedulerInfo& info, const FTrainSet& dependencies )
{
	// The last block of the chain comes first: a train must not enter a path block that it may not be able to leave. Nor may it set out towards another one
	// that may turn back.
	const FReservationPtr Last = info.Reservations.Last().Pin();
	const bool IsWayFree = Last && !CanMeetTrain( info.Reservations );
	bool HasApproved = false;
	if( IsWayFree && IsPendingReservation( *Last ) )
	{
		ApproveReservation( *Last, dependencies );
		HasApproved = IsApprovedReservation( *Last );
	}
	if( !IsWayFree || !IsApprovedReservation( *Last ) )
	{
		return ApproveWayToNextSignal( info );
	}
	for( const TWeakPtr<FKRRailroadBlockReservation>& Weak : info.Reservations )
	{
		if( const FReservationPtr Reservation = Weak.Pin(); Reservation && IsPendingReservation( *Reservation ) )
		{
			ApproveReservation( *Reservation, dependencies );
			if( IsPendingReservation( *Reservation ) )
			{
				break;
			}
			HasApproved = true;
		}
	}
	return HasApproved;
}

bool AKRTrainScheduler::ApproveWayToNextSignal( const FTrainSchedulerInfo& info )
{
	const FReservationPtr First = info.Reservations[ 0 ].Pin();
	if( !First || !IsPendingReservation( *First ) || First->EntrySegment != INDEX_NONE || !First->OverlappingTracks().IsEmpty() )
	{
		return false;
	}
	for( int32 Segment = info.Train->GetAtcData().CurrentPathSegment; Segment < First->ExitSegment; ++Segment )
	{
		const UKRRailroadTrackConnectionComponent* const End = info.Path->PathPoints[ Segment ].TrackConnection.Get();
		if( !End || End->IsFacingSwitch() || End->IsTrailingSwitch() )
		{
			return false;
		}
	}
	ApproveReservation( *First );
	return IsApprovedReservation( *First );
}

void AKRTrainScheduler::GiveWay( const FTrainSchedulerInfo& info, const FTrainSet& dependencies )
{
	if( info.Train->GetAtcData().CurrentSpeed > TrainConstants::DOCK_SPEED )
	{
		return;
	}
	for( int32 Index = info.Reservations.Num() - 1; Index >= 0; --Index )
	{
		const FReservationPtr Reservation = info.Reservations[ Index ].Pin();
		const TSharedPtr<FKRRailroadSignalBlock> Block = Reservation && IsApprovedReservation( *Reservation ) ? Reservation->Block.Pin() : nullptr;
		if( !Block )
		{
			return; // The blocks in front of the one that the train waits for stay approved: it may be inside them.
		}
		if( Block->HasOverlappingPendingReservationsForDependencies( *Reservation, dependencies ) )
		{
			Block->RevokeApproval( *Reservation );
		}
	}
}

void AKRTrainScheduler::ApproveReservations()
{
	for( const auto& [ Train, Info ] : mTrains )
	{
		if( !Info->NeedsApproval || Info->Reservations.IsEmpty() )
		{
			continue;
		}
		UE_LOG( LogRailroad, Verbose, TEXT( "ApproveReservations: Train '%s' has one or more reservation that needs approval, total reservations: %i." ),
			*Train->GetTrainName().ToString(), Info->Reservations.Num() );
		const FTrainSet Dependencies = FindAllDependencies( *Info );
		GiveWay( *Info, Dependencies );
		if( ApproveReservationsOf( *Info, Dependencies ) )
		{
			// The dependencies of the other trains are out of date now.
			return;
		}
	}
}
