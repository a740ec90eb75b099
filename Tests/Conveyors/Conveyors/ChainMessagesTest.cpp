// What clients and the server send each other about chains: the requests for segments and items, the responses and the deltas.

#include "ChainReplicationFixture.h"
#include "Conveyors/KRConveyorChainSubsystem.h"
#include "Engine/NetDriver.h"

#include <algorithm>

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
