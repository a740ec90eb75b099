/*
 * Checks that inventories and conditional properties on a server reach its clients, and that they
 * reach just those they concern. Most tests open a server and clients, change the server's copy,
 * advance time so that updates can travel, then compare the client's copy. Because updates are
 * sent on ticks, the changes made between two advances arrive merged, and several tests depend on
 * that. One test skips the network and feeds the slot serializer directly with good, cut and
 * broken bits. The line conditions are shared by the whole process, so the fixture resets them
 * before and after each test.
 */
#include "ItemFixture.h"

#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Engine/PackageMapClient.h"
#include "FindActor.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Math/RandomStream.h"
#include "Net/NetSocket.h"
#include "Replication/KRReplicationGraph.h"
#include "SeedOf.h"

class FItemReplication : public FItemFixture
{
public:
	FItemReplication()
	{
		// A test that asks for a lossy line must not pass it on to the next, even if it stops at a
		// failed assertion.
		NetSockets::SetLocalConditions(FNetLineConditions());
		// Tests change the relevancy of single boxes, which the graph asks for only under this policy.
		UKRReplicationGraph::RegisterCustomClassRepPolicy(ATestBox::StaticClass(), EClassRepPolicy::CRP_ConditionalRelevant);
	}
	virtual ~FItemReplication() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	/** The server's ends of the lines, in the order of the players. */
	static TArray<UNetConnection*> ConnectionsOf(const FTestWorld& Server)
	{
		TArray<UNetConnection*> Connections;
		for (UNetConnection* Connection : Server->GetNetDriver()->ClientConnections)
		{
			Connections.Add(Connection);
		}
		return Connections;
	}
};

TEST_F(FItemReplication, ClientsSeeTheSlotsThatConcernThem)
{
	FTestWorld& Server = Open();
	FTestWorld& Guest = OpenClient(Server);
	FTestWorld& Stranger = OpenClient(Server);
	ASSERT_TRUE(Guest.GetPlayer() && Stranger.GetPlayer());
	const TArray<UNetConnection*> Connections = ConnectionsOf(Server);
	ASSERT_EQ(Connections.Num(), 2);

	UTestInventory* Inventory = MakeInventory(Server, 8);
	ATestBox* Box = Inventory->GetOwner<ATestBox>();
	// The first client becomes the only guest. Both clients still get the actor, as the box is
	// always relevant; just the contents are held back from the second.
	Box->SetGuests({ Connections[0] });
	Inventory->SetReplicationRelevancyOwner(Box);
	Advance(0.5);
	ATestBox* Seen = FindActor<ATestBox>(Guest);
	ATestBox* Closed = FindActor<ATestBox>(Stranger);
	ASSERT_TRUE(Seen && Closed);

	const FItemClass Kinds[] = { TinOre, Clay, Lantern, Keepsake };
	FRandomStream Random(SeedOf(9));
	for (int32 Step = 0; Step < 400; ++Step)
	{
		const FItemClass Kind = Kinds[Random.RandHelper(4)];
		// The size is asked for anew in each step, because Resize may have changed it. It stays
		// between 3 and 20, so there is always an index to draw.
		const int32 Index = Random.RandHelper(Inventory->GetSizeLinear());
		// Values 0 to 6 pick one operation each and 7 to 9 fall to the default, so plain additions
		// come up three times in ten and keep the slots from running empty.
		switch (Random.RandHelper(10))
		{
		case 0: Inventory->Resize(Random.RandRange(3, 20)); break;
		// Draws a size of 0, 40 or 80, so a slot that takes nothing is among the cases.
		case 1: Inventory->AddArbitrarySlotSize(Index, Random.RandHelper(3) * 40); break;
		case 2: Inventory->SetAllowedItemOnIndex(Index, Random.RandHelper(2) ? Kind : nullptr); break;
		// Integer division: of 9 items 4 go, and of a single item none.
		case 3: Inventory->Remove(Kind, Inventory->GetNumItems(Kind) / 2); break;
		case 4: Inventory->SortInventory(); break;
		case 5: UKRInventoryLibrary::MoveInventoryItem(Inventory, Index, Inventory, Random.RandHelper(Inventory->GetSizeLinear())); break;
		case 6: Inventory->AddStack(LanternWith(Lantern, Random.GetFraction()), true); break;
		default: Inventory->AddStack(FInventoryStack(Random.RandRange(1, 90), Kind), true); break;
		}
		// Up to twenty operations share one update, so the client has to reach the right result
		// without seeing the steps between.
		if (Step % 20 == 0)
		{
			Tick();
		}
		// Compares after steps 99, 199, 299 and 399, once the line has had time to settle.
		if (Step % 100 == 99)
		{
			Advance(0.3);
			ASSERT_EQ(Contents(Seen->Inventory), Contents(Inventory)) << Step;
		}
	}
	for (int32 Index = 0; Index < Inventory->GetSizeLinear(); ++Index)
	{
		EXPECT_EQ(Seen->Inventory->GetAllowedItemOnIndex(Index), Inventory->GetAllowedItemOnIndex(Index)) << Index;
		EXPECT_EQ(Seen->Inventory->GetSlotSize(Index, Clay), Inventory->GetSlotSize(Index, Clay)) << Index;
	}
	// One dash stands for one empty slot, so the stranger has not even learned how many slots
	// there are.
	EXPECT_EQ(Contents(Closed->Inventory), TEXT("-"));

	// Whoever may look in from now on sees what is there, though nothing changes any more.
	Box->SetGuests({ Connections[1] });
	Advance(0.3);
	EXPECT_EQ(Contents(Closed->Inventory), Contents(Inventory));
	// The first client is no longer a guest. It is not told of the emptying and keeps the contents
	// it saw last, which is why they are noted here.
	const FString Before = Contents(Inventory);
	Inventory->Empty();
	Advance(0.3);
	EXPECT_TRUE(Closed->Inventory->IsEmpty());
	EXPECT_EQ(Contents(Seen->Inventory), Before);
}

