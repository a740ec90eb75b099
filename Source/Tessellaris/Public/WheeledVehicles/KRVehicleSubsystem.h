#pragma once

#include "KRSubsystem.h"
#include "KRVehicleSubsystem.generated.h"

/** Moves the vehicles that drive by themselves. */
UCLASS()
class TESSELLARIS_API AKRVehicleSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRVehicleSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRVehicleSubsystem* Get( const UObject* worldContext );
};
