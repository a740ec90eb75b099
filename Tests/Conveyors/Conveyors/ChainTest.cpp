// How items move on chains and on the belts' own lists, and how they are saved.

#include "ConveyorFixture.h"
#include "Conveyors/KRConveyorChainSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "Ports.h"
#include "Save/KRCustomVersions.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Serialization/ObjectAndNameAsStringProxyArchive.h"
#include "SeedOf.h"

using ConveyorChain = FConveyorFixture;

// Expects a line at a standstill: the items, from the lead item back, lie one spacing of 120
// apart, and the last is so close to the start that no other fits behind it. An assertion that
// fails here ends only this helper, not the test that calls it.
static void ExpectJammed(const FLine& Line)
{
	const TArray<FConveyorBeltItem> Items = Line.GetItems();
	ASSERT_GT(Items.Num(), 2);
	for (int32 Index = 1; Index < Items.Num(); ++Index)
	{
		EXPECT_NEAR(Items[Index - 1].Offset - Items[Index].Offset, 120.f, 0.01f) << Index;
	}
	EXPECT_LE(Items.Last().Offset, 120.f);
}

TEST_F(ConveyorChain, ItemsArriveAfterLengthOverSpeedAndAtTheBeltsRate)
{
	FTestWorld& World = Open();
	int32 Row = 0;
	for (const auto& [Package, Speed] : { std::pair(SlowBelt, 120.f), std::pair(MediumBelt, 240.f), std::pair(FastBelt, 480.f) })
	{
		const FLine Line = FLine::Spawn(World, Package, { 500.f, 300.f, 400.f }, Row++);
		// The belts add up to 1200. At 120 the first item needs 10 s: none has arrived after 9.9
		// s, and one after 10.1 s. Even at 480 the next follows 0.25 s behind, too late for a
		// second one to slip into the window.
		RunFactory(World, 1200.f / Speed - 0.1f);
		EXPECT_TRUE(Line.Sink->Taken.IsEmpty()) << Speed;
		RunFactory(World, 0.2f);
		EXPECT_EQ(Line.Sink->Taken.Num(), 1) << Speed;

		RunFactory(World, 60.f);
		EXPECT_NEAR(Line.Sink->Taken.Num(), 1 + 60.f * Speed / 120.f, 1.f) << Speed;
		EXPECT_EQ(Line.GetTaken(), FirstNumbers(Line.Sink->Taken.Num()));
		EXPECT_EQ(Line.GetChain()->GetChainSegments().Num(), 3);
	}
}

TEST_F(ConveyorChain, ABeltCarriesAsMuchHoweverShortItIs)
{
	FTestWorld& World = Open();
	int32 Row = 0;
	for (const auto& [Package, Speed] : { std::pair(SlowBelt, 120.f), std::pair(MediumBelt, 240.f), std::pair(FastBelt, 480.f) })
	{
		for (const TArray<float>& Lengths : { TArray<float>{ 40.f }, { 119.f }, { 121.f }, { 60.f, 300.f } })
		{
			const FLine Line = FLine::Spawn(World, Package, Lengths, Row++);
			RunFactory(World, 60.f, 1.f / 30.f); // At 480, an item moves on by the spacing in seven steps and a half.
			// If items could enter only at whole steps, one at 480 would take 8 steps of 16
			// instead of 7.5. The 1800 steps would then bring 225 items instead of 240, far
			// outside the tolerance of 3, so the remainder has to be carried over.
			EXPECT_NEAR(Line.Sink->Taken.Num(), 60.f * Speed / 120.f, 3.f) << "a length of " << Lengths[0] << " at a speed of " << Speed;
			EXPECT_EQ(Line.GetTaken(), FirstNumbers(Line.Sink->Taken.Num()));
		}
	}
}

