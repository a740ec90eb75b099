#pragma once

#include "Components/ActorComponent.h"
#include "Replication/KRConditionalPropertyReplicator.h"
#include "Replication/KRConditionalReplicationInterface.h"
#include "Save/KRSaveInterface.h"
#include "KRPowerInfoComponent.generated.h"

class FDebugDisplayInfo;
class UCanvas;
class UKRBatteryInfo;
class UKRPowerCircuit;
class UKRPowerInfoComponent;

DECLARE_MULTICAST_DELEGATE_OneParam( FOnPowerInfoHasPowerChanged, UKRPowerInfoComponent* );

/**
 * A building's contract with the power simulation. The building writes what it wants and what it can give, also from the factory tick; once per
 * frame the simulation writes back, on the game thread, what the building got. All power is in megawatts.
 */
UCLASS( ClassGroup = ( Custom ), Blueprintable, meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRPowerInfoComponent : public UActorComponent, public IKRSaveInterface, public IKRConditionalReplicationInterface
{
	GENERATED_BODY()

public:
	UKRPowerInfoComponent();

	// --- What the building wants and offers ---

	/** Sets the power that the building wants now. */
	UFUNCTION( BlueprintCallable, Category = "Power" )
	void SetTargetConsumption( float consumption );
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetTargetConsumption() const { return mTargetConsumption; }

	/** Sets the most that the building can ever want. */
	UFUNCTION( BlueprintCallable, Category = "Power" )
	void SetMaximumTargetConsumption( float consumption );
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetMaximumTargetConsumption() const { return mMaximumTargetConsumption; }

	/** Sets the power that the building delivers whatever the demand. */
	UFUNCTION( BlueprintCallable, Category = "Power" )
	void SetBaseProduction( float production );
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetBaseProduction() const { return mBaseProduction; }

	/**
	 * Sets whether the base production is what a consumer gives back, such as an engine that brakes. It counts only in a circuit group that has a generator
	 * or a charged battery.
	 */
	void SetProductionRegenerative( bool isRegenerative ) { mIsProductionRegenerative = isRegenerative; }
	bool IsProductionRegenerative() const { return mIsProductionRegenerative; }

	/** Sets the power that the building can deliver on demand. */
	UFUNCTION( BlueprintCallable, Category = "Power" )
	void SetDynamicProductionCapacity( float capacity );
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetDynamicProductionCapacity() const { return mDynamicProductionCapacity; }

	/** Sets the fraction by which the building raises the production of its circuit group. A negative factor is stored as 0. */
	UFUNCTION( BlueprintCallable, Category = "Power" )
	void SetProductionBoostFactor( float factor );
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetProductionBoostFactor() const { return mProductionBoostFactor; }

	/** Sets whether the dynamic capacity always runs at full output. */
	UFUNCTION( BlueprintCallable, Category = "Power" )
	void SetFullBlast( bool isFullBlast );
	UFUNCTION( BlueprintPure, Category = "Power" )
	bool IsFullBlast() const { return mIsFullBlast; }

	/** Gives the building a battery, with its capacity in megawatt-hours. Does nothing in a world without a circuit subsystem. */
	void InitializeBatteryInfo( float powerStoreCapacity, float powerInputCapacity );
	UKRBatteryInfo* GetBatteryInfo() const { return mBatteryInfo; }

	// --- What it got in the last tick of its circuit ---

	UFUNCTION( BlueprintPure, Category = "Power" )
	bool HasPower() const { return mHasPower; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	bool IsFuseTriggered() const { return mIsFuseTriggered; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetActualConsumption() const { return mActualConsumption; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetActualProductionBoost() const { return mActualProductionBoost; }

	/** Returns the fraction of the dynamic capacity that the circuit demanded. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetDynamicProductionDemandFactor() const { return mDynamicProductionDemandFactor; }

	/** Returns the dynamic power that the building delivered. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetRegulatedDynamicProduction() const { return FMath::Min( mDynamicProductionDemandFactor, 1.f ) * mDynamicProductionCapacity; }

	// --- The circuit ---

	UFUNCTION( BlueprintPure, Category = "Power" )
	bool IsConnected() const { return mCircuitID != INDEX_NONE; }
	int32 GetCircuitID() const { return mCircuitID; }

	/** Returns the circuit that the info is on, or null. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	UKRPowerCircuit* GetPowerCircuit() const;

	/** Moves the info to another circuit, or with -1 to none. It has no power until the new circuit's group ticks. */
	void SetCircuitID( int32 circuitID );

	/** Stores the results of a tick of the simulation. A number that changed by less than 0.0001 is left as it is. */
	virtual void UpdateSimulationData( float demandFactor, float actualConsumption, bool isFuseTriggered, bool hasPower, float actualProductionBoost );

	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) const;

	// --- Saves ---

	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// --- Replication ---

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	bool IsPropertyRelevantForConnection( UNetConnection* connection, const FProperty* property ) const override;

	/** Sets the object that decides which connections receive the power figures. Without one, all do. Not for use in a constructor. */
	void SetReplicationRelevancyOwner( UObject* owner );

	FOnPowerInfoHasPowerChanged mOnHasPowerChanged;

private:
	void OnRelevancyOwnerInvalidatedRelevantPropertiesCache();

	UPROPERTY( Transient )
	TScriptInterface<IKRConditionalReplicationInterface> mReplicationRelevancyOwner;

	UPROPERTY( Replicated, Transient )
	FKRConditionalPropertyReplicator mPropertyReplicator;

	UPROPERTY( Replicated )
	int32 mCircuitID = INDEX_NONE;

	UPROPERTY( SaveGame )
	float mTargetConsumption = 0.f;

	UPROPERTY()
	float mMaximumTargetConsumption = 0.f;

	UPROPERTY()
	float mActualConsumption = 0.f;

	UPROPERTY( SaveGame )
	float mBaseProduction = 0.f;

	UPROPERTY( SaveGame )
	float mDynamicProductionCapacity = 0.f;

	UPROPERTY()
	float mDynamicProductionDemandFactor = 0.f;

	UPROPERTY()
	float mProductionBoostFactor = 0.f;

	UPROPERTY()
	float mActualProductionBoost = 0.f;

	UPROPERTY()
	TObjectPtr<UKRBatteryInfo> mBatteryInfo;

	UPROPERTY()
	bool mHasPower = false;

	UPROPERTY()
	bool mIsFuseTriggered = false;

	UPROPERTY( SaveGame )
	bool mIsFullBlast = false;

	bool mIsProductionRegenerative = false;
};