TEST_F(FItemReplication, ClientsHearThatTheLastRuleOfTheSlotsIsGone)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	UTestInventory* Inventory = MakeInventory(Server, 2);
	Inventory->SetAllowedItemOnIndex(0, TinOre);
	Inventory->AddArbitrarySlotSize(1, 7);
	Advance(0.5);
	const ATestBox* Seen = FindActor<ATestBox>(Client);
	ASSERT_TRUE(Seen);
	EXPECT_EQ(Seen->Inventory->GetAllowedItemOnIndex(0), TinOre);
	EXPECT_EQ(Seen->Inventory->GetSlotSize(1, TinOre), 7);

	// Now neither slot has a rule left. The client must be told that the list is empty, since
	// hearing nothing would leave it with the old rules.
	Inventory->SetAllowedItemOnIndex(0, nullptr);
	Inventory->RemoveArbitrarySlotSize(1);
	Advance(0.5);
	EXPECT_EQ(Seen->Inventory->GetAllowedItemOnIndex(0), nullptr);
	EXPECT_EQ(Seen->Inventory->GetSlotSize(1, TinOre), Inventory->GetSlotSize(1, TinOre));
}

TEST_F(FItemReplication, ASlotThatGoesAndComesBackBetweenTwoUpdatesHasLostItsRules)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	UTestInventory* Inventory = MakeInventory(Server, 3);
	// Slot 0 keeps its rules throughout, so the list of rules does not become empty when slot 2
	// loses its own.
	for (const int32 Index : { 0, 2 })
	{
		Inventory->SetAllowedItemOnIndex(Index, TinOre);
		Inventory->AddArbitrarySlotSize(Index, 7);
	}
	Advance(0.5);
	// This extra change uses up the second full update, so the resizing below has to get through
	// as a partial one.
	Inventory->AddStack(FInventoryStack(1, TinOre)); // The first two updates send everything.
	Advance(0.5);
	const ATestBox* Seen = FindActor<ATestBox>(Client);
	ASSERT_TRUE(Seen);
	ASSERT_EQ(Seen->Inventory->GetAllowedItemOnIndex(2), TinOre);
	// No time passes between the two calls. The client sees three slots before and after, so the
	// size alone cannot tell it that slot 2 is a new one without rules.
	Inventory->Resize(2);
	Inventory->Resize(3);
	Advance(0.5);
	EXPECT_EQ(Seen->Inventory->GetAllowedItemOnIndex(2), nullptr);
	EXPECT_EQ(Seen->Inventory->GetSlotSize(2, TinOre), Inventory->GetSlotSize(2, TinOre));
}

