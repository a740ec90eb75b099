#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "Widget.generated.h"

/** A part of the user interface. */
UCLASS(Abstract, BlueprintType, Blueprintable)
class UMG_API UWidget : public UObject
{
	GENERATED_BODY()

public:
	virtual void RemoveFromParent() {}
};
