/*
 * Runs a full server through random crashes, moves, kicks, pauses and restarts, and checks that
 * each player still ends up with his one state and body. Begin fills the server and gives each
 * body its own number of clay. The steps of the test then act on random players, and Wait lets
 * time pass and checks that nobody was thrown out. Gather brings all of them back before the
 * bodies are compared, and End clears what the round has left, so the next can begin. Events are
 * collected in Story, which is printed if a round fails.
 */
#include "PlayersFixture.h"

#include "Containers/StringConv.h"
#include "CountItems.h"
#include "GameFramework/GameSession.h"
#include "OneCore.h"
#include "Rounds.h"

#include <utility>

namespace
{
	// So far in the past that a place held since then has long expired, which excuses any later
	// refusal.
	constexpr double Never = -1000.0;

	/** A player of a full server, whose client crashes and returns. */
	struct FRegular
	{
		FString Name;
		int32 NumClay = 0; // The number in his body, which no other body has. By it, the body is known again after a restart.
		FTestWorld* Client = nullptr; // null while he is away
		/** Whether he has begun to play at another machine too. There he takes his own place and body if this client is silent for too long. */
		bool bPlaysTwice = false;
		int32 SilentPort = 0; // while nothing that his client sends arrives
		double CrashTime = Never; // of the last client that played
		double JoinTime = 0.0;

		bool IsJoining() const { return Client && Client->GetContext().PendingNetGame; }
		// A client that was turned away has no pending connection any more and is back in a world
		// that is not a client's.
		bool IsRefused() const { return Client && !IsJoining() && Client->Get()->GetNetMode() != NM_Client; }
		// A client that is connected but has no player yet is in none of the three conditions.
		bool IsPlaying() const { return Client && !IsJoining() && !IsRefused() && Client->GetPlayer(); }
		// Needs a client that is joining or connected. Until the join is complete, the socket
		// belongs to the pending game and not to the world.
		int32 GetPort() const
		{
			const UNetDriver* const Driver = IsJoining() ? Client->GetContext().PendingNetGame->GetNetDriver() : Client->Get()->GetNetDriver();
			return Driver->GetSocket()->GetLocalAddress().Port;
		}
	};

	class Return : public FPlayersFixture
	{
	public:
		static constexpr int32 NumPlayers = 4;

		void Begin()
		{
			Server = &Open(ServerOptions);
			for (int32 Index = 0; Index < NumPlayers; ++Index)
			{
				// The bodies get 1, 2, 3 and 4 pieces of clay, 10 in all.
				FRegular& Player = Players.Add_GetRef({ FString::Printf(TEXT("Regular%d"), Index), Index + 1 });
				Player.Client = &Connect(*Server, *Player.Name);
				StateOf(*Server, Player.Name)->GetPawn<AKRCharacterPlayer>()->GetInventory()->AddStack(FInventoryStack(Player.NumClay, Clay));
			}
		}

		/** The players come along. */
		void Travel()
		{
			Tell(TEXT("the server travels"));
			CloseStrangers();
			const UWorld* const OldWorld = Server->Get();
			ModeOf(*Server).RebootSession();
			// The test world stays the same object while the world inside it is replaced, so the
			// change is seen by the inner pointer.
			ASSERT_TRUE(AdvanceUntil([&] { return Server->Get() != OldWorld; }));
			for (FRegular& Player : Players)
			{
				// A place that was held for a crashed client is not counted on after the travel.
				Player.CrashTime = Never;
			}
			Advance(10.0, 0.05f);
		}

		void RestartServer()
		{
			Tell(TEXT("the server restarts"));
			Server = &Restart(*Server, ServerOptions);
			CloseStrangers();
			for (FRegular& Player : Players)
			{
				Leave(Player);
				Player.CrashTime = Never;
			}
		}

