/*
 * Tests how the subsystem cuts a frame into sub-steps, in what order it ticks buildings and which
 * buildings its queries return. The tests spawn probes that count ticks, add up time and can write
 * themselves to a log, then run a whole frame through TickFactory or the world, or a single
 * sub-step through RunSubStep. Tests that compare a log turn parallel ticking off first, since the
 * probes append to one array without a lock. The registry tests compare query results with lists
 * they keep themselves.
 */
#include "Factory/KRFactoryTickSettings.h"
#include "FactoryFixture.h"
#include "Math/RandomStream.h"
#include "SetValue.h"
#include "UObject/UnrealType.h"
#include "SeedOf.h"

using FactoryTick = FFactoryFixture;
using Registry = FFactoryFixture;

TEST_F(FactoryTick, CutsAFrameIntoEqualSubStepsAndDropsTheTimeBeyondThem)
{
	// The step count is the frame divided by the maximum delta, rounded up and capped. A frame of
	// 0.04 s needs 2.4 steps of 1/60 s, so it gets 3 equal ones. A frame of 0.1 s would need 6, so
	// it gets 3 of 1/60 s and loses the other 0.05 s. A limit of zero or below still yields one
	// tick, but with no time in it.
	const struct
	{
		float Frame, MaxDelta;
		int32 MaxSubsteps;
		int32 NumSteps;
		float Time;
	} Cases[] = {
		{ 0.01f, 1.f / 60, 3, 1, 0.01f },
		{ 0.04f, 1.f / 60, 3, 3, 0.04f },
		{ 0.1f, 1.f / 60, 3, 3, 0.05f },
		{ 0.05f, 0.05f, 4, 1, 0.05f },
		{ 0.051f, 0.05f, 4, 2, 0.051f },
		{ 0.1f, 0.05f, 0, 1, 0.f },
		{ 0.1f, 0.f, 4, 1, 0.f },
		{ 0.1f, -0.05f, -4, 1, 0.f },
		{ 0.f, 0.05f, 4, 1, 0.f },
		{ 1.f, 0.001f, 300, 300, 0.3f },
	};
	UKRFactoryTickSettings* Settings = ChangeDefaults<UKRFactoryTickSettings>();
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(testing::Message() << Case.Frame << " s in " << Case.MaxSubsteps << " steps of " << Case.MaxDelta);
		Settings->mMaxFactoryDeltaTime = Case.MaxDelta;
		Settings->mMaxSubsteps = Case.MaxSubsteps;
		// A fresh probe starts its counters at zero; those of earlier cases stay in the world and
		// tick along unchecked.
		const ATickProbe* Probe = SpawnProbe();
		Subsystem().TickFactory(Case.Frame, LEVELTICK_All);
		EXPECT_EQ(Probe->NumTicks, Case.NumSteps);
		EXPECT_EQ(Probe->NumFirstSubSteps, 1);
		EXPECT_NEAR(Probe->Time, Case.Time, 1e-6);
	}
}

TEST_F(FactoryTick, FollowsTheFramesOfTheWorldWithTheConfiguredLimits)
{
	const ATickProbe* Probe = SpawnProbe();
	// Four steps of 0.05 s cover 0.2 s; the remaining 0.1 s is dropped.
	Tick(0.3f);
	EXPECT_EQ(Probe->NumTicks, 4);
	EXPECT_NEAR(Probe->Time, 0.2, 1e-6);

	// Half speed turns the next 0.02 s into 0.01 s, which brings the sum from 0.2 to 0.21.
	Subsystem().CustomTimeDilation = 0.5f;
	Tick(0.02f);
	EXPECT_NEAR(Probe->Time, 0.21, 1e-6) << "the dropped time is not made up for";

	// Neither a viewport-only tick nor a world tick after unregistering may reach the probe, so
	// the count stays at 5.
	Subsystem().TickFactory(0.02f, LEVELTICK_ViewportsOnly);
	Subsystem().RegisterFactoryTickFunction(false);
	Tick();
	EXPECT_EQ(Probe->NumTicks, 5);
}

