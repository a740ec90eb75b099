#pragma once

#include "Factory/KRBuildableOctree.h"
#include "Factory/KRFactoryCustomization.h"
#include "Factory/KRFactoryTickFunction.h"
#include "Factory/KRIndexedArray.h"
#include "Factory/KRNetConstructionID.h"
#include "KRSubsystem.h"
#include "Save/KRSaveInterface.h"
#include "KRBuildableSubsystem.generated.h"

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnColorChanged, int32, index );
DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnBuildableLightColorSlotsUpdated );

/** Set by a cheat. While it is true, the buildable subsystem's ordinary tick does nothing. */
extern TESSELLARIS_API bool GCheatBuildableTickDisabled;

class AKRBuildEffectActor;
class AKRBuildGun;
class AKRBuildable;
class AKRBuildableConveyorBase;
class AKRBuildableLightSource;
class AKRConveyorChainActor;
class AKRHologram;
class AKRProjectAssembly;
class APlayerController;
class FConveyorWorkerLists;
class FDebugDisplayInfo;
class IKRColorInterface;
class UCanvas;
class UKRColoredInstanceManager;
class UKRColoredInstanceMeshProxy;
class UKRProductionIndicatorInstanceManager;
class UKRFactoryConnectionComponent;
class UMaterial;
class UMaterialInstanceDynamic;
class UMaterialInterface;
class UMeshComponent;
class UStaticMesh;
struct FFactoryTickOptions;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnBuildableConstructedGlobal, AKRBuildable*, buildable );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnBuildableAdded, AKRBuildable*, buildable );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnBuildableRemoved, AKRBuildable*, buildable );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnOccluderBuildingConstructed, AKRBuildable*, buildable );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnOccluderBuildingRemoved, AKRBuildable*, buildable );

/** The tick rate for buildings up to a distance from the player. */
USTRUCT()
struct FDistanceBasedTickRate
{
	GENERATED_BODY()

	/** The subsystem squares this distance when it begins play. */
	UPROPERTY( EditAnywhere, Category = "Factory" )
	float Distance = 0.f;

	UPROPERTY( EditAnywhere, Category = "Factory" )
	float TickRate = 0.f;
};

/** A run of connected conveyors, which one worker ticks. Also called a bucket. Only the server has them. */
struct FConveyorTickGroup
{
	/** The building that feeds the run, if it has several outputs and is no plain splitter. All runs that it feeds tick on one worker. */
	AKRBuildable* SharedBuildable = nullptr;
	/** The place of the port at which the run begins, among the ports of the shared buildable. */
	int32 SharedPort = INDEX_NONE;
	/** The run, with its downstream end first. */
	TArray<AKRBuildableConveyorBase*> Conveyors;
	/** The actor that simulates the whole run, once the run has been migrated. */
	AKRConveyorChainActor* ChainActor = nullptr;
	/** The run's place in the queue for migration, or INDEX_NONE. */
	int32 PendingMigrationIndex = INDEX_NONE;

	/** The worker list that holds the run, or INDEX_NONE. */
	int32 WorkerList = INDEX_NONE;
	/** The number of conveyors that the run had when it came to that list. */
	int32 NumConveyorsInList = 0;
};

/** Factory buildings whose item ports are joined without a belt. They reach into each other's inventories, so one worker ticks them all. */
struct FFactoryTickUnit
{
	/** In the order of their registration. */
	TArray<AKRBuildable*> Buildings;
	/** True once a building has left the unit; the others then wait to be put into new units. */
	bool IsDissolved = false;
};

/**
 * Tracks every building of the world and ticks the factory.
 *
 * Each frame is cut into sub-steps. A sub-step ticks the factory buildings in parallel, turns changed conveyor runs into chain actors, and then
 * ticks the conveyor runs in parallel. The passes take no locks: every function here is for the game thread, outside the passes.
 */
