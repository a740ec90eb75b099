#pragma once

#include "Power/KRCircuit.h"
#include "Power/KRPowerCircuitStats.h"
#include "KRPowerCircuit.generated.h"

class AKRPlayerController;
class UKRPowerInfoComponent;

DECLARE_MULTICAST_DELEGATE_OneParam( FOnCircuitHasPowerChanged, bool );

/**
 * A circuit that carries power. Its group (UKRPowerCircuitGroup) runs the balance and writes the results here, so every total is that of the whole
 * group. Power is in megawatts, energy in megawatt-hours and time in seconds. The fuse, the totals and the graph are not saved.
 */
UCLASS()
class TESSELLARIS_API UKRPowerCircuit : public UKRCircuit
{
	GENERATED_BODY()

public:
	/** Returns the power circuit with this ID in the object's world, or null. */
	static UKRPowerCircuit* Find( const UObject* worldContext, int32 circuitID );

	// UKRCircuit
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	bool IsTrivial() const override { return mPowerInfos.IsEmpty() && Super::IsTrivial(); }
	void OnRemoved() override { mOnHasPowerChanged.Clear(); }
	/** Gathers the power infos of the members again. */
	void OnCircuitChanged() override;
	/** Returns a sibling with a copy of the fuse state and of the statistics. */
	UKRCircuit* SplitCircuit( AKRCircuitSubsystem* subsystem ) const override;
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos, float indent ) override;
	UKRCircuitGroup* CreateCircuitGroup( AKRCircuitSubsystem* subsystem ) const override;

	// Power and the fuse

	UFUNCTION( BlueprintPure, Category = "Power" )
	bool HasPower() const { return mHasPower; }
	/** Stores whether the circuit has power. A change is passed on to the members and broadcast. */
	void SetHasPower( bool hasPower );

	UFUNCTION( BlueprintPure, Category = "Power" )
	bool IsFuseTriggered() const { return mIsFuseTriggered; }
	/** Resets a blown fuse for the whole group. If the overload lasts, it blows again in the next tick. The instigator may be null. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Power" )
	void ResetFuse( AKRPlayerController* instigator );

	bool IsNoPowerCheatOn() const;

	// Totals

	/** Returns the capacity including the boost. Server only; a client reads it from the graph. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetPowerProductionCapacity() const { return mPowerProductionCapacity; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetMaximumPowerConsumption() const { return mMaximumPowerConsumption; }
	/** Returns the power that came from the production boost. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetProductionBoost() const { return mBoostProduced; }
	/** Returns the sum of the boost factors, as a fraction. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetProductionBoostPercent() const { return mProductionBoostFactor; }

	// Batteries

	UFUNCTION( BlueprintPure, Category = "Power" )
	bool HasBatteries() const { return mHasBatteries; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetBatterySumPowerStore() const { return mBatterySumPowerStore; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetBatterySumPowerStoreCapacity() const { return mBatterySumPowerStoreCapacity; }
	/** Returns how full the batteries are, as a fraction; 0 without batteries. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetBatterySumPowerStorePercent() const { return mBatterySumPowerStoreCapacity > 0.f ? mBatterySumPowerStore / mBatterySumPowerStoreCapacity : 0.f; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetBatterySumPowerInput() const { return FMath::Max( mBatterySumPowerInput, 0.f ); }
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetBatterySumPowerOutput() const { return FMath::Max( -mBatterySumPowerInput, 0.f ); }
	/** Returns 0 unless the batteries are charging. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetTimeToBatteriesFull() const { return mBatterySumPowerInput > 0.f ? mTimeToBatteriesFull : 0.f; }
	/** Returns 0 unless the batteries are discharging. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetTimeToBatteriesEmpty() const { return mBatterySumPowerInput < 0.f ? mTimeToBatteriesEmpty : 0.f; }

	// The graph. A client receives it only while its player interacts with the circuit.

	UFUNCTION( BlueprintPure, Category = "Power" )
	FPowerCircuitStats GetStats() const { return mPowerStats; }

	UFUNCTION( BlueprintPure, Category = "Power" )
	static int32 GetNumGraphPoint( const FPowerCircuitStats& stats ) { return stats.Items.Num(); }
	/** Gives a point, where index 0 is the oldest. For an index outside the graph it gives a zero point and returns false. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	static bool GetGraphPointAtIndex( const FPowerCircuitStats& stats, int32 index, FPowerGraphPoint& out_point );

	// Each of these gives one curve of the graph, oldest point first.
	UFUNCTION( BlueprintPure, Category = "Power" )
	static void GetConsumedPoints( const FPowerCircuitStats& stats, TArray<float>& out_points );
	UFUNCTION( BlueprintPure, Category = "Power" )
	static void GetProducedPoints( const FPowerCircuitStats& stats, TArray<float>& out_points );
	UFUNCTION( BlueprintPure, Category = "Power" )
	static void GetProductionCapacityPoints( const FPowerCircuitStats& stats, TArray<float>& out_points );
	UFUNCTION( BlueprintPure, Category = "Power" )
	static void GetMaximumConsumptionPoints( const FPowerCircuitStats& stats, TArray<float>& out_points );
	UFUNCTION( BlueprintPure, Category = "Power" )
	static void GetBoostProducedPoints( const FPowerCircuitStats& stats, TArray<float>& out_points );
	UFUNCTION( BlueprintPure, Category = "Power" )
	static void GetBatteryPowerInputPoints( const FPowerCircuitStats& stats, TArray<float>& out_points );
	UFUNCTION( BlueprintPure, Category = "Power" )
	static void GetBatteryPowerOutputPoints( const FPowerCircuitStats& stats, TArray<float>& out_points );

	FOnCircuitHasPowerChanged mOnHasPowerChanged;

private:
	friend class UKRPowerCircuitGroup;

	/** Blows the fuse, unless it is blown already, and keeps the totals of this moment for the graph. */
	void TriggerFuse();

	/** Copies the totals into the current values of the statistics. */
	void UpdateStatsGeneral();
	/** Keeps the current values for the next point of the graph. */
	void PinStatsGraphPoint();
	/** Records the time at which the fuse blew. */
	void StatFuseTriggered();
	/** Adds a point to the graph when one is due. */
	void UpdateStatsGraph();

	UPROPERTY()
	TArray<TObjectPtr<UKRPowerInfoComponent>> mPowerInfos;

	UPROPERTY()
	float mPowerProductionCapacity = 0.f;

	UPROPERTY()
	float mPowerProduced = 0.f;

	UPROPERTY()
	float mPowerConsumed = 0.f;

	UPROPERTY( Replicated )
	float mBoostProduced = 0.f;

	UPROPERTY( Replicated )
	float mMaximumPowerConsumption = 0.f;

	UPROPERTY( Replicated )
	bool mHasPower = false;

	/** Whether the group has an active battery. The battery totals count only those. */
	UPROPERTY( Replicated )
	bool mHasBatteries = false;

	UPROPERTY( Replicated )
	float mBatterySumPowerStore = 0.f;

	UPROPERTY( Replicated )
	float mBatterySumPowerStoreCapacity = 0.f;

	/** Positive while charging, negative while discharging. */
	UPROPERTY( Replicated )
	float mBatterySumPowerInput = 0.f;

	UPROPERTY( Replicated )
	float mTimeToBatteriesEmpty = 0.f;

	UPROPERTY( Replicated )
	float mTimeToBatteriesFull = 0.f;

	UPROPERTY( Replicated )
	bool mIsFuseTriggered = false;

	UPROPERTY( Replicated )
	float mProductionBoostFactor = 0.f;

	/** Replicated conditionally. */
	UPROPERTY()
	FPowerCircuitStats mPowerStats;

	// The state of the battery warning is kept here, because groups do not outlive a change of any circuit or switch.
	/** The stored energy from which the depletion is measured; 0 until the batteries begin to discharge. */
	float mPowerStoreAtBatteryDepletionStart = 0.f;
	float mTimeSinceLastWarning = 0.f;
};
