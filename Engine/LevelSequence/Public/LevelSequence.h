#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "LevelSequence.generated.h"

/** A sequence that plays in a level. It has a length, but no tracks. */
UCLASS(BlueprintType)
class LEVELSEQUENCE_API ULevelSequence : public UObject
{
	GENERATED_BODY()

public:
	/** The length in seconds. */
	UPROPERTY(EditAnywhere, Category=Sequence)
	float Duration = 0.f;

	UPROPERTY(EditAnywhere, Category=Sequence)
	int32 FramesPerSecond = 30;
};
