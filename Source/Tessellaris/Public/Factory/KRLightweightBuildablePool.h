#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/WeakObjectPtr.h"

class AActor;
class AKRBuildable;
struct FRuntimeBuildableInstanceData;

/**
 * Keeps hidden actors of each lightweight class, so that a temporary is taken and given back instead of spawned and destroyed.
 *
 * A pooled actor stays hidden and without collision while it is in use too: the lightweight's instances are drawn, and hits on them resolve to the actor.
 */
struct TESSELLARIS_API FLightweightBuildablePool
{
	/** Spawns the first actors of each class that has no pool yet. */
	void PreallocPool( AActor* owner, const TArray<TSubclassOf<AKRBuildable>>& classes );

	/** Takes an idle actor and makes it stand in for the lightweight. Returns null if the pool is empty and may not grow. */
	AKRBuildable* GetBuildableFromPool(
		AActor* owner, const FRuntimeBuildableInstanceData* lightweight, int32 index, TSubclassOf<AKRBuildable> buildableClass );

	/** Makes the actor idle again. An actor of a class that has no pool is logged and left as it is. */
	void ReturnBuildableToPool( AKRBuildable* buildable );

	int32 GetNumIdle( TSubclassOf<AKRBuildable> buildableClass ) const;

	/** Where the idle actors wait, far below the ground. */
	static const FTransform PoolTransform;

private:
	using FIdleActors = TArray<TWeakObjectPtr<AKRBuildable>>;

	static AKRBuildable* SpawnBuildableForPool( AActor* owner, TSubclassOf<AKRBuildable> buildableClass );
	static void Grow( AActor* owner, TSubclassOf<AKRBuildable> buildableClass, int32 num, FIdleActors& out_idle );

	TMap<UClass*, FIdleActors> Pool;
};
