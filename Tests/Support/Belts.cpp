/*
 * Spawns conveyor belts for tests, singly or as a chain. SpawnBeltRun calls SpawnBelt for each
 * length and hands the new belt's Connection1 to the next call as its source, so belts must be
 * made from upstream to downstream.
 */
#include "Belts.h"

#include "Buildings.h"
#include "Conveyors/KRFactoryConnectionComponent.h"

TArray<FSplinePointData> MakeStraightSpline(const FVector& End) { return { FSplinePointData(FVector::ZeroVector, End), FSplinePointData(End, End) }; }

AKRBuildableConveyorBelt* SpawnBelt(UWorld* World, UClass* Class, const FVector& Location, const TArray<FSplinePointData>& Points,
	UKRFactoryConnectionComponent* Source, UKRFactoryConnectionComponent* Target)
{
	AKRBuildableConveyorBelt* const Belt = SpawnBuilding<AKRBuildableConveyorBelt>(World, Class, FTransform(Location),
		[&Points](AKRBuildableConveyorBelt& Unfinished)
		{
			*Unfinished.GetMutableSplinePointData() = Points;
			// Holds play back past FinishSpawning, because the ports are linked only after that;
			// DeferredBeginPlay then starts it.
			Unfinished.bDeferBeginPlay = true;
		});
	Belt->SetupConnections();
	if (Source)
	{
		Belt->GetConnection0()->SetConnection(Source);
	}
	if (Target)
	{
		Belt->GetConnection1()->SetConnection(Target);
	}
	Belt->DeferredBeginPlay();
	return Belt;
}

TArray<AKRBuildableConveyorBelt*> SpawnBeltRun(UWorld* World, const TCHAR* Package, const FVector& Start, const TArray<float>& Lengths,
	UKRFactoryConnectionComponent* Source, UKRFactoryConnectionComponent* Target)
{
	TArray<AKRBuildableConveyorBelt*> Belts;
	FVector Location = Start;
	for (const float Length : Lengths)
	{
		// Num() is still the index of the belt to be added: with three lengths, Target goes to the
		// belt made at 2.
		const bool bIsLast = Belts.Num() == Lengths.Num() - 1;
		Belts.Add(SpawnBelt(World, LoadContentClass(Package), Location, MakeStraightSpline(FVector(Length, 0.0, 0.0)), Source, bIsLast ? Target : nullptr));
		Source = Belts.Last()->GetConnection1();
		Location.X += Length;
	}
	return Belts;
}
