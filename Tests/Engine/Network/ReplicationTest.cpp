/*
 * Runs a server world and its client worlds in one process and checks that what changes in the
 * server's actors shows in their copies. A test opens the server, joins clients, writes to an
 * actor, lets time advance and looks the copy up in the client's world. Notifies and calls are
 * read from FNetEvents, a log shared by both sides in which a prefix tells them apart; tests with
 * several steps reset it before the step they count. Line conditions are shared too: set before
 * Join they also spoil the joining, set later only what follows.
 */
#include "NetFixture.h"

#include "Async/ParallelFor.h"
#include "Engine/NetConnection.h"
#include "GameFramework/GameStateBase.h"
#include "Net/Core/PushModel/PushModel.h"
#include "SeedOf.h"

using FReplication = FNetFixture;

TEST_F(FReplication, PlayerJoinsAndWorldsBeginPlay)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ASSERT_TRUE(Client.GetPlayer());
	// The controller is there once the join is done; game state, pawn and player state are actors
	// of their own and get half a second to follow.
	Advance(0.5);
	EXPECT_EQ(Client->GetNetMode(), NM_Client);
	EXPECT_TRUE(Client->GetGameState());
	EXPECT_TRUE(Client->HasBegunPlay());
	EXPECT_TRUE(Client.GetPlayer()->GetPawn());
	EXPECT_TRUE(Client.GetPlayer()->PlayerState);
	EXPECT_NEAR(Client->GetGameState()->GetServerWorldTimeSeconds(), Server->GetTimeSeconds(), 0.2);
}

TEST_F(FReplication, InitialValuesComeBeforePlayBegins)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ASSERT_TRUE(Client.GetPlayer());
	FNetEvents::Events.Reset();

	FActorSpawnParameters Params;
	// Deferring leaves the actor unfinished until FinishSpawning, so the values below are in place
	// before it begins play, at the server too.
	Params.bDeferConstruction = true;
	// Each coordinate is a multiple of an eighth, which binary floating point holds exactly, so
	// the location is compared with EXPECT_EQ while the rotation gets a tolerance.
	ANetActor* Actor = Server->SpawnActor<ANetActor>(ANetActor::StaticClass(), FVector(10.25, -3.0, 1e6 + 0.125), FRotator(0.0, 45.0, 0.0), Params);
	Actor->Number = 40;
	Actor->Text = TEXT("Grüße");
	Actor->Place = FVector(1.5, 2.25, -1e5);
	// The third value of a pair is its Secret. It is 9 here and must be 0 in the copy, yet the
	// pairs are expected to be equal, so their comparison has to leave it out.
	Actor->Pairs = { { TEXT("A"), { 1, 2, 3 }, 9 }, { TEXT("B"), {}, 9 } };
	Actor->Class = ANetPushActor::StaticClass();
	// A reference to itself must become a reference to the copy, which the client is only just
	// making when it reads this.
	Actor->Friend = Actor;
	Actor->Row[1] = 5;
	Actor->OnlyAtFirst = 11;
	Actor->Component->Charge = 80;
	Actor->FinishSpawning(Actor->GetActorTransform(), true);
	Advance(0.2);

	ANetActor* Copy = Find<ANetActor>(Client);
	ASSERT_TRUE(Copy);
	EXPECT_EQ(Copy->Number, 40);
	EXPECT_EQ(Copy->Text, TEXT("Grüße"));
	EXPECT_EQ(Copy->Place, FVector(1.5, 2.25, -1e5));
	EXPECT_EQ(Copy->GetActorLocation(), Actor->GetActorLocation());
	EXPECT_TRUE(Copy->GetActorRotation().Equals(Actor->GetActorRotation()));
	EXPECT_EQ(Copy->Pairs, Actor->Pairs);
	EXPECT_EQ(Copy->Pairs[0].Secret, 0);
	EXPECT_EQ(Copy->Class, Actor->Class);
	EXPECT_EQ(Copy->Friend, Copy);
	EXPECT_EQ(Copy->Row[1], 5);
	EXPECT_EQ(Copy->OnlyAtFirst, 11);
	EXPECT_EQ(Copy->GetLocalRole(), ROLE_SimulatedProxy);
	EXPECT_EQ(Copy->GetRemoteRole(), ROLE_Authority);

	// Values, notifies with what was before, then play; and nothing of it at the server.
	EXPECT_EQ(FNetEvents::Count(TEXT("server: number")), 0);
	// Find gives a position in the log, so comparing two results checks their order. The entry has
	// the default 7 as the old value, and the new text in it shows that Text was already set when
	// the notify for Number ran.
	const int32 Notified = FNetEvents::Find(TEXT("client: number 7 to 40 with text Grüße"));
	EXPECT_GE(Notified, 0);
	EXPECT_GT(FNetEvents::Find(TEXT("client: begins with 40")), Notified);
	EXPECT_GE(FNetEvents::Find(TEXT("client: component begins with 80")), 0);
}

