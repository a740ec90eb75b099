/*
 * Docks trains at rows of platforms in a running test world, then checks which goods changed
 * sides, how long a train stayed and how a disturbed visit ends. A test typically builds a row,
 * sets a train on it with docking rules, puts goods on the platform or the wagon, starts the
 * docking and advances the time before it looks at the result. The helpers share the fixture's
 * World, so a test that opens or restarts a world has to assign it again and find its rows and
 * trains anew.
 */
#include "Algo/Reverse.h"
#include "Containers/StringConv.h"
#include "FreightFixture.h"
#include "Math/RandomStream.h"
#include "Rounds.h"
#include "SetValue.h"

namespace
{
	using enum ETrainDockingDefinition;

	class FreightDocking : public FFreightFixture
	{
	public:
		// Adds the stacks in the order given. An empty list leaves the inventory as it is.
		static void Fill(UKRInventoryComponent* Inventory, const TArray<FInventoryStack>& Stacks)
		{
			for (const FInventoryStack& Stack : Stacks)
			{
				Inventory->AddStack(Stack);
			}
		}

		/** Lists what an inventory holds, such as "300 Tin Ore, 50 Tin Plate". */
		static FString Describe(const UKRInventoryComponent* Inventory)
		{
			TArray<FString> Kinds;
			// The fixed order of the kinds is part of the result: expected texts must name ore
			// before plates, and plates before fluids.
			for (UClass* const Item : { Ore(), Plate(), Water(), Slurry() })
			{
				// Kinds that are absent are left out, so an inventory with none of the four gives
				// an empty text, not "0 Tin Ore".
				if (const int32 Num = Inventory->GetNumItems(Item); Num > 0)
				{
					Kinds.Add(FString::Printf(TEXT("%i %s"), Num, *UKRItemDescriptor::GetItemName(Item).ToString()));
				}
			}
			return FString::Join(Kinds, TEXT(", "));
		}
		static UClass* Slurry() { return LoadContentClass(TEXT("Machines/Desc_Slurry")); }
	};
}