TEST_F(ConveyorChain, AJamKeepsTheSpacingAndMovesAgainWhenAnItemLeaves)
{
	FTestWorld& World = Open();
	const FLine Line = FLine::Spawn(World, MediumBelt, { 500.f, 50.f, 460.f });
	Line.Sink->bTakes = false;
	RunFactory(World, 10.f);
	ExpectJammed(Line);
	AKRConveyorChainActor* const Chain = Line.GetChain();
	EXPECT_EQ(Chain->GetNumSlots(), 8 + 2 * 3 + 1);
	EXPECT_EQ(Chain->GetItemForIndex(Chain->GetTailItemIndex())->DistanceMoved, 0.f);
	EXPECT_FALSE(Line.GetBelts()[0]->EstimatedMaxNumGrab_Threadsafe(SubStep));

	FInventoryItem Item;
	// The lead item is number 0, whose class differs from that of number 1. The grab fails
	// although the wanted item is right behind it, because only the lead item can be taken here.
	EXPECT_FALSE(Chain->Factory_GrabOutput(Item, Line.Source->MakeItem(1).ItemClass));

	const int32 NumGiven = Line.Source->NumGiven;
	// Without the second item there is a gap of one more spacing. The items behind it move up by
	// 120, which leaves room for exactly one more from the source.
	Chain->Factory_RemoveItemAt(Chain->GetNextSlot(Chain->GetLeadItemIndex()), nullptr);
	RunFactory(World, 2.f);
	EXPECT_EQ(Line.Source->NumGiven, NumGiven + 1);
	ExpectJammed(Line);

	Line.Sink->bTakes = true;
	RunFactory(World, 5.f);
	EXPECT_NEAR(Line.Sink->Taken.Num(), 10, 1);
}

TEST_F(ConveyorChain, DistanceMovedAddsUpOverTheSubStepsOfAFrame)
{
	FTestWorld& World = Open();
	const FLine Line = FLine::Spawn(World, SlowBelt, { 1000.f });
	for (int32 Frame = 0; Frame < 2; ++Frame)
	{
		AKRBuildableSubsystem::Get(World.Get())->TickFactory(0.12f, LEVELTICK_All);
		// At 120, 0.12 s give 14.4. A frame that is run in several sub-steps has to add up their
		// parts, and the second round gives 14.4 again, not 28.8, because each frame counts from
		// zero.
		EXPECT_NEAR(Line.GetChain()->GetItemForIndex(0)->DistanceMoved, 14.4f, 0.001f);
	}
}

TEST_F(ConveyorChain, AnEnteringItemSnapsBehindTheLastOne)
{
	const struct
	{
		// The result lies a whole number of steps behind the place one spacing after the last
		// item. For a last item at 400 and a step of 60 these places are 280, 220, 160 and 100: a
		// request for 130 moves up to 160, and one for 350 is held at 280. With a step of 90, 150
		// moves up to 190.
		float Last, Requested, Step, Expected;
	} Cases[] = { { 400, 100, 60, 100 }, { 400, 130, 60, 160 }, { 400, 350, 60, 280 }, { 400, 100, 90, 100 }, { 400, 150, 90, 190 } };
	for (const auto& Case : Cases)
	{
		EXPECT_EQ(FConveyorBeltItem::SnapBehind(Case.Last, Case.Requested, Case.Step), Case.Expected) << Case.Requested;
	}
}

TEST_F(ConveyorChain, ItemsJumpTheGapsAroundALiftAndTheSpacingIgnoresThem)
{
	FTestWorld& World = Open();
	const FLine Line = FLine::Spawn(World, SlowBelt, {});
	ALiftProbe* const Lift = SpawnBuilding<ALiftProbe>(World, ALiftProbe::StaticClass(), FTransform(FVector(700.0, 0.0, 0.0)));
	SpawnBeltRun(World, SlowBelt, FVector::ZeroVector, { 500.f }, Line.Source->Output, Lift->GetConnection0());
	SpawnBeltRun(World, SlowBelt, FVector(770.0, 0.0, 400.0), { 300.f }, Lift->GetConnection1(), Line.Sink->Input);

	// Belts and lift make 500 + 400 + 300 = 1200, which is 10 s at 120. The gaps of 200 and 70
	// count in the chain's length of 1470 but take no time, or the first item would need 12.25 s.
	RunFactory(World, 10.1f);
	EXPECT_EQ(Line.Sink->Taken.Num(), 1);
	EXPECT_NEAR(Line.GetChain()->GetTotalLength(), 500.f + 200.f + 400.f + 70.f + 300.f, 0.01f);

	Line.Sink->bTakes = false;
	RunFactory(World, 10.f);
	ExpectJammed(Line);
}

