/*
 * Plays out logins against running server worlds and checks which body, identity, items, slot and
 * start place each player ends up with. A test opens a world, lets players join on the server
 * itself or connect from client worlds, and takes them away by leaving, closing the client or a
 * crash. It then lets them return, often after a restart, and compares pawns, player states,
 * inventories and log lines. One test runs a small model of identity matching beside the server
 * and demands agreement after each login. Pointers into a world are fetched again after a restart,
 * and results that cross the network are read only after time has been advanced.
 */
#include "LocalPlayer.h"
#include "PlayersFixture.h"

#include "Containers/StringConv.h"
#include "Debug/KRCheatManager.h"
#include "Engine/GameInstance.h"
#include "Engine/NetConnection.h"
#include "Inventory/KRCrate.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRConstants.h"
#include "KRGameInstance.h"
#include "KRSubsystemClasses.h"
#include "OnlineUserInfo.h"
#include "PlayersTypes.h"
#include "Progression/KRStartingPod.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Server/KRAdminInterface.h"
#include "SetValue.h"
#include "Settings/KRAdvancedGameSettings.h"
#include "ValueOf.h"
#include "SeedOf.h"

#include <algorithm>
#include <array>
#include <vector>

#include UE_INLINE_GENERATED_CPP_BY_NAME(PlayersTypes)

// Who a joining player is, what he gets, and where he starts.

namespace
{
	using Login = FPlayersFixture;

	/** An identity as plain numbers, of which 0 is absent: the offline id, and the accounts at two services. */
	struct FModelIdentity
	{
		int32 Offline = 0;
		std::array<int32, 2> Accounts = {};

		bool IsEmpty() const { return !Offline && !Accounts[0] && !Accounts[1]; }

		FClientIdentityInfo ToReal() const
		{
			FClientIdentityInfo Identity;
			// The model's 0 becomes an empty string, not the text "0", so that an absent offline
			// id is also absent in the real identity.
			Identity.OfflineId = Offline ? FString::FromInt(Offline) : FString();
			for (int32 Service = 0; Service < 2; ++Service)
			{
				if (Accounts[Service])
				{
					// The index 0 or 1 is shifted by one to give the service, and the account
					// number must fit into a byte. Absent accounts are not added at all.
					Identity.AddAccountId(Login::Account(Login::EOnlineServices(1 + Service), uint8(Accounts[Service])));
				}
			}
			return Identity;
		}

		/** Returns the match score in percent. */
		int32 Rate(const FModelIdentity& Stored) const
		{
			// Only services at which both sides have an account count as agreement or conflict.
			// NumAccounts sums account numbers, not accounts, which suffices because it is only
			// tested against zero.
			int32 Agree = 0, Conflict = 0, NumAccounts = 0;
			for (int32 Service = 0; Service < 2; ++Service)
			{
				NumAccounts += Accounts[Service] + Stored.Accounts[Service];
				if (Accounts[Service] && Stored.Accounts[Service])
				{
					++(Accounts[Service] == Stored.Accounts[Service] ? Agree : Conflict);
				}
			}
			if (Agree + Conflict > 0)
			{
				// With two services the result is 0, 50 or 100. Accounts {2, 1} against {2, 2}
				// agree once and conflict once, which gives 100 * 1 / 2 = 50. The offline ids have
				// no say here, even if they are equal.
				return 100 * Agree / (Agree + Conflict);
			}
			// Without a shared service the offline ids decide, and two absent ones count as equal.
			// The 99 ranks a match by offline id just below full agreement of accounts if either
			// side has an account, so {1, {2, 0}} prefers a stored {1, {2, 0}} with 100 to a
			// stored {1, {0, 0}} with 99.
			return Offline != Stored.Offline ? 0 : NumAccounts ? 99 : 100;
		}
	};

	// An empty Body marks a player whom the model has just created. Controller is not owned and
	// means something only while the player is present, so each join has to set it anew.
	struct FModelPlayer
	{
		FModelIdentity Identity;
		FString Body;
		APlayerController* Controller = nullptr;
	};

	/** Takes the best match out of the players who are away and returns him, or returns a player without a body. */
	FModelPlayer JoinModel(std::vector<FModelPlayer>& Away, const FModelIdentity& Joining)
	{
		// Among equal scores max_element returns the first, which is the one who has been away
		// longest, since leaving players are appended at the end.
		const auto Best = std::max_element(
			Away.begin(), Away.end(), [&](const FModelPlayer& A, const FModelPlayer& B) { return Joining.Rate(A.Identity) < Joining.Rate(B.Identity); });
		// The end test must come first because Best cannot be dereferenced when nobody is away. A
		// score of 0 is no match, and then the absent players stay untouched.
		if (Best == Away.end() || Joining.Rate(Best->Identity) == 0)
		{
			return { Joining };
		}
		// Copied before the erase, which invalidates Best.
		FModelPlayer Winner = *Best;
		Away.erase(Best);
		// Decides what becomes of the others who also match the joining identity. They lose what
		// the winner already stands for, and a player who has nothing left by this disappears with
		// his body. Those who were empty before are kept.
		const auto LosesIdentity = [&](FModelPlayer& Loser)
		{
			const FModelIdentity Before = Loser.Identity;
			if (Joining.Rate(Before) > 0)
			{
				// Multiplying by a comparison keeps the id if it differs from the winner's and
				// sets it to 0 if it is the same.
				Loser.Identity.Offline *= Before.Offline != Winner.Identity.Offline;
				for (int32 Service = 0; Service < 2; ++Service)
				{
					// An account survives only if the winner has a different one at the same
					// service. With a winner {1, {2, 0}} and a loser {1, {0, 2}}, the offline id
					// is equal and the winner has nothing at the second service, so the loser
					// becomes empty and is removed.
					Loser.Identity.Accounts[Service] *= Winner.Identity.Accounts[Service] && Winner.Identity.Accounts[Service] != Before.Accounts[Service];
				}
			}
			return !Before.IsEmpty() && Loser.Identity.IsEmpty();
		};
		std::erase_if(Away, LosesIdentity);
		// The joining identity is merged in only now, because the losers above are compared with
		// what the winner had stored. A value that the joining player lacks keeps its stored
		// number.
		Winner.Identity.Offline = Joining.Offline ? Joining.Offline : Winner.Identity.Offline;
		for (int32 Service = 0; Service < 2; ++Service)
		{
			Winner.Identity.Accounts[Service] = Joining.Accounts[Service] ? Joining.Accounts[Service] : Winner.Identity.Accounts[Service];
		}
		return Winner;
	}
}

