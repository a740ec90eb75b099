/*
 * Spawns a spline hologram for tests, shows the points it is given and notes the spline length at
 * each clearance update.
 */
#include "RouteTypes.h"

#include "Buildables/KRBuildable.h"
#include "Buildings.h"
#include "Engine/World.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(RouteTypes)

ATestSplineHologram* ATestSplineHologram::Spawn(UWorld* World)
{
	// Spawning is deferred so that the recipe and the build class are in place before
	// FinishSpawning completes the actor.
	ATestSplineHologram* Hologram = World->SpawnActorDeferred<ATestSplineHologram>(StaticClass(), FTransform::Identity);
	Hologram->SetRecipe(LoadContentClass(TEXT("Buildables/Recipe_Beam")));
	Hologram->SetBuildClass(AKRBuildable::StaticClass());
	Hologram->FinishSpawning(FTransform::Identity);
	Hologram->SetActorHiddenInGame(false);
	return Hologram;
}

void ATestSplineHologram::UpdateClearanceData() { ClearanceLengths.Add(mSplineComponent->GetSplineLength()); }

void ATestSplineHologram::Show(const TArray<FSplinePointData>& Points)
{
	mSplineData = Points;
	UpdateSplineComponent();
}