TEST_F(ConveyorChain, ANewChainSortsCrowdedItemsIntoTheSegmentsUpstream)
{
	FTestWorld& World = Open();
	const FLine Line = FLine::Spawn(World, SlowBelt, { 600.f, 200.f });
	Line.Source->MaxGiven = 0;
	Line.Sink->bTakes = false;
	for (int32 Number = 0; Number < 4; ++Number)
	{
		// The items lie 1 apart, and the first is 1 beyond the end of its belt. Spread out by 120
		// from that end, two come to 200 and 80 on this belt. The others fall 40 and 160 before
		// its start, which is 560 and 440 on the belt upstream.
		Line.GetBelts()[1]->AddItems({ FConveyorBeltItem(Line.Source->MakeItem(Number), 201.f - Number) });
	}
	RunFactory(World, SubStep);
	EXPECT_EQ(Line.GetBelts()[1]->GetItems().Num(), 2);
	EXPECT_EQ(Line.GetNumbers(), FirstNumbers(4));
}

TEST_F(ConveyorChain, AClosedLoopFeedsItselfAlsoAfterASplitAndALoad)
{
	FTestWorld& World = Open();
	const FLine Line = FLine::Spawn(World, FastBelt, {});
	AKRBuildableConveyorBelt* const Loop = SpawnBeltRun(World, FastBelt, FVector::ZeroVector, { 1000.f })[0];
	LinkPorts(Loop->GetConnection1(), Loop->GetConnection0());
	Loop->AddItems({ FConveyorBeltItem(Line.Source->MakeItem(7), 900.f) });
	RunFactory(World, 1.f);
	// From 900, one second at 480 leads to 1380, which is 380 after the wrap at 1000.
	EXPECT_NEAR(Loop->GetItems()[0].Offset, 380.f, 30.f);

	AKRBuildableConveyorBelt::Split(Loop, 500.f, true);
	RunFactory(World, 0.5f);
	FTestWorld& Loaded = Restart(World);
	RunFactory(Loaded, 1.f);
	// The item went on to 620 before the restart and to 1100 after it, so it is back at 100. That
	// is on the first half of the split loop, the one found at the origin.
	const TArray<FConveyorBeltItem> Items = FindBuildingAt<AKRBuildableConveyorBelt>(Loaded, FVector::ZeroVector)->GetItems();
	ASSERT_EQ(Items.Num(), 1);
	EXPECT_EQ(ABeltTerminal::GetNumber(Items[0].Item), 7);
}

TEST_F(ConveyorChain, AnyItemOfAWrappedRingCanBeRemoved)
{
	FTestWorld& World = Open();
	for (int32 Removed = 0; Removed < 8; ++Removed)
	{
		const FLine Line = FLine::Spawn(World, FastBelt, { 300.f, 100.f, 600.f }, Removed);
		RunFactory(World, 4.6f);
		AKRConveyorChainActor* const Chain = Line.GetChain();
		// Slot numbers begin again at 0 after the last slot. A tail below the lead shows that the
		// items lie across that seam, so the removals below really meet a wrapped ring.
		ASSERT_LT(Chain->GetTailItemIndex(), Chain->GetLeadItemIndex());

		std::vector<int32> Expected = Line.GetNumbers();
		Expected.erase(Expected.begin() + Removed);
		Chain->Factory_RemoveItemAt((Chain->GetLeadItemIndex() + Removed) % Chain->GetNumSlots(), nullptr);
		EXPECT_EQ(Line.GetNumbers(), Expected);

		// With the source stopped, a length of 1000 drains in about 2.1 s at 480. What the sink
		// takes in 3 s is then what was left on the belts.
		Line.Source->MaxGiven = 0;
		Line.Sink->Taken.Empty();
		RunFactory(World, 3.f);
		EXPECT_EQ(Line.GetTaken(), Expected);
	}
}

TEST_F(ConveyorChain, BeltsWithoutAChainMoveTheirOwnLists)
{
	FTestWorld& World = Open();
	const FLine Line = FLine::Spawn(World, MediumBelt, { 500.f, 300.f, 400.f });
	// The chain is built in the first sub-step. Before that there would be none to take from the
	// group.
	RunFactory(World, SubStep);
	AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get(World.Get());
	Subsystem->RemoveChainActorFromConveyorGroup(Subsystem->FindConveyorGroup(Line.GetBelts()[0]));

	Line.Sink->bTakes = false;
	RunFactory(World, 10.f);
	ASSERT_EQ(Line.GetChain(), nullptr);
	EXPECT_NEAR(Line.GetItems().Num(), 11, 1);
	EXPECT_EQ(Line.GetBelts()[0]->MaxNumGrab(SubStep), 0);

	Line.Sink->bTakes = true;
	RunFactory(World, 30.f);
	EXPECT_NEAR(Line.Sink->Taken.Num(), 60, 3);
	EXPECT_EQ(Line.GetTaken(), FirstNumbers(Line.Sink->Taken.Num()));

	const FString Before = Line.Describe();
	EXPECT_EQ(FLine::Find(Restart(World)).Describe(), Before);
}

