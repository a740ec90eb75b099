#pragma once

#include "CoreMinimal.h"
#include "Railroad/KRRailroadSignalAspect.h"
#include "Templates/SharedPointer.h"
#include "UObject/ObjectMacros.h"
#include "UObject/WeakObjectPtrTemplates.h"
#include "KRRailroadSignalBlock.generated.h"

class AKRBuildableRailroadSignal;
class AKRBuildableRailroadTrack;
class AKRRailroadVehicle;
class AKRTrain;
struct FKRRailroadSignalBlock;
struct FRailroadPath;

/** What is wrong with a signal block. */
UENUM( BlueprintType )
enum class ERailroadBlockValidation : uint8
{
	/** There is no block. */
	RBV_Unvalidated,
	RBV_Valid,
	RBV_NoExitSignals,
	/** The block reaches itself through one of its own signals. */
	RBV_ContainsLoop,
	/** Path signals and block signals lead into the block. */
	RBV_ContainsMixedEntrySignals,
	/** A path block contains a station. */
	RBV_ContainsStation,
};

UENUM()
enum class ERailroadBlockReservationStatus : uint8
{
	RBRS_Pending,
	RBRS_Approved,
	RBRS_Cancelled,
};

/**
 * The claim of one train on one block: on the whole of it (an exclusive reservation), or on the tracks that the train's path crosses (a path reservation).
 * The block owns its reservations. A rebuild of the blocks hands them over to the new ones, unless the way of the train has changed. Segments are indices
 * into the points of the train's path.
 */
struct TESSELLARIS_API FKRRailroadBlockReservation : public TSharedFromThis<FKRRailroadBlockReservation>
{
	/** Ask the block to approve, to cancel or to show the changed reservation. They do nothing if the block is gone. */
	void Approve();
	void Cancel();
	void UpdateSignalAspects();

	/** Call this after each change of TrackList. */
	void UpdateRemainingTracks() { InvalidateTrackCache(); }

	/** Returns the tracks of TrackList as a set. */
	const TSet<TWeakObjectPtr<AKRBuildableRailroadTrack>>& Tracks() const;
	/** Returns every track that crosses one of TrackList without being joined to it. */
	const TSet<TWeakObjectPtr<AKRBuildableRailroadTrack>>& OverlappingTracks() const;

	TWeakPtr<FKRRailroadSignalBlock> Block;
	TWeakObjectPtr<AKRTrain> Train;
	bool IsPathReservation = false;
	ERailroadBlockReservationStatus Status = ERailroadBlockReservationStatus::RBRS_Pending;

	/** The signal through which the train will enter. Empty once the train has passed it, and for a train that was inside from the start. */
	TWeakObjectPtr<AKRBuildableRailroadSignal> EntrySignal;
	/** The signal at which the path leaves the block. Only path reservations have it. */
	TWeakObjectPtr<AKRBuildableRailroadSignal> ExitSignal;

	/** The segment of each signal; INDEX_NONE while that signal is empty. */
	int32 EntrySegment = INDEX_NONE;
	int32 ExitSegment = INDEX_NONE;
	/** The segment of the train when the scheduler last removed the tracks behind it from TrackList. */
	int32 LastUpdatedSegment = INDEX_NONE;

	/** The tracks of the block that the train has yet to enter, in the order of its path. Empty for an exclusive reservation. */
	TArray<TWeakObjectPtr<AKRBuildableRailroadTrack>> TrackList;

private:
	void InvalidateTrackCache();
	void FillTrackCache() const;

	mutable bool IsTrackCacheDirty = true;
	mutable TSet<TWeakObjectPtr<AKRBuildableRailroadTrack>> TrackCache;
	mutable TSet<TWeakObjectPtr<AKRBuildableRailroadTrack>> OverlappingTrackCache;
};

/**
 * A stretch of the track network between signals. It knows the vehicles inside and the trains that have reserved it, and derives from them what its
 * entry signals show. It exists on the server only, from one rebuild of its track graph to the next; all others hold weak pointers to it.
 *
 * A plain block lets one train in at a time. A path block, which path signals lead into, lets in every train whose tracks nobody else needs.
 */
struct TESSELLARIS_API FKRRailroadSignalBlock : public TSharedFromThis<FKRRailroadSignalBlock>
{
	using FReservationPtr = TSharedPtr<FKRRailroadBlockReservation>;
	using FTrainSet = TSet<TWeakObjectPtr<AKRTrain>>;

	// Occupancy

	/** Called for each track of the block that a vehicle enters or leaves. A vehicle that moves between two of them is inside twice for a moment. */
	void BlockEntered( AKRRailroadVehicle* vehicle );
	void BlockExited( AKRRailroadVehicle* vehicle );

	bool IsOccupied() const { return mIsOccupied; }
	bool IsOccupiedBy( const AKRTrain* train ) const;

