// What it costs the server to place and validate one builder's hologram.

#include "../Tests/Support/HologramFrame.h"
#include "BenchmarkGame.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Equipment/KRBuildGun.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"

#include <benchmark/benchmark.h>

namespace
{
	/** A frame among 10,000 buildings out of reach may take at most 1.5 times as long as among 100. Eight more stand within reach. */
	void PlacementFrame(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		UWorld* const World = Game.GetWorld();
		UClass* const Smelter = LoadClass<AKRBuildable>(nullptr, TEXT("/Game/Machines/Build_Smelter.Build_Smelter_C"));
		const auto Build = [&](const FVector& Location)
		{ AKRBuildableSubsystem::Get(World)->BeginSpawnBuildable(Smelter, FTransform(Location))->FinishSpawning(FTransform(Location)); };

		const FVector Site(-5000, 5000, 0);
		for (int32 Index = 0; Index < 8; ++Index)
		{
			// Places the eight on a circle of 1200 units, 45 degrees apart. Numbers 0 and 4 have
			// the same Y as Site, which gives the hologram something to line up with.
			Build(Site + FRotator(0, Index * 45, 0).Vector() * 1200);
		}
		for (int32 Index = 0; Index < State.range(0); ++Index)
		{
			// The grid has 100 buildings per row and starts at X 0, 5000 units from Site. More
			// buildings add rows along Y, so none comes nearer than that.
			Build(FVector(Index % 100 * 450.0, Index / 100 * 450.0, 0.0));
		}

		AKRBuildGun* const Gun = World->SpawnActor<AKRBuildGun>();
		UKRInventoryComponent* const Inventory = UKRInventoryLibrary::CreateInventoryComponent(Gun, TEXT("Inventory"));
		UClass* const Recipe = LoadClass<UKRRecipe>(nullptr, TEXT("/Game/Machines/Recipe_Roller.Recipe_Roller_C"));
		AKRHologram* const Hologram = AKRHologram::SpawnHologramFromRecipe(Recipe, Gun, Site);
		// Without the guide lines the hologram would stay where it is aimed, and the check after
		// the loop would fail.
		Hologram->SetSnapToGuideLines(true);

		int32 Frame = 0;
		for (auto _ : State)
		{
			// The aim sweeps 200 units along X, so that the hologram keeps moving, and stays 40
			// units off the neighbours' line in Y.
			const FVector Aim = Site + FVector(Frame++ % 200, 40, 0);
			RunHologramFrame(*Hologram, TraceAim(World, Aim + FVector(-300, 0, 200), Aim), Inventory);
		}
		// The aim is at Y 5040, so a hologram at 5000 proves that the guide lines have pulled it
		// over. Otherwise the frames did less than the benchmark claims to measure, and the run is
		// reported as an error.
		if (Hologram->IsHidden() || !FMath::IsNearlyEqual(Hologram->GetActorLocation().Y, Site.Y, 0.1))
		{
			State.SkipWithError("The hologram did not line up with its neighbours.");
		}
	}
	// The two arguments give the two times that the limit compares. Real time also counts work on
	// other threads, which the CPU time of the main thread would miss.
	BENCHMARK(PlacementFrame)->Arg(100)->Arg(10'000)->Iterations(5'000)->Unit(benchmark::kMicrosecond)->UseRealTime();

	/** A frame of the longest belt among 10,000 belts out of reach may take at most 1.5 times as long as among 100. */
	void LongestBeltFrame(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		UWorld* const World = Game.GetWorld();
		UClass* const BeltClass = LoadClass<AKRBuildable>(nullptr, TEXT("/Game/Conveyors/Build_BeltCanvas.Build_BeltCanvas_C"));
		for (int32 Index = 0; Index < State.range(0); ++Index)
		{
			// As in PlacementFrame, the grid begins 5000 units from Site in X, and the belts run
			// away from it.
			const FTransform Place(FVector(Index % 100 * 450.0, Index / 100 * 450.0, 100.0));
			AKRBuildable* const Belt = AKRBuildableSubsystem::Get(World)->BeginSpawnBuildable(BeltClass, Place);
			*CastChecked<AKRBuildableConveyorBelt>(Belt)->GetMutableSplinePointData() = { { FVector(0), FVector(200, 0, 0) },
				{ FVector(400, 0, 0), FVector(200, 0, 0) } };
			Belt->FinishSpawning(Place);
		}

		AKRBuildGun* const Gun = World->SpawnActor<AKRBuildGun>();
		UKRInventoryComponent* const Inventory = UKRInventoryLibrary::CreateInventoryComponent(Gun, TEXT("Inventory"));
		// The belt begins on the open floor and so needs a pole, whose recipe must be available.
		AKRRecipeManager::Get(World)->AddAvailableRecipe(LoadClass<UKRRecipe>(nullptr, TEXT("/Game/Conveyors/Recipe_Trestle.Recipe_Trestle_C")));
		UClass* const Recipe = LoadClass<UKRRecipe>(nullptr, TEXT("/Game/Conveyors/Recipe_BeltCanvas.Recipe_BeltCanvas_C"));
		const FVector Site(-5000, 5000, 0);
		AKRHologram* const Hologram = AKRHologram::SpawnHologramFromRecipe(Recipe, Gun, Site);
		// Runs one whole frame with a trace that comes down to the aim from 300 units behind and
		// 200 above. The setup and the timed loop both use it, so they treat the hologram alike.
		const auto AimAt = [&](const FVector& Aim) { RunHologramFrame(*Hologram, TraceAim(World, Aim + FVector(-300, 0, 200), Aim), Inventory); };

		// The first click fixes the foot of the start's pole, and the second its height.
		AimAt(Site);
		// Both steps must be taken before the loop, since the timed frames move only the far end.
		Hologram->DoMultiStepPlacement(false);
		Hologram->DoMultiStepPlacement(false);

		int32 Frame = 0;
		for (auto _ : State)
		{
			// The far end sweeps 200 units along Y, about 5533 to 5558 units from the start, so
			// the spline changes from frame to frame. It points away from the other belts.
			AimAt(Site + FVector(-5500, 600 + Frame++ % 200, 0));
		}
		// The cost depends on the length, so this catches a belt that was not routed as far as the
		// aim.
		if (Hologram->GetBaseCostMultiplier() != 28)
		{
			State.SkipWithError("The belt is not of the longest length.");
		}
	}
	BENCHMARK(LongestBeltFrame)->Arg(100)->Arg(10'000)->Iterations(5'000)->Unit(benchmark::kMicrosecond)->UseRealTime();
}
