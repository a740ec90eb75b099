// What clients see of chains: the requests for segments and items, the deltas, and the client's clock.

#include "Character/KRCharacterPlayer.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "ConveyorFixture.h"
#include "Conveyors/KRConveyorChainRemoteCallObject.h"
#include "Conveyors/KRConveyorChainSubsystem.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "EngineUtils.h"
#include "GameFramework/Pawn.h"
#include "Inventory/KRInventoryComponent.h"
#include "Lifts.h"
#include "Math/RandomStream.h"
#include "Net/NetSocket.h"
#include "Player/KRPlayerController.h"
#include "SetValue.h"
#include "UObject/UnrealType.h"
#include "Rounds.h"
#include "SeedOf.h"
#include "Views.h"

#include <algorithm>

namespace
{
	class ChainReplication : public FConveyorFixture
	{
	public:
		virtual ~ChainReplication() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

		/** Opens a client, and moves all players to the origin, where the lines begin. */
		FTestWorld& Join(FTestWorld& Server)
		{
			FTestWorld& Client = OpenClient(Server);
			MovePlayers(Server, 0.0);
			return Client;
		}

		static void MovePlayers(UWorld* Server, double Y)
		{
			for (const APlayerController* const Controller : TActorRange<APlayerController>(Server))
			{
				Controller->GetPawn()->SetActorLocation(FVector(0.0, Y, 100.0));
			}
		}

		/** Returns the client's copy of the line's chain, or null. */
		static AKRConveyorChainActor* FindChain(const FTestWorld& Client, const FLine& Line)
		{
			const auto* const Belt = Cast<AKRBuildableConveyorBase>(FindOnClient(Client, Line.GetBelts()[0]));
			return Belt && IsValid(Belt->GetConveyorChainActor()) ? Belt->GetConveyorChainActor() : nullptr;
		}

		/** Returns the items that the client's belts show, in the form of FLine::GetItems. */
		static TArray<FConveyorBeltItem> GetShownItems(const FTestWorld& Client, const FLine& Line)
		{
			TArray<FConveyorBeltItem> All;
			float Start = 0.f;
			for (const AKRBuildableConveyorBase* const Belt : Line.GetBelts<AKRBuildableConveyorBase>())
			{
				const auto* const Copy = Cast<AKRBuildableConveyorBase>(FindOnClient(Client, Belt));
				TArray<FConveyorBeltItem> Items = Copy ? Copy->GetItems() : TArray<FConveyorBeltItem>();
				for (FConveyorBeltItem& Item : Items)
				{
					Item.Offset += Start;
				}
				All.Insert(Items, 0);
				Start += Belt->GetLength();
			}
			return All;
		}

		/** Compares classes, order and places. A waiting lead item has passed the end by up to one step, which differs between the machines. */
		static testing::AssertionResult Shows(const FTestWorld& Client, const FLine& Line, float Tolerance = 50.f)
		{
			const TArray<FConveyorBeltItem> Shown = GetShownItems(Client, Line);
			const TArray<FConveyorBeltItem> Real = Line.GetItems();
			if (Shown.Num() != Real.Num())
			{
				return testing::AssertionFailure() << "the client shows " << Shown.Num() << " items of " << Real.Num();
			}
			for (int32 Index = 0; Index < Real.Num(); ++Index)
			{
				if (Shown[Index].Item.ItemClass != Real[Index].Item.ItemClass || FMath::Abs(Shown[Index].Offset - Real[Index].Offset) > Tolerance)
				{
					return testing::AssertionFailure() << "item " << Index << " differs; it is at " << Shown[Index].Offset << " and " << Real[Index].Offset;
				}
			}
			return testing::AssertionSuccess();
		}

		struct FObservation
		{
			/** How far the client's items are behind the server's, in the mean of all items and frames. */
			double Lag = 0.0;
			/** How often the client has asked for all items. */
			int32 NumRequests = 0;
		};

		/** Lets time pass, and watches how a client follows a line. */
		FObservation Observe(const FTestWorld& Client, const FLine& Line, double Seconds)
		{
			FObservation Observation;
			int32 NumCompared = 0;
			bool bWasWaiting = false;
			for (double Time = 0.0; Time < Seconds; Time += DefaultStep)
			{
				Advance(DefaultStep);
				AKRConveyorChainActor* const Chain = FindChain(Client, Line);
				const bool bIsWaiting = Chain->IsWaitingForItemUpdate();
				Observation.NumRequests += bIsWaiting && !bWasWaiting;
				bWasWaiting = bIsWaiting;

				const TArray<FConveyorBeltItem> Shown = GetShownItems(Client, Line), Real = Line.GetItems();
				// The client still shows these in front of the others, although the server no longer has them.
				const int32 NumGone = Chain->GetItemRemovals().GetNumWaiting();
				for (int32 Index = 0; Index < Real.Num(); ++Index, ++NumCompared)
				{
					Observation.Lag += Real[Index].Offset - (Shown.IsValidIndex(Index + NumGone) ? Shown[Index + NumGone].Offset : 0.f);
				}
			}
			Observation.Lag /= NumCompared;
			return Observation;
		}

		static void PickOff(const FLine& Line, int32 DistanceFromLead)
		{
			AKRConveyorChainActor* const Chain = Line.GetChain();
			if (Chain && DistanceFromLead < Chain->GetNumActualItems())
			{
				Chain->Factory_RemoveItemAt((Chain->GetLeadItemIndex() + DistanceFromLead) % Chain->GetNumSlots(), nullptr);
			}
		}

		/** Puts alternating items on the first belt, from its end backwards. */
		static void Fill(const FLine& Line, int32 Num)
		{
			AKRBuildableConveyorBelt* const Belt = Line.GetBelts()[0];
			TArray<FConveyorBeltItem> Items;
			for (int32 Index = 0; Index < Num; ++Index)
			{
				Items.Emplace(Line.Source->MakeItem(Index), Belt->GetLength() + 1.f - Index * FConveyorBeltItem::Spacing);
			}
			Belt->AddItems(MoveTemp(Items));
		}

		/** Spawns a line that takes nothing in and gives nothing out until the test says so. */
		static FLine SpawnIdleLine(UWorld* World, const TCHAR* Package, const TArray<float>& Lengths, int32 Row = 0)
		{
			const FLine Line = FLine::Spawn(World, Package, Lengths, Row);
			Line.Source->MaxGiven = 0;
			Line.Sink->bTakes = false;
			return Line;
		}

		/** Spawns a line whose belts differ in speed. */
		static FLine SpawnMixedLine(UWorld* World, int32 Row)
		{
			const FLine Line = FLine::Spawn(World, FastBelt, {}, Row);
			UKRFactoryConnectionComponent* Source = Line.Source->Output;
			FVector Start(0.0, Row * 1000.0, 0.0);
			for (const TCHAR* const Package : { MediumBelt, FastBelt, SlowBelt, FastBelt })
			{
				Source = SpawnBeltRun(World, Package, Start, { 600.f }, Source)[0]->GetConnection1();
				Start.X += 600.0;
			}
			Source->SetConnection(Line.Sink->Input);
			return Line;
		}