TEST_F(ConveyorChain, TheSampleSourceFeedsTheSampleSink)
{
	FTestWorld& World = Open();
	AKRBuildable* const Source = SpawnBuilding(World, TEXT("/Tests/Conveyors/Build_Wellspring"), FVector(-500.0, 0.0, 0.0));
	AKRBuildable* const Sink = SpawnBuilding(World, TEXT("/Tests/Conveyors/Build_Pit"), FVector(1000.0, 0.0, 0.0));
	Source->FindComponentByClass<UKRInventoryComponent>()->AddStack(FInventoryStack(5, LoadContentClass(TEXT("Items/Desc_Clay"))));
	const AKRBuildableConveyorBelt* const Belt = SpawnBeltRun(World, FastBelt, FVector::ZeroVector, { 600.f }, GetOutput(Source), GetInput(Sink))[0];
	Advance(5.0);
	EXPECT_NEAR(Belt->GetItems().Num(), 5, 1);
	EXPECT_GT(Belt->GetConveyorChainActor()->GetItemForIndex(Belt->GetConveyorChainActor()->GetTailItemIndex())->DistanceMoved, 0.f);
}

TEST_F(ConveyorChain, ManyChainsGiveTheSameResultOnOneThreadAndOnAll)
{
	FString Results[2];
	for (const bool bParallel : { false, true })
	{
		SetConsoleVariable(TEXT("t.UseParallelTick"), bParallel ? TEXT("1") : TEXT("0"));
		FTestWorld& World = Open();
		TArray<FLine> Lines;
		for (int32 Row = 0; Row < 120; ++Row)
		{
			Lines.Add(FLine::Spawn(World, Row % 2 ? FastBelt : MediumBelt, { 200.f + Row * 7.f, 330.f }, Row));
			Lines.Last().Sink->bTakes = Row % 5 != 0;
		}
		RunFactory(World, 10.f);
		for (const FLine& Line : Lines)
		{
			Results[bParallel] += Line.Describe();
		}
		CloseWorld(World);
	}
	EXPECT_EQ(Results[0], Results[1]);
}

