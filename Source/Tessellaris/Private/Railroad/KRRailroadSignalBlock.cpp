/*
 * Records which vehicles are in a signal block and which trains may enter it, and derives the
 * aspects of its signals from both. A new reservation waits in the queue, approval moves it to the
 * approved list, revocation moves it back, and cancelling removes it; its status must match its
 * list. An exclusive reservation claims the whole block, a path reservation only certain tracks,
 * so several trains can share a path block. Approving does not look for conflicts, so the caller
 * has to use the conflict queries first. Queueing does not broadcast, as aspects depend only on
 * occupancy and approved reservations.
 */
#include "Railroad/KRRailroadSignalBlock.h"

#include "Buildables/KRBuildableRailroadSignal.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "KRLogCategories.h"
#include "Railroad/KRRailroadPath.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Railroad/KRTrain.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadSignalBlock )

/** Returns the name of a train for the log. */
static FString GetTrainLogName( const AKRTrain* train ) { return train ? train->GetTrainName().ToString() : TEXT( "Invalid Train" ); }

// A missing vehicle or one without a train adds nothing. The set holds a train once, however many
// of its vehicles are found.
static void AddTrainOf( const AKRRailroadVehicle* vehicle, FKRRailroadSignalBlock::FTrainSet& out_trains )
{
	if( AKRTrain* const Train = vehicle ? vehicle->GetTrain() : nullptr )
	{
		out_trains.Add( Train );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Occupancy

void FKRRailroadSignalBlock::BlockEntered( AKRRailroadVehicle* vehicle )
{
	UE_LOG( LogRailroad, VeryVerbose, TEXT( "BlockEntered, '%s' entered into a block, belongs to '%s'." ), *GetNameSafe( vehicle ),
		*GetTrainLogName( vehicle ? vehicle->GetTrain() : nullptr ) );
	// The list can hold a vehicle more than once, so each entry needs an exit of its own.
	mOccupyingVehicles.Add( vehicle );
	UpdateOccupancy();
}

void FKRRailroadSignalBlock::BlockExited( AKRRailroadVehicle* vehicle )
{
	UE_LOG( LogRailroad, VeryVerbose, TEXT( "BlockExited, '%s' exited from a signal block, belongs to '%s'." ), *GetNameSafe( vehicle ),
		*GetTrainLogName( vehicle ? vehicle->GetTrain() : nullptr ) );
	// Removes a single entry. A vehicle that entered twice and exited once still occupies the
	// block.
	mOccupyingVehicles.RemoveSingle( vehicle );
	UpdateOccupancy();
}

void FKRRailroadSignalBlock::UpdateOccupancy()
{
	const bool IsNowOccupied = !mOccupyingVehicles.IsEmpty();
	UE_LOG( LogRailroad, VeryVerbose, TEXT( "UpdateOccupancy, Vehicles: %i, Old Occupied: %d, New Occupied: %d." ), mOccupyingVehicles.Num(), mIsOccupied,
		IsNowOccupied );
	// Listeners hear only of the change between empty and occupied. The second and third vehicle
	// of a train that rolls in cause no broadcast.
	if( mIsOccupied != IsNowOccupied )
	{
		mIsOccupied = IsNowOccupied;
		mOnBlockChangedDelegate.Broadcast();
	}
}

bool FKRRailroadSignalBlock::IsOccupiedBy( const AKRTrain* train ) const
{
	// Vehicles that no longer exist are passed over. A null train matches the vehicles that belong
	// to none.
	return mOccupyingVehicles.ContainsByPredicate(
		[ train ]( const TWeakObjectPtr<AKRRailroadVehicle>& vehicle ) { return vehicle.IsValid() && vehicle->GetTrain() == train; } );
}

bool FKRRailroadSignalBlock::MustWaitInside( const AKRTrain& train ) const
{
	// A queued path reservation whose entry lies behind the train means that it has come in
	// without approval for its way out. At segment 7, one with entry segment 5 makes it wait,
	// while one with entry segment 9 is still ahead and does not.
	const int32 Segment = train.GetAtcData().CurrentPathSegment;
	return mQueuedReservations.ContainsByPredicate( [ &train, Segment ]( const FReservationPtr& reservation )
		{ return reservation->Train == &train && reservation->IsPathReservation && reservation->EntrySegment < Segment; } );
}

// ---------------------------------------------------------------------------------------------------------------------
// Signals

ERailroadSignalAspect FKRRailroadSignalBlock::GetAspectFor( const AKRBuildableRailroadSignal* signal ) const
{
	if( !signal )
	{
		return ERailroadSignalAspect::RSA_Stop;
	}
	const auto AdmitsThroughSignal = [ signal ]( const FReservationPtr& reservation ) { return reservation->EntrySignal == signal; };
	bool IsClear;
	// In a path block occupancy does not matter, since other trains may be inside on other tracks.
	// A signal there shows stop until a reservation through it is approved.
	if( mIsPathBlock )
	{
		IsClear = mApprovedReservations.ContainsByPredicate( AdmitsThroughSignal );
	}
	else
	{
		// An empty block without approved reservations is clear at all its signals. Once there are
		// some, only the entry signal of the first is clear, so the order of the list counts here.
		IsClear = !mIsOccupied && ( mApprovedReservations.IsEmpty() || AdmitsThroughSignal( mApprovedReservations[ 0 ] ) );
	}
	return IsClear ? ERailroadSignalAspect::RSA_Clear : ERailroadSignalAspect::RSA_Stop;
}

ERailroadBlockValidation FKRRailroadSignalBlock::GetBlockValidation() const
{
	// The first problem found is the one reported, so a loop hides the others. A station matters
	// in a path block only.
	if( mContainsLoop )
	{
		return ERailroadBlockValidation::RBV_ContainsLoop;
	}
	if( mHasNoExitSignals )
	{
		return ERailroadBlockValidation::RBV_NoExitSignals;
	}
	if( mContainsMixedEntrySignals )
	{
		return ERailroadBlockValidation::RBV_ContainsMixedEntrySignals;
	}
	return mContainsStation && mIsPathBlock ? ERailroadBlockValidation::RBV_ContainsStation : ERailroadBlockValidation::RBV_Valid;
}

void FKRRailroadSignalBlock::SetIsPathBlock( bool isPathBlock )
{
	// Reservations made for the former kind of block are dropped, and trains have to reserve anew.
	// The broadcast comes last, so listeners see the new kind with empty lists.
	mIsPathBlock = isPathBlock;
	mApprovedReservations.Empty();
	mQueuedReservations.Empty();
	OnReservationsUpdated();
}

// ---------------------------------------------------------------------------------------------------------------------
// Reservations

TArray<TWeakObjectPtr<AKRBuildableRailroadTrack>> FKRRailroadSignalBlock::GetTracksThroughBlock(
	int32 startSegment, const FRailroadPath& path, TWeakObjectPtr<AKRBuildableRailroadSignal>& out_exitSignal, int32& out_exitSegment ) const
{
	// Collects the tracks of the path in this block up to the first facing signal, which is the
	// exit. If points 4 and 5 of a path lie in the block and the signal stands at 5, the result is
	// these two tracks with exit segment 5. A path that ends before such a signal or has lost a
	// connection gives an empty list, and the exit values stay untouched.
	TArray<TWeakObjectPtr<AKRBuildableRailroadTrack>> Tracks;
	for( int32 Segment = startSegment; Segment < path.PathPoints.Num(); ++Segment )
	{
		const UKRRailroadTrackConnectionComponent* const Connection = path.PathPoints[ Segment ].TrackConnection.Get();
		if( !Connection )
		{
			return {};
		}
		AKRBuildableRailroadTrack* const Track = Connection->GetTrack();
		if( !Track || Track->GetSignalBlock().Pin().Get() != this )
		{
			// The search may start at the track in front of the entry signal, which belongs to
			// another block, so foreign tracks are skipped instead of ending it.
			continue;
		}
		Tracks.Add( Track );
		if( AKRBuildableRailroadSignal* const Signal = Connection->GetFacingSignal() )
		{
			out_exitSignal = Signal;
			out_exitSegment = Segment;
			return Tracks;
		}
	}
	return {};
}

FKRRailroadSignalBlock::FReservationPtr FKRRailroadSignalBlock::QueueReservation( FReservationPtr reservation )
{
	// The queue and the caller share the reservation from now on.
	return mQueuedReservations.Add_GetRef( MoveTemp( reservation ) );
}

FKRRailroadSignalBlock::FReservationPtr FKRRailroadSignalBlock::CreatePathReservation(
	AKRTrain* train, AKRBuildableRailroadSignal* entrySignal, int32 entryPathSegment, const TSharedPtr<FRailroadPath>& trainPath )
{
	check( mIsPathBlock && train && entrySignal );
	checkf( entryPathSegment >= 0, TEXT( "%i is not a valid path segment." ), entryPathSegment );
	checkf( trainPath, TEXT( "Cannot make a path reservation without a valid path." ) );

	const FReservationPtr Reservation = MakeShared<FKRRailroadBlockReservation>();
	Reservation->Block = AsShared();
	Reservation->Train = train;
	Reservation->IsPathReservation = true;
	Reservation->EntrySignal = entrySignal;
	Reservation->EntrySegment = entryPathSegment;
	// Sets the exit signal and exit segment too, but only if the path leads all the way through.
	Reservation->TrackList = GetTracksThroughBlock( entryPathSegment, *trainPath, Reservation->ExitSignal, Reservation->ExitSegment );

	// A path that leaves by the signal through which it came in would make the train reserve the
	// same block again and again. If no way through was found, the exit signal is still null, so
	// that case passes here and is caught by the empty list below.
	if( !ensureMsgf(
			Reservation->ExitSignal != entrySignal, TEXT( "Train '%s' tried to reserve a signal that loops into itself." ), *GetTrainLogName( train ) ) )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "CreatePathReservation, Train '%s' failed to make a reservation, signal that looped into itself was found." ),
			*GetTrainLogName( train ) );
		return nullptr;
	}
	if( Reservation->TrackList.IsEmpty() )
	{
		UE_LOG( LogRailroad, Verbose, TEXT( "CreatePathReservation, Train '%s' failed to make a reservation, path does not go through this block." ),
			*GetTrainLogName( train ) );
		return nullptr;
	}
	UE_LOG( LogRailroad, Verbose, TEXT( "CreatePathReservation, Train '%s' successfully created a new path reservation." ), *GetTrainLogName( train ) );
	// Queued only now, so a reservation that failed the tests above never shows up in the lists.
	return QueueReservation( Reservation );
}