// Runs all cases at once, each with its own row and train in one world. The cases are placed,
// filled and docked in separate passes, then the clock runs once for all of them and the results
// are compared by index.
TEST_F(FreightDocking, TheRulesSayWhatMovesAndWhenTheTrainLeaves)
{
	using FStacks = TArray<FInventoryStack>;
	// Makes one oversized stack that is worth the given number of full slots. With ore at 100 to a
	// stack, Full(24, Ore()) is a single entry of 2400.
	const auto Full = [](int32 NumSlots, UClass* Item) { return FStacks{ FInventoryStack(NumSlots * UKRItemDescriptor::GetStackSize(Item), Item) }; };
	const FInventoryStack SomeOre(250, Ore()), SomePlates(50, Plate());
	const struct
	{
		const TCHAR* Name;
		// Follows the "S" in the drawing of the row. A 'Q' platform moves the solid goods here and
		// leaves a wagon of water alone, while 'O' platforms move the fluids.
		TCHAR Platform;
		// Sets the mode of the platform: true moves goods from platform to wagon, false from wagon
		// to platform.
		bool bLoads;
		FTrainDockingRuleSet Rules;
		FStacks OnPlatform, OnWagon;
		/** What the wagon carries away, and after how many seconds. */
		const TCHAR* Cargo;
		// Whole seconds, rounded down. 0 means that the train is gone within the first second, and
		// -1 that it is still docked when the clock stops.
		int32 Seconds;
	} Cases[] = {
		{ TEXT("loads what there is"), 'Q', true, {}, { SomeOre, SomePlates }, {}, TEXT("250 Tin Ore, 50 Tin Plate"), 20 },
		{ TEXT("stays longer"), 'Q', true, { .DockForDuration = 40.f }, { SomeOre }, {}, TEXT("250 Tin Ore"), 40 },
		{ TEXT("adds to what is there"), 'Q', true, {}, { SomeOre }, { SomePlates }, TEXT("250 Tin Ore, 50 Tin Plate"), 20 },
		{ TEXT("loads only plates"), 'Q', true, { .LoadFilterDescriptors = { Plate() } }, { SomeOre, SomePlates }, {}, TEXT("50 Tin Plate"), 20 },
		{ TEXT("loads only what a base class admits, once"), 'Q', true, { .LoadFilterDescriptors = { Ore(), UKRItemDescriptor::StaticClass() } }, { SomeOre },
			{}, TEXT("250 Tin Ore"), 20 },
		{ TEXT("admits nothing"), 'Q', true, { .LoadFilterDescriptors = { TSubclassOf<UKRItemDescriptor>() } }, { SomeOre }, {}, TEXT(""), 15 },
		{ TEXT("has nothing to load"), 'Q', true, {}, {}, { SomeOre }, TEXT("250 Tin Ore"), 15 },
		{ TEXT("fills the wagon at once"), 'Q', true, { .DockingDefinition = TDD_FullyLoadUnload, .DockForDuration = 60.f }, Full(24, Ore()), {},
			TEXT("2400 Tin Ore"), 20 },
		{ TEXT("fills the wagon and stays"), 'Q', true, { .DockingDefinition = TDD_FullyLoadUnload, .DockForDuration = 60.f, .IsDurationAndRule = true },
			Full(24, Ore()), {}, TEXT("2400 Tin Ore"), 60 },
		{ TEXT("gives up waiting for a full load"), 'Q', true, { .DockingDefinition = TDD_FullyLoadUnload, .DockForDuration = 60.f }, { SomeOre }, {},
			TEXT("250 Tin Ore"), 60 },
		{ TEXT("waits for a full load for ever"), 'Q', true, { .DockingDefinition = TDD_FullyLoadUnload, .DockForDuration = 30.f, .IsDurationAndRule = true },
			{ SomeOre }, {}, TEXT(""), -1 },
		{ TEXT("leaves when the filter lets nothing through"), 'Q', true,
			{ .DockingDefinition = TDD_FullyLoadUnload,
				.DockForDuration = 30.f,
				.IsDurationAndRule = true,
				.IgnoreFullLoadUnloadIfTransferBlockedByFilters = true,
				.LoadFilterDescriptors = { Plate() } },
			{ SomeOre }, {}, TEXT(""), 30 },
		{ TEXT("unloads all"), 'Q', false, { .DockingDefinition = TDD_FullyLoadUnload, .DockForDuration = 60.f }, {}, { SomeOre, SomePlates }, TEXT(""), 20 },
		{ TEXT("unloads only ore"), 'Q', false, { .UnloadFilterDescriptors = { Ore() } }, {}, { SomeOre, SomePlates }, TEXT("50 Tin Plate"), 20 },
		{ TEXT("unloads whole stacks until one does not fit"), 'Q', false, {}, Full(22, Plate()), { SomeOre, SomePlates }, TEXT("50 Tin Ore, 50 Tin Plate"),
			20 },
		{ TEXT("has no room for anything"), 'Q', false, {}, Full(24, Plate()), { SomeOre }, TEXT("250 Tin Ore"), 15 },
		{ TEXT("serves no tank"), 'Q', false, { .DockingDefinition = TDD_FullyLoadUnload, .DockForDuration = 30.f, .IsDurationAndRule = true }, {},
			{ FInventoryStack(1000, Water()) }, TEXT("1000 Water"), 30 },
		{ TEXT("fills a tank"), 'O', true, {}, { FInventoryStack(350000, Water()) }, { FInventoryStack(1000, Water()) }, TEXT("300000 Water"), 20 },
		{ TEXT("does not mix fluids"), 'O', true, {}, { FInventoryStack(1000, Water()) }, { FInventoryStack(1000, Slurry()) }, TEXT("1000 Slurry"), 15 },
		{ TEXT("drains a tank as far as there is room"), 'O', false, {}, { FInventoryStack(300000, Water()) }, { FInventoryStack(250000, Water()) },
			TEXT("150000 Water"), 20 },
		{ TEXT("leaves with an empty tank"), 'O', false, { .DockingDefinition = TDD_FullyLoadUnload, .DockForDuration = 60.f },
			{ FInventoryStack(1000, Water()) }, {}, TEXT(""), 0 },
	};

	// One running case. It has the same index in Visits as its case has in Cases, which is how the
	// later loops pair them.
	struct FVisit
	{
		FPlatformRow Row;
		AKRTrain* Train;
		FString Goods;
		// Stays at -1 until the train is first seen undocked, so a train that never leaves matches
		// a case that expects -1.
		int32 Seconds = -1;
	};
	TArray<FVisit> Visits;
	// Adds up platform and wagon together. A transfer between the two leaves the sum unchanged, so
	// the texts from before and after the visit must be equal.
	const auto DescribeGoods = [](const FVisit& Visit)
	{
		// Nothing may be lost on the way.
		int32 Num = 0;
		for (const UKRInventoryComponent* const Inventory : { Visit.Row.GetCargo()->GetInventory(), GetCargo(Visit.Train) })
		{
			Num += Inventory->GetNumItems(nullptr);
		}
		return FString::FromInt(Num);
	};
	for (const auto& Case : Cases)
	{
		FVisit& Visit = Visits.AddDefaulted_GetRef();
		// The visit has already been added when Num() is read, so the first row lies at Y = 3000
		// and the second at 6000.
		Visit.Row = PlacePoweredRow(FString(TEXT("S")) + FString::Chr(Case.Platform), 3000.0 * Visits.Num());
		Visit.Train = PlaceAt(Visit.Row, TEXT("DH"), Case.Rules);
		Visit.Row.GetCargo()->SetIsInLoadMode(Case.bLoads);
	}
	Advance(1.0);
	for (int32 Index = 0; Index < Visits.Num(); ++Index)
	{
		FVisit& Visit = Visits[Index];
		// The first stack alone decides the type of the wagon, so a case must not mix solids and
		// fluids in OnWagon. The type has to be set before the goods go in, because it also
		// changes the size of the inventory. A case with an empty wagon keeps the type the wagon
		// was placed with.
		if (!Cases[Index].OnWagon.IsEmpty() && UKRItemDescriptor::GetForm(Cases[Index].OnWagon[0].Item.ItemClass) != EResourceForm::RF_SOLID)
		{
			GetWagon(Visit.Train)->UpdateFreightCargoType(EFreightCargoType::FCT_Liquid);
		}
		Fill(Visit.Row.GetCargo()->GetInventory(), Cases[Index].OnPlatform);
		Fill(GetCargo(Visit.Train), Cases[Index].OnWagon);
		// Taken after both sides are filled and before docking starts, as the figure to compare
		// with at the end.
		Visit.Goods = DescribeGoods(Visit);
	}
	Advance(0.1);
	for (const FVisit& Visit : Visits)
	{
		EXPECT_TRUE(Dock(Visit.Row, Visit.Train));
	}
	// Covers 79.9 seconds, well past the longest finite stay of 60, in steps short enough to tell
	// one second from the next.
	for (int32 Tenths = 1; Tenths < 800; ++Tenths)
	{
		Tick(0.1f);
		for (FVisit& Visit : Visits)
		{
			// Keeps the first tick at which the train is gone and ignores later ones. A train
			// first seen undocked at tick 203 gets 203 / 10 = 20 seconds.
			Visit.Seconds = Visit.Seconds < 0 && !Visit.Train->IsDocked() ? Tenths / 10 : Visit.Seconds;
		}
	}
	for (int32 Index = 0; Index < Visits.Num(); ++Index)
	{
		const FVisit& Visit = Visits[Index];
		SCOPED_TRACE(TCHAR_TO_UTF8(Cases[Index].Name));
		EXPECT_EQ(Describe(GetCargo(Visit.Train)), Cases[Index].Cargo);
		EXPECT_EQ(Visit.Seconds, Cases[Index].Seconds);
		EXPECT_EQ(DescribeGoods(Visit), Visit.Goods);
	}
}

