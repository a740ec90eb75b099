/*
 * Builds small factories of sources, attachments, belts, lifts and sinks, runs them for a fixed
 * time and compares what arrives with what set out. The fixture gives buildings places of their
 * own and joins them through their ports. Its main measure is a balance: what the spawners made
 * must equal what was sunk plus what the buildings still hold, also after a save is loaded. Other
 * tests cover sort rules, lift shapes and upgrades, clients and fluid rates.
 */
#include "Belts.h"
#include "Buildables/KRBuildableCheatFluidSink.h"
#include "Buildables/KRBuildableCheatFluidSpawner.h"
#include "Buildables/KRBuildableCheatItemSink.h"
#include "Buildables/KRBuildableCheatItemSpawner.h"
#include "Buildables/KRBuildablePassthrough.h"
#include "Buildables/KRBuildablePole.h"
#include "Buildables/KRBuildableSplitterSmart.h"
#include "Engine/StaticMesh.h"
#include "EngineUtils.h"
#include "Lifts.h"
#include "Pipes.h"
#include "Resources/KRAnyUndefinedDescriptor.h"
#include "Resources/KROverflowDescriptor.h"
#include "Resources/KRWildCardDescriptor.h"

#include <random>

namespace
{
	using FPort = UKRFactoryConnectionComponent;

	// Keeps no list of what it spawned. The totals come from walking a world's actors, so they
	// also work on the world that Restart returns.
	class Attachments : public FBuildingFixture
	{
	public:
		static UClass* Ore() { return LoadContentClass(TEXT("Items/Desc_TinOre")); }
		static FPort* Port(AActor* Building, const TCHAR* Kind, int32 Number = 1)
		{
			// Input and 2 give the name Input2. SpawnRandomNetwork relies on null for a port that
			// the building lacks.
			return FindComponent<FPort>(Building, *FString::Printf(TEXT("%s%i"), Kind, Number));
		}
		static FPort* In(AActor* Building, int32 Number = 1) { return Port(Building, TEXT("Input"), Number); }
		static FPort* Out(AActor* Building, int32 Number = 1) { return Port(Building, TEXT("Output"), Number); }

		// The first place is at Y 1000, which leaves Y 0 to tests that place buildings by hand.
		// The counter runs on when a test opens another world.
		FVector NextPlace() { return FVector(0.0, 1000.0 * ++NumPlaces, 0.0); }
		template<class T = AKRBuildable> T* Spawn(UWorld* World, const TCHAR* Package) { return SpawnBuilding<T>(World, Package, NextPlace()); }
		// The belt lies at a place of its own; the ports passed here are what joins it to the
		// buildings. A null To leaves its far end open.
		void Link(UWorld* World, FPort* From, FPort* To) { SpawnBeltRun(World, FastBelt, NextPlace(), { 400.f }, From, To); }

		FPort* SpawnSource(UWorld* World, float ItemsPerMinute = 0.f)
		{
			auto* Spawner = Spawn<AKRBuildableCheatItemSpawner>(World, TEXT("Creative/Build_ItemSpawner"));
			Spawner->SetItemDescriptor(Ore());
			Spawner->SetItemRateLimit(ItemsPerMinute);
			return Out(Spawner);
		}
		AKRBuildableCheatItemSink* SpawnSink(UWorld* World) { return Spawn<AKRBuildableCheatItemSink>(World, TEXT("Creative/Build_ItemSink")); }

		/** Spawns sources, attachments and sinks, and links them at random by belts and lifts. */
		void SpawnRandomNetwork(UWorld* World, uint32 Seed);

		static void RunFactory(UWorld* World, int32 NumSteps)
		{
			while (NumSteps-- > 0)
			{
				// A step is 0.05 seconds of factory time, so 400 steps make 20 seconds.
				AKRBuildableSubsystem::Get(World)->TickFactory(0.05f, LEVELTICK_All);
			}
		}

		static int32 CountSunk(UWorld* World)
		{
			int32 Num = 0;
			for (TActorIterator<AKRBuildableCheatItemSink> It(World); It; ++It)
			{
				Num += It->GetTotalItemsSunk();
			}
			return Num;
		}

