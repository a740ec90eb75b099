#pragma once

#include "World/KRFoliageRemoval.h"
#include "FoliageTypes.generated.h"

/** Removals in the older format, which can still be saved. */
UCLASS()
class AOldFoliageRemoval : public AKRFoliageRemoval
{
	GENERATED_BODY()

public:
	bool ShouldSave_Implementation() const override { return true; }
};
