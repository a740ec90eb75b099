#include "Engine/LevelStreaming.h"

#include "Components/SceneComponent.h"
#include "Engine/Engine.h"
#include "Engine/Level.h"
#include "Engine/LevelStreamingAlwaysLoaded.h"
#include "Engine/LevelStreamingDynamic.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "GameFramework/Actor.h"
#include "MapFile.h"
#include "Misc/PackageName.h"
#include "UObject/Package.h"
#include "WorldPartition/WorldPartition.h"

DEFINE_LOG_CATEGORY_STATIC(LogLevelStreaming, Log, All);

ULevelStreaming::ULevelStreaming(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bShouldBlockOnLoad(false)
	, bShouldBlockOnUnload(false)
	, bShouldBeVisible(true)
	, bShouldBeLoaded(true)
	, bIsRequestingUnloadAndRemoval(false)
{}

UWorld* ULevelStreaming::GetWorld() const { return HasAnyFlags(RF_ClassDefaultObject) ? nullptr : GetTypedOuter<UWorld>(); }

void ULevelStreaming::SetWorldAsset(const TSoftObjectPtr<UWorld>& NewWorldAsset)
{
	WorldAsset = NewWorldAsset;
	if (PackageNameToLoad.IsNone())
	{
		PackageNameToLoad = GetWorldAssetPackageFName();
	}
}

FString ULevelStreaming::GetWorldAssetPackageName() const { return WorldAsset.GetLongPackageName(); }

FName ULevelStreaming::GetWorldAssetPackageFName() const { return FName(*GetWorldAssetPackageName()); }

bool ULevelStreaming::IsLevelVisible() const { return LoadedLevel && LoadedLevel->bIsVisible; }

bool ULevelStreaming::IsStreamingStatePending() const
{
	const bool bWantsLevel = ShouldBeLoaded() && !bIsRequestingUnloadAndRemoval;
	if (CurrentState == ELevelStreamingState::FailedToLoad)
	{
		return false;
	}
	return bWantsLevel != (LoadedLevel != nullptr) || (bWantsLevel && ShouldBeVisible()) != IsLevelVisible();
}

EStreamingStatus ULevelStreaming::GetLevelStreamingStatus() const
{
	if (IsLevelVisible())
	{
		return LEVEL_Visible;
	}
	if (LoadedLevel)
	{
		return ShouldBeVisible() ? LEVEL_MakingVisible : LEVEL_Loaded;
	}
	return CurrentState == ELevelStreamingState::FailedToLoad ? LEVEL_FailedToLoad : LEVEL_Unloaded;
}

void ULevelStreaming::SetShouldBeLoaded(bool bInShouldBeLoaded) { bShouldBeLoaded = bInShouldBeLoaded; }

void ULevelStreaming::SetShouldBeVisible(bool bInShouldBeVisible) { bShouldBeVisible = bInShouldBeVisible; }

ULevelStreaming* ULevelStreaming::FindStreamingLevel(const ULevel* Level) { return Level ? Level->GetLevelStreaming() : nullptr; }

ULevel* ULevelStreaming::CreateLevel()
{
	FString Error;
	const FString MapName = GetWorldAssetPackageName();
	const TSharedPtr<FMapFile> Map = FMapFile::Load(MapName, Error);
	if (!Map)
	{
		UE_LOG(LogLevelStreaming, Error, TEXT("%s: %s"), *GetWorld()->GetMapName(), *Error);
		return nullptr;
	}
	// Each world gets its own copy of the level, and so does a map that one world uses several times.
	FString PackageName = FPackageName::GetLongPackagePath(MapName) / GetWorld()->StreamingLevelsPrefix
		+ FPackageName::GetShortName(PackageNameToLoad.ToString());
	for (int32 Number = 2; FindPackage(nullptr, *PackageName); ++Number)
	{
		PackageName = FString::Printf(TEXT("%s/%s%s_%d"), *FPackageName::GetLongPackagePath(MapName), *GetWorld()->StreamingLevelsPrefix,
			*FPackageName::GetShortName(PackageNameToLoad.ToString()), Number);
	}
	return Map->MakeLevel(*GetWorld(), PackageName);
}

bool ULevelStreaming::UpdateStreamingState()
{
	UWorld* World = GetWorld();
	const bool bWantsLevel = ShouldBeLoaded() && !bIsRequestingUnloadAndRemoval;
	if (bWantsLevel && !LoadedLevel && CurrentState != ELevelStreamingState::FailedToLoad)
	{
		LoadedLevel = CreateLevel();
		if (!LoadedLevel)
		{
			CurrentState = ELevelStreamingState::FailedToLoad;
			return false;
		}
		LoadedLevel->LevelStreaming = this;
		if (!LevelTransform.Equals(FTransform::Identity))
		{
			for (AActor* Actor : LoadedLevel->Actors)
			{
				if (Actor && !Actor->GetAttachParentActor())
				{
					Actor->SetActorTransform(Actor->GetActorTransform() * LevelTransform);
				}
			}
		}
		CurrentState = ELevelStreamingState::LoadedNotVisible;
		OnLevelLoaded.Broadcast();
	}
	else if (LoadedLevel && bWantsLevel && ShouldBeVisible() && !LoadedLevel->bIsVisible)
	{
		CurrentState = ELevelStreamingState::MakingVisible;
		World->AddToWorld(LoadedLevel);
		CurrentState = ELevelStreamingState::LoadedVisible;
		OnLevelShown.Broadcast();
	}
	else if (LoadedLevel && (!bWantsLevel || !ShouldBeVisible()) && LoadedLevel->bIsVisible)
	{
		CurrentState = ELevelStreamingState::MakingInvisible;
		World->RemoveFromWorld(LoadedLevel);
		CurrentState = ELevelStreamingState::LoadedNotVisible;
		OnLevelHidden.Broadcast();
	}
	else if (LoadedLevel && !bWantsLevel)
	{
		Unload();
	}
	return IsStreamingStatePending();
}

void ULevelStreaming::Unload()
{
	ULevel* Level = LoadedLevel;
	LoadedLevel = nullptr;
	CurrentState = ELevelStreamingState::Unloaded;
	Level->Discard();
	OnLevelUnloaded.Broadcast();
}

ULevelStreamingDynamic::ULevelStreamingDynamic(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bInitiallyLoaded(true)
	, bInitiallyVisible(true)
{}

void ULevelStreamingDynamic::PostLoad()
{
	Super::PostLoad();
	bShouldBeLoaded = bInitiallyLoaded;
	bShouldBeVisible = bInitiallyVisible;
}

// ---------------------------------------------------------------------------------------------------------------------
// The levels of a world

void UWorld::AddStreamingLevel(ULevelStreaming* StreamingLevelToAdd)
{
	if (ensure(StreamingLevelToAdd))
	{
		StreamingLevels.Add(StreamingLevelToAdd);
	}
}

void UWorld::AddUniqueStreamingLevel(ULevelStreaming* StreamingLevelToAdd) { StreamingLevels.AddUnique(StreamingLevelToAdd); }

ULevelStreaming* UWorld::GetLevelStreamingForPackageName(FName PackageName) const
{
	for (ULevelStreaming* Streaming : StreamingLevels)
	{
		if (Streaming && Streaming->GetWorldAssetPackageFName() == PackageName)
		{
			return Streaming;
		}
	}
	return nullptr;
}

void UWorld::AddToWorld(ULevel* Level, const FTransform& LevelTransform, bool bConsiderTimeLimit)
{
	if (!Level || Level->bIsVisible || bIsTearingDown)
	{
		return;
	}
	Level->OwningWorld = this;
	Level->bIsAssociatingLevel = true;
	Levels.AddUnique(Level);
	Level->UpdateLevelComponents();
	Level->InitializeNetworkActors();
	Level->bIsVisible = true;
	if (AreActorsInitialized() && !bStartup) // during the start of the world, the world itself does this
	{
		Level->RouteActorInitialize();
	}
	Level->bIsAssociatingLevel = false;

	FWorldDelegates::LevelAddedToWorldPreBeginPlay.Broadcast(Level, this);
	if (bBegunPlay)
	{
		for (int32 Index = 0; Index < Level->Actors.Num(); ++Index)
		{
			if (AActor* Actor = Level->Actors[Index])
			{
				Actor->DispatchBeginPlay(true);
			}
		}
	}
	FWorldDelegates::LevelAddedToWorld.Broadcast(Level, this);
}

void UWorld::RemoveFromWorld(ULevel* Level, bool bAllowIncrementalRemoval)
{
	if (!Level || !Level->bIsVisible)
	{
		return;
	}
	FWorldDelegates::PreLevelRemovedFromWorld.Broadcast(Level, this);
	Level->bIsBeingRemoved = true;
	for (int32 Index = 0; Index < Level->Actors.Num(); ++Index)
	{
		if (AActor* Actor = Level->Actors[Index])
		{
			Actor->RouteEndPlay(EEndPlayReason::RemovedFromWorld);
		}
	}
	for (int32 Index = 0; Index < Level->Actors.Num(); ++Index) // by index, because the end of an overlap may spawn an actor
	{
		if (AActor* Actor = Level->Actors[Index])
		{
			Actor->UnregisterAllComponents();
		}
	}
	Level->bAreComponentsCurrentlyRegistered = false;
	Level->ResetRouteActorInitializationState();
	Level->bIsVisible = false;
	Level->bIsBeingRemoved = false;
	Levels.Remove(Level);
	FWorldDelegates::LevelRemovedFromWorld.Broadcast(Level, this);
}

void UWorld::UpdateLevelStreaming()
{
	if (bIsLevelStreamingFrozen || bIsTearingDown)
	{
		return;
	}
	if (UWorldPartition* Partition = GetWorldPartition())
	{
		Partition->UpdateStreamingState();
	}
	for (int32 Index = 0; Index < StreamingLevels.Num(); ++Index)
	{
		ULevelStreaming* Streaming = StreamingLevels[Index];
		if (Streaming && Streaming->IsStreamingStatePending())
		{
			// A level that has to block the game is loaded and shown now, instead of over several frames.
			while (Streaming->UpdateStreamingState() && (Streaming->bShouldBlockOnLoad || Streaming->bShouldBlockOnUnload))
			{
			}
		}
	}
	StreamingLevels.RemoveAll(
		[](const ULevelStreaming* Streaming) { return !Streaming || (Streaming->GetIsRequestingUnloadAndRemoval() && !Streaming->HasLoadedLevel()); });
}

void UWorld::FlushLevelStreaming()
{
	do
	{
		UpdateLevelStreaming();
	} while (IsVisibilityRequestPending() && !bIsLevelStreamingFrozen && !bIsTearingDown);
}

void UWorld::BlockTillLevelStreamingCompleted() { FlushLevelStreaming(); }

bool UWorld::IsVisibilityRequestPending() const
{
	return StreamingLevels.ContainsByPredicate([](const ULevelStreaming* Streaming) { return Streaming && Streaming->IsStreamingStatePending(); });
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(LevelStreaming)
#include UE_INLINE_GENERATED_CPP_BY_NAME(LevelStreamingDynamic)
#include UE_INLINE_GENERATED_CPP_BY_NAME(LevelStreamingAlwaysLoaded)
