#pragma once

#include "Containers/StaticArray.h"
#include "GameFramework/Info.h"
#include "Math/GenericOctree.h"
#include "Save/KRSaveInterface.h"
#include "World/KRFoliageRemovalTypes.h"
#include "KRFoliageRemovalSubsystem.generated.h"

class AInstancedFoliageActor;
class APlayerController;
class UFoliageType;
class UHierarchicalInstancedStaticMeshComponent;
class UKRFoliageIdentifier;
enum class EProximityEffectTypes : uint8;

DECLARE_MULTICAST_DELEGATE_ThreeParams( FKROnFoliageBucketRemoved, const FIntVector& /*cell*/, const UFoliageType* /*foliageType*/, int32 /*bucketIndex*/ );

/**
 * Remembers which plants and rocks were removed, removes them again whenever their level streams in, and finds foliage near a place.
 *
 * Every machine has a subsystem of its own, with authority over its own world. The server's removals are saved, and AKRFoliageStateRepProxy sends
 * them to the clients. An instance is known by the hash of its location, because its index changes when another instance goes.
 *
 * The removals are divided into grid cells of mFoliageGridSize. Each is filed under the cell of its foliage actor, so a cell may have only one such actor.
 * Nothing ticks. Game thread only.
 */
UCLASS()
class TESSELLARIS_API AKRFoliageRemovalSubsystem : public AInfo, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRFoliageRemovalSubsystem();

	/** Returns null while the world is being destroyed, and in a world without the game's settings. */
	static AKRFoliageRemovalSubsystem* Get( UWorld* world );
	/** Does the same for any object that has a world. */
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta = ( WorldContext = "worldContext" ) )
	static AKRFoliageRemovalSubsystem* GetFoliageRemovalSubsystem( const UObject* worldContext );

	/** Called when the world begins play. Does nothing, since there is nothing to prepare. */
	void Init() {}

	// AActor
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Destroyed() override;
	void Serialize( FArchive& ar ) override;
	static void AddReferencedObjects( UObject* inThis, FReferenceCollector& collector );

	// IKRSaveInterface
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// --- KRFoliageRemovalSubsystem.cpp: the names of instances and cells ---

	/** Returns the edge of a grid cell; 0 if the subsystem's class does not set one, without which nothing stays removed. */
	uint32 GetFoliageGridSize() const { return mFoliageGridSize; }
	/** Returns the cell of a location. Coordinates round down. With a grid size of 0, every location lies in cell 0. */
	static FIntVector GetFoliageCellForLocation( const FVector& location, uint32 gridSize );
	FIntVector GetFoliageCellForIFA( const AInstancedFoliageActor* foliageActor ) const;
	/** Returns the hash of a world location, whose coordinates are cut off after the hundredths. It is part of the save format. */
	static uint32 HashFoliageInstanceLocation( const FVector& location );

	/** Returns the ID of the instance with this world transform; an invalid one for a null component. */
	FFoliageInstanceStableId GetStableInstanceId( const UHierarchicalInstancedStaticMeshComponent* component, const FTransform& instanceTransform ) const;
	/** Returns an invalid ID if there is no such instance. The component must not be null. */
	FFoliageInstanceStableId GetStableInstanceId( const UHierarchicalInstancedStaticMeshComponent* component, int32 instanceIndex ) const;

	/** Returns the component that holds the foliage of this type in a cell; null if the cell is not loaded, or has none. */
	UHierarchicalInstancedStaticMeshComponent* GetHISM( FIntVector cell, const UFoliageType* foliageType ) const;
	UHierarchicalInstancedStaticMeshComponent* GetHISM( const FFoliageInstanceStableId& stableId ) const
	{
		return GetHISM( stableId.FoliageCell, stableId.FoliageType );
	}
	/** Returns null for a component that is not foliage of a loaded level. */
	UFoliageType* GetFoliageType( const UHierarchicalInstancedStaticMeshComponent* component ) const;

	// --- KRFoliageRemovalSubsystem.cpp: the removals. The Get functions return null if there are none ---

	const TMap<FIntVector, FFoliageRemovalSaveDataPerCell>& GetSaveData() const { return mSaveData; }
	FFoliageRemovalSaveDataForFoliageType* GetSaveDataForCellForFoliageType( const FIntVector& cell, const UFoliageType* foliageType );
	const FFoliageRemovalSaveDataForFoliageType* GetSaveDataForCellForFoliageType( const FIntVector& cell, const UFoliageType* foliageType ) const;
	FFoliageRemovalSaveDataForFoliageType& GetOrCreateSaveDataForCellForFoliageType( const FIntVector& cell, const UFoliageType* foliageType );
	FFoliageRemovalSaveDataForFoliageType* GetUnresolvedSaveDataForCellForFoliageType( const FIntVector& cell, FName foliageTypeName );
	const FFoliageRemovalSaveDataForFoliageType* GetUnresolvedSaveDataForCellForFoliageType( const FIntVector& cell, FName foliageTypeName ) const;
	FFoliageRemovalSaveDataForFoliageType& GetOrCreateUnresolvedSaveDataForCellForFoliageType( const FIntVector& cell, FName foliageTypeName );
	/** Returns the number of removals. It counts them, so do not call it in every frame. */
	int32 Stat_NumRemovedInstances() const;

	// --- KRFoliageRemovalSubsystem_Levels.cpp: the foliage of loaded levels ---

	/** Registers the foliage of a level and applies the removals to it. Ignores a level of another world. */
	void LevelFound( ULevel* level );
	void CacheFoliageHISMsForLevel( ULevel* level );
	/** Removes the instances of a foliage actor that were removed before. */
	void ApplyInitialRemovals( AInstancedFoliageActor* foliageActor );
	/** Forgets the foliage of a level, but not what was removed from it. Null means that all levels go. */
	void RemoveComponentsInLevel( ULevel* level );
	UFUNCTION()
	void OnLevelAddedToWorld( ULevel* inLevel, UWorld* inWorld );
	UFUNCTION()
	void OnPreLevelRemovedFromWorld( ULevel* inLevel, UWorld* inWorld );

	// --- KRFoliageRemovalSubsystem_Removal.cpp ---

	/** Returns whether foliage of this type has the game's data on its mesh, without which nothing removes it. */
	static bool IsRemovable( const UFoliageType* foliageType );

	/**
	 * Removes one instance. Returns false, and removes nothing, if there is no such instance or the component is not foliage of a loaded level.
	 * @param out_transform Receives the instance's world transform, unless it is null.
	 */
	bool RemoveFoliageInstance( UHierarchicalInstancedStaticMeshComponent* component, int32 instanceIndex, FTransform* out_transform = nullptr );

	/**
	 * Removes instances of a foliage component, all of which must exist. Returns false if there are none.
	 * @param player The player who did it, for the gameplay statistics; may be null.
	 * @param out_transforms Its content is replaced by the instances' world transforms, unless it is null.
	 */
	bool RemoveFoliageInstances(
		APlayerController* player, UHierarchicalInstancedStaticMeshComponent* component, const TArray<int32>& instances, TArray<FTransform>* out_transforms );

	/**
	 * Removes the instance that the ID names. If its cell is not loaded, this returns true and removes it when the cell streams in; so call GetHISM
	 * first with an ID that a client has sent. Returns false for an invalid ID, and if the instance is gone.
	 */
	bool RemoveFoliageInstance( APlayerController* player, FFoliageInstanceStableId stableId );

	/** Removes the instances with these hashes, or remembers them until their cell is loaded. */
	void RemoveFoliageInstanceHashes( APlayerController* player, FIntVector cell, const UFoliageType* foliageType, const TSet<uint32>& hashes );
	/** Removes what RemoveFoliageInstanceHashes has remembered for those of the cells that are loaded. */
	void TryResolveRemovalHashes( APlayerController* player, const TSet<FIntVector>& cells );
	int32 GetNumPendingRemovalHashes() const;
	/** Returns the indices of the component's instances whose locations have one of the hashes. */
	static TArray<int32> FindInstanceIdsForHashes( const UHierarchicalInstancedStaticMeshComponent* component, const TSet<uint32>& hashes );

	/** Raised when removals were added in a new bucket, while the instances are still there. */
	FKROnFoliageBucketRemoved mOnFoliageBucketRemoved;

	// --- KRFoliageRemovalSubsystem_Migration.cpp: removals of older saves ---

	/** Files removals whose foliage type is known only by its object name, and removes the instances in the cells that are loaded. */
	void RecordUnregisteredRemovalLocations( const TSet<FVector>& locations, const FName& foliageTypeName );
	/** Removes the instances that RecordUnregisteredRemovalLocations has filed in the loaded ones of the cells. What matches nothing is dropped. */
	void TryResolveOldSavedRemovals( const TSet<FIntVector>& cells );
	/** Drops the removals of foliage types that the loaded ones of the cells do not have any more. */
	void TryResolveDeprecatedTypesInSaves( const TSet<FIntVector>& cells );
	/** Divides the removals into cells of another size. The first argument is not used. */
	void RebuildSaveData( int32 saveVersion, int32 gridSize );

	// --- KRFoliageRemovalSubsystem_Queries.cpp: finding loaded foliage. A null identifier stands for any mesh with the game's data ---

	/** Returns whether the component's mesh has the identifier; false for a null or dying component. */
	static bool HasIdentifier( const UHierarchicalInstancedStaticMeshComponent* component, TSubclassOf<UKRFoliageIdentifier> identifier );

	/** Finds the nearest foliage instance that a line meets, and whose own location lies about in its direction. Without one, the outputs keep their values. */
	bool GetLookAtFoliage( const FVector& start, const FVector& end, TSubclassOf<UKRFoliageIdentifier> identifier,
		UHierarchicalInstancedStaticMeshComponent*& out_component, int32& out_instanceIndex, FVector& out_instanceLocation ) const;

	/** Finds the foliage instance whose location is nearest. Returns false if none is in range. */
	bool GetClosestFoliage( const FVector& location, float maxDistance, TSubclassOf<UKRFoliageIdentifier> identifier,
		UHierarchicalInstancedStaticMeshComponent*& out_component, int32& out_instanceIndex, FVector& out_instanceLocation,
		EProximityEffectTypes& out_type ) const;

	/** Picks a random instance in range, of a random component whose mesh has one of the types. */
	UFUNCTION( BlueprintCallable, Category = "Foliage" )
	bool GetFoliageAroundLocationOfGivenTypes( FVector location, float maxDistance, TSubclassOf<UKRFoliageIdentifier> foliageIdentifier,
		TArray<EProximityEffectTypes> desiredTypes, UHierarchicalInstancedStaticMeshComponent*& out_component, int32& out_instanceId,
		FVector& out_instanceLocation, EProximityEffectTypes& out_Type );

	/** Appends the foliage instances whose bounds touch a sphere to three parallel arrays. Returns whether the first one holds anything then. */
	UFUNCTION( BlueprintCallable, Category = "Foliage" )
	bool GetFoliageWithinRadius( FVector location, float radius, bool includeLocations, TArray<int32>& out_instanceArray, TArray<FVector>& out_locationArray,
		TArray<UHierarchicalInstancedStaticMeshComponent*>& out_componentArray );
	/** Adds the indices of these instances to the lists of their components. Returns whether there are any. */
	bool GetFoliageWithinRadius( const FVector& location, float radius, TMap<UHierarchicalInstancedStaticMeshComponent*, TArray<int32>>& out_instances );
	UFUNCTION( BlueprintCallable, Category = "Foliage" )
	int32 GetFoliageCountWithinRadius( FVector location, float radius );

	/** Returns the index of the instance with exactly this world transform, or INDEX_NONE. */
	static int32 FindInstanceByTransform( const FTransform& transform, const UHierarchicalInstancedStaticMeshComponent* component );