TEST_F(FReplication, ChangesGoWhereTheirConditionsHold)
{
	FTestWorld& Server = Open();
	FTestWorld& Owner = Join(Server);
	FTestWorld& Other = Join(Server);
	ASSERT_TRUE(Owner.GetPlayer() && Other.GetPlayer());
	// Owner joined first, so this is his controller; swapping the two joins would give the actor
	// to the other client.
	APlayerController* Controller = Server->GetFirstPlayerController();

	FActorSpawnParameters Params;
	Params.Owner = Controller;
	ANetActor* Actor = Server->SpawnActor<ANetActor>(Params);
	Advance(0.2);
	ANetActor* Owned = Find<ANetActor>(Owner);
	ANetActor* Seen = Find<ANetActor>(Other);
	ASSERT_TRUE(Owned && Seen);
	EXPECT_EQ(Owned->GetOwner(), Owner.GetPlayer());
	EXPECT_EQ(Seen->GetOwner(), nullptr);

	// Both clients know the actor by now, so what follows are later changes. That is why
	// OnlyAtFirst must stay 0; Switched stays behind because bSendSwitched is not set, and Pushed
	// because nothing has marked it dirty.
	FNetEvents::Events.Reset();
	Actor->Number = 1;
	Actor->Text = TEXT("one");
	Actor->OnlyAtFirst = 2;
	Actor->OnlyForOwner = 3;
	Actor->NotForOwner = 4;
	Actor->Switched = 5;
	Actor->Pushed = 6;
	Actor->Component->Charge = 7;
	Advance(0.2);
	EXPECT_EQ(Owned->Number, 1);
	EXPECT_EQ(Owned->OnlyAtFirst, 0);
	EXPECT_EQ(Owned->OnlyForOwner, 3);
	EXPECT_EQ(Seen->OnlyForOwner, 0);
	EXPECT_EQ(Owned->NotForOwner, 0);
	EXPECT_EQ(Seen->NotForOwner, 4);
	EXPECT_EQ(Seen->Switched, 0);
	EXPECT_EQ(Seen->Pushed, 0);
	EXPECT_EQ(Seen->Component->Charge, 7);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: number 7 to 1 with text one")), 2);
	EXPECT_EQ(FNetEvents::Count(TEXT("server:")), 0);

	// No replicated number is written in this step. Switched, Pushed and NotForOwner got their
	// values earlier and become due only now, through the switch, the mark and the loss of the
	// owner, so looking for freshly changed values would not find them.
	Actor->bSendSwitched = true;
	Actor->SetOwner(nullptr);
	MARK_PROPERTY_DIRTY_FROM_NAME(ANetActor, Pushed, Actor);
	Advance(0.2);
	EXPECT_EQ(Seen->Switched, 5);
	EXPECT_EQ(Seen->Pushed, 6);
	EXPECT_EQ(Owned->NotForOwner, 4) << "what concerns him now was not sent";
	EXPECT_EQ(Owned->GetOwner(), nullptr);
}

TEST_F(FReplication, PartsComeChangeCallAndGo)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	FActorSpawnParameters Params;
	// A client can call the server only through an actor that its own connection owns, so
	// Server_Raise below needs this owner.
	Params.Owner = Server->GetFirstPlayerController();
	ANetActor* Actor = Server->SpawnActor<ANetActor>(Params);
	UNetPart* Part = Actor->AddPart(3);
	Advance(0.2);
	ANetActor* Copy = Find<ANetActor>(Client);
	ASSERT_TRUE(Copy);
	ASSERT_EQ(Copy->Parts.Num(), 1);
	UNetPart* CopyPart = Copy->Parts[0];
	ASSERT_TRUE(CopyPart);
	EXPECT_EQ(CopyPart->Level, 3);
	EXPECT_EQ(CopyPart->GetOuter(), Copy);

	// The server adds 2 to its own 3, and the client must then show 5 as well; the 0.2 seconds
	// cover the way there and back.
	CopyPart->Server_Raise(2);
	Advance(0.2);
	EXPECT_EQ(Part->Level, 5);
	EXPECT_EQ(CopyPart->Level, 5);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: raised to 5")), 1);

	// One that joins later, and a component that only the server made.
	UNetPart* Second = Actor->AddPart(8);
	UNetComponent* Component = NewObject<UNetComponent>(Actor);
	// The client's component must begin play with 12 already in it, so the charge is set before
	// the component is registered and can be sent.
	Component->Charge = 12;
	Component->RegisterComponent();
	Advance(0.2);
	ASSERT_EQ(Copy->Parts.Num(), 2);
	ASSERT_TRUE(Copy->Parts[1]);
	EXPECT_EQ(Copy->Parts[1]->Level, 8);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: component begins with 12")), 1);

	// Held weakly, since the client's part is to be destroyed and may be collected while time
	// advances; a plain pointer could not tell.
	TWeakObjectPtr<UNetPart> Gone = Copy->Parts[1].Get();
	Actor->Parts.Remove(Second);
	Second->MarkAsGarbage();
	Component->DestroyComponent();
	Advance(1.0);
	EXPECT_FALSE(Gone.IsValid());
	TArray<UNetComponent*> Components;
	Copy->GetComponents(Components);
	// The one that remains is the component the actor has from the start.
	EXPECT_EQ(Components.Num(), 1);
}