		static UKRConveyorChainRemoteCallObject* GetCalls(const APlayerController* Controller)
		{
			return CastChecked<AKRPlayerController>(Controller)->GetRemoteCallObjectOfClass<UKRConveyorChainRemoteCallObject>();
		}
		static UNetConnection* GetFirstConnection(UWorld* Server) { return Server->GetFirstPlayerController()->GetNetConnection(); }

		/** The two rings as the engine sees them: as replicated properties that write and read themselves. */
		static FConveyorItemRemovalItems& Removals(AKRConveyorChainActor* Chain) { return const_cast<FConveyorItemRemovalItems&>(Chain->GetItemRemovals()); }
		static FConveyorItemAdditionItems& Additions(AKRConveyorChainActor* Chain)
		{
			return const_cast<FConveyorItemAdditionItems&>(Chain->GetItemAdditions());
		}

		/** Takes the delta that the ring would send next. The client does not get it unless the test delivers it. */
		template<class RingType> static FBitReader TakeDelta(RingType& Ring, UNetConnection* Connection)
		{
			FBitWriter Writer(64, true);
			FNetDeltaSerializeInfo Info;
			Info.Writer = &Writer;
			Info.Connection = Connection;
			const bool bWrote = Ring.NetDeltaSerialize(Info);
			EXPECT_EQ(bWrote, Writer.GetNumBits() > 0);
			return FBitReader(Writer.GetData(), Writer.GetNumBits());
		}

		template<class RingType> static void Deliver(RingType& Ring, FBitReader Delta)
		{
			FNetDeltaSerializeInfo Info;
			Info.Reader = &Delta;
			Ring.NetDeltaSerialize(Info);
		}
	};
}

// ---------------------------------------------------------------------------------------------------------------------
// Following the server

TEST_F(ChainReplication, ClientsThatJoinABusyFactoryOverABadLineEndUpWithTheServersItems)
{
	const FRounds Rounds(3);
	for (int32 Round = Rounds.First; Round < Rounds.End && !HasFailure(); ++Round)
	{
		SCOPED_TRACE(testing::Message() << "round " << Round);
		const int32 Seed = SeedOf(Round + 1);
		FRandomStream Random(Seed);
		NetSockets::SetLocalConditions({ .Delay = 0.06, .Jitter = 0.05, .Loss = 0.15, .Duplicates = 0.05, .Seed = Seed });
		FTestWorld* Server = &Open();
		TArray<FLine> Lines = { FLine::Spawn(*Server, FastBelt, { 1000.f, 700.f, 1500.f }, 0), FLine::Spawn(*Server, MediumBelt, { 2400.f }, 1),
			SpawnMixedLine(*Server, 2), FLine::Spawn(*Server, FastBelt, { 400.f }, 3), FLine::Spawn(*Server, MediumBelt, { 80.f }, 4) };

		TArray<FTestWorld*> Clients;
		for (int32 Step = 0; Step < 150; ++Step)
		{
			const FLine& Line = Lines[Random.RandHelper(Lines.Num())];
			const TArray<AKRBuildableConveyorBelt*> Belts = Line.GetBelts();
			const int32 Index = Random.RandHelper(Belts.Num());
			const int32 Dice = Random.RandRange(0, 99);
			if (Clients.Num() < 3 && (Dice < 4 || Step > 140))
			{
				Clients.Add(&Join(*Server));
			}
			else if (Dice < 10 && Belts[Index]->GetLength() > 500.f)
			{
				AKRBuildableConveyorBelt::Split(Belts[Index], Belts[Index]->GetLength() * Random.FRandRange(0.3f, 0.6f), true);
			}
			else if (Dice < 14 && Index > 0 && Belts[Index - 1]->GetClass() == Belts[Index]->GetClass())
			{
				AKRBuildableConveyorBelt::Merge({ Belts[Index - 1], Belts[Index] });
			}
			else if (Dice < 25)
			{
				Line.Sink->bTakes = !Line.Sink->bTakes;
			}
			else if (Dice == 25)
			{
				for (FTestWorld* const Client : Clients)
				{
					CloseWorld(*Client);
				}
				Clients.Empty();
				Server = &Restart(*Server);
				for (int32 Row = 0; Row < Lines.Num(); ++Row)
				{
					Lines[Row] = FLine::Find(*Server, Row);
				}
			}
			else
			{
				PickOff(Line, Random.RandRange(0, 8));
			}
			Advance(Random.FRandRange(0.f, 0.4f));
		}

		for (const FLine& Line : Lines)
		{
			Line.Sink->bTakes = false;
			Line.Source->MaxGiven = Line.Source->NumGiven + 1; // The short belt may be empty.
		}
		Advance(20.0);
		for (FTestWorld* const Client : Clients)
		{
			for (const FLine& Line : Lines)
			{
				EXPECT_FALSE(Line.GetItems().IsEmpty());
				EXPECT_TRUE(Shows(*Client, Line, 20.f)) << "row " << &Line - &Lines[0];
			}
			CloseWorld(*Client);
		}
		CloseWorld(*Server);
	}
}

TEST_F(ChainReplication, MovingItemsFollowTheServerOnDeltasAlone)
{
	NetSockets::SetLocalConditions({ .Delay = 0.05 });
	FTestWorld& Server = Open();
	const FLine Line = SpawnIdleLine(Server, MediumBelt, { 1500.f, 1500.f });
	Line.Sink->bTakes = true;
	FTestWorld& Client = Join(Server);
	Advance(2.0);
	AKRConveyorChainActor* const Chain = FindChain(Client, Line);
	ASSERT_TRUE(Chain);
	EXPECT_NEAR(Chain->GetSplineComponent()->GetSplineLength(), 3000.f, 1.f);
	EXPECT_EQ(Chain->GetItemRemovals().MaxItems, 64);

	// The rings wrap around more than once.
	for (int32 Round = 0; Round < 140; ++Round)
	{
		++Line.Source->MaxGiven;
		AdvanceUntil([Chain] { return Chain->IsWaitingForItemUpdate(); }, 0.9);
		ASSERT_FALSE(Chain->IsWaitingForItemUpdate());
	}
	Line.Sink->bTakes = false;
	Advance(0.3);
	EXPECT_GT(Line.Sink->Taken.Num(), 100);

	// While items move, the client shows them about one round trip ahead.
	EXPECT_TRUE(Shows(Client, Line, FConveyorBeltItem::Spacing));
}

