#pragma once

#include "Containers/Queue.h"
#include "Subsystems/WorldSubsystem.h"
#include "VTXAnimManager.generated.h"

class UKRColoredVTXAnimMesh;

/**
 * Plays the effect timelines of the coloured vertex-animated meshes that are significant: about 45 times a second for the nearest, and every two seconds
 * at the end of their range.
 *
 * In a world without a local player, such as that of a dedicated server, it only keeps its list.
 */
UCLASS()
class TESSELLARIS_API UVTXAnimManager : public UTickableWorldSubsystem
{
	GENERATED_BODY()

public:
	/** Queues a mesh whose timelines shall be played from the next tick on. May be called from any thread. */
	static void AddRelevantComponents( UKRColoredVTXAnimMesh* mesh );
	/** Queues a mesh whose timelines shall not be played any more. Removals are applied after all additions. May be called from any thread. */
	static void RemoveRelevantComponents( UKRColoredVTXAnimMesh* mesh );

	void Tick( float DeltaTime ) override;
	TStatId GetStatId() const override;

	/** Gives the view of the first local player. Leaves the outputs alone unless he has a pawn or spectates. */
	void GetPlayerViewpointAndLocation( FVector& out_location, FRotator& out_rotation ) const;

	const TArray<TObjectPtr<UKRColoredVTXAnimMesh>>& GetRelevantMeshes() const { return mRelevantProxies; }

private:
	/** Applies the queued additions and removals. */
	void DequeueEntries();

	// The queues hold weak pointers, because a mesh may be collected before the next tick.
	TQueue<TWeakObjectPtr<UKRColoredVTXAnimMesh>, EQueueMode::Mpsc> mPendingAdditions;
	TQueue<TWeakObjectPtr<UKRColoredVTXAnimMesh>, EQueueMode::Mpsc> mPendingRemovals;

	/** The meshes whose timelines are played. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRColoredVTXAnimMesh>> mRelevantProxies;
};
