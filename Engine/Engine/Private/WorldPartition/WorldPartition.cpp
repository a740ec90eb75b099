#include "WorldPartition/WorldPartition.h"

#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "WorldPartition/WorldPartitionRuntimeCell.h"
#include "WorldPartition/WorldPartitionRuntimeHash.h"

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

UWorld* UWorldPartition::GetWorld() const { return World.IsValid() ? World.Get() : GetTypedOuter<UWorld>(); }

bool UWorldPartition::IsServerStreamingEnabled() const { return bEnableStreaming && bEnableServerStreaming; }

void UWorldPartition::GatherStreamingSources()
{
	StreamingSources.Reset();
	for (FConstPlayerControllerIterator It = World->GetPlayerControllerIterator(); It; ++It)
	{
		FVector Location;
		FRotator Rotation;
		(*It)->GetPlayerViewPoint(Location, Rotation);
		StreamingSources.Emplace((*It)->GetFName(), Location, Rotation, EStreamingSourceTargetState::Activated);
	}
}

void UWorldPartition::UpdateStreamingState()
{
	if (!World.IsValid() || !RuntimeHash)
	{
		return;
	}
	GatherStreamingSources();
	const bool bEverything = !bEnableStreaming || (World->IsServer() && !bEnableServerStreaming);

	TMap<const UWorldPartitionRuntimeCell*, EStreamingSourceTargetState> Wanted;
	if (!bEverything)
	{
		RuntimeHash->ForEachStreamingCellsSources(StreamingSources,
			[&Wanted](const UWorldPartitionRuntimeCell* Cell, EStreamingSourceTargetState State)
			{
				EStreamingSourceTargetState& Most = Wanted.FindOrAdd(Cell, State);
				Most = FMath::Max(Most, State);
				return true;
			});
	}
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
	return !World.IsValid() || !World->IsVisibilityRequestPending();
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(WorldPartition)