TEST_F(ChainReplication, AnItemWaitsOutItsTimeDebtWhileTheClockCatchesUp)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	for (const bool bUsesDebt : { true, false })
	{
		SetConsoleVariable(TEXT("KR.ConveyorChain.ClientUsePerItemDebt"), bUsesDebt ? TEXT("1") : TEXT("0"));
		const FLine Line = SpawnIdleLine(Server, MediumBelt, { 3000.f }, bUsesDebt);
		Advance(2.0);

		// The item enters at a time that the client's clock will only reach in three seconds of its own.
		RunFactory(Server, 3.2f);
		Advance(0.15);
		Line.Source->MaxGiven = 1;
		Advance(4.0);
		ASSERT_EQ(GetShownItems(Client, Line).Num(), 1);
		EXPECT_NEAR(GetShownItems(Client, Line)[0].Offset - Line.GetItems()[0].Offset, bUsesDebt ? 0.f : 3.f * 240.f, FConveyorBeltItem::Spacing);
	}
}

TEST_F(ChainReplication, AnItemThatArrivesWhileTheClockCatchesUpWaitsNoFurtherBeyondTheEndThanAnyOther)
{
	constexpr float Speed = 480.f;
	FTestWorld& Server = Open();
	TArray<FLine> Lines;
	for (int32 Row = 0; Row < 4; ++Row)
	{
		Lines.Add(SpawnIdleLine(Server, FastBelt, { 2000.f + 12.f * Row }, Row));
		Lines.Last().Source->MaxGiven = 3;
	}
	FTestWorld& Client = Join(Server);
	Advance(2.0);
	RunFactory(Server, 4.f);
	Advance(4.0);
	for (const FLine& Line : Lines)
	{
		const TArray<FConveyorBeltItem> Shown = GetShownItems(Client, Line);
		ASSERT_EQ(Shown.Num(), 3);
		EXPECT_LT(Shown[0].Offset, Line.GetBelts()[0]->GetLength() + Speed * DefaultStep + 1.f) << "row " << &Line - &Lines[0];
	}
}

TEST_F(ChainReplication, AClientCatchesUpAfterAStall)
{
	FTestWorld& Server = Open();
	const FLine Line = FLine::Spawn(Server, SlowBelt, { 1200.f });
	FTestWorld& Client = Join(Server);
	const auto RestAndCompare = [&]
	{
		Line.Sink->bTakes = false;
		Advance(30.0);
		EXPECT_TRUE(Shows(Client, Line));
		Line.Sink->bTakes = true;
	};
	Advance(12.0);
	FLogLines Log;

	// The server cannot send, so its rings are overrun.
	PickOff(Line, 3);
	RunFactory(Server, 41.f);
	PickOff(Line, 5);
	RestAndCompare();
	EXPECT_TRUE(Log.Contains(TEXT("Server wrap around reset. Marking for update (removals)")));
	EXPECT_TRUE(Log.Contains(TEXT("Server wrap around reset. Marking for update (additions)")));

	// The line is cut, and then more deltas arrive at once than the client's rings hold.
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	Advance(41.0);
	PickOff(Line, 4);
	NetSockets::SetLocalConditions(FNetLineConditions());
	RestAndCompare();
}

TEST_F(ChainReplication, ABeltThatRunsIsFollowedAgainAfterEachBreakOfTheLine)
{
	NetSockets::SetLocalConditions({ .Delay = 0.05 });
	FTestWorld& Server = Open();
	const TArray<FLine> Lines = { FLine::Spawn(Server, SlowBelt, { 1500.f, 1500.f }, 0), FLine::Spawn(Server, MediumBelt, { 5000.f }, 1),
		FLine::Spawn(Server, FastBelt, { 3000.f, 6000.f }, 2) };
	FTestWorld& Client = Join(Server);
	Advance(30.0);
	for (int32 Break = 0; Break < 5; ++Break)
	{
		NetSockets::SetLocalConditions({ .Loss = 1.0 });
		Advance(2.0);
		NetSockets::SetLocalConditions({ .Delay = 0.05 });
		Advance(5.0);
		for (const FLine& Line : Lines)
		{
			const TArray<FConveyorBeltItem> Shown = GetShownItems(Client, Line), Real = Line.GetItems();
			EXPECT_NEAR(Shown.Num(), Real.Num(), 2) << "after break " << Break;
			for (int32 Index = 0; Index < FMath::Min(Shown.Num(), Real.Num()); ++Index)
			{
				ASSERT_NEAR(Shown[Index].Offset, Real[Index].Offset, 3.f * FConveyorBeltItem::Spacing) << "item " << Index << " after break " << Break;
			}
		}
	}
}

TEST_F(ChainReplication, AFullBeltCatchesUpAfterShortBreaksOfTheLine)
{
	constexpr FNetLineConditions Usual{ .Delay = 0.05 };
	for (const std::vector<double>& SecondsOfBreaks : { std::vector{ 0.5 }, { 1.5 }, { 1.0, 1.5, 2.0 } })
	{
		NetSockets::SetLocalConditions(Usual);
		FTestWorld& Server = Open();
		const TArray<FLine> Lines = { FLine::Spawn(Server, SlowBelt, { 1500.f, 1500.f }, 0), FLine::Spawn(Server, MediumBelt, { 3000.f }, 1) };
		FTestWorld& Client = Join(Server);
		Advance(30.0);
		for (const double Seconds : SecondsOfBreaks)
		{
			NetSockets::SetLocalConditions({ .Loss = 1.0 });
			Advance(Seconds);
			NetSockets::SetLocalConditions(Usual);
			Advance(12.0);
		}
		Advance(25.0);
		for (const FLine& Line : Lines)
		{
			EXPECT_LT(Observe(Client, Line, 5.0).Lag, FConveyorBeltItem::Spacing / 4.f)
				<< "row " << &Line - &Lines[0] << ", " << SecondsOfBreaks.size() << " breaks";
		}
		CloseWorld(Client);
		CloseWorld(Server);
	}
}

TEST_F(ChainReplication, TheItemsBehindAGapCatchUpAfterABreakOfTheLine)
{
	constexpr FNetLineConditions Usual{ .Delay = 0.05 };
	for (const double SecondsOfBreak : { 1.5, 2.0 })
	{
		NetSockets::SetLocalConditions(Usual);
		FTestWorld& Server = Open();
		const FLine Line = FLine::Spawn(Server, MediumBelt, { 15000.f });
		FTestWorld& Client = Join(Server);
		Line.Source->MaxGiven = 3;
		Advance(8.0);
		Line.Source->MaxGiven = MAX_int32;
		Advance(5.0);
		NetSockets::SetLocalConditions({ .Loss = 1.0 });
		Advance(SecondsOfBreak);
		NetSockets::SetLocalConditions(Usual);
		Advance(10.0);
		EXPECT_FALSE(AdvanceUntil([&] { return !DescribeWrongBelts(Server, Client).IsEmpty(); }, 2.0)) << "after a break of " << SecondsOfBreak << " s";
		CloseWorld(Client);
		CloseWorld(Server);
	}
}

