#pragma once

#include "Buildables/KRClearanceData.h"
#include "Engine/HitResult.h"
#include "Engine/TimerHandle.h"
#include "Factory/KRNetConstructionID.h"
#include "GameFramework/Actor.h"
#include "Hologram/KRConstructDisqualifier.h"
#include "Hologram/KRConstructionMessageInterface.h"
#include "Inventory/ItemAmount.h"

#include "KRHologram.generated.h"

class AKRBuildGun;
class AKRBuildable;
class AKRBuildableBlueprintDesigner;
class UAkComponent;
class UBoxComponent;
class UKRBuildGunModeDescriptor;
class UKRBuildGunStateBuild;
class UKRHologramBuildModeDescriptor;
class UKRInventoryComponent;
class UKRItemDescriptor;
class UKROutlineComponent;
class UKRRecipe;
class UMaterialInstance;
class UMaterialInterface;
class UPackageMap;
class UStaticMeshComponent;
struct FConstructHologramMessage;

/** The verdict on a placement that a hologram shows. */
UENUM( BlueprintType )
enum class EHologramMaterialState : uint8
{
	HMS_OK,
	HMS_WARNING,
	HMS_ERROR,
};

/** The group of holograms for which the build gun remembers one build mode. */
UENUM( BlueprintType )
enum class EHologramBuildModeCategory : uint8
{
	HBMC_ActorClass,
	HBMC_Architecture,
	HBMC_Pipe,
};

UENUM( BlueprintType )
enum class ENudgeFailReason : uint8
{
	NFR_Success,
	NFR_InvalidHologram,
	NFR_Disallowed,
	NFR_IllegalMove,
	NFR_ExceedMaxDistance,
};

