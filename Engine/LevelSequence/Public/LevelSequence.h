#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "LevelSequence.generated.h"

/** Something that happens in a level over a time. */
UCLASS(BlueprintType)
class LEVELSEQUENCE_API ULevelSequence : public UObject
{
	GENERATED_BODY()

public:
	/** Seconds. */
	UPROPERTY(EditAnywhere, Category=Sequence)
	float Duration = 0.f;

	UPROPERTY(EditAnywhere, Category=Sequence)
	int32 FramesPerSecond = 30;
};
