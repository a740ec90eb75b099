#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "AnimInstance.generated.h"

/** The base of the classes that animate a skeletal mesh. A shell. */
UCLASS(transient, Blueprintable, BlueprintType)
class ENGINE_API UAnimInstance : public UObject
{
	GENERATED_BODY()
};