private:
	struct FOctreeElement
	{
		TWeakObjectPtr<UHierarchicalInstancedStaticMeshComponent> Component;
		AKRFoliageRemovalSubsystem* Subsystem;
	};

	struct FOctreeSemantics
	{
		static constexpr int32 MaxElementsPerLeaf = 10;
		static constexpr int32 MinInclusiveElementsPerNode = 7;
		static constexpr int32 MaxNodeDepth = 20;
		using ElementAllocator = FDefaultAllocator;

		/** Returns the component's present bounds; a point at the origin for one that is being destroyed. */
		static FBoxCenterAndExtent GetBoundingBox( const FOctreeElement& element );
		static bool AreElementsEqual( const FOctreeElement& a, const FOctreeElement& b ) { return a.Component == b.Component; }
		static void SetElementId( const FOctreeElement& element, FOctreeElementId2 id );
	};

	using FFoliageComponentOctree = TOctree2<FOctreeElement, FOctreeSemantics>;

	/** What one task of a query around a place has found. */
	struct FQueryChunk
	{
		TArray<int32> Instances;
		TArray<FVector> Locations;
		TArray<UHierarchicalInstancedStaticMeshComponent*> Components;
	};

	static FFoliageComponentOctree MakeOctree();
	void AddToOctree( UHierarchicalInstancedStaticMeshComponent* component );
	void RemoveFromOctree( const UHierarchicalInstancedStaticMeshComponent* component );
	/** Returns the components whose bounds touch a cube around the location. */
	TArray<UHierarchicalInstancedStaticMeshComponent*> FindComponentsAround( const FVector& location, double halfExtent ) const;

	/** Returns the foliage actor of a cell; null if the cell is not loaded. */
	AInstancedFoliageActor* FindLoadedFoliageActor( const FIntVector& cell ) const;
	void StopListeningToLevels();

	/** The components of the loaded foliage, and where each of them sits. */
	FFoliageComponentOctree mFoliageComponentOctree;
	TMap<TWeakObjectPtr<UHierarchicalInstancedStaticMeshComponent>, FOctreeElementId2> mFoliageComponentOctreeIds;

	/** The foliage actor of each cell that has ever been loaded; null while it is not. */
	UPROPERTY( Transient )
	TMap<FIntVector, TObjectPtr<AInstancedFoliageActor>> mCellToLoadedIFAMap;

	UPROPERTY( Transient )
	TMap<TObjectPtr<UHierarchicalInstancedStaticMeshComponent>, TObjectPtr<UFoliageType>> mFoliageComponentTypeMapping;

	/** The edge of a grid cell. It must match the grid by which the map's foliage is divided into actors. */
	UPROPERTY( EditDefaultsOnly, Category = "Foliage" )
	uint32 mFoliageGridSize = 0;

	/** The grid size by which the saved removals are divided. */
	UPROPERTY( SaveGame, VisibleAnywhere, Category = "Foliage" )
	uint32 mSavedFoliageGridSize = 0;

	UPROPERTY( SaveGame )
	TMap<FIntVector, FFoliageRemovalSaveDataPerCell> mSaveData;

	/** Removals of older saves that wait for their cells to be loaded. */
	UPROPERTY( SaveGame )
	TMap<FIntVector, FFoliageRemovalUnresolvedSaveDataPerCell> mUnresolvedSaveData;

	/** The hashes of removed instances whose cells are not loaded yet. */
	TMap<FIntVector, TMap<TObjectPtr<UFoliageType>, TSet<uint32>>> mPendingRemovalHashes;

	/** The working lists of the queries, which keep their memory between calls. */
	TStaticArray<FQueryChunk, 4> mQueryChunks;
	FQueryChunk mQueryResult;
};
