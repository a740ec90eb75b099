/*
 * Makes a server change its map with ServerTravel while clients are connected, still joining, cut
 * off or unreachable, and checks who arrives in the new world. The tests open a server world,
 * bring in clients, start the travel and advance time until the outcome can be seen. A weak
 * pointer to the old world, taken before the travel, tells old from new, since it goes stale only
 * when that world is destroyed. Line conditions are set through NetSockets, apply from then on and
 * are replaced when a test moves to its next phase.
 */
#include "Engine/Engine.h"
#include "GameFramework/GameModeBase.h"
#include "Misc/ScopeExit.h"
#include "Net/NetSocketObserver.h"
#include "NetFixture.h"
#include "SeedOf.h"

TEST_F(FConnections, ThePlayersFollowTheServerToAnotherMap)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ASSERT_TRUE(Client.GetPlayer());
	const TWeakObjectPtr<UWorld> Before = Client.Get(); // the next world may lie at the same address
	ASSERT_TRUE(Server->ServerTravel(TEXT("/Tests/Maps/Empty?Second")));
	// Client.Get() comes first, so a moment without a world counts as not arrived yet. The stale
	// pointer proves that the player found belongs to the new world.
	EXPECT_TRUE(AdvanceUntil([&] { return Client.Get() && !Before.IsValid() && Client.GetPlayer(); }));
	EXPECT_EQ(Server->GetNumPlayerControllers(), 1);
}

TEST_F(FConnections, ThePlayersFollowTheServerOverABadLineToo)
{
	FTestWorld& Server = Open();
	FTestWorld& First = Join(Server);
	FTestWorld& Second = Join(Server);
	// Set after both clients have joined, so the losses fall on the travels and not on the first
	// logins.
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.05, .Loss = 0.3, .Seed = SeedOf(4) });
	for (int32 Round = 0; Round < 5; ++Round)
	{
		// Taken anew in each round, because each travel replaces the world.
		const TWeakObjectPtr<UWorld> Before = Server.Get();
		ASSERT_TRUE(Server->ServerTravel(TEXT("/Tests/Maps/Empty")));
		ASSERT_TRUE(AdvanceUntil([&] { return !Before.IsValid() && Server->GetNumPlayerControllers() == 2; })) << "round " << Round;
		// The server may count both controllers while a client still waits for its own player over
		// the lossy line.
		Advance(5.0);
		ASSERT_TRUE(First.GetPlayer() && Second.GetPlayer());
	}
}

TEST_F(FConnections, APlayerWhoseAddressHasJustChangedFollowsTheServerToo)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ASSERT_TRUE(Client.GetPlayer());
	const TWeakObjectPtr<UWorld> Before = Client.Get();
	// No time passes between this move and the travel, so the server starts to travel before it
	// can have heard from the new port.
	NetSockets::MoveLocal(GetPort(Client));
	ASSERT_TRUE(Server->ServerTravel(TEXT("/Tests/Maps/Empty?Second")));
	EXPECT_TRUE(AdvanceUntil([&] { return Client.Get() && !Before.IsValid() && Client.GetPlayer(); }, 10.0)) << testing::PrintToString(Client.GetError());
	EXPECT_EQ(Server->GetNumPlayerControllers(), 1);
}

TEST_F(FConnections, WhoeverIsJoiningFollowsTheServerToo)
{
	struct FCase
	{
		const char* Line;
		FNetLineConditions Conditions;
		// The travel starts FramesBetween frames later with each moment. Forty moments two frames
		// apart cover frames 0 to 78.
		int32 NumMoments, FramesBetween;
	};
	const FCase Cases[] = {
		{ "a quiet line", {}, 12, 1 },
		{ "a distant server", { .Delay = 0.1 }, 20, 2 },
		{ "a bad line", { .Delay = 0.05, .Jitter = 0.05, .Loss = 0.3 }, 40, 2 },
	};
	int32 NumLoginsTooLate = 0;
	// Counts logins into a world whose NextURL is already set, which means that a travel away from
	// it has begun.
	const FDelegateHandle Handle = FGameModeEvents::GameModePostLoginEvent.AddLambda(
		[&](AGameModeBase* GameMode, APlayerController*) { NumLoginsTooLate += !GameMode->GetWorld()->NextURL.IsEmpty(); });
	// The handler refers to a local counter, so it must go even when a failed ASSERT leaves the
	// test early.
	ON_SCOPE_EXIT { FGameModeEvents::GameModePostLoginEvent.Remove(Handle); };
	FTestWorld& Server = Open();
	for (const FCase& Case : Cases)
	{
		for (int32 Moment = 0; Moment < Case.NumMoments; ++Moment)
		{
			SCOPED_TRACE(testing::Message() << Case.Line << ", the server travels in frame " << Moment * Case.FramesBetween);
			FNetLineConditions Conditions = Case.Conditions;
			// Each moment gets its own pattern of losses, and the same one in every run.
			Conditions.Seed = SeedOf(Moment);
			NetSockets::SetLocalConditions(Conditions);
			FTestWorld& Client = OpenClient(Server, FString(), PlainGame, 0.0);
			// Picks how far the login has come when the server travels: moment 3 of the distant
			// server waits 3 * 2 = 6 steps.
			Advance(Moment * Case.FramesBetween * DefaultStep);
			const TWeakObjectPtr<UWorld> Before = Server.Get();
			ASSERT_TRUE(Server->ServerTravel(TEXT("/Tests/Maps/Empty")));
			ASSERT_TRUE(AdvanceUntil([&] { return !Before.IsValid() && PlayerAtServer(Server) && PlayerOf(Client); }));
			PlayerOf(Client)->Server_Number(5);
			Advance(2.0);
			// A bad line may lose the call many times in a row.
			ASSERT_TRUE(AdvanceUntil([&] { return PlayerAtServer(Server) && PlayerAtServer(Server)->Numbers.Num() > 0; }));
			// Exactly one: a call that is sent again after a loss must not run twice.
			EXPECT_EQ(PlayerAtServer(Server)->Numbers.Num(), 1);
			// The next moment needs an empty server, or PlayerAtServer could find this player
			// again.
			CloseWorld(Client);
			// A bad line may lose every copy of the goodbye. Then the server lets the player go when his connection times out.
			ASSERT_TRUE(AdvanceUntil([&] { return Server->GetNumPlayerControllers() == 0; }, Server->GetNetDriver()->ConnectionTimeout + 5.0));
		}
	}
	EXPECT_EQ(NumLoginsTooLate, 0) << "Nobody loads and enters a world that is about to end.";
}