TEST_F(Login, RandomIdentitiesGetTheBodiesThatAPlainModelGivesThem)
{
	FTestWorld* World = &Open();
	// A fixed stream makes a failing step repeatable, provided that the order of the random calls
	// below stays as it is.
	FRandomStream Random(SeedOf(7));
	std::vector<FModelPlayer> Present, Away;
	for (int32 Step = 1; Step <= 240; ++Step)
	{
		// Restarts fall on steps 80, 160 and 240.
		const bool bRestarts = Step % 80 == 0;
		// Before a restart everybody leaves, so no controller of the old world remains in Present.
		// Otherwise a full house of three loses at least one, and each further departure has a
		// chance of one in three.
		while (!Present.empty() && (bRestarts || Present.size() == 3 || Random.RandHelper(3) == 0))
		{
			const auto Leaving = Present.begin() + Random.RandHelper(int32(Present.size()));
			World->Leave(Leaving->Controller);
			Away.push_back(*Leaving);
			Present.erase(Leaving);
		}
		if (bRestarts)
		{
			World = &Restart(*World);
		}

		// The small ranges give 4 * 4 * 3 = 48 identities, the empty one among them, so that full,
		// partial and conflicting matches are frequent within 240 logins.
		const FModelIdentity Joining = { Random.RandHelper(4), { Random.RandHelper(4), Random.RandHelper(3) } };
		// The model decides before the real login and sees only the absent players. An identity
		// that equals that of a present player therefore does not take over his body.
		FModelPlayer Player = JoinModel(Away, Joining);
		Player.Controller = World->Join(TEXT("?ClientIdentity=") + Joining.ToReal().ToHexString());
		ASSERT_TRUE(Player.Controller && Player.Controller->GetPawn()) << "step " << Step;
		if (Player.Body.IsEmpty())
		{
			Player.Body = Player.Controller->GetPawn()->GetName();
			// Each new body moves to a place of its own, for example X = 1000 at step 5 and X =
			// 1200 at step 6, and so leaves the start free for the next one.
			Player.Controller->GetPawn()->SetActorLocation(FVector(Step * 200, -30000, 100));
		}
		Present.push_back(Player);

		ASSERT_EQ(Player.Controller->GetPawn()->GetName(), Player.Body) << "step " << Step;
		// Compares the merged identity, so accounts learned in earlier logins must have been kept
		// and newer ones must have replaced the old.
		ASSERT_TRUE(StateOf(Player.Controller)->GetClientIdentity() == Player.Identity.ToReal()) << "step " << Step;
		// Players whom the model has erased must be gone from the world too, both as bodies and as
		// player states.
		ASSERT_EQ(CountActors<AKRCharacterPlayer>(*World), int32(Present.size() + Away.size())) << "step " << Step;
		ASSERT_EQ(CountActors<AKRPlayerState>(*World), int32(Present.size() + Away.size())) << "step " << Step;
	}
	// Guards the test itself: if nearly every login created a new player, the matching would
	// hardly have been exercised.
	EXPECT_LT(Away.size(), 120u) << "most logins are returns";
}

TEST_F(Login, APlayerKeepsOneBodyAndItsInventoryThroughReturnsAndRestarts)
{
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	FTestWorld* World = &Open();
	AKRCharacterPlayer* const Body = CastChecked<AKRCharacterPlayer>(World->Join(TEXT("?Name=Ada"))->GetPawn());
	Body->SetActorLocation(FVector(4000, -4000, 100));
	Body->GetInventory()->AddStack(FInventoryStack(7, Clay));

	const FLogLines Log;
	for (int32 Round = 0; Round < 3; ++Round)
	{
		// The first save finds her online, the others find her away.
		World = &Restart(*World);
		FTestWorld& Client = Connect(*World, TEXT("Ada"));
		const AKRCharacterPlayer* const Seen = Cast<AKRCharacterPlayer>(Client.GetPlayer()->GetPawn());
		ASSERT_TRUE(Seen);
		// The height is left out, since only the place on the ground has to be the same.
		EXPECT_LT(FVector::Dist2D(Seen->GetActorLocation(), FVector(4000, -4000, 0)), 1.0);
		EXPECT_EQ(FindActor<AKRCharacterPlayer>(*World)->GetInventory()->GetNumItems(Clay), 7);
		EXPECT_EQ(CountActors<AKRCharacterPlayer>(*World), 1);
		EXPECT_EQ(CountActors<AKRPlayerState>(*World), 1);
		// The server warns of a player who leaves before he has the whole map.
		Advance(5.0);
		CloseWorld(Client);
		// The server learns of the closed client only after a while. Restarting earlier would save
		// her as present again instead of away.
		ASSERT_TRUE(AdvanceUntil([&] { return ModeOf(*World).InactivePlayerArray.Num() == 1; }));
	}
	for (const FLogLines::FLine& Line : Log.Get())
	{
		// Lower verbosity values are more severe in Unreal, so greater than Warning means that
		// neither a warning nor an error was logged in the three rounds.
		EXPECT_GT(Line.Verbosity, ELogVerbosity::Warning) << testing::PrintToString(Line.Text);
	}

	// The player is away at this point, and only her state remains to return to.
	FindActor<AKRCharacterPlayer>(*World)->Destroy();
	EXPECT_TRUE(World->Join(TEXT("?Name=Ada"))->GetPawn()) << "a lost body is replaced";
}

TEST_F(Login, APlayerWhoReturnsBeforeHisBrokenConnectionTimesOutGetsHisBodyBack)
{
	FTestWorld& Server = Open();
	FTestWorld& Crashing = Connect(Server, TEXT("Ada"));
	const APawn* const Body = StateOf(Server, TEXT("Ada"))->GetPawn();
	// The returned socket is held until the test ends, so it is not closed while the server still
	// deals with the broken connection.
	const TUniquePtr<INetSocket> OldPort = Crash(Crashing);
	Advance(3);

	Connect(Server, TEXT("Bo"));
	ASSERT_EQ(Server->GetGameState()->PlayerArray.Num(), 2) << "another player's login leaves the silent connection alone";
	FTestWorld& Returned = Connect(Server, TEXT("Ada"));
	EXPECT_TRUE(Returned.GetPlayer()->GetPawn());
	EXPECT_EQ(StateOf(Server, TEXT("Ada"))->GetPawn(), Body);
	// The two are Ada's old body and Bo's. A third would mean that the return had created a new
	// one.
	EXPECT_EQ(CountActors<AKRCharacterPlayer>(Server), 2);
	EXPECT_EQ(CountActors<AKRPlayerState>(Server), 2);

	// This time the earlier Ada is still running, so the same name leads to a third player beside
	// her and Bo.
	Connect(Server, TEXT("Ada"));
	EXPECT_EQ(Server->GetGameState()->PlayerArray.Num(), 3) << "a client that still plays is not thrown out";
}