TEST_F(ChainReplication, BeltsAreRightSoonAfterALongSilenceOfTheLine)
{
	FTestWorld& Server = Open();
	const TArray<FLine> Lines = { FLine::Spawn(Server, SlowBelt, { 1500.f, 1500.f }, 0), FLine::Spawn(Server, FastBelt, { 12000.f }, 1) };
	FTestWorld& Client = Join(Server);
	Advance(10.0);
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	Advance(25.0);
	NetSockets::SetLocalConditions({ .Delay = 0.05 });
	Advance(3.0);
	EXPECT_FALSE(AdvanceUntil([&] { return !DescribeWrongBelts(Server, Client).IsEmpty(); }, 5.0)) << TCHAR_TO_UTF8(*DescribeWrongBelts(Server, Client));
	for (const FLine& Line : Lines)
	{
		EXPECT_LT(Observe(Client, Line, 3.0).Lag, FConveyorBeltItem::Spacing) << "row " << &Line - &Lines[0];
	}
}

TEST_F(ChainReplication, ManyBeltsRunOnAfterALongSilenceOfANarrowLineAndAskForTheirItemsOnce)
{
	constexpr int32 NumLines = 39, BytesPerSecond = 5000;
	constexpr double ChanceOfItem = 0.7, SecondsToCatchUp = 12.0;
	FRandomStream Random(SeedOf(1));
	FTestWorld& Server = Open();
	TArray<FLine> Lines;
	for (int32 Index = 0; Index < NumLines; ++Index)
	{
		Lines.Add(FLine::Spawn(Server, Index % 2 ? SlowBelt : FastBelt, { 1500.f, 1500.f }, Index - NumLines / 2));
		Lines.Last().Source->MaxGiven = 0;
	}
	FTestWorld& Client = Join(Server);
	const auto LetItemsPass = [&](double Seconds)
	{
		constexpr double Period = 0.5;
		for (double Time = 0.0; Time < Seconds; Time += Period)
		{
			for (const FLine& Line : Lines)
			{
				Line.Source->MaxGiven += Random.FRand() < ChanceOfItem;
			}
			Advance(Period);
		}
	};
	LetItemsPass(40.0);
	GetFirstConnection(Server)->SetNetSpeed(BytesPerSecond);
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	LetItemsPass(10.0);
	NetSockets::SetLocalConditions({ .Delay = 0.05 });
	LetItemsPass(1.0);
	const AKRConveyorChainSubsystem* const Clock = AKRConveyorChainSubsystem::Get(Client);
	for (double Time = 0.0; Time < SecondsToCatchUp; Time += 2.0)
	{
		const double Before = Clock->GetClientFactoryTickTime();
		LetItemsPass(2.0);
		EXPECT_GT(Clock->GetClientFactoryTickTime(), Before + 1.0) << "The belts stand still " << Time << " s after the silence.";
	}
	for (const FLine& Line : Lines)
	{
		EXPECT_FALSE(FindChain(Client, Line)->IsWaitingForItemUpdate()) << "row " << &Line - &Lines[0];
	}
}

TEST_F(ChainReplication, ABeltWithGapsDoesNotRunAheadOfTheServerAfterBreaksOfTheLine)
{
	constexpr FNetLineConditions Usual{ .Delay = 0.05 };
	NetSockets::SetLocalConditions(Usual);
	FTestWorld& Server = Open();
	const FLine Line = FLine::Spawn(Server, FastBelt, { 12000.f, 12000.f });
	Line.Source->MaxGiven = 0;
	FTestWorld& Client = Join(Server);
	const auto Run = [&](int32 NumItems)
	{
		for (; NumItems > 0; --NumItems)
		{
			++Line.Source->MaxGiven;
			Advance(0.35);
		}
	};
	Run(160);
	const double LagBefore = Observe(Client, Line, 2.0).Lag;
	for (int32 Break = 0; Break < 6; ++Break)
	{
		NetSockets::SetLocalConditions({ .Loss = 1.0 });
		Run(3);
		NetSockets::SetLocalConditions(Usual);
		Run(20);
	}
	EXPECT_GT(Observe(Client, Line, 2.0).Lag, LagBefore - FConveyorBeltItem::Spacing / 2.f);
}

TEST_F(ChainReplication, BeltsKeepUpOnAnUnsteadyLineWithoutAskingForAllItemsAgainAndAgain)
{
	struct FCase
	{
		const TCHAR* Belt;
		float Speed;
		FNetLineConditions Conditions;
	};
	for (const FCase& Case : { FCase{ FastBelt, 2400.f, { .Delay = 0.1, .Loss = 0.02, .Seed = SeedOf(1) } },
			 { MediumBelt, 240.f, { .Delay = 0.3, .Jitter = 0.1, .Loss = 0.02, .Seed = SeedOf(1) } },
			 { SlowBelt, 120.f, { .Delay = 0.05, .Jitter = 0.3, .Seed = SeedOf(1) } } })
	{
		FTestWorld& Server = Open();
		SetValue(ChangeDefaults<AKRBuildableConveyorBelt>(LoadContentClass(Case.Belt)), TEXT("mSpeed"), Case.Speed);
		const FLine Line = FLine::Spawn(Server, Case.Belt, { 3000.f, 1000.f });
		FTestWorld& Client = Join(Server);
		NetSockets::SetLocalConditions(Case.Conditions);
		Advance(60.0);
		const FObservation Observation = Observe(Client, Line, 30.0);
		const double LongestWay = Case.Conditions.Delay + Case.Conditions.Jitter;
		EXPECT_LT(Observation.Lag / Case.Speed, LongestWay) << "seconds at a speed of " << Case.Speed;
		EXPECT_LE(Observation.NumRequests, 1) << "at a speed of " << Case.Speed;
		NetSockets::SetLocalConditions({});
		CloseWorld(Client);
		CloseWorld(Server);
	}
}

TEST_F(ChainReplication, ALostDeltaIsNoticedAtTheNextOneUnlessThatIsTurnedOff)
{
	FTestWorld& Server = Open();
	const FLine Line = SpawnIdleLine(Server, FastBelt, { 1500.f });
	Fill(Line, 10);
	FTestWorld& Client = Join(Server);
	Advance(2.0);

	for (const bool bResets : { true, false })
	{
		SetConsoleVariable(TEXT("KR.ConveyorChain.ResetOnDeltaMismatch"), bResets ? TEXT("1") : TEXT("0"));
		PickOff(Line, 2);
		TakeDelta(Removals(Line.GetChain()), GetFirstConnection(Server));
		PickOff(Line, 4);
		Advance(3.0);
		EXPECT_EQ(static_cast<bool>(Shows(Client, Line)), bResets);
	}
}

TEST_F(ChainReplication, ADeltaThatOvertakesItsItemStateIsNotLost)
{
	NetSockets::SetLocalConditions({ .Delay = 0.2 });
	FTestWorld& Server = Open();
	const FLine Line = SpawnIdleLine(Server, FastBelt, { 1500.f });
	Fill(Line, 10);
	FTestWorld& Client = Join(Server);
	Advance(4.0);
	AKRConveyorChainActor* const Chain = FindChain(Client, Line);

	Chain->MarkChainForItemUpdate();
	Advance(0.35);
	ASSERT_TRUE(Chain->IsWaitingForItemUpdate()); // The answer is on its way.
	PickOff(Line, 2);
	Deliver(Removals(Chain), TakeDelta(Removals(Line.GetChain()), GetFirstConnection(Server)));
	Advance(3.0);
	EXPECT_TRUE(Shows(Client, Line));
}

