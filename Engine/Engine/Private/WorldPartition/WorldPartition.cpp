/*
 * Decides which cells of a partitioned world are loaded and shown. An update first brings the
 * content bundles in line with their clients, then gathers the streaming sources of the player
 * controllers, and finally gives the cells of the runtime hash their orders. IsStreamingCompleted
 * compares the actual cell states with what given sources need.
 */
#include "WorldPartition/WorldPartition.h"

#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "WorldPartition/ContentBundle/ContentBundleClient.h"
#include "WorldPartition/WorldPartitionRuntimeCell.h"
#include "WorldPartition/WorldPartitionRuntimeSpatialHash.h"

UWorldPartition::UWorldPartition(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bEnableStreaming(true)
	, bEnableServerStreaming(false)
{}

void UWorldPartition::Initialize(UWorld* InWorld, const FTransform& InTransform)
{
	World = InWorld;
	InstanceTransform = InTransform;
}

void UWorldPartition::Uninitialize()
{
	World.Reset();
	StreamingSources.Reset();
}

// Outside Initialize and Uninitialize, the world is found through the outer objects.
UWorld* UWorldPartition::GetWorld() const { return World.IsValid() ? World.Get() : GetTypedOuter<UWorld>(); }

void UWorldPartition::GatherStreamingSources()
{
	StreamingSources.Reset();
	for (FConstPlayerControllerIterator It = World->GetPlayerControllerIterator(); It; ++It)
	{
		(*It)->GetStreamingSources(StreamingSources);
	}
}

void UWorldPartition::UpdateContentBundles()
{
	// The hash refuses an object that it has already, and the removal of one that it does not have.
	for (const auto& Bundle : ContentBundleCells)
	{
		if (FContentBundleClient::IsInjectionRequested(Bundle.Key))
		{
			RuntimeHash->InjectExternalStreamingObject(Bundle.Value);
		}
		else
		{
			RuntimeHash->RemoveExternalStreamingObject(Bundle.Value);
		}
	}
}

void UWorldPartition::UpdateStreamingState()
{
	if (!World.IsValid() || !RuntimeHash)
	{
		return;
	}
	// Must precede the passes over the cells, so that injected cells take part in this same
	// update.
	UpdateContentBundles();
	GatherStreamingSources();
	// A server loads the whole world unless server streaming is enabled.
	const bool bEverything = !bEnableStreaming || (World->IsServer() && !bEnableServerStreaming);

	TMap<const UWorldPartitionRuntimeCell*, EStreamingSourceTargetState> Wanted;
	if (!bEverything)
	{
		RuntimeHash->ForEachStreamingCellsSources(StreamingSources,
			[&Wanted](const UWorldPartitionRuntimeCell* Cell, EStreamingSourceTargetState State)
			{
				// Several sources may want one cell. If one asks for Loaded and another for
				// Activated, the greater state, Activated, wins.
				EStreamingSourceTargetState& Most = Wanted.FindOrAdd(Cell, State);
				Most = FMath::Max(Most, State);
				return true;
			});
	}
	// The pass covers the cells that no source wants too, because those have to be unloaded.
	RuntimeHash->ForEachStreamingCells(
		[&](const UWorldPartitionRuntimeCell* Cell)
		{
			const EStreamingSourceTargetState* State = Wanted.Find(Cell);
			if (bEverything || Cell->IsAlwaysLoaded() || (State && *State == EStreamingSourceTargetState::Activated))
			{
				Cell->Activate();
			}
			else if (State)
			{
				Cell->Load();
			}
			else
			{
				Cell->Unload();
			}
			return true;
		});
}

bool UWorldPartition::IsStreamingCompleted(const TArray<FWorldPartitionStreamingSource>* InStreamingSources) const
{
	if (!World.IsValid())
	{
		return true;
	}
	if (!InStreamingSources || !RuntimeHash)
	{
		// Without sources to check, pending visibility requests are the only measure.
		return !World->IsVisibilityRequestPending();
	}

	// The cells are asked themselves, because a source that has just moved has not requested them yet.
	bool bIsCompleted = true;
	RuntimeHash->ForEachStreamingCellsSources(*InStreamingSources,
		[&bIsCompleted](const UWorldPartitionRuntimeCell* Cell, EStreamingSourceTargetState Target)
		{
			const EWorldPartitionRuntimeCellState State = Cell->GetCurrentState();
			// An activated cell satisfies either target, a loaded one only the target Loaded. If
			// the sources reach no cell, the answer stays true.
			bIsCompleted &= State == EWorldPartitionRuntimeCellState::Activated
				|| (State == EWorldPartitionRuntimeCellState::Loaded && Target == EStreamingSourceTargetState::Loaded);
			return bIsCompleted;
		});
	return bIsCompleted;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(WorldPartition)
