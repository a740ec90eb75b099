#pragma once

#include "Animation/AnimSequenceBase.h"
#include "AnimSequence.generated.h"

/** A single animation of a skeleton. */
UCLASS(BlueprintType)
class ENGINE_API UAnimSequence : public UAnimSequenceBase
{
	GENERATED_BODY()
};
