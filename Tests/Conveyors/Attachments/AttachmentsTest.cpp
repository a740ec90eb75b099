/*
 * Builds small factories in a test world, steps them and checks that items, gaps, meshes and
 * refunds come out right. The fixture hands out fresh places, spawns item sources and sinks, and
 * links their ports by belts. A typical test links a few buildings, runs factory steps, and
 * compares what was spawned with what is sunk or still held. Several tests also save and load
 * through a restart, after which building pointers of the old world must be looked up again.
 */
#include "Belts.h"
#include "Buildables/KRBuildableAttachmentMerger.h"
#include "Buildables/KRBuildableAttachmentSplitter.h"
#include "Buildables/KRBuildableCheatFluidSink.h"
#include "Buildables/KRBuildableCheatFluidSpawner.h"
#include "Buildables/KRBuildableCheatItemSink.h"
#include "Buildables/KRBuildableCheatItemSpawner.h"
#include "Buildables/KRBuildablePassthrough.h"
#include "Buildables/KRBuildablePole.h"
#include "Buildables/KRBuildableSignSupport.h"
#include "Buildables/KRBuildableSplitterSmart.h"
#include "ContentClass.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Engine/StaticMesh.h"
#include "EngineUtils.h"
#include "Hologram/KRPoleHologram.h"
#include "Hologram/KRSignPoleHologram.h"
#include "Inventory/KRInventoryComponent.h"
#include "Lifts.h"
#include "NetworkAudit.h"
#include "Pipes.h"
#include "Resources/KRAnyUndefinedDescriptor.h"
#include "Resources/KROverflowDescriptor.h"
#include "Resources/KRWildCardDescriptor.h"
#include "SeedOf.h"

#include <algorithm>
#include <random>

namespace
{
	using FPort = UKRFactoryConnectionComponent;

	class Attachments : public FBuildingFixture
	{
	public:
		static UClass* Ore() { return LoadContentClass(TEXT("Items/Desc_TinOre")); }
		// Port names join the kind and a number that starts at 1, as in Input1 or Output3. A name
		// that the building lacks yields null, by which SpawnRandomNetwork tells splitters from
		// mergers.
		static FPort* Port(AActor* Building, const TCHAR* Kind, int32 Number = 1)
		{
			return FindComponent<FPort>(Building, *FString::Printf(TEXT("%s%i"), Kind, Number));
		}
		static FPort* In(AActor* Building, int32 Number = 1) { return Port(Building, TEXT("Input"), Number); }
		static FPort* Out(AActor* Building, int32 Number = 1) { return Port(Building, TEXT("Output"), Number); }

		// Places lie 1000 apart along Y, starting at 1000. A test that builds the same network
		// again in another world has to set NumPlaces back to 0, or the buildings land elsewhere
		// and the lines of DescribeFactory differ.
		FVector NextPlace() { return FVector(0.0, 1000.0 * ++NumPlaces, 0.0); }
		template<class T = AKRBuildable> T* Spawn(UWorld* World, const TCHAR* Package) { return SpawnBuilding<T>(World, Package, NextPlace()); }
		// The belt lies at a place of its own, not between the two ports. The ports handed over
		// make the link, and a null end stays open.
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