// Brings the goods to one item short of touching the last slot, checks that nothing moves, then
// adds that item. The minimum stay is 0 seconds, so only the load can hold the train.
TEST_F(FreightDocking, ATrainThatWaitsForAFullLoadLeavesAsSoonAsItFillsTheLastSlot)
{
	// Fills 23 slots with 100 ore each and puts a single ore in the 24th. The last slot counts as
	// filled though it is far from full.
	constexpr int32 NumToFill = 23 * 100 + 1;
	for (const bool bWasTank : { false, true })
	{
		SCOPED_TRACE(bWasTank);
		const int32 NumCarried = bWasTank ? 0 : 530;
		const FPlatformRow Row = PlacePoweredRow(TEXT("SQ"), bWasTank ? 3000.0 : 0.0);
		AKRTrain* const Train = PlaceAt(Row, TEXT("DH"), { .DockingDefinition = TDD_FullyLoadUnload, .DockForDuration = 0.f, .IsDurationAndRule = true });
		Advance(1.0);
		if (bWasTank)
		{
			// Turning the wagon into a tank and back to no type leaves an inventory with a single
			// slot, which the assertion confirms. One stack would fill that, yet the train must
			// still wait for all 2301 ore.
			GetWagon(Train)->UpdateFreightCargoType(EFreightCargoType::FCT_Liquid);
			GetWagon(Train)->UpdateFreightCargoType(EFreightCargoType::FCT_NONE);
			ASSERT_EQ(GetCargo(Train)->GetSizeLinear(), 1);
		}
		else
		{
			GetCargo(Train)->AddStack(FInventoryStack(NumCarried, Ore()));
		}
		// With 530 ore on the wagon this puts 2301 - 530 - 1 = 1770 on the platform. Together that
		// is 2300, exactly 23 full stacks, which leaves the 24th slot empty.
		Row.GetCargo()->GetInventory()->AddStack(FInventoryStack(NumToFill - NumCarried - 1, Ore()));
		ASSERT_TRUE(Dock(Row, Train));
		Advance(30.0);
		// After 30 seconds, longer than a transfer takes, the wagon must hold just what it came
		// with: a load that is too small is not taken in part.
		EXPECT_EQ(GetCargo(Train)->GetNumItems(Ore()), NumCarried);
		Row.GetCargo()->GetInventory()->AddStack(FInventoryStack(1, Ore()));
		Advance(25.0);
		EXPECT_EQ(GetCargo(Train)->GetNumItems(Ore()), NumToFill);
		EXPECT_FALSE(Train->IsDocked());
	}
}