		/** Returns how many of the spawned items are neither sunk nor on the way. */
		static int32 CountLost(UWorld* World)
		{
			// With 10 items spawned, 6 sunk and 4 held, the sum runs -6 + 10 - 4 = 0. A negative
			// result means that items were duplicated.
			int32 Num = -CountSunk(World);
			for (TActorIterator<AKRBuildable> It(World); It; ++It)
			{
				const auto* Spawner = Cast<AKRBuildableCheatItemSpawner>(*It);
				Num += Spawner ? Spawner->GetTotalItemsSpawned() : 0;
				TArray<FInventoryStack> Held;
				It->GetDismantleInventoryReturns(Held);
				for (const FInventoryStack& Stack : Held)
				{
					Num -= Stack.NumItems;
				}
			}
			return Num;
		}

	private:
		int32 NumPlaces = 0;
	};
}

void Attachments::SpawnRandomNetwork(UWorld* World, uint32 Seed)
{
	// The standard fixes this generator's numbers for a seed. Plain remainders keep the choices
	// fixed too, which the standard distributions do not promise.
	std::mt19937 Random(Seed);
	TArray<FPort*> Outputs{ SpawnSource(World), SpawnSource(World), SpawnSource(World, 45.f) };
	// Leads a random open output to the input, by one belt or by a belt and a lift. Outputs must
	// not be empty, or the remainder would divide by zero.
	const auto Feed = [&](FPort* Input)
	{
		FPort* const Output = Outputs[Random() % Outputs.Num()];
		Outputs.Remove(Output);
		if (Random() % 2 == 0)
		{
			Link(World, Output, Input);
			return;
		}
		const FVector Place = NextPlace();
		FPort* const BeltEnd = SpawnBeltRun(World, FastBelt, Place, { 300.f }, Output)[0]->GetConnection1();
		// The belt ends at X 300 and the lift stands at X 400, so items also cross a gap. Braces
		// evaluate the two draws from left to right, which keeps a seed's network the same.
		SpawnLift(World, FastLift, Place + FVector(400.0, 0.0, 0.0), { Random() % 2 ? 400.f : -400.f, Random() % 2 == 0 }, BeltEnd, Input);
	};
	// There are four nodes of each kind. A sorter or splitter takes one output and adds two, a
	// merger takes two and adds one, so the list grows from 3 to 3 + 8 - 4 = 7 without running
	// empty.
	for (int32 Node = 0; Node < 12; ++Node)
	{
		const TCHAR* const Packages[] = { TEXT("Conveyors/Build_Sorter"), TEXT("Conveyors/Build_Splitter"), TEXT("Conveyors/Build_Merger") };
		AKRBuildable* const Attachment = Spawn(World, Packages[Node % 3]);
		// Inputs are fed before the node's own outputs join the list, so a node cannot feed itself
		// and the network has no loops.
		Feed(In(Attachment));
		if (In(Attachment, 2))
		{
			Feed(In(Attachment, 2));
		}
		else
		{
			Outputs.Add(Out(Attachment, 3));
		}
		Outputs.Add(Out(Attachment));
		if (auto* Sorter = Cast<AKRBuildableSplitterSmart>(Attachment))
		{
			// Rules count outputs from 0 and port names count from 1, so the ore goes to Output1
			// and Output3, the two ports put on the list.
			Sorter->SetSortRules({ { Ore(), 0 }, { Ore(), 2 } });
		}
	}
	while (Outputs.Num() > 1) // One output stays blocked.
	{
		Feed(In(SpawnSink(World)));
	}
}

// Compares the sinks one by one, in iteration order. Sums alone would hide items that took another
// way.
TEST_F(Attachments, RandomNetworksGiveTheSameResultOnOneThreadAndOnAll)
{
	std::vector<int32> Totals[2];
	for (const bool bParallel : { false, true })
	{
		SetConsoleVariable(TEXT("t.UseParallelTick"), bParallel ? TEXT("1") : TEXT("0"));
		FTestWorld& World = Open();
		for (uint32 Seed = 0; Seed < 12; ++Seed)
		{
			SpawnRandomNetwork(World, Seed);
		}
		RunFactory(World, 400);
		EXPECT_EQ(CountLost(World), 0);
		for (TActorIterator<AKRBuildableCheatItemSink> It(World.Get()); It; ++It)
		{
			Totals[bParallel].push_back(It->GetTotalItemsSunk());
		}
		CloseWorld(World);
	}
	EXPECT_EQ(Totals[0], Totals[1]);
}

