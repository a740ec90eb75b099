#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "DepotEvents.generated.h"

class AKRBuildable;

/** The bodies of the events that the depot and the buildings derived from it answer. */
UCLASS()
class SAMPLECONTENT_API UDepotEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Lets every item port of the building work on its inventory. */
	UFUNCTION()
	static void BindPortsToInventory( AKRBuildable* building );

	/** Moves at most one item from each input into the inventory. */
	UFUNCTION()
	static void PullFromInputs( AKRBuildable* building, float deltaTime );

	/** Takes at most one item from each input and throws it away. */
	UFUNCTION()
	static void DiscardFromInputs( AKRBuildable* building, float deltaTime );

	/** Adds items to the stack in the first slot, so that the outputs never empty it. */
	UFUNCTION()
	static void RefillFirstSlot( AKRBuildable* building, float deltaTime );
};
