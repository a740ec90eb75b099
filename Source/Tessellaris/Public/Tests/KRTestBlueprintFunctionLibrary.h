#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "Templates/SubclassOf.h"
#include "KRTestBlueprintFunctionLibrary.generated.h"

class AKRBuildable;
class UKRBlueprintDescriptor;
class UKRBuildableSpawnStrategy;
class UKRBuildableSpawnStrategy_Spline;
class UKRConnectionComponent;

/**
 * Functions with which gameplay tests fill a world with buildings. All transforms are in world space, and out_buildables is appended to.
 *
 * What is spawned while a hook or an event of a gameplay test runs belongs to that test, and is removed when the test ends.
 */
UCLASS()
class TESSELLARIS_API UKRTestBlueprintFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Builds one building, without cost. Returns null if it cannot be built, and for a building that has become a lightweight. */
	UFUNCTION( BlueprintCallable, Category = "Test", meta=(WorldContext="worldContext") )
	static AKRBuildable* SpawnBuildableFromClass(
		TSubclassOf<AKRBuildable> buildableClass, const FTransform& transform, UObject* worldContext, UKRBuildableSpawnStrategy* spawnStrategy );

	/**
	 * Places a blueprint. Each building is prepared by the first strategy that is compatible with it.
	 *
	 * @return whether there was at least one building.
	 */
	UFUNCTION( BlueprintCallable, Category = "Test", meta=(WorldContext="worldContext") )
	static bool SpawnBlueprintFromDescriptor( UKRBlueprintDescriptor* blueprintDescriptor, const FTransform& transform, UObject* worldContext,
		const TArray<UKRBuildableSpawnStrategy*>& spawnStrategies, TArray<AKRBuildable*>& out_buildables );

	/**
	 * Builds a grid around the transform. Its cells are cubes that hold the building.
	 *
	 * @param spacingX, spacingY the distances between the cells; if one is negative, both are half a cell.
	 * @return whether out_buildables holds anything.
	 */
	UFUNCTION( BlueprintCallable, Category = "Test", meta=(WorldContext="worldContext") )
	static bool SpawnUniformGridOfBuildables( TSubclassOf<AKRBuildable> buildableClass, const FTransform& transform, int32 gridSizeX, int32 gridSizeY,
		UObject* worldContext, TArray<AKRBuildable*>& out_buildables, UKRBuildableSpawnStrategy* spawnStrategy, float spacingX = -1.f, float spacingY = -1.f );

	/** Works like SpawnUniformGridOfBuildables, but its cells are as long and as wide as the blueprint. */
	UFUNCTION( BlueprintCallable, Category = "Test", meta=(WorldContext="worldContext") )
	static bool SpawnUniformGridOfBlueprints( UKRBlueprintDescriptor* blueprintDescriptor, const FTransform& transform, int32 gridSizeX, int32 gridSizeY,
		UObject* worldContext, TArray<AKRBuildable*>& out_buildables, const TArray<UKRBuildableSpawnStrategy*>& spawnStrategies, float spacingX = -1.f,
		float spacingY = -1.f );

	/** Returns the half extents of the box around the colliding components of a class and of its decorator; zero if there are none. */
	UFUNCTION( BlueprintPure, Category = "Test" )
	static FVector EstimateBuildableBounds( const FTransform& originTransform, TSubclassOf<AKRBuildable> buildableClass );

	/** Returns the half extents of the box around a blueprint; zero if it has no colliding components. It loads the blueprint as a preview. */
	UFUNCTION( BlueprintCallable, Category = "Test", meta=(WorldContext="worldContext") )
	static FVector DetermineBlueprintBounds( const FTransform& originTransform, UKRBlueprintDescriptor* blueprintDescriptor, UObject* worldContext );

	/** Connects two ports, tracks or power connections. The former connections of ports are cleared. Does nothing if the two are of different kinds. */
	UFUNCTION( BlueprintCallable, Category = "Test" )
	static void MakeConnectionBetweenComponents( UKRConnectionComponent* connection0, UKRConnectionComponent* connection1 );

	/** Builds a belt, a pipe, a track or the like from one connection to another, and connects it. Returns null if the class has no spline. */
	UFUNCTION( BlueprintCallable, Category = "Test" )
	static AKRBuildable* SpawnSplineBuildable( TSubclassOf<AKRBuildable> buildableClass, UKRConnectionComponent* fromConnection,
		UKRConnectionComponent* toConnection, UKRBuildableSpawnStrategy_Spline* customSplineStrategy );
};
