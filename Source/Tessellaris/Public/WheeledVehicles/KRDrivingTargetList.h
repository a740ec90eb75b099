#pragma once

#include "GameFramework/Info.h"
#include "Save/KRSaveInterface.h"
#include "Slate/WidgetTransform.h"
#include "Templates/SubclassOf.h"
#include "KRDrivingTargetList.generated.h"

class AKRBuildableDockingStation;
class AKRMinimapCaptureActor;
class AKRTargetPoint;
class AKRWheeledVehicle;
class UKRActorRepresentation;
class UKRItemDescriptor;
class USplineComponent;

/** A truck station on the map of a path. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FDrivingTargetListMapStationData
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Path Map" )
	TObjectPtr<UKRActorRepresentation> Station;

	UPROPERTY( BlueprintReadOnly, Category = "Path Map" )
	FVector2D DisplayPosition = FVector2D::ZeroVector;
};

/** What a square map widget needs to show a path. All positions are the widget's own. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FDrivingTargetListMapData
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Path Map" )
	TArray<FVector2D> PathPoints;

	/** Zooms the image of the whole map to the surroundings of the path. */
	UPROPERTY( BlueprintReadOnly, Category = "Path Map" )
	FWidgetTransform MapTransform;

	/** A station has an entry for each point of the path at its dock. */
	UPROPERTY( BlueprintReadOnly, Category = "Path Map" )
	TArray<FDrivingTargetListMapStationData> Stations;

	/** The places and directions of two arrows that show which way the path is driven. */
	UPROPERTY( BlueprintReadOnly, Category = "Path Map" )
	TArray<FWidgetTransform> ArrowTransforms;
};

DECLARE_MULTICAST_DELEGATE_OneParam( FOnPathVisibilityChanged, bool );

/**
 * A recorded path: a chain of target points that is driven as a loop.
 *
 * The list owns its points. Vehicles and saved paths share it, and the last one that lets go of it destroys it. The chain is edited on the server only.
 * Every machine builds the spline through the points by itself, and a client does so once all points have arrived.
 */
UCLASS()
class TESSELLARIS_API AKRDrivingTargetList : public AInfo, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	/** The height of the spline above the target points. */
	static constexpr double PathHeight = 130.0;

	AKRDrivingTargetList();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// IKRSaveInterface
	/** An empty list is saved too, because its vehicle refers to it. */
	bool ShouldSave_Implementation() const override { return !mIsTemporary && ( !mFirst || IsComplete() ); }
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	// --- The chain ---

	UFUNCTION( BlueprintPure, Category = "Path" )
	AKRTargetPoint* GetFirst() const { return mFirst; }
	UFUNCTION( BlueprintPure, Category = "Path" )
	AKRTargetPoint* GetLast() const { return mLast; }
	/** Returns the next point of the loop. After the last point and after null, that is the first one. */
	UFUNCTION( BlueprintPure, Category = "Path" )
	AKRTargetPoint* GetNextTarget( const AKRTargetPoint* target ) const;
	/** Returns the previous point of the loop, or null for a point of another list. */
	UFUNCTION( BlueprintPure, Category = "Path" )
	AKRTargetPoint* FindPreviousTarget( const AKRTargetPoint* target ) const;
	/** Returns null for an index beyond the chain. */
	AKRTargetPoint* FindTargetByIndex( int32 index ) const;
	/** Returns INDEX_NONE for a point of another list. */
	int32 FindTargetIndex( const AKRTargetPoint* target ) const;
	int32 CountTargets() const;
	/** Counts the points, and lets the clients know how many they have to wait for. */
	int32 CalculateTargetCount();
	/** Returns the number of points as of the last count. */
	int32 GetTargetCount() const { return mTargetCount; }
	/** Returns whether the chain leads from the first point to the last. */
	bool IsComplete() const;
	/** Returns whether all points are there, which on a client takes a while. */
	bool HasData() const { return mTargetCount > 0 && CountTargets() == mTargetCount; }
	/** Returns whether one of the next points lies at the station. The given point is the first of them, and must not be null. */
	UFUNCTION( BlueprintPure, Category = "Path" )
	bool IsNearingStation( const AKRTargetPoint* target, const AKRBuildableDockingStation* station, int32 steps ) const;
	/**
	 * Returns the nearest point at which an actor can join the path, or null. The point lies at most maxAngle degrees off the actor's yaw, and the path
	 * goes on from it away from the actor. A negative angle or distance does not limit the choice.
	 */
	AKRTargetPoint* FindBestTarget( const AActor* actor, float maxAngle, float maxDistance ) const;

	/** Adds a point behind the last one. */
	void AppendItem( AKRTargetPoint* target ) { InsertItem( target, nullptr ); }
	/** Adds a point behind another one, or behind the last one. */
	void InsertItem( AKRTargetPoint* target, AKRTargetPoint* after );
	/** Takes a point out of the chain and destroys it. Only logs a point of another list. */
	void RemoveItem( AKRTargetPoint* target );
	/** Takes over a chain of points that was loaded without its list. */
	void SetLoadedChain( AKRTargetPoint* first, AKRTargetPoint* last );

	// --- Its use ---

	/** Returns the kind of vehicle that the path was recorded with; null if it is unknown. */
	UFUNCTION( BlueprintPure, Category = "Path" )
	TSubclassOf<AKRWheeledVehicle> GetVehicleType() const { return mVehicleType; }
	void SetVehicleType( TSubclassOf<AKRWheeledVehicle> vehicleType ) { mVehicleType = vehicleType; }
	/** Returns half the width of such a vehicle, or 0 while the world has none. The vehicle subsystem measures it. */
	float GetVehicleHalfWidth() const { return mVehicleHalfWidth; }

	/** While a vehicle records into the list, nothing else builds its path or changes its points. */
	bool IsBeingRecorded() const { return mIsBeingRecorded; }
	void SetIsBeingRecorded( bool isBeingRecorded ) { mIsBeingRecorded = isBeingRecorded; }
	/** Returns whether nothing needs the list, so that it is not saved. */
	bool IsTemporary() const { return mIsTemporary; }
	void SetIsTemporary( bool isTemporary ) { mIsTemporary = isTemporary; }

	UFUNCTION( BlueprintPure, Category = "Path" )
	bool IsPathVisible() const { return mIsPathVisible; }
	/** Shows the points or hides them, on every machine. */
	void SetPathVisible( bool isVisible );
	/** Broadcast on every machine when the visibility was set. */
	FOnPathVisibilityChanged OnPathVisibilityChanged;

	/** These two register a vehicle with all truck stations along the path, and take it off them. */
	void AddToTouchedStations( AKRWheeledVehicle* vehicle ) const;
	void RemoveFromTouchedStations( AKRWheeledVehicle* vehicle ) const;
	/**
	 * Gives each visit of a station one docking point, which lies on its dock and takes over the waits of the points that it replaces. Null stands for all
	 * stations. Returns whether anything changed; the path is then gone until CreatePath is called.
	 */
	bool CleanUpDockingTargets( const AKRBuildableDockingStation* station );

	// --- The path, in KRDrivingTargetList_Path.cpp ---

	/** Builds the spline and the timetable. Without all points, or without any, there is no path afterwards. */
	void CreatePath();
	/** Returns a number that changes with every path that is built. */
	int32 GetPathRevision() const { return mPathRevision; }
	/** Removes the path of this machine, until CreatePath is called. */
	void DestroyLocalActors();
	/** Removes the path, and lets the clients build theirs anew. */
	void DestroyPath_Server();
	/** Returns the spline through the points, or null. A point's input key is its index, and the first point has that of the point count as well. */
	USplineComponent* GetPath() const { return mPath; }
	/** Returns the seconds that a lap takes without its stops. */
	UFUNCTION( BlueprintPure, Category = "Path" )
	float GetPathTime() const { return mPathTime; }
	UFUNCTION( BlueprintPure, Category = "Path" )
	float GetPathLength() const { return mPathLength; }

	/** Returns the energy that a lap costs. */
	float GetPathFuelConsumption() const { return mPathFuelConsumption; }
	/** Returns the energy that a vehicle burns in each second of path time. */
	float GetPathFuelConsumptionRate() const { return mPathFuelConsumptionRate; }
	void SetPathFuelConsumption( float energy );
	/** Returns how many items of a fuel a lap costs. Returns 0 for an item without energy. */
	UFUNCTION( BlueprintPure, Category = "Path" )
	float CalculatePathFuelConsumption( TSubclassOf<UKRItemDescriptor> fuelClass ) const;
	/** Returns how many items of a fuel a vehicle burns in each second, its stops included. */
	UFUNCTION( BlueprintPure, Category = "Path" )
	float CalculateFuelConsumptionRate( TSubclassOf<UKRItemDescriptor> fuelClass ) const;

	/** Describes the path for a square map widget. Without a path or a map, the data is empty. */
	UFUNCTION( BlueprintCallable, Category = "Path" )
	void GetMapData( float displaySize, int32 numberOfPoints, FDrivingTargetListMapData& out_data );

	/** Only older saves hold it. The vehicle moves it to its info after loading. */
	UPROPERTY( SaveGame )
	TObjectPtr<AKRTargetPoint> mCurrentTarget;

