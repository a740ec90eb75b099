#pragma once

#include "AbstractInstanceInterface.h"
#include "Buildables/KRAttachmentPoint.h"
#include "Buildables/KRClearanceInterface.h"
#include "Buildables/KRColorInterface.h"
#include "Buildables/KRDismantleInterface.h"
#include "Buildables/KRFactoryClipboard.h"
#include "Character/KRUseableInterface.h"
#include "Factory/KRFactoryCustomization.h"
#include "Factory/KRFactoryTickFunction.h"
#include "Factory/KRNetConstructionID.h"
#include "GameFramework/Actor.h"
#include "Inventory/InventoryStack.h"
#include "Inventory/ItemAmount.h"
#include "Rendering/KROutlineColor.h"
#include "Save/KRSaveInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "World/KRRainOcclusionTypes.h"
#include "KRBuildable.generated.h"

class AKRBlueprintProxy;
class AKRBuildEffectActor;
class AKRBuildableBlueprintDesigner;
class AKRCharacterPlayer;
class AKRDecorationTemplate;
class AKRHologram;
class AKRPlayerController;
class FDebugDisplayInfo;
class UCanvas;
class UKRBuildableSparseDataObject;
class UKRCircuit;
class UKRCircuitConnectionComponent;
class UKRFactoryConnectionComponent;
class UKRInteractWidget;
class UKRMaterialEffect_Build;
class UKRRecipe;
class UKRSwatchGroup;
class UMeshComponent;
class UStaticMesh;
class UStaticMeshComponent;
enum class EProductionStatus : uint8;
struct FRuntimeBuildableInstanceData;

DECLARE_MULTICAST_DELEGATE_OneParam( FProductionStatusChanged, EProductionStatus );