// The rule that lets a blocked train go after its 20 seconds must not make it give up early. The
// platform is empty at first and gets a full load of 24 times 100 ore after 10 seconds, which the
// train has to take before it leaves.
TEST_F(FreightDocking, ATrainThatMayLeaveAnEmptyPlatformTakesTheLoadThatComesBeforeItsTimeIsUp)
{
	const FPlatformRow Row = PlacePoweredRow(TEXT("SQ"));
	const FTrainDockingRuleSet Rules{
		.DockingDefinition = TDD_FullyLoadUnload, .DockForDuration = 20.f, .IsDurationAndRule = true, .IgnoreFullLoadUnloadIfTransferBlockedByFilters = true
	};
	AKRTrain* const Train = PlaceAt(Row, TEXT("DH"), Rules);
	Advance(1.0);
	ASSERT_TRUE(Dock(Row, Train));
	Advance(10.0);
	Row.GetCargo()->GetInventory()->AddStack(FInventoryStack(2400, Ore()));
	Advance(30.0);
	EXPECT_EQ(GetCargo(Train)->GetNumItems(Ore()), 2400);
	EXPECT_FALSE(Train->IsDocked());
}

// Strews random stacks over wagons and platforms and checks the decision both ways: a train that
// left has no empty slot, and for a train that stayed the test itself joins the platform's stacks
// to the cargo and must find a slot still empty.
TEST_F(FreightDocking, ATrainThatWaitsForAFullLoadTakesOnlyOneThatLeavesNoSlotEmpty)
{
	struct FVisit
	{
		FPlatformRow Row;
		AKRTrain* Train;
		bool bLoadsOnlyOre;
		int32 NumCarried;
	};
	constexpr int32 NumSlots = 24;
	TArray<FVisit> Visits;
	// Has no step of its own: the loop advances because its body adds one visit each time.
	for (const FRounds Rounds(40); Visits.Num() < Rounds.Num;)
	{
		// Read before the visit is added, so that the first round is Rounds.First itself. The
		// round gives the seed, and with it the whole layout, so the order of the random draws
		// below matters when a round is to be repeated.
		const int32 Round = Rounds.First + Visits.Num();
		const FRandomStream Random(SeedOf(Round));
		FVisit& Visit = Visits.AddDefaulted_GetRef();
		Visit.Row = PlacePoweredRow(TEXT("SQ"), 3000.0 * Visits.Num());
		// One visit in four filters for ore, so plates on its platform do not count towards a full
		// load.
		Visit.bLoadsOnlyOre = Random.RandRange(0, 3) == 0;
		FTrainDockingRuleSet Rules{ .DockingDefinition = TDD_FullyLoadUnload, .DockForDuration = 0.f, .IsDurationAndRule = true };
		if (Visit.bLoadsOnlyOre)
		{
			Rules.LoadFilterDescriptors = { Ore() };
		}
		Visit.Train = PlaceAt(Visit.Row, TEXT("DH"), Rules);
		Tick();
		// Players split stacks, so several of one item may not be full.
		const auto Strew = [&](UKRInventoryComponent* Inventory, int32 NumStacks)
		{
			for (int32 Slot = 0; Slot < NumStacks; ++Slot)
			{
				UClass* const Item = Random.RandRange(0, 2) == 0 ? Plate() : Ore();
				const int32 StackSize = UKRItemDescriptor::GetStackSize(Item);
				// Placing by index keeps each stack in a slot of its own. A plain add could merge
				// partial stacks and lose the very layouts that are wanted here. About half of the
				// stacks are full, the others hold at least one item.
				Inventory->AddStackToIndex(Slot, FInventoryStack(Random.RandRange(0, 1) == 0 ? StackSize : Random.RandRange(1, StackSize), Item));
			}
		};
		Strew(GetCargo(Visit.Train), Random.RandRange(0, NumSlots));
		Strew(Visit.Row.GetCargo()->GetInventory(), Random.RandRange(0, NumSlots));
		Visit.NumCarried = GetCargo(Visit.Train)->GetNumItems(nullptr);
	}
	for (const FVisit& Visit : Visits)
	{
		ASSERT_TRUE(Dock(Visit.Row, Visit.Train));
	}
	Advance(25.0, 0.1f);

	int32 NumWaiting = 0;
	for (const FVisit& Visit : Visits)
	{
		// Counts from zero within this run. Add Rounds.First to get the round that made the seed.
		SCOPED_TRACE(testing::Message() << "Round " << (&Visit - Visits.GetData()));
		UKRInventoryComponent* const Cargo = GetCargo(Visit.Train);
		if (!Visit.Train->IsDocked())
		{
			EXPECT_EQ(Cargo->FindEmptyIndex(), INDEX_NONE);
			continue;
		}
		// What the platform has must not have been enough. Its stacks join those in the wagon as the transfer would join them.
		++NumWaiting;
		// Must come before the stacks are joined below, since that changes the cargo of the wagon
		// itself.
		EXPECT_EQ(Cargo->GetNumItems(nullptr), Visit.NumCarried);
		TArray<FInventoryStack> Stacks;
		Visit.Row.GetCargo()->GetInventory()->GetInventoryStacks(Stacks);
		for (const FInventoryStack& Stack : Stacks)
		{
			// Repeats the load filter of the train, because goods that it would refuse cannot help
			// to fill the wagon.
			if (!Visit.bLoadsOnlyOre || Stack.Item.ItemClass == Ore())
			{
				Cargo->AddStack(Stack, true);
			}
		}
		EXPECT_NE(Cargo->FindEmptyIndex(), INDEX_NONE);
	}
	// Both outcomes have to occur, or one half of the checks above would have proved nothing.
	// Shorter runs are exempt, as chance may give them just one outcome.
	if (Visits.Num() >= 40)
	{
		EXPECT_GT(NumWaiting, 0);
		EXPECT_LT(NumWaiting, Visits.Num());
	}
}

