/*
 * Lays slabs by adding their data straight to the lightweight subsystem, without spawning an actor
 * for each here, and returns that subsystem to the caller.
 */
#pragma once

#include "BenchmarkGame.h"
#include "Buildables/KRBuildable.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Progression/KRRecipe.h"

inline constexpr double SlabSize = 800.0;

/** Lays a square floor of lightweight slabs at a height of ten metres, from the origin towards +X and +Y. */
inline AKRLightweightBuildableSubsystem& LayFloor(const FGame& Game, int32 Num)
{
	AKRLightweightBuildableSubsystem& Subsystem = *AKRLightweightBuildableSubsystem::Get(Game.GetWorld());
	UClass* const Slab = LoadClass<AKRBuildable>(nullptr, TEXT("/Game/Architecture/Build_Slab.Build_Slab_C"));
	FRuntimeBuildableInstanceData Lightweight;
	Lightweight.BuiltWithRecipe = LoadClass<UKRRecipe>(nullptr, TEXT("/Game/Architecture/Recipe_Slab.Recipe_Slab_C"));
	Lightweight.CustomizationData.Initialize(nullptr, KRCustomDataIndex::NumPerInstance);

	/* Ten slabs give a side of 4, so the last row is not full: index 9 lies at (800, 1600, 1000). */
	const int32 Side = FMath::CeilToInt(FMath::Sqrt(float(Num)));
	for (int32 Index = 0; Index < Num; ++Index)
	{
		/* One record serves for all slabs; only its location changes between calls. */
		Lightweight.Transform.SetLocation(FVector(Index % Side * SlabSize, Index / Side * SlabSize, 1000.0));
		Subsystem.AddFromBuildableInstanceData(Slab, Lightweight);
	}
	return Subsystem;
}