TEST_F(Attachments, RandomNetworkKeepsEveryItemAcrossSaves)
{
	FTestWorld* World = &Open();
	SpawnRandomNetwork(*World, 7);
	for (int32 Round = 0; Round < 6; ++Round)
	{
		const int32 SunkBefore = CountSunk(*World);
		// The extra step per round, from 300 up to 305, puts each save at another moment of the
		// items' movement.
		RunFactory(*World, 300 + Round);
		// A network that stands still after loading loses nothing, so the balance alone would not
		// notice it.
		EXPECT_GT(CountSunk(*World), SunkBefore);
		ASSERT_EQ(CountLost(*World), 0);
		World = &Restart(*World);
		// Counting before the factory runs again tells a loss in saving or loading from one in the
		// ticks.
		ASSERT_EQ(CountLost(*World), 0) << "after load " << Round;
	}
}

TEST_F(Attachments, SplitterAndMergerShareEvenly)
{
	FTestWorld& World = Open();
	AKRBuildable* const Merger = Spawn(World, TEXT("Conveyors/Build_Merger"));
	AKRBuildable* const Splitter = Spawn(World, TEXT("Conveyors/Build_Splitter"));
	FPort* const Sources[] = { SpawnSource(World), SpawnSource(World) };
	AKRBuildableCheatItemSink* const Sinks[] = { SpawnSink(World), SpawnSink(World) };
	Link(World, Out(Merger), In(Splitter));
	for (const int32 Side : { 0, 1 }) // The second port of each stays unlinked.
	{
		Link(World, Sources[Side], In(Merger, 1 + 2 * Side));
		Link(World, Out(Splitter, 1 + 2 * Side), In(Sinks[Side]));
	}
	RunFactory(World, 1200);

	const auto Spawned = [&](int32 Side) { return CastChecked<AKRBuildableCheatItemSpawner>(Sources[Side]->GetOwner())->GetTotalItemsSpawned(); };
	EXPECT_NEAR(Spawned(0), Spawned(1), 1);
	EXPECT_NEAR(Sinks[0]->GetTotalItemsSunk(), Sinks[1]->GetTotalItemsSunk(), 1);
	// The 1200 steps are 60 seconds, so this asks for more than three items a second. It also
	// keeps two idle sinks from passing as an even share.
	EXPECT_GT(CountSunk(World), 180);
}

// Feeds tin ore to one sorter per case and reads which sinks got some. The cases expect the
// undefined rule to take ore that no other rule names, and the overflow rule to take it when
// output 0 is blocked.
TEST_F(Attachments, SmartSplitterFollowsItsRules)
{
	FTestWorld& World = Open();
	UClass* const Any = UKRWildCardDescriptor::StaticClass();
	UClass* const Undefined = UKRAnyUndefinedDescriptor::StaticClass();
	UClass* const Overflow = UKROverflowDescriptor::StaticClass();
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	const struct
	{
		// In the last case, outputs 7 and -1 do not exist and no clay comes, so nothing may be
		// delivered.
		TArray<FSplitterSortRule> Rules;
		// The output whose belt leads nowhere; -1 matches none.
		int32 BlockedOutput;
		// The outputs that deliver, as digits counted from 0: 02 means the first and the third.
		const TCHAR* UsedOutputs;
	} Cases[] = {
		{ { { Any, 1 } }, -1, TEXT("1") },
		{ { { Ore(), 0 }, { Ore(), 2 } }, -1, TEXT("02") },
		{ { { Clay, 0 }, { Undefined, 2 } }, -1, TEXT("2") },
		{ { { Ore(), 0 }, { Undefined, 2 } }, -1, TEXT("0") },
		{ { { Ore(), 0 }, { Overflow, 1 } }, -1, TEXT("0") },
		{ { { Ore(), 0 }, { Overflow, 1 } }, 0, TEXT("1") },
		{ { { Ore(), 7 }, { Ore(), -1 }, { Clay, 0 } }, -1, TEXT("") },
	};
	for (const auto& Case : Cases)
	{
		auto* Sorter = Spawn<AKRBuildableSplitterSmart>(World, TEXT("Conveyors/Build_Sorter"));
		Sorter->SetSortRules(Case.Rules);
		Link(World, SpawnSource(World, 60.f), In(Sorter));
		TArray<AKRBuildableCheatItemSink*> Sinks;
		for (int32 Output = 0; Output < 3; ++Output)
		{
			Sinks.Add(SpawnSink(World));
			// An open belt must fill up before its output is blocked. The 500 steps last 25
			// seconds, time for about 25 items at 60 a minute.
			Link(World, Out(Sorter, Output + 1), Output == Case.BlockedOutput ? nullptr : In(Sinks.Last()));
		}
		RunFactory(World, 500);

		FString Used;
		for (int32 Output = 0; Output < 3; ++Output)
		{
			Used += Sinks[Output]->GetTotalItemsSunk() > 0 ? FString::FromInt(Output) : FString();
		}
		EXPECT_EQ(Used, FString(Case.UsedOutputs)) << "case " << &Case - Cases;
	}
}

