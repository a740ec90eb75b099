#pragma once

#include "Power/KRCircuit.h"
#include "KRPowerCircuit.generated.h"

DECLARE_MULTICAST_DELEGATE_OneParam( FOnCircuitHasPowerChanged, bool );

/** A circuit that carries power. */
UCLASS()
class TESSELLARIS_API UKRPowerCircuit : public UKRCircuit
{
	GENERATED_BODY()

public:
	/** Returns the power circuit with this ID in the object's world, or null. */
	static UKRPowerCircuit* Find( const UObject* worldContext, int32 circuitID );

	bool HasPower() const { return mHasPower; }

	// TODO(Power): the power infos, the balance and the fuse.

	FOnCircuitHasPowerChanged mOnHasPowerChanged;

private:
	bool mHasPower = false;
};
