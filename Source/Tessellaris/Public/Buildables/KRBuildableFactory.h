#pragma once

#include "Buildables/KRBuildable.h"
#include "Factory/KRProductionStatus.h"
#include "Rendering/KRSignificanceInterface.h"
#include "Replication/KRConditionalPropertyReplicator.h"
#include "Replication/KRConditionalReplicationInterface.h"
#include "Resources/KRPowerShardDescriptor.h"
#include "KRBuildableFactory.generated.h"

class UAkComponent;
class UKRInventoryComponent;
class UKRPowerInfoComponent;
class UNiagaraComponent;
class UNiagaraSystem;
class USkeletalMeshComponent;
enum class EVisibilityBasedAnimTickOption : uint8;

/** Asks for a potential or a production boost, and names the shards with which to reach it. */
struct FKRShardRequest
{
	TSubclassOf<UKRPowerShardDescriptor> ShardClass;
	float Value = 1.f;
};
using FKRShardRequests = TMap<EPowerShardType, FKRShardRequest>;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FBuildingStateChanged, bool, state );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FBuildingValueChanged, float, newValue );
DECLARE_MULTICAST_DELEGATE_OneParam( FBuildingValueChangedNative, float );

/**
 * The base class of every building that produces, consumes or converts something.
 *
 * It decides when production starts and stops, draws power, holds shards and measures productivity, but does not know what a product is: subclasses
 * fill in CanProduce and the Factory_ hooks. Those run on a worker of the factory tick, on the server only, and must post everything that leaves the
 * building to the game thread. The state flags replicate to everyone; potential, boost and productivity only to the players who interact.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableFactory : public AKRBuildable, public IKRSignificanceInterface, public IKRConditionalReplicationInterface
{
	GENERATED_BODY()

public:
	AKRBuildableFactory( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float dt ) override;

	// AKRBuildable
	void Factory_Tick( float dt ) override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void RegisterInteractingPlayer_Implementation( AKRCharacterPlayer* player ) override;
	void UnregisterInteractingPlayer_Implementation( AKRCharacterPlayer* player ) override;
	void Dismantle_Implementation() override;
	void OnBuildEffectFinished() override;
	void OnBuildEffectActorFinished() override;
	bool ShouldShowCenterGuidelinesForHologram( const AKRHologram* hologram ) const override;
	float GetEmissivePower() override { return CanRun() ? 1.f : 0.f; }

	// IKRConditionalReplicationInterface
	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	bool IsPropertyRelevantForConnection( UNetConnection* connection, const FProperty* property ) const override;

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	void GainedSignificance_Native() override;
	void LostSignificance_Native() override;
	void UpdateSignificanceTickRate_Implementation( float NewTickRate, bool bTickEnabled ) override;
	void SetupForSignificance() override { mCachedBounds = GetComponentsBoundingBox(); }
	void SetIsSignificant( bool isSignificant ) override { mIsSignificant = isSignificant; }
	float GetSignificanceRange() override { return mSignificanceRange; }
	float GetTickExponent() const override { return mTickExponent; }
	bool DoesReduceTick() const override { return true; }
	int32 NumTickLevels() const override { return 5; }

	/** Returns whether a viewer is near. A building that stays out of the significance manager always counts as significant. */
	UFUNCTION( BlueprintPure, Category = "Significance" )
	bool GetIsSignificant() const { return mIsSignificant || !mAddToSignificanceManager; }

	// Production, in KRBuildableFactory_Production.cpp

	/** Returns whether the building has everything but power that it needs to produce. Asked in every sub-step, so it must be cheap. */
	UFUNCTION( BlueprintNativeEvent, BlueprintPure, Category = "Production" )
	bool CanProduce() const;

	/** Returns whether the building has been told what to produce. */
	UFUNCTION( BlueprintPure, Category = "Production" )
	virtual bool IsConfigured() const { return true; }
	UFUNCTION( BlueprintPure, Category = "Production" )
	virtual bool IsProducing() const { return mIsProducing; }
	UFUNCTION( BlueprintPure, Category = "Production" )
	virtual EProductionStatus GetProductionIndicatorStatus() const;

	UFUNCTION( BlueprintPure, Category = "Production" )
	bool IsProductionPaused() const { return mIsProductionPaused; }
	/** Switches the building to standby or back. A paused building moves no items or fluids, and measures no productivity. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Production" )
	virtual void SetIsProductionPaused( bool isPaused );

	/** Returns how far the running cycle has come, from 0 to 1. This and the cycle times are 0 for a building without a cycle. */
	UFUNCTION( BlueprintPure, Category = "Production" )
	virtual float GetProductionProgress() const { return 0.f; }
	/** Returns the seconds of one cycle at the current potential. */
	UFUNCTION( BlueprintPure, Category = "Production" )
	virtual float GetProductionCycleTime() const { return 0.f; }
	/** Returns the seconds of one cycle at a potential of 1. */
	UFUNCTION( BlueprintPure, Category = "Production" )
	virtual float GetDefaultProductionCycleTime() const { return 0.f; }
	UFUNCTION( BlueprintPure, Category = "Production" )
	virtual float GetProductionCycleTimeForRecipe( TSubclassOf<UKRRecipe> recipe ) const { return 0.f; }
	UFUNCTION( BlueprintPure, Category = "Production" )
	virtual float CalcProductionCycleTimeForPotential( float potential ) const { return 0.f; }

	/** Returns the share of the recent time that the building spent producing, from 0 to 1. */
	UFUNCTION( BlueprintPure, Category = "Productivity" )
	virtual float GetProductivity() const { return mCurrentProductivity / 255.f; }
	UFUNCTION( BlueprintPure, Category = "Productivity" )
	float GetProductivityMeasurementDuration() const { return mDefaultProductivityMeasurementDuration; }
	/** Switches the monitor on or off and starts its measurement afresh. It then reads full when on, and 0 when off. */
	void SetProductivityMonitorEnabled( bool enabled );

	UFUNCTION( BlueprintPure, Category = "Connection" )
	TArray<UKRFactoryConnectionComponent*> GetConnectionComponents() const;

	/** Returns the capacity of a fluid slot in this building. Valid once the building has begun play. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	int32 GetScaledFluidStackSize() const { return mCachedFluidStackSize * mFluidStackSizeMultiplier; }
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	float GetFluidInventoryStackSizeScalar() const { return static_cast<float>( mFluidStackSizeMultiplier ); }

	/** Empties an inventory. Its solid items go to the player or, if they do not all fit, into a crate; fluids are discarded. */
	static void MoveOrDropInventory( UKRInventoryComponent* inventory, AKRCharacterPlayer* player );

	/** Runs the delegate on the game thread, in this frame or the next, unless the building has been destroyed by then. */
	void ScheduleTaskOnMainThread( FSimpleDelegate task );

	// Power and potential, in KRBuildableFactory_Power.cpp. Power is in megawatts.

	UFUNCTION( BlueprintPure, Category = "Power" )
	UKRPowerInfoComponent* GetPowerInfo() const { return mPowerInfo; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	bool HasPower() const { return mHasPower; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	bool RunsOnPower() const { return mPowerConsumption > 0.f; }

	UFUNCTION( BlueprintPure, Category = "Power" )
	virtual float GetIdlePowerConsumption() const { return RunsOnPower() ? 0.1f : 0.f; }
	/** Returns the consumption while producing, before potential and boost are applied. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	virtual float GetProducingPowerConsumptionBase() const { return mPowerConsumption; }
	/** Returns the consumption while producing at the current potential and boost; never less than the idle consumption. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetProducingPowerConsumption() const;
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetDefaultProducingPowerConsumption() const { return mPowerConsumption; }
	/** Previews the consumption at a potential, which is rounded to whole percent. Ignores the boost and the idle consumption. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float CalcProducingPowerConsumptionForPotential( float potential ) const;
	UFUNCTION( BlueprintPure, Category = "Power" )
	static float CalcOverclockPowerConsumption( float powerConsumption, float potential, float exponent );
	UFUNCTION( BlueprintPure, Category = "Power" )
	static float CalcProductionBoostPowerConsumption( float powerConsumption, float boost, float exponent );
	/** Sets both the target and the maximum consumption of the power info to the producing consumption. */
	void RecalculateProducingPowerConsumption();

	// The potential is the clock speed, with 1 for 100 %. Players set the pending value; it is adopted at a start and at the end of a cycle.

	UFUNCTION( BlueprintPure, Category = "Potential" )
	bool GetCanChangePotential() const { return mCanChangePotential; }
	UFUNCTION( BlueprintPure, Category = "Potential" )
	bool IsOverclocked() const { return mIsOverclocked; }
	UFUNCTION( BlueprintPure, Category = "Potential" )
	float GetCurrentPotential() const { return mCurrentPotential; }
	UFUNCTION( BlueprintPure, Category = "Potential" )
	float GetPendingPotential() const { return mPendingPotential; }
	/** Clamps the value to the current limits and makes it the pending potential. Game thread only. */
	UFUNCTION( BlueprintCallable, Category = "Potential" )
	virtual void SetPendingPotential( float newPendingPotential );
	UFUNCTION( BlueprintPure, Category = "Potential" )
	virtual float GetCurrentMinPotential() const { return mMinPotential; }
	/** Returns the highest potential with the shards that the building holds. */
	UFUNCTION( BlueprintPure, Category = "Potential" )
	virtual float GetCurrentMaxPotential() const;
	/** Returns the highest potential without shards. */
	UFUNCTION( BlueprintPure, Category = "Potential" )
	float GetMaxPotential() const { return mMaxPotential; }

	// The production boost multiplies the products. Its pending value is adopted only at the end of a cycle.

	UFUNCTION( BlueprintPure, Category = "Production Boost" )
	bool CanChangeProductionBoost() const { return mCanChangeProductionBoost; }
	/** Returns whether the current boost is above the base boost. */
	UFUNCTION( BlueprintPure, Category = "Production Boost" )
	bool IsAlienOverclocked() const { return mIsAlienOverclocked; }
	UFUNCTION( BlueprintPure, Category = "Production Boost" )
	float GetCurrentProductionBoost() const { return mCurrentProductionBoost; }
	UFUNCTION( BlueprintPure, Category = "Production Boost" )
	float GetPendingProductionBoost() const { return mPendingProductionBoost; }
	/** Clamps the value to the current limits and makes it the pending boost. Game thread only. */
	UFUNCTION( BlueprintCallable, Category = "Production Boost" )
	virtual void SetPendingProductionBoost( float newPendingProductionBoost );
	UFUNCTION( BlueprintPure, Category = "Production Boost" )
	float GetMinProductionBoost() const { return mBaseProductionBoost; }
	/** Returns the highest boost without shards. */
	UFUNCTION( BlueprintPure, Category = "Production Boost" )
	float GetMaxProductionBoost() const { return mBaseProductionBoost; }
	/** Returns the highest boost with the shards that the building holds. */
	UFUNCTION( BlueprintPure, Category = "Production Boost" )
	float GetCurrentMaxProductionBoost() const;

	// Power shards, in KRBuildableFactory_Shards.cpp. Their inventory has one slot for each overclock shard, followed by one slot for all boost shards.

	/** Returns the shard inventory; null if the class has none. */
	UFUNCTION( BlueprintPure, Category = "Shards" )
	UKRInventoryComponent* GetPotentialInventory() const { return mInventoryPotential; }
	/** Appends the indices of the slots for this type of shard. */
	UFUNCTION( BlueprintPure, Category = "Shards" )
	void GetSlotsForPowerShardType( EPowerShardType type, TArray<int32>& out_slots ) const;
	UFUNCTION( BlueprintPure, Category = "Shards" )
	EPowerShardType GetPowerShardTypeForSlot( int32 slot ) const;
	virtual bool IsPowerShardTypeAllowed( EPowerShardType type ) const;
	/** Returns base plus what the shards of this type add, each weighted by multiplier; at least minValue. */
	float GetCurrentMaxPotentialForType( EPowerShardType type, float minValue, float base, float multiplier ) const;
	/** Returns the class of the shard in the first slot of this type, or null. The clipboard copies it. */
	TSubclassOf<UKRPowerShardDescriptor> GetShardClassInFirstSlot( EPowerShardType type ) const;

	/**
	 * Works out which of the requested values the building's and the player's shards can reach and, unless onlyCompute is set, moves the shards: those
	 * that are missing come from the player, and those that are not needed go to the player. Sets no pending value itself.
	 *
	 * @return false if the building has no shard inventory.
	 */
	virtual bool TryFillPotentialInventory(
		AKRCharacterPlayer* player, const FKRShardRequests& requests, TMap<EPowerShardType, float>& out_reached, bool onlyCompute );
	/** Moves the shards for a paste, and makes the values that they reach the pending ones. Server only. */
	void ApplyShardRequests( AKRCharacterPlayer* player, const FKRShardRequests& requests );

	// Effects, in KRBuildableFactory_Effects.cpp

	/** Starts or stops the effects of a production boost, so that they show while a significant building produces with one. */
	void UpdateAlienOverclockingEffects();
	/** Appends a particle system and its transform, relative to the building, for each socket of the mesh that is named "AOP_" and a number. */
	void GetAlienOverClockingEffectLocations(
		const UStaticMesh* mesh, const FTransform& meshTransform, TArray<UNiagaraSystem*>& out_systems, TArray<FTransform>& out_transforms ) const;

	/** These four post their event to the game thread, unless the loop is already in that state. */
	UFUNCTION( BlueprintCallable, Category = "Effects" )
	void TryStartIdlingLoopEffects( bool didGainPower );
	UFUNCTION( BlueprintCallable, Category = "Effects" )
	void TryStopIdlingLoopEffects( bool didLosePower );
	UFUNCTION( BlueprintCallable, Category = "Effects" )
	void TryStartProductionLoopEffects( bool didStartProducing );
	UFUNCTION( BlueprintCallable, Category = "Effects" )
	void TryStopProductionLoopEffects( bool didStopProducing );

	void UpdateAnimTickOption( EVisibilityBasedAnimTickOption newOption );

	/** Broadcast with the new current potential, on the game thread. */
	FBuildingValueChangedNative mOnCurrentPotentialChangedNative;

protected:
	// The hooks of the factory tick. The first three are called only while the building may run and is not paused.

	UFUNCTION( BlueprintNativeEvent, Category = "Production" )
	void Factory_CollectInput();
	UFUNCTION( BlueprintNativeEvent, Category = "Production" )
	void Factory_PullPipeInput( float dt );
	UFUNCTION( BlueprintNativeEvent, Category = "Production" )
	void Factory_PushPipeOutput( float dt );

	virtual bool Factory_HasPower() const;
	virtual void Factory_StartProducing();
	/** Advances production. A subclass with a cycle calls Factory_ProductionCycleCompleted from here when one ends. */
	virtual void Factory_TickProducing( float dt );
	virtual void Factory_StopProducing();
	/** Adopts the pending potential and boost, together with the power that they draw. */
	virtual void Factory_ProductionCycleCompleted( float overProductionRate );

	/**
	 * Takes the items that an input offers, in order, and hands each to store. Stops at the first item for which hasRoom returns false.
	 *
	 * @param type limits the items to this class; null for any.
	 * @return whether the input offered anything.
	 */
	bool Factory_GrabOfferedItems( UKRFactoryConnectionComponent& input, TSubclassOf<UKRItemDescriptor> type,
		TFunctionRef<bool( const FInventoryItem& )> hasRoom, TFunctionRef<void( const FInventoryStack& )> store );

	/** Returns whether the building has power or needs none. */
	bool CanRun() const { return !RunsOnPower() || mHasPower; }
	/** Returns whether the last sub-step called Factory_TickProducing. */
	bool HasProducedThisTick() const { return mProducedThisTick; }
	/** Rounds a potential to whole percent, halves upwards, as previews show it. */
	static float RoundPotential( float potential ) { return FMath::RoundToInt( potential * 100.f ) / 100.f; }

	// These setters may be called from a worker; they post their notifications.
	void SetHasPower( bool hasPower );
	void SetIsProducing( bool isProducing );
	void SetCurrentPotential( float newCurrentPotential );
	virtual void SetCurrentProductionBoost( float newProductionBoost );
	void SetIsOverclocked( bool isOverclocked );
	void SetIsAlienOverclocked( bool isAlienOverclocked );
	void SetCurrentProductivity( uint8 productivity );

	// Events for content. All are called on the game thread, and may repeat a value.

	UFUNCTION( BlueprintImplementableEvent, Category = "Production" )
	void Factory_ReceiveStartProducing();
	UFUNCTION( BlueprintImplementableEvent, Category = "Production" )
	void Factory_ReceiveTickProducing( float deltaTime );
	UFUNCTION( BlueprintImplementableEvent, Category = "Production" )
	void Factory_ReceiveStopProducing();
	UFUNCTION( BlueprintImplementableEvent, Category = "Power" )
	void OnHasPowerChanged( bool newHasPower );
	UFUNCTION( BlueprintImplementableEvent, Category = "Production" )
	void OnIsProducingChanged( bool newIsProducing );
	UFUNCTION( BlueprintImplementableEvent, Category = "Potential" )
	void OnCurrentPotentialChanged( float newCurrentPotential );
	UFUNCTION( BlueprintNativeEvent, Category = "Production Boost" )
	void OnCurrentProductionBoostChanged( float newProductionBoost );
	/** Called every mEffectUpdateInterval seconds while a significant building produces. Only a class that answers it has an actor tick. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Effects" )
	void ReceiveUpdateEffects( float DeltaSeconds );
	UFUNCTION( BlueprintImplementableEvent, Category = "Effects" )
	void StartIdlingLoopEffects( bool didGainPower );
	UFUNCTION( BlueprintImplementableEvent, Category = "Effects" )
	void StopIdlingLoopEffects( bool didLosePower );
	UFUNCTION( BlueprintImplementableEvent, Category = "Effects" )
	void StartProductionLoopEffects( bool didStartProducing );
	UFUNCTION( BlueprintImplementableEvent, Category = "Effects" )
	void StopProductionLoopEffects( bool didStopProducing );
	UFUNCTION( BlueprintNativeEvent, Category = "Effects" )
	void TrySpawnAlienOverClockingEffects( const TArray<UNiagaraSystem*>& systems, const TArray<FTransform>& transforms );
	UFUNCTION( BlueprintNativeEvent, Category = "Effects" )
	void TryCleanupAlienOverClockingEffects();

	void OnHasPowerChanged_Native( bool newHasPower );
	void OnIsProducingChanged_Native( bool newIsProducing );
	virtual void NativeUpdateEffects( float dt );
	void StartAlienOverclockingEffects();
	void StopAlienOverclockingEffects();

	// The server's setters call these too, so that listeners behave alike on both sides.
	UFUNCTION()
	virtual void OnRep_CurrentPotential();
	UFUNCTION()
	virtual void OnRep_IsProductionPaused();
	UFUNCTION()
	virtual void OnRep_CurrentProductionBoost();
	UFUNCTION()
	virtual void OnRep_PendingPotential();
	UFUNCTION()
	virtual void OnRep_PendingProductionBoost();
	UFUNCTION()
	virtual void OnRep_CurrentProductivity();
	/** Does nothing here: the factory tick notices the change and raises the events. */
	UFUNCTION()
	virtual void OnRep_IsProducing() {}
	UFUNCTION()
	virtual void OnRep_IsAlienOverclocked();

	/** Fits the pending values to the shards after some were added or removed. */
	virtual void OnPotentialInventoryItemChanged( TSubclassOf<UKRItemDescriptor> itemClass, int32 num, UKRInventoryComponent* otherInventory );
	/** Accepts a shard that suits the building and the slot, and that the players have unlocked. */
	virtual bool FilterPotentialInventoryClasses( TSubclassOf<UObject> object, int32 idx ) const;
	/** Moves the boost shards to the new last slot after the inventory has grown. */
	void MigratePotentialInventorySlots( UKRInventoryComponent* inventory, int32 oldSize, int32 newSize );
	/**
	 * Leaves numShards shards of the class in the slots of this type, filled from the first slot on. It uses the building's own shards before the
	 * player's, and appends all other shards to out_returned. Afterwards numShards is the number that could not be placed.
	 */
	void FillPotentialSlotsInternal( UKRInventoryComponent* playerInventory, EPowerShardType type, TSubclassOf<UKRPowerShardDescriptor> shardClass,
		int32& numShards, TArray<FInventoryStack>& out_returned );

	/** The consumption while producing at a potential of 1; 0 for a building that does not run on power. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mPowerConsumption = 0.f;

	/** The consumption grows with the potential raised to this power. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mPowerConsumptionExponent = 1.6f;

	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mProductionBoostPowerConsumptionExponent = 2.f;

	/** Whether the meshes play a stop animation of their own, and so must not be paused when production stops. */
	UPROPERTY( EditDefaultsOnly, Category = "Effects" )
	bool mDoesHaveShutdownAnimation = false;

public:
	UPROPERTY( BlueprintAssignable, Category = "Power" )
	FBuildingStateChanged mOnHasPowerChanged;

	UPROPERTY( BlueprintAssignable, Category = "Production" )
	FBuildingStateChanged mOnHasProductionChanged;

	UPROPERTY( BlueprintAssignable, Category = "Production" )
	FBuildingStateChanged mOnHasStandbyChanged;

	UPROPERTY( BlueprintAssignable, Category = "Potential" )
	FBuildingValueChanged mOnPendingPotentialChanged;

	UPROPERTY( BlueprintAssignable, Category = "Production Boost" )
	FBuildingValueChanged mOnPendingProductionBoostChanged;

	UPROPERTY( BlueprintAssignable, Category = "Productivity" )
	FBuildingValueChanged mOnCurrentProductivityChanged;

protected:
	UPROPERTY( Replicated, Transient )
	FKRConditionalPropertyReplicator mPropertyReplicator;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRPowerInfoComponent> mPowerInfo;

	/** The seconds for which the building stays producing after a start, even if it runs out of input. Loss of power stops it at once. */
	UPROPERTY( EditDefaultsOnly, Category = "Production" )
	float mMinimumProducingTime = 2.f;

	/** The seconds for which the building stays stopped before it may start again. */
	UPROPERTY( EditDefaultsOnly, Category = "Production" )
	float mMinimumStoppedTime = 5.f;

	UPROPERTY( SaveGame )
	float mTimeSinceStartStopProducing = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Productivity" )
	bool mCanEverMonitorProductivity = false;

	UPROPERTY( EditDefaultsOnly, Category = "Potential" )
	bool mCanChangePotential = false;

	UPROPERTY( EditDefaultsOnly, Category = "Production Boost" )
	bool mCanChangeProductionBoost = false;

	UPROPERTY( SaveGame )
	float mPendingPotential = 1.f;

	UPROPERTY( SaveGame )
	float mPendingProductionBoost = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Potential" )
	float mMinPotential = 0.01f;

	/** The highest potential without shards. */
	UPROPERTY( EditDefaultsOnly, Category = "Potential" )
	float mMaxPotential = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Production Boost" )
	float mBaseProductionBoost = 1.f;

	/** The number of overclock slots. BeginPlay takes it from the buildable subsystem, unless mOverridePotentialShardSlots is set. */
	UPROPERTY( EditDefaultsOnly, Category = "Shards" )
	int32 mPotentialShardSlots = 0;

	/** The capacity of the boost slot. BeginPlay takes it from the buildable subsystem, unless mOverrideProductionShardSlotSize is set. */
	UPROPERTY( EditDefaultsOnly, Category = "Shards" )
	int32 mProductionShardSlotSize = 0;

	/** Multiplies what one boost shard adds. */
	UPROPERTY( EditDefaultsOnly, Category = "Shards" )
	float mProductionShardBoostMultiplier = 1.f;

	/** A fluid slot holds this stack size times mFluidStackSizeMultiplier. */
	UPROPERTY( EditDefaultsOnly, Category = "Inventory" )
	EStackSize mFluidStackSizeDefault = EStackSize::SS_FLUID;

	UPROPERTY( EditDefaultsOnly, Category = "Inventory" )
	int32 mFluidStackSizeMultiplier = 1;

	/** Without this, BeginPlay destroys the shard inventory. */
	UPROPERTY( EditDefaultsOnly, Category = "Shards" )
	bool mHasInventoryPotential = true;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_IsProductionPaused )
	bool mIsProductionPaused = false;

	/** Whether the significance manager may slow down the tick of the skeletal meshes. */
	UPROPERTY( EditDefaultsOnly, Category = "Significance" )
	bool mIsTickRateManaged = true;

	UPROPERTY( EditDefaultsOnly, SaveGame, Category = "Shards" )
	TObjectPtr<UKRInventoryComponent> mInventoryPotential;
	static constexpr const TCHAR* PotentialInventoryName = TEXT( "InventoryPotential" );

	UPROPERTY( SaveGame )
	float mCurrentPotential = 1.f;

	UPROPERTY( SaveGame )
	float mCurrentProductionBoost = 1.f;

	/** The seconds between two calls of ReceiveUpdateEffects; 0 for none. */
	UPROPERTY( EditDefaultsOnly, Category = "Effects" )
	float mEffectUpdateInterval = 0.f;

	/** The seconds of one window of the productivity monitor. The reading blends the last complete window with the running one. */
	UPROPERTY( EditDefaultsOnly, Category = "Productivity" )
	float mDefaultProductivityMeasurementDuration = 300.f;

	UPROPERTY( SaveGame )
	float mLastProductivityMeasurementProduceDuration = 300.f;

	UPROPERTY( SaveGame )
	float mLastProductivityMeasurementDuration = 300.f;

	UPROPERTY( SaveGame )
	float mCurrentProductivityMeasurementProduceDuration = 0.f;

	UPROPERTY( SaveGame )
	float mCurrentProductivityMeasurementDuration = 0.f;

	/** The productivity, with 255 for 100 %. */
	UPROPERTY()
	uint8 mCurrentProductivity = 0;

	UPROPERTY( SaveGame )
	bool mProductivityMonitorEnabled = false;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_IsProducing )
	bool mIsProducing = false;

	UPROPERTY( Replicated )
	bool mHasPower = false;

	UPROPERTY( Replicated )
	bool mIsOverclocked = false;

	UPROPERTY( ReplicatedUsing=OnRep_IsAlienOverclocked )
	bool mIsAlienOverclocked = false;

	UPROPERTY( EditDefaultsOnly, Category = "Shards" )
	bool mOverridePotentialShardSlots = false;

	UPROPERTY( EditDefaultsOnly, Category = "Shards" )
	bool mOverrideProductionShardSlotSize = false;

	UPROPERTY( EditDefaultsOnly, Category = "Significance" )
	bool mAddToSignificanceManager = true;

	/** The transfer hooks that the tick calls. A subclass without such connections clears them in BeginPlay. */
	uint8 mCollectInputEnabled : 1 = true;
	uint8 mPullPipeInputEnabled : 1 = true;
	uint8 mPushPipeOutputEnabled : 1 = true;

