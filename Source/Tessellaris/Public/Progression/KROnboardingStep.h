#pragma once

#include "Engine/DataAsset.h"
#include "KROnboardingStep.generated.h"

/** One step of the tutorial. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKROnboardingStep : public UPrimaryDataAsset
{
	GENERATED_BODY()

	// TODO(Progression): the objectives, hints, priority and input gates.
};