// The train is placed without PlaceAt and so gets no time table. It must still be docked after 14
// seconds and gone after 16, which fits the 15 seconds of a visit with default rules and nothing
// to load.
TEST_F(FreightDocking, ATrainWithoutATimeTableIgnoresTheRulesOfTheTrainBefore)
{
	const FPlatformRow Row = PlacePoweredRow(TEXT("SQ"));
	AKRTrain* const Train = PlaceTrain(Row.Station->GetRailroadTrack(), 800.f, TEXT("DH"));
	Advance(1.0);
	Row.Station->ClearRuleSetTimeRequirement();
	ASSERT_TRUE(Dock(Row, Train));
	Advance(14.0);
	EXPECT_TRUE(Train->IsDocked());
	Advance(2.0);
	EXPECT_FALSE(Train->IsDocked());
}

// Docks trains of different lengths and directions and writes down which vehicle each platform
// got. The text has one character per platform in row order: "1--" means that the first platform
// has the vehicle right behind the engine and the other two have none.
TEST_F(FreightDocking, VehiclesMeetThePlatformsInOrder)
{
	const struct
	{
		const TCHAR* Row;
		const TCHAR* Train;
		/** Whether the train is pushed into the station by its last engine, which faces the station. */
		bool bPushed;
		/** The vehicle at each platform, as its place behind the engine at the station. */
		const TCHAR* Served;
	} Cases[] = {
		{ TEXT("SQQ"), TEXT("DHH"), false, TEXT("12") },
		{ TEXT("SQ"), TEXT("DHHH"), false, TEXT("1") },
		{ TEXT("SQQQ"), TEXT("DH"), false, TEXT("1--") },
		{ TEXT("SqGqQ"), TEXT("DhDHh"), false, TEXT("1234") },
		{ TEXT("SQSQ"), TEXT("DHHH"), false, TEXT("123") },
		{ TEXT("SQQ"), TEXT("HHd"), true, TEXT("12") },
		{ TEXT("SQQ"), TEXT("D"), false, TEXT("--") },
		{ TEXT("S"), TEXT("DH"), false, TEXT("") },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Case.Row) + std::string(" ") + TCHAR_TO_UTF8(Case.Train));
		const FPlatformRow Row = PlacePoweredRow(Case.Row, 3000.0 * (&Case - Cases));
		AKRTrain* Train = nullptr;
		if (Case.bPushed)
		{
			float Moved = 0.f;
			FRailroadTrackPosition Position(Row.Station->GetRailroadTrack(), 800.f, 1.f);
			// Moves the position back along the line and then turns it round, so the front of the
			// train points away from the station and its last engine is the one nearest to it.
			AKRRailroadSubsystem::MoveTrackPosition(Position, -(1500.f + 1400.f), Moved, 0.f);
			Position.Forward *= -1.f;
			Train = PlaceTrain(Position, Case.Train);
		}
		else
		{
			Train = PlaceAt(Row, Case.Train);
		}
		TArray<AKRRailroadVehicle*> Vehicles(Train->GetConsist().Vehicles);
		if (Case.bPushed)
		{
			// Puts the engine at the station at index 0, as in a train that was not pushed. The
			// docking call and the place numbers both rely on that.
			Algo::Reverse(Vehicles);
		}
		// Docking succeeds only if the first vehicle behind the engine finds a platform. The lone
		// engine and the station without platforms are therefore expected to be refused.
		EXPECT_EQ(Row.Station->StartDocking(CastChecked<AKRLocomotive>(Vehicles[0]), 0.f), FString(Case.Served).Contains(TEXT("1")));

		FString Served;
		for (int32 Index = 0; Index < Row.Platforms.Num(); ++Index)
		{
			// The engine has index 0 and a vehicle from elsewhere gives INDEX_NONE, so both show
			// as "-", just like an empty platform.
			const int32 Place = Row.Platforms[Index]->GetDockedActor() ? Vehicles.Find(Row.Platforms[Index]->GetDockedActor()) : 0;
			Served += Place > 0 ? FString::FromInt(Place) : TEXT("-");
		}
		EXPECT_EQ(Served, Case.Served);
	}
	// Every train gets away again, whatever it had at a platform.
	Advance(30.0);
	TArray<AKRTrain*> Trains;
	// Collects the trains of all cases, since they share one world and were never removed.
	AKRRailroadSubsystem::Get(*World)->GetAllTrains(Trains);
	for (const AKRTrain* const Train : Trains)
	{
		EXPECT_FALSE(Train->IsDocked()) << testing::PrintToString(DrawTrain(Train));
	}
}