TEST_F(FConnections, APlayerWhoHearsNothingOfATravelFollowsAsSoonAsHeHearsAgain)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ASSERT_TRUE(PlayerOf(Client));
	for (const FNetLineConditions& Silence :
		{ FNetLineConditions{ .Loss = 1.0 }, FNetLineConditions{ .Loss = 0.1, .bIsDeaf = true }, FNetLineConditions{ .Loss = 0.1, .bIsMute = true } })
	{
		SCOPED_TRACE(Silence.bIsDeaf ? "Nothing reaches the client." : Silence.bIsMute ? "Nothing reaches the server." : "Nothing reaches anybody.");
		FNetLineConditions OfClient = Silence;
		// Limits the silence to the client's socket. The port is read in each round because a
		// travel may have given the client another socket.
		OfClient.Port = Client->GetNetDriver()->GetSocket()->GetLocalAddress().Port;
		NetSockets::SetLocalConditions(OfClient);
		ASSERT_TRUE(Server->ServerTravel(TEXT("/Tests/Maps/Empty")));
		Advance(20.0);
		NetSockets::SetLocalConditions({});
		Advance(5.0);
		ASSERT_TRUE(PlayerAtServer(Server) && PlayerOf(Client));
		PlayerOf(Client)->Server_Number(5);
		Advance(0.2);
		// Expected to be 1 in each round and not to grow, so the player at the server must be a
		// new one after each travel.
		EXPECT_EQ(PlayerAtServer(Server)->Numbers.Num(), 1);
	}
}

TEST_F(FConnections, APlayerWhoCannotFollowTheServerReturnsToHisOwnMap)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ASSERT_TRUE(PlayerOf(Client));
	ASSERT_TRUE(Server->ServerTravel(TEXT("/Tests/Maps/Empty")));
	// The line is cut only when the client is already on its way, so he has left the old
	// connection and cannot finish the new one.
	ASSERT_TRUE(AdvanceUntil([&] { return Client.GetContext().PendingNetGame != nullptr; }));
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	Advance(65.0);
	EXPECT_FALSE(Client.GetContext().PendingNetGame);
	ASSERT_TRUE(Client.Get());
	// A game mode exists only where the world has authority, so finding one shows that the client
	// is no longer in a world of the server.
	EXPECT_TRUE(Client->GetAuthGameMode()) << "He stands in a world whose server is gone.";

	NetSockets::SetLocalConditions({});
	FTestWorld& Other = Join(Server);
	ASSERT_TRUE(PlayerOf(Other));
	// The top-level name "invalid" is reserved and resolves to no host, so the travel fails before
	// any connection.
	GEngine->SetClientTravel(Other, TEXT("nowhere.invalid:7777/"), TRAVEL_Absolute);
	Advance(0.2);
	ASSERT_TRUE(Other.Get());
	EXPECT_TRUE(Other->GetAuthGameMode()) << "The next server has no address.";
}

TEST_F(FConnections, ASecondTravelIsRefusedWhileTheServerWaitsForItsPlayers)
{
	FTestWorld& Server = Open();
	Join(Server);
	// With every packet lost the client cannot answer, which keeps the server waiting in its old
	// world.
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	const TWeakObjectPtr<UWorld> Before = Server.Get();
	ASSERT_TRUE(Server->ServerTravel(TEXT("/Tests/Maps/Empty?First")));
	Advance(1.0);
	ASSERT_TRUE(Before.IsValid());
	EXPECT_FALSE(Server->ServerTravel(TEXT("/Tests/Maps/Empty?Second"), true));
	ASSERT_TRUE(AdvanceUntil([&] { return !Before.IsValid(); }));
	// A relative travel keeps the options of the current URL. If the refused absolute one had left
	// its mark, "game" would be missing.
	EXPECT_TRUE(Server->URL.HasOption(TEXT("First")) && Server->URL.HasOption(TEXT("game"))) << "The first travel is still a relative one.";
}