TEST_F(Attachments, BadRuleChangesAreRefused)
{
	auto* Sorter = Spawn<AKRBuildableSplitterSmart>(Open(), TEXT("Conveyors/Build_Sorter"));
	TArray<FSplitterSortRule> Rules;
	// One rule too many, which must be dropped. The list is then full, so a removal at -1 or a
	// rule added past the end would change the count.
	Rules.Init({ Ore(), 1 }, Sorter->GetMaxNumSortRules() + 1);
	Sorter->SetSortRules(Rules);
	Sorter->RemoveSortRuleAt(-1);
	Sorter->SetSortRuleAt(Sorter->GetMaxNumSortRules(), { Ore(), 0 });
	EXPECT_EQ(Sorter->GetNumSortRules(), Sorter->GetMaxNumSortRules());
	EXPECT_EQ(Sorter->GetSortRuleAt(Sorter->GetMaxNumSortRules()).OutputIndex, INDEX_NONE);
}

TEST_F(Attachments, ItemsCrossTheGapsAtBothEndsOfALift)
{
	FTestWorld& World = Open();
	FPort* const Feed = SpawnBeltRun(World, FastBelt, FVector::ZeroVector, { 300.f }, SpawnSource(World))[0]->GetConnection1();
	// The lift stands at Z -400 and is 400 high, so its top is level with the feeding belt, 100
	// beyond that belt's end. Reversed, it carries items down to the drain, which starts 150 away.
	AKRBuildableConveyorLift* const Lift = SpawnLift(World, FastLift, FVector(400.0, 0.0, -400.0), { 400.f, true }, Feed);
	const auto* Drain = SpawnBeltRun(World, FastBelt, FVector(550.0, 0.0, -400.0), { 300.f }, Lift->GetConnection1(), In(SpawnSink(World)))[0];
	RunFactory(World, 200);

	EXPECT_EQ(Lift->GetDistanceBetweenFirstConnection(), 150.f); // The bottom end of a reversed lift is its output.
	EXPECT_EQ(Lift->GetDistanceBetweenLastConnection(), 100.f);
	EXPECT_EQ(Lift->GetConveyorChainActor(), Drain->GetConveyorChainActor());
	EXPECT_GT(CountSunk(World), 20);
	EXPECT_EQ(CountLost(World), 0);
}

// Belts of the same grade must become one belt of 600 + 600 = 1200. With different grades the
// first keeps its 600, yet both must form one conveyor group.
TEST_F(Attachments, DismantlingJoinsTheBelts)
{
	for (const TCHAR* const SecondGrade : { FastBelt, SlowBelt })
	{
		FTestWorld* World = &Open();
		AKRBuildable* const Splitter = SpawnBuilding(*World, TEXT("Conveyors/Build_Splitter"), FVector(600.0, 0.0, 0.0));
		FPort* const Source = SpawnSource(*World);
		SpawnBeltRun(*World, FastBelt, FVector::ZeroVector, { 600.f }, Source, In(Splitter));
		SpawnBeltRun(*World, SecondGrade, FVector(600.0, 0.0, 0.0), { 600.f }, Out(Splitter), In(SpawnSink(*World)));
		RunFactory(*World, 200);

		TArray<FInventoryStack> Refund;
		// Read before dismantling, because the splitter's items leave the world with it. CountLost
		// must later report exactly that number.
		Splitter->GetDismantleInventoryReturns(Refund);
		IKRDismantleInterface::Execute_Dismantle(Splitter);
		EXPECT_EQ(AKRBuildableSubsystem::Get(*World)->GetConveyorGroups().Num(), 1);
		EXPECT_NEAR(CastChecked<AKRBuildableConveyorBase>(Source->GetConnectedBuildable())->GetLength(), SecondGrade == FastBelt ? 1200.f : 600.f, 1.f);

		for (int32 Round = 0; Round < 2; ++Round)
		{
			const int32 SunkBefore = CountSunk(*World);
			RunFactory(*World, 400);
			EXPECT_GT(CountSunk(*World), SunkBefore + 15);
			EXPECT_EQ(CountLost(*World), Refund.IsEmpty() ? 0 : Refund[0].NumItems);
			World = &Restart(*World);
		}
		CloseWorld(*World);
	}
}

