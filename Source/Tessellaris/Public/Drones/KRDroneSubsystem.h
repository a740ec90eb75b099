#pragma once

#include "KRSubsystem.h"
#include "KRDroneSubsystem.generated.h"

/** Knows the drones and their ports. */
UCLASS()
class TESSELLARIS_API AKRDroneSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRDroneSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRDroneSubsystem* Get( const UObject* worldContext );
};