		// Does one thing that fits the player's condition: he joins if he is away, gives up if he
		// was refused, and otherwise draws one of eight numbers, two of which mean a crash. He
		// must not be silent at the time.
		void ActAtRandom(FRegular& Player)
		{
			if (!Player.Client)
			{
				Tell(Player, TEXT("joins"));
				Join(Player);
				return;
			}
			if (Player.IsRefused())
			{
				constexpr double LongestLogin = 16.0;
				// A refusal is wrong while the server still holds his place, which it does until
				// the timeout after his crash. With a crash at 100 and a timeout of 60, a login
				// begun at 120 ends by 136, before 160, so he had a right to his place. One begun
				// at 150 may last until 166, when a stranger could have taken it.
				EXPECT_TRUE(Player.bPlaysTwice || Player.JoinTime + LongestLogin > Player.CrashTime + (*Server)->GetNetDriver()->ConnectionTimeout)
					<< TCHAR_TO_UTF8(*Player.Name) << " has lost his place to a stranger";
				Tell(Player, TEXT("was refused"));
				Leave(Player);
				return;
			}
			switch (Random.RandHelper(8))
			{
			case 0:
				Tell(Player, TEXT("gets another address"));
				NetSockets::MoveLocal(Player.GetPort(), ChooseHost());
				return;
			case 1:
				Tell(Player, TEXT("is silent for a while"));
				Player.SilentPort = Player.GetPort();
				NetSockets::SetLocalConditions({ .Port = Player.SilentPort, .bIsMute = true });
				return;
			case 2:
				Tell(Player, TEXT("is refused at another machine"));
				// The impossible number of split screens gets this login refused. It must not cost
				// the real player his place, so bPlaysTwice stays false.
				Strangers.Add(&ConnectFrom(*Server, ChooseHost(), TEXT("?SplitscreenCount=99?Name=") + Player.Name));
				return;
			case 3:
				Tell(Player, TEXT("joins at another machine"));
				Strangers.Add(&ConnectFrom(*Server, ChooseHost(), TEXT("?Name=") + Player.Name));
				Player.bPlaysTwice = true;
				return;
			case 4:
				Tell(Player, TEXT("is kicked"));
				if (const AKRPlayerState* const State = StateOf(*Server, Player.Name))
				{
					ModeOf(*Server).GameSession->KickPlayer(State->GetPlayerController(), FText());
					Player.CrashTime = Never; // If he was joining, the client that he left behind was kicked, and with it went his place.
				}
				Leave(Player);
				return;
			case 5:
				Tell(Player, TEXT("leaves"));
				Leave(Player);
				return;
			default: Crash(Player);
			}
		}

		void Join(FRegular& Player)
		{
			Player.Client = &ConnectFrom(*Server, ChooseHost(), TEXT("?Name=") + Player.Name);
			// Real time also runs on while the game is paused, so it can be compared with the
			// crash time.
			Player.JoinTime = (*Server)->GetRealTimeSeconds();
		}

		/** Ends a client in good order, which frees his place. */
		void Leave(FRegular& Player)
		{
			if (Player.Client)
			{
				// A client that played gives its place back on leaving. One that was still joining
				// does not, so the time of an earlier crash remains valid.
				Player.CrashTime = Player.IsPlaying() ? Never : Player.CrashTime;
				CloseWorld(*std::exchange(Player.Client, nullptr));
			}
		}

		/** Ends a client without a word to the server, and keeps others from its port. */
		void Crash(FRegular& Player)
		{
			Tell(Player, Player.IsJoining() ? TEXT("crashes while he joins") : TEXT("crashes"));
			Player.CrashTime = Player.IsPlaying() ? (*Server)->GetRealTimeSeconds() : Player.CrashTime;
			// The port has to be read before the client is gone, and silenced before it closes, or
			// the server would hear the goodbye. It is then occupied until the round ends.
			const int32 Port = Player.GetPort();
			NetSockets::SetLocalConditions({ .Port = Port, .bIsMute = true });
			CloseWorld(*std::exchange(Player.Client, nullptr));
			FString Error;
			OldPorts.Add(NetSockets::OpenLocal(Port, Error));
		}

		void TogglePause()
		{
			if (APlayerController* const Pausing = (*Server)->GetFirstPlayerController())
			{
				Pausing->SetPause(!Pausing->IsPaused());
				Tell(Pausing->IsPaused() ? TEXT("the game is paused") : TEXT("the game goes on"));
			}
		}

		void CloseStrangers()
		{
			// The list is emptied before the worlds are closed, so no closed world stays in it.
			for (FTestWorld* const Stranger : std::exchange(Strangers, {}))
			{
				CloseWorld(*Stranger);
			}
		}

		/** Lets time pass, in which nobody who plays may be thrown out. Then those who are silent can be heard again. */
		void Wait(double Seconds)
		{
			// Remembers who plays before the time passes. The pointers remain valid because
			// Players does not change in here.
			TArray<FRegular*> Playing;
			for (FRegular& Player : Players)
			{
				if (Player.IsPlaying())
				{
					Playing.Add(&Player);
				}
			}
			Tell(*FString::Printf(TEXT("%.1f s"), Seconds));
			Advance(Seconds, 0.05f);
			for (const FRegular* const Player : Playing)
			{
				EXPECT_TRUE(Player->IsPlaying() || Player->bPlaysTwice) << TCHAR_TO_UTF8(*Player->Name) << " was thrown out";
			}
			EXPECT_LE((*Server)->GetNumPlayerControllers(), NumPlayers);
			for (FRegular& Player : Players)
			{
				if (Player.SilentPort)
				{
					// Done after the check, so silence during the wait must not have cost the
					// player his place. The port returns to 0, which lets him act again.
					NetSockets::SetLocalConditions({ .Port = std::exchange(Player.SilentPort, 0) });
				}
			}
		}

		/** Lets all return, also those who have played at two machines. */
		void Gather()
		{
			ModeOf(*Server).ClearPause();
			CloseStrangers();
			for (FRegular& Player : Players)
			{
				// His place may have gone to the other machine, so he has to join afresh.
				if (Player.bPlaysTwice)
				{
					Leave(Player);
				}
			}
			// The second try is for those whose first login was refused, for instance because a
			// place was not free yet.
			for (int32 Try = 0; Try < 2; ++Try)
			{
				Wait(20.0);
				for (FRegular& Player : Players)
				{
					EXPECT_FALSE(Player.IsJoining()) << TCHAR_TO_UTF8(*Player.Name) << " waits for ever";
					if (!Player.IsPlaying())
					{
						Leave(Player);
						Join(Player);
					}
				}
			}
			Wait(20.0);
		}

