#pragma once

#include "UObject/Object.h"
#include "CurveBase.generated.h"

/** The base class of curve assets. */
UCLASS(Abstract)
class ENGINE_API UCurveBase : public UObject
{
	GENERATED_BODY()

public:
	virtual void GetTimeRange(float& MinTime, float& MaxTime) const { MinTime = MaxTime = 0.f; }
	virtual void GetValueRange(float& MinValue, float& MaxValue) const { MinValue = MaxValue = 0.f; }
};