/**
 * The base class of every building that a player can place.
 *
 * Spawn one with AKRBuildableSubsystem::BeginSpawnBuildable. It registers with that subsystem when it begins play, and leaves when it is destroyed.
 * The Factory_ functions and the grab estimates run on the workers of the factory tick; everything else belongs to the game thread.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildable : public AActor,
									 public IKRDismantleInterface,
									 public IKRSaveInterface,
									 public IKRColorInterface,
									 public IKRUseableInterface,
									 public IKRFactoryClipboardInterface,
									 public IAbstractInstanceInterface,
									 public IKRClearanceInterface
{
	GENERATED_BODY()

public:
	AKRBuildable( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Serialize( FArchive& ar ) override;
	void PostLoad() override;
	void OnConstruction( const FTransform& transform ) override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	/**
	 * A building that is hidden only until its build effect ends stays relevant, so that clients can play the effect too. A dismantled one is relevant only
	 * for the player who has built it: his preview of it goes when it arrives. Clients that know it hear of its end in any case.
	 */
	bool IsNetRelevantFor( const AActor* realViewer, const AActor* viewTarget, const FVector& srcLocation ) const override;

	/** Draws the state of every item port if the category "FactoryConnections" is switched on. */
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) override;

	// The factory tick

	/** Returns whether the building takes part in the factory tick. The answer must not change while the building is registered. */
	virtual bool ShouldRegisterToFactoryTickGroup() const { return mFactoryTickFunction.bCanEverTick; }

	/** Calls Factory_Tick, unless only viewports tick, the building is being destroyed or it has no world. */
	void TickFactory( float deltaTime, ELevelTick tickType );

	/** Advances the building by one sub-step. Runs on a worker: it may touch only the building's own state and what its ports lead to. */
	virtual void Factory_Tick( float deltaTime );

	/** Lets content do work in every sub-step. A class that answers this event joins the factory tick. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Buildable|Factory" )
	void Factory_ReceiveTick( float deltaTime );

	/** Appends the items that a forwarding output could hand out now, without removing them. A null type means any item. */
	UFUNCTION( BlueprintNativeEvent, Category = "Buildable|Factory" )
	bool Factory_PeekOutput( const UKRFactoryConnectionComponent* connection, TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type ) const;

	/** Takes one item from a forwarding output. out_OffsetBeyond is how far the item has already travelled past the output. */
	UFUNCTION( BlueprintNativeEvent, Category = "Buildable|Factory" )
	bool Factory_GrabOutput(
		UKRFactoryConnectionComponent* connection, FInventoryItem& out_item, float& out_OffsetBeyond, TSubclassOf<UKRItemDescriptor> type );

	/** Call the two events above, without the search for a content body when the class has none. The ports use these. */
	bool DispatchPeekOutput( const UKRFactoryConnectionComponent* connection, TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type ) const
	{
		return mHasScriptPeekOutput ? Factory_PeekOutput( connection, out_items, type ) : Factory_PeekOutput_Implementation( connection, out_items, type );
	}
	bool DispatchGrabOutput( UKRFactoryConnectionComponent* connection, FInventoryItem& out_item, float& out_OffsetBeyond, TSubclassOf<UKRItemDescriptor> type )
	{
		return mHasScriptGrabOutput ? Factory_GrabOutput( connection, out_item, out_OffsetBeyond, type )
									: Factory_GrabOutput_Implementation( connection, out_item, out_OffsetBeyond, type );
	}

	/**
	 * Returns whether a forwarding output has nothing to hand out now, and calls its linked input once it has. The input does not ask before.
	 * A class that overrides Factory_GrabOutput and promises such calls must override this too.
	 */
	virtual bool Factory_RequestCall( const UKRFactoryConnectionComponent& output ) { return false; }
	/** Calls Factory_RequestCall, unless a content body answers for the output. */
	bool DispatchRequestCall( const UKRFactoryConnectionComponent& output )
	{
		return !mHasScriptPeekOutput && !mHasScriptGrabOutput && Factory_RequestCall( output );
	}

	/** Returns how many items may be grabbed from this building in a step of this length. */
	virtual int32 MaxNumGrab( float deltaTime ) const { return 0; }
	/** Estimates MaxNumGrab without reading anything that another worker may be writing. */
	virtual int32 EstimatedMaxNumGrab_Threadsafe( float estimatedDeltaTime ) const { return 0; }

	/** Switches the ordinary tick of the actor and of all its components on or off. */
	void EnablePrimaryTickFunctions( bool enable );

	// Connections, in KRBuildable_Connections.cpp

	int32 GetNumFactoryConnections() const;
	uint8 GetNumFactoryOuputConnections() const;
	int32 GetNumPowerConnections() const;
	/** Returns the number of power connections that the building had when it began play. */
	uint8 GetNumPowerConnectionsCached() const { return mCachedNumPowerConnections; }

	// Saving and blueprints, in KRBuildable_Save.cpp

	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override { return !mIsDismantled && !mIsLightweightTemporary; }

	/** Called before and after the building is written to a blueprint. */
	virtual void PreSerializedToBlueprint();
	virtual void PostSerializedToBlueprint() {}
	/** Called after the building was read from a blueprint, into either the blueprint world or the game world. */
	virtual void PostSerializedFromBlueprint( bool isBlueprintWorld = false );

	/** Cuts every item, pipe and track link whose partner stands in another designer or does not point back. Power wires stay. */
	void BlueprintCleanUpFaultyConnectionHookups();

	/** Returns the designer that the building stands in, or null in the open world. */
	UFUNCTION( BlueprintPure, Category = "Buildable|Blueprint" )
	AKRBuildableBlueprintDesigner* GetBlueprintDesigner() const { return mBlueprintDesigner; }
	/** Places the building in a designer. Server only; it is a fault to call it once the building has begun play. */
	void SetInsideBlueprintDesigner( AKRBuildableBlueprintDesigner* designer );
	/** Unlike GetBlueprintDesigner, this is also right on a client that has not received the designer yet. */
	bool IsBuildableInsideBlueprintDesigner() const { return mReplicatedBuiltInsideBlueprintDesigner; }

	/** Returns the blueprint placement that the building belongs to, or null. */
	AKRBlueprintProxy* GetBlueprintProxy() const { return mBlueprintProxy; }
	void SetBlueprintProxy( AKRBlueprintProxy* proxy ) { mBlueprintProxy = proxy; }

	// Use, in KRBuildable_Use.cpp

	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	bool IsUseable_Implementation() const override { return mIsUseable; }
	void StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;
	void StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void RegisterInteractingPlayer_Implementation( AKRCharacterPlayer* player ) override;
	void UnregisterInteractingPlayer_Implementation( AKRCharacterPlayer* player ) override;

	/** Highlights the building while a player aims a wire at one of its connections. */
	virtual void StartIsLookedAtForConnection( AKRCharacterPlayer* byCharacter, UKRCircuitConnectionComponent* overlappingConnection );
	virtual void StopIsLookedAtForConnection( AKRCharacterPlayer* byCharacter );

	/** Returns the players who have the building's screen open. Server only. */
	const TArray<TObjectPtr<AKRCharacterPlayer>>& GetInteractingPlayers() const { return mInteractingPlayers; }
	/** Lets the interacting players follow a power connection that has left formerCircuit, which may be null, to the circuit that it is on now. */
	void MoveInteractingPlayersFromCircuit( UKRCircuit* formerCircuit );

	UFUNCTION( BlueprintPure, Category = "Buildable|Use" )
	TSubclassOf<UKRInteractWidget> GetInteractWidgetClass() const { return mInteractWidgetClass; }

	/** Closes every screen on this machine that shows this building. */
	void CloseAllInteractUIsWithBuildable() const;

	// Dismantling, in KRBuildable_Dismantle.cpp
	// A wire counts in the refund of the buildings at both its ends. So refund and dismantle one building at a time, and never sum the refunds first.

	bool CanDismantle_Implementation() const override;
	void GetDismantleRefund_Implementation( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const override;
	FVector GetRefundSpawnLocationAndArea_Implementation( const FVector& aimHitLocation, float& out_radius ) const override;
	void Dismantle_Implementation() override;
	void StartIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter ) override;
	void StopIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter ) override;
	FText GetDismantleDisplayName_Implementation( AKRCharacterPlayer* byCharacter ) const override { return mDisplayName; }
	void GetDismantleDependencies_Implementation( TArray<AActor*>& out_dismantleDependencies ) const override;

	/**
	 * Returns whether the building has been dismantled. It stays in the world for two more seconds, but can no longer be used, and is not saved. Only the server
	 * knows this. Code that also runs on clients asks FHologramHelpers::IsStanding.
	 */
	UFUNCTION( BlueprintPure, Category = "Buildable|Dismantle" )
	bool GetIsDismantled() const { return mIsDismantled; }
	/** Like GetIsDismantled, but is already true while a player's request to dismantle the building is under way. Nothing should be joined to it any more. */
	bool IsAboutToBeDismantled() const { return mIsDismantleRequested || mIsDismantled; }
	/** The build gun sets this on the machine that sends the request, and on the server before the first building of the request falls. */
	void SetIsDismantleRequested( bool isRequested ) { mIsDismantleRequested = isRequested; }

	/** Returns how many times the recipe's cost is refunded; a long belt, for example, cost its recipe several times. */
	virtual int32 GetDismantleRefundReturnsMultiplier() const { return 1; }
	/** Merges the build cost into out_returns. */
	void GetDismantleRefundReturns( TArray<FInventoryStack>& out_returns ) const;
	/** Merges the solid items of all inventories into out_returns. */
	virtual void GetDismantleInventoryReturns( TArray<FInventoryStack>& out_returns ) const;

	/** Lets content add to the refund. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Buildable|Dismantle" )
	void GetDismantleBlueprintReturns( TArray<FInventoryStack>& out_returns ) const;

	/** Makes the server destroy the building in two seconds, and keeps it replicating until then. */
	void TurnOffAndDestroy();

	/** Returns the building that this one is a part of, or null. */
	AActor* GetParentBuildableActor() const { return mParentBuildableActor; }
	void SetParentBuildableActor( AActor* parent ) { mParentBuildableActor = parent; }

	// Customization, in KRBuildable_Customization.cpp

	void SetCustomizationData_Implementation( const FFactoryCustomizationData& customizationData ) override
	{
		SetCustomizationData_Native( customizationData );
	}
	void SetCustomizationData_Native( const FFactoryCustomizationData& customizationData, bool replaceAll = false ) override;
	void ApplyCustomizationData_Implementation( const FFactoryCustomizationData& customizationData ) override
	{
		ApplyCustomizationData_Native( customizationData );
	}
	void ApplyCustomizationData_Native( const FFactoryCustomizationData& customizationData ) override;
	void StartIsAimedAtForColor_Implementation( AKRCharacterPlayer* byCharacter, bool isValid ) override;
	void StopIsAimedAtForColor_Implementation( AKRCharacterPlayer* byCharacter ) override;
	FFactoryCustomizationData GetCustomizationData_Implementation() override { return mCustomizationData; }
	FFactoryCustomizationData& GetCustomizationData_Native() override { return mCustomizationData; }
	TSubclassOf<UKRFactorySkinActorData> GetFactorySkinClass_Implementation() override { return GetFactorySkinClass_Native(); }
	TSubclassOf<UKRFactorySkinActorData> GetFactorySkinClass_Native() override { return mFactorySkinClass; }
	TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> GetActiveSkin_Implementation() override { return GetActiveSkin_Native(); }
	TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> GetActiveSkin_Native() override { return mCustomizationData.SkinDesc; }
	bool GetCanBeColored_Implementation() override { return mAllowColoring; }
	bool GetCanBePatterned_Implementation() override { return mAllowPatterning; }

	/** Stores a customization like SetCustomizationData_Native, but neither shows nor replicates it. Prepares a lightweight temporary. */
	void SetCustomizationDataLightweightNoApply( const FFactoryCustomizationData& customizationData, bool replaceAll = false );

	/** Gives the meshes the materials of a skin, or with null those of the class. A skin that mFactorySkinClass lacks is logged and changes nothing. */
	UFUNCTION( BlueprintCallable, Category = "Buildable|Customization" )
	void ApplySkinData( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin );

	/** Writes the floats of a customization to the meshes that draw themselves, and to the abstract instances. */
	UFUNCTION( BlueprintCallable, Category = "Buildable|Customization" )
	void ApplyMeshPrimitiveData( const FFactoryCustomizationData& customizationData );

	/** Hands the result of GetEmissivePower to the materials. */
	void ApplyHasPowerCustomData();

	UFUNCTION( BlueprintCallable, Category = "Buildable|Customization" )
	void FlagReevaluateMaterialOnColored() { mReevaluateMaterialOnColored = true; }

	/** Lets a subclass rebuild the mapping from materials to recipes. The base class has none. */
	virtual void ForceUpdateCustomizerMaterialToRecipeMapping( bool tryToSave ) {}

	/** Returns the swatch that the building gets when it has none: that of its swatch group, else its override, else the first of the collection. */
	TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> GetDefaultSwatchCustomizationOverride( const UObject* worldContext ) const;

	/** Returns how brightly the building's emissive materials shine: 1 with power, 0 without. */
	virtual float GetEmissivePower() { return 1.f; }

	/** Called when the customization was applied to the building's materials. */
	virtual void Native_OnMaterialInstancesUpdated() { OnMaterialInstancesUpdated(); }
	UFUNCTION( BlueprintImplementableEvent, Category = "Buildable|Customization" )
	void OnMaterialInstancesUpdated();

	UFUNCTION( BlueprintNativeEvent, Category = "Buildable|Customization" )
	void OnSkinCustomizationApplied( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin );

	// Instances, in KRBuildable_Visuals.cpp

	bool DoesContainLightweightInstances_Implementation() const override { return DoesContainLightweightInstances_Native(); }
	TArray<FInstanceData> GetActorLightweightInstanceData_Implementation() const override;
	FTransform GetLightweightInstanceActorTransform_Implementation() const override { return GetActorTransform(); }
	void PostLazySpawnInstances_Implementation() override { OnRep_CustomizationData(); }
	TArray<FInstanceHandle*> GetLightweightInstanceHandles() const override { return mInstanceHandles; }

	/** Creates the abstract instances through which the building is drawn and collides. */
	UFUNCTION( BlueprintNativeEvent, Category = "Buildable|Instances" )
	void SetupInstances( bool bInitializeHidden );
	UFUNCTION( BlueprintNativeEvent, Category = "Buildable|Instances" )
	void RemoveInstances();

	virtual void SetupInstances_Native( bool bInitializeHidden = false );
	virtual void RemoveInstances_Native();
	virtual bool DoesContainLightweightInstances_Native() const;

	/** Returns whether placed buildings of this class become lightweights. */
	virtual bool ManagedByLightweightBuildableSubsystem() const;
	/** Returns whether this actor is the temporary of a lightweight. */
	bool GetIsLightweightTemporary() const { return mIsLightweightTemporary; }

	/** Returns whether the building's pooled visuals start switched on. */
	virtual bool GetPoolHandleInitialState() const { return true; }

	/** Shows or hides the building's abstract instances. */
	void ToggleInstanceVisibility( bool visible );

	/** Hides or shows the building with all its visuals, and switches its collision off or on. Before BeginPlay it only logs a warning. */
	UFUNCTION( BlueprintCallable, Category = "Buildable" )
	void SetBuildableHiddenInGame( bool hide );

	/** Returns the mesh components that have "MainMesh" in their name. Once it has found any, it does not search again. */
	UFUNCTION( BlueprintCallable, Category = "Buildable" )
	const TArray<UMeshComponent*>& GetMainMeshes();

	// Lightweights and their temporaries, in KRBuildable_Lightweight.cpp

	/** Returns whether this building is of a class that the lightweight subsystem holds, and stands outside a designer. */
	bool ShouldConvertToLightweight() const { return mInstanceDataCDO && ManagedByLightweightBuildableSubsystem() && !mBlueprintDesigner; }

	/**
	 * Stores the building as a lightweight, and destroys the actor. A temporary is left as it is.
	 * Returns false if the building stays a full actor: in a designer, without a recipe, or if its class has no instances.
	 */
	bool HandleLightweightAddition();

	/** Begins the deferred spawn of an actor that is a temporary from the start, so that it never registers, saves or replicates. */
	static AKRBuildable* BeginSpawnLightweightTemporary( UWorld& world, TSubclassOf<AKRBuildable> buildableClass, const FTransform& transform );

	/** Makes the actor a temporary for the lightweight at index, and the owner of the lightweight's handles, so that hits on them resolve to it. */
	void SetIsLightweightTemporary( const TArray<FInstanceHandle*>& handles, int32 index );
	int32 GetLightweightRuntimeIndex() const { return mLightweightRuntimeIndex; }

	/** Takes over a lightweight's handles, customization, recipe and blueprint. The actor is not moved. */
	void StandInForLightweight( const FRuntimeBuildableInstanceData& lightweight, int32 index );
	/** Lets go of the lightweight's handles, customization and blueprint, and forgets what the build tools have done to the actor. */
	void StopStandingInForLightweight();

	/** A temporary that is selected for a multi-dismantle is not culled. */
	void SetIsQueuedForDismantle( bool isQueued ) { mIsQueuedForDismantle = isQueued; }
	bool GetIsQueuedForDismantle() const { return mIsQueuedForDismantle; }

	/** Makes a temporary copy each new customization to its lightweight, which replicates it. The build gun sets it on the server before it paints. */
	void SetIsPaintedByBuildGun( bool isPainted ) { mIsPaintedByBuildGun = isPainted; }

	// The decorator's significant components, in KRBuildable_Decorator.cpp: ladders and trigger boxes, which exist only while a player is near.

	/** Creates the components unless they exist, and keeps them for the controller, which may be null. Always returns true. */
	virtual bool CreateDecoratorSignificantComponents( AKRPlayerController* controller );
	/** Stops keeping the components for the controller, and removes them if no other controller keeps them. */
	void TryRemoveDecoratorSignificantComponents( AKRPlayerController* controller );
	virtual void RemoveDecoratorSignificantComponents();

	/** Create or give up the components for the first local player, if there is one. A client asks the server to do the same. */
	void AcquireDecoratorForLocalPlayer();
	void ReleaseDecoratorForLocalPlayer();

	// Clearance and attachment points, in KRBuildable_Placement.cpp

	void GetClearanceData_Implementation( TArray<FKRClearanceData>& out_data ) const override { out_data.Append( mClearanceData ); }
	void AddClearanceData( const FKRClearanceData& data ) { mClearanceData.Add( data ); }
	void AddClearanceData( const TArray<FKRClearanceData>& data ) { mClearanceData.Append( data ); }
	void ResetClearanceData() { mClearanceData.Empty(); }

	/** Returns the box around all clearance boxes, relative to the actor; an invalid box if there is none. */
	UFUNCTION( BlueprintPure, Category = "Buildable|Clearance" )
	FBox GetCombinedClearanceBox() const;

	/** Appends the building's attachment points. The pointers are valid until the points are created again. */
	virtual void GetAttachmentPoints( TArray<const FKRAttachmentPoint*>& out_points ) const;

	/** Fills out_points from the attachment point components of the decoration template and of owner, which is a building or its hologram. */
	void CreateAttachmentPointsFromComponents( TArray<FKRAttachmentPoint>& out_points, AActor* owner ) const;

	bool ShouldShowAttachmentPointVisuals() const { return mShouldShowAttachmentPointVisuals; }
	virtual bool ShouldBlockGuidelinePathForHologram( const AKRHologram* hologram ) const { return true; }
	virtual bool ShouldShowCenterGuidelinesForHologram( const AKRHologram* hologram ) const { return false; }

	// Construction and cost, in KRBuildable.cpp

	/** Returns the recipe that the building was built with, which decides its refund; null if it is unknown. */
	UFUNCTION( BlueprintPure, Category = "Buildable" )
	TSubclassOf<UKRRecipe> GetBuiltWithRecipe() const { return mBuiltWithRecipe; }
	/** Returns the first product of that recipe, or null. */
	UFUNCTION( BlueprintPure, Category = "Buildable" )
	TSubclassOf<UKRItemDescriptor> GetBuiltWithDescriptor() const;
	TSubclassOf<AKRBuildable> GetOriginalBuildableVariant() const { return mOriginalBuildableVariant; }
	FNetConstructionID GetNetConstructionID() const { return mNetConstructionID; }
	AActor* GetBuildEffectInstigator() const { return mBuildEffectInstignator; }

	// Clients receive these values only once, so set them before the spawn is finished.
	void SetBuiltWithRecipe( TSubclassOf<UKRRecipe> recipe ) { mBuiltWithRecipe = recipe; }
	void SetOriginalBuildableVariant( TSubclassOf<AKRBuildable> variant ) { mOriginalBuildableVariant = variant; }
	void SetNetConstructionID( FNetConstructionID id ) { mNetConstructionID = id; }

	/** Returns the class of the building that is the recipe's first product; null if the recipe builds none. */
	UFUNCTION( BlueprintPure, Category = "Buildable" )
	static TSubclassOf<AKRBuildable> GetBuildableClassFromRecipe( TSubclassOf<UKRRecipe> recipe );

	/** Returns whether the build gun may copy the building: the players have unlocked its class, or the variant that it was first placed as. */
	UFUNCTION( BlueprintNativeEvent, Category = "Buildable" )
	bool CanBeSampled();

	/** Returns how many times a building of this length costs its recipe: the nearest whole number of segments, and at least 1. */
	static int32 GetCostMultiplierForLength( float totalLength, float costSegmentLength );

	/** Append what the building cost, and the solid items that it holds, for the statistics. */
	void Stat_Cost( TArray<FItemAmount>& out_amount ) const;
	void Stat_StockInventory( TArray<FItemAmount>& out_amount ) const;

	/** Renames a class of buildings by changing its default object. */
	UFUNCTION( BlueprintCallable, Category = "Buildable" )
	static void SetBuildableDisplayName( TSubclassOf<AKRBuildable> buildableClass, FText newDisplayName );

	// Effects, in KRBuildable_Effects.cpp. Every machine plays its own, also a dedicated server. A build effect changes only what is seen.

	/** Ask for a build effect by recording who builds. Call them before the building begins play. They do nothing if its root is invisible. */
	UFUNCTION( BlueprintCallable, Category = "Buildable|Effects" )
	virtual void PlayBuildEffects( AActor* instigator );
	UFUNCTION( BlueprintCallable, Category = "Buildable|Effects" )
	virtual void PlayBuildEffectActor( AActor* instigator );

	virtual bool ShouldSkipBuildEffect() { return mSkipBuildEffect; }
	bool IsPlayingBuildEffect() const { return mIsPlayingBuildEffect; }

	/** Hides the building and lets a build effect actor materialise it. If it skips its effect, or gets no actor, it is shown at once. */
	virtual void ExecutePlayBuildActorEffects();
	/** Joins the effect actor of the blueprint that has spawned the building. Always returns true. */
	virtual bool HandleBlueprintSpawnedBuildEffect( AKRBuildEffectActor* effectActor );
	/** When the effect actor has ended, shows the building, or stores a blueprint's building as a lightweight. Overrides call the base first. */
	UFUNCTION()
	virtual void OnBuildEffectActorFinished();

	/** Returns the effect actor that is materialising the building, or null. */
	AKRBuildEffectActor* GetBuildEffectActor() const { return mBuildEffectActor; }
	/** Returns the class of effect actor that the building asks for; null for the default. */
	TSubclassOf<AKRBuildEffectActor> GetBuildEffectActorClass() const;

	/** Plays the legacy build effect, a material effect on the building itself. If it skips its effect, or has no template, it is shown at once. */
	virtual void ExecutePlayBuildEffects();
	/** Shows the building when its legacy build effect has ended. Overrides call the base first. */
	virtual void OnBuildEffectFinished();

	/** Raised when a build effect of either kind has ended. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Buildable|Effects" )
	void K2_OnBuildEffectFinished();

	/** Dissolves the dismantled building on this machine, and destroys it when that has ended. Without a template it is destroyed at once. */
	void PlayDismantleEffects();
	virtual void OnDismantleEffectFinished();
	/** Returns whether this machine shows how the dismantled building dissolves. That is the only sign by which a client can tell. */
	bool IsDissolving() const { return mIsDissolving; }

	/** Return the classes of the legacy build effect and of the dismantle effect. Either may be unset. */
	UFUNCTION( BlueprintNativeEvent, Category = "Buildable|Effects" )
	TSoftClassPtr<UKRMaterialEffect_Build> GetBuildEffectTemplate() const;
	UFUNCTION( BlueprintNativeEvent, Category = "Buildable|Effects" )
	TSoftClassPtr<UKRMaterialEffect_Build> GetDismantleEffectTemplate() const;

	/** Returns the running legacy build effect or dismantle effect, or null. */
	UKRMaterialEffect_Build* GetActiveBuildEffect() const { return mActiveBuildEffect; }

	/** Creates a mesh component for everything that is drawn as an instance, for a material effect to play on. Returns all that were ever created. */
	UFUNCTION( BlueprintCallable, Category = "Buildable|Effects" )
	const TArray<UStaticMeshComponent*>& CreateBuildEffectProxyComponents();
	/** Destroys those components. The end of the legacy build effect calls it. */
	UFUNCTION( BlueprintCallable, Category = "Buildable|Effects" )
	void DestroyBuildEffectProxyComponents();

	/** Post a random construction or dismantle sound of the factory settings. */
	UFUNCTION( BlueprintNativeEvent, Category = "Buildable|Effects" )
	void PlayConstructSound();
	UFUNCTION( BlueprintNativeEvent, Category = "Buildable|Effects" )
	void PlayDismantleSound();

	/** Gives the mesh whose sockets carry the effects of a production boost. The base class has none. */
	UFUNCTION( BlueprintNativeEvent, Category = "Buildable|Effects" )
	void GetAlienOverClockingSourceMesh( UStaticMesh*& out_mesh, FTransform& out_transform ) const;

	/** Returns the data that all buildings of this class share, or null. */
	UKRBuildableSparseDataObject* GetBuildableSparseData() const { return mBuildableSparseDataCDO; }

	// The building's surroundings

	/** Returns whether the building counts when the game decides if a player is at a base, and with which weight. */
	UFUNCTION( BlueprintNativeEvent, Category = "Buildable" )
	bool ShouldBeConsideredForBase();
	UFUNCTION( BlueprintNativeEvent, Category = "Buildable" )
	float GetConsideredForBaseWeight();

	/** Returns the building's bounds in the world, as they were when it began play. */
	const FBox& GetCachedBounds() const { return mCachedBounds; }
	bool ShouldModifyWorldGrid() const { return mShouldModifyWorldGrid; }
	bool DoesAffectOcclusionSystem() const { return mAffectsOcclusion; }
	/** Describes the building for a rebuild of all rain occluders. It is called on worker threads while the game thread waits. */
	virtual FSimpleBuildingInfo GetRainOcclusionInfo() const { return FSimpleBuildingInfo( this ); }
	friend struct FSimpleBuildingInfo;

	// Checks for designers

	/** Checks the setup of the class. Returns false and explains the first mistake in out_message. */
	virtual bool VerifyDefaults( FString& out_message );
	/** Checks that every item port is named after its direction and a number, such as "Input0" or "ConveyorOutput1". */
	bool CheckFactoryConnectionComponents( FString& out_message ) const;

	/** The hologram with which the building is placed. */
	UPROPERTY( EditDefaultsOnly, Category = "Buildable" )
	TSubclassOf<AKRHologram> mHologramClass;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Buildable" )
	FText mDisplayName;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Buildable" )
	FText mDescription;

	/** The distance up to which the meshes are drawn; negative for no limit of the building's own. */
	UPROPERTY( EditDefaultsOnly, Category = "Rendering" )
	float MaxRenderDistance = -1.f;

	/** The template that holds the building's pooled visuals and further attachment points. */
	UPROPERTY( EditDefaultsOnly, Category = "Buildable" )
	TSubclassOf<AKRDecorationTemplate> mDecoratorClass;

	/** The recipes that the customizer swaps in when a material is applied. */
	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TArray<FCustomizationDescToRecipeData> mAlternativeMaterialRecipes;

	/** Broadcast by factories when the status that their production indicator shows has changed. */
	FProductionStatusChanged mOnProductionStatusChanged;