TEST_F(Login, OnAFullServerABrokenConnectionKeepsThePlaceForItsPlayer)
{
	constexpr double FastestStart = 0.5; // of a program that has crashed
	// The times lie on both sides of the delay of 0.4 set below. After 0.0 seconds the last
	// packets of the old client are still under way when the player joins, and after 0.5 they have
	// arrived. The paused case shows that the wait for the old connection does not depend on
	// running game time.
	const struct
	{
		double SecondsAway;
		bool bIsPaused;
	} Cases[] = { { 0.0, false }, { FastestStart, false }, { FastestStart, true }, { 3.0, false } };
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		FTestWorld& Server = Open(TEXT("?MaxPlayers=1"));
		FTestWorld& Crashing = Connect(Server, TEXT("Ada"));
		const APawn* const Body = StateOf(Server, TEXT("Ada"))->GetPawn();
		Server->GetFirstPlayerController()->SetPause(Case.bIsPaused);
		// The last packets of a slow line arrive after the player has begun to join over a faster one.
		NetSockets::SetLocalConditions({ .Delay = 0.4, .Port = Crashing->GetNetDriver()->GetSocket()->GetLocalAddress().Port });
		Advance(1);
		// With MaxPlayers=1 the silent connection still holds the only place, so the return
		// succeeds only if the server gives that place to its own player.
		const TUniquePtr<INetSocket> OldPort = Crash(Crashing);
		Advance(Case.SecondsAway);

		const FTestWorld& Returned = Connect(Server, TEXT("Ada"));
		ASSERT_TRUE(Returned.GetPlayer());
		EXPECT_EQ(StateOf(Server, TEXT("Ada"))->GetPawn(), Body);
		CloseWorld(Server);
	}
}

TEST_F(Login, NobodyCanThrowOutAPlayerWhoIsSilentForAMoment)
{
	struct FStranger
	{
		const char* Name;
		FNetAddress Host;
		const TCHAR* Options;
	};
	// The first stranger uses Ada's name from a different address. The second comes from the
	// default host, but his options are ones that the server refuses, so he must not have
	// displaced her before the refusal.
	const FStranger Strangers[] = {
		{ "on another machine", { .Bytes = { 0x20, 0x01 } }, TEXT("?Name=Ada") },
		{ "who is refused", {}, TEXT("?Name=Ada?SplitscreenCount=99") },
	};
	for (const FStranger& Stranger : Strangers)
	{
		FTestWorld& Server = Open();
		const FTestWorld& Ada = Connect(Server, TEXT("Ada"));
		const APlayerController* const AtServer = Server->GetFirstPlayerController();
		// Only Ada's port is muted. She is silent for 3 seconds before the stranger arrives and
		// for 5 more while he tries to get in.
		NetSockets::SetLocalConditions({ .Port = Ada->GetNetDriver()->GetSocket()->GetLocalAddress().Port, .bIsMute = true });
		Advance(3);
		const FTestWorld& Joining = ConnectFrom(Server, Stranger.Host, Stranger.Options);
		Advance(5);
		// Default conditions let Ada's packets through again.
		NetSockets::SetLocalConditions({});
		Advance(2);
		EXPECT_FALSE(Joining.GetContext().PendingNetGame) << Stranger.Name << ": Ada has answered, so nobody has to wait";
		Advance(8);
		EXPECT_TRUE(Ada.GetPlayer()) << Stranger.Name;
		// The same controller object shows that she was never logged out, not even to be let in
		// again.
		EXPECT_EQ(Server->GetFirstPlayerController(), AtServer) << Stranger.Name;
		CloseWorld(Server);
	}
}

TEST_F(Login, APlayerWhoReturnsFromAnotherAddressAfterACrashGetsHisBodyBack)
{
	FTestWorld& Server = Open(TEXT("?MaxPlayers=1"));
	FTestWorld& Crashing = Connect(Server, TEXT("Ada"));
	const APawn* const Body = StateOf(Server, TEXT("Ada"))->GetPawn();
	const TUniquePtr<INetSocket> OldPort = Crash(Crashing);
	Advance(5);
	const FTestWorld& Returned = ConnectFrom(Server, { .Bytes = { 0x20, 0x01 } }, TEXT("?Name=Ada"));
	// The old connection cannot be recognised by its address here, so the return is given more
	// time than in the tests that come back from the same machine.
	Advance(15);
	ASSERT_TRUE(Returned.GetPlayer());
	EXPECT_EQ(StateOf(Server, TEXT("Ada"))->GetPawn(), Body);
	EXPECT_EQ(CountActors<AKRPlayerState>(Server), 1);
}

TEST_F(Login, ALoginThatWaitsForTheOldClientEndsWhenTheServerStops)
{
	FTestWorld& Server = Open();
	const TUniquePtr<INetSocket> OldPort = Crash(Connect(Server, TEXT("Ada")));
	Advance(0.5);
	const FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"), {}, 0.0);
	Advance(0.5);
	// Without this check the last expectation would also pass for a login that had ended before
	// the server stopped.
	ASSERT_TRUE(Client.GetContext().PendingNetGame) << "the login does not wait";
	CloseWorld(Server);
	Advance(3);
	EXPECT_FALSE(Client.GetContext().PendingNetGame);
}