TEST_F(FReplication, ReferencesAreFilledInWhenTheirObjectsArrive)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ANetActor* Actor = Server->SpawnActor<ANetActor>();
	ANetPushActor* Far = Server->SpawnActor<ANetPushActor>(FVector(1e7, 0, 0), FRotator::ZeroRotator);
	// Far is too distant to be sent, so the client gets two references to an actor it does not
	// have and must show null for both.
	Actor->Friend = Far;
	Actor->Items.Items.AddDefaulted();
	Actor->Items.Items[0].Value = 4;
	Actor->Items.Items[0].Target = Far;
	Actor->Items.MarkItemDirty(Actor->Items.Items[0]);
	Advance(1.0);
	ANetActor* Copy = Find<ANetActor>(Client);
	ASSERT_TRUE(Copy);
	EXPECT_EQ(Copy->Friend, nullptr);
	ASSERT_EQ(Copy->Items.Items.Num(), 1);
	EXPECT_EQ(Copy->Items.Items[0].Target, nullptr);
	EXPECT_FALSE(Find<ANetPushActor>(Client));

	FNetEvents::Events.Reset();
	// Actor itself is not touched again. When Far arrives, the client has to fill in the
	// references it could not resolve before and run their notifies, once each, although no new
	// value for them was written.
	Far->bAlwaysRelevant = true;
	Advance(1.0);
	ASSERT_TRUE(Find<ANetPushActor>(Client));
	EXPECT_EQ(Copy->Friend, Find<ANetPushActor>(Client));
	EXPECT_EQ(Copy->Items.Items[0].Target, Find<ANetPushActor>(Client));
	EXPECT_EQ(FNetEvents::Count(TEXT("client: friend 1")), 1);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: item 4")), 1);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: items 1")), 1);
}

TEST_F(FReplication, ReferencesToAnActorThatReturnsAreToItsNewCopy)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ANetActor* const Actor = Server->SpawnActor<ANetActor>();
	ANetPushActor* const Guest = Server->SpawnActor<ANetPushActor>();
	Actor->Friend = Guest;
	Actor->Parts = { Guest->OwnPart };
	// The guest arrives, goes and returns as a new object at the client. Friend and Parts are not
	// written meanwhile, so the references must follow without any change at the server.
	for (const bool bIsNear : { true, false, true })
	{
		Guest->SetActorLocation(FVector(bIsNear ? 0 : 1e7, 0, 0));
		ASSERT_TRUE(AdvanceUntil([&] { return (Find<ANetPushActor>(Client) != nullptr) == bIsNear; }));
		Advance(1.0);
		const ANetActor* const Copy = Find<ANetActor>(Client);
		const ANetPushActor* const Seen = Find<ANetPushActor>(Client);
		ASSERT_EQ(Copy->Parts.Num(), 1);
		// Once the guest has gone, the copy may hold null or a pointer to a destroyed object; both
		// count as null here.
		EXPECT_EQ(IsValid(Copy->Friend) ? Copy->Friend : nullptr, Seen);
		EXPECT_EQ(IsValid(Copy->Parts[0]) ? Copy->Parts[0] : nullptr, Seen ? Seen->OwnPart : nullptr);
	}
}

TEST_F(FReplication, FastArraysAndCustomDeltasSendDifferences)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ANetActor* Actor = Server->SpawnActor<ANetActor>();
	for (int32 Index = 0; Index < 100; ++Index)
	{
		Actor->Items.Items.AddDefaulted_GetRef().Value = Index;
		Actor->Items.MarkItemDirty(Actor->Items.Items.Last());
	}
	Actor->Counter.Value = 5;
	Advance(0.2);
	ANetActor* Copy = Find<ANetActor>(Client);
	ASSERT_TRUE(Copy);
	ASSERT_EQ(Copy->Items.Items.Num(), 100);
	EXPECT_EQ(Copy->Counter.Value, 5);

	// Leaves 80 of the 100 items, those with the values 0 to 9 and 30 to 99. A removed item cannot
	// be marked itself, so the array is marked instead.
	Actor->Items.Items.RemoveAt(10, 20);
	Actor->Items.MarkArrayDirty();
	Actor->Items.Items[3].Value = 333;
	// Falls under the same mark as Value, yet it must stay 0 in the copy, because Secret is not
	// replicated.
	Actor->Items.Items[3].Secret = 1;
	Actor->Items.MarkItemDirty(Actor->Items.Items[3]);
	Actor->Counter.Value = 9;
	Advance(0.2);
	ASSERT_EQ(Copy->Items.Items.Num(), 80);
	TArray<int32> Expected, Values;
	for (const FNetItem& Item : Actor->Items.Items)
	{
		Expected.Add(Item.Value);
	}
	for (const FNetItem& Item : Copy->Items.Items)
	{
		Values.Add(Item.Value);
		EXPECT_EQ(Item.Secret, 0);
	}
	Expected.Sort();
	Values.Sort();
	EXPECT_EQ(Values, Expected);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: item 333")), 1);
	EXPECT_EQ(Copy->Counter.Value, 9);
}