protected:
	/** Returns whether a content class answers the event. This searches by name, so constructors ask once and keep the answer. */
	bool IsAnsweredByContent( FName eventName ) const;

	UFUNCTION()
	void OnRep_CustomizationData();

	/** Tells every client that the building is being dismantled. */
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_Dismantle();

	/** Outline the building for a character. They do nothing for a character that is null or has no outline component. */
	void ShowOutlineFor( const AKRCharacterPlayer* character, EOutlineColor color );
	void HideOutlineFor( const AKRCharacterPlayer* character );

	/** Shows the dismantle outline to the first player. Disabling does nothing here: StopIsLookedAtForDismantle hides the outline. */
	virtual void TogglePendingDismantleMaterial( bool enabled );

	/** Lets a subclass set up a component that was just created from the decoration template. */
	virtual void ConfigureDynamicDecoratorComponent( USceneComponent* component ) {}

	/** Register the player with the power circuits of the building, if mInteractionRegisterPlayerWithCircuit asks for it. */
	void RegisterInteractingPlayerWithCircuit( AKRCharacterPlayer* player );
	void UnregisterInteractingPlayerWithCircuit( AKRCharacterPlayer* player );

	UPROPERTY( EditDefaultsOnly, Category = "Buildable" )
	bool mContainsComponents = true;

	UPROPERTY( EditDefaultsOnly, Category = "Buildable" )
	float mIsConsideredForBaseWeightValue = 1.f;

	UPROPERTY()
	TObjectPtr<UKRBuildableSparseDataObject> mBuildableSparseDataCDO;

	UPROPERTY()
	TObjectPtr<AActor> mParentBuildableActor;

	/** Never registered with the engine. A subclass sets its bCanEverTick in the constructor to join the factory tick. */
	UPROPERTY( EditDefaultsOnly, Category = "Factory Tick" )
	FFactoryTickFunction mFactoryTickFunction;

	/** The colour slot of saves from before swatches. Mark it dirty after every write. */
	UPROPERTY( EditDefaultsOnly, SaveGame, Replicated, Category = "Customization" )
	uint8 mColorSlot = 0;

	/** Mark it dirty after every write. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_CustomizationData )
	FFactoryCustomizationData mCustomizationData;

	/** The swatch of a new building when its swatch group has none. */
	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> mDefaultSwatchCustomizationOverride;

	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TSubclassOf<UKRSwatchGroup> mSwatchGroup;

	/** The meshes and materials of the building for each skin. */
	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TSubclassOf<UKRFactorySkinActorData> mFactorySkinClass;

	/** Plays the material effect in place of a build effect actor. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	bool bForceLegacyBuildEffect = false;

	/** Gives the building a build effect actor that it shares with no other. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	bool bForceBuildEffectSolo = false;

	UPROPERTY()
	TObjectPtr<UKRMaterialEffect_Build> mActiveBuildEffect;

	UPROPERTY()
	TObjectPtr<AKRBuildEffectActor> mBuildEffectActor;

	UPROPERTY( Transient )
	TArray<UStaticMeshComponent*> mProxyBuildEffectComponents;

	/** Who built the building. Set while a build effect is due, and cleared by saving and loading. */
	UPROPERTY( Replicated )
	TObjectPtr<AActor> mBuildEffectInstignator;

	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	float mBuildEffectSpeed = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	bool mAllowColoring = true;

	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	bool mAllowPatterning = true;

	/** Whether players who open the building's screen also receive the details of its power circuits. */
	UPROPERTY( EditDefaultsOnly, Category = "Interaction" )
	bool mInteractionRegisterPlayerWithCircuit = false;

	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	bool mSkipBuildEffect = false;

	/** Whether the building is replicated at once when a player opens or closes its screen. */
	UPROPERTY( EditDefaultsOnly, Category = "Interaction" )
	bool mForceNetUpdateOnRegisterPlayer = false;

	/** Whether the building wakes from net dormancy, for good, when a player opens its screen. */
	UPROPERTY( EditDefaultsOnly, Category = "Interaction" )
	bool mToggleDormancyOnInteraction = false;

	/** Set when a blueprint spawned the building into the game world. It then starts hidden, and the blueprint's build effect shows it. */
	UPROPERTY( Replicated )
	bool mIsMultiSpawnedBuildable = false;

	UPROPERTY( EditDefaultsOnly, Category = "Buildable" )
	bool mShouldShowAttachmentPointVisuals = false;

	/** Whether the building is drawn through the abstract instances of mInstanceDataCDO. */
	UPROPERTY( EditDefaultsOnly, Category = "Instances" )
	bool mCanContainLightweightInstances = false;

	UPROPERTY( EditDefaultsOnly, Category = "Instances" )
	bool mManagedByLightweightBuildableSubsystem = false;

	/** Whether dismantling takes the building out of the buildable subsystem at once, and not only when the actor is destroyed. */
	UPROPERTY()
	bool mRemoveBuildableFromSubsystemOnDismantle = false;

	UPROPERTY()
	bool mHasBeenRemovedFromSubsystem = false;

	/** The meshes of the class, with their transforms relative to the actor. */
	UPROPERTY( EditDefaultsOnly, Category = "Instances" )
	TObjectPtr<UAbstractInstanceDataObject> mInstanceDataCDO;

	/** Whether the building keeps off rain. */
	UPROPERTY( EditDefaultsOnly, Category = "Occlusion" )
	bool mAffectsOcclusion = false;

	UPROPERTY( EditDefaultsOnly, Category = "Occlusion" )
	EKRRainOcclusionShape mOcclusionShape = EKRRainOcclusionShape::ROCS_Box;

	UPROPERTY( EditDefaultsOnly, Category = "Occlusion" )
	TObjectPtr<UStaticMesh> mCustomOcclusionShape;

	/** The scale of the custom occluder. */
	UPROPERTY( EditDefaultsOnly, Category = "Occlusion" )
	float mScaleCustomOffset = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Occlusion" )
	EKRRainOcclusionShapeScaling mCustomScaleType = EKRRainOcclusionShapeScaling::ROCSS_Center;

	UPROPERTY( EditDefaultsOnly, Category = "Occlusion" )
	TArray<FBox> mOcclusionBoxInfo;

	UPROPERTY()
	TArray<FKRAttachmentPoint> mAttachmentPoints;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRBuildableBlueprintDesigner> mBlueprintDesigner;

	UPROPERTY( Replicated )
	bool mReplicatedBuiltInsideBlueprintDesigner = false;

	/** The screen that opens when a player uses the building. */
	UPROPERTY( EditDefaultsOnly, Category = "Interaction" )
	TSubclassOf<UKRInteractWidget> mInteractWidgetClass;

	UPROPERTY()
	TArray<TObjectPtr<AKRCharacterPlayer>> mInteractingPlayers;

	UPROPERTY( EditDefaultsOnly, Category = "Interaction" )
	bool mIsUseable = false;

	/** Identifies the request that placed the building, so that the requesting client can remove its pending hologram. */
	UPROPERTY( Transient, Replicated )
	FNetConstructionID mNetConstructionID;

	UPROPERTY( SaveGame, Replicated )
	TSubclassOf<UKRRecipe> mBuiltWithRecipe;

	/** The class that the building was first placed as. */
	UPROPERTY( SaveGame, Replicated )
	TSubclassOf<AKRBuildable> mOriginalBuildableVariant;

	UPROPERTY( EditDefaultsOnly, Category = "Clearance" )
	TArray<FKRClearanceData> mClearanceData;

	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	bool mHideOnBuildEffectStart = false;

	/** Whether adding and removing the building updates its cell of the world grid. */
	UPROPERTY( EditDefaultsOnly, Category = "Buildable" )
	bool mShouldModifyWorldGrid = true;

	/** The controllers for which the decorator's significant components exist, and those components. */
	UPROPERTY( EditInstanceOnly, Transient, Category = "Significance" )
	TArray<TObjectPtr<AKRPlayerController>> mActiveSignificantControllers;
	UPROPERTY( EditInstanceOnly, Transient, Category = "Significance" )
	TArray<TObjectPtr<USceneComponent>> mGeneratedSignificantComponents;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRBlueprintProxy> mBlueprintProxy;

	/** The blueprint build effect that the building takes part in; INDEX_NONE for none. */
	UPROPERTY( Replicated )
	int32 mBlueprintBuildEffectID = INDEX_NONE;

	TArray<FInstanceHandle*> mInstanceHandles;
	FBox mCachedBounds = FBox( ForceInit );

	/** The index of the lightweight that a temporary stands in for. */
	int32 mLightweightRuntimeIndex = INDEX_NONE;
	uint8 mCachedNumPowerConnections = 0;

	// The following flags are neither saved nor replicated.
	uint8 mIsPlayingBuildEffect : 1 = false;
	uint8 mIsBlueprintBuildEffect : 1 = false;
	uint8 mIsDismantled : 1 = false;
	uint8 mIsDissolving : 1 = false;
	/** A player has asked the server to dismantle the building. */
	uint8 mIsDismantleRequested : 1 = false;
	uint8 mIsLookedAtForDismantle : 1 = false;
	uint8 mReevaluateMaterialOnColored : 1 = false;
	uint8 mHasSetupInstances : 1 = false;
	uint8 mIsLightweightTemporary : 1 = false;
	/** The lightweight subsystem owns the instance, so the actor must not remove it. */
	uint8 mHandedToLightweightSubsystem : 1 = false;
	/** The building is selected for a multi-dismantle. */
	uint8 mIsQueuedForDismantle : 1 = false;
	uint8 mIsPaintedByBuildGun : 1 = false;

	// Whether content answers an event. The workers of the factory tick test these bits and need no look-up by name.
	uint8 mHasScriptFactoryTick : 1 = false;
	uint8 mHasScriptPeekOutput : 1 = false;
	uint8 mHasScriptGrabOutput : 1 = false;
	uint8 mHasScriptSetupInstances : 1 = false;

	/** The skin that was last applied on this machine. It is only compared, so the garbage collector need not know it. */
	TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> mLastAppliedSkin;

private:
	friend class AKRBlueprintSubsystem;
	friend class AKRBuildableBlueprintDesigner;
	friend class AKRBuildableSubsystem;
	friend class AKRLightweightBuildableSubsystem;
	friend class FBuildingEffects;

	/** Applies mCustomizationData, including its skin if this machine shows another. */
	void ApplyOwnCustomizationData();
	void DisableCollisionAndPhysics();

	UPROPERTY( Transient )
	TArray<UMeshComponent*> mCachedMainMeshes;

	USceneComponent* SpawnComponentFromTemplate( USceneComponent* componentTemplate );

	// The steps of BeginPlay and EndPlay.
	virtual FBox CalculateBounds() const;
	void RegisterWithSubsystem();
	void InitializeCustomization();
	void ShowAfterSpawn();
	void UnregisterAfterDestruction();

	/** Removes the building from the buildable subsystem, unless it was never added or has been removed already. */
	void RemoveFromSubsystem();
};
