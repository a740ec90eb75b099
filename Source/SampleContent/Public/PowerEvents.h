#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "Rendering/KRPoolDataReaderInterface.h"
#include "PowerEvents.generated.h"

class AKRBuildable;
class AKRBuildableLightSource;

/** The bodies of the events that the sample power buildings answer. */
UCLASS()
class SAMPLECONTENT_API UPowerEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Joins the two power connections of a tower without a wire, unless a save has restored that link. Does nothing on a client. */
	UFUNCTION()
	static void JoinTowerConnections( AKRBuildable* tower );

	// How a lamp lights its surroundings.

	UFUNCTION()
	static FLinearColor GetLampColor( AKRBuildableLightSource* lamp );
	UFUNCTION()
	static float GetLampIntensity( AKRBuildableLightSource* lamp );
	UFUNCTION()
	static FPoolLightSettings GetLampSettings( AKRBuildableLightSource* lamp );
};
