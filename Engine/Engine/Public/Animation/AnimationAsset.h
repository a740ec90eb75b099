#pragma once

#include "UObject/Object.h"
#include "AnimationAsset.generated.h"

/** The base of the assets that a skeletal mesh can play. */
UCLASS(abstract, BlueprintType)
class ENGINE_API UAnimationAsset : public UObject
{
	GENERATED_BODY()
};