TEST_F(FItemReplication, ClientsOnBadLinesAndLateOnesEndWithTheSameSlots)
{
	FTestWorld& Server = Open();
	UTestInventory* Inventory = MakeInventory(Server, 12);
	Inventory->AddStackToIndex(3, LanternWith(Lantern, 0.5f));
	Inventory->AddArbitrarySlotSize(5, 30);
	Inventory->SetAllowedItemOnIndex(6, Clay);
	// Set before the first client opens, so that joining has to survive the bad line as well. A
	// quarter of the packets is lost and a tenth arrives twice.
	NetSockets::SetLocalConditions({ .Delay = 0.04, .Jitter = 0.03, .Loss = 0.25, .Duplicates = 0.1, .Seed = SeedOf(1) });

	TArray<FTestWorld*> Clients = { &OpenClient(Server) };
	const FItemClass Kinds[] = { TinOre, Clay, Keepsake };
	FRandomStream Random(SeedOf(4));
	for (int32 Step = 0; Step < 300; ++Step)
	{
		const FItemClass Kind = Kinds[Random.RandHelper(3)];
		if (Random.RandHelper(2))
		{
			Inventory->AddStack(FInventoryStack(Random.RandRange(1, 60), Kind), true);
		}
		else
		{
			// Integer division again: with fewer than three items of a kind nothing is removed.
			Inventory->Remove(Kind, Inventory->GetNumItems(Kind) / 3);
		}
		// A tick after each change makes many small updates, so that lost, late and doubled ones
		// fall between others.
		Tick();
		// The second client joins halfway and has to combine a full picture with the changes that
		// keep coming.
		if (Step == 150)
		{
			Clients.Add(&OpenClient(Server));
		}
	}
	Clients.Add(&OpenClient(Server)); // for whom nothing changes any more
	// Nothing changes any more, so this time is for resending what was lost.
	Advance(5.0);
	for (FTestWorld* Client : Clients)
	{
		const ATestBox* Seen = FindActor<ATestBox>(*Client);
		ASSERT_TRUE(Seen);
		EXPECT_EQ(Contents(Seen->Inventory), Contents(Inventory));
		// The rules were set before anyone had joined, and each client must have them whenever it
		// came.
		EXPECT_EQ(Seen->Inventory->GetSlotSize(5, Clay), 30);
		EXPECT_EQ(Seen->Inventory->GetAllowedItemOnIndex(6), Clay);
	}
}

