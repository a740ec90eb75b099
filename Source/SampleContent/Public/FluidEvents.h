#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "FluidEvents.generated.h"

class AKRBuildable;

/** The bodies of the events of the spring and the soakaway, with which pipes are tried out. */
UCLASS()
class SAMPLECONTENT_API UFluidEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Pushes the fluid of the building's first slot into its port, without using it up. */
	UFUNCTION()
	static void PushWithoutEnd( AKRBuildable* building, float deltaTime );

	/** Pulls whatever the building's port holds and throws it away. */
	UFUNCTION()
	static void PullAndDiscard( AKRBuildable* building, float deltaTime );
};
