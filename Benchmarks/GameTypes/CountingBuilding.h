#pragma once

#include "Buildables/KRBuildable.h"
#include "CountingBuilding.generated.h"

/** A factory building whose tick does next to nothing, so that what is measured is the factory tick itself. */
UCLASS()
class ACountingBuilding : public AKRBuildable
{
	GENERATED_BODY()

public:
	ACountingBuilding();
	virtual void Factory_Tick(float DeltaTime) override;

	float Time = 0.f;
};
