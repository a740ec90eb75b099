#pragma once

#include "KRSubsystem.h"
#include "KRVehicleSubsystem.generated.h"

class AKRVehicle;

/** Moves the vehicles that drive by themselves. */
UCLASS()
class TESSELLARIS_API AKRVehicleSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRVehicleSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRVehicleSubsystem* Get( const UObject* worldContext );

	const TArray<TObjectPtr<AKRVehicle>>& GetVehicles() const { return mVehicles; }

private:
	// TODO(WheeledVehicles): vehicles register here when they begin play, and leave when they end it.
	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRVehicle>> mVehicles;
};
