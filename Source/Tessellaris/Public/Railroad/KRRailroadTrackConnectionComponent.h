#pragma once

#include "Buildables/KRConnectionComponent.h"
#include "Railroad/KRRailroadTrackPosition.h"
#include "KRRailroadTrackConnectionComponent.generated.h"

class AKRBuildableRailroadSignal;
class AKRBuildableRailroadStation;
class AKRBuildableRailroadSwitchControl;
struct FKRRailroadSignalBlock;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnConnectionSwitched, int32, newPosition, int32, numPositions );

/**
 * One of the two ends of a railroad track, which faces out of the track.
 *
 * Ends that meet are joined by listing each other. An end with several joined ends is a facing switch: its switch position selects the one that a train
 * enters next. The joined ends lie in order from the leftmost branch to the rightmost. The server joins ends and sets switches, and both replicate.
 */
UCLASS()
class TESSELLARIS_API UKRRailroadTrackConnectionComponent : public UKRConnectionComponent
{
	GENERATED_BODY()

public:
	UKRRailroadTrackConnectionComponent();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void OnComponentDestroyed( bool isDestroyingHierarchy ) override;
	/** Repairs the list of joined ends: drops what did not load, and joins the other side where only one side lists the joint. */
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	// --- Joints ---

	/** Joins both ends, or logs why it cannot. The order of three or more ends at a joint is updated on the next tick. */
	UFUNCTION( BlueprintCallable, Category = "Railroad" )
	void AddConnection( UKRRailroadTrackConnectionComponent* toComponent );
	/** Separates both ends. */
	UFUNCTION( BlueprintCallable, Category = "Railroad" )
	void RemoveConnection( UKRRailroadTrackConnectionComponent* toComponent );

	/** Returns the joined end at an index, or null if there is none. */
	UFUNCTION( BlueprintPure, Category = "Railroad" )
	UKRRailroadTrackConnectionComponent* GetConnection( int32 position ) const;
	/** Returns the joined end that a train enters when it leaves the track here, or null. */
	UFUNCTION( BlueprintPure, Category = "Railroad" )
	UKRRailroadTrackConnectionComponent* GetConnectionAtSwitchPosition() const { return GetConnection( mSwitchPosition ); }

	/** Returns all joined ends in switch order. On a client, an end that has not been received yet is null. */
	UFUNCTION( BlueprintPure, Category = "Railroad" )
	TArray<UKRRailroadTrackConnectionComponent*> GetConnections() const { return mConnectedComponents; }
	int32 GetNumConnections() const { return mConnectedComponents.Num(); }

	UFUNCTION( BlueprintPure, Category = "Railroad" )
	bool IsConnected() const { return !mConnectedComponents.IsEmpty(); }

	/** Orders the joined ends from left to right, by where each branch lies 2,000 units further on. The switch position keeps its index. */
	void SortConnections();

	// --- The track ---

	/** Returns the track to which this end belongs. It is null until the track has set its position. */
	UFUNCTION( BlueprintPure, Category = "Railroad" )
	AKRBuildableRailroadTrack* GetTrack() const { return mTrackPosition.GetTrack(); }
	/** Returns where this end lies on its own track, facing into the track. */
	UFUNCTION( BlueprintPure, Category = "Railroad" )
	FRailroadTrackPosition GetTrackPosition() const { return mTrackPosition; }
	/** Must be called before the component is registered. */
	void SetTrackPosition( const FRailroadTrackPosition& position );

	/** Returns the other end of this end's own track, which must exist. */
	UKRRailroadTrackConnectionComponent* GetOpposite() const;
	/** Returns the end that a train reaches after it has crossed this joint and the whole next track, or null. */
	UKRRailroadTrackConnectionComponent* GetNext() const;

	// --- The switch ---

	/** Returns the index of the selected joined end; -1 without joined ends. */
	int32 GetSwitchPosition() const { return mSwitchPosition; }
	/** Selects a joined end. The position is brought into the valid range. */
	void SetSwitchPosition( int32 position );
	/** Brings the switch position into the valid range without telling anybody. */
	void ClampSwitchPosition();
	/** Returns the index of the first joined end that belongs to a track, or -1. */
	int32 GetSwitchPositionForTrack( const AKRBuildableRailroadTrack* track ) const;