TEST_F(FactoryTick, TicksEveryBuildingOncePerSubStepWithTheSameResultOnOneThreadAndOnAll)
{
	// Plays the same random history in a new world and returns the numbers of the surviving
	// probes. Since a probe's number depends on the order in which it and its neighbours tick,
	// equal lists mean that threads did not change the order between linked buildings.
	const auto Play = [this](bool bParallel)
	{
		World = &Open();
		SetVariable(TEXT("t.UseParallelTick"), bParallel);
		// Both runs need the same seed and the same sequence of draws; a draw made in just one
		// mode would give the two worlds different links.
		FRandomStream Random(SeedOf(7));
		TArray<ATickProbe*> Probes;
		const auto AnyProbe = [&] { return Probes[Random.RandHelper(Probes.Num())]; };
		for (int32 Index = 0; Index < 3000; ++Index)
		{
			// Every seventh building does not tick, but can still be shared by two that do.
			Probes.Add(SpawnProbe(FVector(Index * 100.0, 0, 0), [Index](ATickProbe& Probe) { Probe.SetTicks(Index % 7 != 0); }));
			Probes.Last()->Number = Index;
		}
		int32 NumSteps = 0;
		// Links and buildings change before each sub-step, so the grouping has to follow them. The
		// sizes include 0 and one above the number of buildings.
		for (const int32 NumGroups : { 100, 7, 1, 0, 5000, 64, 13, 100 })
		{
			for (int32 Change = 0; Change < 400; ++Change)
			{
				UKRFactoryConnectionComponent* Output = GetOutput(AnyProbe(), Change % 2);
				UKRFactoryConnectionComponent* Input = AnyProbe()->Input;
				Output->ClearConnection();
				// A taken input is left alone, so the output just cleared stays free and links
				// vanish as well as appear.
				if (!Input->IsConnected())
				{
					LinkPorts(Output, Input);
				}
			}
			for (int32 Removal = 0; Removal < 30; ++Removal)
			{
				ATickProbe* Gone = AnyProbe();
				Probes.Remove(Gone);
				Gone->Destroy();
			}
			CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
			SetVariable(TEXT("t.ParallelTickGroupSize"), NumGroups);
			RunSubStep();
			++NumSteps;
		}
		TArray<uint32> Numbers;
		int32 NumMiscounted = 0;
		for (const ATickProbe* Probe : Probes)
		{
			// A building that does not tick must have stayed at zero; the others must have ticked
			// once per sub-step, however often their group changed.
			NumMiscounted += Probe->NumTicks != (Probe->ShouldRegisterToFactoryTickGroup() ? NumSteps : 0);
			Numbers.Add(Probe->Number);
		}
		EXPECT_EQ(NumMiscounted, 0);
		CloseWorld(*World);
		return Numbers;
	};
	EXPECT_TRUE(Play(false) == Play(true));
}

TEST_F(FactoryTick, DirectlyJoinedBuildingsTickTogetherInTheOrderOfTheirRegistration)
{
	SetVariable(TEXT("t.UseParallelTick"), 0);
	TArray<const AActor*> Log;
	const auto Spawn = [&] { return SpawnProbe(FVector::ZeroVector, [&Log](ATickProbe& Probe) { Probe.TickLog = &Log; }); };
	const auto TicksInOrder = [&](const TArray<const AActor*>& Expected)
	{
		Log.Reset();
		RunSubStep();
		return Log == Expected;
	};
	ATickProbe *Gone = Spawn(), *A = Spawn(), *Alone = Spawn(), *B = Spawn(), *C = Spawn();
	ATickProbe* Store = SpawnProbe(FVector::ZeroVector, [](ATickProbe& Probe) { Probe.SetTicks(false); });
	// Gone was registered first, so C, the last one that ticks, moves into its place.
	Gone->Destroy();
	EXPECT_TRUE(TicksInOrder({ C, A, Alone, B })) << "the last building fills the hole";

	// Store does not tick, yet it joins A, B and C into one unit. Within the unit they run in the
	// order they were registered, although C now stands first in the list.
	LinkBuildings(Store, A);
	LinkBuildings(Store, B);
	LinkBuildings(C, Store);
	EXPECT_TRUE(TicksInOrder({ A, B, C, Alone }));

	// This cuts C off, while A and B stay joined through the outputs of Store.
	Store->Input->ClearConnection();
	EXPECT_TRUE(TicksInOrder({ C, A, B, Alone }));

	Subsystem().RemoveBuildable(A);
	EXPECT_TRUE(TicksInOrder({ C, B, Alone })) << "a dismantled building is still linked, but ticks no more";
}

TEST_F(FactoryTick, UnitsAreFormedAgainAfterALoad)
{
	SetVariable(TEXT("t.UseParallelTick"), 0);
	// Linked places lie 2000 apart and neighbours 1000. Two buildings that tick in succession at a
	// distance of 2000 must therefore be a linked pair, as no other pair has that distance.
	const FVector Places[] = { FVector(0, 0, 0), FVector(1000, 0, 0), FVector(2000, 0, 0), FVector(3000, 0, 0) };
	ATickProbe* Built[] = { SpawnProbe(Places[0]), SpawnProbe(Places[1]), SpawnProbe(Places[2]), SpawnProbe(Places[3]) };
	LinkBuildings(Built[0], Built[2]);
	LinkBuildings(Built[1], Built[3]);

	World = &Restart(*World);
	TArray<const AActor*> Log;
	// The restart replaces the actors and the log pointer is not saved, so the buildings are
	// looked up by place and given the log again.
	for (const FVector& Place : Places)
	{
		FindBuildingAt<ATickProbe>(*World, Place)->TickLog = &Log;
	}
	RunSubStep();
	ASSERT_EQ(Log.Num(), 4);
	EXPECT_EQ(FVector::Dist(Log[0]->GetActorLocation(), Log[1]->GetActorLocation()), 2000.0);
	EXPECT_EQ(FVector::Dist(Log[2]->GetActorLocation(), Log[3]->GetActorLocation()), 2000.0);
}

