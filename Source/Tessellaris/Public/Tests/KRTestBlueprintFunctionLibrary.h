#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "Templates/SubclassOf.h"
#include "KRTestBlueprintFunctionLibrary.generated.h"

class AKRBuildable;
class UKRBlueprintDescriptor;
class UKRBuildableSpawnStrategy;

/** Functions with which gameplay tests fill a world with buildings. */
// TODO(Tests): spawning single buildings and grids, the bounds of a blueprint, connecting buildings, and giving them to the running gameplay test.
UCLASS()
class TESSELLARIS_API UKRTestBlueprintFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/**
	 * Places a blueprint and appends its buildings. Each building is prepared by the first strategy that is compatible with it.
	 *
	 * @return whether there was at least one building.
	 */
	UFUNCTION( BlueprintCallable, Category = "Test", meta=(WorldContext="worldContext") )
	static bool SpawnBlueprintFromDescriptor( UKRBlueprintDescriptor* blueprintDescriptor, const FTransform& transform, UObject* worldContext,
		const TArray<UKRBuildableSpawnStrategy*>& spawnStrategies, TArray<AKRBuildable*>& out_buildables );

	/** Returns the half extents of the box around the colliding components of a class and of its decorator; zero if there are none. */
	UFUNCTION( BlueprintPure, Category = "Test" )
	static FVector EstimateBuildableBounds( const FTransform& originTransform, TSubclassOf<AKRBuildable> buildableClass );
};