private:
	/** Whether the last sub-step called Factory_TickProducing. */
	uint8 mProducedThisTick : 1 = false;
	/** The states that were last broadcast, each 0 or 1. BeginPlay sets a state to 2 if the first tick must broadcast it even if it is false by then. */
	uint8 mLastBroadcastHasPower : 2 = 0;
	uint8 mLastBroadcastIsProducing : 2 = 0;
	uint8 mIsSignificant : 1 = false;
	uint8 mAlienOverclockingEffectsActive : 1 = false;
	uint8 mIdlingLoopEffectsActive : 1 = false;
	uint8 mProductionLoopEffectsActive : 1 = false;

	// Whether content answers an event. The workers of the factory tick test these bits and need no look-up by name.
	uint8 mHasScriptStartProducing : 1 = false;
	uint8 mHasScriptTickProducing : 1 = false;
	uint8 mHasScriptStopProducing : 1 = false;
	uint8 mHasScriptUpdateEffects : 1 = false;
	uint8 mHasScriptCanProduce : 1 = false;
	uint8 mHasScriptHasPowerChanged : 1 = false;
	uint8 mHasScriptIsProducingChanged : 1 = false;
	uint8 mHasScriptCollectInput : 1 = false;
	uint8 mHasScriptPullPipeInput : 1 = false;
	uint8 mHasScriptPushPipeOutput : 1 = false;

	/** The status that was last posted to the game thread. */
	EProductionStatus mCachedProductionIndicatorStatus = EProductionStatus::IS_NONE;