// Brings a visit to each of the seven statuses, interrupts it in each of three ways, then runs a
// second visit to show that nothing of the first is left over. Each of the 21 combinations opens
// its own world and closes it at the end.
TEST_F(FreightDocking, AVisitSurvivesACancelAPowerCutAndASaveInEveryStatus)
{
	using enum ETrainPlatformDockingStatus;
	enum class EInterruption
	{
		Cancel,
		PowerCut,
		Save,
	};
	constexpr int32 NumOre = 250;
	for (const ETrainPlatformDockingStatus Status : { ETPDS_WaitingToStart, ETPDS_Loading, ETPDS_Unloading, ETPDS_WaitingForTransfer, ETPDS_Complete,
			 ETPDS_WaitForTransferCondition, ETPDS_IdleWaitForTime })
	{
		for (const EInterruption Interruption : { EInterruption::Cancel, EInterruption::PowerCut, EInterruption::Save })
		{
			SCOPED_TRACE(testing::Message() << "Status " << int32(Status) << ", interruption " << int32(Interruption));
			World = &Open();
			// Unloading is the one status that needs a platform in unload mode, with the ore
			// starting on the wagon.
			const bool bLoads = Status != ETPDS_Unloading;
			FPlatformRow Row = PlacePoweredRow(TEXT("SQ"));
			// The status that waits for a transfer condition needs the full load rule, which 250
			// ore cannot satisfy. The 40 seconds outlast the transfer, so the idle wait is reached
			// too.
			const FTrainDockingRuleSet Rules{ .DockingDefinition = Status == ETPDS_WaitForTransferCondition ? TDD_FullyLoadUnload : TDD_LoadUnloadOnce,
				.DockForDuration = 40.f };
			AKRTrain* Train = PlaceAt(Row, TEXT("DH"), Rules);
			Row.GetCargo()->SetIsInLoadMode(bLoads);
			Advance(1.0);
			(bLoads ? Row.GetCargo()->GetInventory() : GetCargo(Train))->AddStack(FInventoryStack(NumOre, Ore()));
			ASSERT_TRUE(Dock(Row, Train));
			ASSERT_TRUE(AdvanceUntil([&] { return Row.GetCargo()->GetDockingStatus() == Status; }, 60.0));
			// In these two statuses the ore has already changed sides. In the other five it is
			// still where it started.
			const bool bHasMoved = Status == ETPDS_Complete || Status == ETPDS_IdleWaitForTime;

			if (Interruption == EInterruption::Cancel)
			{
				Train->CancelDockingSequence();
				EXPECT_TRUE(Train->IsDockingCancelRequested());
				EXPECT_TRUE(AdvanceUntil([&] { return !Train->IsDocked(); }, 21.0));
				// The ore is on the wagon if loading has finished or unloading has not. A cancel
				// while unloading gives false == false, hence 250; a cancel while loading gives
				// true == false, hence 0.
				EXPECT_EQ(GetCargo(Train)->GetNumItems(Ore()), bLoads == bHasMoved ? NumOre : 0);
			}
			else if (Interruption == EInterruption::PowerCut)
			{
				SetPower(Row, false);
				// Longer than the 40 seconds of the stay. A train whose goods have moved leaves
				// without power, the others are held until it returns.
				Advance(50.0);
				EXPECT_EQ(Train->IsDocked(), !bHasMoved);
				SetPower(Row, true);
			}
			else
			{
				// Row and Train still point into the world from before, so both are looked up
				// again. The train is found through the locomotive that the station remembers,
				// which also checks that this link was saved.
				World = &Restart(*World);
				Row = Row.FindIn(*World);
				Train = Row.Station->GetDockingLocomotive() ? Row.Station->GetDockingLocomotive()->GetTrain() : nullptr;
				ASSERT_TRUE(Train);
				EXPECT_TRUE(Train->IsDocked());
				EXPECT_FALSE(Row.Station->CanDock(nullptr));
				PowerTracks(Row.Station->GetRailroadTrack());
			}

			// The train leaves, and the next visit runs like any other.
			ASSERT_TRUE(AdvanceUntil([&] { return !Train->IsDocked(); }, 65.0));
			EXPECT_EQ(Row.GetCargo()->GetDockingStatus(), ETPDS_None);
			ASSERT_TRUE(Row.Station->CanDock(nullptr));
			ASSERT_TRUE(Dock(Row, Train));
			// A cancel counts for one visit: docking again must clear the request.
			EXPECT_FALSE(Train->IsDockingCancelRequested());
			ASSERT_TRUE(AdvanceUntil([&] { return !Train->IsDocked(); }, 65.0));
			// The second visit completes whatever the first left undone, so the outcome no longer
			// depends on the status or the interruption.
			EXPECT_EQ(GetCargo(Train)->GetNumItems(Ore()), bLoads ? NumOre : 0);
			EXPECT_EQ(GetCargo(Train)->GetNumItems(Ore()) + Row.GetCargo()->GetInventory()->GetNumItems(Ore()), NumOre);
			CloseWorld(*World);
		}
	}
}