private:
	friend class AKRVehicleSubsystem;

	/** Makes the list the owner of its points, and shows or hides them. */
	void AdoptPoints();
	/** Cuts a loaded chain off behind its last point, where it becomes too long, or where it meets itself. */
	void CutLoadedChain();
	/** Merges the points that follow a docking point at the same station into it. Returns the seconds for which vehicles would have stopped at them. */
	float MergeFollowingDockingTargets( AKRTargetPoint* dockingTarget, const AKRBuildableDockingStation* station );
	void PlaceAtDock( AKRTargetPoint* dockingTarget, const AKRBuildableDockingStation* station );
	void AddSplinePoints();
	void UpdateTimetable();
	UFUNCTION()
	void OnRep_TargetCount() { DestroyLocalActors(); }
	UFUNCTION()
	void OnRep_IsPathVisible();

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRTargetPoint> mFirst;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRTargetPoint> mLast;

	/** A loaded list keeps one point more than this, and loses the rest. */
	UPROPERTY( EditDefaultsOnly, Category = "Path" )
	int32 mMaxLength = 2000;

	UPROPERTY( Transient )
	TObjectPtr<AKRMinimapCaptureActor> mCachedMinimapCaptureActor;

	bool mIsBeingRecorded = false;

	UPROPERTY( SaveGame, Replicated )
	TSubclassOf<AKRWheeledVehicle> mVehicleType;

	float mVehicleHalfWidth = 0.f;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_IsPathVisible )
	bool mIsPathVisible = true;

	UPROPERTY( Replicated )
	bool mIsTemporary = false;

	UPROPERTY( Transient )
	TObjectPtr<AActor> mPathActor;

	UPROPERTY( Transient )
	TObjectPtr<USplineComponent> mPath;

	UPROPERTY( ReplicatedUsing=OnRep_TargetCount )
	int32 mTargetCount = 0;

	int32 mPathRevision = 0;
	float mPathTime = 0.f;
	float mPathLength = 0.f;

	UPROPERTY( SaveGame, Replicated )
	float mPathFuelConsumption = 0.f;

	float mPathFuelConsumptionRate = 0.f;
};