TEST_F(FReplication, ActorsSleepWakeVanishAndAreTornOff)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ANetActor* Actor = Server->SpawnActor<ANetActor>();
	Actor->SetNetDormancy(DORM_DormantAll);
	Advance(0.2);
	ANetActor* Copy = Find<ANetActor>(Client);
	ASSERT_TRUE(Copy) << "a sleeping actor is not told at all";
	Advance(0.5);
	// Changes to a sleeping actor are held back, so the copy keeps the default 7. A flush sends
	// the state once and lets the actor sleep on: the 1 arrives, but the 2 written afterwards has
	// to wait for DORM_Awake.
	Actor->Number = 1;
	Advance(1.0);
	EXPECT_EQ(Copy->Number, 7);
	Actor->FlushNetDormancy();
	Advance(0.2);
	EXPECT_EQ(Copy->Number, 1);
	Actor->Number = 2;
	Advance(1.0);
	EXPECT_EQ(Copy->Number, 1);
	Actor->SetNetDormancy(DORM_Awake);
	Advance(0.2);
	EXPECT_EQ(Copy->Number, 2);

	// Out of sight it goes after a while, and comes back with what it is then.
	Actor->bAlwaysRelevant = false;
	// The actor has no owner, so it is now relevant to nobody. Seven seconds let the server's
	// relevancy timeout run out before the copy is checked.
	Actor->bOnlyRelevantToOwner = true;
	Advance(7.0);
	EXPECT_FALSE(IsValid(Copy));
	Actor->Number = 3;
	Actor->bAlwaysRelevant = true;
	Advance(1.0);
	Copy = Find<ANetActor>(Client);
	ASSERT_TRUE(Copy);
	EXPECT_EQ(Copy->Number, 3);

	FNetEvents::Events.Reset();
	// Written just before TearOff, the last value must still arrive. From then on the copy has
	// authority over itself, so destroying the server's actor leaves it alone.
	Actor->Number = 4;
	Actor->TearOff();
	Advance(1.0);
	EXPECT_TRUE(Copy->HasAuthority());
	EXPECT_EQ(Copy->Number, 4);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: torn off")), 1);
	Actor->Destroy();
	Advance(1.0);
	EXPECT_TRUE(IsValid(Copy));

	ANetActor* Second = Server->SpawnActor<ANetActor>();
	// The torn-off copy would otherwise stay in the world, where Find could return it instead of
	// the copy of Second.
	Copy->Destroy();
	Advance(0.2);
	Copy = Find<ANetActor>(Client);
	ASSERT_TRUE(Copy);
	Second->Destroy();
	Advance(0.2);
	EXPECT_FALSE(IsValid(Copy));
	// Counted since the last reset: one channel closes with the tear-off, another when Second is
	// destroyed.
	EXPECT_GE(FNetEvents::Count(TEXT("channel closed")), 2);
}

/** Describes the arrays of an actor, without what is not replicated. An actor is named by its text, which is the same on both sides. */
static FString DescribeArrays(const ANetActor& Actor)
{
	// Null, a destroyed actor and an actor of another class all give "nobody", so a stale pointer
	// on one side equals a null on the other.
	const auto Describe = [](const AActor* Other)
	{
		const ANetActor* const Friend = Cast<ANetActor>(Other);
		return IsValid(Friend) ? Friend->Text : FString(TEXT("nobody"));
	};
	FString Result;
	for (const FNetPair& Pair : Actor.Pairs)
	{
		Result += Pair.Name.ToString() + TEXT(":");
		for (const int32 Number : Pair.Numbers)
		{
			Result += FString::Printf(TEXT(" %d"), Number);
		}
		for (const AActor* Friend : Pair.Friends)
		{
			Result += TEXT(" ") + Describe(Friend);
		}
		Result += TEXT("\n");
	}
	TArray<FString> Items; // A fast array has another order on each side.
	for (const FNetItem& Item : Actor.Items.Items)
	{
		Items.Add(FString::Printf(TEXT("%d %s"), Item.Value, *Describe(Item.Target)));
	}
	Items.Sort();
	return Result + FString::Join(Items, TEXT(", "));
}

