#pragma once

#include "Factory/KRLightweightBuildableInstanceRef.h"
#include "Factory/KRLightweightBuildablePool.h"
#include "Factory/KRLightweightBuildableTypes.h"
#include "KRSubsystem.h"
#include "Save/KRSaveInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "KRLightweightBuildableSubsystem.generated.h"

class AKRBuildEffectActor;
class AKRGameState;
class AKRLightweightBuildableRepProxy;
class UKRMaterialEffectComponent;
class UKRMaterialEffect_Build;
class UMeshComponent;
class UStaticMesh;
struct FLightweightBuildableOptions;

/**
 * Holds the buildings that need no actor of their own, such as foundations and walls, and draws them through abstract instances.
 * Such a building is called a lightweight, and each class has an array of them.
 *
 * A lightweight gets an actor, called a temporary, only while an instance converter is near, its blueprint is hovered, or a caller asks for one.
 * The subsystem does not replicate: a client has its own, which AKRLightweightBuildableRepProxy fills at the server's indices.
 * Everything belongs to the game thread. An operation on an index that is outside its array does nothing.
 */
UCLASS()
class TESSELLARIS_API AKRLightweightBuildableSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	using FLightweightsByClass = TMap<TSubclassOf<AKRBuildable>, TArray<FRuntimeBuildableInstanceData>>;

	/** The client part of a net construction ID for a lightweight that no client asked for. */
	static constexpr uint16 NoConstructID = MAX_uint16;

	AKRLightweightBuildableSubsystem();

	static AKRLightweightBuildableSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRLightweightBuildableSubsystem* Get( const UObject* worldContext );

	// AActor
	void Serialize( FArchive& ar ) override;
	void BeginPlay() override;
	void Tick( float deltaSeconds ) override;

	// IKRSaveInterface
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// --- Adding, removing and finding ---

	/** Stores a lightweight made from the actor, which the caller then disposes of. Returns its index, or INDEX_NONE if nothing was stored. */
	int32 AddFromBuildable( AKRBuildable* buildable, AActor* instigator = nullptr, AKRBlueprintProxy* blueprintProxy = nullptr );

	/**
	 * Creates the lightweight's instances, appends a copy of it, and sends it to the clients. The lightweight's customization must be initialized.
	 * With fromSave the lightweight is in its array already, at index, and only gets its instances.
	 *
	 * @return the runtime index; INDEX_NONE, with nothing stored, if the lightweight has no recipe or the class's instance data gives no instance.
	 */
	int32 AddFromBuildableInstanceData( TSubclassOf<AKRBuildable> buildableClass, FRuntimeBuildableInstanceData& lightweight, bool fromSave = false,
		int32 index = INDEX_NONE, uint16 constructID = NoConstructID, AActor* instigator = nullptr, int32 blueprintBuildEffectIndex = INDEX_NONE );

	/** Dismantles a lightweight, and gives up its temporary. The slot stays in the array, empty. */
	void RemoveByInstanceIndex( TSubclassOf<AKRBuildable> buildableClass, int32 index );
	/** Dismantles the lightweight of a temporary that is being dismantled. The actor plays its own effect and destroys itself. */
	void RemoveByBuildable( AKRBuildable* buildable );

	/** Repaints a lightweight and its temporary on this machine. It does not replicate the change. */
	void SetCustomizationDataOnInstance( TSubclassOf<AKRBuildable> buildableClass, FFactoryCustomizationData customization, int32 index );
	/** Recolours all lightweights from the colour slots, spread over the next frames. */
	void RefreshAllInstanceCustomization() { mRefreshAllInstanceCustomization = true; }

	const FLightweightsByClass& GetAllRuntimeInstanceData() const { return mRuntimeInstanceData; }

	/** Returns the slot, which may be empty; null outside the array. The pointer is valid until a lightweight of the class is added. */
	FRuntimeBuildableInstanceData* GetRuntimeDataForBuildableClassAndIndex( TSubclassOf<AKRBuildable> buildableClass, int32 index );
	/** Like GetRuntimeDataForBuildableClassAndIndex, but also returns null for a lightweight that is not valid. */
	FRuntimeBuildableInstanceData* FindValidLightweight( TSubclassOf<AKRBuildable> buildableClass, int32 index );

	/** Returns the index of the lightweight whose instances the actor holds, or INDEX_NONE. */
	int32 GetRuntimeDataIndexForBuildable( AKRBuildable* buildable );
	/** Returns the recipe of the first valid lightweight of the class, or null. */
	TSubclassOf<UKRRecipe> GetBuiltWithRecipeForBuildableClass( TSubclassOf<AKRBuildable> buildableClass ) const;

	/** Makes a reference to the lightweight of an instance that was hit. Returns false for other instances, and while a temporary owns the handle. */
	static bool ResolveLightweightInstance( const FInstanceHandle& handle, FLightweightBuildableInstanceRef& out_ref );

	/** Returns the key under which the grid lists the instances of this class and mesh in the cell around the location. */
	static uint32 GetSnappedGridHashLocationForInstanceLocation( const UClass* buildableClass, const UStaticMesh* mesh, const FVector& location );

	// --- Temporaries, in KRLightweightBuildableSubsystem_Temporaries.cpp ---

	/** Returns the lightweight's temporary, creating it if there is none; null if it cannot have one. Unless something keeps it, it goes at the next cull. */
	FInstanceToTemporaryBuildable* FindOrSpawnBuildableForRuntimeData( FRuntimeBuildableInstanceData* lightweight, int32 index, bool& out_spawned );
	AKRBuildable* FindTemporaryByBuildableClassAndIndex( TSubclassOf<AKRBuildable> buildableClass, int32 index ) const;
	int32 GetNumTemporaries() const { return mTemporaryBuildables.Num(); }

	/** Gives a temporary to each lightweight of baseClass or a subclass whose origin lies within the radius. Unless kept, they go at the next cull. */
	void SpawnTemporariesNear( const UClass* baseClass, const FVector& location, float radius );

	/** Gives the temporary's actor back to the pool or destroys it, and frees the temporary. */
	void RemoveInstanceToTemporary( FInstanceToTemporaryBuildable* temporary );
	void RemoveTemporaryBuildableForInstanceIndex( TSubclassOf<AKRBuildable> buildableClass, int32 index );

	/** Stores the customization of a temporary in its lightweight, and sends it to the clients. */
	void CopyCustomizationDataFromTemporaryToInstance( AKRBuildable* buildable );

	/** Gives all lightweights of a blueprint temporaries, and keeps them until the hover stops. */
	void BlueprintProxyHoveredForDismantle( AKRBlueprintProxy* proxy );
	void BlueprintProxyStopHoveredForDismantle( AKRBlueprintProxy* proxy );

	const FLightweightBuildablePool& GetBuildablePool() const { return mBuildablePool; }

	// --- Instance converters, in KRLightweightBuildableSubsystem_Converters.cpp ---

	/**
	 * Keeps temporaries for the lightweights around an actor. A search is complete for radii of up to 1500 units; 0 asks for the default radius.
	 * If instigator is null, a plain actor is spawned at spawnTransform, which the caller moves and finally destroys.
	 *
	 * @return the actor that the converter follows; null while lightweight management is switched off.
	 */
	AActor* AddInstanceConverterInstigator( float influenceRadius, AActor* instigator = nullptr, const FTransform& spawnTransform = FTransform::Identity );
	void RemoveInstanceConverterInstigator( AActor* instigator );
	void SetInstanceInstigatorLocation( AActor* instigator, const FVector& location );

	// --- Build and dismantle effects, in KRLightweightBuildableSubsystem_Effects.cpp ---

	/** Hands a lightweight with hidden instances to the effect actor of this frame, which shows them when it ends. Without an actor they are shown at once. */
	void CreateBuildEffectForRuntimeData( TSubclassOf<AKRBuildable> buildableClass, FRuntimeBuildableInstanceData& lightweight, AActor* instigator,
		UAbstractInstanceDataObject* instanceData, int32 index );

	/** Dissolves copies of the meshes of a lightweight that is about to be removed. Does nothing if the settings name no dismantle effect. */
	void CreateDismantleEffectForRuntimeData(
		const FRuntimeBuildableInstanceData& lightweight, AActor* instigator, const UAbstractInstanceDataObject* instanceData );

	/** Return the default effects of UKRBuildEffectSettings. */
	TSoftClassPtr<UKRMaterialEffect_Build> GetBuildEffectTemplate() const;
	TSoftClassPtr<UKRMaterialEffect_Build> GetDismantleEffectTemplate() const;

	/** Called by a build effect actor when it takes a lightweight on, and when it ends play. */
	void AddBuildEffectForRuntimeData( AKRBuildEffectActor* effectActor, TSubclassOf<AKRBuildable> buildableClass, int32 index );
	void RemoveBuildEffectForRuntimeData( AKRBuildEffectActor* effectActor );

	// --- Replication, in KRLightweightBuildableSubsystem_Replication.cpp ---

	/** On the server, lets the proxy hear of every change. On a client, makes it the local player's proxy. */
	void RegisterReplicationProxy( AKRLightweightBuildableRepProxy* proxy );
	void UnregisterReplicationProxy( AKRLightweightBuildableRepProxy* proxy );

	/** On a client, places a received lightweight at the server's index. The array grows beyond both that index and maxSize. */
	void AddFromReplicatedData( TSubclassOf<AKRBuildable> buildableClass, TSubclassOf<UKRRecipe> recipe, const FLightweightBuildableReplicationItem& item,
		int32 maxSize, AActor* instigator, int32 blueprintBuildEffectIndex );

	/** Called on a client when the game state has arrived, so that buildings that replicated before it can be processed. */
	void NotifyGamestateReceived();

	/** On a client, links the listed lightweights to their blueprint. A lightweight that has not arrived is linked when it does. */
	void NotifyInstancesOfBlueprintProxy( const TArray<FBuildableClassLightweightIndices>& classAndIndices, AKRBlueprintProxy* proxy );

	/** Keeps the descriptors of a customization from being collected. Whoever holds one outside a reflected property must call it. */
	void KeepClassesAlive( const FFactoryCustomizationData& customization );

