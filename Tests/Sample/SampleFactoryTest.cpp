#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRBuildableGeneratorFuel.h"
#include "Buildings.h"
#include "Containers/StringConv.h"
#include "EngineUtils.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/InventoryStack.h"
#include "NetworkAudit.h"
#include "Power/KRPowerInfoComponent.h"
#include "Progression/KRResourceSinkSubsystem.h"
#include "Resources/KRResourceNode.h"
#include "SampleFactory.h"

#include <map>
#include <string>

namespace
{
	/** Numbers of items, by the short name of their class: "TinOre". */
	using FItemCounts = std::map<std::string, int64>;

	std::string GetItemName(const UClass* Descriptor) { return TCHAR_TO_UTF8(*Descriptor->GetName().RightChop(FCString::Strlen(TEXT("Desc_"))).LeftChop(2)); }

	/** Returns the client's conveyor that begins where the server's does, or null. Other buildings may stand at the same place. */
	const AKRBuildableConveyorBase* FindCopy(UWorld* Client, const AKRBuildableConveyorBase& Conveyor)
	{
		for (const AKRBuildableConveyorBase* const Copy : TActorRange<AKRBuildableConveyorBase>(Client))
		{
			if (Copy->GetActorLocation().Equals(Conveyor.GetActorLocation(), 1.0))
			{
				return Copy;
			}
		}
		return nullptr;
	}

	/** Where every item is that the factory has ever had. */
	struct FLedger
	{
		FItemCounts Mined;
		/** In buildings and on conveyors. */
		FItemCounts Held;
		int64 NumPlatesGround = 0;

		bool operator==(const FLedger&) const = default;
	};

	std::ostream& operator<<(std::ostream& Stream, const FLedger& Ledger)
	{
		return Stream << "mined " << testing::PrintToString(Ledger.Mined) << ", held " << testing::PrintToString(Ledger.Held) << ", ground "
					  << Ledger.NumPlatesGround;
	}

	/** Returns the text of each warning and error, so that a test that fails shows them. */
	FString GetWarnings(const FLogLines& Log)
	{
		FString Warnings;
		for (const FLogLines::FLine& Line : Log.Get())
		{
			if (Line.Verbosity <= ELogVerbosity::Warning)
			{
				Warnings += Line.Text + TEXT("\n");
			}
		}
		return Warnings;
	}
}

class SampleFactory : public FBuildingFixture
{
public:
	static constexpr int32 NumInFullNode = 100'000;
	static constexpr int32 NumStartingLignite = 30;

	FTestWorld& OpenFactory() { return Open(TEXT("?SampleFactory")); }

	void TickOnOneThread()
	{
		SetConsoleVariable(TEXT("t.UseParallelTick"), TEXT("0"));
		SetConsoleVariable(TEXT("t.UseParallelPipeSimulation"), TEXT("0"));
	}

	/** Makes the factory's nodes finite, so that they tell what was mined. Their count is saved, but not that they are finite. */
	static void MeterNodes(UWorld* World, bool bFill)
	{
		for (const auto& [Name, Resource] : TActorIterator<ASampleFactory>(World)->mResources)
		{
			if (AKRResourceNode* const Node = Cast<AKRResourceNode>(Resource))
			{
				ValueOf<EResourceAmount>(Node, TEXT("mAmount")) = EResourceAmount::RA_Rich;
				int32& NumLeft = ValueOf<int32>(Node, TEXT("mResourcesLeft"));
				NumLeft = bFill ? NumInFullNode : NumLeft;
			}
		}
	}

	static FLedger TakeStock(UWorld* World)
	{
		FLedger Ledger;
		for (const auto& [Name, Resource] : TActorIterator<ASampleFactory>(World)->mResources)
		{
			if (AKRResourceNode* const Node = Cast<AKRResourceNode>(Resource))
			{
				Ledger.Mined[GetItemName(Node->GetResourceClass())] += NumInFullNode - ValueOf<int32>(Node, TEXT("mResourcesLeft"));
			}
		}
		for (TActorIterator<AKRBuildable> It(World); It; ++It)
		{
			TArray<FInventoryStack> Stacks;
			It->GetDismantleInventoryReturns(Stacks);
			for (const FInventoryStack& Stack : Stacks)
			{
				Ledger.Held[GetItemName(Stack.Item.ItemClass)] += Stack.NumItems;
			}
		}
		const AKRResourceSinkSubsystem* const Sink = AKRResourceSinkSubsystem::Get(World);
		Ledger.NumPlatesGround = Sink->GetNumTotalPoints(EResourceSinkTrack::RST_Default)
			/ Sink->GetResourceSinkPointsForItem(LoadContentClass(TEXT("Items/Desc_TinPlate")));
		return Ledger;
	}

	/** Lets whole frames pass, and adds what the furnace delivers to MegajoulesDelivered. */
	void Play(UWorld* World, int32 Seconds)
	{
		const UKRPowerInfoComponent* const Furnace = TActorIterator<AKRBuildableGeneratorFuel>(World)->GetPowerInfo();
		for (int32 Frame = 0; Frame < Seconds * 30; ++Frame)
		{
			Tick();
			MegajoulesDelivered += Furnace->GetRegulatedDynamicProduction() * DefaultStep;
		}
	}