/** Plays with some lines at random, and describes what has come and gone in each frame, and all items at the end. */
static FString PlayAtRandom(FTestWorld& World, int32 Seed, bool bLooksAtItemsInEachFrame)
{
	FRandomStream Random(SeedOf(Seed));
	const TCHAR* const Packages[] = { SlowBelt, MediumBelt, FastBelt };
	// The lengths for the belts are drawn inside braces, which C++ evaluates from left to right,
	// so a seed gives the same belts in each run. Plain function arguments have no such fixed
	// order.
	const auto AnyLength = [&Random] { return static_cast<float>(Random.FRandRange(60.0, 900.0)); };
	TArray<FLine> Lines;
	for (int32 Row = 0; Row < 6; ++Row)
	{
		const TCHAR* const Package = Packages[Random.RandHelper(3)];
		Lines.Add(FLine::Spawn(World, Package, {}, Row));
		if (Row % 2 == 0)
		{
			SpawnBeltRun(
				World, Package, FVector(0.0, Row * 1000.0, 0.0), { AnyLength(), AnyLength(), AnyLength() }, Lines[Row].Source->Output, Lines[Row].Sink->Input);
			continue;
		}
		ALiftProbe* const Lift = SpawnBuilding<ALiftProbe>(World, ALiftProbe::StaticClass(), FTransform(FVector(700.0, Row * 1000.0, 0.0)));
		SpawnBeltRun(World, Package, FVector(0.0, Row * 1000.0, 0.0), { AnyLength() / 2.f }, Lines[Row].Source->Output, Lift->GetConnection0());
		SpawnBeltRun(World, Package, FVector(770.0, Row * 1000.0, 400.0), { AnyLength() }, Lift->GetConnection1(), Lines[Row].Sink->Input);
	}

	FString Text;
	for (int32 Frame = 0; Frame < 1500; ++Frame)
	{
		const FLine& Line = Lines[Random.RandHelper(Lines.Num())];
		AKRConveyorChainActor* const Chain = Frame > 0 ? Line.GetChain() : nullptr;
		switch (Random.RandHelper(60))
		{
		case 0: Line.Sink->bTakes = !Line.Sink->bTakes; break;
		case 1: Line.Source->MaxGiven = Line.Source->NumGiven + Random.RandHelper(12); break;
		case 2: Line.Source->MaxGiven = 1000000; break;
		case 3:
			// What is drawn here depends on the number of items. Two runs with one seed therefore
			// stay in step only while their items agree, and a small difference soon spreads into
			// the text.
			if (const int32 NumItems = Chain ? Chain->GetNumActualItems() : 0)
			{
				Chain->Factory_RemoveItemAt((Chain->GetLeadItemIndex() + Random.RandHelper(NumItems)) % Chain->GetNumSlots(), nullptr);
			}
			break;
		case 4:
			if (AKRBuildableConveyorBelt* const Belt = Cast<AKRBuildableConveyorBelt>(Line.Source->Output->GetConnectedBuildable()); Belt->GetLength() > 300.f)
			{
				AKRBuildableConveyorBelt::Split(Belt, Belt->GetLength() / 2.f, true);
			}
			break;
		default: break;
		}
		AKRBuildableSubsystem::Get(World.Get())->TickFactory(static_cast<float>(Random.FRandRange(0.005, 0.12)), LEVELTICK_All);
		for (const FLine& Each : Lines)
		{
			Text += FString::Printf(TEXT("%i/%i "), Each.Source->NumGiven, Each.Sink->Taken.Num());
			if (bLooksAtItemsInEachFrame)
			{
				// The text is thrown away. What counts is the reading itself, which must leave the
				// items of later frames unchanged.
				Each.Describe();
			}
		}
	}
	for (const FLine& Line : Lines)
	{
		Text += Line.Describe();
	}
	return Text;
}

TEST_F(ConveyorChain, ItemsMoveTheSameWhetherOrNotAnyoneLooks)
{
	for (int32 Seed = 0; Seed < 5; ++Seed)
	{
		FString Results[2];
		for (const bool bLooks : { false, true })
		{
			FTestWorld& World = Open();
			Results[bLooks] = PlayAtRandom(World, Seed, bLooks);
			CloseWorld(World);
		}
		EXPECT_TRUE(Results[0] == Results[1]) << Seed;
	}
}

TEST_F(ConveyorChain, TheFactoryClockStillRunsAfterWeeks)
{
	AKRConveyorChainSubsystem* const Subsystem = AKRConveyorChainSubsystem::Get(Open().Get());
	// Three weeks are 1814400 s, where neighbouring floats are 0.125 apart. Adding 0.02 to a float
	// of that size changes nothing, so a clock kept in one would stand still for all 1000 steps.
	constexpr float ThreeWeeks = 21.f * 86400.f;
	Subsystem->AdvanceServerFactoryTickTime(ThreeWeeks);
	for (int32 Step = 0; Step < 1000; ++Step)
	{
		Subsystem->AdvanceServerFactoryTickTime(0.02f);
	}
	EXPECT_NEAR(Subsystem->GetServerFactoryTickTime(), ThreeWeeks + 20.f, 0.2f);
}

// ---------------------------------------------------------------------------------------------------------------------
// Saves

TEST_F(ConveyorChain, ALoadedChainGoesOnExactlyAsIfItHadNotBeenSaved)
{
	FTestWorld& World = Open();
	const FLine Line = FLine::Spawn(World, MediumBelt, { 430.f, 170.f, 655.f }, 3);
	RunFactory(World, 9.35f);
	const FName ChainName = Line.GetChain()->GetFName();
	const int32 Lead = Line.GetChain()->GetLeadItemIndex();
	Save(World);
	RunFactory(World, 4.2f);
	const FString Expected = Line.Describe();
	CloseWorld(World);

	FTestWorld& Loaded = Open(TEXT("?loadgame=Restart"));
	const FLine Restored = FLine::Find(Loaded, 3);
	ASSERT_NE(Restored.GetChain(), nullptr);
	EXPECT_EQ(Restored.GetChain()->GetLeadItemIndex(), Lead);
	RunFactory(Loaded, 4.2f);
	EXPECT_EQ(Restored.Describe(), Expected);

	const AKRConveyorChainActor* const Chain = Restored.GetChain();
	EXPECT_EQ(Chain->GetFName(), ChainName);
	EXPECT_EQ(Chain->GetActorLocation(), Restored.GetBelts().Last()->GetActorLocation());
	// Row 3 lies at y = 3000. The chain stands at its last belt, but distances count from the
	// start of the first, so 100 along is at x = 100.
	EXPECT_TRUE(Chain->GetLocationAtDistanceAlongSpline(100.f, ESplineCoordinateSpace::Local).Equals(FVector(100.0, 3000.0, 0.0), 0.1));
}

