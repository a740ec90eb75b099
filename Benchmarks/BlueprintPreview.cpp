// What it costs a player to take up a blueprint, and to move it around.

#include "../Tests/Support/HologramFrame.h"
#include "BenchmarkGame.h"
#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Hologram/KRBlueprintHologram.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Progression/KRRecipe.h"
#include "UObject/UObjectIterator.h"

#include <benchmark/benchmark.h>

namespace
{
	/** A game with one blueprint, in which a quarter of the buildings are belts. */
	class FBlueprintGame
	{
	public:
		explicit FBlueprintGame(int32 NumBuildings)
		{
			TArray<AKRBuildable*> Buildings;
			const int32 Side = FMath::CeilToInt(FMath::Sqrt(float(NumBuildings)));
			for (int32 Index = 0; Index < NumBuildings; ++Index)
			{
				const TCHAR* const Names[] = { TEXT("Machines/*_Smelter"), TEXT("Power/*_Mast"), TEXT("Machines/*_Granary"), TEXT("Conveyors/*_BeltCanvas") };
				const FTransform Place(FVector(Index % Side * 500.0, Index / Side * 500.0, 0.0));
				AKRBuildable* const Building = AKRBuildableSubsystem::Get(GetWorld())->BeginSpawnBuildable(Load(Names[Index % 4], TEXT("Build")), Place);
				Building->SetBuiltWithRecipe(Load(Names[Index % 4], TEXT("Recipe")));
				if (AKRBuildableConveyorBelt* const Belt = Cast<AKRBuildableConveyorBelt>(Building))
				{
					*Belt->GetMutableSplinePointData() = { { FVector(0), FVector(200, 0, 0) }, { FVector(400, 0, 0), FVector(200, 0, 0) } };
				}
				Building->FinishSpawning(Place);
				Buildings.Add(Building);
			}

			AKRBlueprintSubsystem& Blueprints = *AKRBlueprintSubsystem::Get(GetWorld());
			FBlueprintRecord Record;
			Record.BlueprintName = TEXT("Town");
			FBlueprintHeader Header;
			if (Blueprints.WriteBlueprintToArchive(Record, FTransform::Identity, Buildings, FIntVector(8), Header))
			{
				Blueprints.UpdateCachedHeader(Header);
				Blueprint = Blueprints.CreateBlueprintDescriptor(Record, Header, false);
			}
		}

		AKRBlueprintHologram* Hold() const
		{
			const FTransform Place(FVector(-30000, 0, 0));
			auto* const Hologram = GetWorld()->SpawnActorDeferred<AKRBlueprintHologram>(
				Load(TEXT("Blueprints/*_Blueprint"), TEXT("Holo")), Place, nullptr, nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn);
			Hologram->SetRecipe(Load(TEXT("Blueprints/*_Blueprint"), TEXT("Recipe")));
			Hologram->SetBuildClass(Load(TEXT("Blueprints/*_Blueprint"), TEXT("Build")));
			Hologram->SetBlueprintDescriptor(Blueprint);
			Hologram->FinishSpawning(Place);
			return Hologram;
		}

		UWorld* GetWorld() const { return Game.GetWorld(); }

	private:
		/** Loads a class of the sample content, whose file name starts with the given kind. */
		static UClass* Load(const FString& Name, const TCHAR* Kind)
		{
			const FString Path = TEXT("/Game/") + Name.Replace(TEXT("*"), Kind);
			return LoadClass<UObject>(
				nullptr, *(Path + TEXT(".") + Path.RightChop(Path.Find(TEXT("/"), ESearchCase::CaseSensitive, ESearchDir::FromEnd) + 1) + TEXT("_C")));
		}

		const FGame Game{ TEXT("/Game/Maps/Start") };
		UKRBlueprintDescriptor* Blueprint = nullptr;
	};

	int32 CountObjects()
	{
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		int32 Num = 0;
		for (TObjectIterator<UObject> It; It; ++It)
		{
			++Num;
		}
		return Num;
	}

	/** Ten times the buildings may take at most fifteen times as long, and a hundred previews leave no more objects than one. */
	void TakeUp(benchmark::State& State)
	{
		const FBlueprintGame Game(int32(State.range(0)));
		Game.Hold()->Destroy();
		const int32 NumObjects = CountObjects();
		for (auto _ : State)
		{
			Game.Hold()->Destroy();
		}
		if (CountObjects() > NumObjects)
		{
			State.SkipWithError("Previews leave objects behind.");
		}
	}
	BENCHMARK(TakeUp)->Arg(20)->Arg(200)->Arg(2'000)->Iterations(100)->Unit(benchmark::kMillisecond)->UseRealTime();

	/** The blueprint moves along the buildings that it was made from. */
	void Move(benchmark::State& State)
	{
		const FBlueprintGame Game(int32(State.range(0)));
		AKRBlueprintHologram* const Hologram = Game.Hold();
		UKRInventoryComponent* const Inventory = UKRInventoryLibrary::CreateInventoryComponent(Hologram, TEXT("Inventory"));
		const FVector Start(-300 - Hologram->GetBlueprintBounds().Max.X, Hologram->GetBlueprintBounds().Max.Y, 0);
		int32 Frame = 0;
		for (auto _ : State)
		{
			const FVector Aim = Start + FVector(0, Frame++ % 200, 0);
			RunHologramFrame(*Hologram, TraceAim(Game.GetWorld(), Aim + FVector(-300, 0, 200), Aim), Inventory);
		}
	}
	BENCHMARK(Move)->Arg(20)->Arg(200)->Arg(2'000)->Iterations(200)->Unit(benchmark::kMillisecond)->UseRealTime();
}