TEST_F(FReplication, ArraysAreThoseOfTheServerWhateverHasChangedAndWasLost)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	FRandomStream Random(SeedOf(9));
	ANetActor* const Actor = Server->SpawnActor<ANetActor>();
	// Friends, pairs and items all draw from this counter, so no two of them share a number and a
	// mix-up shows in the description.
	int32 NumMade = 0;
	const auto MakeFriend = [&]
	{
		ANetActor* const Friend = Server->SpawnActor<ANetActor>();
		Friend->Text = FString::Printf(TEXT("Friend%d"), ++NumMade);
		return Friend;
	};
	TArray<TWeakObjectPtr<ANetActor>> Friends = { MakeFriend(), MakeFriend(), MakeFriend() };
	const auto PickFriend = [&] { return Friends[Random.RandHelper(Friends.Num())].Get(); };
	Actor->Text = TEXT("Actor");
	Advance(0.5);
	ANetActor* Copy = nullptr;
	for (TActorIterator<ANetActor> It(Client); It; ++It)
	{
		// The friends are of the same class, so Find could return one of them; the text tells them
		// apart.
		Copy = It->Text == Actor->Text ? *It : Copy;
	}
	ASSERT_TRUE(Copy);

	const auto Change = [&]
	{
		TArray<FNetPair>& Pairs = Actor->Pairs;
		TArray<FNetItem>& Items = Actor->Items.Items;
		// An empty array yields index 0. The cases below then insert at 0, remove nothing or do
		// nothing.
		const int32 Pair = Random.RandHelper(FMath::Max(Pairs.Num(), 1)), Item = Random.RandHelper(FMath::Max(Items.Num(), 1));
		switch (Random.RandHelper(10))
		{
		case 0:
		case 1: Pairs.Insert({ FName(TEXT("Pair"), ++NumMade), { NumMade }, 1, { PickFriend() } }, Pairs.IsEmpty() ? 0 : Pair); break;
		case 2: Pairs.RemoveAt(Pair, Pairs.IsEmpty() ? 0 : 1); break;
		// Drops the second half at once: of five pairs, two stay.
		case 3: Pairs.SetNum(Pairs.Num() / 2); break;
		case 4:
			if (!Pairs.IsEmpty())
			{
				// Leaves 0 to 4 numbers and 0 to 2 friends, so the inner arrays shrink, empty or
				// grow, with zeros and null references in the new places.
				Pairs[Pair].Numbers.SetNumZeroed(Random.RandHelper(5));
				Pairs[Pair].Friends.SetNum(Random.RandHelper(3));
			}
			break;
		case 5:
			if (!Pairs.IsEmpty())
			{
				// Inserting at the front moves the friends already there to new indices, so one
				// insertion changes the whole inner array.
				Pairs[Pair].Friends.Insert(PickFriend(), 0);
			}
			break;
		case 6:
		case 7:
			Items.AddDefaulted_GetRef().Value = ++NumMade;
			Items.Last().Target = PickFriend();
			Actor->Items.MarkItemDirty(Items.Last());
			break;
		case 8:
			if (!Items.IsEmpty())
			{
				Items.RemoveAt(Item);
				Actor->Items.MarkArrayDirty();
			}
			break;
		case 9: // A friend that has just been made arrives before or after those who know him.
			// Only the entry to pick from is replaced. The old friend stays in the world, and
			// pairs and items may still refer to it.
			Friends[Random.RandHelper(Friends.Num())] = MakeFriend();
			break;
		}
	};
	for (int32 Round = 0; Round < 30; ++Round)
	{
		// Twelve changes are made under loss, then the line is healed and the sides are compared.
		// The arrays are not cleared between rounds, so each round builds on what the one before
		// has left.
		NetSockets::SetLocalConditions({ .Delay = 0.02, .Jitter = 0.05, .Loss = 0.4, .Seed = SeedOf(Round) });
		for (int32 Count = 0; Count < 12; ++Count)
		{
			Change();
			Advance(Random.FRandRange(0.0, 0.1));
		}
		NetSockets::SetLocalConditions({});
		Advance(1.0);
		// The result is not checked here, since the assertion below prints both descriptions if
		// they still differ.
		AdvanceUntil([&] { return DescribeArrays(*Copy) == DescribeArrays(*Actor); }, 3.0); // What was lost many times waits a little longer.
		ASSERT_EQ(DescribeArrays(*Copy), DescribeArrays(*Actor)) << "in round " << Round;
	}
}

TEST_F(FReplication, ANewOwnerGetsWhatIsHisOverABadLine)
{
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Loss = 0.4, .Seed = SeedOf(6) });
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	for (int32 Index = 0; Index < 20; ++Index)
	{
		// Without an owner the 3 is not sent to the client. Later only the owner changes, not the
		// value, so the new condition alone must cause it to be sent, even when the packet that
		// carries it is lost.
		Server->SpawnActor<ANetActor>()->OnlyForOwner = 3;
	}
	Advance(3.0);
	for (TActorIterator<ANetActor> It(Server); It; ++It)
	{
		It->SetOwner(Server->GetFirstPlayerController());
		Advance(0.1);
	}
	Advance(3.0);
	int32 Num = 0;
	for (TActorIterator<ANetActor> It(Client); It; ++It, ++Num)
	{
		EXPECT_EQ(It->OnlyForOwner, 3);
	}
	EXPECT_EQ(Num, 20);
}

TEST_F(FReplication, WhatAnotherClientIsToldFirstReachesAll)
{
	FTestWorld& Server = Open();
	FTestWorld& Owner = Join(Server);
	FTestWorld& Other = Join(Server);
	FActorSpawnParameters Params;
	Params.Owner = Server->GetFirstPlayerController();
	// Distance hides the actor from Other, while ownership keeps it relevant to Owner.
	ANetPushActor* Actor = Server->SpawnActor<ANetPushActor>(FVector(1e7, 0, 0), FRotator::ZeroRotator, Params);
	Advance(1.0);
	ASSERT_TRUE(Find<ANetPushActor>(Owner));
	ASSERT_FALSE(Find<ANetPushActor>(Other));
	// The 5 is still unsent when the call below brings the actor to Other. Owner must get it as
	// well, so serving one connection may not use up the change for the rest.
	Actor->SetValue(5);
	Actor->bAlwaysRelevant = true;
	Actor->Multicast_Ping(); // brings the actor to the other one at once
	Advance(0.2);
	ASSERT_TRUE(Find<ANetPushActor>(Other));
	EXPECT_EQ(Find<ANetPushActor>(Other)->Value, 5);
	EXPECT_EQ(Find<ANetPushActor>(Owner)->Value, 5);
}