TEST_F(ChainReplication, PickUpsOnABlockedBeltNeverFillTheRing)
{
	FTestWorld& Server = Open();
	const FLine Line = FLine::Spawn(Server, SlowBelt, { 600.f });
	Line.Sink->bTakes = false;
	FTestWorld& Client = Join(Server);
	Advance(7.0);
	AKRConveyorChainActor* const Chain = FindChain(Client, Line);

	for (int32 Round = 0; Round < 2 * Chain->GetItemRemovals().MaxItems + 5; ++Round)
	{
		PickOff(Line, 1 + Round % 3);
		AdvanceUntil([Chain] { return Chain->IsWaitingForItemUpdate(); }, 1.1);
		ASSERT_FALSE(Chain->IsWaitingForItemUpdate());
	}
	Advance(3.0);
	EXPECT_TRUE(Shows(Client, Line));
}

TEST_F(ChainReplication, APendingLeadGrabShiftsLaterRemovals)
{
	FTestWorld& Server = Open();
	const FLine Line = SpawnIdleLine(Server, SlowBelt, { 1000.f });
	Line.Source->MaxGiven = 6;
	FTestWorld& Client = Join(Server);
	Advance(6.5);
	AKRConveyorChainActor* const Chain = FindChain(Client, Line);

	// The server runs ahead, so the grab arrives long before the client's lead item is at the end.
	RunFactory(Server, 3.f);
	FInventoryItem Grabbed;
	ASSERT_TRUE(Line.GetChain()->Factory_GrabOutput(Grabbed, nullptr));
	PickOff(Line, 2);
	Advance(0.3);
	EXPECT_EQ(Chain->GetNumActualItems(), 5);
	EXPECT_TRUE(Chain->GetItemRemovals().HasWaitingEntries());

	Advance(8.0);
	EXPECT_EQ(Line.GetNumbers(), (std::vector<int32>{ 1, 2, 4, 5 }));
	EXPECT_TRUE(Shows(Client, Line));
	EXPECT_FALSE(Chain->GetItemRemovals().HasWaitingEntries());
}

TEST_F(ChainReplication, ItemsCrossALiftAndItsGapsAsOnTheServer)
{
	FTestWorld& Server = Open();
	const FLine Line = FLine::Spawn(Server, FastBelt, {});
	AKRBuildableConveyorLift* const Lift = SpawnLift(Server, SlowLift, FVector(700.0, 0.0, 0.0), {});
	SpawnBeltRun(Server, FastBelt, FVector::ZeroVector, { 500.f }, Line.Source->Output, Lift->GetConnection0());
	SpawnBeltRun(Server, MediumBelt, FVector(800.0, 0.0, 400.0), { 300.f }, Lift->GetConnection1(), Line.Sink->Input);
	FTestWorld& Early = Join(Server);
	Advance(12.0);
	Line.Sink->bTakes = false;
	Advance(8.0);
	FTestWorld& Late = Join(Server);
	Advance(2.0);

	EXPECT_FALSE(Lift->GetItems().IsEmpty());
	EXPECT_TRUE(Shows(Early, Line));
	EXPECT_TRUE(Shows(Late, Line));
}

TEST_F(ChainReplication, APlayerPicksUpTheItemThatTheClientShows)
{
	FTestWorld& Server = Open();
	const FLine Line = SpawnIdleLine(Server, FastBelt, { 1000.f });
	Fill(Line, 4);
	FTestWorld& Client = Join(Server);
	Advance(2.0);

	AKRBuildableConveyorBelt* const Belt = FindBuildingAt<AKRBuildableConveyorBelt>(Client, FVector::ZeroVector);
	AKRCharacterPlayer* const Player = CastChecked<AKRCharacterPlayer>(Client.GetPlayer()->GetPawn());
	FUseState State;
	IKRUseableInterface::Execute_UpdateUseState(Belt, Player, FVector(880.0, 0.0, 0.0), nullptr, State);
	IKRUseableInterface::Execute_OnUse(Belt, Player, State);
	Advance(2.0);

	EXPECT_EQ(Line.GetNumbers(), (std::vector<int32>{ 0, 2, 3 }));
	EXPECT_EQ(Player->GetInventory()->GetNumItems(Line.Source->MakeItem(1).ItemClass), 1);
	EXPECT_TRUE(Shows(Client, Line));
}

TEST_F(ChainReplication, ABeltTooSlowForARingIsStillFollowed)
{
	FTestWorld& Server = Open();
	UClass* const Class = LoadContentClass(SlowBelt);
	SetValue(ChangeDefaults<AKRBuildableConveyorBelt>(Class), TEXT("mSpeed"), 2.f);
	const FLine Line = SpawnIdleLine(Server, SlowBelt, { 1000.f });
	Fill(Line, 5);
	FTestWorld& Client = Join(Server);
	Advance(2.0);
	EXPECT_EQ(Line.GetChain()->GetItemRemovals().MaxItems, 1);

	PickOff(Line, 1);
	Line.Source->MaxGiven = 1;
	Advance(2.0);
	EXPECT_TRUE(Shows(Client, Line));
}

// ---------------------------------------------------------------------------------------------------------------------
// Several responses

TEST_F(ChainReplication, AnItemStateThatNeedsSeveralResponsesKeepsTheChangesMadeMeanwhile)
{
	constexpr int32 NumItems = 7000;
	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	FTestWorld& Server = Open();
	const FLine Long = SpawnIdleLine(Server, FastBelt, { NumItems * FConveyorBeltItem::Spacing });
	const FLine Short = SpawnIdleLine(Server, FastBelt, { 1000.f }, 1);
	Fill(Long, NumItems);
	Fill(Short, 4);
	FTestWorld& Client = Join(Server);

	AKRConveyorChainActor* const Chain = Long.GetChain();
	ASSERT_TRUE(AdvanceUntil([Chain] { return Chain->GetItemRemovals().IsRecording(); }));
	ASSERT_FALSE(Chain->SendsDeltasTo(GetFirstConnection(Server))); // Only the first part has been sent.
	PickOff(Long, 3);

	ASSERT_TRUE(AdvanceUntil([&] { return FindChain(Client, Long)->GetNumActualItems() > 0; }));
	AdvanceUntil([&] { return FindChain(Client, Long)->IsWaitingForItemUpdate(); }, 2.0);
	EXPECT_FALSE(FindChain(Client, Long)->IsWaitingForItemUpdate());
	EXPECT_TRUE(Shows(Client, Long));
	EXPECT_TRUE(Shows(Client, Short));
}

