#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "DroneEvents.generated.h"

class AKRBuildableDroneStation;
class AKRVehicle;

/** The bodies of the events that the drones and their station answer. */
UCLASS()
class SAMPLECONTENT_API UDroneEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static FLinearColor GetMapColor( AKRVehicle* drone ) { return FLinearColor( 0.7f, 0.8f, 0.9f ); }

	/** Returns the name that the players have given the station. */
	UFUNCTION()
	static FText GetStationName( AKRBuildableDroneStation* station );
	UFUNCTION()
	static FLinearColor GetStationMapColor( AKRBuildableDroneStation* station ) { return FLinearColor( 0.5f, 0.7f, 0.9f ); }
};