UCLASS()
class TESSELLARIS_API AKRBuildableSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRBuildableSubsystem();
	~AKRBuildableSubsystem() override;

	static AKRBuildableSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta = ( WorldContext = "worldContext" ) )
	static AKRBuildableSubsystem* Get( const UObject* worldContext );

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaSeconds ) override;
	/** Lists the buildables by class if the category "Factory" is shown, and lets each buildable draw its own information. */
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) override;

	bool IsServerSubSystem() const { return HasAuthority(); }

	// --- Registry ---

	/** Begins the deferred spawn of a buildable. Everything that constructs one goes through here; the caller finishes the spawn. */
	AKRBuildable* BeginSpawnBuildable( TSubclassOf<AKRBuildable> buildableClass, const FTransform& transform );

	/** Registers a buildable. It calls this when it begins play. */
	void AddBuildable( AKRBuildable* buildable );
	/** Unregisters a buildable. It calls this when it is dismantled or ends play. */
	void RemoveBuildable( AKRBuildable* buildable );

	/** Lets a buildable take part in the factory tick: a conveyor in a run, any other among the factory buildings. */
	void AddToTickGroup( AKRBuildable* buildable );
	void RemoveFromTickGroup( AKRBuildable* buildable );

	/** Keeps buildings that touch each other's items on one worker. An item port calls this when it gains or loses its partner. */
	void OnPortLinkChanged( const UKRFactoryConnectionComponent& port );

	// --- Queries ---

	const TArray<AKRBuildable*>& GetAllBuildables() const { return mBuildables.GetElements(); }

	/** Returns the number of buildables of exactly this class. */
	UFUNCTION( BlueprintPure, Category = "Buildable" )
	int32 GetBuildableCount( TSubclassOf<AKRBuildable> buildableClass ) const;

	/** Appends the buildables of this class and of its subclasses. */
	UFUNCTION( BlueprintCallable, Category = "Buildable" )
	void GetTypedBuildable( TSubclassOf<AKRBuildable> buildableClass, TArray<AKRBuildable*>& out_buildables ) const;

	/** Appends, unsorted, the buildables whose bounds overlap the cube that reaches radius from the location along each axis. */
	UFUNCTION( BlueprintCallable, Category = "Buildable" )
	void GetNearestBuildables( TArray<AKRBuildable*>& out_buildables, const FVector& location, float radius ) const;

	/** Appends, in the order of their registration, the buildings that keep off rain and whose centre is horizontally closer than radius. */
	UFUNCTION( BlueprintCallable, Category = "Buildable" )
	void GetOcclusionAffectingBuildebles( TArray<AKRBuildable*>& out_buildables, const FVector& location, float radius, bool parallel = false ) const;

	/** Returns the squared distance from the point to the box around all components of the buildable; 0 inside it. */
	float GetDistanceSqToBoundingBox( const FVector& point, const AKRBuildable* buildable ) const;

	/** Returns the first locally controlled player controller, or null. */
	APlayerController* GetLocalPlayerController() const;

	/** Appends all buildables, and the actor that holds their instanced meshes. */
	UFUNCTION( BlueprintCallable, Category = "Debug" )
	void DebugGetFactoryActors( TArray<AActor*>& out_actors ) const;

	UFUNCTION( BlueprintPure, Category = "Factory" )
	float GetDistanceConsideredClose() const { return mDistanceConsideredClose; }
	UFUNCTION( BlueprintPure, Category = "Factory" )
	int32 GetNumFactoriesNeededForCloseCheck() const { return mNumFactoriesNeededForCloseCheck; }

	// --- The factory tick, in KRBuildableSubsystem_FactoryTick.cpp ---

	/** Cuts the frame into sub-steps and runs them. */
	void TickFactory( float deltaTime, ELevelTick tickType );
	/** Runs one sub-step. */
	void TickFactoryActors( float deltaTime );
	void RegisterFactoryTickFunction( bool shouldRegister );
	/** Returns the function that calls TickFactory, as a prerequisite for whatever must tick after the factory. */
	FTickFunction& GetFactoryTickFunction() { return mFactoryTickFunction; }

	/** Returns true in the first sub-step of a frame, in which a Factory_Tick does its once-per-frame work. */
	static bool IsFirstSubStep() { return mCurrentSubStep == mCurrentSubStepMax; }

	/** Return the number of overclock slots and the capacity of the boost slot for factories that do not set their own. */
	int32 GetDefaultPotentialShardSlots() const { return mDefaultPotentialShardSlots; }
	int32 GetDefaultProductionShardSlotSize() const { return mDefaultProductionShardSlotSize; }

	/** Always 0. */
	static uint8 mCurrentSubStep;
	/** The index of the running sub-step. It has a meaning only inside a Factory_Tick, so all worlds of the process can share it. */
	static uint8 mCurrentSubStepMax;

	// --- Conveyor runs, in KRBuildableSubsystem_Conveyors.cpp ---

	/** Puts a conveyor into the run of the conveyors that it is linked to, merging two runs or starting one. Does nothing on a client. */
	void AddConveyor( AKRBuildableConveyorBase* conveyor );
	/** Takes a conveyor out of its run, if it is in one. The run's chain actor is dissolved, and what is left of the run is migrated again. */
	void RemoveConveyor( AKRBuildableConveyorBase* conveyor );
	/** Only takes the conveyor out of its run's list. Returns true if that emptied the run, which is then deleted. */
	bool RemoveConveyorFromBucket( AKRBuildableConveyorBase* conveyor );
	/** Takes a conveyor out of the middle of its run and lets the others form runs anew. */
	void RemoveAndSplitConveyorBucket( AKRBuildableConveyorBase* conveyor );
	/** Lets the conveyors of this conveyor's run form runs anew, after an attachment was built into it. */
	void SplitConveyorGroupFromAttachment( AKRBuildableConveyorBase* conveyor );
	/**
	 * Tells the conveyors of a run their place and their upstream neighbour, and finds the run's shared buildable. With the index at which a conveyor has come
	 * or gone, only tells those beside it, because a long run is built of thousands of conveyors, one after the other.
	 */
	void AssignConveyorTickOrder( int32 bucketID, int32 changedIndex = INDEX_NONE );
	/** Closes the gap that a deleted run has left, by giving its ID to the last run. */
	void RearrangeConveyorBuckets( int32 bucketID );

	/** Returns the conveyor that owns the port if it is in a run, else null. */
	AKRBuildableConveyorBase* GetConnectedConveyorBelt( const UKRFactoryConnectionComponent* connection ) const;
	/** Returns the run that holds the conveyor, or null. */
	FConveyorTickGroup* FindConveyorGroup( const AKRBuildableConveyorBase* conveyor ) const;
	/** Returns all runs. The index of a run is the bucket ID of its conveyors. */
	const TArray<TUniquePtr<FConveyorTickGroup>>& GetConveyorGroups() const { return mConveyorTickGroup; }
	/** Returns the worker lists: the runs that each task of the conveyor pass ticks. A run that has changed is missing until the next sub-step. */
	const TArray<TArray<FConveyorTickGroup*>>& GetConveyorWorkerLists() const;

	// --- Chain actors, in KRBuildableSubsystem_Conveyors.cpp ---

	/** Has the next sub-step make a chain actor for the run. */
	void QueueChainMigration( FConveyorTickGroup& group );
	/** Spawns the chain actor that simulates the run from now on. */
	void MigrateConveyorGroupToChainActor( FConveyorTickGroup* group );
	/** Dissolves the run's chain actor, if it has one; the items go back to the conveyors. */
	void RemoveChainActorFromConveyorGroup( FConveyorTickGroup* group );

	/** Adds a chain actor to those that a client ticks. */
	void AddConveyorChainActor( AKRConveyorChainActor* chainActor );
	void RemoveConveyorChainActor( AKRConveyorChainActor* chainActor );

	// --- Construction that a client shows before the server has answered, in KRBuildableSubsystem_Construction.cpp ---

	/** Returns the ID for a new request of the first local player, with the serial number of this side only. */
	FNetConstructionID GetNewNetConstructionID();
	/** Adds the next serial number of the server to the ID of a request. Server only. */
	void GetNewNetConstructionID( FNetConstructionID& clientID );

	/** On a client, leaves a copy of the hologram standing where the server is about to build. */
	void SpawnPendingConstructionHologram( FNetConstructionID id, AKRHologram* hologram, AKRBuildGun* buildGun );
	/** Keeps a hologram until the construction with this ID arrives or fails. The client serial must be given and not be in use. */
	void AddPendingConstructionHologram( FNetConstructionID id, AKRHologram* hologram );
	/** Destroy the pending hologram of a client serial, if there is one. */
	void RemovePendingConstructionHologram( FNetConstructionID id ) { RemovePendingConstructionHologramForLightweight( id.Client_ID ); }
	void RemovePendingConstructionHologramForLightweight( uint16 clientID );
	/** Destroys all pending holograms of a build gun that ends play, because the server answers a request through the gun that sent it. */
	void RemovePendingConstructionHologramsOf( const AKRBuildGun& buildGun );

	/** Called in place of AddBuildable by a buildable that begins play inside a blueprint designer. */
	void OnDesignerBuildableSpawned( AKRBuildable* buildable );

	// --- Colours and customizations, in KRBuildableSubsystem_Colors.cpp ---

	/** Returns a colour slot; slot 0 for an index past the end. */
	UFUNCTION( BlueprintPure, Category = "Color" )
	FFactoryCustomizationColorSlot GetColorSlot_Data( uint8 index ) const;
	/** Stores a colour slot and repaints the world over the next frames. The game state calls this; change slots through the game state. */
	void SetColorSlot_Data( uint8 index, FFactoryCustomizationColorSlot color );

	/** Sets the colours of the light slots, from which the lights of buildings take their colour. */
	void BuildableLightColorSlotsUpdated( const TArray<FLinearColor>& colorSlots );
	/** Returns the colour of a light slot; black for an index outside the slots. */
	UFUNCTION( BlueprintPure, Category = "Color" )
	FLinearColor GetBuildableLightColorSlot( int32 index ) const;
	const TArray<FLinearColor>& GetBuildableLightColorSlots() const { return mBuildableLightColorSlots; }
	UFUNCTION( BlueprintPure, Category = "Color" )
	int32 GetNumBuildableLightColorSlots() const { return mBuildableLightColorSlots.Num(); }

	/** Returns the collection that lists the customizations of a kind, or null. */
	UFUNCTION( BlueprintPure, Category = "Customization" )
	TSubclassOf<UKRFactoryCustomizationCollection> GetCollectionForCustomizationClass( TSubclassOf<UKRFactoryCustomizationDescriptor> descClass ) const;
	/** Returns the first entry of the swatch collection, or null. */
	TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> GetFirstSwatch() const;
	/** Returns the swatch for a colour slot of a save from before swatches; null outside 0 to 17. Content must have a swatch for each of those. */
	TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> GetMigrationSwatchForSlot( int32 slot );

	/** Shows a customization on an actor without storing it, until the preview is cleared. */
	void ApplyCustomizationPreview( IKRColorInterface* object, const FFactoryCustomizationData& data );
	/** Ends a preview and shows the actor's own customization again. */
	void ClearCustomizationPreview( IKRColorInterface* object );
	/** Ends a preview and leaves the actor looking as it does. */
	void ClearCustomizationPreviewNoApply( IKRColorInterface* object );
	void ClearAllCustomizationPreviews();

	// --- Rendering, in KRBuildableSubsystem_Rendering.cpp. A dedicated server keeps the same instances, although it draws nothing ---

	/** Hands each mesh proxy of the buildable to its instance manager. */
	void SetupColoredMeshInstances( AKRBuildable* buildable );
	/** Lets the buildable's production indicators follow its production status. */
	void SetupProductionIndicatorInstancing( AKRBuildable* buildable );

	/** Returns the manager for the proxy's mesh and override materials, creating it on first need. Null for a proxy without a mesh. */
	UKRColoredInstanceManager* GetColoredInstanceManager( UKRColoredInstanceMeshProxy* proxy );
	/** Returns the name that a mesh with the component's override materials has among the instance managers. */
	static FName GetMeshMapName( const UStaticMesh* mesh, const UMeshComponent* component );

	/** Multiplies the configured cull distances of all instance managers by a factor. With 0 or less, nothing is culled. */
	void UpdateBuildableCullDistances( float factor );
	/** Applies a changed "r.FactoryRenderFactor" to all worlds. */
	static void OnFactoryRenderFactorChanged();

	/** Chooses by the user option of this name whether the item renderer draws the items on conveyors, or the conveyors do. */
	UFUNCTION( BlueprintCallable, Category = "Conveyor" )
	void UpdateConveyorRenderType( FString optionName );

	/** Returns the moving track material for belts of a speed. Speeds that agree up to the first decimal share one. */
	UMaterialInstanceDynamic* GetConveyorBelTrackMaterialFromSpeed( float speed, UMaterialInterface* baseMaterial );
	static const FName MaterialParameter_ConveyorSpeed;

	/** Returns whether the class of instance is, or derives from, the class of base. */
	static bool IsBasedOn( const UMaterialInterface* instance, const UMaterial* base );

	/**
	 * Gives the effect actor that all buildings with this effect class share in this frame. If there is none yet, or with bForceSolo, spawns one,
	 * unless out_actor is set already. A null class stands for mDefaultBuildEffect.
	 */
	static void RequestBuildEffectActor( UObject* worldContext, AKRBuildEffectActor*& out_actor, TSubclassOf<AKRBuildEffectActor> effectClass,
		FTransform transform, AActor* instigator, bool bForceSolo = false );

	// Content may call these two; they do nothing.
	UFUNCTION( BlueprintCallable, Category = "Timelapse" )
	void PlayTimelapseEffect( int32 bucketIndex, bool reverse ) {}
	UFUNCTION( BlueprintCallable, Category = "Timelapse" )
	void SetTimelapseBucketHidden( int32 bucketIndex, bool hidden ) {}

	// --- Saves, in KRBuildableSubsystem_Colors.cpp ---

	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	/** Migrates the colour slots of old saves, adds those that the game has gained since, and hands them to the game state. */
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override {}
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// --- Events ---

	/** Broadcast by BeginSpawnBuildable with the unfinished buildable. */
	UPROPERTY( BlueprintAssignable, Category = "Buildable" )
	FOnBuildableConstructedGlobal BuildableConstructedGlobalDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Buildable" )
	FOnBuildableAdded mBuildableAddedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Buildable" )
	FOnBuildableRemoved mBuildableRemovedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Buildable" )
	FOnOccluderBuildingConstructed mOnOccluderBuildingAdded;

	UPROPERTY( BlueprintAssignable, Category = "Buildable" )
	FOnOccluderBuildingRemoved mOnOccluderBuildingRemoved;

	/** Broadcast with the index of a colour slot that has changed. */
	UPROPERTY( BlueprintAssignable, Category = "Color" )
	FOnColorChanged mOnColorIndexChanged;

	UPROPERTY( BlueprintAssignable, Category = "Color" )
	FOnBuildableLightColorSlotsUpdated mOnBuildableLightColorSlotsUpdated;

	// --- Settings ---

	/** The kinds of buildings on which the build gun's paint state previews a skin. */
	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TArray<TSubclassOf<AKRBuildable>> mPreviewSkinsOnBuildablesList;

	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	TSubclassOf<AKRBuildEffectActor> mDefaultBuildEffect;

	/** The number of slots for shards that raise a factory's potential, unless its class has a number of its own. */
	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	int32 mDefaultPotentialShardSlots = 3;

	/** The capacity of a factory's slot for production boost shards, unless its class has one of its own. */
	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	int32 mDefaultProductionShardSlotSize = 4;

	/** The squared distance beyond which a building may drop its details. */
	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	float mSqDistanceForDetailCleanup = 10000000.f;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRProjectAssembly> mProjectAssemblyActor;

