#pragma once

#include "Buildables/KRBuildableConveyorLift.h"
#include "Buildings.h"
#include "Conveyors/KRFactoryConnectionComponent.h"

/** The lifts of the sample game, with speeds of 120 and 480. */
inline constexpr const TCHAR* SlowLift = TEXT("Conveyors/Build_LiftCanvas");
inline constexpr const TCHAR* FastLift = TEXT("Conveyors/Build_LiftSteel");

struct FLiftShape
{
	/** Negative for a lift that runs down from its actor. */
	float Height = 400.f;
	bool bIsReversed = false;
	AKRBuildablePassthrough* BottomHole = nullptr;
	AKRBuildablePassthrough* TopHole = nullptr;
};

/** Spawns a lift as a hologram would: it is linked to the two ports, either of which may be null, before it begins play. */
inline AKRBuildableConveyorLift* SpawnLift(UWorld* World, const TCHAR* Package, const FVector& Location, const FLiftShape& Shape,
	UKRFactoryConnectionComponent* Source = nullptr, UKRFactoryConnectionComponent* Target = nullptr)
{
	AKRBuildableConveyorLift* const Lift = SpawnBuilding<AKRBuildableConveyorLift>(World, Package, Location,
		[&Shape](AKRBuildableConveyorLift& Unfinished)
		{
			Unfinished.SetTopTransform(FTransform(FVector(0.0, 0.0, Shape.Height)));
			Unfinished.SetIsReversed(Shape.bIsReversed);
			Unfinished.SetSnappedPassthrough(AKRBuildableConveyorLift::BottomEnd, Shape.BottomHole);
			Unfinished.SetSnappedPassthrough(AKRBuildableConveyorLift::TopEnd, Shape.TopHole);
			Unfinished.bDeferBeginPlay = true;
		});
	Lift->SetupConnections();
	if (Source)
	{
		Lift->GetConnection0()->SetConnection(Source);
	}
	if (Target)
	{
		Lift->GetConnection1()->SetConnection(Target);
	}
	Lift->DeferredBeginPlay();
	return Lift;
}
