#pragma once

#include "Inventory/KRItemPickup.h"
#include "KRGameMode.h"
#include "Map/KRWorldScannableDataGenerator.h"
#include "Save/KRSaveSession.h"
#include "SetValue.h"
#include "World/KRDropPod.h"

/** A pickup, a drop pod or a creature spawner of the level, as a plain list knows it. A spawner has the class of its creatures. */
struct FLevelThing
{
	FWorldScannableData Data;
	bool bIsGone = false;
};

/** Gives the level these things in place of its own. None of them is loaded. */
inline void AssignThings(UWorld* World, const TArray<FLevelThing>& Things)
{
	AKRWorldScannableDataGenerator* const Generator = World->SpawnActorDeferred<AKRWorldScannableDataGenerator>(
		AKRWorldScannableDataGenerator::StaticClass(), FTransform::Identity);
	for (const FLevelThing& Thing : Things)
	{
		if (Thing.Data.ActorClass->IsChildOf<AKRItemPickup>())
		{
			Generator->mItemPickups.Add(Thing.Data);
		}
		else if (Thing.Data.ActorClass->IsChildOf<AKRDropPod>())
		{
			Generator->mDropPods.Add(Thing.Data);
		}
		else
		{
			FCreatureSpawnerWorldScannableData& Spawner = Generator->mCreatureSpawners.AddDefaulted_GetRef();
			Spawner.ActorLocation = Thing.Data.ActorLocation;
			Spawner.CreatureClass = Thing.Data.ActorClass.Get();
		}
	}
	Generator->FinishSpawning(FTransform::Identity);
}

/** Takes a pickup, or loots a pod, as if its actor were loaded. A spawner stays. */
inline void TakeThing(UWorld* World, FLevelThing& Thing)
{
	const FTransform Place(Thing.Data.ActorLocation);
	if (Thing.Data.ActorClass->IsChildOf<AKRDropPod>())
	{
		AKRDropPod* const Pod = World->SpawnActorDeferred<AKRDropPod>(Thing.Data.ActorClass, Place);
		SetValue(Pod, TEXT("mDropPodGuid"), Thing.Data.ActorGuid);
		SetValue(Pod, TEXT("mHasBeenLooted"), true);
		Pod->FinishSpawning(Place);
		Pod->Destroy();
		Thing.bIsGone = true;
	}
	else if (Thing.Data.ActorClass->IsChildOf<AKRItemPickup>())
	{
		AKRItemPickup* const Pickup = World->SpawnActorDeferred<AKRItemPickup>(Thing.Data.ActorClass, Place);
		SetValue(Pickup, TEXT("mItemPickupGuid"), Thing.Data.ActorGuid);
		Pickup->FinishSpawning(Place);
		World->GetAuthGameMode<AKRGameMode>()->GetSaveSession()->mOnLevelPlacedActorDestroyedDelegate.Execute(Pickup);
		Pickup->Destroy();
		Thing.bIsGone = true;
	}
}