TEST_F(FReplication, PartsThatTheActorSendsByItselfComeChangeAndGo)
{
	FTestWorld& Server = Open();
	Join(Server);
	ANetPushActor* Actor = Server->SpawnActor<ANetPushActor>();
	Advance(0.2);
	// The client already has the actor, so the part must join a channel that is open. Its levels
	// are read from the log, which is why no copy is looked up.
	Actor->LoosePart = NewObject<UNetPart>(Actor);
	Actor->LoosePart->Level = 2;
	Actor->ForceNetUpdate();
	Advance(0.2);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: part level 2")), 1);
	Actor->LoosePart->Level = 3;
	Advance(0.2);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: part level 3")), 1);
}

TEST_F(FReplication, ATornOffActorGoesOnFromItsLastValues)
{
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Loss = 0.3, .Seed = SeedOf(9) });
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ANetActor* Actor = Server->SpawnActor<ANetActor>();
	AdvanceUntil([&] { return Find<ANetActor>(Client) != nullptr; });
	Actor->TearOff();
	for (int32 Frame = 0; Frame < 90; ++Frame)
	{
		++Actor->Number;
		Tick();
	}
	ANetActor* Copy = Find<ANetActor>(Client);
	ASSERT_TRUE(Copy);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: torn off")), 1);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: channel closed")), 1);
	const int32 Last = Copy->Number;
	// The first increment comes before the first tick after TearOff, so the closing update can
	// carry 8 or more, and 7 would be stale. The exact number is left open; it must only stay the
	// same from here on.
	EXPECT_GT(Last, 7);
	Actor->Multicast_Tell(TEXT("you too"));
	Advance(2.0);
	EXPECT_EQ(Copy->Number, Last);
	int32 Num = 0;
	for (TActorIterator<ANetActor> It(Client); It; ++It)
	{
		++Num;
	}
	EXPECT_EQ(Num, 1) << "a call has brought it back";
}

TEST_F(FReplication, AnActorThatIsTornOffAndDestroyedOnASlowLineKeepsItsLastValues)
{
	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ANetActor* const Actor = Server->SpawnActor<ANetActor>();
	Advance(1.0);
	const ANetActor* const Copy = Find<ANetActor>(Client);
	ASSERT_TRUE(Copy);
	Server->GetNetDriver()->ClientConnections[0]->SetNetSpeed(0); // as slow as a line can be
	Actor->Multicast_Tell(TEXT("this makes the next update reliable"));
	Actor->Number = 1;
	Tick();
	// Such a long text keeps the slow line busy, so the 2 and the tear-off come when little can be
	// sent. Destroy follows one tick later, and the last values must outlive the actor.
	Actor->Multicast_Tell(FString::ChrN(20000, TEXT('x')));
	Tick();
	Actor->Number = 2;
	Actor->TearOff();
	Tick();
	Actor->Destroy();
	// What has piled up drains at the lowest speed, hence the long wait.
	Advance(20.0);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: torn off")), 1);
	EXPECT_EQ(Copy->Number, 2);
}

TEST_F(FReplication, AnActorWithManyCallsStillMovesSmoothlyOnALongLine)
{
	constexpr int32 NumFrames = 300;
	// The delay of 1.0 seconds set below, counted in ticks at 30 a second; the two must change
	// together.
	constexpr int32 FramesOfDelay = 30;
	NetSockets::SetLocalConditions({ .Delay = 1.0 });
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ANetActor* const Actor = Server->SpawnActor<ANetActor>();
	ASSERT_TRUE(AdvanceUntil([&] { return Find<ANetActor>(Client) != nullptr; }));
	const ANetActor* const Copy = Find<ANetActor>(Client);
	for (int32 Frame = 1; Frame <= NumFrames; ++Frame)
	{
		Actor->Number = Frame;
		if (Frame % 10 == 0)
		{
			Actor->Multicast_Tell(TEXT("again"));
		}
		Tick();
		// The first 89 frames are exempt while the line fills. After that the copy may lag by at
		// most 39: frame 100 must show at least 61. This allows one crossing of 30 frames, but not
		// waiting for an answer, which needs a second crossing.
		ASSERT_TRUE(Frame < 3 * FramesOfDelay || Frame - Copy->Number < FramesOfDelay + 10) << "frame " << Frame << " shows frame " << Copy->Number;
	}
}