FKRRailroadSignalBlock::FReservationPtr FKRRailroadSignalBlock::CreatePathReservationFromInside(
	AKRTrain* train, int32 currentPathSegment, const TSharedPtr<FRailroadPath>& trainPath )
{
	check( mIsPathBlock && train );
	checkf( currentPathSegment >= 0, TEXT( "%i is not a valid path segment." ), currentPathSegment );
	checkf( trainPath, TEXT( "Cannot make a path reservation without a valid path." ) );

	const FReservationPtr Reservation = MakeShared<FKRRailroadBlockReservation>();
	Reservation->Block = AsShared();
	Reservation->Train = train;
	Reservation->IsPathReservation = true;
	// The train is inside already and passes no entry signal. Entry signal and segment keep their
	// defaults, so the approval of this reservation clears no signal in GetAspectFor.
	Reservation->TrackList = GetTracksThroughBlock( currentPathSegment, *trainPath, Reservation->ExitSignal, Reservation->ExitSegment );
	if( Reservation->TrackList.IsEmpty() )
	{
		UE_LOG( LogRailroad, Verbose, TEXT( "CreatePathReservationFromInside, Train '%s' failed to make a reservation, path does not go through this block." ),
			*GetTrainLogName( train ) );
		return nullptr;
	}
	// The train stands on the first track already. If that was the only one, the reservation conflicts with exclusive ones alone.
	Reservation->TrackList.RemoveAt( 0 );
	UE_LOG(
		LogRailroad, Verbose, TEXT( "CreatePathReservationFromInside, Train '%s' successfully created a new path reservation." ), *GetTrainLogName( train ) );
	return QueueReservation( Reservation );
}

