#pragma once

#include "Containers/Queue.h"
#include "Subsystems/WorldSubsystem.h"
#include "VertexAnimationNotifySubsystem.generated.h"

class UKRVertexAnimatedMeshComponent;

/**
 * Does the regular work of the vertex-animated meshes, which do not tick themselves. It fires the effects of those near the player, 30 times a second for
 * the nearest and 10 times for the farthest. Whenever a loop of a producing machine has passed, it offers the machine a variation.
 *
 * In a world without a local player, such as that of a dedicated server, it only keeps its lists.
 */
UCLASS()
class TESSELLARIS_API UVertexAnimationNotifySubsystem : public UTickableWorldSubsystem
{
	GENERATED_BODY()

public:
	// Each of these works on the subsystem of the component's world, and does nothing if there is none.

	/** Queues a component whose effects shall be fired from the next tick on. May be called from any thread. */
	static void AddRelevantComponents( UKRVertexAnimatedMeshComponent* component );
	/** Queues a component whose effects shall not be fired any more. Removals are applied after all additions. May be called from any thread. */
	static void RemoveRelevantComponents( UKRVertexAnimatedMeshComponent* component );
	/** Lists a component that plays variations, and counts its loops from now on. */
	static void AddManagedRandomizedAnimationEntry( UKRVertexAnimatedMeshComponent* component );
	static void RemoveManagedRandomizedAnimationEntry( UKRVertexAnimatedMeshComponent* component );

	void Tick( float deltaTime ) override;
	TStatId GetStatId() const override;

	/** Gives the view of the first local player. Returns false, and leaves the outputs alone, unless he has a pawn or spectates. */
	bool GetPlayerViewpointAndLocation( FVector& out_location, FRotator& out_rotation ) const;

	const TArray<TObjectPtr<UKRVertexAnimatedMeshComponent>>& GetRelevantComponents() const { return mRelevantProxies; }
	const TArray<TObjectPtr<UKRVertexAnimatedMeshComponent>>& GetRandomizedComponents() const { return mAnimationRandomizationList; }

private:
	/** Applies the queued additions and removals. */
	void DequeueEntries();
	void TickAnimationRandomization( float deltaTime );
	void TickEffects( float deltaTime, const FVector& viewLocation );

	// The queues hold weak pointers, because a component may be collected before the next tick.
	TQueue<TWeakObjectPtr<UKRVertexAnimatedMeshComponent>, EQueueMode::Mpsc> mPendingAdditions;
	TQueue<TWeakObjectPtr<UKRVertexAnimatedMeshComponent>, EQueueMode::Mpsc> mPendingRemovals;

	/** The components whose effects are fired. */
	UPROPERTY( VisibleInstanceOnly, Transient, Category = "Animation" )
	TArray<TObjectPtr<UKRVertexAnimatedMeshComponent>> mRelevantProxies;

	/** The components that play variations. */
	UPROPERTY( VisibleInstanceOnly, Transient, Category = "Animation" )
	TArray<TObjectPtr<UKRVertexAnimatedMeshComponent>> mAnimationRandomizationList;
};