TEST_F(ChainReplication, SegmentsThatNeedSeveralResponsesArriveInOrder)
{
	FTestWorld& Server = Open();
	TArray<float> Lengths;
	for (int32 Index = 0; Index < 420; ++Index)
	{
		Lengths.Add(20.f + Index % 7);
	}
	const FLine Line = FLine::Spawn(Server, FastBelt, Lengths);
	Line.Sink->bTakes = false;
	Line.Source->MaxGiven = 20;
	RunFactory(Server, 40.f);
	FLogLines Log;
	FTestWorld& Client = Join(Server);
	Advance(5.0);

	EXPECT_EQ(Log.Count(TEXT("Breaking OUT num written")), 1);
	const TArray<FConveyorChainSplineSegment>& Real = Line.GetChain()->GetChainSegments();
	const TArray<FConveyorChainSplineSegment>& Received = FindChain(Client, Line)->GetChainSegments();
	ASSERT_EQ(Received.Num(), Real.Num());
	for (int32 Index = 0; Index < Real.Num(); ++Index)
	{
		ASSERT_EQ(Received[Index].EndsAtLength, Real[Index].EndsAtLength);
		ASSERT_TRUE(Received[Index].ConveyorBase);
		ASSERT_TRUE(Received[Index].ConveyorBase->GetActorLocation().Equals(Real[Index].ConveyorBase->GetActorLocation()));
	}
	EXPECT_TRUE(Shows(Client, Line));
}

TEST_F(ChainReplication, VeryManyChainsAreAskedForInBatches)
{
	constexpr int32 NumChains = AKRConveyorChainSubsystem::MaxChainsPerRequest + 300;
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	for (int32 Index = 0; Index < NumChains; ++Index)
	{
		Server->SpawnActor<AKRConveyorChainActor>();
	}
	const TArray<AKRConveyorChainActor*>& Chains = AKRConveyorChainSubsystem::Get(Client.Get())->GetConveyorChains();
	const auto Count = [&Chains](auto Condition) { return std::count_if(Chains.begin(), Chains.end(), Condition); };
	const auto CountWaiting = [&] { return Count([](AKRConveyorChainActor* Chain) { return Chain->IsWaitingForItemUpdate(); }); };
	const auto CountAnswered = [&] { return Count([](AKRConveyorChainActor* Chain) { return Chain->GetItemRemovals().CurrentIndex == 0; }); };
	ASSERT_TRUE(AdvanceUntil([&] { return CountAnswered() == NumChains; }, 60.0, 0.2f));

	for (AKRConveyorChainActor* const Chain : Chains)
	{
		Chain->MarkChainForItemUpdate();
	}
	Tick();
	EXPECT_EQ(CountWaiting(), AKRConveyorChainSubsystem::MaxChainsPerRequest);
	EXPECT_TRUE(AdvanceUntil([&] { return CountWaiting() == 300; }, 20.0, 0.2f));
	EXPECT_TRUE(AdvanceUntil([&] { return CountWaiting() == 0; }, 20.0, 0.2f));
}

// ---------------------------------------------------------------------------------------------------------------------
// Coming and going

TEST_F(ChainReplication, AChainThatLeavesFreezesItsItemsAndIsFollowedAgainWhenItReturns)
{
	FTestWorld& Original = Open();
	Fill(SpawnIdleLine(Original, FastBelt, { 1000.f }), 6);
	Advance(0.5);
	FTestWorld& Server = Restart(Original);
	const FLine Line = FLine::Find(Server);
	const FConveyorItemRemovalItems& Ring = Line.GetChain()->GetItemRemovals();
	PickOff(Line, 4);
	EXPECT_EQ(Ring.CurrentIndex, 0); // Nobody is registered.

	FTestWorld& Client = Join(Server);
	Advance(2.0);
	ASSERT_TRUE(Shows(Client, Line));

	const auto CountFrozenItems = [&Client, Ore = Line.Source->MakeItem(0).ItemClass]
	{
		int32 Num = 0;
		for (const UInstancedStaticMeshComponent* const Meshes :
			TInlineComponentArray<UInstancedStaticMeshComponent*>(FindBuildableAt(Client, FVector::ZeroVector)))
		{
			Num += Meshes->GetStaticMesh() == UKRItemDescriptor::GetItemMesh(Ore) && Meshes->Mobility == EComponentMobility::Static ? Meshes->GetInstanceCount()
																																	: 0;
		}
		return Num;
	};

	// The belt is replicated further than its chain.
	MovePlayers(Server, 50000.0);
	ASSERT_TRUE(AdvanceUntil([&] { return !FindChain(Client, Line); }));
	EXPECT_TRUE(Shows(Client, Line));
	EXPECT_EQ(CountFrozenItems(), 2);
	EXPECT_FALSE(Ring.IsRecording());

	PickOff(Line, 1);
	MovePlayers(Server, 0.0);
	Advance(3.0);
	EXPECT_TRUE(Shows(Client, Line));
	EXPECT_EQ(CountFrozenItems(), 0);
	EXPECT_TRUE(Ring.IsRecording());

	CloseWorld(Client);
	Advance(1.0);
	EXPECT_FALSE(Ring.IsRecording());
}

// ---------------------------------------------------------------------------------------------------------------------
// Formats

TEST_F(ChainReplication, DeltasCostOnlyTheBitsOfTheirFormat)
{
	constexpr int64 HeaderBits = 1 + 16 + 16;
	FTestWorld& Server = Open();
	const FLine Line = SpawnIdleLine(Server, SlowBelt, { 3000.f });
	Fill(Line, 20);
	Join(Server);
	Advance(2.0);
	AKRConveyorChainActor* const Chain = Line.GetChain();
	UNetConnection* const Connection = GetFirstConnection(Server);
	const auto Grab = [&](int32 Num)
	{
		for (FInventoryItem Item; Num > 0; Num -= Chain->Factory_GrabOutput(Item, nullptr))
		{
			RunFactory(Server, SubStep);
		}
	};
	EXPECT_EQ(TakeDelta(Removals(Chain), Connection).GetNumBits(), 0);

	Grab(3);
	EXPECT_EQ(TakeDelta(Removals(Chain), nullptr).GetNumBits(), 0);
	EXPECT_EQ(TakeDelta(Removals(Chain), Connection).GetNumBits(), HeaderBits + 1);

	Grab(1);
	PickOff(Line, 2);
	Grab(1);
	EXPECT_EQ(TakeDelta(Removals(Chain), Connection).GetNumBits(), HeaderBits + 1 + 3 + 32 + 16);

	// An age that does not fit is sent as the largest one.
	Line.Source->MaxGiven = 1;
	RunFactory(Server, 70.f);
	FBitReader Addition = TakeDelta(Additions(Chain), Connection);
	ASSERT_EQ(Addition.GetNumBits(), HeaderBits + 16 + 16);
	uint64 Header = 0;
	Addition.SerializeBits(&Header, HeaderBits);
	EXPECT_EQ(Addition.ReadInt(65535), 65534u);

	// One entry short of overwriting, the connection gets a reset, again and again.
	Line.Source->MaxGiven = 1000;
	Grab(30);
	EXPECT_EQ(TakeDelta(Removals(Chain), Connection).GetNumBits(), HeaderBits + 1);
	Grab(31);
	EXPECT_EQ(TakeDelta(Removals(Chain), Connection).GetNumBits(), 1);
	EXPECT_EQ(TakeDelta(Removals(Chain), Connection).GetNumBits(), 1);
}

