#pragma once

#include "KRSubsystem.h"
#include "KRCircuitSubsystem.generated.h"

/** Keeps the power circuits: builds them from wires and balances them. */
UCLASS()
class TESSELLARIS_API AKRCircuitSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRCircuitSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRCircuitSubsystem* Get( const UObject* worldContext );
};