TEST_F(ConveyorChain, AChainThatMissesAConveyorGivesItsItemsBack)
{
	FTestWorld& World = Open();
	const FLine Line = FLine::Spawn(World, MediumBelt, { 500.f, 500.f });
	RunFactory(World, 6.f);
	const int32 NumKept = Line.GetBelts()[0]->GetItems().Num();
	const_cast<FConveyorChainSplineSegment&>(Line.GetChain()->GetChainSegments()[0]).ConveyorBase = nullptr;

	const FLogLines Log;
	FTestWorld& Loaded = Restart(World);
	EXPECT_TRUE(Log.Contains(TEXT("Detected missing conveyors for chain")));
	const FLine Restored = FLine::Find(Loaded);
	EXPECT_EQ(Restored.GetChain(), nullptr);
	EXPECT_EQ(Restored.GetBelts()[0]->GetItems().Num(), NumKept);
	// After the load the items lie on the belts' own lists. One sub-step is enough to give the
	// belts a new chain.
	RunFactory(Loaded, SubStep);
	EXPECT_NE(Restored.GetChain(), nullptr);
}

namespace
{
	/** Writes a chain as a save does, with another value in the place of one of its numbers. */
	class FDamagingWriter : public FObjectAndNameAsStringProxyArchive
	{
	public:
		FDamagingWriter(FArchive& Inner, int32 InTarget, int32 InBits)
			: FObjectAndNameAsStringProxyArchive(Inner, false)
			, Target(InTarget)
			, Bits(InBits)
		{
			ArIsSaveGame = true;
		}

		/** Names of objects go straight to the inner archive, so that only numbers are counted. */
		virtual FArchive& operator<<(UObject*& Object) override
		{
			FString Path = Object ? Object->GetPathName() : FString(TEXT("None"));
			InnerArchive << Path;
			return *this;
		}
		// Numbers are recognised by their size of four bytes, and the counter moves only for
		// those. The replacement is just as long, so what follows keeps its place in the stream,
		// and the chain in memory is not touched. After a run, NumNumbers is the total.
		virtual void Serialize(void* Data, int64 Num) override { InnerArchive.Serialize(Num == sizeof(Bits) && NumNumbers++ == Target ? &Bits : Data, Num); }

		int32 NumNumbers = 0;

	private:
		int32 Target;
		int32 Bits;
	};
}

/** Empties the belts, takes them out of their run, and lets them begin again with a chain that was saved. */
static void ReplaceChain(FTestWorld& World, const FLine& Line, const TArray<uint8>& Saved, int32 SaveVersion = FSaveCustomVersion::LatestVersion)
{
	AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get(World.Get());
	for (AKRBuildableConveyorBelt* const Belt : Line.GetBelts())
	{
		Belt->TakeItems();
		Subsystem->RemoveConveyor(Belt);
	}
	AKRConveyorChainActor* const Chain = World->SpawnActorDeferred<AKRConveyorChainActor>(AKRConveyorChainActor::StaticClass(), FTransform::Identity);
	// Play must not begin before the chain has its data and its belts. Finishing the spawn could
	// start it, so the flag has to be set before that.
	Chain->bDeferBeginPlay = true;
	Chain->FinishSpawning(FTransform::Identity);
	FMemoryReader Source(Saved, true);
	// The bytes carry no version of their own. The reader has to be told the one they were written
	// with, so that both sides agree on the layout.
	Source.SetCustomVersion(FSaveCustomVersion::GUID, SaveVersion, TEXT("SaveVersion"));
	FObjectAndNameAsStringProxyArchive Reader(Source, false);
	Reader.ArIsSaveGame = true;
	Chain->Serialize(Reader);
	for (AKRBuildableConveyorBelt* const Belt : Line.GetBelts())
	{
		Belt->SetConveyorChainActor(Chain);
	}
	IKRSaveInterface::Execute_PostLoadGame(Chain, SaveVersion, 0);
	// A chain may not survive its own loading and must not begin play then. The belts are added
	// either way.
	if (IsValid(Chain))
	{
		Chain->DeferredBeginPlay();
	}
	for (AKRBuildableConveyorBelt* const Belt : Line.GetBelts())
	{
		Subsystem->AddConveyor(Belt);
	}
}