TEST_F(Attachments, LiftsHaveTheirShape)
{
	FTestWorld& World = Open();
	const struct
	{
		FLiftShape Shape;
		bool bIsInHole;
		// The input's height relative to the lift's place. The output is expected at Height -
		// InputZ: a reversed lift of -400 has its input at -400 and its output at 0.
		double InputZ;
		int32 Refund;
		// The mesh names in instance order, without their prefix and with a space after each. In a
		// hole, one bellow is expected instead of two.
		const TCHAR* Meshes;
	} Cases[] = {
		{ { 0.f }, false, 0.0, 1, TEXT("Bellow Bellow Foot ") },
		{ { 400.f }, false, 0.0, 2, TEXT("Bellow Bellow Foot Shaft Head ") },
		{ { -400.f, true }, false, -400.0, 2, TEXT("Bellow Bellow Head Shaft Foot ") },
		{ { 500.f, true }, true, 500.0, 3, TEXT("Bellow Shaft Shaft Head ") },
		{ { -500.f }, true, 0.0, 3, TEXT("Bellow Shaft HalfShaft Foot ") },
	};
	for (const auto& Case : Cases)
	{
		FLiftShape Shape = Case.Shape;
		// The hole is an actor of this world, so it is added to a copy of the table's shape.
		Shape.BottomHole = Case.bIsInHole ? Spawn<AKRBuildablePassthrough>(World, TEXT("Conveyors/Build_LiftHole")) : nullptr;
		AKRBuildableConveyorLift* const Lift = SpawnLift(World, SlowLift, NextPlace(), Shape);

		FString Meshes;
		for (const FInstanceData& Instance : Lift->GetActorLightweightInstanceData_Implementation())
		{
			Meshes += Instance.StaticMesh->GetName().Replace(TEXT("SM_Lift"), TEXT("")) + TEXT(" ");
		}
		EXPECT_EQ(Meshes, FString(Case.Meshes));
		EXPECT_FALSE(Lift->GetLightweightInstanceHandles().IsEmpty());
		EXPECT_EQ(Lift->GetConnection0()->GetComponentLocation().Z, Case.InputZ);
		EXPECT_EQ(Lift->GetConnection1()->GetComponentLocation().Z, Shape.Height - Case.InputZ);
		EXPECT_EQ(Lift->GetDismantleRefundReturnsMultiplier(), Case.Refund);
	}
}

TEST_F(Attachments, LoadedLiftIsUpgradedWithItsItemsAndItsFloorHole)
{
	FTestWorld& Before = Open();
	const FVector LiftPlace(500.0, 0.0, 0.0);
	auto* Hole = Spawn<AKRBuildablePassthrough>(Before, TEXT("Conveyors/Build_LiftHole"));
	// The link has two sides: the shape tells the lift of the hole, and this call tells the hole
	// of the lift.
	Hole->SetTopSnappedConnection(SpawnLift(Before, SlowLift, LiftPlace, { 800.f, false, Hole }, SpawnSource(Before))->GetConnection0());
	RunFactory(Before, 300);

	FTestWorld& World = Restart(Before);
	auto* Old = FindBuildingAt<AKRBuildableConveyorLift>(World, LiftPlace);
	// The earlier pointer belongs to the world before the restart. Asking the loaded lift also
	// checks that the link was saved.
	Hole = Old->GetSnappedPassthrough(AKRBuildableConveyorLift::BottomEnd);
	// This is a copy, because the old lift is dismantled before the comparison.
	const TArray<FConveyorBeltItem> Items = Old->GetItems();
	ASSERT_GE(Items.Num(), 6);

	AKRBuildableConveyorLift* const New = SpawnLift(World, FastLift, LiftPlace, { 800.f });
	IKRDismantleInterface::Execute_Upgrade(Old, New);
	// The hole belongs to the new lift by now, so dismantling the old one must not clear that
	// link.
	IKRDismantleInterface::Execute_Dismantle(Old);
	ASSERT_EQ(New->GetItems().Num(), Items.Num());
	EXPECT_NEAR(New->GetItems().Last().Offset, Items.Last().Offset, 0.01f);

	TArray<AActor*> Children;
	IKRDismantleInterface::Execute_GetChildDismantleActors(Hole, Children);
	EXPECT_TRUE(Children == TArray<AActor*>{ New });
	IKRDismantleInterface::Execute_Dismantle(New);
	EXPECT_EQ(Hole->GetTopSnappedConnection(), nullptr);
}