TEST_F(ChainReplication, ItemsTravelAsRunsOfOneClassAndOfEvenSpacing)
{
	struct FCase
	{
		int32 NumItems;
		int32 ItemsPerClass;
		std::vector<float> Gaps;
		int32 NumDescRanges;
		int32 NumSpacingRanges;
	};
	const FCase Cases[] = { { 0, 1, {}, 0, 0 }, { 40, 40, { 120.f }, 1, 1 }, { 40, 10, { 120.f }, 4, 1 }, { 5, 5, { 125.f, 128.f, 122.f, 135.f }, 1, 2 } };

	FTestWorld& Server = Open();
	int32 Row = 0;
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(Row);
		const FLine Line = SpawnIdleLine(Server, SlowBelt, { 6000.f }, Row++);
		TArray<FConveyorBeltItem> Items;
		float Offset = 5500.f;
		for (int32 Index = 0; Index < Case.NumItems; Offset -= Case.Gaps[Index++ % Case.Gaps.size()])
		{
			Items.Emplace(Line.Source->MakeItem(Index / Case.ItemsPerClass), Offset);
		}
		Line.GetBelts()[0]->AddItems(MoveTemp(Items));
		RunFactory(Server, SubStep);

		TArray<FConveyorItemDescRange> DescRanges;
		TArray<FConveyorItemSpacingRange> SpacingRanges;
		Line.GetChain()->BuildItemRanges(DescRanges, SpacingRanges);
		EXPECT_EQ(DescRanges.Num(), Case.NumDescRanges);
		EXPECT_EQ(SpacingRanges.Num(), Case.NumSpacingRanges);
	}
}

TEST_F(ChainReplication, AClientDropsRunsAndIndicesOutsideItsRing)
{
	FTestWorld& Server = Open();
	const FLine Line = SpawnIdleLine(Server, SlowBelt, { 500.f, 500.f });
	FTestWorld& Client = Join(Server);
	Advance(2.0);
	AKRConveyorChainActor* const Chain = FindChain(Client, Line);
	const TSubclassOf<UKRItemDescriptor> Ore = Line.Source->MakeItem(0).ItemClass;

	struct FCase
	{
		TArray<FConveyorItemDescRange> DescRanges;
		TArray<FConveyorItemSpacingRange> SpacingRanges;
		int32 Lead;
		int32 Tail;
	};
	const FCase Cases[] = {
		{ { { 5, 8, Ore }, { 8, 9, Ore } }, { { 5, 9, 1000.f, 120.f } }, 5, 8 },
		{ { { 7, 0, Ore } }, { { 7, 0, 600.f, 120.f } }, 7, 9 },
		{ { { 3, 3, Ore } }, { { 3, 3, 1000.f, 120.f } }, 3, 2 },
		{ { { -1, 4, Ore }, { 4, 6, Ore }, { 6, 11, Ore } }, { { 4, 400, 0.f, 1.f }, { MIN_int32, 2, 0.f, 1.f } }, 4, 5 },
		{ { { 0, 6, Ore } }, { { 0, 2, 100.f, 120.f }, { 2, 4, 900.f, 120.f }, { 4, 6, NAN, 120.f } }, 0, 5 },
		{ {}, { { 0, 2, 100.f, 120.f } }, INDEX_NONE, INDEX_NONE },
	};
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		Chain->NetUpdateBuildItemsFromRanges(10, Case.DescRanges, Case.SpacingRanges, 5000, -7);
		EXPECT_EQ(Chain->GetLeadItemIndex(), Case.Lead);
		EXPECT_EQ(Chain->GetTailItemIndex(), Case.Tail);
		Advance(1.0);
		EXPECT_EQ(GetShownItems(Client, Line).Num(), Chain->GetNumActualItems());
	}

	// A removal that lies beyond the items changes nothing, and neither does a delta that is cut short.
	Chain->NetUpdateBuildItemsFromRanges(10, Cases[0].DescRanges, Cases[0].SpacingRanges, 0, 0);
	Removals(Line.GetChain()).Record({ .IndexDistanceFromFront = MAX_uint32 - 1, .ItemClassIndex = 0 });
	const FBitReader Delta = TakeDelta(Removals(Line.GetChain()), GetFirstConnection(Server));
	Deliver(Removals(Chain), FBitReader(Delta.GetData(), Delta.GetNumBits() - 10));
	EXPECT_FALSE(Chain->GetItemRemovals().HasWaitingEntries());
	Deliver(Removals(Chain), Delta);
	EXPECT_TRUE(Chain->GetItemRemovals().HasWaitingEntries());
	Advance(0.5);
	EXPECT_FALSE(Chain->GetItemRemovals().HasWaitingEntries());
	EXPECT_EQ(Chain->GetNumActualItems(), 4);
}

// ---------------------------------------------------------------------------------------------------------------------
// Forged requests