TEST_F(FItemReplication, ClientsTellTheirListenersWhatIsDifferent)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	UTestInventory* Inventory = MakeInventory(Server, 4);
	Inventory->GetOwner<ATestBox>()->SetGuests(ConnectionsOf(Server));
	Inventory->AddStack(FInventoryStack(20, TinOre));
	Inventory->AddStackToIndex(2, FInventoryStack(5, Clay));
	Advance(0.3);
	UTestInventory* Seen = FindActor<ATestBox>(Client)->Inventory;
	// Slots are written in order with a bar between them, as kind and number, or a dash for an
	// empty slot.
	ASSERT_EQ(Contents(Seen), TEXT("Tin Ore 20|-|Clay 5|-"));
	UItemListener* Listener = NewObject<UItemListener>();
	// Dynamic delegates hold their objects weakly and a local pointer does not count for the
	// garbage collector, so the root set has to keep the listener alive until the end.
	Listener->AddToRoot();
	Listener->ListenTo(Seen);

	// Lets updates arrive, then returns the events since the last call and forgets them. Some
	// calls below are made just for the wait and the clearing.
	const auto Events = [&]
	{
		Advance(0.3);
		const FString Text = FString::Join(Listener->Events, TEXT(" "));
		Listener->Events.Reset();
		return Text;
	};
	Events();
	Inventory->AddStack(FInventoryStack(3, TinOre));
	EXPECT_EQ(Events(), TEXT("+3 Tin Ore #0"));
	Inventory->RemoveAllFromIndex(0);
	Inventory->AddStackToIndex(0, FInventoryStack(4, Clay));
	// Slot 0 held 20 + 3 = 23 Tin Ore. Both changes arrive in one update, and as the kind differs
	// the client reports the whole old stack as removed before the new one as added.
	EXPECT_EQ(Events(), TEXT("-23 Tin Ore #0 +4 Clay #0"));
	Inventory->Resize(2);
	// Slot 2 takes its 5 Clay with it. Slot 3 was empty and goes without an event of its own.
	EXPECT_EQ(Events(), TEXT("4>2 -5 Clay #2"));
	Inventory->Resize(3);
	EXPECT_EQ(Events(), TEXT("2>3 #2"));
	Inventory->SetAllowedItemOnIndex(1, Clay);
	Inventory->AddArbitrarySlotSize(2, 9);
	// A changed rule counts as an update of its slot, though no items moved.
	EXPECT_EQ(Events(), TEXT("#1 #2"));

	// A client asks; it cannot change anything by itself.
	Inventory->GetOwner()->SetOwner(Server->GetFirstPlayerController());
	// Fills slot 2 up to the size of 9 it was given. Then both rules are lifted, so the sorting
	// below starts from Clay 4, an empty slot and Tin Ore 9 with no rule in its way.
	Inventory->AddStackToIndex(2, FInventoryStack(9, TinOre));
	Inventory->RemoveArbitrarySlotSize(2);
	Inventory->SetAllowedItemOnIndex(1, nullptr);
	Advance(2.0);
	Events();
	// Returns 0, and the server still has 4 Clay afterwards. The sorting does take effect, but on
	// the server, from where the new order comes back.
	EXPECT_EQ(Seen->AddStack(FInventoryStack(1, Clay)), 0);
	Seen->SortInventory();
	Events();
	EXPECT_EQ(Contents(Inventory), TEXT("Clay 4|Tin Ore 9|-"));
	EXPECT_EQ(Contents(Seen), Contents(Inventory));
	Listener->RemoveFromRoot();
}

/** A client may unload a kind of item that the server still has, as often as it likes. */
TEST_F(FItemReplication, UnloadedKindsComeBackByTheirNumber)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	UTestInventory* Inventory = MakeInventory(Server, 1);
	FItemClass Gas = LoadClass<UKRItemDescriptor>(nullptr, TEXT("/Game/Items/Desc_MarshGas.Desc_MarshGas_C"));
	Inventory->AddStack(FInventoryStack(5, Gas));
	Advance(0.3);
	ASSERT_EQ(Contents(FindActor<ATestBox>(Client)->Inventory), TEXT("Marsh Gas 5"));
	// Taken while the class is surely loaded; from here on the test uses the number instead of the
	// class.
	const FNetworkGUID Number = Server->GetNetDriver()->GuidCache->GetNetGUID(Gas.Get());
	// Takes the class out of the slots on both sides, so that the inventories no longer hold on to
	// it when garbage is collected.
	Inventory->Empty();
	Advance(0.3);
	for (int32 Round = 0; Round < 3; ++Round)
	{
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		EXPECT_TRUE(Client->GetNetDriver()->GuidCache->GetObjectFromNetGUID(Number)) << Round;
	}
}

/** Knows objects by their address. */
static FNetDeltaSerializeInfo MakeInfo(FBitWriter* Writer, FBitReader* Reader)
{
	// Callers pass either a writer or a reader and null for the other, which is how the serializer
	// knows its direction.
	FNetDeltaSerializeInfo Info;
	Info.Writer = Writer;
	Info.Reader = Reader;
	return Info;
}

// Writes an object reference as its raw pointer, which needs no package map but can be read back
// only in the same process. The using line brings back the other overloads of the operator, which
// the override would hide.
class FAddressWriter : public FNetBitWriter
{
public:
	using FNetBitWriter::FNetBitWriter;
	using FArchive::operator<<;
	virtual FArchive& operator<<(UObject*& Value) override
	{
		Serialize(&Value, sizeof(Value));
		return *this;
	}
};

// The counterpart of FAddressWriter; it has to read exactly as many bytes as that one writes.
class FAddressReader : public FNetBitReader
{
public:
	using FNetBitReader::FNetBitReader;
	using FArchive::operator<<;
	virtual FArchive& operator<<(UObject*& Value) override
	{
		Serialize(&Value, sizeof(Value));
		return *this;
	}
};

