#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "StationEvents.generated.h"

class AKRBuildableRailroadStation;

/** The bodies of the events that train stations answer. */
UCLASS()
class SAMPLECONTENT_API UStationEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	// A station is called the same on the map as in time tables.
	UFUNCTION()
	static FText GetName( AKRBuildableRailroadStation* station );
	UFUNCTION()
	static void SetName( AKRBuildableRailroadStation* station, const FText& newText );

	UFUNCTION()
	static FLinearColor GetMapColor( AKRBuildableRailroadStation* station ) { return FLinearColor( 0.9f, 0.5f, 0.1f ); }
};