/**
 * The preview that shows where something will stand once it is built, and that the server turns into the real thing.
 *
 * A builder has two: a local one, and one on the server that the other players see. A construct message copies the properties marked
 * CustomSerialization from the first into the second. A third kind, the pending copy, stands in on the client until the building arrives.
 *
 * In each frame the build gun calls ResetConstructDisqualifiers and PreHologramPlacement; then TryUpgrade, TrySnapToActor and
 * SetHologramLocationAndRotation until one has placed the hologram, or SetHologramNudgeLocation if it is locked; then PostHologramPlacement
 * and ValidatePlacementAndCost. Game thread only.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRHologram : public AActor, public IKRConstructionMessageInterface
{
	GENERATED_BODY()

public:
	AKRHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	/** Destroys a hologram that has no class to build, because content has spawned it like any other actor or has placed it in a map. */
	void PostInitializeComponents() override;
	/** Destroys this client's copy if its content lacks the building or the recipe, before any notify or BeginPlay needs them. */
	void PostNetReceive() override;
	void BeginPlay() override;
	void Destroyed() override;
	void SetActorHiddenInGame( bool newHidden ) override;
	/** Everybody but the builder receives the hologram of a build gun. That of a vehicle goes to all who are near. */
	bool IsNetRelevantFor( const AActor* realViewer, const AActor* viewTarget, const FVector& srcLocation ) const override;

	// --- Spawning ---

	/** Returns whether SpawnHologramFromRecipe can make a hologram of the recipe. Ask it first for a recipe that a client has named. */
	static bool CanSpawnHologramFromRecipe( TSubclassOf<UKRRecipe> recipe );

	/** Spawns the hologram of a recipe. Logs and returns null if its product is no build descriptor, or one that names no build class or no hologram. */
	UFUNCTION( BlueprintCallable, Category = "Hologram" )
	static AKRHologram* SpawnHologramFromRecipe(
		TSubclassOf<UKRRecipe> inRecipe, AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator = nullptr );

	/** Spawns a hologram and adds it to the parent's children. Returns null for a null recipe. */
	UFUNCTION( BlueprintCallable, Category = "Hologram" )
	static AKRHologram* SpawnChildHologramFromRecipe(
		AKRHologram* parent, FName hologramName, TSubclassOf<UKRRecipe> recipe, AActor* hologramOwner, FVector spawnLocation );

	/** Lets a subclass spawn its children. It is called before BeginPlay. */
	virtual void SpawnChildren( AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator ) {}

	/** Takes over the scroll rotation, and if asked the transform, of the hologram that this one replaces. */
	virtual void ReplaceHologram( AKRHologram* hologram, bool snapTransform );

	/** Sets the recipe, which may be done only once. */
	void SetRecipe( TSubclassOf<UKRRecipe> recipe );
	TSubclassOf<UKRRecipe> GetRecipe() const { return mRecipe; }
	/** Returns the recipe's product. The recipe must have exactly one. */
	TSubclassOf<UKRItemDescriptor> GetItemDescriptor() const;

	void SetBuildClass( TSubclassOf<AActor> buildClass ) { mBuildClass = buildClass; }
	/** Both return the class of the actor that the hologram builds. */
	UFUNCTION( BlueprintPure, Category = "Hologram" )
	TSubclassOf<AActor> GetBuildClass() const { return mBuildClass; }
	TSubclassOf<AActor> GetActorClass() const { return mBuildClass; }

	APawn* GetConstructionInstigator() const { return mConstructionInstigator; }

	/** Returns whether the hologram belongs to the build gun of a player at this machine. */
	bool IsLocalHologram() const;

	/** Returns the blueprint designer in which the hologram stands, or null in the open world. */
	AKRBuildableBlueprintDesigner* GetBlueprintDesigner() const { return mBlueprintDesigner; }
	void SetInsideBlueprintDesigner( AKRBuildableBlueprintDesigner* designer ) { mBlueprintDesigner = designer; }

	// --- Children ---

	/** Adds a child under a name that no other child has. */
	void AddChild( AKRHologram* child, FName name );
	const TArray<TObjectPtr<AKRHologram>>& GetHologramChildren() const { return mChildren; }
	AKRHologram* FindChildHologramByName( FName name ) const { return mChildrenNameLookupMap.FindRef( name ); }
	AKRHologram* GetParentHologram() const { return mParent; }
	FName GetNameWithinParent() const { return mHologramNameWithinParent; }

	/** A disabled child is hidden, and is neither validated, charged, sent nor built. */
	void SetDisabled( bool disabled );
	bool IsDisabled() const { return mIsDisabled; }

	// --- Placement, in KRHologram_Placement.cpp ---

	/** Makes actors of this class valid to aim at. Call it after BeginPlay, which resets the list. */
	UFUNCTION( BlueprintCallable, Category = "Hologram" )
	void AddValidHitClass( TSubclassOf<AActor> validClass ) { mValidHitClasses.AddUnique( validClass ); }

	/** Returns whether the hologram can be placed at a hit. Buildings and vehicles must be of a valid hit class. */
	virtual bool IsValidHitResult( const FHitResult& hitResult ) const;
	virtual void OnInvalidHitResult() {}

	virtual void PreHologramPlacement( const FHitResult& hitResult );
	/** Places the hologram so that it replaces the hit building. Returns false if it cannot. */
	virtual bool TryUpgrade( const FHitResult& hitResult ) { return false; }
	/** Snaps the hologram to the hit actor. Returns false if it cannot. */
	virtual bool TrySnapToActor( const FHitResult& hitResult ) { return false; }
	/** Places the hologram freely. */
	virtual void SetHologramLocationAndRotation( const FHitResult& hitResult ) {}
	virtual void PostHologramPlacement( const FHitResult& hitResult );

	/** Corrects a proposed placement for the ground below it. */
	virtual void AdjustForGround( FVector& out_location, FRotator& out_rotation ) {}
	virtual float GetHologramHoverHeight() const { return 0.f; }
	virtual void OnHologramTransformUpdated() {}

	/** Returns the actor that the hologram replaces, or null. */
	virtual AActor* GetUpgradedActor() const { return nullptr; }

	/** Advances the build step. Returns true if the placement is complete and may be built. */
	virtual bool DoMultiStepPlacement( bool isInputFromARelease ) { return true; }
	virtual bool CanTakeNextBuildStep() const { return CanConstruct(); }
	/** Lets a subclass answer the reset input. Returns false if the build gun should handle it. */
	virtual bool HandleReset() { return false; }

	UFUNCTION( BlueprintPure, Category = "Hologram" )
	virtual bool IsChanged() const { return mIsChanged; }
	void SetIsChanged( bool isChanged ) { mIsChanged = isChanged; }

	virtual void SetSnapToGuideLines( bool isEnabled ) { mSnapToGuideLines = isEnabled; }
	void SetUseAutomaticClearanceSnapping( bool isEnabled ) { mUseAutomaticClearanceSnapping = isEnabled; }
	bool UsesBuildClearanceOverlapSnapping() const { return mUseBuildClearanceOverlapSnapp; }

	/** Plays the snap sound if the builder is at this machine. */
	void OnSnap();

	UFUNCTION( Client, Reliable )
	void Client_PlaySnapSound();

	/** Returns how far the build gun reaches while it holds this hologram; negative for the gun's own range. */
	UFUNCTION( BlueprintNativeEvent, Category = "Hologram" )
	float GetBuildGunRangeOverride() const;

	virtual bool ShouldBuildGunHitWireMeshes() const { return false; }

	// --- Build modes ---

	/** Appends the modes that the player can choose from. */
	UFUNCTION( BlueprintNativeEvent, Category = "Hologram|Build Mode" )
	void GetSupportedBuildModes( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const;

	virtual void OnBuildModeChanged( TSubclassOf<UKRHologramBuildModeDescriptor> buildMode ) {}

	UFUNCTION( BlueprintPure, Category = "Hologram|Build Mode" )
	bool IsCurrentBuildMode( TSubclassOf<UKRHologramBuildModeDescriptor> buildMode ) const;

	UFUNCTION( BlueprintPure, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRHologramBuildModeDescriptor> GetDefaultBuildGunMode() const { return mDefaultBuildMode; }

	UFUNCTION( BlueprintPure, Category = "Hologram|Build Mode" )
	EHologramBuildModeCategory GetBuildModeCategory() const { return mBuildModeCategory; }

	/** Returns whether one placement can build a whole row. */
	UFUNCTION( BlueprintPure, Category = "Hologram|Build Mode" )
	virtual bool CanBeZooped() const { return false; }

	// --- Rotation, in KRHologram_Placement.cpp. All angles are in degrees. ---

	virtual void Scroll( int32 delta );
	/** Turns the hologram by delta steps. The step must be above 0, and is used only if the hologram has none of its own. */
	virtual void ScrollRotate( int32 delta, int32 step );

	/** Returns the hologram's own step; 0 for none. */
	UFUNCTION( BlueprintPure, Category = "Hologram" )
	virtual int32 GetRotationStep() const { return 0; }

	/** Returns the yaw that the player has chosen, also while the scroll rotation is another angle. */
	int32 GetScrollRotateValue() const { return mYawBeforeAngleStep.Get( mScrollRotation ); }
	/** Sets the scroll rotation of the hologram and of all its children. */
	void SetScrollRotateValue( int32 rotateValue );
	/** Adds degrees to the yaw of the hologram and of all its children. */
	void AddScrollRotation( int32 degrees );

	/**
	 * Returns baseAngle plus the scroll rotation, rounded to a whole number of steps from baseAngle, between -180 and 180.
	 * With onlyUseBaseForAlignment, baseAngle is not added and only decides where the steps lie.
	 */
	float ApplyScrollRotationTo( float baseAngle, bool onlyUseBaseForAlignment = false ) const;

	/** Derives the scroll rotation from the actor's rotation, after somebody else has set that. */
	virtual void UpdateRotationValuesFromTransform();

	// --- Locking and nudging, in KRHologram_Placement.cpp ---

	/** Locks or unlocks the hologram and its children. Locking starts from the present location, with no offset. */
	UFUNCTION( BlueprintCallable, Category = "Hologram|Nudge" )
	void LockHologramPosition( bool lock );

	UFUNCTION( BlueprintCallable, Category = "Hologram|Nudge" )
	void ToggleHologramPositionLock() { LockHologramPosition( !mIsHologramLocked ); }

	UFUNCTION( BlueprintPure, Category = "Hologram|Nudge" )
	virtual bool CanLockHologram() const { return mCanLockHologram; }

	UFUNCTION( BlueprintPure, Category = "Hologram|Nudge" )
	bool IsHologramLocked() const { return mIsHologramLocked; }

	UFUNCTION( BlueprintPure, Category = "Hologram|Nudge" )
	FVector GetHologramLockLocation() const { return mHologramLockLocation; }

	UFUNCTION( BlueprintPure, Category = "Hologram|Nudge" )
	virtual bool CanNudgeHologram() const { return !mIsDisabled && mIsHologramLocked && mCanNudgeHologram; }

	/** Returns the length of one nudge. It is halved while the hologram snaps to guidelines. */
	UFUNCTION( BlueprintPure, Category = "Hologram|Nudge" )
	virtual float GetNudgeDistance() const;

	/** Returns the limit on each axis: mMaxNudgeDistance, or half the size of the first clearance box if that is more. */
	FVector GetMaxNudgeDistance() const;

	UFUNCTION( BlueprintPure, Category = "Hologram|Nudge" )
	FVector GetNudgeOffset() const { return mHologramNudgeOffset; }

	/** Sets the offset in world space, without a limit. Does nothing unless the hologram can be nudged. */
	UFUNCTION( BlueprintCallable, Category = "Hologram|Nudge" )
	void SetNudgeOffset( const FVector& offset );

	/** Adds an offset in world space, rounded to whole nudges. An axis on which it would pass the limit is left out. */
	UFUNCTION( BlueprintCallable, Category = "Hologram|Nudge" )
	ENudgeFailReason AddNudgeOffset( const FVector& offset );

	/** Nudges once, along the horizontal axis of the hologram that is nearest to the direction. */
	UFUNCTION( BlueprintCallable, Category = "Hologram|Nudge" )
	virtual ENudgeFailReason NudgeTowardsWorldDirection( const FVector& direction );

	/** Nudges once. The input's X points along the trace of the hit, and its Y to the right of it. */
	UFUNCTION( BlueprintCallable, Category = "Hologram|Nudge" )
	virtual ENudgeFailReason NudgeHologram( const FVector& nudgeInput, const FHitResult& hitResult );

	/** Returns the hologram that the nudge input should move. */
	UFUNCTION( BlueprintPure, Category = "Hologram|Nudge" )
	virtual AKRHologram* GetNudgeHologramTarget() { return this; }

	/** Moves the hologram and its children to their lock locations plus their offsets. */
	virtual void SetHologramNudgeLocation();

	// --- Validation and cost, in KRHologram_Placement.cpp ---

	/** Adds the disqualifiers of the hologram and its enabled children, and shows the verdict. It never removes one: reset them first. */
	void ValidatePlacementAndCost( UKRInventoryComponent* inventory );

	/** Returns whether all disqualifiers of the hologram and of its enabled children are soft. */
	UFUNCTION( BlueprintPure, Category = "Hologram" )
	bool CanConstruct() const;

	/** Records a reason why the hologram cannot be built, unless it is recorded already. */
	void AddConstructDisqualifier( TSubclassOf<UKRConstructDisqualifier> disqualifier ) { mConstructDisqualifiers.AddUnique( disqualifier ); }

	/** Appends the disqualifiers of the hologram and of its enabled children, each once. */
	UFUNCTION( BlueprintCallable, Category = "Hologram" )
	void GetConstructDisqualifiers( TArray<TSubclassOf<UKRConstructDisqualifier>>& out_constructResults ) const;

	/** Removes the disqualifiers of the hologram and of all its children. */
	void ResetConstructDisqualifiers();

	/** Returns the cost, with one entry for each item class. The children's costs are not multiplied by this hologram's multiplier. */
	virtual TArray<FItemAmount> GetCost( bool includeChildren ) const;
	TArray<FItemAmount> GetBaseCost() const;
	virtual int32 GetBaseCostMultiplier() const { return 1; }

	// --- Looks, in KRHologram_Placement.cpp ---

	/** Returns the verdict that follows from the present disqualifiers. */
	virtual EHologramMaterialState GetHologramMaterialState() const;
	/** Shows a verdict on the hologram and on all its children. */
	virtual void SetPlacementMaterialState( EHologramMaterialState state );
	EHologramMaterialState GetPlacementMaterialState() const { return mPlacementMaterialState; }

	/** Sets the visibility of every primitive component. Despite the name, true shows them. */
	UFUNCTION( BlueprintCallable, Category = "Hologram" )
	void HideHologram( bool bVisible );

	/** The tag of the meshes that look like the building. Only they show the verdict. */
	static const FName HOLOGRAM_MESH_TAG;

	// --- Clearance, in KRHologram_Clearance.cpp ---

	/** Appends the hologram's clearance boxes. The pointers are valid until the boxes change. */
	virtual void GetClearanceData( TArray<const FKRClearanceData*>& out_clearanceData ) const;

	/** Appends the actors whose clearance does not count against the hologram. */
	virtual void GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const;

	/** Tests one of the hologram's boxes, moved by locationOffset, against a box of another actor. Boxes may sink into each other by one centimetre. */
	virtual EClearanceOverlapResult TestClearanceOverlap( const FKRClearanceData& clearanceData, const FKRClearanceData& otherClearanceData, AActor* otherActor,
		const FVector& locationOffset = FVector::ZeroVector ) const;

	virtual TSubclassOf<UKRConstructDisqualifier> GetConstructDisqualifierFromClearanceOverlap(
		const EClearanceOverlapResult& overlapResult, AActor* otherActor ) const;

	/** Called by the build gun when a building enters or leaves the clearance detector. */
	virtual void OnNearbyBuildableOverlapBegin( AKRBuildable* buildable );
	virtual void OnNearbyBuildableOverlapEnd( AKRBuildable* buildable );

	// --- The construct message, in KRHologram_Message.cpp ---

	/** Writes the placement into the message's payload, for the connection of the package map. */
	void WriteConstructMessage( FConstructHologramMessage& out_message, UPackageMap* packageMap );

	/**
	 * Takes the placement of a client's message, on the server. The message's UpgradeActor must be resolved already.
	 * It may add disqualifiers, so reset them before this call and not after it.
	 *
	 * @return false if the message is malformed. Nothing may then be validated or built, and the sender should be disconnected.
	 */
	[[nodiscard]] bool ReadConstructMessage( const FConstructHologramMessage& message, UPackageMap* packageMap );

	void PreConstructMessageSerialization() override;
	/** Serializes the enabled children and the marked properties. The archive must be an FKRHologramConstructionArchive. */
	void SerializeConstructMessage( FArchive& ar, FNetConstructionID id ) override;
	/** Moves the hologram and its enabled children to where the message says, and shows them. */
	void PostConstructMessageDeserialization() override;

	/** How many levels of children a message may have below its hologram. */
	static constexpr int32 MaxChildDepth = 8;

	// --- Construction, in KRHologram_Message.cpp ---

	/** Builds what the hologram shows, on the server. What its children build is appended to out_children. */
	virtual AActor* Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID ) { return nullptr; }

	/** Returns whether a client shows a copy of the hologram until the server has built it. */
	virtual bool CanSpawnPendingConstructionHologram() const { return true; }
	/** Turns this hologram into such a copy. It is removed after a minute if the server never answers. */
	virtual void SetupPendingConstructionHologram( AKRHologram* from );
	void SetConstructionID( FNetConstructionID id ) { mConstructionID = id; }

protected:
	// --- What a subclass says about construct messages, in KRHologram_Message.cpp ---

	/** Returns the hologram class that a child of this name must have; null if there can be no such child. A message with any other child is malformed. */
	virtual TSubclassOf<AKRHologram> GetAllowedChildClass( FName childName ) const { return nullptr; }

	/** Returns false if the marked properties that were just read are of no use, which makes the message malformed. All numbers are finite. */
	virtual bool AreConstructMessageValuesValid() const { return true; }

	/** Brings the marked properties that were just read into their limits, before their notifies run. All numbers are finite. It also runs after a failed read. */
	virtual void LimitConstructMessageValues();

	/**
	 * Replaces the hologram's own upgrade target with that of a message, which may be null. Children are always given null.
	 * An override accepts only what its TryUpgrade would, whatever the aim, the input and the build step, and takes its location from the target.
	 *
	 * @return false if the target is refused, which disqualifies the placement.
	 */
	virtual bool TakeUpgradeTargetFromMessage( AActor* target ) { return target == nullptr; }

	// --- Placement, in KRHologram_Placement.cpp ---

	virtual bool IsValidHitActor( AActor* hitActor ) const;
	virtual void CheckValidPlacement();
	/**
	 * Returns whether exactly what the hologram would build stands there already, turned and shaped the same way. This refuses a second click, and applies
	 * to buildings that need no room of their own, too.
	 */
	virtual bool IsAlreadyBuilt() const { return false; }
	/** Adds UKRCDUnaffordable unless the inventory and the central storage together cover the cost. A null inventory affords nothing. */
	virtual void CheckCanAfford( UKRInventoryComponent* inventory );

	/** Returns the frame in which nudges are rounded and limited. */
	virtual FTransform GetNudgeSpaceTransform() const { return GetActorTransform(); }
	/** Nudges once, along the forward or the right axis of a frame, whichever is nearer to the direction. */
	ENudgeFailReason NudgeAlongNearestAxis( const FVector& direction, const FQuat& frame );

	/** Begins a build step in which the scroll rotation is the tilt or the roll of a part, and starts with this angle. */
	void BeginAngleStep( int32 angle );

	/** Brings an angle in degrees into the range of the scroll rotation, -180 to 180. */
	static int32 WrapScrollRotation( int64 degrees );

	/** Returns the blueprint designer that contains a location, or null. */
	AKRBuildableBlueprintDesigner* FindBlueprintDesignerAt( const FVector& location ) const;

	/** Return the build gun that owns the hologram, and that gun's build state; else null. The state has a hologram before it begins. */
	AKRBuildGun* GetOwningBuildGun() const;
	UKRBuildGunStateBuild* GetOwningBuildState() const;

	// --- Clearance, in KRHologram_Clearance.cpp ---

	virtual void InitializeClearanceData();
	virtual void PostInitializeClearanceData();
	/** Creates the clearance detector, or fits it to changed clearance data. */
	void SetupClearanceDetector();

	/** Adds a disqualifier for each actor in the way, as if the hologram stood locationOffset from where it does. */
	virtual void CheckClearance( const FVector& locationOffset );
	/** Outlines the actor for the builder according to the result. */
	virtual void OnClearanceOverlapResultChanged( AActor* otherActor, EClearanceOverlapResult result );
	/** Returns whether the actor is what the hologram would build at that offset. */
	virtual bool IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const { return false; }
	virtual bool CanIntersectWithDesigner( AKRBuildableBlueprintDesigner* designer ) const;

	// --- Looks, in KRHologram_Components.cpp ---

	/** Copies the components of the build class, each through SetupComponent. */
	void SetupComponents();

	/** Copies, attaches and registers one component of the build class. Returns null to leave it out, with all that is attached to it. */
	virtual USceneComponent* SetupComponent(
		USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName );

	/** Creates a movable copy of a component, which does not replicate. The caller attaches and registers it. */
	template<class T> T* DuplicateComponent( USceneComponent* attachParent, T* templateComponent, const FName& componentName )
	{
		return static_cast<T*>( DuplicateSceneComponent( *templateComponent, componentName ) );
	}

	/** Creates a hologram mesh for each abstract instance of the build class. The caller keeps them. */
	virtual TArray<UStaticMeshComponent*> SpawnLightWeightInstanceData( USceneComponent* attachParent );

	/** These three change the meshes that have HOLOGRAM_MESH_TAG. */
	virtual void SetMaterial( UMaterialInterface* material );
	virtual void SetMaterialState( EHologramMaterialState state );
	virtual uint8 GetStencilForHologramMaterialState( EHologramMaterialState state ) const;

	UFUNCTION()
	void OnRep_PlacementMaterialState() { SetMaterialState( mPlacementMaterialState ); }

	virtual void OnPendingConstructionHologramTimeout();

	FTimerHandle mPendingConstructionTimeoutHandle;

	UPROPERTY()
	TArray<TSubclassOf<AActor>> mValidHitClasses;

	UPROPERTY( Replicated )
	TSubclassOf<UKRRecipe> mRecipe;

	UPROPERTY()
	TObjectPtr<UAkComponent> mLoopSound;

	UPROPERTY()
	TArray<FKRClearanceData> mClearanceData;

	/** The box that shows the combined clearance; null if there is none. */
	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> mClearanceSnapMeshVisualization;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	bool mCreateClearanceSnapMeshVisualization = true;

	/** The last result for each actor nearby that has clearance boxes. */
	UPROPERTY()
	TMap<TObjectPtr<AActor>, EClearanceOverlapResult> mCachedClearanceOverlapResults;

	/** A generous box around the hologram, through which the build gun finds the buildings nearby. */
	UPROPERTY()
	TObjectPtr<UBoxComponent> mClearanceDetector;

	/** The buildings in the detector, in the order of their arrival. */
	UPROPERTY()
	TArray<TObjectPtr<AKRBuildable>> mNearbyBuildables;

	/** The meshes that stand for the abstract instances of the build class. */
	UPROPERTY()
	TArray<UStaticMeshComponent*> mGeneratedAbstractComponents;

	bool mSnapToGuideLines = false;

	/** In degrees, from -180 to 180. This is a yaw until BeginAngleStep. */
	UPROPERTY( Replicated, CustomSerialization )
	int32 mScrollRotation = 0;

	/** Set since BeginAngleStep. */
	TOptional<int32> mYawBeforeAngleStep;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	EHologramBuildModeCategory mBuildModeCategory = EHologramBuildModeCategory::HBMC_ActorClass;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRHologramBuildModeDescriptor> mDefaultBuildMode;

	UPROPERTY( ReplicatedUsing=OnRep_PlacementMaterialState )
	EHologramMaterialState mPlacementMaterialState = EHologramMaterialState::HMS_OK;

	UPROPERTY()
	TObjectPtr<UMaterialInstance> mValidPlacementMaterial;

	UPROPERTY()
	TObjectPtr<UMaterialInstance> mInvalidPlacementMaterial;

	/** The children, in the order in which they were added, and by their names. */
	UPROPERTY()
	TArray<TObjectPtr<AKRHologram>> mChildren;

	UPROPERTY()
	TMap<FName, TObjectPtr<AKRHologram>> mChildrenNameLookupMap;

	UPROPERTY()
	TObjectPtr<AKRHologram> mParent;

	FName mHologramNameWithinParent;

	bool mUseSimplifiedHologramMaterial = false;

	/** The request that a pending copy stands for. */
	FNetConstructionID mConstructionID;

	UPROPERTY( Replicated )
	TSubclassOf<AActor> mBuildClass;

	/** Whether the hologram can snap beside the clearance boxes of buildings. It then shows its own box while it snaps to guidelines. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	bool mUseBuildClearanceOverlapSnapp = false;

	/** The player's choice to snap to clearance boxes without holding the guideline input. */
	bool mUseAutomaticClearanceSnapping = false;

	UPROPERTY()
	TArray<TSubclassOf<UKRConstructDisqualifier>> mConstructDisqualifiers;

	UPROPERTY( CustomSerialization )
	TObjectPtr<AKRBuildableBlueprintDesigner> mBlueprintDesigner;

	/** Whether the hologram may overlap a designer while it stands on the designer's perimeter. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	bool mAllowEdgePlacementInDesignerEvenOnIntersect = false;

	bool mCanBePlacedInBlueprintDesigner = false;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Nudge" )
	bool mCanLockHologram = true;

	bool mIsHologramLocked = false;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Nudge" )
	bool mCanNudgeHologram = false;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Nudge" )
	float mDefaultNudgeDistance = 100.f;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Nudge" )
	float mMaxNudgeDistance = 800.f;

	/** In world space, from the lock location. */
	UPROPERTY( CustomSerialization )
	FVector mHologramNudgeOffset = FVector::ZeroVector;

	UPROPERTY( CustomSerialization )
	FVector mHologramLockLocation = FVector::ZeroVector;

	/** The pawn on whose behalf the hologram builds. */
	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<APawn> mConstructionInstigator;

	UPROPERTY( CustomSerialization )
	bool mIsDisabled = false;

	UPROPERTY( Replicated )
	bool mIsChanged = false;

	/** The actor's location and rotation, as the construct message carries them. */
	UPROPERTY( CustomSerialization )
	FVector mConstructionPosition = FVector::ZeroVector;

	UPROPERTY( CustomSerialization )
	FRotator mConstructionRotation = FRotator::ZeroRotator;

private:
	/** Call a function for each child that is alive, for each that is also enabled, or for this hologram and all that live below it. */
	void ForEachChild( TFunctionRef<void( AKRHologram& )> function ) const;
	void ForEachEnabledChild( TFunctionRef<void( AKRHologram& )> function ) const;
	void ForEachInTree( TFunctionRef<void( AKRHologram& )> function );

	USceneComponent* DuplicateSceneComponent( USceneComponent& templateComponent, FName componentName );
	UKROutlineComponent* GetBuilderOutline() const;
	void CheckAllowedInBlueprintDesigner();

	// The steps of CheckClearance, in KRHologram_Clearance.cpp.
	TArray<AActor*> FindActorsAroundClearance( const TArray<const FKRClearanceData*>& ownBoxes, const FVector& locationOffset ) const;
	void ForgetClearanceResultsExceptFor( const TArray<AActor*>& actors );
	EClearanceOverlapResult CheckClearanceAgainst( AActor* actor, const TArray<FKRClearanceData>& otherBoxes, const TArray<const FKRClearanceData*>& ownBoxes,
		const TArray<FSphere>& ownSpheres, const FVector& locationOffset );

	// The steps of SerializeConstructMessage, in KRHologram_Message.cpp.
	void WriteChildren( FArchive& ar, FNetConstructionID id );
	void ReadChildren( FArchive& ar, FNetConstructionID id );
	/** Returns the child of this name and recipe, and spawns it if need be. Logs and returns null if the hologram can have no such child. */
	AKRHologram* FindOrSpawnSentChild( FName name, TSubclassOf<UKRRecipe> recipe );
	/** Puts a new child in the place of an old one, also in the properties of a subclass, and destroys the old one. */
	void ReplaceChild( AKRHologram& oldChild, AKRHologram& newChild );
};