TEST_F(FItemReplication, SlotsAreSmallAndBrokenOnesAreRefused)
{
	// The last slot names Clay but holds none, so it is written as empty and Clay is not listed as
	// a kind. That makes 32 + 32 + 64 + 34 + 16 = 178 bits, which fit into the writer's 256.
	TArray<FInventoryStack> Slots = { FInventoryStack(50, TinOre), FInventoryStack(), FInventoryStack(20, TinOre), FInventoryStack(0, Clay) };
	FAddressWriter Writer(nullptr, 256);
	FNetDeltaSerializeInfo WriteInfo = MakeInfo(&Writer, nullptr);
	EXPECT_TRUE(UKRInventoryComponent::NetDeltaSerializeInventoryStacksFast(nullptr, &Slots, WriteInfo));
	// Two counts, one kind; two bytes and a bit for a full slot, a byte for an empty one.
	EXPECT_EQ(Writer.GetNumBits(), 32 + 32 + 64 + 2 * 17 + 2 * 8);

	// Succeeds only if the serializer accepts the data and the reader did not run past the end.
	const auto Read = [&](const TArray<uint8>& Bytes, int64 NumBits, TArray<FInventoryStack>& Out)
	{
		FAddressReader Reader(nullptr, Bytes.GetData(), NumBits);
		FNetDeltaSerializeInfo Info = MakeInfo(nullptr, &Reader);
		return UKRInventoryComponent::NetDeltaSerializeInventoryStacksFast(nullptr, &Out, Info) && !Reader.IsError();
	};
	// 178 bits take 23 bytes, the last of them partly used, so the exact number of bits is handed
	// over separately.
	const TArray<uint8> Bytes(Writer.GetData(), int32(Writer.GetNumBytes()));
	TArray<FInventoryStack> Copy = { LanternWith(Lantern, 1.f) }; // its state goes
	EXPECT_TRUE(Read(Bytes, Writer.GetNumBits(), Copy));
	ASSERT_EQ(Copy.Num(), 4);
	EXPECT_EQ(Copy[0].Item.ItemClass, TinOre);
	EXPECT_EQ(Copy[0].NumItems, 50);
	EXPECT_FALSE(Copy[0].Item.HasState());
	EXPECT_EQ(Copy[2].NumItems, 20);
	EXPECT_FALSE(Copy[3].Item.IsValid());

	// Tries each length from 0 to 177 bits; wherever the data is cut, reading must fail.
	for (int64 NumBits = 0; NumBits < Writer.GetNumBits(); ++NumBits)
	{
		EXPECT_FALSE(Read(Bytes, NumBits, Copy)) << NumBits;
	}
	// The number of slots is in the first four bytes. A negative count and two far larger than the
	// data must be refused.
	for (const int32 NumSlots : { -1, MAX_int32, 1 << 20 })
	{
		TArray<uint8> Broken = Bytes;
		FMemory::Memcpy(Broken.GetData(), &NumSlots, 4);
		EXPECT_FALSE(Read(Broken, Writer.GetNumBits(), Copy)) << NumSlots;
	}
	TArray<uint8> Broken = Bytes;
	// The two counts and the kind take 4 + 4 + 8 = 16 bytes, so byte 16 starts the first slot. The
	// index of its kind sits above the lowest bit, hence the shift.
	Broken[16] = 9 << 1; // a kind that is not in the list
	EXPECT_FALSE(Read(Broken, Writer.GetNumBits(), Copy));
}