		// Steps just the factory, 0.05 s at a time, without playing frames of the world. So 1200
		// steps stand for 60 s, and the time steps are the same on each run.
		static void RunFactory(UWorld* World, int32 NumSteps)
		{
			while (NumSteps-- > 0)
			{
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
			// Starts at minus the sunk items, adds what the spawners made and subtracts what the
			// buildings would give back. With 10 spawned, 6 sunk and 4 on belts this is -6 + 10 -
			// 4 = 0. A positive result means that items vanished, a negative one that items were
			// doubled or put in by hand.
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

		/** Lists every item of a conveyor with its place, front first. */
		static FString DescribeItems(const AKRBuildableConveyorBase& Conveyor)
		{
			FString Text;
			for (const FConveyorBeltItem& Item : Conveyor.GetItems())
			{
				Text += FString::Printf(TEXT("%s@%.2f "), *Item.Item.ItemClass->GetName(), Item.Offset);
			}
			return Text;
		}

		/** Describes what each conveyor carries and what each sink has taken, in the order of their places. */
		static std::vector<FString> DescribeFactory(UWorld* World)
		{
			std::vector<FString> Lines;
			for (TActorIterator<AKRBuildable> It(World); It; ++It)
			{
				const auto* Conveyor = Cast<AKRBuildableConveyorBase>(*It);
				const auto* Sink = Cast<AKRBuildableCheatItemSink>(*It);
				if (Conveyor || Sink)
				{
					Lines.push_back(
						It->GetActorLocation().ToString() + TEXT(": ") + (Sink ? FString::FromInt(Sink->GetTotalItemsSunk()) : DescribeItems(*Conveyor)));
				}
			}
			// Actors of a loaded world need not be met in the order in which they were spawned.
			// Sorting makes two lists comparable all the same.
			std::sort(Lines.begin(), Lines.end());
			return Lines;
		}

		/** Spawns a floor hole for lifts in a floor that is 100 thick. */
		AKRBuildablePassthrough* SpawnHole(UWorld* World)
		{
			return SpawnBuilding<AKRBuildablePassthrough>(
				World, TEXT("Conveyors/Build_LiftHole"), NextPlace(), [](AKRBuildablePassthrough& Hole) { Hole.SetSnappedBuildingThickness(100.f); });
		}

		int32 NumPlaces = 0;
	};
}

// Keeps a list of open outputs. An input takes a random one off it, by a belt alone or by a belt
// and a lift, and an attachment adds its own outputs after its inputs are fed. So items flow from
// older to newer nodes and the network has no loops.
void Attachments::SpawnRandomNetwork(UWorld* World, uint32 Seed)
{
	// The C++ standard fixes the sequence of this engine, but not the results of its
	// distributions. Plain remainders therefore keep the network of a seed the same with another
	// library.
	std::mt19937 Random(SeedOf(Seed));
	TArray<FPort*> Outputs{ SpawnSource(World), SpawnSource(World), SpawnSource(World, 45.f) };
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
		// Values in braces are evaluated from left to right, so the height draws its random number
		// before the direction does. As plain function arguments the two draws would have no fixed
		// order, and one seed could give different networks.
		SpawnLift(World, FastLift, Place + FVector(400.0, 0.0, 0.0), { Random() % 2 ? 400.f : -400.f, Random() % 2 == 0 }, BeltEnd, Input);
	};
	// Sorters and splitters take one output and add two, mergers take two and add one. Three nodes
	// thus add one, so the list grows from 3 to 7 over the 12 nodes. It holds at least 3 before
	// each node, so Feed finds an output.
	for (int32 Node = 0; Node < 12; ++Node)
	{
		const TCHAR* const Packages[] = { TEXT("Conveyors/Build_Sorter"), TEXT("Conveyors/Build_Splitter"), TEXT("Conveyors/Build_Merger") };
		AKRBuildable* const Attachment = Spawn(World, Packages[Node % 3]);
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
			// Rules count outputs from 0, so 0 and 2 are Output1 and Output3, the two ports that
			// went into the list above.
			Sorter->SetSortRules({ { Ore(), 0 }, { Ore(), 2 } });
		}
	}
	while (Outputs.Num() > 1) // One output stays blocked.
	{
		Feed(In(SpawnSink(World)));
	}
}

