#pragma once

#include "Equipment/KREquipment.h"
#include "KRBuildGun.generated.h"

/** The tool with which players build, dismantle and paint. */
UCLASS()
class TESSELLARIS_API AKRBuildGun : public AKREquipment
{
	GENERATED_BODY()

public:
	// TODO(Equipment): its states, and the trace that updates mPlacementLocation.

	/** Returns the place that the gun was last aimed at. */
	const FVector& GetPlacementLocation() const { return mPlacementLocation; }

private:
	FVector mPlacementLocation = FVector::ZeroVector;
};