FKRRailroadSignalBlock::FReservationPtr FKRRailroadSignalBlock::CreateExclusiveReservation(
	AKRTrain* train, AKRBuildableRailroadSignal* entrySignal, int32 entryPathSegment )
{
	check( train );
	checkf( entrySignal, TEXT( "A block cannot be reserved without a signal." ) );
	checkf( entryPathSegment >= 0, TEXT( "%i is not a valid path segment." ), entryPathSegment );
	UE_LOG( LogRailroad, Verbose, TEXT( "CreateExclusiveReservation, Train '%s' is making a block reservation from entry '%s'." ), *GetTrainLogName( train ),
		*entrySignal->GetName() );

	// Neither marked as a path reservation nor given tracks, so it conflicts with every other
	// reservation and with any vehicle in the block. It can be made in both kinds of block.
	const FReservationPtr Reservation = MakeShared<FKRRailroadBlockReservation>();
	Reservation->Block = AsShared();
	Reservation->Train = train;
	Reservation->EntrySignal = entrySignal;
	Reservation->EntrySegment = entryPathSegment;
	return QueueReservation( Reservation );
}

void FKRRailroadSignalBlock::ApproveReservation( FKRRailroadBlockReservation& reservation )
{
	CheckIsOwn( reservation );
	checkf( reservation.Status == ERailroadBlockReservationStatus::RBRS_Pending, TEXT( "Only pending reservation can be approved, status is %i." ),
		int32( reservation.Status ) );
	UE_LOG( LogRailroad, Verbose, TEXT( "ApproveReservation, Reservation approved for train '%s'." ), *GetTrainLogName( reservation.Train.Get() ) );

	const TSharedRef<FKRRailroadBlockReservation> Reservation = reservation.AsShared();
	// A pending reservation has to be in the queue. If it is not, status and lists have come
	// apart.
	check( mQueuedReservations.Contains( Reservation ) );
	mApprovedReservations.Add( Reservation );
	mQueuedReservations.Remove( Reservation );
	// Has to be set before the broadcast, because listeners may read the status as well as the
	// lists.
	reservation.Status = ERailroadBlockReservationStatus::RBRS_Approved;
	OnReservationsUpdated();
}