		void ExpectEverybodyInHisBody()
		{
			int32 NumClay = 0;
			for (const FRegular& Player : Players)
			{
				const AKRPlayerState* const State = StateOf(*Server, Player.Name);
				const AKRCharacterPlayer* const Body = State ? State->GetPawn<AKRCharacterPlayer>() : nullptr;
				EXPECT_TRUE(Body && Player.IsPlaying()) << TCHAR_TO_UTF8(*Player.Name);
				// Whoever played at two machines may have got a new body, so his own number is not
				// checked.
				EXPECT_TRUE(Player.bPlaysTwice || (Body && Body->GetInventory()->GetNumItems(Clay) == Player.NumClay))
					<< TCHAR_TO_UTF8(*Player.Name) << " has another body";
				int32 NumStates = 0;
				for (TActorIterator<AKRPlayerState> It(*Server); It; ++It)
				{
					// Adds 1 for each state with his name. Two would mean that he returned as a
					// new player beside his old self.
					NumStates += It->GetPlayerName() == Player.Name;
				}
				EXPECT_EQ(NumStates, 1) << TCHAR_TO_UTF8(*Player.Name);
				NumClay += Player.NumClay;
			}
			// The total must still be 10, so no body was lost or doubled, not even one whose
			// number was not checked.
			EXPECT_EQ(CountItems(*Server, Clay), NumClay);
			EXPECT_EQ((*Server)->GetNumPlayerControllers(), NumPlayers);
		}

		void End()
		{
			CloseWorld(*Server);
			Players.Empty();
			// Destroys the sockets that kept the ports of crashed clients occupied.
			OldPorts.Empty();
			Story.Empty();
			NetSockets::SetLocalConditions({});
		}

		// Picks one of three hosts, so players and strangers often share an address.
		FNetAddress ChooseHost() { return { .Bytes = { 0x20, uint8(1 + Random.RandHelper(3)) } }; }
		void Tell(const TCHAR* Event) { Story += FString(Event) + TEXT("; "); }
		void Tell(const FRegular& Player, const TCHAR* Deed) { Tell(*(Player.Name + TEXT(" ") + Deed)); }

		const FString ServerOptions = FString::Printf(TEXT("?MaxPlayers=%d"), NumPlayers);
		UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
		FRandomStream Random;
		FTestWorld* Server = nullptr;
		TArray<FRegular> Players;
		TArray<FTestWorld*> Strangers;
		TArray<TUniquePtr<INetSocket>> OldPorts;
		FString Story;
	};
}

TEST_F(Return, PlayersOfAFullServerWhoCrashAndReturnInAnyOrderKeepTheirOnlyBodies)
{
	const FRounds Rounds(1);
	for (int32 Round = Rounds.First; Round < Rounds.End && !HasFailure(); ++Round)
	{
		// Both seeds follow from the round alone, so a failed round can be repeated with the same
		// events.
		SetSeed(Round + 1);
		Random.Initialize(SeedOf(Round + 11));
		Begin();
		// Stops at the first failure, so that the story ends close to its cause.
		for (int32 Step = 0; Step < 25 && !HasFailure(); ++Step)
		{
			// A restart and a travel each have a chance of 1 in 50, which makes about one of
			// either in 25 steps.
			if (const int32 Choice = Random.RandHelper(50); Choice == 0)
			{
				RestartServer();
			}
			else if (Choice == 1)
			{
				Travel();
			}
			for (int32 NumDeeds = 1 + Random.RandHelper(2); NumDeeds > 0; --NumDeeds)
			{
				// A silent player is left alone until Wait lets him be heard, because his port is
				// noted for that.
				if (FRegular& Player = Players[Random.RandHelper(NumPlayers)]; !Player.SilentPort)
				{
					ActAtRandom(Player);
				}
			}
			if (const int32 Choice = Random.RandHelper(5); Choice == 0)
			{
				// Strangers compete for places that seem free after a crash.
				Strangers.Add(&ConnectFrom(*Server, ChooseHost(), FString::Printf(TEXT("?Name=Stranger%d"), Step)));
			}
			else if (Choice == 1)
			{
				CloseStrangers();
			}
			if (Random.RandHelper(4) == 0)
			{
				TogglePause();
			}
			// One wait in four may last up to 20 s, the others up to 3 s, so returns come both
			// soon and long after a crash.
			Wait(Random.FRandRange(0.0, Random.RandHelper(4) == 0 ? 20.0 : 3.0));
		}
		Gather();
		ExpectEverybodyInHisBody();
		EXPECT_FALSE(HasFailure()) << "round " << Round << ": " << TCHAR_TO_UTF8(*Story);
		End();
	}
}