TEST_F(Login, WhoeverFindsNoRoomIsToldSo)
{
	FTestWorld& Server = Open(TEXT("?MaxPlayers=1"));
	const auto Begin = [&](const TCHAR* Name) -> FTestWorld& { return OpenClient(Server, FString(TEXT("?Name=")) + Name, {}, 0.0); };
	// Reads the queue of network errors until it is empty and counts the refusals for lack of
	// room. Since each message is popped, a second call counts only what has arrived since the
	// first.
	const auto CountRefusals = [](const FTestWorld& Client)
	{
		UKRGameInstance* const Game = CastChecked<UKRGameInstance>(Client.GetGameInstance());
		int32 Num = 0;
		for (FKRGameNetworkErrorMsg Message; Game->GetLatestNetworkError(Message); Game->PopLatestNetworkError())
		{
			Num += Message.errorMsg == TEXT("Server full.");
		}
		return Num;
	};
	// Both pass the first check, because nobody plays yet.
	const FTestWorld& Ada = Begin(TEXT("Ada"));
	Begin(TEXT("Bo"));
	Advance(5);
	// Either of the two may have won the race for the place, which is why the code below remembers
	// the controller and not a name.
	EXPECT_EQ(Server->GetGameState()->PlayerArray.Num(), 1);
	EXPECT_EQ(CountRefusals(Ada), 1) << "all games of a process hear of it";

	const AController* const Playing = Server->GetFirstPlayerController();
	for (const TCHAR* const Latecomer : { TEXT("Cy"), TEXT("Ada") })
	{
		const FTestWorld& Client = Begin(Latecomer);
		Advance(5);
		EXPECT_EQ(CountRefusals(Client), 1) << "also under the name of a player whose client still answers";
		EXPECT_EQ(Server->GetFirstPlayerController(), Playing);
	}
}

TEST_F(Login, APlayersStatisticsSurviveLeavingAndARestart)
{
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	UClass* const Washery = LoadContentClass(TEXT("Machines/Build_Washery"));
	FTestWorld* World = &Open();
	for (int32 Visit = 1; Visit <= 3; ++Visit)
	{
		APlayerController* const Player = World->Join(TEXT("?Name=Ada"));
		AKRPlayerState* const Ada = StateOf(Player);
		AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get(World->Get());
		Statistics->Stat_ItemsManuallyCrafted(Clay, Ada, 1);
		Statistics->Stat_ActorBuilt(Washery, Ada);
		Statistics->Stat_ActorDismantled(Washery, Ada);
		EXPECT_EQ(Statistics->Stat_GetNumItemsManuallyCrafted(Clay, Ada), Visit);
		// Without a player the call gives the total over everybody. Ada is the only one, so it
		// equals her own count.
		EXPECT_EQ(Statistics->Stat_GetNumItemsManuallyCrafted(Clay), Visit);
		EXPECT_EQ(Statistics->Stat_GetNumActorsBuilt_BuiltPerPlayer(Washery, Ada), Visit);
		EXPECT_EQ(Statistics->Stat_GetNumActorsBuilt_DismantledPerPlayer(Washery, Ada), Visit);
		World->Leave(Player);
		// Clears away unreferenced objects between the visits, so counts that hung only on a
		// discarded object would be lost.
		CollectGarbage(RF_NoFlags);
		// The restart comes after the second visit. The third then has to find 2 from before and
		// make it 3.
		World = Visit == 2 ? &Restart(*World) : World;
	}
}

TEST_F(Login, StatisticsOutliveTheStatesOfForgottenPlayers)
{
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	FTestWorld* World = &Open();
	for (const bool bIsAfterRestart : { false, true })
	{
		// Set in each round because the restart brings a new game mode. With room for one absent
		// player, Ada is dropped when Ben leaves, and Ben when Cid leaves.
		ModeOf(*World).MaxInactivePlayers = 1;
		for (const TCHAR* const Login : { TEXT("?Name=Ada"), TEXT("?Name=Ben"), TEXT("?Name=Cid") })
		{
			APlayerController* const Player = World->Join(Login);
			AKRStatisticsSubsystem::Get(World->Get())->Stat_ItemsManuallyCrafted(Clay, StateOf(Player), 2);
			World->Leave(Player);
		}
		// A weak pointer does not keep the state alive, so it can show whether the collection
		// below has really removed it.
		const TWeakObjectPtr<APlayerState> Last = ModeOf(*World).InactivePlayerArray.Last().Get();
		Last->Destroy();
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		// The argument true would also return an object that is only marked as garbage, so null
		// means that it is gone.
		EXPECT_FALSE(Last.Get(true));
		World = &Restart(*World);
		// Three players craft 2 each, which makes 6 in the first round and 6 + 6 = 12 in the
		// second, although none of their states is left.
		EXPECT_EQ(AKRStatisticsSubsystem::Get(World->Get())->Stat_GetNumItemsManuallyCrafted(Clay), bIsAfterRestart ? 12 : 6);
	}
}

TEST_F(Login, AfterARestartTheAbsentPlayersHoldNoSlotsAndStayUnknownToClients)
{
	FTestWorld& First = Open();
	First.Leave(First.Join(TEXT("?Name=Ada")));
	First.Join(TEXT("?Name=Bo"));
	First.Join(TEXT("?Name=Cy"));
	// All three are absent now, also Bo and Cy, who were playing when the world was saved.
	FTestWorld& Server = Restart(First);
	for (const TCHAR* Name : { TEXT("Cy"), TEXT("Ada") })
	{
		FTestWorld& Client = Connect(Server, Name);
		const int32 NumPresent = Server->GetGameState()->PlayerArray.Num();
		// Cy gets slot 0 as the only one present and Ada slot 1 after him. If the absent held
		// their slots, the numbers would be higher.
		EXPECT_EQ(StateOf(Client.GetPlayer())->GetSlotNum(), NumPresent - 1);
		// A client may see the states of present players only, so Cy's client counts 1 and Ada's
		// counts 2.
		EXPECT_EQ(CountActors<AKRPlayerState>(Client), NumPresent);
	}
	const TArray<TObjectPtr<APlayerState>>& Present = Server->GetGameState()->PlayerArray;
	EXPECT_NE(Present[0]->GetPlayerId(), Present[1]->GetPlayerId());
}

TEST_F(Login, APlayerWhoLeftWhileDrivingReturnsToTheDriversSeat)
{
	FTestWorld& World = Open();
	APlayerController* const Player = World.Join(TEXT("?Name=Ada"));
	APawn* const Body = Player->GetPawn();
	AParkedCart* const Cart = World->SpawnActor<AParkedCart>();
	// The body's link to the vehicle is written directly, and possession follows separately. Both
	// are needed to leave in the state of a driver, whose controller holds the cart while the body
	// is still his.
	SetValue<TObjectPtr<AKRDriveablePawn>>(Body, TEXT("mDrivenVehicle"), Cart);
	Player->Possess(Cart);
	World.Leave(Player);

	APlayerController* const Returned = World.Join(TEXT("?Name=Ada"));
	EXPECT_EQ(Returned->GetPawn(), Cart);
	EXPECT_EQ(StateOf(Returned)->GetOwnedPawn(), Body);
	EXPECT_EQ(CountActors<AKRCharacterPlayer>(World), 1);
}

