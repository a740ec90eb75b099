/*
 * Runs the sample factory in test worlds and checks what it makes, what it stores and what its
 * clients see. The tests open a world through the fixture, let time pass, and then compare the
 * ledger's accounts or the state of the actors with what they expect. A restart hands back a new
 * world, so code that plays on must take that world and drop pointers into the old one. Where
 * items are counted across a restart, the ledger is opened once on the first world and continued
 * on the next.
 */
#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRBuildableGeneratorFuel.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildableStorage.h"
#include "Containers/StringConv.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRInventoryComponent.h"
#include "Math/RandomStream.h"
#include "NetworkAudit.h"
#include "Power/KRPowerInfoComponent.h"
#include "SampleFactoryFixture.h"
#include "SeedOf.h"

#include <set>

namespace
{
	/** Returns the client's conveyor that begins where the server's does, or null. Other buildings may stand at the same place. */
	const AKRBuildableConveyorBase* FindCopy(UWorld* Client, const AKRBuildableConveyorBase& Conveyor)
	{
		for (const AKRBuildableConveyorBase* const Copy : TActorRange<AKRBuildableConveyorBase>(Client))
		{
			// Equals allows a difference of 1 unit on each axis, so the two locations need not
			// agree to the last bit.
			if (Copy->GetActorLocation().Equals(Conveyor.GetActorLocation(), 1.0))
			{
				return Copy;
			}
		}
		return nullptr;
	}
}

class SampleFactory : public FSampleFactoryFixture
{
public:
	/** Lets whole frames pass, and adds what the furnace delivers to MegajoulesDelivered. */
	void Play(UWorld* World, int32 Seconds)
	{
		// Only the first fuel generator found is measured, and the world must have one. It is
		// looked up anew on each call because a restart between two calls replaces the world and
		// its actors.
		const UKRPowerInfoComponent* const Furnace = TActorIterator<AKRBuildableGeneratorFuel>(World)->GetPowerInfo();
		// A second counts as 30 frames, so a call with 60 seconds ticks 1800 times.
		for (int32 Frame = 0; Frame < Seconds * 30; ++Frame)
		{
			Tick();
			MegajoulesDelivered += Furnace->GetRegulatedDynamicProduction() * DefaultStep;
		}
	}

	/** Plays ten minutes, and restarts the server at the given minutes. */
	FStock PlayTenMinutes(const TArray<int32>& RestartMinutes)
	{
		// One test calls this method three times on the same fixture, so the sum must start from
		// zero each time.
		MegajoulesDelivered = 0.0;
		FTestWorld* World = &OpenTinworks();
		Ledger.Open(*World);
		for (int32 Minute = 1; Minute <= 10; ++Minute)
		{
			Play(*World, 60);
			EXPECT_TRUE(NetworksMatchConnections(*World)) << "minute " << Minute;
			if (RestartMinutes.Contains(Minute))
			{
				// The stock is counted before the restart, because the old world is gone
				// afterwards. The loop then plays on in the world that Restart returns.
				const FStock Before = Ledger.Count(*World);
				// This passes the option with which OpenFactory asks for the factory, although
				// OpenTinworks opened the world without it. The equal counts below show that the
				// restart adds no items.
				World = &Restart(*World, TEXT("?SampleFactory"));
				Ledger.Continue(*World);
				EXPECT_EQ(Ledger.Count(*World), Before) << "minute " << Minute;
			}
		}
		EXPECT_TRUE(Ledger.Balances(*World));
		// The piece of lignite in the fire is partly burnt.
		EXPECT_NEAR(MegajoulesDelivered / 400.0, double(Ledger.GetAccounts().Burnt.FindRef(TEXT("Lignite"))) - 0.5, 0.55);

		// The count needs the world, so it comes before the world is closed. The returned stock
		// lets the caller compare one run with another.
		const FStock Stock = Ledger.Count(*World);
		CloseWorld(*World);
		return Stock;
	}

	// The energy since the start of the last PlayTenMinutes. One burnt piece of lignite stands for
	// 400 of it: after 4000 the quotient is 10, and the tolerance admits 10 or 11 pieces in the
	// ledger, depending on how far the last one has burnt.
	double MegajoulesDelivered = 0.0;
};

TEST_F(SampleFactory, ProducesFromTheFirstMinuteAndIsBuiltOnlyWhereItIsAskedFor)
{
	// A world opened without the option gets the same first tick in which OpenFactory builds, and
	// must still hold no building.
	FTestWorld& Empty = Open();
	Tick();
	EXPECT_FALSE(TActorIterator<AKRBuildable>(Empty.Get()));

	FTestWorld& World = OpenFactory();
	Ledger.Open(World);
	Advance(60.0);
	EXPECT_GT(Ledger.GetAccounts().Made.FindRef(TEXT("Tin Plate")), 0);
	Advance(60.0);
	const FItemAccounts Accounts = Ledger.GetAccounts();
	EXPECT_GT(Accounts.Made.FindRef(TEXT("Glazed Tile")), 0);
	EXPECT_GT(Accounts.Made.FindRef(TEXT("Washed Tin")), 0);
	EXPECT_GT(Accounts.Ground.FindRef(TEXT("Tin Plate")), 0);
}

