/*
 * Supplies the map icon, colors and ghost mesh of trains and their vehicles through static
 * functions that keep no state.
 */
#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "TrainEvents.generated.h"

class AKRRailroadVehicle;
class AKRTrain;
class UStaticMesh;
class UTexture2D;

/** The bodies of the events that trains and their vehicles answer. */
UCLASS()
class SAMPLECONTENT_API UTrainEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static UTexture2D* GetMapIcon( const AKRTrain* train );
	UFUNCTION()
	static FLinearColor GetMapColor( const AKRTrain* train ) { return FLinearColor( 0.8f, 0.3f, 0.2f ); }
	/* Repeats the values in GetMapColor and ignores the vehicle, so changing one color leaves the
	   other as it was. */
	UFUNCTION()
	static FLinearColor GetVehicleColor( AKRRailroadVehicle* vehicle ) { return FLinearColor( 0.8f, 0.3f, 0.2f ); }
	UFUNCTION()
	static UStaticMesh* GetGhost( const AKRRailroadVehicle* vehicle );
};
