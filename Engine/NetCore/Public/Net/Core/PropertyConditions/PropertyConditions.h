#pragma once

#include "Containers/BitArray.h"
#include "UObject/CoreNetTypes.h"
#include "UObject/Object.h"

/** Which of an object's properties with the condition COND_Custom go out at all. */
class FCustomPropertyConditionState
{
public:
	explicit FCustomPropertyConditionState(int32 NumProperties = 0)
		: Inactive(false, NumProperties)
	{}

	void SetActiveState(uint16 RepIndex, bool bIsActive) { Inactive[RepIndex] = !bIsActive; }
	bool GetActiveState(uint16 RepIndex) const { return !Inactive[RepIndex]; }
	int32 Num() const { return Inactive.Num(); }

private:
	TBitArray<> Inactive;
};

/** Handed to PreReplication, so that an object can switch its custom properties on and off before each look at them. */
class IRepChangedPropertyTracker
{
public:
	virtual ~IRepChangedPropertyTracker() = default;
	virtual void SetCustomIsActiveOverride(UObject* OwningObject, const uint16 RepIndex, const bool bIsActive) = 0;
};