// Builds the same twelve networks twice. The pass with the parallel tick off has to come first,
// because it fills OnOneThread, which the second pass reads by round. A restart must change
// neither the description nor the item count.
TEST_F(Attachments, RandomNetworksGiveTheSameResultOnOneThreadAndOnAllAcrossSaves)
{
	// The saves fall after 1, 38, 40, 153, 211 and 401 steps, so a world is saved nearly empty,
	// again after just two steps, and when well filled.
	constexpr int32 StepsBetweenSaves[] = { 1, 37, 2, 113, 58, 190 };
	std::vector<std::vector<FString>> OnOneThread;
	for (const bool bParallel : { false, true })
	{
		SetConsoleVariable(TEXT("t.UseParallelTick"), bParallel ? TEXT("1") : TEXT("0"));
		FTestWorld* World = &Open();
		NumPlaces = 0;
		for (uint32 Seed = 0; Seed < 12; ++Seed)
		{
			SpawnRandomNetwork(*World, Seed);
		}
		for (size_t Round = 0; Round < std::size(StepsBetweenSaves); ++Round)
		{
			SCOPED_TRACE(testing::Message() << "parallel " << bParallel << ", round " << Round);
			RunFactory(*World, StepsBetweenSaves[Round]);
			ASSERT_TRUE(NetworksMatchConnections(*World));
			const std::vector<FString> Saved = DescribeFactory(*World);
			ASSERT_EQ(CountLost(*World), 0);
			if (!bParallel)
			{
				OnOneThread.push_back(Saved);
			}
			ASSERT_EQ(Saved, OnOneThread[Round]);

			World = &Restart(*World);
			ASSERT_EQ(CountLost(*World), 0);
			ASSERT_EQ(DescribeFactory(*World), Saved);
		}
		EXPECT_GT(CountSunk(*World), 100);
		CloseWorld(*World);
	}
}

TEST_F(Attachments, RandomNetworkKeepsEveryItemAcrossSaves)
{
	FTestWorld* World = &Open();
	SpawnRandomNetwork(*World, 7);
	for (int32 Round = 0; Round < 6; ++Round)
	{
		const int32 SunkBefore = CountSunk(*World);
		RunFactory(*World, 300 + Round);
		ASSERT_TRUE(NetworksMatchConnections(*World)) << "round " << Round;
		EXPECT_GT(CountSunk(*World), SunkBefore);
		ASSERT_EQ(CountLost(*World), 0);
		World = &Restart(*World);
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
		// Side 0 gives port 1 and side 1 gives port 3.
		Link(World, Sources[Side], In(Merger, 1 + 2 * Side));
		Link(World, Out(Splitter, 1 + 2 * Side), In(Sinks[Side]));
	}
	RunFactory(World, 1200);

	const auto Spawned = [&](int32 Side) { return CastChecked<AKRBuildableCheatItemSpawner>(Sources[Side]->GetOwner())->GetTotalItemsSpawned(); };
	EXPECT_NEAR(Spawned(0), Spawned(1), 1);
	EXPECT_NEAR(Sinks[0]->GetTotalItemsSunk(), Sinks[1]->GetTotalItemsSunk(), 1);
	EXPECT_GT(CountSunk(World), 180);
}

