#pragma once

#include "World/KRFoliageRemoval.h"
#include "FoliageTypes.generated.h"

/** A record of the older format, which can still be saved. */
UCLASS()
class AOldFoliageRecord : public AKRFoliageRemoval
{
	GENERATED_BODY()

public:
	bool ShouldSave_Implementation() const override { return true; }
};
