#pragma once

#include "GameFramework/Info.h"
#include "KRFoliageRemovalSubsystem.generated.h"

class APlayerController;
class UHierarchicalInstancedStaticMeshComponent;
class UKRFoliageIdentifier;

/** Remembers which plants were removed, and removes them again. */
UCLASS()
class TESSELLARIS_API AKRFoliageRemovalSubsystem : public AInfo
{
	GENERATED_BODY()

public:
	static AKRFoliageRemovalSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRFoliageRemovalSubsystem* Get( const UObject* worldContext );

	/** Called when the world begins play. Does nothing, since there is nothing to prepare. */
	void Init() {}

	/** Returns whether the component's mesh has the identifier; false for a null or dying component. */
	static bool HasIdentifier( const UHierarchicalInstancedStaticMeshComponent* component, TSubclassOf<UKRFoliageIdentifier> identifier );

	/** Finds the foliage instance with the identifier along a line. Returns whether there is one. */
	bool GetLookAtFoliage( const FVector& start, const FVector& end, TSubclassOf<UKRFoliageIdentifier> identifier,
		UHierarchicalInstancedStaticMeshComponent*& out_component, int32& out_instanceIndex, FVector& out_instanceLocation ) const;

	/** Adds the indices of the foliage instances in a sphere to the lists of their components. Returns whether there are any. */
	bool GetFoliageWithinRadius( const FVector& location, float radius, TMap<UHierarchicalInstancedStaticMeshComponent*, TArray<int32>>& out_instances );

	/** Removes instances of a foliage component, and appends their transforms if an array is given. The player may be null. Returns false for no instances. */
	bool RemoveFoliageInstances(
		APlayerController* player, UHierarchicalInstancedStaticMeshComponent* component, const TArray<int32>& instances, TArray<FTransform>* out_transforms );
};