TEST_F(FItemReplication, ConditionalPropertiesOfAllKindsArrive)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	ATestMachine* Machine = Server->SpawnActor<ATestMachine>();
	ATestBox* Later = Server->SpawnActor<ATestBox>();
	// Keeps this actor away from the client for now, so that a reference to it cannot be resolved
	// there.
	Later->bAlwaysRelevant = false;
	Later->bOnlyRelevantToOwner = true; // and it has none
	const auto Mark = [Machine](std::initializer_list<const TCHAR*> Names)
	{
		for (const TCHAR* Name : Names)
		{
			Machine->mPropertyReplicator.MarkPropertyDirty(Name);
		}
	};
	// Neither value is marked dirty. Speed still arrives, because a new client gets the current
	// values with its first update, while Secret is held back by the closed machine.
	Machine->Speed = 2.f;
	Machine->Secret = 7;
	Advance(0.3);
	ATestMachine* Seen = FindActor<ATestMachine>(Client);
	ASSERT_TRUE(Seen);
	EXPECT_EQ(Seen->Speed, 2.f);
	EXPECT_EQ(Seen->Secret, 0);
	EXPECT_EQ(Seen->OldSpeeds[0], 1.f);

	Machine->Place = FVector(1.5, -2.25, 1e6);
	Machine->Text = TEXT("Grüße");
	Machine->Pair = { TEXT("Valve"), { 1, 2 } };
	Machine->Numbers = { 5, 6, 7 };
	Machine->Pairs = { { TEXT("A"), { 1 } }, { TEXT("B"), {} } };
	Machine->Names = { TEXT("Left"), TEXT("Right") };
	Machine->Fast.Items.SetNum(2);
	Machine->Fast.Items[1].Value = 8;
	Machine->Fast.MarkArrayDirty();
	// The machine refers to itself, so the client should find its own copy and not the server's
	// object.
	Machine->Friend = Machine;
	Advance(0.2);
	EXPECT_EQ(Seen->Text, TEXT("")); // nobody has marked it
	// Secret is marked as well, but a mark does not override relevancy, and it stays 0 on the
	// client.
	Mark({ TEXT("Place"), TEXT("Text"), TEXT("Pair"), TEXT("Numbers"), TEXT("Pairs"), TEXT("Names"), TEXT("Fast"), TEXT("Friend"), TEXT("Secret") });
	Advance(0.3);
	EXPECT_EQ(Seen->Place, Machine->Place);
	EXPECT_EQ(Seen->Text, Machine->Text);
	EXPECT_EQ(Seen->Pair.Name, Machine->Pair.Name);
	EXPECT_EQ(Seen->Pair.Numbers, Machine->Pair.Numbers);
	EXPECT_EQ(Seen->Numbers, Machine->Numbers);
	ASSERT_EQ(Seen->Pairs.Num(), 2);
	EXPECT_EQ(Seen->Pairs[1].Name, TEXT("B"));
	EXPECT_EQ(Seen->Names, Machine->Names);
	ASSERT_EQ(Seen->Fast.Items.Num(), 2);
	EXPECT_EQ(Seen->Fast.Items[1].Value, 8);
	EXPECT_EQ(Seen->Friend, Seen);
	EXPECT_GT(Seen->NumFriendNotifies, 0);
	EXPECT_EQ(Seen->Secret, 0);

	// Shrinks the array from three elements to one and the fast array from two to one, so the
	// client also has to drop what is gone.
	Machine->Numbers = { 1 };
	Machine->Fast.Items.RemoveAt(0);
	Machine->Fast.MarkArrayDirty();
	// Open first, then invalidate, so that the next answer is worked out from the new state.
	// Secret now arrives without being marked again.
	Machine->bIsOpen = true;
	Machine->mPropertyReplicator.InvalidateRelevantPropertiesCache();
	Mark({ TEXT("Numbers"), TEXT("Fast") });
	const int32 NumSpeeds = Seen->OldSpeeds.Num();
	Advance(0.3);
	EXPECT_EQ(Seen->Numbers, Machine->Numbers);
	EXPECT_EQ(Seen->Fast.Items.Num(), 1);
	EXPECT_EQ(Seen->Secret, 7);
	EXPECT_EQ(Seen->OldSpeeds.Num(), NumSpeeds); // not sent again

	// An object that the client does not have yet is put in when it comes.
	Machine->Friend = Later;
	Mark({ TEXT("Friend") });
	Advance(0.3);
	EXPECT_FALSE(Seen->Friend);
	// Friend is not marked again; the reference sent earlier has to fill itself in once the box
	// reaches the client.
	Later->bAlwaysRelevant = true;
	Advance(0.5);
	EXPECT_TRUE(FindActor<ATestBox>(Client));
	EXPECT_EQ(Seen->Friend, FindActor<ATestBox>(Client));
}
