#pragma once

#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Engine/LevelStreaming.h"
#include "EngineUtils.h"
#include "FoliageType.h"
#include "HandsFixture.h"
#include "InstancedFoliageActor.h"
#include "World/KRFoliageRemovalSubsystem.h"

/** Plays in the wood of Tests/Support/Content/Maps/Wood.txt, part of which streams in and out. */
class FFoliageFixture : public FHandsFixture
{
public:
	static constexpr const TCHAR* WoodMap = TEXT("/Tests/Maps/Wood");

	/** Foliage instances by their type and the hash of their location. */
	using FPlants = TSet<TPair<FName, uint32>>;

	explicit FFoliageFixture(const TCHAR* Map = WoodMap)
	{
		Server = &OpenWorld(Map);
		if (!Server->Get()->GetStreamingLevels().IsEmpty())
		{
			ShowBeyond(*Server, true);
		}
	}

	/** Lets a player in, who stands in the wood and looks along X. The cell to the east streams in later at his client. */
	FPlayer Enter(const FString& Name, const FVector& Feet = FVector(5000, 5000, 0))
	{
		const FPlayer Player = FHandsFixture::Enter(Name, Feet);
		ShowBeyond(*Player.Client, true);
		return Player;
	}

	static AKRFoliageRemovalSubsystem& RemovalsOf(UWorld* World) { return *AKRFoliageRemovalSubsystem::Get(World); }
	/** Returns a type of Content/World/Plants.txt, such as "Alder". */
	static UFoliageType* Type(const TCHAR* Name) { return LoadObject<UFoliageType>(nullptr, *FString::Printf(TEXT("/Game/World/Plants.Foliage_%s"), Name)); }

	static TArray<UHierarchicalInstancedStaticMeshComponent*> ComponentsOf(UWorld* World)
	{
		TArray<UHierarchicalInstancedStaticMeshComponent*> Components;
		for (TActorIterator<AInstancedFoliageActor> It(World); It; ++It)
		{
			It->ForEachFoliageInfo([&](UFoliageType*, FFoliageInfo& Info) { return Components.Add(Info.GetComponent()), true; });
		}
		return Components;
	}
	/** Returns the component of a type in the cell that is always loaded. */
	static UHierarchicalInstancedStaticMeshComponent* Near(UWorld* World, const TCHAR* Name)
	{
		return RemovalsOf(World).GetHISM(FIntVector(0, 0, 0), Type(Name));
	}

	static FTransform TransformOf(const UHierarchicalInstancedStaticMeshComponent* Component, int32 Instance)
	{
		FTransform Transform;
		EXPECT_TRUE(Component->GetInstanceTransform(Instance, Transform, true));
		return Transform;
	}
	static FVector LocationOf(const UHierarchicalInstancedStaticMeshComponent* Component, int32 Instance)
	{
		return TransformOf(Component, Instance).GetLocation();
	}
	static uint32 HashOf(const UHierarchicalInstancedStaticMeshComponent* Component, int32 Instance)
	{
		return AKRFoliageRemovalSubsystem::HashFoliageInstanceLocation(LocationOf(Component, Instance));
	}

	/** Returns all loaded instances. */
	static FPlants Standing(UWorld* World)
	{
		FPlants Result;
		for (const UHierarchicalInstancedStaticMeshComponent* Component : ComponentsOf(World))
		{
			for (int32 Instance = 0; Instance < Component->GetInstanceCount(); ++Instance)
			{
				Result.Add({ Component->GetFName(), HashOf(Component, Instance) });
			}
		}
		return Result;
	}
	static bool AreEqual(const FPlants& A, const FPlants& B) { return A.Num() == B.Num() && A.Includes(B); }

	/** Streams the cell to the east in or out. */
	void ShowBeyond(UWorld* World, bool bShown)
	{
		ULevelStreaming* const Beyond = World->GetStreamingLevels()[0];
		Beyond->SetShouldBeLoaded(bShown);
		Beyond->SetShouldBeVisible(bShown);
		ASSERT_TRUE(AdvanceUntil([&] { return Beyond->IsLevelVisible() == bShown && Beyond->HasLoadedLevel() == bShown; }, 5.0));
	}

	/** Saves the wood and opens it again, without the cell to the east. The clients must have been closed. */
	void RestartWood()
	{
		Save(*Server);
		CloseWorld(*Server);
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		Server = &OpenWorld(WoodMap + FString(TEXT("?loadgame=Restart")));
	}
};