TEST_F(Login, ADamagedIdentityIsLoggedOnceAndTheLoginGoesOn)
{
	FClientIdentityInfo Identity;
	Identity.OfflineId = TEXT("A");
	Identity.AddAccountId(Account(EOnlineServices::Epic, 0xab));
	const FString Good = Identity.ToHexString();
	// Fixes the text form, including lower case, because the comparison operator of FString
	// ignores case. The damaged variants below are cut from this text.
	ASSERT_TRUE(Good.Equals(TEXT("020000004100010000000101000000ab"), ESearchCase::CaseSensitive));

	FTestWorld& World = Open();
	// The first variant has an odd number of digits (33 instead of 32), the second a letter that
	// is no hex digit, and the next two end too early.
	for (const FString& Text : { Good + TEXT("0"), Good.LeftChop(1) + TEXT("g"), Good.LeftChop(2), Good.Left(12), FString(TEXT("ffffff7f41")),
			 FString(TEXT("00000000ffffff7f")), FString(TEXT("00000000ffffffff")), FString(TEXT("000000000100000001ffffff7f00")) })
	{
		const FLogLines Log;
		APlayerController* const Player = World.Join(TEXT("?ClientIdentity=") + Text);
		ASSERT_TRUE(Player && Player->GetPawn());
		EXPECT_TRUE(StateOf(Player)->GetClientIdentity().IsEmpty()) << testing::PrintToString(Text);
		// Exactly one message of warning level or worse is allowed, so neither silence nor a flood
		// passes.
		EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 1) << testing::PrintToString(Text);
		World.Leave(Player);
	}
}

TEST_F(Login, AllowPossessAnyGivesAStrangerTheFirstLivingBody)
{
	FTestWorld& World = Open(TEXT("?allowPossessAny"));
	APlayerController* const Ada = World.Join(TEXT("?Name=Ada"));
	APlayerController* const Bo = World.Join(TEXT("?Name=Bo"));
	APawn* const AdasBody = Ada->GetPawn();
	APawn* const BosBody = Bo->GetPawn();
	World.Leave(Ada);
	World.Leave(Bo);
	// Ada left first and would be the first choice, but her body no longer exists, so the search
	// has to go on to Bo's.
	AdasBody->Destroy();

	EXPECT_EQ(World.Join(TEXT("?Name=Cy"))->GetPawn(), BosBody);
	EXPECT_EQ(ModeOf(World).InactivePlayerArray.Num(), 1);
}

TEST_F(Login, AnOfflineHostTakesOverASavedPlayerWhoseRulesThenFollowHisSettings)
{
	FTestWorld& Server = Open();
	// The rule is set on the player and not in the settings, so the settings can only know it
	// later by taking it over from him.
	StateOf(Server.Join(TEXT("?Name=Ada")))->SetGodMode(true);
	Save(Server);
	CloseWorld(Server);

	FTestWorld& World = Open(TEXT("?loadgame=Restart"), { .NetMode = NM_Standalone });
	ASSERT_TRUE(AddLocalPlayer(World));
	// One body means that the local player has taken Ada's instead of getting a second one.
	EXPECT_EQ(CountActors<AKRCharacterPlayer>(World), 1);
	UKRAdvancedGameSettings* const Settings = World->GetSubsystem<UKRAdvancedGameSettings>();
	// First the saved rule has to reach the settings, and after that a change of the settings has
	// to reach the player.
	EXPECT_TRUE(Settings->GetBoolOptionValue(KRPlayerRules::GodMode));
	Settings->ForceSetOptionValue(KRPlayerRules::GodMode, FVariant(false), nullptr);
	EXPECT_FALSE(StateOf(World.GetPlayer())->GetPlayerRules().GodMode);
}

TEST_F(Login, TheOldestInactivePlayerIsDroppedWithAWarningAtTheCap)
{
	FTestWorld& World = Open();
	EXPECT_EQ(ModeOf(World).MaxInactivePlayers, 1000);
	ModeOf(World).MaxInactivePlayers = 1;
	const FLogLines Log;
	World.Leave(World.Join(TEXT("?Name=Ada")));
	World.Leave(World.Join(TEXT("?Name=Bo")));
	EXPECT_EQ(Log.Count(TEXT("of 'Ada' is dropped")), 1);
}

TEST_F(Login, StrangersTakeNothingFromAbsentPlayersWhoHaveSomething)
{
	FTestWorld& World = Open();
	ModeOf(World).MaxInactivePlayers = 3;
	const auto Visit = [&](const TCHAR* Name, int32 NumClay, bool bBuilds)
	{
		APlayerController* const Player = World.Join(FString(TEXT("?Name=")) + Name);
		if (NumClay > 0)
		{
			Cast<AKRCharacterPlayer>(Player->GetPawn())->GetInventory()->AddStack(FInventoryStack(NumClay, LoadContentClass(TEXT("Items/Desc_Clay"))));
		}
		if (bBuilds)
		{
			AKRStatisticsSubsystem::Get(World.Get())->Stat_ActorBuilt(LoadContentClass(TEXT("Machines/Build_Washery")), StateOf(Player));
		}
		World.Leave(Player);
	};
	// Gives the first letters in the order of the array, so one comparison checks both who is
	// there and in which order.
	const auto GetAbsent = [&]
	{
		FString Names;
		for (const APlayerState* State : ModeOf(World).InactivePlayerArray)
		{
			Names += State->GetPlayerName().Left(1);
		}
		return Names;
	};
	Visit(TEXT("Ada"), 1, false);
	Visit(TEXT("Bo"), 0, true);
	for (const TCHAR* Stranger : { TEXT("X"), TEXT("Y"), TEXT("Z") })
	{
		Visit(Stranger, 0, false);
	}
	// Five have left and three may stay. X and Y, who have neither items nor buildings, make room,
	// although Ada and Bo have been away longer.
	EXPECT_EQ(GetAbsent(), TEXT("ABZ"));
	EXPECT_EQ(CountActors<AKRCharacterPlayer>(World), 3);

	// Those who carry something stay, even if they are too many.
	for (const TCHAR* Carrier : { TEXT("C"), TEXT("D"), TEXT("E") })
	{
		Visit(Carrier, 1, false);
	}
	// Z and also Bo, who has built but carries nothing, are gone. The four carriers stay although
	// the cap is 3.
	EXPECT_EQ(GetAbsent(), TEXT("ACDE"));
	EXPECT_EQ(CountActors<AKRCharacterPlayer>(World), 4);
}

