#pragma once

#include "KRSubsystem.h"
#include "KRCircuitSubsystem.generated.h"

class UKRCircuit;

/** Keeps the power circuits: builds them from wires and balances them. */
UCLASS()
class TESSELLARIS_API AKRCircuitSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRCircuitSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRCircuitSubsystem* Get( const UObject* worldContext );

	/** Returns the circuit with this ID, or null. */
	UFUNCTION( BlueprintCallable, Category = "Circuit" )
	UKRCircuit* FindCircuit( int32 circuitID ) const { return mCircuits.FindRef( circuitID ); }

private:
	// TODO(Power): the circuits are formed from wires, and saved.
	UPROPERTY()
	TMap<int32, TObjectPtr<UKRCircuit>> mCircuits;
};
