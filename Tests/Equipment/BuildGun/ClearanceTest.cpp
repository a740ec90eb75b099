/*
 * Checks that the lists of nearby buildings kept by the build gun's state and by its hologram
 * match what the clearance detector overlaps. The test fills a site, holds a hologram, then
 * builds, destroys, dismantles, aims and ticks at random. After each step both lists are compared
 * with a fresh walk over the overlaps, which serves as the reference.
 */
#include "Belts.h"
#include "BuildGunFixture.h"
#include "Components/BoxComponent.h"
#include "Equipment/KRActorClearanceData.h"
#include "Hologram/HologramHelpers.h"
#include "Math/RandomStream.h"
#include "TestBuildGun.h"
#include "ValueOf.h"

namespace
{
	/** Moves a hologram through a dense factory that changes all the time. */
	struct NearbyBuildings : FBuildGunFixture
	{
		// Picks from a grid of 13 by 13 places, 5 m apart, so that later picks often meet an
		// existing building.
		FVector PickPlace() { return Site + FVector(Random.RandRange(-6, 6), Random.RandRange(-6, 6), 0) * 500.0; }

		void Build()
		{
			const FVector Place = PickPlace();
			if (!FindBuildableAt(Server, Place))
			{
				if (Random.RandHelper(2) == 0)
				{
					SpawnBeltRun(Server, SlowBelt, Place, { 800.f });
				}
				else
				{
					SpawnBuilding(Server, TEXT("Machines/Build_Smelter"), Place);
				}
			}
		}

		/** Returns the buildings that a detector overlaps, found by a walk over all its overlaps. */
		static TSet<AActor*> FindOverlapped(const UPrimitiveComponent* Detector)
		{
			TSet<AActor*> Found;
			for (const FOverlapInfo& Overlap : Detector->GetOverlapInfos())
			{
				AKRBuildable* const Building = Cast<AKRBuildable>(FHologramHelpers::GetHitActor(Overlap.OverlapInfo));
				if (Building && !Building->GetIsLightweightTemporary() && !Building->ManagedByLightweightBuildableSubsystem())
				{
					Found.Add(Building);
				}
			}
			return Found;
		}

		FRandomStream Random{ 1 };
	};
}

TEST_F(NearbyBuildings, AreThoseThatTheDetectorOverlapsWhateverMovesAndGoes)
{
	for (int32 Num = 0; Num < 150; ++Num)
	{
		Build();
	}
	ATestBuildGun* const Gun = ATestBuildGun::GiveTo(CastChecked<AKRCharacterPlayer>(Server.Join(TEXT("?Name=Ada"))->GetPawn()));
	AKRHologram* const Hologram = Gun->Hold(SmelterRecipe);
	const auto* const Detector = FindComponent<UBoxComponent>(Hologram, TEXT("ClearanceDetector"));
	// Both lists are references into live objects and show changes as they happen, so the gun has
	// to keep this same hologram throughout the loop.
	const auto& Tracked = ValueOf<TArray<FActorClearanceData>>(Gun->GetBuildState(), TEXT("mProximateClearances"));
	const auto& Nearby = ValueOf<TArray<TObjectPtr<AKRBuildable>>>(Hologram, TEXT("mNearbyBuildables"));

	int32 MostFound = 0;
	for (int32 Step = 0; Step < 400; ++Step)
	{
		const int32 Choice = Random.RandHelper(8);
		AKRBuildable* const Building = FindBuildableAt(Server, PickPlace());
		if (Choice == 0)
		{
			Build();
		}
		else if (Choice == 1 && Building)
		{
			Building->Destroy();
		}
		else if (Choice == 2 && Building)
		{
			IKRDismantleInterface::Execute_Dismantle(Building);
		}
		else if (Choice > 3)
		{
			Gun->AimAt(Site + FVector(Random.FRandRange(-3000.0, 3000.0), Random.FRandRange(-3000.0, 3000.0), 0));
		}
		else
		{
			// Choices 1 and 2 also end up here when no building was found.
			Tick();
		}
		const TSet<AActor*> Expected = FindOverlapped(Detector);
		MostFound = FMath::Max(MostFound, Expected.Num());
		TSet<AActor*> Actual;
		for (const FActorClearanceData& Data : Tracked)
		{
			Actual.Add(Data.Actor);
		}
		// Equal counts of the list and its set rule out duplicates, and a set that includes
		// another of the same size is equal to it.
		ASSERT_TRUE(Actual.Num() == Tracked.Num() && Actual.Num() == Expected.Num() && Actual.Includes(Expected)) << "step " << Step;
		ASSERT_TRUE(Nearby.Num() == Expected.Num() && Expected.Includes(TSet<AActor*>(TArray<AActor*>(Nearby)))) << "step " << Step;
	}
	// Without this, a run whose sets stayed almost empty would pass and prove little.
	EXPECT_GT(MostFound, 20);
}
