#pragma once

#include "UObject/Object.h"
#include "CurveBase.generated.h"

/** The base class of curve assets. */
UCLASS(Abstract)
class ENGINE_API UCurveBase : public UObject
{
	GENERATED_BODY()

public:
	virtual void GetValueRange(float& MinValue, float& MaxValue) const { MinValue = MaxValue = 0.f; }
};
