/*
 * Carries out the orders of the world partition for a cell by means of a streaming level. Load and
 * Activate create the streaming object when it is first needed, set its two flags and register it
 * with the world. CreateLevel later builds the level from the cell's map and actor sections. The
 * flags are wishes, while GetCurrentState reports what the level has reached.
 */
#include "WorldPartition/WorldPartitionRuntimeCell.h"

#include "Engine/Level.h"
#include "Engine/World.h"
#include "MapFile.h"
#include "UObject/Package.h"
#include "WorldPartition/WorldPartitionLevelStreamingDynamic.h"
#include "WorldPartition/WorldPartitionRuntimeLevelStreamingCell.h"

UWorldPartitionRuntimeCell::UWorldPartitionRuntimeCell(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, ContentBounds(ForceInit)
	, CellBounds(ForceInit)
{}

UWorldPartitionLevelStreamingDynamic* UWorldPartitionRuntimeLevelStreamingCell::GetOrCreateLevelStreaming() const
{
	UWorld* World = GetTypedOuter<UWorld>();
	// Nothing is created for a cell outside a world, so callers must expect null.
	if (!LevelStreaming && World)
	{
		LevelStreaming = NewObject<UWorldPartitionLevelStreamingDynamic>(World);
		LevelStreaming->Initialize(*this);
	}
	return LevelStreaming;
}

ULevel* UWorldPartitionRuntimeLevelStreamingCell::GetLevel() const { return LevelStreaming ? LevelStreaming->GetLoadedLevel() : nullptr; }

EWorldPartitionRuntimeCellState UWorldPartitionRuntimeLevelStreamingCell::GetCurrentState() const
{
	const ULevel* Level = GetLevel();
	// A level that exists but is not visible yet counts as Loaded, even after Activate.
	return !Level           ? EWorldPartitionRuntimeCellState::Unloaded
		: Level->bIsVisible ? EWorldPartitionRuntimeCellState::Activated
							: EWorldPartitionRuntimeCellState::Loaded;
}

EStreamingStatus UWorldPartitionRuntimeLevelStreamingCell::GetStreamingStatus() const
{
	return LevelStreaming ? LevelStreaming->GetLevelStreamingStatus() : LEVEL_Unloaded;
}

void UWorldPartitionRuntimeLevelStreamingCell::Load() const
{
	if (UWorldPartitionLevelStreamingDynamic* Streaming = GetOrCreateLevelStreaming())
	{
		Streaming->SetShouldBeLoaded(true);
		// Clearing this flag lets Load also take an activated cell back to hidden.
		Streaming->SetShouldBeVisible(false);
		// Load may run in every frame, so the level must not be added twice.
		Streaming->GetWorld()->AddUniqueStreamingLevel(Streaming);
	}
}

void UWorldPartitionRuntimeLevelStreamingCell::Activate() const
{
	if (LevelStreaming && LevelStreaming->ShouldBeLoaded() && LevelStreaming->ShouldBeVisible())
	{
		return; // the world partition calls this in every frame
	}
	if (UWorldPartitionLevelStreamingDynamic* Streaming = GetOrCreateLevelStreaming())
	{
		Streaming->SetShouldBeLoaded(true);
		Streaming->SetShouldBeVisible(true);
		Streaming->GetWorld()->AddUniqueStreamingLevel(Streaming);
	}
}

void UWorldPartitionRuntimeLevelStreamingCell::Deactivate() const
{
	// A cell without a streaming object was never asked to load, so none is made here.
	if (LevelStreaming)
	{
		LevelStreaming->SetShouldBeVisible(false);
	}
}

void UWorldPartitionRuntimeLevelStreamingCell::Unload() const
{
	if (LevelStreaming)
	{
		LevelStreaming->SetShouldBeLoaded(false);
		LevelStreaming->SetShouldBeVisible(false);
	}
}

void UWorldPartitionLevelStreamingDynamic::Initialize(const UWorldPartitionRuntimeLevelStreamingCell& InCell)
{
	// CreateLevel reads the cell, so this must be set before the level is requested.
	StreamingCell = &InCell;
	SetShouldBeLoaded(false);
	SetShouldBeVisible(false);
}

ULevel* UWorldPartitionLevelStreamingDynamic::CreateLevel()
{
	// For a world package /Game/Town and a cell named C3, this gives /Game/Town/_Generated_/C3.
	const FString PackageName = FString::Printf(TEXT("%s/_Generated_/%s"), *GetWorld()->GetOutermost()->GetName(), *StreamingCell->GetName());
	ULevel* Level = StreamingCell->Map->MakeCellLevel(*GetWorld(), PackageName, StreamingCell->ActorSections);
	// The cell is held as const, but the level takes a mutable pointer to it.
	Level->SetWorldPartitionRuntimeCell(const_cast<UWorldPartitionRuntimeLevelStreamingCell*>(StreamingCell.Get()));
	return Level;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(WorldPartitionRuntimeCell)
#include UE_INLINE_GENERATED_CPP_BY_NAME(WorldPartitionRuntimeLevelStreamingCell)
#include UE_INLINE_GENERATED_CPP_BY_NAME(WorldPartitionLevelStreamingDynamic)
