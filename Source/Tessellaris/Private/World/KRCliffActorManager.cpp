/*
 * Runs grass tasks in the background and applies their results on the game thread. Managers are
 * kept in a static list and looked up by world, and one is spawned when a world has none.
 * EnqueueTask starts and queues a task, Tick collects the finished ones about once a second, and
 * EndPlay waits for the rest.
 */
#include "World/KRCliffActorManager.h"

#include "Engine/World.h"
#include "World/KRCliffActor.h"
#include "World/KRCliffGrassBuilder.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCliffActorManager )

TArray<AKRCliffActorManager*> AKRCliffActorManager::mManagers;

AKRCliffActorManager::AKRCliffActorManager()
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.TickInterval = 1.f;
}

AKRCliffActorManager::~AKRCliffActorManager() = default;

AKRCliffActorManager* AKRCliffActorManager::FindOrSpawn( UWorld& world )
{
	AKRCliffActorManager** const Existing = mManagers.FindByPredicate( [ & ]( const AKRCliffActorManager* each ) { return each->GetWorld() == &world; } );
	AKRCliffActorManager* const Manager = Existing ? *Existing : world.SpawnActor<AKRCliffActorManager>();
	if( Manager && !Existing )
	{
		mManagers.Add( Manager );
	}
	return Manager;
}

void AKRCliffActorManager::EnqueueTask( UWorld* world, TUniquePtr<FGrassTask> asyncTask, AKRCliffActor* cliff )
{
	AKRCliffActorManager* const Manager = FindOrSpawn( *world );
	if( !Manager )
	{
		UE_LOG( LogTemp, Error, TEXT( "Failed to spawn AKRCliffActorManager" ) );
		return;
	}
	// The task is started before the move below, which leaves asyncTask empty.
	asyncTask->StartBackgroundTask();
	Manager->mTaskQueue.Add( { MoveTemp( asyncTask ), cliff } );
}

void AKRCliffActorManager::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	// Running backwards is what makes RemoveAtSwap work here: the entry that fills the gap comes
	// from the end and has already been visited.
	for( int32 Index = mTaskQueue.Num() - 1; Index >= 0; --Index )
	{
		FQueuedTask& Queued = mTaskQueue[ Index ];
		if( !Queued.mTask->IsDone() )
		{
			continue;
		}
		const AKRCliffActor* const Cliff = Queued.mCliff.Get();
		if( Cliff && Cliff->HasGeneratedFoliage() )
		{
			Queued.mTask->GetTask().Apply();
		}
		mTaskQueue.RemoveAtSwap( Index );
	}
}

void AKRCliffActorManager::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	mManagers.Remove( this );
	for( const FQueuedTask& Queued : mTaskQueue )
	{
		// A task must not be destroyed while its work is running, so each is finished before the
		// queue is emptied.
		Queued.mTask->EnsureCompletion();
	}
	mTaskQueue.Empty();
}
