#pragma once

#include "Power/KRCircuitGroup.h"
#include "KRPowerCircuitGroup.generated.h"

class AKRBuildablePriorityPowerSwitch;
class AKRCircuitSubsystem;
class AKRPlayerController;
class UKRBatteryInfo;
class UKRPowerCircuit;

/**
 * Balances production against consumption for the power circuits that active bridges join.
 *
 * After the power infos were summed up, the pre-tick sheds priority switches if the load cannot be met. The tick draws on base producers, then on
 * dynamic producers, then on batteries, blows the fuse if that is not enough, and writes the results to the infos and circuits. A frame of no length
 * sheds nothing and keeps the last results. Power is in megawatts and energy in megawatt-hours.
 */
UCLASS()
class TESSELLARIS_API UKRPowerCircuitGroup : public UKRCircuitGroup
{
	GENERATED_BODY()

public:
	// UKRCircuitGroup
	void PushCircuit( UKRCircuit* circuit ) override;
	void ResetCircuitGroup() override;
	void SumUpCircuits() override;
	bool PreTickCircuitGroup( float deltaTime ) override;
	void TickCircuitGroup( float deltaTime ) override;
	void VisitCircuitBridge( AKRBuildableCircuitBridge* circuitBridge ) override;
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos, float indent ) override;

	/** Makes a switch that is on, and joins circuits of this group, a candidate for load shedding. */
	void RegisterPrioritySwitch( AKRBuildablePriorityPowerSwitch* prioritySwitch );

	/** Resets the fuse of every circuit. The instigator may be null. */
	void ResetFuses( AKRPlayerController* instigator );

private:
	static constexpr float SecondsPerHour = 3600.f;

	/** What the producers deliver in one tick. */
	struct FProduction
	{
		/** Includes the boost. */
		float Total = 0.f;
		float Boost = 0.f;
		/** The fraction of the dynamic capacity that is used. */
		float DemandFactor = 0.f;
	};

	/** What the batteries do in one tick. */
	struct FBatteryFlow
	{
		/** Positive while charging, negative while discharging. */
		float Power = 0.f;
		/** The seconds until they are full or empty at this rate. */
		float TimeLeft = 0.f;
	};

	// The steps of the pre-tick.
	void ApplyNoPowerCheat();
	/** Turns off all switches of the highest priority above 0 that are on. Returns false if there are none. */
	bool TryTurnOffPrioritySwitch();

	// The steps of the tick.
	void TickPowerCircuitGroup( float deltaTime );
	FProduction CalculateProduction() const;
	bool ShouldTriggerFuse( float produced, float supplied ) const;
	void TriggerFuses();
	void PublishResults( const FProduction& production, bool hasPower );

	/** Charges the batteries from a positive balance or covers a negative one. Returns the power that went into them, negative if it came out. */
	float TickBatteries( float deltaTime, float balance, bool isAnyFuseTriggered );
	FBatteryFlow ChargeBatteries( float surplus, float hours );
	FBatteryFlow DischargeBatteries( float deficit, float hours );
	/** Tells the subsystem if too much energy was lost since depletionStart, unless it was told too recently. Updates both arguments. */
	void CheckCriticalBatteryDepletion( float& depletionStart, float& timeSinceLastWarning ) const;

	// These pass an event on to the circuit subsystem.
	void OnFuseSet() const;
	void OnFuseReset( AKRPlayerController* instigator ) const;
	void OnPrioritySwitchesTurnedOff( int32 priority ) const;
	AKRCircuitSubsystem* GetCircuitSubsystem() const;

	UPROPERTY()
	TArray<UKRPowerCircuit*> mCircuits;

	// The totals of the last sum.
	float mConsumption = 0.f;
	float mMaximumConsumption = 0.f;
	float mBoostFactor = 0.f;
	/** Includes the dynamic capacity of the producers that run at full blast. */
	float mBaseProduction = 0.f;
	float mDynamicProductionCapacity = 0.f;
	float mBoostProductionCapacity = 0.f;
	/** Includes the boost. */
	float mProductionCapacity = 0.f;

	/** All batteries, whether active or not. SumUpCircuits gathers them, and they are valid only until the tick of the same frame has ended. */
	TArray<UKRBatteryInfo*> mBatteries;
	// These count only the active batteries.
	bool mHasBatteries = false;
	bool mIsDynamicProductionDrawn = false;
	float mBatteryStore = 0.f;
	float mBatteryCapacity = 0.f;

	/** Whether the fuse of every circuit is blown, and whether that of at least one is. */
	bool mIsFuseTriggered = false;
	bool mIsAnyFuseTriggered = false;

	/** The power that was available to the consumers in the previous tick. */
	float mLastSuppliedPower = 0.f;

	TSet<TWeakObjectPtr<AKRBuildablePriorityPowerSwitch>> mPrioritySwitches;
};
