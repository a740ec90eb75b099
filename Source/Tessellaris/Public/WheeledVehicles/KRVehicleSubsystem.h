#pragma once

#include "KRSubsystem.h"
#include "Save/KRSaveInterface.h"
#include "Templates/SubclassOf.h"
#include "KRVehicleSubsystem.generated.h"

class AKRBuildableDockingStation;
class AKRDrivingTargetList;
class AKRSavedWheeledVehiclePath;
class AKRTargetPoint;
class AKRVehicle;
class AKRWheeledVehicle;
class AKRWheeledVehicleInfo;

/**
 * Knows all vehicles, truck stations and recorded paths of a world, and does what no vehicle can do alone.
 *
 * On the server, it makes the vehicles near a player drive under physics, and simulates the others. It finds out which stretches of all paths come too close
 * to each other for two vehicles, lets one vehicle through where several block each other, and brings back vehicles that have sunk into the ground.
 * Wheeled vehicles are represented by their infos.
 */
UCLASS()
class TESSELLARIS_API AKRVehicleSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	static AKRVehicleSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRVehicleSubsystem* Get( const UObject* worldContext );

	AKRVehicleSubsystem() { PrimaryActorTick.bCanEverTick = true; }

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Tick( float deltaTime ) override;
	bool ShouldSave_Implementation() const override { return true; }

	// --- Registration ---

	const TArray<TObjectPtr<AKRVehicle>>& GetVehicles() const { return mVehicles; }
	void AddVehicle( AKRVehicle* vehicle );
	void RemoveVehicle( AKRVehicle* vehicle ) { mVehicles.Remove( vehicle ); }

	/** These two do nothing on a client. Without its last vehicle, a path that is not saved is destroyed. */
	void AddWheeledVehicle( AKRWheeledVehicleInfo* info );
	void RemoveWheeledVehicle( AKRWheeledVehicleInfo* info );

	void AddDockingStation( AKRBuildableDockingStation* station );
	void RemoveDockingStation( AKRBuildableDockingStation* station );
	void AddTargetList( AKRDrivingTargetList* targetList );
	void RemoveTargetList( AKRDrivingTargetList* targetList );

	/** Makes the start-up after loading wait until the point has registered. */
	void AddLoadedTargetPoint( AKRTargetPoint* target );
	void AddTargetPoint( AKRTargetPoint* target );
	/** Vehicles that head for the point choose another one. With updateList, the point is also taken out of its list and destroyed. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Paths" )
	void RemoveTargetPoint( AKRTargetPoint* target, bool updateList );
	/** Appends the registered points whose location lies in a box, hidden ones included. The box is given by its centre, rotation and half size. */
	void FindTargetPointsInBox( const FTransform& center, const FVector& extent, TArray<AKRTargetPoint*>& out_targets ) const;

	// --- Paths, in KRVehicleSubsystem_Paths.cpp ---

	/** Returns whether the start-up after loading is done. Before it, all vehicles are simulated and stand still. */
	bool HasInitializedTargets() const { return mHasInitializedTargets; }
	/** Prepares a complete list for driving: its docking points, its path and the width of its vehicles. Call UpdateTargetPoints afterwards. */
	void UpdateTargetList( AKRDrivingTargetList* targetList );
	/** Finds for every point the points whose segments come too close to its own. Drops all claims, and lets the vehicles claim anew. */
	void UpdateTargetPoints();
	/** Restarts the simulated movement of all vehicles on a list that has changed. */
	void InvalidateTargetList( AKRDrivingTargetList* targetList );
	/** Returns the straight distance to the previous point, or 0 for a point without a list. */
	UFUNCTION( BlueprintPure, Category = "Paths" )
	float CalculateStraightDistanceFromPrevious( AKRTargetPoint* target ) const;

	// --- Saved paths, in KRVehicleSubsystem_SavedPaths.cpp ---

	/** Returns the saved paths, of which the one that was saved last is the first. On a client, an entry is null until it has arrived. */
	const TArray<TObjectPtr<AKRSavedWheeledVehiclePath>>& GetSavedPaths() const { return mSavedPaths; }
	/** Saves the path of a vehicle under a name. A path that is saved already is renamed. Server only. */
	void SaveWheeledVehiclePath( const FString& name, AKRWheeledVehicleInfo* info );
	/** Forgets a saved path. Its list lives on as long as a vehicle drives it. Server only. */
	void UnsaveWheeledVehiclePath( AKRSavedWheeledVehiclePath* savedPath );
	/**
	 * Appends the saved paths whose names contain all words of the filter, and describes them to the vehicle. A vehicle type leaves only the paths that were
	 * recorded with it.
	 */
	void FindSavedWheeledVehiclePaths( const FString& filter, TSubclassOf<AKRWheeledVehicle> vehicleType, const AKRWheeledVehicleInfo* info,
		TArray<AKRSavedWheeledVehiclePath*>& out_savedPaths ) const;
	/** Compares without regard to case. */
	UFUNCTION( BlueprintPure, Category = "Paths" )
	bool IsPathNameTaken( const FString& name ) const;
	/** Returns whether a vehicle uses the path, or with null whether any does. */
	bool IsWheeledVehiclePathInUse( const AKRDrivingTargetList* targetList, const AKRWheeledVehicleInfo* info ) const;
	int32 CalculateWheeledVehicleUserCount( const AKRDrivingTargetList* targetList ) const;
	/** Also brings the user count of the saved path up to date. */
	void CalculateWheeledVehiclePathStatus( const AKRDrivingTargetList* targetList, bool& out_isSaved, int32& out_numUsers ) const;
	void FindVehiclesUsingPath( const AKRDrivingTargetList* targetList, TArray<AKRWheeledVehicleInfo*>& out_infos ) const;

	// --- The simulation switch and the chosen vehicle, in KRVehicleSubsystem_Simulation.cpp ---

	/** Returns the squared distance from a vehicle to the nearest player who has a pawn. It is huge without one. */
	float FindClosestPlayerSq( const AKRVehicle* vehicle ) const;
	/** Returns the distance beyond which a vehicle is simulated. It is larger for a real vehicle, so that one at the border does not flip. */
	static float GetEffectiveSimulationDistance( const AKRVehicle* vehicle );
	/** Returns the one vehicle that may force its way out of a deadlock, or null. */
	AKRWheeledVehicleInfo* GetTheChosenWheeledVehicle() const { return mTheChosenWheeledVehicle; }
	/** Returns whether a vehicle in a deadlock is the chosen vehicle, which it may become by this call. */
	bool TryToBeTheChosenWheeledVehicle( AKRWheeledVehicleInfo* info );
	/** Ends a vehicle's time as the chosen vehicle, and its deadlock. With makeHard, the deadlock stays as one that no vehicle can break. */
	void ResetBeingTheChosenWheeledVehicle( AKRWheeledVehicleInfo* info, bool makeHard );

	// --- Deadlocks, in KRVehicleSubsystem_Deadlocks.cpp ---

	/** Adds a vehicle that is stuck behind a deadlock. The vehicles of a deadlock that could not be broken then try again. */
	void JoinDeadlock( int32 id, AKRWheeledVehicleInfo* info );
	void RemoveDeadlock( int32 id );
	/** Ends all deadlocks, whose vehicles may then form new ones. */
	void ResetAllDeadlocks();

