#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "PowerEvents.generated.h"

class AKRBuildable;

/** The bodies of the events that the sample power buildings answer. */
UCLASS()
class SAMPLECONTENT_API UPowerEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Joins the two power connections of a tower without a wire, unless a save has restored that link. Does nothing on a client. */
	UFUNCTION()
	static void JoinTowerConnections( AKRBuildable* tower );
};