TEST_F(ChainReplication, ForgedRequestsTouchNeitherTheChainsNorOtherPlayers)
{
	FTestWorld& Server = Open();
	const FLine Line = SpawnIdleLine(Server, FastBelt, { 1000.f });
	const FLine Far = SpawnIdleLine(Server, FastBelt, { 1000.f }, 200);
	Fill(Line, 6);
	FTestWorld& Honest = Join(Server);
	APlayerController* const Victim = Server->GetFirstPlayerController();
	FTestWorld& Forger = Join(Server);
	Advance(2.0);
	APlayerController* Sender = nullptr;
	for (APlayerController* const Controller : TActorRange<APlayerController>(Server.Get()))
	{
		Sender = Controller != Victim ? Controller : Sender;
	}
	UPackageMap* const Map = Sender->GetNetConnection()->PackageMap;
	AKRConveyorChainActor* const Chain = Line.GetChain();
	const FString Before = Line.Describe();

	// Each request is read as it would be from the sender's connection, and names the victim wherever it can.
	struct FCase
	{
		const char* Name;
		uint32 IsResponse;
		int32 Count;
		TArray<UObject*> Objects;
		bool bReads;
	};
	const FCase Cases[] = {
		{ "a response", 1, 1, { Chain }, false },
		{ "a flag that is no boolean", 2, 1, { Chain }, false },
		{ "a negative count", 0, -1, { Chain }, false },
		{ "the lowest count", 0, MIN_int32, { Chain }, false },
		{ "a count beyond the bytes", 0, MAX_int32, { Chain }, false },
		{ "no chains", 0, 0, {}, true },
		{ "nulls and other objects", 0, 3, { nullptr, Victim, Line.Sink }, true },
		{ "duplicates", 0, 3, { Chain, Chain, Chain }, true },
		{ "a chain out of sight", 0, 1, { Far.GetChain() }, true },
	};
	const auto Forge = [&](const FCase& Case, const TArray<UObject*>& Names, auto& OutPayload)
	{
		FNetBitWriter Writer(Map, 1024);
		const auto WriteObjects = [&Writer](const TArray<UObject*>& Objects)
		{
			for (UObject* Object : Objects)
			{
				Writer << Object;
			}
		};
		uint32 IsResponse = Case.IsResponse;
		int32 Count = Case.Count;
		WriteObjects(Names);
		Writer << IsResponse << Count;
		WriteObjects(Case.Objects);
		uint8 Zeros[40] = {}; // As a response, they would empty the chain.
		Writer.Serialize(Zeros, sizeof(Zeros));

		FNetBitReader Reader(Map, Writer.GetData(), Writer.GetNumBits());
		bool bSuccess = true;
		OutPayload.NetSerialize(Reader, Map, bSuccess);
		EXPECT_EQ(bSuccess, Case.bReads);
		return bSuccess;
	};
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(Case.Name);
		const int32 VictimsBase = Removals(Chain).ConnectionToBaseIndex[Victim->GetNetConnection()] = INDEX_NONE;
		if (FConveyorChainSegmentRPCData Request; Forge(Case, { GetCalls(Victim) }, Request))
		{
			GetCalls(Sender)->Server_RequestChainSegmentData(Request);
		}
		if (FConveyorChainItemRPCData Request; Forge(Case, { Victim, GetCalls(Victim), Line.Sink }, Request))
		{
			GetCalls(Sender)->Server_RequestChainItemUpdate(Request);
		}
		EXPECT_EQ(Removals(Chain).ConnectionToBaseIndex[Victim->GetNetConnection()], VictimsBase);
		EXPECT_FALSE(Far.GetChain()->GetItemRemovals().IsRecording());
		Advance(0.5);
		EXPECT_EQ(Line.Describe(), Before);
		EXPECT_EQ(Chain->GetChainSegments().Num(), 1);
		EXPECT_TRUE(Shows(Honest, Line));
	}

	// Over the wire, a request that claims to be a response costs the forger the connection.
	FConveyorChainItemRPCData Response;
	Response.ChainActors = { FindChain(Forger, Line) };
	Response.ChainRCO = GetCalls(Forger.GetPlayer());
	Response.ChainSubsystem = AKRConveyorChainSubsystem::Get(Forger.Get());
	Response.IsServerResponse = true;
	Response.ChainActors[0]->Factory_RemoveItemAt(Response.ChainActors[0]->GetLeadItemIndex(), nullptr);
	Response.ChainRCO->Server_RequestChainItemUpdate(Response);
	Advance(1.0);
	EXPECT_EQ(Line.Describe(), Before);
	EXPECT_EQ(Chain->GetItemRemovals().ConnectionToBaseIndex.Num(), 1);

	PickOff(Line, 1);
	Advance(2.0);
	EXPECT_TRUE(Shows(Honest, Line));
}

TEST_F(ChainReplication, AFloodOfRequestsCostsOneResponseInAFrameAndTheLastIsAnswered)
{
	FTestWorld& Server = Open();
	const FLine Long = SpawnIdleLine(Server, FastBelt, { 6000 * FConveyorBeltItem::Spacing });
	const FLine Short = SpawnIdleLine(Server, FastBelt, { 1000.f }, 1);
	Fill(Long, 6000);
	Fill(Short, 4);
	FTestWorld& Client = Join(Server);
	ASSERT_TRUE(AdvanceUntil([&] { return static_cast<bool>(Shows(Client, Long)) && Shows(Client, Short); }));
	Advance(1.0);
	UNetConnection* const Connection = GetFirstConnection(Server);
	Short.GetChain()->RemoveConnectionEntryForItemStateIndices(Connection);

	// Each answer about the long chain has 60 kilobytes. All of them together would overflow the connection's buffer.
	UKRConveyorChainRemoteCallObject* const Calls = GetCalls(Client.GetPlayer());
	AKRConveyorChainActor* const LongCopy = FindChain(Client, Long);
	for (int32 Index = 0; Index < 1500; ++Index)
	{
		Calls->RequestItems({ LongCopy });
	}
	Calls->RequestItems({ FindChain(Client, Short) });
	Advance(5.0);

	ASSERT_EQ(Server->GetNetDriver()->ClientConnections.Num(), 1);
	EXPECT_FALSE(Calls->HasPendingItemRequest());
	EXPECT_TRUE(Short.GetChain()->SendsDeltasTo(Connection));
}

// ---------------------------------------------------------------------------------------------------------------------
// The client's clock

TEST_F(ChainReplication, TheClientsClockStartsWithTheFirstItemsAndFollowsTheServer)
{
	FTestWorld& Server = Open();
	RunFactory(Server, 500.f);
	FTestWorld& Client = Join(Server);
	Advance(1.0);
	const AKRConveyorChainSubsystem* const Real = AKRConveyorChainSubsystem::Get(Server.Get());
	AKRConveyorChainSubsystem* const Clock = AKRConveyorChainSubsystem::Get(Client.Get());
	const auto GetLead = [&] { return Clock->GetClientFactoryTickTime() - Real->GetServerFactoryTickTime(); };
	EXPECT_EQ(Clock->GetClientFactoryTickTime(), 0.0);
	EXPECT_LT(Clock->GetAverageServerTickDeltaTime(), 0.2f); // The age of the world does not count as a tick.

	SpawnIdleLine(Server, SlowBelt, { 500.f });
	ASSERT_TRUE(AdvanceUntil([Clock] { return Clock->GetClientFactoryTickTime() > 0.0; }));
	Advance(1.0);
	EXPECT_NEAR(GetLead(), 0.0, 0.2);

	// Behind the server, it runs three times as fast.
	RunFactory(Server, 4.f);
	Advance(1.0);
	EXPECT_NEAR(GetLead(), -2.0, 0.5);
	Advance(2.0);
	EXPECT_NEAR(GetLead(), 0.0, 0.2);

	// Without news it runs on for half a second, and then stands still until the server has passed it.
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	Advance(3.0);
	EXPECT_TRUE(Clock->IsUnusuallyLargeTickDelta());
	EXPECT_NEAR(Clock->GetClientFactoryTickTime() - Clock->GetServerFactoryTickTime(), 0.5, 0.05);
	NetSockets::SetLocalConditions(FNetLineConditions());
	Advance(6.0);
	EXPECT_NEAR(GetLead(), 0.0, 0.25);

	// Ahead of the server, it waits.
	RunFactory(Client, 0.3f);
	const double Ahead = GetLead();
	Advance(1.0);
	EXPECT_LT(GetLead(), Ahead - 0.1);
}