private:
	/** Removes the pending hologram that a client has shown for the buildable. */
	void RemovePendingHologramOf( const AKRBuildable& buildable );

	/** Repaints some of the buildables and vehicles in each frame after a colour slot has changed. */
	void TickRecolourSweep();
	TConstArrayView<TSubclassOf<UKRFactoryCustomizationDescriptor>> GetSwatchCollection() const;
	void FillSwatchMigrationMap();
	void SetLegacyColorSlotDefaults();
	void MigrateLegacyColorSlots( int32 saveVersion );

	AActor& GetOrSpawnInstancesActor();
	void BindConveyorRenderOption();

	void SubmitStructurePlacedTelemetry( const UClass& buildableClass ) const;
	void SortByRegistration( TArrayView<AKRBuildable*> buildables ) const;

	/** Takes over a changed number of worker groups. */
	void ApplyTickOptions( const FFactoryTickOptions& options );
	void TickFactoryBuildings( float deltaTime, const FFactoryTickOptions& options );
	void MigratePendingChains();
	void TickClientChains( float deltaTime, const FFactoryTickOptions& options );
	void TickConveyorGroups( float deltaTime, const FFactoryTickOptions& options );
	static void TickConveyorGroup( const FConveyorTickGroup& group, float deltaTime );

	void AddFactoryBuilding( AKRBuildable* building );
	void RemoveFactoryBuilding( AKRBuildable* building );
	/** Forms the units around the buildings whose links have changed. */
	void UpdateFactoryTickUnits();

	/** Adds the conveyor to the runs that it is linked to, either of which may be null. */
	void JoinConveyorGroups( AKRBuildableConveyorBase* conveyor, FConveyorTickGroup* upstream, FConveyorTickGroup* downstream );
	/** Deletes a run and lets its conveyors, except leftOut, form runs anew by their links. */
	void RegroupConveyors( int32 bucketID, const AKRBuildableConveyorBase* leftOut );
	void DeleteConveyorGroup( int32 bucketID );
	/** Has the chain actor, which may be null, give back its items; then destroys it and lets the conveyors forget it. */
	static void DissolveChainActor( AKRConveyorChainActor* chainActor, TConstArrayView<AKRBuildableConveyorBase*> conveyors );
	void UpdateSharedBuildable( FConveyorTickGroup& group );
	void ForgetSharedBuildable( AKRBuildable* buildable );

	UPROPERTY( EditAnywhere, Category = "Factory" )
	FFactoryTickFunction mFactoryTickFunction;

	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	TArray<FDistanceBasedTickRate> mDistanceBasedTickRate;

	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	float mDistanceConsideredClose = 15000.f;

	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	int32 mNumFactoriesNeededForCloseCheck = 5;

	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	bool mFactoryOptimizationEnabled = true;

	/** Holds the instanced meshes of the buildings. */
	UPROPERTY( Transient )
	TObjectPtr<AActor> mBuildableInstancesActor;

	// The garbage collector need not walk these lists: an actor leaves them when it ends play.
	TKRIndexedArray<AKRBuildable*> mBuildables;
	TKRIndexedArray<AKRBuildableLightSource*> mLightSources;
	TKRIndexedArray<AKRBuildable*> mOccluderBuildings;
	TMap<const UClass*, int32> mBuildableClassCounts;
	FKRBuildableOctree mBuildableOctree;

	/** Numbers the buildables in the order of their registration, which the lists lose when one is removed. */
	TMap<const AKRBuildable*, uint64> mRegistrationNumbers;
	uint64 mNumRegistrations = 0;

	/** The number of worker groups into which a pass is divided. */
	int32 mFactoryTickGroupCount = 1;

	TKRIndexedArray<AKRBuildable*> mFactoryBuildings;
	/** The unit of the factory building with the same index; null for a building that ticks alone. */
	TArray<TSharedPtr<FFactoryTickUnit>> mFactoryTickUnits;
	/** The buildings whose unit may have changed since the last sub-step. */
	TArray<TWeakObjectPtr<AKRBuildable>> mRelinkedBuildings;

	TArray<TUniquePtr<FConveyorTickGroup>> mConveyorTickGroup;
	/** The runs that wait for a chain actor. A run that is deleted meanwhile leaves a null entry. */
	TArray<FConveyorTickGroup*> mPendingChainMigrationGroups;
	/** Divides the runs among the tasks of the conveyor pass. */
	TUniquePtr<FConveyorWorkerLists> mConveyorWorkerLists;

	TKRIndexedArray<AKRConveyorChainActor*> mConveyorChainActors;
	/** The chain actors of each task of a client's chain pass. */
	TArray<TArray<AKRConveyorChainActor*>> mGroupedConveyorChainActors;
	bool mChainActorGroupsDirty = true;

	/** The serial numbers that were given last. */
	FNetConstructionID mLastNetConstructionID;

	/** This client's pending holograms, by their client serial. */
	UPROPERTY( Transient )
	TMap<uint16, TObjectPtr<AKRHologram>> mPendingConstructionHolograms;

	UPROPERTY( SaveGame, EditDefaultsOnly, Category = "Color" )
	TArray<FFactoryCustomizationColorSlot> mColorSlots_Data;

	// The colour slots as the oldest saves hold them, and as later ones do. They are only read by the migration.
	static constexpr int32 NumLegacyColorSlots = 18;
	UPROPERTY( SaveGame )
	FColor mColorSlotsPrimary[ NumLegacyColorSlots ];
	UPROPERTY( SaveGame )
	FColor mColorSlotsSecondary[ NumLegacyColorSlots ];
	UPROPERTY( SaveGame )
	TArray<FLinearColor> mColorSlotsPrimary_Linear;
	UPROPERTY( SaveGame )
	TArray<FLinearColor> mColorSlotsSecondary_Linear;

	TArray<FLinearColor> mBuildableLightColorSlots;

	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TArray<TSubclassOf<UKRFactoryCustomizationCollection>> mCustomizationCollectionClasses;

	UPROPERTY( Transient )
	TMap<int32, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch>> mSlotToSwatchDescMigrationMap;

	/** The actors that show a preview in place of their own customization. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<AActor>> mPreviewingCustomizationsList;

	// The sweep that repaints the world. It walks snapshots, whose actors may be destroyed before their turn.
	bool mColorSlotsChanged = false;
	bool mRecolourSweepDone = true;
	int32 mRecolourBuildableIndex = 0;
	int32 mRecolourVehicleIndex = 0;
	TArray<TWeakObjectPtr<AActor>> mRecolourBuildables;
	TArray<TWeakObjectPtr<AActor>> mRecolourVehicles;

	/** The instance managers, by the name that GetMeshMapName gives. */
	UPROPERTY( Transient )
	TMap<FName, TObjectPtr<UKRColoredInstanceManager>> mColoredInstances;

	/** Draws indicator lights grouped by status. It is null unless content sets one: the machines' own indicators use mColoredInstances. */
	UPROPERTY( Transient, BlueprintReadWrite, Category = "Rendering", meta = ( AllowPrivateAccess = "true" ) )
	TObjectPtr<UKRProductionIndicatorInstanceManager> mProductionIndicatorInstanceManager;

	/** The track materials, by ten times the speed of the belt. */
	UPROPERTY( Transient )
	TMap<int32, TObjectPtr<UMaterialInstanceDynamic>> mConveyorTrackSpeedToMaterial;

	/** The shared build effect actor that was spawned last for each class. */
	UPROPERTY( Transient )
	TMap<TSubclassOf<AKRBuildEffectActor>, TObjectPtr<AKRBuildEffectActor>> mBuildEffectActorMap;

	/** The value of "r.FactoryRenderFactor" that was applied last. */
	static float mFactoryRenderFactor;
};
