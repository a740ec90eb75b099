#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableFactory.generated.h"

/** A building that makes, uses or changes something. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableFactory : public AKRBuildable
{
	GENERATED_BODY()

public:
	/** In megawatts, while it produces at its default potential. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetDefaultProducingPowerConsumption() const { return mPowerConsumption; }
	int32 GetFluidStackSizeMultiplier() const { return mFluidStackSizeMultiplier; }

protected:
	/** Multiplies the stack size of liquids and gases in the inventories of this building. */
	UPROPERTY( EditDefaultsOnly, Category = "Inventory" )
	int32 mFluidStackSizeMultiplier = 1;

	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mPowerConsumption = 0.f;
};