// Only the western station is wired to a generator. The eastern platforms get power when a track
// joins the rows, keep it across a restart and lose it when that track is dismantled.
TEST_F(FreightDocking, PlatformsGetThePowerOfEveryStationThatTheirTracksReach)
{
	FPlatformRow East = PlaceRow(*World, FVector(15000, 0, 0), FVector::ForwardVector, TEXT("SQQ"));
	const FPlatformRow West = PlaceRow(*World, FVector(-15000, 0, 0), -FVector::ForwardVector, TEXT("SQ"));
	Wire(West.Station, SpawnBuilding(*World, TEXT("Generators/Build_WindWheel"), FVector(-15000, 0, 5000)));
	// Captures East by reference, so after the restart it asks the platforms of the new world.
	const auto HasPower = [&] { return East.GetCargo(0)->HasPower() && East.GetCargo(1)->HasPower(); };
	Advance(1.0);
	EXPECT_TRUE(West.GetCargo()->HasPower());
	EXPECT_FALSE(HasPower());
	// Keeps the place and not the track, because a pointer would not carry over to the restarted
	// world.
	const FVector Middle = LayTrack(*World, West.Entry, East.Entry)->GetActorLocation();
	Advance(1.0);
	EXPECT_TRUE(HasPower());
	World = &Restart(*World);
	East = East.FindIn(*World);
	Advance(1.0);
	EXPECT_TRUE(HasPower());
	IKRDismantleInterface::Execute_Dismantle(FindBuildingAt<AKRBuildableRailroadTrack>(*World, Middle));
	Advance(3.0);
	EXPECT_FALSE(HasPower());
}

// Loading needs about 20 seconds with power. The 5 seconds before the cut and 14.5 after it make
// 19.5, so the wagon is still empty; one more second makes 20.5 and the ore is there. The 30
// seconds without power do not count.
TEST_F(FreightDocking, APowerCutHoldsTheLoadingForAsLongAsItLasts)
{
	const FPlatformRow Row = PlacePoweredRow(TEXT("SQ"));
	const AKRTrain* const Train = PlaceAt(Row, TEXT("DH"));
	Advance(1.0);
	Row.GetCargo()->GetInventory()->AddStack(FInventoryStack(100, Ore()));
	ASSERT_TRUE(Row.Station->StartDocking(GetLocomotive(Train), 0.f));
	Advance(5.0);
	SetPower(Row, false);
	Advance(30.0);
	SetPower(Row, true);
	Advance(14.5);
	EXPECT_TRUE(GetCargo(Train)->IsEmpty());
	Advance(1.0);
	EXPECT_FALSE(GetCargo(Train)->IsEmpty());
}

// Tries both orders, cut then cancel and cancel then cut. SetPower works on the row built last, so
// each row is finished before the next is built.
TEST_F(FreightDocking, ACancelledVisitDoesNotWaitForPower)
{
	for (const bool bIsCutFirst : { true, false })
	{
		SCOPED_TRACE(bIsCutFirst);
		const FPlatformRow Row = PlacePoweredRow(TEXT("SQ"), bIsCutFirst ? 0.0 : 3000.0);
		AKRTrain* const Train = PlaceAt(Row, TEXT("DH"));
		Advance(1.0);
		Row.GetCargo()->GetInventory()->AddStack(FInventoryStack(100, Ore()));
		ASSERT_TRUE(Dock(Row, Train));
		Advance(5.0);
		// Goes through the two actions in turn: true cuts the power, false cancels the visit. With
		// bIsCutFirst the values are true, false; otherwise false, true.
		for (const bool bCuts : { bIsCutFirst, !bIsCutFirst })
		{
			bCuts ? SetPower(Row, false) : Train->CancelDockingSequence();
			Advance(1.0);
		}
		EXPECT_FALSE(Train->IsDocked());
		EXPECT_TRUE(GetCargo(Train)->IsEmpty());
	}
}