TEST_F(SampleFactory, NothingAppearsOrVanishesInTenMinutesWhateverTheThreadsAndTheRestarts)
{
	// The log is opened before the first run, so the check at the end covers all three runs and
	// their restarts.
	const FLogLines Log;
	FStock Straight = PlayTenMinutes({});
	// Ten minutes at 120 + 30 pieces a minute make 1500, and 1490 to 1510 are accepted.
	EXPECT_NEAR(Straight.Mined["Tin Ore"], 10 * (120 + 30), 10);

	const FStock Restarted = PlayTenMinutes({ 1, 5 });
	// The stocks must be equal, not just close, so a single item lost, doubled or made at another
	// time because of a restart fails here.
	EXPECT_EQ(Restarted, Straight);

	// The settings change only after the first two runs, so that the third differs from the second
	// in nothing but the threads.
	TickOnOneThread();
	EXPECT_EQ(PlayTenMinutes({ 1, 5 }), Restarted);
	EXPECT_EQ(GetWarnings(Log), FString());
}

TEST_F(SampleFactory, WorksAndSavesItselfForAnHourWithoutAWarning)
{
	const FLogLines Log;
	FTestWorld& World = OpenFactory();
	Ledger.Open(World);

	// One thread and long frames keep the test short. AdvanceUntil lets each autosave finish, as real time would.
	TickOnOneThread();
	// The minute is read from the world's clock, not counted from the call: PlayUntil(55) stops at
	// 3300 s or just after, and PlayUntil(60) then plays about five minutes more.
	const auto PlayUntil = [&](int32 Minute) { AdvanceUntil([&] { return World->GetTimeSeconds() >= Minute * 60.0; }, 3600.0, 0.1f); };
	PlayUntil(55);
	// The total would stay above zero even if the factory had stopped early, so the last five
	// minutes are measured by themselves.
	const int64 NumGroundBefore = Ledger.GetAccounts().Ground.FindRef(TEXT("Tin Plate"));
	PlayUntil(60);

	EXPECT_GT(Ledger.GetAccounts().Ground.FindRef(TEXT("Tin Plate")), NumGroundBefore) << "The factory has come to a halt";
	EXPECT_TRUE(Ledger.Balances(World));
	// Without this count, the test could pass although no autosave had happened.
	EXPECT_GE(Log.Count(TEXT("The world is saved in")), 11);
	EXPECT_TRUE(NetworksMatchConnections(World));
	EXPECT_EQ(GetWarnings(Log), FString());
}

TEST_F(SampleFactory, EveryMachineStillWorksWhenAllStoresAreFull)
{
	TickOnOneThread();
	FTestWorld& World = OpenFactory();
	const auto IsAnyStoreEmpty = [&]
	{
		for (const AKRBuildableStorage* const Store : TActorRange<AKRBuildableStorage>(World.Get()))
		{
			if (Store->GetStorageInventory()->IsEmpty())
			{
				return true;
			}
		}
		return false;
	};
	// The loop below takes the item class from the first slot of each store, so it has to wait
	// until no store is empty.
	ASSERT_TRUE(AdvanceUntil([&] { return World->GetTimeSeconds() > 10.0 && !IsAnyStoreEmpty(); }, 1800.0, 0.1f));
	for (const AKRBuildableStorage* const Store : TActorRange<AKRBuildableStorage>(World.Get()))
	{
		UKRInventoryComponent& Inventory = *Store->GetStorageInventory();
		const TSubclassOf<UKRItemDescriptor> Item = Inventory.GetStackFromIndex(0).Item.ItemClass;
		// The stacks of 1000 are added until AddStack no longer reports that anything went in,
		// whatever the size of the store.
		while (Inventory.AddStack(FInventoryStack(1000, Item), true) > 0)
		{
		}
	}
	// The full stores need time to hold up the conveyors and the machines before them.
	Advance(600.0, 0.1f);

	// Holds the machines that have not yet been seen at work. The condition below removes those
	// that are producing at that moment, so each must work at some time within the 300 s, but not
	// all at once.
	std::set<const AKRBuildableManufacturer*> Idle;
	for (const AKRBuildableManufacturer* const Machine : TActorRange<AKRBuildableManufacturer>(World.Get()))
	{
		Idle.insert(Machine);
	}
	// With no machines the set would be empty from the start, and the test would pass without
	// checking anything.
	EXPECT_GE(Idle.size(), 10u);
	AdvanceUntil(
		[&]
		{
			std::erase_if(Idle, [](const AKRBuildableManufacturer* Machine) { return Machine->IsProducing(); });
			return Idle.empty();
		},
		300.0, 0.1f);
	for (const AKRBuildableManufacturer* const Machine : Idle)
	{
		ADD_FAILURE() << TCHAR_TO_UTF8(*Machine->mDisplayName.ToString()) << " at " << TCHAR_TO_UTF8(*Machine->GetActorLocation().ToString())
					  << " stands still";
	}
}