TEST_F(Login, WhoeverHasJoinedTwiceFindsTheItemsOfHisOtherBodyInACrate)
{
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	FTestWorld& World = Open();
	const auto Join = [&World] { return World.Join(TEXT("?Name=Ada"), TEXT("His account")); };
	// The second login finds the first player still present, so it gets a body of its own under
	// the same identity.
	APlayerController* const Twins[] = { Join(), Join() };
	for (APlayerController* const Twin : Twins)
	{
		Cast<AKRCharacterPlayer>(Twin->GetPawn())->GetInventory()->AddStack(FInventoryStack(7, Clay));
	}
	// Read while the second twin still plays, since his controller cannot be asked any more after
	// he has left.
	const FVector OtherPlace = Twins[1]->GetPawn()->GetActorLocation();
	World.Leave(Twins[0]);
	World.Leave(Twins[1]);
	const auto CountClay = [&](APlayerController* Player) { return Cast<AKRCharacterPlayer>(Player->GetPawn())->GetInventory()->GetNumItems(Clay); };
	// 7 and not 14: the stacks of the two bodies are not added together but stay apart.
	EXPECT_EQ(CountClay(Join()), 7);

	EXPECT_EQ(ModeOf(World).InactivePlayerArray.Num(), 0);
	const AKRCrate* const Crate = FindActor<AKRCrate>(World);
	ASSERT_TRUE(Crate);
	EXPECT_EQ(Crate->GetInventory()->GetNumItems(Clay), 7);
	EXPECT_LT(FVector::Dist2D(Crate->GetActorLocation(), OtherPlace), 300.0);
	EXPECT_EQ(CountClay(World.Join(TEXT("?ClientIdentity=00"))), 0) << "a player without an identity begins anew";
}

TEST_F(Login, WhoeverHasJoinedTwiceAndLeftWhileDeadFindsTheItemsThatHeKeptInACrate)
{
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	FTestWorld& World = Open();
	APlayerController* const Twins[] = { World.Join(TEXT("?Name=Ada")), World.Join(TEXT("?Name=Ada")) };
	// The different amounts, 1 and 7, tell whose items end up in the crate.
	Cast<AKRCharacterPlayer>(Twins[0]->GetPawn())->GetInventory()->AddStack(FInventoryStack(1, Clay));
	StateOf(Twins[1])->GetInventoryToRespawnWith().mInventoryStacks.Add(FInventoryStack(7, Clay));
	// Without a body the 7 clay exist only in the player state, which is about to be given up in
	// favour of the other twin.
	Twins[1]->GetPawn()->Destroy();
	World.Leave(Twins[0]);
	World.Leave(Twins[1]);
	World.Join(TEXT("?Name=Ada"));
	EXPECT_EQ(ModeOf(World).InactivePlayerArray.Num(), 0);
	const AKRCrate* const Crate = FindActor<AKRCrate>(World);
	ASSERT_TRUE(Crate);
	EXPECT_EQ(Crate->GetInventory()->GetNumItems(Clay), 7);
}

TEST_F(Login, WhoeverHasLookedInWithASecondClientComesBackAsHimself)
{
	struct FCase
	{
		const char* Name;
		// Both arrays are indexed by the number of the twin, 0 for the one who joined first.
		int32 NumBuilt[2];
		bool bCarriesMore[2]; // than the start items
		// The number of the twin as whom the player has to come back. Among the cases, buildings
		// count before items, and without a difference the first twin wins.
		int32 Expected;
	};
	UClass* const Washery = LoadContentClass(TEXT("Machines/Build_Washery"));
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	for (const FCase& Case : {
			 FCase{ "Neither has done anything.", { 0, 0 }, { false, false }, 0 },
			 FCase{ "The first one has built, and the second one only carries more.", { 1, 0 }, { false, true }, 0 },
			 FCase{ "The first one has built more.", { 2, 1 }, { false, false }, 0 },
			 FCase{ "Only the second one has built.", { 0, 1 }, { false, false }, 1 },
			 FCase{ "Only the second one has picked something up.", { 0, 0 }, { false, true }, 1 },
		 })
	{
		// Each case runs with both orders of leaving, because the result must not depend on who
		// left last.
		for (const int32 First : { 0, 1 })
		{
			for (const bool bRestarts : { false, true })
			{
				if (bRestarts && Case.NumBuilt[0] == Case.NumBuilt[1] && Case.bCarriesMore[0] == Case.bCarriesMore[1])
				{
					continue; // Nothing tells them apart any more.
				}
				SCOPED_TRACE(testing::Message() << Case.Name << " Number " << First << " leaves first" << (bRestarts ? ", and the server restarts." : "."));
				FTestWorld* World = &Open();
				APlayerController* Twins[2];
				for (int32 Number = 0; Number < 2; ++Number)
				{
					Advance(1.0);
					Twins[Number] = World->Join(TEXT("?Name=Ada"));
					// The list serves as a label that travels with the player state and survives
					// the restart. It tells at the end which twin has come back.
					StateOf(Twins[Number])->SetPrivateTodoList(FString::FromInt(Number));
					if (Case.NumBuilt[Number] > 0)
					{
						AKRStatisticsSubsystem::Get(World->Get())->Stat_ActorBuilt(Washery, StateOf(Twins[Number]), Case.NumBuilt[Number]);
					}
					if (Case.bCarriesMore[Number])
					{
						CastChecked<AKRCharacterPlayer>(Twins[Number]->GetPawn())->GetInventory()->AddStack(FInventoryStack(1, Clay));
					}
				}
				World->Leave(Twins[First]);
				if (bRestarts)
				{
					// The other twin is still online here and becomes absent through the restart
					// itself.
					World = &Restart(*World);
				}
				else
				{
					World->Leave(Twins[1 - First]);
				}
				EXPECT_EQ(StateOf(World->Join(TEXT("?Name=Ada")))->GetPrivateTodoList(), FString::FromInt(Case.Expected));
				CloseWorld(*World);
			}
		}
	}
}