TEST_F(FReplication, DifferencesDoNotPileUpOnANarrowLine)
{
	constexpr int32 NumFrames = 600;
	constexpr int32 MaxFramesBehind = 90;
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	TArray<ANetActor*> Actors;
	for (int32 Index = 0; Index < 20; ++Index)
	{
		Actors.Add(Server->SpawnActor<ANetActor>());
	}
	Advance(1.0);
	// The line is narrowed only when the actors have had time to arrive. At 30 ticks a second,
	// 8000 bytes are about 267 a tick, or 13 for each of the 20 actors, so differences repeated
	// until they are acknowledged could soon outgrow it.
	NetSockets::SetLocalConditions({ .Delay = 0.1, .BytesPerSecond = 8000 });
	for (int32 Frame = 1; Frame <= NumFrames; ++Frame)
	{
		for (ANetActor* const Actor : Actors)
		{
			Actor->Counter.Value = Frame;
		}
		Tick();
		const int32 Shown = Find<ANetActor>(Client)->Counter.Value;
		// The lag may not grow with time: frame 600 must show at least 511, under the same limit
		// as the early frames.
		ASSERT_LT(Frame - Shown, MaxFramesBehind) << "frame " << Frame << " shows frame " << Shown;
	}
}

TEST_F(FReplication, AnActorOfTheMapThatComesBackIsTheSameOne)
{
	NetSockets::SetLocalConditions({ .Delay = 0.1, .Jitter = 0.1, .Loss = 0.4, .Seed = SeedOf(12) });
	FTestWorld& Server = OpenWorld(TEXT("/Tests/Maps/Net"), PlainGame);
	// Shorter than the 0.2 seconds of a round, so the actor can be dropped while it is not
	// relevant. With a long timeout it would stay open and never have to come back.
	Server->GetNetDriver()->RelevantTimeout = 0.05f;
	FTestWorld& Client = Join(Server);
	const auto CountNamed = [](UWorld* World, ANetActor*& OutActor)
	{
		int32 Num = 0;
		for (TActorIterator<ANetActor> It(World); It; ++It)
		{
			// An actor loaded from the map has the same name on both sides, so its name finds it
			// in either world.
			if (It->GetFName() == TEXT("Changing"))
			{
				OutActor = *It;
				++Num;
			}
		}
		return Num;
	};
	ANetActor* Actor = nullptr;
	ANetActor* Copy = nullptr;
	ASSERT_EQ(CountNamed(Server, Actor), 1);
	for (int32 Round = 0; Round < 30; ++Round)
	{
		Actor->bAlwaysRelevant = !Actor->bAlwaysRelevant;
		// The two flags are kept opposite, so the rounds alternate between relevant to everyone
		// and relevant to an owner alone.
		Actor->bOnlyRelevantToOwner = !Actor->bAlwaysRelevant;
		Actor->Number = 100 + Round;
		Advance(0.2);
	}
	Actor->bAlwaysRelevant = true;
	Advance(5.0);
	ASSERT_EQ(CountNamed(Client, Copy), 1);
	AdvanceUntil([&] { return Copy->Number == Actor->Number; }); // What was lost many times waits longer.
	EXPECT_EQ(Copy->Number, Actor->Number);
	// One more change shows that updates still flow, and not merely that the last opening carried
	// the right state.
	Actor->Number = 1000;
	Advance(10.0);
	EXPECT_EQ(Copy->Number, 1000);
}

TEST_F(FReplication, MarksOfWorkerThreadsAreSent)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	TArray<ANetPushActor*> Actors;
	for (int32 Index = 0; Index < 200; ++Index)
	{
		// X holds the index, so the expected value follows from the copy alone: the actor at 7
		// must show 21 in round 3.
		Actors.Add(Server->SpawnActor<ANetPushActor>(FVector(Index, 0, 0), FRotator::ZeroRotator));
	}
	Advance(0.5);
	for (int32 Round = 1; Round <= 5; ++Round)
	{
		// ParallelFor returns only when all its calls are done, so no worker is still writing
		// while the network ticks.
		ParallelFor(Actors.Num(), [&Actors, Round](int32 Index) { Actors[Index]->SetValue(Index * Round); });
		Advance(0.1);
		int32 Num = 0;
		for (TActorIterator<ANetPushActor> It(Client); It; ++It, ++Num)
		{
			EXPECT_EQ(It->Value, FMath::RoundToInt32(It->GetActorLocation().X) * Round);
		}
		EXPECT_EQ(Num, 200);
	}
}

TEST_F(FReplication, ActorsOfOneNameAreOne)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	FActorSpawnParameters Params;
	Params.Name = TEXT("TheOnlyOne");
	// Made at the client first, under the name that the server uses next. The server's actor must
	// take over this object, overwriting the 99 and lowering its role to a proxy, instead of
	// appearing beside it.
	ANetActor* Own = Client->SpawnActor<ANetActor>(Params);
	Own->Number = 99;
	ANetActor* Actor = Server->SpawnActor<ANetActor>(Params);
	Advance(0.2);
	int32 Num = 0;
	for (TActorIterator<ANetActor> It(Client); It; ++It, ++Num)
	{
		EXPECT_EQ(*It, Own);
	}
	EXPECT_EQ(Num, 1);
	EXPECT_EQ(Own->Number, Actor->Number);
	EXPECT_EQ(Own->GetLocalRole(), ROLE_SimulatedProxy);
}