TEST_F(SampleFactory, LoadsWithoutAWarningFromASaveMadeWhileBuildingsDissolve)
{
	FTestWorld* World = &OpenTinworks();
	// This stream hides the fixture's Random and has a default seed of its own.
	FRandomStream Random(SeedOf(1));
	// The lambda captures the pointer World by reference, so it searches the restarted world once
	// World has been set to it.
	const auto FindBuildings = [&World]
	{
		TArray<AKRBuildable*> Buildings;
		for (AKRBuildable* const Building : TActorRange<AKRBuildable>(*World))
		{
			// A dismantled building can still be found as an actor while it dissolves. It is left
			// out, so that the numbers before and after the restart can agree.
			if (!Building->GetIsDismantled() && !Building->GetIsLightweightTemporary())
			{
				Buildings.Add(Building);
			}
		}
		return Buildings;
	};
	for (int32 Round = 0; Round < 8; ++Round)
	{
		Advance(5.0);
		for (int32 Index = 0; Index < 4; ++Index)
		{
			const TArray<AKRBuildable*> Free = FindBuildings().FilterByPredicate(&IKRDismantleInterface::Execute_CanDismantle);
			ASSERT_FALSE(Free.IsEmpty());
			IKRDismantleInterface::Execute_Dismantle(Free[Random.RandRange(0, Free.Num() - 1)]);
			// The random pauses let the save meet the four buildings at different stages of
			// dissolving.
			Advance(Random.FRandRange(0.f, 0.3f));
		}
		const int32 Num = FindBuildings().Num();
		// The log starts just before the restart, so warnings from the dismantling do not count.
		FLogLines Log;
		World = &Restart(*World);
		EXPECT_EQ(GetWarnings(Log), FString()) << "in round " << Round;
		EXPECT_EQ(FindBuildings().Num(), Num);
	}
}

TEST_F(SampleFactory, NewPlayersAppearInTheStartingAreaOfTheSession)
{
	// A session without a starting area picks one at random, so several players try each.
	const TPair<const TCHAR*, double> Cases[] = { { TEXT("Meadow"), 0.0 }, { TEXT("Shore"), 30000.0 } };
	for (const auto& [Area, X] : Cases)
	{
		FTestWorld& World = OpenWorld(FString(TEXT("/Game/Maps/Start?SampleFactory?startloc=")) + Area);
		for (const TCHAR* Name : { TEXT("?Name=Ada"), TEXT("?Name=Bo"), TEXT("?Name=Cy") })
		{
			FTestWorld& Client = OpenClient(World, Name);
			// The pawn reaches the client some time after it has connected, and its location
			// cannot be read before.
			ASSERT_TRUE(AdvanceUntil([&Client] { return Client.GetPlayer()->GetPawn() != nullptr; }));
			EXPECT_NEAR(Client.GetPlayer()->GetPawn()->GetActorLocation().X, X, 1000.0) << TCHAR_TO_UTF8(Area);
			CloseWorld(Client);
		}
		CloseWorld(World);
	}
}

TEST_F(SampleFactory, AClientShowsTheItemsOfEveryConveyorAlsoAfterARestart)
{
	const auto JoinAndCompare = [this](FTestWorld& Server)
	{
		FTestWorld& Client = OpenClient(Server);
		// The player stands at the factory during the minute of play, so the comparison is made
		// for a client that is near the conveyors.
		Server->GetFirstPlayerController()->GetPawn()->SetActorLocation(TActorIterator<ASampleFactory>(Server.Get())->GetActorLocation());
		Advance(60.0);

		int32 NumItems = 0;
		for (const AKRBuildableConveyorBase* const Conveyor : TActorRange<AKRBuildableConveyorBase>(Server.Get()))
		{
			SCOPED_TRACE(TCHAR_TO_UTF8(*Conveyor->GetName()));
			const AKRBuildableConveyorBase* const Copy = FindCopy(Client, *Conveyor);
			ASSERT_TRUE(Copy);
			ASSERT_TRUE(Copy->GetConveyorChainActor());
			const TArray<FConveyorBeltItem> Real = Conveyor->GetItems();
			const TArray<FConveyorBeltItem> Shown = Copy->GetItems();

			// The factory keeps running, so an item may be entering or leaving just now.
			EXPECT_NEAR(Shown.Num(), Real.Num(), 1);
			EXPECT_TRUE(Shown.IsEmpty() || Real.IsEmpty() || Shown[0].Item.ItemClass == Real[0].Item.ItemClass);
			NumItems += Shown.Num();
		}
		// Two empty conveyors also pass the checks above, so the total proves that items were
		// really shown.
		EXPECT_GT(NumItems, 50);
		CloseWorld(Client);
	};
	FTestWorld& Server = OpenTinworks();
	JoinAndCompare(Server);
	JoinAndCompare(Restart(Server));
}