TEST_F(Login, StrangersOfOneNetworkAreRationedAndKnownPlayersPass)
{
	FTestWorld& Server = Open();
	ValueOf<int32>(&ModeOf(Server), TEXT("mMaxStrangersPerAddress")) = 3;
	uint8 LastByte = 0;
	const auto IsLetIn = [&](const TCHAR* Name)
	{
		// Each comes from another address of the same network.
		const FNetAddress Host = { .Bytes = { 0x20, 0x01, 0x0d, 0xb8, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, ++LastByte } };
		// The name is what makes Bo known on his second visit, as his address is a new one each
		// time.
		FTestWorld& Client = ConnectFrom(Server, Host, FString(TEXT("?Name=")) + Name);
		Advance(2);
		// Works only because the clients come one at a time. Each is closed afterwards, and the
		// half second lets the server notice it before the next one is counted.
		const bool bIsIn = Server->GetGameState()->PlayerArray.Num() == 1;
		CloseWorld(Client);
		Advance(0.5);
		return bIsIn;
	};
	for (const TCHAR* Name : { TEXT("Ada"), TEXT("Bo"), TEXT("Cy") })
	{
		EXPECT_TRUE(IsLetIn(Name));
	}
	EXPECT_FALSE(IsLetIn(TEXT("Di")));
	// Bo passes although the three places for strangers are used up, because the server has met
	// him before.
	EXPECT_TRUE(IsLetIn(TEXT("Bo")));
	Advance(60.0, 0.25f);
	EXPECT_TRUE(IsLetIn(TEXT("Di")));
	// The minute has made room for one more stranger, not for three: Di uses it, and Ed is turned
	// away.
	EXPECT_FALSE(IsLetIn(TEXT("Ed")));

	Connect(Server, TEXT("Ed"));
	EXPECT_TRUE(StateOf(Server, TEXT("Ed"))) << "who has another network";
}

TEST_F(Login, AReturningPlayerKeepsHisSlotUnlessItIsTakenAndColoursGoRound)
{
	const TArray<FPlayerColorData>& Colors = GetDefault<UKRPlayerSettings>()->mPlayerColors;
	// The expected colour numbers below hold only for a palette of five.
	ASSERT_EQ(Colors.Num(), 5);
	FTestWorld& World = Open();
	const auto Join = [&](const TCHAR* Name, int32 Slot, int32 Color)
	{
		APlayerController* const Player = World.Join(FString(TEXT("?Name=")) + Name);
		EXPECT_EQ(StateOf(Player)->GetSlotNum(), Slot) << testing::PrintToString(FString(Name));
		EXPECT_EQ(Colors.IndexOfByKey(StateOf(Player)->GetPlayerColorData()), Color) << testing::PrintToString(FString(Name));
		return Player;
	};
	Join(TEXT("Ada"), 0, 0);
	World.Leave(Join(TEXT("Bo"), 1, 1));
	// His slot is still free and he gets it back, but the colour moves on from 1 to 2.
	World.Leave(Join(TEXT("Bo"), 1, 2));
	Join(TEXT("Cy"), 1, 3);
	// Cy has taken slot 1 in the meantime, so Bo gets the next free one, 2.
	Join(TEXT("Bo"), 2, 4);
	// After colour 4 the round starts again. Ada still wears 0, so Di gets 1, which nobody present
	// has.
	Join(TEXT("Di"), 3, 1);
}

TEST_F(Login, AnOnlineUserIsFoundOnlyByAValidAccount)
{
	FTestWorld& World = Open();
	World.Join(TEXT("?Name=Ada"));
	AKRPlayerState* const Bo = StateOf(World.Join(TEXT("?Name=Bo")));
	Bo->SetUniqueId(Account(EOnlineServices::Epic, 2));
	UOnlineUserInfo* const User = NewObject<UOnlineUserInfo>();
	// An invalid account must match nobody, or the user would be taken for some player who has no
	// valid account either.
	User->AddBackendLink(UE::Online::FAccountId());
	EXPECT_EQ(AKRGameState::Get(World.Get())->FindPlayerStateForOnlineUser(User), nullptr);
	User->AddBackendLink(Account(EOnlineServices::Epic, 2));
	EXPECT_EQ(AKRGameState::Get(World.Get())->FindPlayerStateForOnlineUser(User), Bo);
}

TEST_F(Login, OnlyTheFirstPlayerOfAWorldGetsTheStartItemsOfItsTiers)
{
	EnableOnboarding();
	EnableStartItems();
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	const auto ClayOfNewPlayer = [Clay](FTestWorld& World, const TCHAR* Options)
	{
		AKRCharacterPlayer* const Body = CastChecked<AKRCharacterPlayer>(World.Join(Options)->GetPawn());
		return Body->GetInventory()->GetNumItems(Clay);
	};
	FTestWorld& Plain = Open();
	EXPECT_EQ(ClayOfNewPlayer(Plain, TEXT("?Name=Ada")), 6);
	// While she is still landing, neither she nor her items are saved.
	ASSERT_TRUE(AdvanceUntil([&Plain] { return !AKRTutorialIntroManager::Get(Plain.Get())->GetStartingPod()->IsIntroSequencePlaying(); }, 120));
	// Bo is new, but the restarted world has already had its first player.
	EXPECT_EQ(ClayOfNewPlayer(Restart(Plain), TEXT("?Name=Bo")), 0);
	EXPECT_EQ(ClayOfNewPlayer(Open(TEXT("?skiponboarding")), TEXT("?Name=Ada")), 6 + 2 * 20);

	FTestWorld& Creative = Open();
	// Creative mode and tier have to be set before the join, because the items are counted right
	// after it.
	AKRGameState::Get(Creative.Get())->SetCreativeModeEnabled();
	Creative->GetSubsystem<UKRAdvancedGameSettings>()->ForceSetOptionValue(KRGameRules::StartingTier, FVariant(2), nullptr);
	// 6 + 40 + 16 = 62, against 46 in the world above that only skips the onboarding.
	EXPECT_EQ(ClayOfNewPlayer(Creative, TEXT("?Name=Ada")), 6 + 2 * 20 + 2 * 8);
}