TEST_F(Attachments, ClientSeesLiftsRulesAndLoadedPoles)
{
	FTestWorld& Before = Open();
	const FVector LiftPlace(500.0, 0.0, 0.0), SorterPlace(1000.0, 0.0, 0.0), PolePlace(1500.0, 0.0, 0.0);
	SpawnLift(Before, SlowLift, LiftPlace, { -600.f, true });
	SpawnBuilding(Before, TEXT("Conveyors/Build_Sorter"), SorterPlace);
	const FVector StackablePlace(2000.0, 0.0, 0.0);
	SpawnBuilding<AKRBuildablePole>(Before, TEXT("Conveyors/Build_TrestleStackable"), StackablePlace,
		[](AKRBuildablePole& Pole) { Pole.SetBuiltWithRecipe(LoadContentClass(TEXT("Conveyors/Recipe_TrestleStackable"))); });
	SpawnBuilding<AKRBuildablePole>(Before, TEXT("Conveyors/Build_Trestle"), PolePlace,
		[](AKRBuildablePole& Pole)
		{
			Pole.SetPoleHeight(320.f);
			Pole.SetBuiltWithRecipe(LoadContentClass(TEXT("Conveyors/Recipe_Trestle")));
		});
	FTestWorld& Server = Restart(Before);
	EXPECT_TRUE(FindBuildableAt(Server, StackablePlace)->HasActorBegunPlay());
	FTestWorld& Client = OpenClient(Server);
	Advance(2.0);
	// Added after the client has joined, so the rule must reach it as a later change and not with
	// the first state.
	FindBuildingAt<AKRBuildableSplitterSmart>(Server, SorterPlace)->AddSortRule({ Ore(), 2 });
	Advance(2.0);

	const auto* Lift = FindBuildingAt<AKRBuildableConveyorLift>(Client, LiftPlace);
	const auto* Sorter = FindBuildingAt<AKRBuildableSplitterSmart>(Client, SorterPlace);
	const auto* Pole = FindBuildingAt<AKRBuildablePole>(Client, PolePlace);
	ASSERT_TRUE(Lift && Sorter && Pole);
	EXPECT_EQ(Lift->GetConnection0()->GetComponentLocation().Z, -600.0);
	EXPECT_EQ(Sorter->GetSortRuleAt(0).OutputIndex, 2);
	EXPECT_EQ(Pole->mSelectedPoleVersion, 1);
	EXPECT_EQ(Pole->mSnapOnly0->GetComponentLocation().Z, 320.0);
	EXPECT_EQ(Pole->GetLightweightInstanceHandles().Num(), 1);
}

TEST_F(Attachments, FluidSpawnerAndSinkMeasureTheSameRate)
{
	FTestWorld& World = Open();
	auto* Spawner = Spawn<AKRBuildableCheatFluidSpawner>(World, TEXT("Creative/Build_FluidSpawner"));
	auto* Sink = Spawn<AKRBuildableCheatFluidSink>(World, TEXT("Creative/Build_FluidSink"));
	LinkByPipe(Spawner->GetPipeConnections()[0], Sink->GetPipeConnections()[0]);
	Spawner->SetSpawnRate(2.f);
	Spawner->SetPressure(10.f);
	Sink->SetSinkRate(2.f);
	Advance(2.0);
	// Without a resource type, the spawner's box must stay empty although its rate is already set.
	EXPECT_EQ(Spawner->GetFluidBox()->Content, 0.f);

	Spawner->SetResourceType(LoadContentClass(TEXT("Items/Desc_Water")));
	Advance(60.0);
	Sink->Factory_Tick(0.f);
	EXPECT_NEAR(Spawner->GetMeasuredSpawnRate(), 2.f, 0.1f);
	EXPECT_NEAR(Sink->GetMeasuredSinkRate(), 2.f, 0.1f);
}