TEST_F(ConveyorChain, ItemsOfAnOldSaveTakeOverTheirStatesFromActors)
{
	constexpr int32 LastVersionWithStateActors = 42;
	FTestWorld& World = Open();
	const FLine Line = FLine::Spawn(World, FastBelt, { 300.f, 200.f });
	// In 0.9 s at 480 four items enter, one each 0.25 s. The first gets to 432 of 500, so none has
	// left.
	RunFactory(World, 0.9f);
	AOldItemState* const Holder = World->SpawnActor<AOldItemState>();
	const_cast<FConveyorBeltItem*>(Line.GetChain()->GetItemForIndex(Line.GetChain()->GetLeadItemIndex()))->Item.LegacyItemStateActor = Holder;

	TArray<uint8> Bytes;
	FMemoryWriter Memory(Bytes, true);
	Memory.SetCustomVersion(FSaveCustomVersion::GUID, LastVersionWithStateActors, TEXT("SaveVersion"));
	FObjectAndNameAsStringProxyArchive Writer(Memory, false);
	Writer.ArIsSaveGame = true;
	Line.GetChain()->Serialize(Writer);
	ReplaceChain(World, Line, Bytes, LastVersionWithStateActors);

	// The lead item has taken its number over from the actor, which is gone afterwards. The other
	// three had no actor and read as -1.
	EXPECT_EQ(Line.GetNumbers(), (std::vector<int32>{ AOldItemState::Number, -1, -1, -1 }));
	EXPECT_FALSE(IsValid(Holder));
}

TEST_F(ConveyorChain, NoDamagedNumberInASaveBreaksTheRunOrDoublesAnItem)
{
	FTestWorld& World = Open();
	const FLine Line = FLine::Spawn(World, FastBelt, { 300.f, 200.f });
	const FLogLines Log;
	int32 NumLossless = 0, NumCases = 0;
	// How many numbers there are is known only once a chain has been written, so the loop starts
	// with a bound of 1 and takes the real one from the writer.
	for (int32 Target = 0, NumNumbers = 1; Target < NumNumbers; ++Target)
	{
		// As floats, the last three are a huge number, a huge negative number and a NaN.
		for (const int32 Bits : { -1, 0, 3, 1000, 0x7f000000, static_cast<int32>(0xff000000), 0x7fffffff })
		{
			SCOPED_TRACE(testing::Message() << "number " << Target << " = " << Bits);
			Line.Source->MaxGiven = Line.Source->NumGiven + 4;
			RunFactory(World, 0.9f);
			const size_t NumSaved = Line.GetNumbers().size();
			ASSERT_EQ(NumSaved, 4u);

			TArray<uint8> Bytes;
			FMemoryWriter Memory(Bytes, true);
			FDamagingWriter Writer(Memory, Target, Bits);
			Line.GetChain()->Serialize(Writer);
			NumNumbers = Writer.NumNumbers;

			ReplaceChain(World, Line, Bytes);

			// Only what comes out after the damaged load is counted. The 500 drain in about 1 s,
			// so an item still there after 3 s would be stuck, and more than four taken would mean
			// a doubled one.
			Line.Sink->Taken.Empty();
			RunFactory(World, 3.f);
			ASSERT_TRUE(Line.GetItems().IsEmpty());
			ASSERT_LE(Line.GetTaken().size(), NumSaved);
			NumLossless += Line.GetTaken().size() == NumSaved;
			++NumCases;
		}
	}

	// Only a wrong count of what follows makes items unreadable. A wrong length, index or ring size costs none.
	EXPECT_GE(NumLossless, 7 * (2 * 6 + 4));
	// If the damage never reached a number that matters, all cases would be lossless. More than 84
	// reports and at least one case with fewer items show that it did.
	EXPECT_GT(Log.Count(TEXT("is damaged")), 7 * 12);
	EXPECT_GT(NumCases, NumLossless);
}