TEST_F(Attachments, SmartSplitterFollowsItsRules)
{
	FTestWorld& World = Open();
	UClass* const Any = UKRWildCardDescriptor::StaticClass();
	UClass* const Undefined = UKRAnyUndefinedDescriptor::StaticClass();
	UClass* const Overflow = UKROverflowDescriptor::StaticClass();
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	// The source sends ore in every case. Undefined takes what no other rule names: beside a rule
	// for clay it gets the ore, beside a rule for ore it does not. Overflow gets items once the
	// output of the matching rule is blocked. In the last case the rules for ore name the outputs
	// 7 and -1, which do not exist, so nothing arrives.
	const struct
	{
		TArray<FSplitterSortRule> Rules;
		int32 BlockedOutput;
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
			// A belt with an open end fills up and then blocks this output. Its sink is still
			// spawned, unlinked, so that the index of a sink stays the index of its output.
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
	// One rule more than allowed: the list must be cut to the maximum, not refused as a whole. The
	// removal at -1 and the change one past the last index must then leave the count as it is, and
	// reading there gives a rule without an output.
	Rules.Init({ Ore(), 1 }, Sorter->GetMaxNumSortRules() + 1);
	Sorter->SetSortRules(Rules);
	Sorter->RemoveSortRuleAt(-1);
	Sorter->SetSortRuleAt(Sorter->GetMaxNumSortRules(), { Ore(), 0 });
	EXPECT_EQ(Sorter->GetNumSortRules(), Sorter->GetMaxNumSortRules());
	EXPECT_EQ(Sorter->GetSortRuleAt(Sorter->GetMaxNumSortRules()).OutputIndex, INDEX_NONE);
}

TEST_F(Attachments, AnAttachmentWhoseClassHasNoPortsKeepsItsItems)
{
	FTestWorld& World = Open();
	for (UClass* const Parent :
		{ AKRBuildableSplitterSmart::StaticClass(), AKRBuildableAttachmentSplitter::StaticClass(), AKRBuildableAttachmentMerger::StaticClass() })
	{
		// The class is made at run time from the native parent with an empty list of components,
		// so it has a storage but no ports. Ticking must cope with that and leave the item in its
		// slot.
		AKRBuildable* const Attachment = SpawnBuilding(World, MakeContentClass(*(TEXT("Portless") + Parent->GetName()), Parent, {}), FTransform(NextPlace()));
		auto* const Buffer = FindComponent<UKRInventoryComponent>(Attachment, TEXT("StorageInventory"));
		Buffer->AddStackToIndex(0, FInventoryStack(1, Ore()));
		RunFactory(World, 5);
		EXPECT_EQ(Buffer->GetNumItems(Ore()), 1);
	}
}

TEST_F(Attachments, ItemsCrossTheGapsAtBothEndsOfALift)
{
	FTestWorld& World = Open();
	// This belt ends at X 300 and the lift stands at 400, a gap of 100. The lift reaches from Z
	// -400 up to 0 and is reversed, so items enter at the top and leave at the bottom, where the
	// next belt starts at X 550, a gap of 150.
	FPort* const Feed = SpawnBeltRun(World, FastBelt, FVector::ZeroVector, { 300.f }, SpawnSource(World))[0]->GetConnection1();
	AKRBuildableConveyorLift* const Lift = SpawnLift(World, FastLift, FVector(400.0, 0.0, -400.0), { 400.f, true }, Feed);
	const auto* Drain = SpawnBeltRun(World, FastBelt, FVector(550.0, 0.0, -400.0), { 300.f }, Lift->GetConnection1(), In(SpawnSink(World)))[0];
	RunFactory(World, 200);

	EXPECT_EQ(Lift->GetDistanceBetweenFirstConnection(), 150.f); // The bottom end of a reversed lift is its output.
	EXPECT_EQ(Lift->GetDistanceBetweenLastConnection(), 100.f);
	EXPECT_EQ(Lift->GetConveyorChainActor(), Drain->GetConveyorChainActor());
	EXPECT_GT(CountSunk(World), 20);
	EXPECT_EQ(CountLost(World), 0);
}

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
		// Has to be read before dismantling. These items leave the world with the splitter without
		// being sunk, so CountLost reports them from then on.
		Splitter->GetDismantleInventoryReturns(Refund);
		IKRDismantleInterface::Execute_Dismantle(Splitter);
		EXPECT_EQ(AKRBuildableSubsystem::Get(*World)->GetConveyorGroups().Num(), 1);
		// Belts of one grade merge into one of 600 + 600 = 1200. Belts of different grades stay
		// two belts of 600 that are linked directly, yet they still form one conveyor group.
		EXPECT_NEAR(CastChecked<AKRBuildableConveyorBase>(Source->GetConnectedBuildable())->GetLength(), SecondGrade == FastBelt ? 1200.f : 600.f, 1.f);

		for (int32 Round = 0; Round < 2; ++Round)
		{
			const int32 SunkBefore = CountSunk(*World);
			RunFactory(*World, 400);
			EXPECT_TRUE(NetworksMatchConnections(*World)) << "round " << Round;
			EXPECT_GT(CountSunk(*World), SunkBefore + 15);
			EXPECT_EQ(CountLost(*World), Refund.IsEmpty() ? 0 : Refund[0].NumItems);
			World = &Restart(*World);
		}
		CloseWorld(*World);
	}
}