	/** Returns whether a train is inside without an approved reservation. If it went on, it could meet another train that has one. */
	bool MustWaitInside( const AKRTrain& train ) const;

	// Signals

	/** Returns what a signal that leads into the block shows, if the block is valid. */
	ERailroadSignalAspect GetAspectFor( const AKRBuildableRailroadSignal* signal ) const;

	/** Returns the first problem of the block, or that it is valid. */
	ERailroadBlockValidation GetBlockValidation() const;

	/** Makes the block a path block or a plain one, and drops all reservations. */
	void SetIsPathBlock( bool isPathBlock );
	bool IsPathBlock() const { return mIsPathBlock; }

	/** Returns the number of the block within its graph. It only chooses the colour in which the block is shown. */
	int32 GetBlockID() const { return mBlockID; }

	// Reservations

	/** Queues a reservation of the tracks between the entry signal and the signal at which the path leaves. Returns null if the path does not lead through. */
	FReservationPtr CreatePathReservation(
		AKRTrain* train, AKRBuildableRailroadSignal* entrySignal, int32 entryPathSegment, const TSharedPtr<FRailroadPath>& trainPath );

	/** Queues a reservation of the tracks between a train that is inside the block already and its exit. Returns null if the path does not leave the block. */
	FReservationPtr CreatePathReservationFromInside( AKRTrain* train, int32 currentPathSegment, const TSharedPtr<FRailroadPath>& trainPath );

	/** Queues a reservation of the whole block. Never returns null. */
	FReservationPtr CreateExclusiveReservation( AKRTrain* train, AKRBuildableRailroadSignal* entrySignal, int32 entryPathSegment );

	/** These expect a reservation of this block. Only a pending one can be approved, and only an approved one can become pending again. */
	void ApproveReservation( FKRRailroadBlockReservation& reservation );
	void RevokeApproval( FKRRailroadBlockReservation& reservation );
	void CancelReservation( FKRRailroadBlockReservation& reservation );

	/** Adds a reservation of the block whose place this one has taken. */
	void TakeOverReservation( const FReservationPtr& reservation );

	/** Lets the signals show the changed reservations. */
	void OnReservationsUpdated();

	// Conflicts. All of these expect a reservation of this block.

	/** Find the trains that stand on what the reservation needs. They include the reservation's own train. */
	void FindOverlappingTrains( const FKRRailroadBlockReservation& reservation, FTrainSet& out_trains ) const;
	bool HasOverlappingTrains( const FKRRailroadBlockReservation& reservation ) const;

	/** Find the trains that hold approved reservations of what the reservation needs. */
	void FindOverlappingApprovedReservations( const FKRRailroadBlockReservation& reservation, FTrainSet& out_trains ) const;
	bool HasOverlappingApprovedReservations( const FKRRailroadBlockReservation& reservation ) const;

	/** Returns whether one of the given trains waits for something that the reservation needs too. */
	bool HasOverlappingPendingReservationsForDependencies( const FKRRailroadBlockReservation& reservation, const FTrainSet& dependencies ) const;

	/** Returns whether second needs a track that first holds, or one that crosses it. An exclusive reservation overlaps every other. Not symmetric. */
	static bool AreReservationsOverlapping( const FKRRailroadBlockReservation& first, const FKRRailroadBlockReservation& second );

	/** Broadcast when the occupancy or the reservations have changed, and when the block is complete. */
	FSimpleMulticastDelegate mOnBlockChangedDelegate;

private:
	friend class AKRRailroadSubsystem;

	void UpdateOccupancy();

	FReservationPtr QueueReservation( FReservationPtr reservation );
	void CheckIsOwn( const FKRRailroadBlockReservation& reservation ) const;

	/** Follows the path from startSegment to the first signal at which it leaves the block. Without such a signal, the result is empty. */
	TArray<TWeakObjectPtr<AKRBuildableRailroadTrack>> GetTracksThroughBlock(
		int32 startSegment, const FRailroadPath& path, TWeakObjectPtr<AKRBuildableRailroadSignal>& out_exitSignal, int32& out_exitSegment ) const;

	// What the railroad subsystem has found out while it built the block.
	bool mHasNoExitSignals = true;
	bool mContainsLoop = false;
	bool mContainsMixedEntrySignals = false;
	bool mContainsStation = false;
	int32 mBlockID = INDEX_NONE;

	/** Holds a vehicle once for every track of the block that it has entered and not left. */
	TArray<TWeakObjectPtr<AKRRailroadVehicle>> mOccupyingVehicles;
	bool mIsOccupied = false;
	bool mIsPathBlock = false;

	/** The pending reservations, in no particular order. */
	TArray<FReservationPtr> mQueuedReservations;
	/** The approved reservations, the first approved first. */
	TArray<FReservationPtr> mApprovedReservations;
};
