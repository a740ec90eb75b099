#pragma once

#include "Engine/DataAsset.h"
#include "KRMessage.generated.h"

/** A message of the story. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRMessage : public UPrimaryDataAsset
{
	GENERATED_BODY()

	// TODO(Narrative): the text, trigger, conditions, sharing mode and unlocks.
};