void FKRRailroadSignalBlock::RevokeApproval( FKRRailroadBlockReservation& reservation )
{
	CheckIsOwn( reservation );
	UE_LOG( LogRailroad, Verbose, TEXT( "RevokeApproval, Reservation is pending again for train '%s'." ), *GetTrainLogName( reservation.Train.Get() ) );

	const TSharedRef<FKRRailroadBlockReservation> Reservation = reservation.AsShared();
	check( mApprovedReservations.Contains( Reservation ) );
	// Goes to the end of the queue. In a block without paths, the next approved reservation moves
	// up to first place and decides which signal can clear.
	mQueuedReservations.Add( Reservation );
	mApprovedReservations.Remove( Reservation );
	reservation.Status = ERailroadBlockReservationStatus::RBRS_Pending;
	OnReservationsUpdated();
}

void FKRRailroadSignalBlock::CancelReservation( FKRRailroadBlockReservation& reservation )
{
	CheckIsOwn( reservation );
	const TSharedRef<FKRRailroadBlockReservation> Reservation = reservation.AsShared(); // The lists may hold the last references.
	// It can be in either list, so both are searched. Cancelling a second time removes nothing but
	// still broadcasts.
	const int32 NumQueued = mQueuedReservations.Remove( Reservation );
	const int32 NumApproved = mApprovedReservations.Remove( Reservation );
	UE_LOG( LogRailroad, Verbose, TEXT( "CancelReservation, cancelled %i queued and %i approved reservation(s) for train '%s'." ), NumQueued, NumApproved,
		*GetTrainLogName( reservation.Train.Get() ) );
	reservation.Status = ERailroadBlockReservationStatus::RBRS_Cancelled;
	OnReservationsUpdated();
}