TEST_F(Attachments, LiftsHaveTheirPortsGapsInstancesAndRefund)
{
	FTestWorld& World = Open();
	// Each hole gets a place of its own. The shape ties the lift to it, so the hole need not stand
	// where the lift does.
	const auto Hole = [&] { return SpawnHole(World); };
	const struct
	{
		// Holds the height, whether the lift is reversed, the hole at the end where the lift is
		// placed and the hole at its other end.
		FLiftShape Shape;
		/** An open end faces forward. An end in a floor hole faces up (1) or down (-1). */
		double InputFacingZ, OutputFacingZ;
		// Grows with the length whichever way the lift points: 1 for height 0, 2 for 400 and 450,
		// 3 from 500 to 600.
		int32 Refund;
		// The instances in order, each as its mesh name without SM_Lift and its rounded Z relative
		// to the lift.
		const TCHAR* MeshesAndHeights;
	} Cases[] = {
		{ { 0.f }, 0, 0, 1, TEXT("Bellow 0, Bellow 0, Foot 0, ") },
		{ { 400.f }, 0, 0, 2, TEXT("Bellow 0, Bellow 400, Foot 0, Shaft 150, Head 400, ") },
		{ { 400.f, true }, 0, 0, 2, TEXT("Bellow 400, Bellow 0, Foot 0, Shaft 150, Head 400, ") },
		{ { -400.f }, 0, 0, 2, TEXT("Bellow 0, Bellow -400, Head 0, Shaft -250, Foot -400, ") },
		{ { -400.f, true }, 0, 0, 2, TEXT("Bellow -400, Bellow 0, Head 0, Shaft -250, Foot -400, ") },
		{ { 500.f, true, Hole() }, 0, -1, 3, TEXT("Bellow 500, Shaft 50, Shaft 250, Head 500, ") },
		{ { -500.f, false, Hole() }, 1, 0, 3, TEXT("Bellow -500, Shaft -250, HalfShaft -350, Foot -500, ") },
		{ { 550.f, false, nullptr, Hole() }, 0, 1, 3, TEXT("Bellow 0, Foot 0, Shaft 150, Shaft 350, HalfShaft 550, ") },
		{ { -450.f, true, nullptr, Hole() }, -1, 0, 2, TEXT("Bellow 0, Head 0, Shaft -250, Shaft -450, ") },
		{ { -550.f, true, nullptr, Hole() }, -1, 0, 3, TEXT("Bellow 0, Head 0, Shaft -250, Shaft -450, HalfShaft -550, ") },
		{ { 500.f, false, Hole(), Hole() }, -1, 1, 3, TEXT("Shaft 50, Shaft 250, ") },
		{ { -600.f, true, Hole(), Hole() }, -1, 1, 3, TEXT("Shaft -250, Shaft -450, HalfShaft -550, ") },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(testing::Message() << "case " << &Case - Cases);
		// The feeding belt ends 100 before the lift's input and the draining belt starts 150
		// behind its output. As the numbers differ, a mix-up of the two gaps would show.
		constexpr float InputGap = 100.f, OutputGap = 150.f;
		// Bottom is the end where the lift is placed and Top the one at the given height, so with
		// a height of -400 Top lies below Bottom. A reversed lift takes items in at Top, and its
		// Connection0 must be there as well.
		const FVector Bottom = NextPlace(), Top = Bottom + FVector(0.0, 0.0, Case.Shape.Height);
		const FVector Input = Case.Shape.bIsReversed ? Top : Bottom, Output = Case.Shape.bIsReversed ? Bottom : Top;
		AKRBuildableCheatItemSink* const Sink = SpawnSink(World);
		const auto* Feed = SpawnBeltRun(World, FastBelt, Input - FVector(300.0 + InputGap, 0.0, 0.0), { 300.f }, SpawnSource(World))[0];
		const auto* Drain = SpawnBeltRun(World, FastBelt, Output + FVector(OutputGap, 0.0, 0.0), { 300.f }, nullptr, In(Sink))[0];
		const auto* Lift = SpawnLift(World, FastLift, Bottom, Case.Shape, Feed->GetConnection1(), Drain->GetConnection0());
		RunFactory(World, 150);

		EXPECT_EQ(Lift->GetConnection0()->GetComponentLocation(), Input);
		EXPECT_EQ(Lift->GetConnection1()->GetComponentLocation(), Output);
		EXPECT_NEAR(Lift->GetConnection0()->GetForwardVector().Z, Case.InputFacingZ, 0.001);
		EXPECT_NEAR(Lift->GetConnection1()->GetForwardVector().Z, Case.OutputFacingZ, 0.001);

		// The lift measures at its bottom end first, whichever way it runs. The chain's gaps follow the items.
		EXPECT_EQ(Lift->GetDistanceBetweenFirstConnection(), Case.Shape.bIsReversed ? OutputGap : InputGap);
		EXPECT_EQ(Lift->GetDistanceBetweenLastConnection(), Case.Shape.bIsReversed ? InputGap : OutputGap);
		const AKRConveyorChainActor* const Chain = Lift->GetConveyorChainActor();
		ASSERT_TRUE(Chain && Chain->GetChainSegments().Num() == 3);
		// A segment's offset is the gap in front of it, seen along the flow, so it does not change
		// when the lift is reversed.
		EXPECT_EQ(Chain->GetSegmentForConveyorBase(Lift)->OffsetAtStart, InputGap);
		EXPECT_EQ(Chain->GetSegmentForConveyorBase(Drain)->OffsetAtStart, OutputGap);
		// Two belts of 300, both gaps and the lift add up: a height of -400 gives 600 + 100 + 150
		// + 400 = 1250.
		EXPECT_NEAR(Chain->GetTotalLength(), 600.f + InputGap + OutputGap + FMath::Abs(Case.Shape.Height), 0.1f);
		EXPECT_GT(Sink->GetTotalItemsSunk(), 10);
		EXPECT_EQ(CountLost(World), 0);

		FString Meshes;
		const TArray<FInstanceData> Instances = Lift->GetActorLightweightInstanceData_Implementation();
		for (const FInstanceData& Instance : Instances)
		{
			Meshes += FString::Printf(TEXT("%s %i, "), *Instance.StaticMesh->GetName().Replace(TEXT("SM_Lift"), TEXT("")),
				FMath::RoundToInt(static_cast<float>(Instance.RelativeTransform.GetLocation().Z)));
		}
		EXPECT_EQ(Meshes, FString(Case.MeshesAndHeights));
		EXPECT_EQ(Lift->GetLightweightInstanceHandles().Num(), Instances.Num());
		EXPECT_EQ(Lift->GetDismantleRefundReturnsMultiplier(), Case.Refund);
	}
}