// A cancel with no train docked must not be remembered, or it would end the next visit before the
// 100 ore are loaded.
TEST_F(FreightDocking, ACancelWithoutATrainLeavesTheNextVisitAlone)
{
	const FPlatformRow Row = PlacePoweredRow(TEXT("SQ"));
	AKRTrain* const Train = PlaceAt(Row, TEXT("DH"));
	Advance(1.0);
	Row.GetCargo()->GetInventory()->AddStack(FInventoryStack(100, Ore()));
	Row.GetCargo()->CancelDockingSequence();
	Row.Station->CancelDockingSequence();
	EXPECT_FALSE(Row.GetCargo()->IsDockingCancelled() || Row.Station->IsDockingCancelled());
	ASSERT_TRUE(Dock(Row, Train));
	Advance(25.0);
	EXPECT_EQ(GetCargo(Train)->GetNumItems(Ore()), 100);
}

// Removes one participant in the middle of a visit and checks that the rest are released. The stay
// of 1000 seconds makes sure that the train does not simply leave by itself.
TEST_F(FreightDocking, AStationIsFreeAgainWhenItsTrainOrItsPlatformIsGone)
{
	const TFunction<void(const FPlatformRow&, AKRTrain*)> Losses[] = {
		[](const FPlatformRow& Row, AKRTrain* Train) { GetLocomotive(Train)->Destroy(); },
		[](const FPlatformRow& Row, AKRTrain* Train) { GetWagon(Train)->Destroy(); },
		[](const FPlatformRow& Row, AKRTrain* Train) { Row.Platforms[0]->Destroy(); },
		[](const FPlatformRow& Row, AKRTrain* Train) { Row.Station->Destroy(); },
	};
	for (const auto& Lose : Losses)
	{
		SCOPED_TRACE(&Lose - Losses);
		const FPlatformRow Row = PlacePoweredRow(TEXT("SQ"), 3000.0 * (&Lose - Losses));
		AKRTrain* const Train = PlaceAt(Row, TEXT("DHH"), { .DockForDuration = 1000.f });
		// The second wagon is spared by all four losses, so it can still be asked afterwards
		// whether it is docked.
		const AKRRailroadVehicle* const Last = GetVehicle(Train, 2);
		Row.GetCargo()->GetInventory()->AddStack(FInventoryStack(100, Ore()));
		ASSERT_TRUE(Dock(Row, Train));
		Advance(3.0);
		Lose(Row, Train);
		Advance(25.0);
		EXPECT_FALSE(Last->IsDocked());
		// The last loss destroys the station itself, which leaves nothing to ask here.
		if (IsValid(Row.Station))
		{
			EXPECT_TRUE(Row.Station->CanDock(nullptr));
			// The station may still remember a locomotive, as long as that one is no longer
			// docked.
			EXPECT_FALSE(Row.Station->GetDockingLocomotive() && Row.Station->GetDockingLocomotive()->IsDocked());
		}
	}
}

// Clears one of the links between station, platform and vehicle, then restarts the world so that
// the gap is loaded with the save. The train must come free in spite of its 1000 seconds and be
// able to dock again. The links are set by property name, so renaming a property means changing
// its text here.
TEST_F(FreightDocking, ADamagedSaveDoesNotKeepATrainAtItsStation)
{
	const TFunction<void(const FPlatformRow&)> Damages[] = {
		[](const FPlatformRow& Row) { SetValue<TObjectPtr<UObject>>(Row.Platforms[0], TEXT("mStationDockingMaster"), nullptr); },
		[](const FPlatformRow& Row) { SetValue<TObjectPtr<UObject>>(Row.Platforms[0], TEXT("mDockedRailroadVehicle"), nullptr); },
		[](const FPlatformRow& Row) { SetValue<TObjectPtr<UObject>>(Row.Station, TEXT("mDockingLocomotive"), nullptr); },
	};
	for (const auto& Damage : Damages)
	{
		SCOPED_TRACE(&Damage - Damages);
		World = &Open();
		FPlatformRow Row = PlacePoweredRow(TEXT("SQ"));
		ASSERT_TRUE(Dock(Row, PlaceAt(Row, TEXT("DH"), { .DockForDuration = 1000.f })));
		Advance(2.0);
		// Has to happen before the restart, since the damage is meant to be part of what is saved.
		Damage(Row);
		World = &Restart(*World);
		Row = Row.FindIn(*World);
		Advance(1.0);
		TArray<AKRTrain*> Trains;
		AKRRailroadSubsystem::Get(*World)->GetAllTrains(Trains);
		ASSERT_EQ(Trains.Num(), 1);
		EXPECT_FALSE(Trains[0]->IsDocked());
		EXPECT_TRUE(Dock(Row, Trains[0]));
		CloseWorld(*World);
	}
}
