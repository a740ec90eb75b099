#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "DistributionVector.generated.h"

struct FRandomStream;

/** A vector that a particle module asks for each particle. */
UCLASS(Abstract)
class ENGINE_API UDistributionVector : public UObject
{
	GENERATED_BODY()

public:
	/** Whether the values may be precomputed in a table. */
	UPROPERTY()
	bool bCanBeBaked = true;

	/** Whether such a table is out of date. */
	bool bIsDirty = false;

	/** Returns the value at a time. Data is the object that asks, such as a particle component. */
	virtual FVector GetValue(float F = 0.f, UObject* Data = nullptr, int32 LastExtreme = 0, FRandomStream* InRandomStream = nullptr) const
	{
		return FVector::ZeroVector;
	}
};