	/** Plays ten minutes, and restarts the server at the given minutes. */
	FLedger PlayTenMinutes(const TArray<int32>& RestartMinutes)
	{
		MegajoulesDelivered = 0.0;
		FTestWorld* World = &OpenFactory();
		MeterNodes(*World, true);
		Tick();
		for (int32 Minute = 1; Minute <= 10; ++Minute)
		{
			Play(*World, 60);
			EXPECT_TRUE(NetworksMatchConnections(*World)) << "minute " << Minute;
			if (RestartMinutes.Contains(Minute))
			{
				const FLedger Before = TakeStock(*World);
				World = &Restart(*World, TEXT("?SampleFactory"));
				MeterNodes(*World, false);
				EXPECT_EQ(TakeStock(*World), Before) << "minute " << Minute;
			}
		}
		const FLedger Ledger = TakeStock(*World);
		CloseWorld(*World);
		return Ledger;
	}

	/** Follows every product back through its recipe to what was mined. */
	void ExpectBalanced(FLedger Ledger) const
	{
		FItemCounts& Held = Ledger.Held;
		const int64 NumPlatesCast = Held["TinPlate"] + Ledger.NumPlatesGround + Held["GlazedTile"] / 2;
		EXPECT_EQ(Ledger.Mined["TinOre"], Held["TinOre"] + 2 * NumPlatesCast + 6 * Held["WashedTin"] / 4) << Ledger;
		EXPECT_EQ(Ledger.Mined["Clay"], Held["Clay"] + 4 * Held["GlazedTile"] / 2) << Ledger;

		// The piece of lignite in the fire is partly burnt.
		const int64 NumBurnt = NumStartingLignite + Ledger.Mined["Lignite"] - Held["Lignite"];
		EXPECT_NEAR(MegajoulesDelivered / 400.0, NumBurnt - 0.5, 0.55) << Ledger;
	}

	double MegajoulesDelivered = 0.0;

private:
	template<class T> static T& ValueOf(UObject* Object, const TCHAR* Property)
	{
		return *Object->GetClass()->FindPropertyByName(Property)->ContainerPtrToValuePtr<T>(Object);
	}
};

TEST_F(SampleFactory, ProducesFromTheFirstMinuteAndIsBuiltOnlyWhereItIsAskedFor)
{
	FTestWorld& Empty = Open();
	Tick();
	EXPECT_FALSE(TActorIterator<AKRBuildable>(Empty.Get()));

	FTestWorld& World = OpenFactory();
	Advance(60.0);
	FLedger Ledger = TakeStock(World);
	EXPECT_GT(Ledger.Held["TinPlate"], 0) << Ledger;
	Advance(60.0);
	Ledger = TakeStock(World);
	EXPECT_GT(Ledger.Held["GlazedTile"], 0) << Ledger;
	EXPECT_GT(Ledger.Held["WashedTin"], 0) << Ledger;
	EXPECT_GT(Ledger.NumPlatesGround, 0) << Ledger;
}

TEST_F(SampleFactory, NothingAppearsOrVanishesInTenMinutesWhateverTheThreadsAndTheRestarts)
{
	const FLogLines Log;
	FLedger Straight = PlayTenMinutes({});
	ExpectBalanced(Straight);
	EXPECT_NEAR(Straight.Mined["TinOre"], 10 * (120 + 30), 10);

	const FLedger Restarted = PlayTenMinutes({ 1, 5 });
	ExpectBalanced(Restarted);
	EXPECT_EQ(Restarted, Straight);

	TickOnOneThread();
	EXPECT_EQ(PlayTenMinutes({ 1, 5 }), Restarted);
	EXPECT_EQ(GetWarnings(Log), FString());
}

TEST_F(SampleFactory, WorksAndSavesItselfForAnHourWithoutAWarning)
{
	const FLogLines Log;
	FTestWorld& World = OpenFactory();

	// One thread and long frames keep the test short. AdvanceUntil lets each autosave finish, as real time would.
	TickOnOneThread();
	const auto PlayUntil = [&](int32 Minute) { AdvanceUntil([&] { return World->GetTimeSeconds() >= Minute * 60.0; }, 3600.0, 0.1f); };
	PlayUntil(55);
	const int64 NumPlatesGroundEarlier = TakeStock(World).NumPlatesGround;
	PlayUntil(60);

	EXPECT_GT(TakeStock(World).NumPlatesGround, NumPlatesGroundEarlier) << "The factory has come to a halt: " << TakeStock(World);
	EXPECT_GE(Log.Count(TEXT("The world is saved in")), 11);
	EXPECT_TRUE(NetworksMatchConnections(World));
	EXPECT_EQ(GetWarnings(Log), FString());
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
		EXPECT_GT(NumItems, 50);
		CloseWorld(Client);
	};
	FTestWorld& Server = OpenFactory();
	JoinAndCompare(Server);
	JoinAndCompare(Restart(Server));
}