protected:
	UPROPERTY()
	TArray<TObjectPtr<UNiagaraComponent>> mAlienOverClockingParticleEffects;

	UPROPERTY()
	TObjectPtr<UAkComponent> mAlienOverClockingLayerSFXComponent;

	UPROPERTY()
	TArray<TObjectPtr<USkeletalMeshComponent>> mCachedSkeletalMeshes;

	UPROPERTY( EditDefaultsOnly, Category = "Significance" )
	float mSignificanceRange = 18000.f;

	UPROPERTY( EditDefaultsOnly, Category = "Significance" )
	float mTickExponent = 5.f;

	/** The stack size of mFluidStackSizeDefault. */
	int32 mCachedFluidStackSize = 0;

private:
	// The steps of BeginPlay.
	void PreparePotentialInventory();
	void LayOutPotentialInventory();
	void InitializePower();

	// The steps of Factory_Tick.
	void Factory_TransferItems( float dt );
	void Factory_UpdateProductionState( float dt );
	void Factory_TickProductivity( float dt );
	void Factory_PostStateChanges();

	void AdoptPendingPotential();
	void PostFlushIfDormant();
	void SetMeshAnimationsPaused( bool paused );
	void SpawnAlienOverClockingSound();
	void SubmitClockSpeedTelemetry() const;

	float mEffectUpdateTimer = 0.f;

	/** The buffer of Factory_GrabOfferedItems. It is empty between calls, and keeps its memory so that the tick does not allocate. */
	TArray<FInventoryItem> mOfferedItems;
};
