#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "KRBuildableGenerator.generated.h"

/** Makes power. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableGenerator : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	/** In megawatts, at the default potential. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetDefaultPowerProductionCapacity() const { return mPowerProduction; }

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mPowerProduction = 0.f;
};
