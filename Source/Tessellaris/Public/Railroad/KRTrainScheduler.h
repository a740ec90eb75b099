#pragma once

#include "Debug/BlackBoxRecorder.h"
#include "GameFramework/Info.h"
#include "Templates/SharedPointer.h"
#include "Templates/UniquePtr.h"
#include "UObject/WeakObjectPtrTemplates.h"
#include "KRTrainScheduler.generated.h"

class AKRTrain;
class FDebugDisplayInfo;
class UCanvas;
struct FKRRailroadBlockReservation;
struct FKRRailroadSignalBlock;
struct FRailroadPath;

/** What the scheduler knows of one train. Its end cancels the train's reservations. */
struct FTrainSchedulerInfo
{
	explicit FTrainSchedulerInfo( AKRTrain& train )
		: Train( &train )
	{}
	~FTrainSchedulerInfo() { CancelReservations(); }
	UE_NONCOPYABLE( FTrainSchedulerInfo )

	void CancelReservations();
	void AddReservation( const TWeakPtr<FKRRailroadBlockReservation>& reservation );
	bool HaveReservation( const FKRRailroadSignalBlock& block ) const { return FindReservation( block ).IsValid(); }
	TSharedPtr<FKRRailroadBlockReservation> FindReservation( const FKRRailroadSignalBlock& block ) const;
	/** Removes the reservation of the block that the train enters at the end of a segment, without cancelling it. Returns null if there is none. */
	TSharedPtr<FKRRailroadBlockReservation> TakeReservation( int32 entrySegment );

	/** The train removes itself from the scheduler when it ends play, so it is always there. */
	AKRTrain* Train;

	/** The path for which the reservations were made. */
	TSharedPtr<FRailroadPath> Path;

	/** In the order in which they were made. The blocks own them, and a rebuild of the blocks may drop them. */
	TArray<TWeakPtr<FKRRailroadBlockReservation>> Reservations;
	bool NeedsApproval = false;

	/** The length of the longest chain of trains that wait for each other in front of this one. INDEX_NONE while it is being worked out. */
	int32 DependencyLevel = INDEX_NONE;
	/** Drawn whenever the train makes new reservations, so a lower number has waited longer. */
	int32 ReservationNumber = 0;
	/** The train with the lowest value is served first. */
	int32 Priority = 0;
	/** The trains that stand on what the pending reservations need, or have reserved it. The train itself can be among them, but does not wait for itself. */
	TSet<TWeakObjectPtr<AKRTrain>> Dependencies;
};

/**
 * Decides which train may enter which signal block. It reserves the blocks ahead of each train that follows a path, and approves the reservations one
 * train after the other, those first that wait for nobody. The reservations let the signals show clear. The railroad subsystem of the server ticks it.
 */
UCLASS()
class TESSELLARIS_API AKRTrainScheduler : public AInfo
{
	GENERATED_BODY()

public:
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	/** Called by each train when it begins play and when it ends play. */
	void AddTrain( AKRTrain* train );
	void RemoveTrain( AKRTrain* train );

	void TickScheduler();

	/** Returns the last number that was drawn. */
	int32 GetReservationNumber() const { return mReservationNumber; }

	// --- Diagnostics, in KRTrainScheduler_Diagnostics.cpp ---

	/**
	 * Returns two trains of which each is in the other's way, or two nulls if there are none. It can be the same train twice, if its wagons stand where its engine
	 * is heading. Slow.
	 */
	TPair<AKRTrain*, AKRTrain*> Debug_CheckForDeadlock() const;
	TArray<AKRTrain*> Debug_CheckForDerailments() const;

	/**
	 * Starts or stops recording what the scheduler sees in each tick. With 0 records to keep, each change is logged at once.
	 * The first deadlock and the first derailment log all records and stop the recording.
	 */
	void Debug_EnableBlackBox( bool enable, int32 numRecordsToKeep );
	void Debug_DumpBlackBox() const { mBlackBox.Dump(); }

	/** Lists the self-driving trains with their reservations if the category "TrainScheduler" is switched on. */
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) override;

private:
	using FReservationPtr = TSharedPtr<FKRRailroadBlockReservation>;
	using FTrainSet = TSet<TWeakObjectPtr<AKRTrain>>;

	// The steps of a tick.
	void UpdateReservations();
	void MakeNewReservations();
	void UpdateDependencies();
	void UpdatePrioritiesAndSort();
	void Debug_UpdateBlackBox();
	void ApproveReservations();

	/** Gives back what the train has left behind. A reservation that is still pending ends in the same way, or the train would go on waiting for it. */
	static void UpdateApprovedReservation( FKRRailroadBlockReservation& reservation );

	void ReserveCurrentBlock( FTrainSchedulerInfo& info );
	void ReserveNextBlock( FTrainSchedulerInfo& info );
	/** Adds a new reservation, and reserves the blocks behind it up to the first one that is not a path block. */
	void AddReservationChain( FTrainSchedulerInfo& info, FReservationPtr reservation );
	static FReservationPtr MakeFollowUpReservation( const FKRRailroadBlockReservation& reservation, FTrainSchedulerInfo& info );

	/** Returns the other trains that a train waits for, directly or through others. */
	FTrainSet FindAllDependencies( const FTrainSchedulerInfo& info ) const;
	void UpdateDependencyLevels();

	/** Approves a reservation unless something is in its way: a train, an approved reservation, or one that a train in dependencies waits for. */
	static void ApproveReservation( FKRRailroadBlockReservation& reservation, const FTrainSet& dependencies = {} );
	/** Approves the reservations of a train, the last one first, unless it could meet another train on its way. Returns whether any was approved. */
	static bool ApproveReservationsOf( const FTrainSchedulerInfo& info, const FTrainSet& dependencies );
	/**
	 * Lets a train that waits inside a path block go on to the signal at the end of it, if there is neither a switch nor a crossing on the way: it is in the
	 * way of the same trains there as here. Returns whether the reservation was approved.
	 */
	static bool ApproveWayToNextSignal( const FTrainSchedulerInfo& info );
	/**
	 * Revokes approvals of a train that waits for a block: those of the blocks behind it, if a train in dependencies needs them too. That one could otherwise
	 * never make room. A train that moves keeps its approvals, because it may be too fast to stop in front of these blocks.
	 */
	static void GiveWay( const FTrainSchedulerInfo& info, const FTrainSet& dependencies );

	int32 GetNextReservationNumber();

	/** Appends the trains that keep the pending reservations of a train from being approved. */
	static void FindBlockers( const FTrainSchedulerInfo& info, FTrainSet& out_trains );
	/** Appends a line for the train and one for each reservation, unless the train is not driving by itself. */
	static void DescribeTrain(
		const FTrainSchedulerInfo& info, const TPair<AKRTrain*, AKRTrain*>& deadlock, const TCHAR* overlapLabel, TArray<FString>& out_lines );

	/** Sorted by priority in each tick. */
	TMap<AKRTrain*, TUniquePtr<FTrainSchedulerInfo>> mTrains;

	/** Used only while the dependency levels are worked out; a member, so that the memory is kept. */
	TArray<FTrainSchedulerInfo*> mUnresolvedTrains;

	int32 mReservationNumber = 0;
	int32 mMaxReservationNumber = 100000;

	bool mIsBlackBoxEnabled = false;
	FBlackBoxRecorder mBlackBox;
};
