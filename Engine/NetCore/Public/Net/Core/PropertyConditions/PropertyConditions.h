#pragma once

#include "Containers/BitArray.h"
#include "UObject/CoreNetTypes.h"
#include "UObject/Object.h"

/** Keeps which of an object's properties with the condition COND_Custom are replicated at the moment. */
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

/** Is passed to PreReplication, where an object switches its properties with the condition COND_Custom on and off. */
class IRepChangedPropertyTracker
{
public:
	virtual ~IRepChangedPropertyTracker() = default;
	virtual void SetCustomIsActiveOverride(UObject* OwningObject, const uint16 RepIndex, const bool bIsActive) = 0;
};
