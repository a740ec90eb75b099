#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"

class AKRBuildable;
class UKRCircuitConnectionComponent;
class UKRFactoryConnectionComponent;
class UKRPipeConnectionComponent;
class UKRRecipe;
class UWorld;

/** Builds by recipe without a player: as a hologram would, but free of cost and without asking whether there is room. Server only. */
namespace SampleConstruction
{
	/** Returns the class of building that the recipe builds, or null. */
	SAMPLECONTENT_API TSubclassOf<AKRBuildable> GetBuildableClass( TSubclassOf<UKRRecipe> recipe );

	/** Builds one building. The callback sets what it must know before it begins play. */
	SAMPLECONTENT_API AKRBuildable& Build(
		UWorld& world, TSubclassOf<UKRRecipe> recipe, const FTransform& transform, TFunctionRef<void( AKRBuildable& )> configure );

	/** Builds a smooth belt from an output to an input, in several pieces if the way is long. */
	SAMPLECONTENT_API void BuildBelt( TSubclassOf<UKRRecipe> recipe, UKRFactoryConnectionComponent& output, UKRFactoryConnectionComponent& input );
	/** Builds a lift from an output to an input that lies straight above or below it. */
	SAMPLECONTENT_API void BuildLift( TSubclassOf<UKRRecipe> recipe, UKRFactoryConnectionComponent& output, UKRFactoryConnectionComponent& input );
	/** Builds a smooth pipeline between two ports, in several pieces if the way is long. */
	SAMPLECONTENT_API void BuildPipeline( TSubclassOf<UKRRecipe> recipe, UKRPipeConnectionComponent& first, UKRPipeConnectionComponent& second );
	SAMPLECONTENT_API void BuildWire( TSubclassOf<UKRRecipe> recipe, UKRCircuitConnectionComponent& first, UKRCircuitConnectionComponent& second );
}
