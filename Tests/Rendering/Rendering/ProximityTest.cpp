/*
 * These tests check that the proximity subsystem counts buildings near a point as a plain loop
 * over all of them would. They also follow buildings that are destroyed or leave play, the reuse
 * of pooled decals and the attachment to the local player's pawn. Buildings reach the subsystem by
 * direct registration in the first test and by being spawned in the next two.
 */
#include "Buildings.h"
#include "Components/DecalComponent.h"
#include "EngineUtils.h"
#include "GameFramework/Character.h"
#include "Player/KRPlayerController.h"
#include "Rendering/KRProximitySubsystem.h"
#include "SignificanceProbes.h"
#include "SeedOf.h"

using Proximity = FBuildingFixture;

TEST_F(Proximity, IsNearBaseAgreesWithALoopInTwoWorlds)
{
	// The region size may change how buildings are grouped but never the answer, even when it is
	// fractional or zero.
	for (const float RegionSize : { 25000.f, 3000.5f, 0.f })
	{
		AKRProximitySubsystem* Subsystems[2];
		TArray<FProximityEntry> Buildings[2];
		for (AKRProximitySubsystem*& Subsystem : Subsystems)
		{
			Subsystem = AKRProximitySubsystem::GetProximitySubsystem(OpenWorld());
			Subsystem->mRegionSize = RegionSize;
		}
		FRandomStream Random(SeedOf(11));
		// The factor moves coordinates off values that a float can hold. Removal below passes the
		// rounded position, so it must still find what was registered with the unrounded one.
		const auto RandomPlace = [&] { return FVector(Random.FRandRange(-6e4, 6e4), Random.FRandRange(-6e4, 6e4), Random.FRandRange(-2e4, 2e4)) * 1.0000001; };

		for (int32 Step = 0; Step < 1500; ++Step)
		{
			AKRProximitySubsystem& Subsystem = *Subsystems[Step % 2];
			TArray<FProximityEntry>& Entries = Buildings[Step % 2];
			const FVector Place = RandomPlace();
			// Quarters add up exactly in a float, so the order of summing cannot change a total.
			const float Weight = Random.RandRange(0, 8) * 0.25f;
			Subsystem.RegisterFactoryBuildingToProximitySystem(Place, Weight);
			Entries.Add({ FVector3f(Place), Weight });
			if (Step % 5 == 0)
			{
				const int32 Index = Random.RandRange(0, Entries.Num() - 1);
				Subsystem.RemoveFactoryBuildingToProximitySystem(FVector(Entries[Index].Position), Entries[Index].Weight);
				// No building has weight 99, so this call must remove nothing although the place
				// matches.
				Subsystem.RemoveFactoryBuildingToProximitySystem(Place, 99.f);
				Entries.RemoveAt(Index);
			}

			const FVector Location = RandomPlace();
			// No two places here are more than about 175,000 apart, so the huge range takes in
			// every building.
			const float Range = Step % 97 == 0 ? 1e12f : Random.FRandRange(0.f, 40000.f);
			const bool bIgnoreWeight = Step % 3 == 0;
			// The subsystem computes in float, so a building within a centimetre or so of the border may count or not.
			const auto SumWithin = [&](double Distance)
			{
				float Total = 0.f;
				for (const FProximityEntry& Entry : Entries)
				{
					Total += FVector::Dist(FVector(Entry.Position), Location) < Distance ? (bIgnoreWeight ? 1.f : Entry.Weight) : 0.f;
				}
				// A fractional sum is rounded up: weights of 2.25 satisfy a threshold of 3 but not
				// of 4.
				return FMath::CeilToInt(Total);
			};
			ASSERT_TRUE(Subsystem.IsNearBase(Location, Range, SumWithin(Range - 0.05), bIgnoreWeight)) << Step;
			ASSERT_FALSE(Subsystem.IsNearBase(Location, Range, SumWithin(Range + 0.05) + 1, bIgnoreWeight)) << Step;
		}
	}
}