TEST_F(FactoryTick, ForgetsABuildingWhoseLevelIsUnloaded)
{
	ATickProbe* Probe = SpawnProbe();
	// Ends play without destroying the actor, so the probe's counter can still be read afterwards.
	Probe->RouteEndPlay(EEndPlayReason::RemovedFromWorld);
	RunSubStep();
	EXPECT_EQ(Probe->NumTicks, 0);
	EXPECT_FALSE(Subsystem().GetAllBuildables().Contains(Probe));
}

TEST_F(Registry, CountsExactClassesAndListsSubclassesToo)
{
	ATickProbe* Probe = SpawnProbe();
	ATickProbe* Derived = SpawnBuilding<ADerivedTickProbe>(*World);
	SpawnProbe()->Destroy();
	EXPECT_EQ(Probe->GetOwner(), &Subsystem());
	// The derived probe and the destroyed one are both left out of this count.
	EXPECT_EQ(Subsystem().GetBuildableCount(ATickProbe::StaticClass()), 1);
	EXPECT_EQ(Subsystem().GetBuildableCount(ABeltProbe::StaticClass()), 0);
	EXPECT_EQ(Subsystem().GetBuildableCount(nullptr), 0);

	// The null entry shows that the query appends to the array instead of emptying it.
	TArray<AKRBuildable*> Found = { nullptr };
	Subsystem().GetTypedBuildable(ATickProbe::StaticClass(), Found);
	EXPECT_TRUE(Found == TArray<AKRBuildable*>({ nullptr, Probe, Derived }));
	EXPECT_EQ(AKRBuildableSubsystem::Get(static_cast<UWorld*>(nullptr)), nullptr);
}

TEST_F(Registry, FindsTheBuildingsWhoseBoundsOverlapACubeWhileOthersComeAndGo)
{
	FRandomStream Random(SeedOf(3));
	const auto AnyPlace = [&Random] { return Random.VRand() * Random.FRandRange(0.f, 8000.f); };
	TArray<AKRBuildable*> Depots;
	for (int32 Index = 0; Index < 400; ++Index)
	{
		Depots.Add(SpawnBuilding(*World, TEXT("Buildables/Build_Depot"), AnyPlace()));
	}
	while (!Depots.IsEmpty())
	{
		const FVector Center = AnyPlace();
		const FBox Cube = FBox::BuildAABB(Center, FVector(2000.0));
		// A plain search over all remaining depots gives the expected result. It tests against a
		// cube with a half side of 2000, not a sphere.
		TArray<AKRBuildable*> Expected = Depots.FilterByPredicate([&Cube](AKRBuildable* Depot) { return Depot->GetCachedBounds().Intersect(Cube); });
		TArray<AKRBuildable*> Found;
		Subsystem().GetNearestBuildables(Found, Center, 2000.f);
		EXPECT_TRUE(std::is_permutation(Found.begin(), Found.end(), Expected.begin(), Expected.end()));
		// 400 depots go in 40 rounds of 10, so Pop does not meet an empty array.
		for (int32 Removal = 0; Removal < 10; ++Removal)
		{
			Depots.Pop()->Destroy();
		}
	}
}

TEST_F(Registry, FindsOccludersByHorizontalDistanceInTheOrderOfTheirRegistration)
{
	const auto MakeRoof = [](AKRBuildable& Building) { SetValue(&Building, TEXT("mAffectsOcclusion"), true); };
	TArray<AKRBuildable*> Roofs;
	for (int32 Index = 0; Index < 40; ++Index)
	{
		// The great height shows that distance is measured horizontally.
		Roofs.Add(SpawnBuilding(*World, TEXT("Buildables/Build_Depot"), FVector(Index * 100.0, 0, 50000), MakeRoof));
	}
	SpawnProbe();
	// This roof lies within the radius, so it would be found if it were still registered.
	Roofs[0]->Destroy();
	Roofs.Pop(); // It stands exactly at the radius.
	Roofs.RemoveAt(0);
	for (const bool bParallel : { false, true })
	{
		TArray<AKRBuildable*> Found;
		// The radius reaches from X = -100 to 3900, and the roof at 3900 is excluded. The 38 roofs
		// from 100 to 3800 remain, in the same order with and without threads.
		Subsystem().GetOcclusionAffectingBuildebles(Found, FVector(1900, 0, 0), 2000.f, bParallel);
		EXPECT_TRUE(Found == Roofs);
	}
}