protected:
	/** Called when vehicles block each other and none of them has a free road; at most every five seconds. One will pass the others after a while. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Deadlocks" )
	void OnThereBeDeadlocks();

private:
	using FVehicleSet = TSet<TWeakObjectPtr<AKRWheeledVehicleInfo>>;
	using FDeadlocks = TMap<int32, FVehicleSet>;

	/** Lets the vehicles claim anew what they need, after claims were dropped or taken away. One of them, which may be null, gets only what is left. */
	void RestoreClaims( const AKRWheeledVehicleInfo* last );
	/** Returns whether all loaded target points that still live have registered. */
	bool HaveLoadedTargetPointsRegistered();
	/** Gives every self-driving vehicle of a loaded world a place on its path that it can claim. */
	void AssignVehicleTargets();
	void AssignDockedVehicle( AKRBuildableDockingStation& station );
	void AssignVehicleOnItsWay( AKRWheeledVehicleInfo& info );

	/** Returns the saved path that holds the list, or null. */
	AKRSavedWheeledVehiclePath* FindSavedPath( const AKRDrivingTargetList* targetList ) const;
	void UpdateUserCounts();

	void TickVehicleSimulation();

	/** Looks for vehicles that block each other in a circle. */
	void DetectDeadlocks();
	/** Lets the vehicle be the chosen one if no other vehicle stands on the segment ahead of it. */
	bool TryToResolveEasyDeadlock( AKRWheeledVehicleInfo* info );
	/**
	 * Finds the vehicles that stand on the segment ahead or drive on one that conflicts with it, and keeps them as the movement's mNearbyVehicles. Returns how
	 * close the vehicle will come to any other one; below 1, they touch.
	 */
	double FindVehiclesInTheWay( AKRWheeledVehicleInfo* info );
	void ChooseWheeledVehicle( AKRWheeledVehicleInfo* info );
	/** Examines the next vehicle, in rotation, and chooses it if it may pass others that are in its way. */
	void LetWaitingVehiclePass();
	/** Returns whether a vehicle has been blocked for so long that it may squeeze past others or, in a deadlock, even drive through them. */
	bool MayPassOthers( AKRWheeledVehicleInfo& info );
	/** Returns whether any vehicle that the members found in their way is on the move. */
	static bool IsAnythingMovingInTheWay( const FVehicleSet& members );
	/** Keeps a deadlock that none of its vehicles could break. */
	void AddHardDeadlock( int32 id );
	/** Ends the deadlocks whose vehicles no longer block each other; at most one of each kind. */
	void SanitizeDeadlocks();

	/** Examines the next vehicle, in rotation. */
	void RescueLostVehicles();
	/** Puts a simulated vehicle that has sunk into the ground back onto it. */
	void TryRescueVehicle( AKRWheeledVehicleInfo& info );

	/** How many vehicles are examined in one frame, in rotation. */
	UPROPERTY( EditDefaultsOnly, Category = "Vehicle" )
	int32 mMaxVehicleIterationsPerTick = 10;

	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRVehicle>> mVehicles;

	UPROPERTY( Replicated )
	TArray<TObjectPtr<AKRWheeledVehicleInfo>> mWheeledVehicles;

	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRBuildableDockingStation>> mDockingStations;

	UPROPERTY( SaveGame, Replicated )
	TArray<TObjectPtr<AKRSavedWheeledVehiclePath>> mSavedPaths;

	UPROPERTY( Transient )
	TObjectPtr<AKRWheeledVehicleInfo> mTheChosenWheeledVehicle;

	/** The lists and points take themselves out when they end. */
	TArray<AKRDrivingTargetList*> mTargetLists;
	TSet<AKRTargetPoint*> mTargetPoints;
	/** The loaded points that have not registered yet. */
	TArray<TWeakObjectPtr<AKRTargetPoint>> mLoadedTargetPoints;

	bool mHasInitializedTargets = false;
	int32 mSimulationIndex = 0;
	int32 mRescueIndex = 0;
	int32 mPassIndex = 0;

	/** The vehicles of each deadlock, by its number. Those of the active ones may still try to break it. */
	FDeadlocks mActiveDeadlocks;
	FDeadlocks mHardDeadlocks;
	int32 mNextDeadlockId = 0;
	/** The world time before which OnThereBeDeadlocks is not called again. */
	double mNextDeadlockEventTime = 0.0;
};