TEST_F(Proximity, BuildingsCountWhileTheyStandAndARemovalSpawnsNoSubsystem)
{
	FTestWorld& World = Open();
	const FVector Place(13000.1, 0.0, 0.0);
	AKRBuildable* First = SpawnBuilding(World, TEXT("Buildables/Build_Depot"), Place);
	AKRBuildable* Second = SpawnBuilding(World, TEXT("Buildables/Build_Depot"), Place * 5.0);
	AKRProximitySubsystem* Subsystem = AKRProximitySubsystem::GetProximitySubsystem(World);
	EXPECT_TRUE(Subsystem->IsNearBase(FVector(12000.0, 0.0, 0.0), 6500.f, 1));
	First->Destroy();
	EXPECT_FALSE(Subsystem->IsNearBase(FVector(12000.0, 0.0, 0.0), 6500.f, 1));

	// With the subsystem gone first, the second building's removal has nothing to report to and
	// must not create a new one.
	Subsystem->Destroy();
	Second->Destroy();
	EXPECT_FALSE(TActorIterator<AKRProximitySubsystem>(World.Get()));
}

TEST_F(Proximity, ABuildingWhoseLevelIsUnloadedNoLongerCounts)
{
	FTestWorld& World = Open();
	const FVector Place(13000.0, 0.0, 0.0);
	AKRBuildable* Building = SpawnBuilding(World, TEXT("Buildables/Build_Depot"), Place);
	const AKRProximitySubsystem* Subsystem = AKRProximitySubsystem::GetProximitySubsystem(World);
	ASSERT_TRUE(Subsystem->IsNearBase(Place, 100.f, 1));

	// The building leaves play without being destroyed, so its removal must not depend on
	// destruction.
	Building->RouteEndPlay(EEndPlayReason::RemovedFromWorld);
	EXPECT_FALSE(Subsystem->IsNearBase(Place, 100.f, 1));
}

TEST_F(Proximity, AFullPoolReusesTheOldestDecal)
{
	FTestWorld& World = OpenWorld();
	AKRProximitySubsystem* Subsystem = AKRProximitySubsystem::GetProximitySubsystem(World);
	UMaterialInterface* Material = NewObject<UFootprintMaterial>();
	const auto Spawn = [&](double X) { Subsystem->SpawnPooledDecal(World, Material, FVector(1.0), FVector(X, 0.0, 0.0), FRotator::ZeroRotator, 1.f); };
	Spawn(0.0);
	const UDecalComponent* Oldest = Subsystem->mPooledDecals[0];
	// With the first spawn this makes 21 decals for 20 places, so the first decal moves to X = 20
	// and to the end of the list.
	for (int32 Index = 1; Index <= 20; ++Index)
	{
		Spawn(Index);
	}
	ASSERT_EQ(Subsystem->mPooledDecals.Num(), 20);
	EXPECT_TRUE(Subsystem->mPooledDecals.Last() == Oldest);
	EXPECT_EQ(Oldest->GetComponentLocation().X, 20.0);

	Advance(1.5);
	Spawn(21.0);
	EXPECT_EQ(Subsystem->mPooledDecals.Num(), 1);
}

TEST_F(Proximity, FollowsTheLocalPlayersPawn)
{
	FTestWorld& World = OpenClient(Open());
	AKRPlayerController* Player = CastChecked<AKRPlayerController>(World.GetPlayer());
	AKRProximitySubsystem* Subsystem = AKRProximitySubsystem::GetProximitySubsystem(World);
	Subsystem->SetOwner(Player);
	Subsystem->SetupPlayerBinds(Player);

	APawn* Pawn = World->SpawnActor<ACharacter>(ACharacter::StaticClass(), FTransform(FVector(900.0, 0.0, 500.0)));
	// The binds already exist, so the subsystem must react to this change of pawn.
	Player->SetPawn(Pawn);
	EXPECT_EQ(Subsystem->GetAttachParentActor(), Pawn);
	EXPECT_EQ(Subsystem->GetActorLocation().X, 900.0);
}
