#pragma once

#include "UObject/Object.h"
#include "KRBatteryInfo.generated.h"

/** The battery of a power storage, as the power simulation sees it. Exists on the server only and is not saved. */
UCLASS()
class TESSELLARIS_API UKRBatteryInfo : public UObject
{
	GENERATED_BODY()

public:
	/** Adds megawatt-hours to the store, or takes them out if the amount is negative. The store stays between 0 and the capacity. */
	void AddEnergy( float energy );

	/** Whether the battery takes part in charging and discharging. */
	bool mIsActive = false;
	/** Whether the dynamic producers of the group run at full output for this battery. For other batteries, they produce nothing. */
	bool mDrawsDynamicProduction = false;
	/** In megawatt-hours. */
	float mPowerStoreCapacity = 0.f;
	/** The most that it takes in while charging, in megawatts. */
	float mPowerInputCapacity = 0.f;
	/** The stored energy, in megawatt-hours. */
	float mPowerStore = 0.f;
	/** The power that flowed in during the last tick, in megawatts. Negative while it discharges. */
	float mPowerInput = 0.f;

private:
	/** What rounding has left out of mPowerStore. Without it, a small flow would never change a large store. */
	float mPowerStoreRemainder = 0.f;
};