TEST_F(Attachments, LoadedLiftIsUpgradedWithItsItemsAndItsFloorHole)
{
	FTestWorld& Before = Open();
	const FVector LiftPlace(500.0, 0.0, 0.0);
	AKRBuildablePassthrough* Hole = SpawnHole(Before);

	// The belt in front makes an item's place on the lift differ from its place in the chain.
	FPort* const Feed = SpawnBeltRun(Before, SlowBelt, FVector(100.0, 0.0, 0.0), { 300.f })[0]->GetConnection1();
	// The belt covers X 100 to 400 and the lift stands at 500, so the lift begins 400 into the
	// chain.
	AKRBuildableConveyorLift* Old = SpawnLift(Before, SlowLift, LiftPlace, { 800.f, false, Hole }, Feed);
	Hole->SetTopSnappedConnection(Old->GetConnection0());
	const auto Item = [](const TCHAR* Package, float Offset) { return FConveyorBeltItem(FInventoryItem(LoadContentClass(Package)), Offset); };
	Old->AddItems({ Item(TEXT("Items/Desc_TinOre"), 700.f), Item(TEXT("Items/Desc_Clay"), 555.f), Item(TEXT("Items/Desc_TinPlate"), 380.f),
		Item(TEXT("Items/Desc_Clay"), 260.f), Item(TEXT("Items/Desc_TinOre"), 10.f) });
	RunFactory(Before, 5);
	// Five steps are 0.25 s and move each item by 30, for instance from 700 to 730.
	const FString Expected = TEXT("Desc_TinOre_C@730.00 Desc_Clay_C@585.00 Desc_TinPlate_C@410.00 Desc_Clay_C@290.00 Desc_TinOre_C@40.00 ");

	FTestWorld& World = Restart(Before);
	// The restart has replaced the actors, so both are looked up again. The hole is reached
	// through the lift, which works just when their link was saved too.
	Old = FindBuildingAt<AKRBuildableConveyorLift>(World, LiftPlace);
	Hole = Old->GetSnappedPassthrough(AKRBuildableConveyorLift::BottomEnd);
	ASSERT_TRUE(Old->GetConveyorChainActor());
	ASSERT_EQ(DescribeItems(*Old), Expected);

	// The new lift is spawned without a hole, so the upgrade has to hand over the hole along with
	// the items. The old one is dismantled after that, when it is empty.
	AKRBuildableConveyorLift* const New = SpawnLift(World, FastLift, LiftPlace, { 800.f });
	IKRDismantleInterface::Execute_Upgrade(Old, New);
	EXPECT_TRUE(Old->GetItems().IsEmpty());
	IKRDismantleInterface::Execute_Dismantle(Old);
	EXPECT_EQ(DescribeItems(*New), Expected);

	// The new chain takes them over where they are.
	AKRBuildableSubsystem::Get(World.Get())->TickFactoryActors(0.f);
	EXPECT_TRUE(New->GetConveyorChainActor());
	EXPECT_TRUE(NetworksMatchConnections(World));
	EXPECT_EQ(DescribeItems(*New), Expected);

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
	// The lift is placed at Z 0 with its other end at -600, and it is reversed, so the client must
	// see its input at -600.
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
	// The rule is added after the client has joined, so it has to arrive as an update and cannot
	// come with the loaded state.
	FindBuildingAt<AKRBuildableSplitterSmart>(Server, SorterPlace)->AddSortRule({ Ore(), 2 });
	Advance(2.0);

	const auto* Lift = FindBuildingAt<AKRBuildableConveyorLift>(Client, LiftPlace);
	const auto* Sorter = FindBuildingAt<AKRBuildableSplitterSmart>(Client, SorterPlace);
	const auto* Pole = FindBuildingAt<AKRBuildablePole>(Client, PolePlace);
	ASSERT_TRUE(Lift && Sorter && Pole);
	EXPECT_TRUE(NetworksMatchConnections(Server));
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
	// Linked and with its rate set, but without a resource type, the spawner must stay empty. The
	// measuring starts with the choice of water below.
	EXPECT_EQ(Spawner->GetFluidBox()->Content, 0.f);

	Spawner->SetResourceType(LoadContentClass(TEXT("Items/Desc_Water")));
	Advance(60.0);
	Sink->Factory_Tick(0.f);
	EXPECT_NEAR(Spawner->GetMeasuredSpawnRate(), 2.f, 0.1f);
	EXPECT_NEAR(Sink->GetMeasuredSinkRate(), 2.f, 0.1f);
}

TEST(PoleGuidelines, SignPolesLineUpOnlyWithSignSupportsAndOtherPolesOnlyWithOthers)
{
	const AKRBuildable* const Support = GetDefault<AKRBuildableSignSupport>();
	const AKRBuildable* const Pole = GetDefault<AKRBuildablePole>();
	EXPECT_TRUE(Support->ShouldShowCenterGuidelinesForHologram(GetDefault<AKRSignPoleHologram>()));
	EXPECT_FALSE(Support->ShouldShowCenterGuidelinesForHologram(GetDefault<AKRPoleHologram>()));
	EXPECT_FALSE(Pole->ShouldShowCenterGuidelinesForHologram(GetDefault<AKRSignPoleHologram>()));
	EXPECT_TRUE(Pole->ShouldShowCenterGuidelinesForHologram(GetDefault<AKRPoleHologram>()));
}
