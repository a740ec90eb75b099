#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableLightSource.generated.h"

/** A lamp that needs power. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableLightSource : public AKRBuildable
{
	GENERATED_BODY()

public:
	/** In megawatts. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Power" )
	float mPowerConsumption = 0.f;
};