void FKRRailroadSignalBlock::TakeOverReservation( const FReservationPtr& reservation )
{
	// From here on CheckIsOwn accepts the reservation in this block and refuses it in the former
	// one, whose lists are not touched here.
	reservation->Block = AsShared();
	reservation->UpdateRemainingTracks(); // Other tracks may cross them now.
	// The status is kept, so an approved train does not lose its permission with the change of
	// block.
	const bool IsApproved = reservation->Status == ERailroadBlockReservationStatus::RBRS_Approved;
	( IsApproved ? mApprovedReservations : mQueuedReservations ).Add( reservation );
	OnReservationsUpdated();
}

void FKRRailroadSignalBlock::OnReservationsUpdated()
{
	UE_LOG( LogRailroad, Verbose, TEXT( "OnReservationsUpdated, Queued: %i, Approved: %i." ), mQueuedReservations.Num(), mApprovedReservations.Num() );
	// Fires whether or not something has changed, which lets UpdateSignalAspects use it as a plain
	// refresh.
	mOnBlockChangedDelegate.Broadcast();
}

void FKRRailroadSignalBlock::CheckIsOwn( const FKRRailroadBlockReservation& reservation ) const
{
	// A reservation whose block is gone fails here as well, because its pointer then yields null.
	checkf( reservation.Block.Pin().Get() == this, TEXT( "Given reservation is not from this block." ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Conflicts

bool FKRRailroadSignalBlock::AreReservationsOverlapping( const FKRRailroadBlockReservation& first, const FKRRailroadBlockReservation& second )
{
	// An exclusive reservation needs the whole block, so it conflicts with any other.
	if( !first.IsPathReservation || !second.IsPathReservation )
	{
		return true;
	}
	// Only the tracks of the first are widened by those that cross them. If the first holds A, and
	// A crosses X, a second one with X conflicts. A second one without tracks conflicts with no
	// path reservation.
	return second.TrackList.ContainsByPredicate( [ &first ]( const TWeakObjectPtr<AKRBuildableRailroadTrack>& track )
		{ return first.OverlappingTracks().Contains( track ) || first.Tracks().Contains( track ); } );
}

void FKRRailroadSignalBlock::FindOverlappingTrains( const FKRRailroadBlockReservation& reservation, FTrainSet& out_trains ) const
{
	CheckIsOwn( reservation );
	if( mOccupyingVehicles.IsEmpty() )
	{
		return;
	}
	// Every train in the block counts. The train of the reservation itself is not left out here or
	// below, so the caller has to allow for it.
	if( !reservation.IsPathReservation )
	{
		for( const TWeakObjectPtr<AKRRailroadVehicle>& Vehicle : mOccupyingVehicles )
		{
			AddTrainOf( Vehicle.Get(), out_trains );
		}
		return;
	}
	// Looks at the vehicles on the reserved tracks and on those crossing them, so a train
	// elsewhere in the block is no obstacle.
	for( const auto* const Tracks : { &reservation.Tracks(), &reservation.OverlappingTracks() } )
	{
		for( const TWeakObjectPtr<AKRBuildableRailroadTrack>& Track : *Tracks )
		{
			if( Track.IsValid() )
			{
				for( const AKRRailroadVehicle* const Vehicle : Track->GetVehicles() )
				{
					AddTrainOf( Vehicle, out_trains );
				}
			}
		}
	}
}

bool FKRRailroadSignalBlock::HasOverlappingTrains( const FKRRailroadBlockReservation& reservation ) const
{
	CheckIsOwn( reservation );
	if( mOccupyingVehicles.IsEmpty() )
	{
		return false;
	}
	// Stops at the first hit and does not ask for a train. A vehicle without one counts here,
	// though FindOverlappingTrains would return nothing for it.
	if( !reservation.IsPathReservation )
	{
		return true;
	}
	for( const auto* const Tracks : { &reservation.Tracks(), &reservation.OverlappingTracks() } )
	{
		for( const TWeakObjectPtr<AKRBuildableRailroadTrack>& Track : *Tracks )
		{
			if( Track.IsValid() && !Track->GetVehicles().IsEmpty() )
			{
				return true;
			}
		}
	}
	return false;
}

void FKRRailroadSignalBlock::FindOverlappingApprovedReservations( const FKRRailroadBlockReservation& reservation, FTrainSet& out_trains ) const
{
	CheckIsOwn( reservation );
	// Meant for a reservation that is still pending. Once approved, it is in this list itself and
	// is found to overlap with its own tracks.
	for( const FReservationPtr& Approved : mApprovedReservations )
	{
		if( AreReservationsOverlapping( *Approved, reservation ) && Approved->Train.IsValid() )
		{
			out_trains.Add( Approved->Train );
		}
	}
}

bool FKRRailroadSignalBlock::HasOverlappingApprovedReservations( const FKRRailroadBlockReservation& reservation ) const
{
	CheckIsOwn( reservation );
	// Unlike the search for trains above, this counts an approved reservation even if its train no
	// longer exists.
	return mApprovedReservations.ContainsByPredicate(
		[ &reservation ]( const FReservationPtr& approved ) { return AreReservationsOverlapping( *approved, reservation ); } );
}

bool FKRRailroadSignalBlock::HasOverlappingPendingReservationsForDependencies(
	const FKRRailroadBlockReservation& reservation, const FTrainSet& dependencies ) const
{
	CheckIsOwn( reservation );
	// Only the queued reservations of the given trains are compared. If the set contains the train
	// of the reservation itself, its own entry counts too.
	return mQueuedReservations.ContainsByPredicate( [ &reservation, &dependencies ]( const FReservationPtr& queued )
		{ return dependencies.Contains( queued->Train ) && AreReservationsOverlapping( *queued, reservation ); } );
}

// ---------------------------------------------------------------------------------------------------------------------
// The reservation

void FKRRailroadBlockReservation::Approve()
{
	// The block is held weakly. Pinning keeps it alive during the call, and without a block
	// nothing happens and the status stays as it is.
	if( const TSharedPtr<FKRRailroadSignalBlock> Pinned = Block.Pin() )
	{
		Pinned->ApproveReservation( *this );
	}
}

void FKRRailroadBlockReservation::Cancel()
{
	if( const TSharedPtr<FKRRailroadSignalBlock> Pinned = Block.Pin() )
	{
		Pinned->CancelReservation( *this );
	}
}

void FKRRailroadBlockReservation::UpdateSignalAspects()
{
	if( const TSharedPtr<FKRRailroadSignalBlock> Pinned = Block.Pin() )
	{
		// Changes no reservation and only makes the listeners look at the block again.
		Pinned->OnReservationsUpdated();
	}
}

const TSet<TWeakObjectPtr<AKRBuildableRailroadTrack>>& FKRRailroadBlockReservation::Tracks() const
{
	// The cache is filled at the first query after an invalidation. The returned set is the cache
	// itself, so its contents change with the next invalidation.
	FillTrackCache();
	return TrackCache;
}

const TSet<TWeakObjectPtr<AKRBuildableRailroadTrack>>& FKRRailroadBlockReservation::OverlappingTracks() const
{
	FillTrackCache();
	return OverlappingTrackCache;
}

void FKRRailroadBlockReservation::InvalidateTrackCache()
{
	// Has to follow each change of the track list after a query, or the conflict tests go on with
	// the old tracks.
	IsTrackCacheDirty = true;
	TrackCache.Reset();
	OverlappingTrackCache.Reset();
}

void FKRRailroadBlockReservation::FillTrackCache() const
{
	if( !IsTrackCacheDirty )
	{
		return;
	}
	IsTrackCacheDirty = false;
	TrackCache.Reset();
	OverlappingTrackCache.Reset();
	// With A and B in the list, and A crossing B and C, the tracks are A and B and the overlapping
	// ones B and C. A track can thus be in both sets.
	for( const TWeakObjectPtr<AKRBuildableRailroadTrack>& Track : TrackList )
	{
		TrackCache.Add( Track );
		if( Track.IsValid() )
		{
			for( AKRBuildableRailroadTrack* const Overlapping : Track->GetOverlappingTracks() )
			{
				OverlappingTrackCache.Add( Overlapping );
			}
		}
	}
}