private:
	struct FInstanceHandleIdToRuntimeIndex
	{
		FInstanceHandle* Handle;
		int32 RuntimeIndex;
	};

	struct FPendingGamestateRuntimeDataAdd
	{
		FRuntimeBuildableInstanceData Lightweight;
		int32 Index;
	};

	struct FBuildEffectAndRuntimeInfo
	{
		FLightweightBuildableKey Key;
		TWeakObjectPtr<AKRBuildEffectActor> BuildEffectActor;
	};

	// Instances and slots
	UAbstractInstanceDataObject* FindInstanceData( TSubclassOf<AKRBuildable> buildableClass );
	/** Returns false if the class's instance data gives no instance. */
	bool CreateInstances( TSubclassOf<AKRBuildable> buildableClass, FRuntimeBuildableInstanceData& lightweight, int32 index, bool hidden );
	void ResolveCustomization( FFactoryCustomizationData& customization );
	/** Writes the lightweight's floats to its instances. Call it after every change of the lightweight's customization. */
	void ApplyCustomization( const FRuntimeBuildableInstanceData& lightweight );
	void KeepClassesAlive( const FRuntimeBuildableInstanceData& lightweight );
	/** Removes a valid lightweight's instances, grid entries and links, empties its slot, and tells the clients. */
	void InvalidateRuntimeInstanceDataForIndex( TSubclassOf<AKRBuildable> buildableClass, int32 index );
	void AddGridHashEntryForNewInstance( const UClass* buildableClass, const UStaticMesh* mesh, const FVector& location, FInstanceHandle* handle, int32 index );
	void AddToGrid( const UClass* buildableClass, const FRuntimeBuildableInstanceData& lightweight, int32 index );
	void RemoveFromGrid( const UClass* buildableClass, const FRuntimeBuildableInstanceData& lightweight );
	void RefreshSomeCustomizations();

	// Loading
	void LoadLightweights( FArchive& ar );
	bool CanBeLightweight( TSubclassOf<AKRBuildable> buildableClass );
	void RestoreAsInstances( TSubclassOf<AKRBuildable> buildableClass );
	void RestoreAsActors( TSubclassOf<AKRBuildable> buildableClass );

	// Temporaries and converters
	AKRBuildable* SpawnUnpooledTemporary( TSubclassOf<AKRBuildable> buildableClass, const FRuntimeBuildableInstanceData& lightweight, int32 index );
	/** Frees the temporary and takes it out of all lists, without touching its actor. */
	void ForgetTemporary( FInstanceToTemporaryBuildable* temporary );
	bool ShouldKeepTemporary( const FInstanceToTemporaryBuildable& temporary ) const;
	void RemoveStaleTemporaryBuildables( int32 maxNum );
	void UpdateConverters( const FLightweightBuildableOptions& options, bool isCullFrame );
	void SearchAroundConverter( FInstanceConverterInstigator& converter, int32 maxNumSpawns );
	/** Appends the indices of the class's lightweights within the radius, some more than once. Only reads, so it is safe in a parallel loop. */
	void FindLightweightsNear( TSubclassOf<AKRBuildable> buildableClass, const FVector& location, float radius, TArray<int32>& out_indices ) const;

	// Effects
	static bool StartsHidden( const AActor* instigator, int32 blueprintBuildEffectIndex ) { return instigator || blueprintBuildEffectIndex != INDEX_NONE; }
	/** Hands a new lightweight's hidden instances to the effect that will show them. */
	void StartBuildEffect( TSubclassOf<AKRBuildable> buildableClass, FRuntimeBuildableInstanceData& lightweight, int32 index, AActor* instigator,
		int32 blueprintBuildEffectIndex );
	void StopBuildEffects( const FLightweightBuildableKey& key );
	void OnDismantleEffectFinished( UKRMaterialEffectComponent* effect );
	AActor& GetOrSpawnBuildEffectComponentActor();

	// Replication
	/** Returns the stored lightweight, or null if the slot is taken already or the class gives no instance. */
	FRuntimeBuildableInstanceData* PlaceReplicatedLightweight(
		TSubclassOf<AKRBuildable> buildableClass, FRuntimeBuildableInstanceData&& lightweight, int32 index, int32 maxSize, bool hidden );
	void ApplyPendingBlueprintProxyRegistrations();

	FLightweightsByClass mRuntimeInstanceData;
	TMap<uint32, TArray<FInstanceHandleIdToRuntimeIndex>> mInstanceGridHash;

	UPROPERTY( Transient )
	TMap<TSubclassOf<AKRBuildable>, TObjectPtr<UAbstractInstanceDataObject>> mBuildableToCachedAbstractInstanceData;

	/** The recipes and descriptors that lightweights have used. Keeping them alive here spares the garbage collector a walk over all lightweights. */
	UPROPERTY( Transient )
	TSet<TObjectPtr<UClass>> mClassesUsedByLightweights;

	/** Null until a client has received it. */
	UPROPERTY( Transient )
	TObjectPtr<AKRGameState> mCachedGameState;

	/** The recolouring takes the pending classes from the back. The cursor is the next index in the last of them. */
	bool mRefreshAllInstanceCustomization = false;
	TArray<TSubclassOf<AKRBuildable>> mPendingCustomizationRefreshClasses;
	int32 mCustomizationRefreshCursor = 0;

	FLightweightBuildablePool mBuildablePool;
	/** The live temporaries, oldest first, and the same by their lightweights. */
	TArray<TUniquePtr<FInstanceToTemporaryBuildable>> mTemporaryBuildables;
	TMap<FLightweightBuildableKey, FInstanceToTemporaryBuildable*> mTemporariesByKey;
	/** The temporaries that converters have kept in the current cull frame. */
	TSet<const FInstanceToTemporaryBuildable*> mRefreshedTemporaries;
	float mTimeSinceLastStaleTemporaryCulling = 0.f;

	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRBlueprintProxy>> mCurrentlyHoveredBlueprintProxies;

	TArray<FInstanceConverterInstigator> mActiveInstanceConverters;

	/** The actors that were spawned for converters without an actor to follow. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<AActor>> mGenericInstanceInstigators;

	TArray<FBuildEffectAndRuntimeInfo> mActiveBuildEffectToRuntimeData;

	/** The meshes that were made for each running dismantle effect. The keys are only compared. */
	TMap<const UKRMaterialEffectComponent*, TArray<TWeakObjectPtr<UMeshComponent>>> mActiveDismantleEffects;

	/** Owns those meshes. It is spawned for the first dismantle effect. */
	UPROPERTY( Transient )
	TObjectPtr<AActor> mBuildEffectComponentActor;

	UPROPERTY( Transient )
	TSubclassOf<UKRMaterialEffect_Build> mCachedDismantleEffectTemplate;

	/** One for each remote player. Empty on a client. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRLightweightBuildableRepProxy>> mAllLightweightReplicationProxies;

	UPROPERTY( Transient )
	TObjectPtr<AKRLightweightBuildableRepProxy> mCachedLocalRepProxy;

	/** On a client: the lightweights that wait for the game state, and the blueprints that wait for their lightweights. */
	TMap<TSubclassOf<AKRBuildable>, TArray<FPendingGamestateRuntimeDataAdd>> mPendingGamestateAdds;
	TMap<FLightweightBuildableKey, TWeakObjectPtr<AKRBlueprintProxy>> mPendingBlueprintProxyRegistrations;
};