TEST_F(FReplication, AClientMayLoseAnActorWithItsPartsFirst)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ANetActor* Actor = Server->SpawnActor<ANetActor>();
	UNetComponent* Component = NewObject<UNetComponent>(Actor);
	Component->RegisterComponent();
	Advance(0.2);
	ANetActor* Copy = Find<ANetActor>(Client);
	TArray<UNetComponent*> Components;
	Copy->GetComponents(Components);
	ASSERT_EQ(Components.Num(), 2);
	// The argument forces the destruction, which a client may not otherwise do to an actor it has
	// no authority over. Collecting garbage then frees the objects, so the server's Destroy
	// concerns an actor and components that the client no longer has.
	Copy->Destroy(true);
	CollectGarbage(RF_NoFlags);
	Actor->Destroy();
	Advance(0.3);
	EXPECT_TRUE(Client.GetPlayer());
	EXPECT_FALSE(Find<ANetActor>(Client));
}

TEST_F(FReplication, AnActorThatIsTooLargeAtFirstArrivesWhenItHasShrunk)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	Server->SpawnActor<ANetPushActor>();
	ANetActor* const Actor = Server->SpawnActor<ANetActor>(FVector(1000, 0, 0), FRotator::ZeroRotator);
	// This text alone makes the first update too large. The values below are not touched again, so
	// they arrive with the short text only if the failed attempt did not count them as sent.
	Actor->Text = FString::ChrN(5'000'000, TEXT('x'));
	Actor->OnlyAtFirst = 3;
	Actor->Items.Items.AddDefaulted_GetRef().Value = 4;
	Actor->Items.MarkItemDirty(Actor->Items.Items.Last());
	Actor->Counter.Value = 5;
	Actor->AddPart(6);
	Advance(0.5);
	ASSERT_FALSE(Find<ANetActor>(Client));
	EXPECT_TRUE(Find<ANetPushActor>(Client)) << "The actor before it still arrives.";

	Actor->Text = TEXT("short");
	Advance(0.5);
	const ANetActor* const Copy = Find<ANetActor>(Client);
	ASSERT_TRUE(Copy);
	EXPECT_EQ(Copy->GetLocalRole(), ROLE_SimulatedProxy);
	EXPECT_EQ(Copy->Text, TEXT("short"));
	EXPECT_EQ(Copy->OnlyAtFirst, 3);
	ASSERT_EQ(Copy->Items.Items.Num(), 1);
	EXPECT_EQ(Copy->Items.Items[0].Value, 4);
	EXPECT_EQ(Copy->Counter.Value, 5);
	ASSERT_TRUE(Copy->Parts.Num() == 1 && Copy->Parts[0]);
	EXPECT_EQ(Copy->Parts[0]->Level, 6);
}

TEST_F(FReplication, AnActorArrivesHoweverLongTheNamesAreThatItRefersTo)
{
	constexpr int32 NumNames = 4500, NameLength = 1000; // more than one message may hold
	FTestWorld& Server = Open();
	// The limits are raised together with the connection's own speed below, so that the millions
	// of characters are not held back by the rate.
	Server->GetNetDriver()->MaxClientRate = Server->GetNetDriver()->MaxInternetClientRate = 100'000'000;
	FTestWorld& Client = Join(Server);
	Server->GetNetDriver()->ClientConnections[0]->SetNetSpeed(MAX_int32);
	ANetActor* const Actor = Server->SpawnActor<ANetActor>();
	Actor->Pairs.AddDefaulted();
	for (int32 Index = 0; Index < NumNames; ++Index)
	{
		FActorSpawnParameters Params;
		// The index at the end makes each name unique.
		Params.Name = *(FString::ChrN(NameLength, TEXT('x')) + FString::FromInt(Index));
		AActor* const Friend = Server->SpawnActor<AActor>(Params);
		// A plain AActor is not replicated, so the client gets no copy of it. The flag lets it be
		// referred to by name, which forces the long names onto the line.
		Friend->bForceNetAddressable = true;
		Actor->Pairs[0].Friends.Add(Friend);
	}
	// The name of this class is told after all the others. Some of its actors are sent while only the first names have arrived.
	int32 NumMissing = 0;
	NetSockets::SetLocalConditions({ .Loss = 0.1, .Seed = SeedOf(1) });
	EXPECT_TRUE(AdvanceUntil(
		[&]
		{
			// The condition has a side effect: each time it is asked, one more actor is spawned
			// and counted, so some are sent while names are still under way.
			Server->SpawnActor<ANetPushActor>(FVector(1000, 0, 0), FRotator::ZeroRotator);
			++NumMissing;
			return Find<ANetActor>(Client) != nullptr;
		}));
	Advance(1.0);
	for (TActorIterator<ANetPushActor> It(Client); It; ++It)
	{
		// Each arrival takes one off, so 0 at the end means that none was lost and none came
		// twice.
		--NumMissing;
	}
	EXPECT_EQ(NumMissing, 0);
}
