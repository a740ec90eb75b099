#pragma once

#include "UObject/Object.h"
#include "ObjectTypes.generated.h"

/** A small object with five references. */
UCLASS()
class UBenchmarkNode : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY()
	TObjectPtr<UBenchmarkNode> References[5];
};