	/** Returns whether a train that leaves the track here has a choice of tracks. */
	bool IsFacingSwitch() const { return mConnectedComponents.Num() >= 2; }
	/** Returns whether a train that leaves the track here enters a switch from one of its branches. */
	bool IsTrailingSwitch() const;
	/** Returns whether no vehicle stands so near to the facing switch that it must not be thrown. An end without a choice is always clear. */
	bool IsSwitchClear() const;

	/** Broadcasts the switch position and the number of joined ends, and replicates the owner. */
	void OnConnectionsChangedInternal();

	/** Broadcast whenever the switch position or the list of joined ends changes. */
	UPROPERTY( BlueprintAssignable, Category = "Railroad" )
	FOnConnectionSwitched mOnConnectionSwitchedDelegate;

	// --- What stands at this end, or null. The buildings set and clear these. ---

	/** Returns the lever that throws the switch. */
	AKRBuildableRailroadSwitchControl* GetSwitchControl() const { return mSwitchControl.Get(); }
	void SetSwitchControl( AKRBuildableRailroadSwitchControl* control ) { mSwitchControl = control; }

	/** Returns the station whose stopping point is this end. */
	AKRBuildableRailroadStation* GetStation() const { return mStation.Get(); }
	void SetStation( AKRBuildableRailroadStation* station ) { mStation = station; }

	/** Returns the signal that a train meets when it leaves the track here. */
	AKRBuildableRailroadSignal* GetFacingSignal() const { return mFacingSignal.Get(); }
	void SetFacingSignal( AKRBuildableRailroadSignal* signal ) { mFacingSignal = signal; }

	/** Returns the signal that observes this end: it guards the end on the other side of the joint. */
	AKRBuildableRailroadSignal* GetTrailingSignal() const { return mTrailingSignal.Get(); }
	void SetTrailingSignal( AKRBuildableRailroadSignal* signal ) { mTrailingSignal = signal; }

	/** Returns the signal block of this end's track; empty if there is none. */
	TWeakPtr<FKRRailroadSignalBlock> GetSignalBlock() const;

	// --- Searches ---

	/**
	 * Returns the nearest end of another building that lies within one unit of the connection, or null.
	 * Clients use it while the joints of a track have not been received yet.
	 */
	static UKRRailroadTrackConnectionComponent* FindProbableClientConnection( const UKRRailroadTrackConnectionComponent* connection );

	/**
	 * Returns the end that is nearest to a location within the radius, or null. out_connections, which may be null, receives the other ends that lie as near.
	 * Without includePlatformConnections, joined ends of platforms, and ends that are joined to a platform, do not count.
	 */
	static UKRRailroadTrackConnectionComponent* FindOverlappingConnections( const UKRRailroadTrackConnectionComponent* contextConnection,
		const FVector& location, float radius, bool includePlatformConnections, TArray<UKRRailroadTrackConnectionComponent*>* out_connections = nullptr );

private:
	/** Change this side of a joint only. */
	void AddConnectionInternal( UKRRailroadTrackConnectionComponent* toComponent );
	void RemoveConnectionInternal( UKRRailroadTrackConnectionComponent* toComponent );

	UPROPERTY( Replicated )
	FRailroadTrackPosition mTrackPosition;

	UPROPERTY( SaveGame, Replicated )
	TArray<TObjectPtr<UKRRailroadTrackConnectionComponent>> mConnectedComponents;

	UPROPERTY( SaveGame, Replicated )
	int32 mSwitchPosition = INDEX_NONE;

	TWeakObjectPtr<AKRBuildableRailroadSwitchControl> mSwitchControl;
	TWeakObjectPtr<AKRBuildableRailroadStation> mStation;
	TWeakObjectPtr<AKRBuildableRailroadSignal> mFacingSignal;
	TWeakObjectPtr<AKRBuildableRailroadSignal> mTrailingSignal;
};