TEST_F(Login, TheStartFollowsTheOverrideTheDebugTagTheTradingPostAndTheSessionsTag)
{
	// The rows set the sources against each other: the override beats the URL, ignoring case, the
	// debug tag beats the trading post, and the post beats the URL. A debug tag without a matching
	// start falls back to the URL. "None" is the name that GetNameSafe gives for null. The session
	// tag in the last column stays the same whichever start is chosen.
	const struct
	{
		const TCHAR *URL, *DebugTag, *Override, *Start, *SessionTag;
	} Cases[] = {
		{ TEXT("Starts?startloc=Heath"), TEXT(""), TEXT(""), TEXT("Heath"), TEXT("Heath") },
		{ TEXT("Starts?startloc=Quarry"), TEXT("Nowhere"), TEXT(""), TEXT("QuarryRim"), TEXT("Quarry") },
		{ TEXT("Starts?startloc=Heath"), TEXT(""), TEXT("bURIED"), TEXT("Buried"), TEXT("Heath") },
		{ TEXT("Starts?startloc=Nowhere"), TEXT(""), TEXT(""), TEXT("None"), TEXT("Nowhere") },
		{ TEXT("TradingPost"), TEXT(""), TEXT(""), TEXT("Post"), TEXT("Quarry") },
		{ TEXT("TradingPost?startloc=Heath"), TEXT(""), TEXT(""), TEXT("Post"), TEXT("Heath") },
		{ TEXT("TradingPost?startloc=Heath"), TEXT("Quarry"), TEXT(""), TEXT("QuarryRim"), TEXT("Heath") },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		// Written in each case, also when empty, so that the override of one row does not reach
		// the next.
		SetConsoleVariable(TEXT("KRGameMode.PlayerStartOverride"), Case.Override);
		FTestWorld& World = OpenWorld(FString(TEXT("/PlayerTests/")) + Case.URL);
		ModeOf(World).SetDebugStartingPoint(Case.DebugTag);
		// Repeated so that a choice that varies between calls does not pass by luck.
		for (int32 Try = 0; Try < 8; ++Try)
		{
			EXPECT_EQ(GetNameSafe(ModeOf(World).ChoosePlayerStart(nullptr)), Case.Start);
		}
		EXPECT_EQ(ModeOf(World).GetStartingPointTagName(), FName(Case.SessionTag));
		CloseWorld(World);
	}
}

TEST_F(Login, ManyNewPlayersFindRoomAtOneStartAndDoNotWallEachOtherIn)
{
	constexpr double RoomToPass = 155.0; // for a third body between two others
	for (const TCHAR* const Obstacle : { TEXT(""), TEXT("Machines/Build_Smelter") })
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Obstacle));
		FTestWorld& Server = Open(TEXT("?startloc=Meadow?MaxPlayers=100"));
		// The first obstacle is the empty text, which means an open field.
		if (*Obstacle)
		{
			SpawnBuilding(Server, Obstacle); // The start is inside it.
		}
		const FLogLines Log;
		TArray<FVector> Places;
		for (int32 Index = 0; Index < 40; ++Index)
		{
			const APlayerController* const Player = Server.Join(FString::Printf(TEXT("?Name=Player%d"), Index));
			// The place is read a moment after the join, so it is where the body stays and not
			// only where it was put.
			Advance(0.1);
			const FVector Place = Player->GetPawn()->GetActorLocation();
			EXPECT_LT(Place.Size(), 1500.0);
			// Each place is compared with all earlier ones, so in the end no two of the 40 are
			// closer than 155 on the ground.
			EXPECT_FALSE(Places.ContainsByPredicate([&](const FVector& Other) { return FVector::Dist2D(Place, Other) < RoomToPass; })) << Index;
			Places.Add(Place);
		}
		EXPECT_FALSE(Log.Contains(TEXT("No Player Start was found")));
		CloseWorld(Server);
	}
}

TEST_F(Login, OnlyAnAdministratorRunsCommandsAndARevokedOneLosesHisCheats)
{
	FTestWorld& Server = Open(TEXT("?game=/Script/TestPlayers.CheatingGameMode"));
	AKRPlayerController* const Remote = CastChecked<AKRPlayerController>(Connect(Server, TEXT("Ada")).GetPlayer());
	AKRPlayerController* const Ada = CastChecked<AKRPlayerController>(Server->GetFirstPlayerController());
	// Allowed cheats alone must not be enough, as the first question below still gets no answer.
	Server->GetAuthGameMode<ACheatingGameMode>()->bAllowCheats = true;
	FLogLines Log;
	// Asks from the client and gives the call a second to reach the server and the answer to come
	// back. Clearing the log first keeps an earlier answer from counting again.
	const auto IsAnswered = [&]
	{
		Log.Clear();
		Remote->Server_Admin(TEXT("Gibberish"));
		Advance(1);
		return Log.Contains(TEXT("Server: Command not recognized: Gibberish"));
	};
	EXPECT_FALSE(IsAnswered());

	Ada->OnAdminRightsGranted();
	EXPECT_TRUE(IsAnswered());
	EXPECT_TRUE(StateOf(Remote)->IsServerAdmin() && Remote->GetAdminInterface() && Remote->GetReplicatedCheatManager());
	// An administrator's command must not bring down the server. The test could not go on in the
	// same process otherwise.
	Remote->Server_Admin(TEXT("CrashTheGame"));
	Advance(1);

	const int32 NumSubObjects = Ada->GetReplicatedSubObjects().Num();
	Ada->OnAdminRightsRevoked();
	// Exactly one replicated object has to be taken off the list. If it stayed there, the client
	// would keep its cheats.
	EXPECT_EQ(Ada->GetReplicatedSubObjects().Num(), NumSubObjects - 1);
	EXPECT_FALSE(IsAnswered());
	EXPECT_FALSE(StateOf(Remote)->IsServerAdmin() || Remote->GetReplicatedCheatManager() || FindActor<AKRAdminInterface>(Server));

	ChangeDefaults<UKRSubsystemClasses>()->mAdminInterfaceClass = nullptr;
	Ada->OnAdminRightsGranted();
	// Checked before the next question, because that one clears the log.
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Error), 1);
	EXPECT_FALSE(IsAnswered());
}

TEST_F(Login, AClientAppliesOnlyABandwidthCapBelowItsConfiguredSpeed)
{
	FTestWorld& Server = Open();
	AKRPlayerController* const Remote = CastChecked<AKRPlayerController>(Connect(Server, TEXT("Ada")).GetPlayer());
	AKRPlayerController* const Ada = CastChecked<AKRPlayerController>(Server->GetFirstPlayerController());
	Remote->Server_UpdateCappedBandwidth(30000);
	Ada->Client_UpdateCappedBandwidth(20000);
	// Sent after the lower cap to show that a huge value does not lift the speed again.
	Ada->Client_UpdateCappedBandwidth(MAX_int32);
	Advance(1);
	EXPECT_EQ(Ada->GetNetConnection()->CurrentNetSpeed, 30000);
	EXPECT_EQ(Remote->GetNetConnection()->CurrentNetSpeed, 20000);
	// Proves that the second cap did arrive, so the unchanged speed of 20000 is a decision of the
	// client and not a lost call.
	EXPECT_EQ(Remote->ClientCap, MAX_int32);
}
