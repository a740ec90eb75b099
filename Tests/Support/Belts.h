#pragma once

#include "Buildables/KRBuildableConveyorBelt.h"

/** The belts of the sample game, with speeds of 120, 240 and 480. */
inline constexpr const TCHAR* SlowBelt = TEXT("Conveyors/Build_BeltCanvas");
inline constexpr const TCHAR* MediumBelt = TEXT("Conveyors/Build_BeltRubber");
inline constexpr const TCHAR* FastBelt = TEXT("Conveyors/Build_BeltSteel");

/** Returns the two points of a straight spline from the origin to End. */
TArray<FSplinePointData> MakeStraightSpline(const FVector& End);

/** Spawns a belt as a hologram would: it is linked to the two ports, either of which may be null, before it begins play. */
AKRBuildableConveyorBelt* SpawnBelt(UWorld* World, UClass* Class, const FVector& Location, const TArray<FSplinePointData>& Points,
	UKRFactoryConnectionComponent* Source = nullptr, UKRFactoryConnectionComponent* Target = nullptr);

/** Spawns straight belts of these lengths, one behind the other along X. Returns them with the upstream one first. */
TArray<AKRBuildableConveyorBelt*> SpawnBeltRun(UWorld* World, const TCHAR* Package, const FVector& Start, const TArray<float>& Lengths,
	UKRFactoryConnectionComponent* Source = nullptr, UKRFactoryConnectionComponent* Target = nullptr);
