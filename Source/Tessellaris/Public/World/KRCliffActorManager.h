#pragma once

#include "GameFramework/Actor.h"
#include "Templates/UniquePtr.h"
#include "KRCliffActorManager.generated.h"

class AKRCliffActor;
class FKRAsyncCliffGrassBuilderTask;
template<typename TaskType> class FAsyncTask;

/** Hands the grass that was prepared in the background over to the cliffs of its world, once a second. The first cliff that grows grass spawns it. */
UCLASS()
class TESSELLARIS_API AKRCliffActorManager : public AActor
{
	GENERATED_BODY()

public:
	using FGrassTask = FAsyncTask<FKRAsyncCliffGrassBuilderTask>;

	AKRCliffActorManager();
	~AKRCliffActorManager() override;

	/** Starts a task in the background. Its result is dropped if the cliff has lost its grass components by then. */
	static void EnqueueTask( UWorld* world, TUniquePtr<FGrassTask> asyncTask, AKRCliffActor* cliff );

	void Tick( float deltaSeconds ) override;
	/** Waits for the running tasks. */
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

private:
	struct FQueuedTask
	{
		TUniquePtr<FGrassTask> mTask;
		TWeakObjectPtr<AKRCliffActor> mCliff;
	};

	static AKRCliffActorManager* FindOrSpawn( UWorld& world );

	/** The managers of all worlds that have one. */
	static TArray<AKRCliffActorManager*> mManagers;

	TArray<FQueuedTask> mTaskQueue;
};
