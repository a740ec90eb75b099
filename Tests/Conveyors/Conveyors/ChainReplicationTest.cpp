// What clients see of the items on chains, and the client's clock.

#include "ChainReplicationFixture.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Conveyors/KRConveyorChainSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "Lifts.h"
#include "Math/RandomStream.h"
#include "Rounds.h"
#include "SeedOf.h"
#include "SetValue.h"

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
		// A line's place in this array equals its row, and the restart below relies on that to
		// find each line again by its index.
		TArray<FLine> Lines = { FLine::Spawn(*Server, FastBelt, { 1000.f, 700.f, 1500.f }, 0), FLine::Spawn(*Server, MediumBelt, { 2400.f }, 1),
			SpawnMixedLine(*Server, 2), FLine::Spawn(*Server, FastBelt, { 400.f }, 3), FLine::Spawn(*Server, MediumBelt, { 80.f }, 4) };

		TArray<FTestWorld*> Clients;
		for (int32 Step = 0; Step < 150; ++Step)
		{
			const FLine& Line = Lines[Random.RandHelper(Lines.Num())];
			const TArray<AKRBuildableConveyorBelt*> Belts = Line.GetBelts();
			const int32 Index = Random.RandHelper(Belts.Num());
			// A throw whose branch cannot apply falls on to the next ones: a 7 on a belt of 300
			// tries a merge, and if there is no neighbour of the same class it switches the sink.
			const int32 Dice = Random.RandRange(0, 99);
			if (Clients.Num() < 3 && (Dice < 4 || Step > 140))
			{
				Clients.Add(&Join(*Server));
			}
			else if (Dice < 10 && Belts[Index]->GetLength() > 500.f)
			{
				// Only belts over 500 are cut, at 30 to 60 percent of their length, so the shorter
				// piece keeps at least 150.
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
					// The clients go before the server they are connected to is replaced. The
					// lines are looked up again afterwards because they still point into the old
					// world.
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
			// Items in motion would differ by the delay of the line. Behind closed sinks they pile
			// up and come to rest, so that they can be compared closely.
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
		// The awaited condition is the failure: the call runs its full 0.9 s unless the client
		// begins to wait for a whole set of items. At 240 the items lie 216 apart, more than the
		// spacing of 120, so none holds up another.
		AdvanceUntil([Chain] { return Chain->IsWaitingForItemUpdate(); }, 0.9);
		ASSERT_FALSE(Chain->IsWaitingForItemUpdate());
	}
	Line.Sink->bTakes = false;
	Advance(0.3);
	// The rounds take 126 s, and an item needs 12.5 s for 3000 at 240, so about 125 have left by
	// now. The ring of removals has 64 entries, so these must have been reused.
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
		// The server's item has moved for 4 s, to 960. The client's clock has also made up the 3 s
		// it was behind, so without debt its item has moved for 7 s, to 1680, which is 720
		// further. With debt it waits those 3 s first. The belt of 3000 has room for both.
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
		// Lengths of 2000, 2012, 2024 and 2036 let the lead items reach the ends at different
		// moments within a step, so a lucky alignment cannot hide an overshoot.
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
	// A slow belt covers 1200 in 10 s, so after 30 s behind a closed sink the items are at rest
	// and the delay no longer matters. The sink opens again because the next part needs a belt
	// that runs.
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
	// A slow belt passes one item a second, so this makes about 41 additions and as many removals
	// before the network gets a turn.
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
			// Pairs are matched from the lead item on. If the client still shows one item that the
			// server has handed over, each later pair on a packed belt is off by a full spacing.
			// The limit of 360 covers two such items and some lag.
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
		// Both lines are 3000 long, which takes 25 s at 120 and 12.5 s at 240, so the belts are
		// full before the first break.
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
		// At 240 an item needs 62.5 s for this length. The test is over sooner, so the items ahead
		// of the gap do not leave, and the gap is still there after the break.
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
	// Both lines need 25 s from end to end, 3000 at 120 and 12000 at 480. By the end of the
	// silence the server has passed on practically all the items that the client still knows.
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
				// The comparison adds 1 or 0. With a chance of 0.7 twice a second, the source may
				// give 1.4 items a second on average: more than the 1 that a slow belt carries,
				// and less than the 4 of a fast one. So slow belts fill up and fast ones keep
				// gaps.
				Line.Source->MaxGiven += Random.FRand() < ChanceOfItem;
			}
			Advance(Period);
		}
	};
	LetItemsPass(40.0);
	// The line narrows only after the client has joined and settled, so the limit weighs on the
	// recovery and not on the start.
	GetFirstConnection(Server)->SetNetSpeed(BytesPerSecond);
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	LetItemsPass(10.0);
	NetSockets::SetLocalConditions({ .Delay = 0.05 });
	LetItemsPass(1.0);
	const AKRConveyorChainSubsystem* const Clock = AKRConveyorChainSubsystem::Get(Client);
	for (double Time = 0.0; Time < SecondsToCatchUp; Time += 2.0)
	{
		// Each two seconds are judged for themselves. A clock that stood still and then jumped
		// could pass a single check at the end, but fails the interval in which it stood.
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
			// At 480, items 0.35 s apart lie 168 apart, 48 more than the spacing. An item that
			// runs ahead has room to do so, which a packed belt would not give it.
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
	// A smaller lag means that the client shows items further along. Over all six breaks it may
	// drop by 60 at most, which is 0.125 s at 480.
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
		// The defaults have to change before the line is spawned, because new belts take their
		// speed from there.
		SetValue(ChangeDefaults<AKRBuildableConveyorBelt>(LoadContentClass(Case.Belt)), TEXT("mSpeed"), Case.Speed);
		const FLine Line = FLine::Spawn(Server, Case.Belt, { 3000.f, 1000.f });
		FTestWorld& Client = Join(Server);
		NetSockets::SetLocalConditions(Case.Conditions);
		Advance(60.0);
		const double LongestWay = Case.Conditions.Delay + Case.Conditions.Jitter;
		FObservation Observation = Observe(Client, Line, 30.0);
		int32 NumRequests = Observation.NumRequests;
		// Each lost packet sets the belts back for some seconds. If several were lost, another half minute counts.
		for (int32 Retry = 0; Retry < 2 && Observation.Lag / Case.Speed >= LongestWay; ++Retry)
		{
			Observation = Observe(Client, Line, 30.0);
			// Requests are added up over all windows, so a retry can forgive lag but not a second
			// request for all items.
			NumRequests += Observation.NumRequests;
		}
		EXPECT_LT(Observation.Lag / Case.Speed, LongestWay) << "seconds at a speed of " << Case.Speed;
		EXPECT_LE(NumRequests, 1) << "at a speed of " << Case.Speed;
		// The next case joins its client before it sets conditions of its own, so these must not
		// carry over.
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

	// The order matters: without the reset the client is left with wrong items, so that case has
	// to come second.
	for (const bool bResets : { true, false })
	{
		SetConsoleVariable(TEXT("KR.ConveyorChain.ResetOnDeltaMismatch"), bResets ? TEXT("1") : TEXT("0"));
		PickOff(Line, 2);
		// A delta taken from the connection here is not delivered. The client can notice the loss
		// only from the delta of the next pick-up.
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
	// A round trip takes 0.4 s. After 0.35 s the server has written its answer, but the client
	// does not have it yet, so the pick-up that follows is missing from that answer.
	Advance(0.35);
	ASSERT_TRUE(Chain->IsWaitingForItemUpdate()); // The answer is on its way.
	PickOff(Line, 2);
	// Handing the delta over directly lets it skip the delay. If the client applied it now and
	// then forgot it, the older answer would put the item back.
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
		// The place goes round from 1 to 3, behind the lead item at 0. A slow belt closes a gap of
		// 120 in 1 s, so the 1.1 s below let the items come to rest before the next pick-up.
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
	// On the server number 0 is gone, and place 2 holds number 3. On the client number 0 still
	// leads, so the same removal must hit place 3. Without that shift it would take number 2.
	PickOff(Line, 2);
	Advance(0.3);
	// Only number 3 has gone here. The grab of number 0 waits until the client's item gets to the
	// end.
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
	// The first client has followed the belts while they ran. This one joins when they are jammed,
	// so it has to learn the items on the lift as they lie.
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
	// The four packed items lie at 1000, 880, 760 and 640, so 880 points at number 1. The state
	// has to be filled first, since it is handed on to the use.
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
	// Even at this speed the ring keeps one entry, which the single pick-up below needs.
	EXPECT_EQ(Line.GetChain()->GetItemRemovals().MaxItems, 1);

	PickOff(Line, 1);
	Line.Source->MaxGiven = 1;
	Advance(2.0);
	EXPECT_TRUE(Shows(Client, Line));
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
			// Only items with the mesh of number 0 are counted, which is why 2 are expected below
			// although five lie on the belt. Static mobility tells the frozen ones from the rest.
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

	// This pick-up falls into a time when the ring does not record, so the client can be right
	// again only if it gets the items anew.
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
	// The server moves on as well while the client runs at three times its speed, so the gap
	// shrinks by 2 each second: from -4 to -2 after one second, and to 0 after two.
	EXPECT_NEAR(GetLead(), -2.0, 0.5);
	Advance(2.0);
	EXPECT_NEAR(GetLead(), 0.0, 0.2);

	// Without news it runs on for half a second, and then stands still until the server has passed it.
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	Advance(3.0);
	EXPECT_TRUE(Clock->IsUnusuallyLargeTickDelta());
	// This compares with the client's own copy of the server's time, which stopped with the news.
	// The server's real clock has meanwhile run on.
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
