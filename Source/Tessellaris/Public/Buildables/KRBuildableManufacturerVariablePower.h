#pragma once

#include "Buildables/KRBuildableManufacturer.h"
#include "KRBuildableManufacturerVariablePower.generated.h"

/** A manufacturer whose consumption changes while it works. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableManufacturerVariablePower : public AKRBuildableManufacturer
{
	GENERATED_BODY()

public:
	/** In megawatts: shown before the building exists. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Power" )
	float mEstimatedMininumPowerConsumption = 0.f;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Power" )
	float mEstimatedMaximumPowerConsumption = 0.f;
};
