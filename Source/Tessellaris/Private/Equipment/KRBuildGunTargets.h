#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/ObjectPtr.h"

class AActor;
class AKRBlueprintProxy;
class UKRItemDescriptor;
class UKRRecipe;
class UStaticMeshComponent;
class UWorld;
struct FInventoryStack;

/** What the states of the build gun need to know of the actors that they aim at. */
namespace KRBuildGunTargets
{
	/** Returns the item that a building or a vehicle was built from; null for any other actor. */
	TSubclassOf<UKRItemDescriptor> GetBuiltWithDescriptor( const AActor* actor );

	bool HasDismantleInterface( const AActor& actor );

	/** Returns whether the actor is destroyed, dismantled or an idle temporary. All of these can still be named, and hit by an older trace. */
	bool IsGone( const AActor& actor );

	bool IsLightweightTemporary( const AActor* actor );

	/** Returns whether the actor is a temporary whose lightweight has been removed. Such an actor waits in the pool, and stands for nothing. */
	bool IsIdleTemporary( const AActor* actor );

	/** Returns the ingredients of a recipe as stacks; none for a null recipe. */
	TArray<FInventoryStack> GetRecipeRefund( TSubclassOf<UKRRecipe> recipe );

	/** Creates a mesh on the proxy that shows its bounding box. */
	UStaticMeshComponent* CreateBoundsMesh( const AKRBlueprintProxy& proxy );

	/** Spawns an actor around which lightweights get temporaries. Returns null if the world has no lightweight subsystem, or if that is switched off. */
	AActor* AddInstanceConverter( UWorld* world, float radius, const FTransform& transform );
	void MoveInstanceConverter( AActor* converter, const FVector& location );
	/** Destroys the converter, if there is one, and clears the reference to it. */
	void RemoveInstanceConverter( TObjectPtr<AActor>& converter );
}
