#pragma once

#include "UObject/Object.h"
#include "KRCircuit.generated.h"

/** The connections that are joined to each other by wires or hidden connections. */
UCLASS( Abstract )
class TESSELLARIS_API UKRCircuit : public UObject
{
	GENERATED_BODY()

public:
	int32 GetCircuitID() const { return mCircuitID; }

	/** Has the circuit gather its members again in the next tick of the circuit subsystem. */
	void MarkAsChanged();

	// TODO(Power): the members, merging and splitting, saving and replication.

protected:
	UPROPERTY( SaveGame )
	int32 mCircuitID = INDEX_NONE;

	bool mHasChanged = false;
};
