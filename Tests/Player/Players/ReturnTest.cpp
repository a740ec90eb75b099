#include "PlayersFixture.h"

#include "Containers/StringConv.h"
#include "SeedOf.h"
#include "ValueOf.h"

#include <cstdlib>

namespace
{
	/** A player of a full server, whose client crashes and returns. */
	struct FRegular
	{
		FString Name;
		const APawn* Body = nullptr;
		FTestWorld* Client = nullptr; // null while he is away
		double CrashTime = 0.0; // of the last client that played
		double JoinTime = 0.0;

		bool IsJoining() const { return Client && Client->GetContext().PendingNetGame; }
		bool IsRefused() const { return Client && !IsJoining() && Client->Get()->GetNetMode() != NM_Client; }
		bool IsPlaying() const { return Client && !IsJoining() && !IsRefused() && Client->GetPlayer(); }
		int32 GetPort() const
		{
			const UNetDriver* const Driver = IsJoining() ? Client->GetContext().PendingNetGame->GetNetDriver() : Client->Get()->GetNetDriver();
			return Driver->GetSocket()->GetLocalAddress().Port;
		}
	};

	class Return : public FPlayersFixture
	{
	public:
		FNetAddress ChooseHost() { return { .Bytes = { 0x20, uint8(1 + Random.RandHelper(3)) } }; }

		/** Ends a client without a word to the server, and keeps others from its port. */
		void Crash(FRegular& Player)
		{
			const int32 Port = Player.GetPort();
			NetSockets::SetLocalConditions({ .Port = Port, .bIsMute = true });
			CloseWorld(*Player.Client);
			Player.Client = nullptr;
			FString Error;
			OldPorts.Add(NetSockets::OpenLocal(Port, Error));
		}

		FRandomStream Random{ SeedOf(11) };
		TArray<TUniquePtr<INetSocket>> OldPorts;
	};
}

TEST_F(Return, PlayersOfAFullServerWhoCrashAndReturnInAnyOrderKeepTheirOnlyBodies)
{
	constexpr int32 NumPlayers = 4;
	const char* const Wanted = std::getenv("RETURN_ROUNDS");
	const int32 NumRounds = Wanted ? std::atoi(Wanted) : 1;
	for (int32 Round = 0; Round < NumRounds && !HasFailure(); ++Round)
	{
		FTestWorld& Server = Open(FString::Printf(TEXT("?MaxPlayers=%d"), NumPlayers));
		ValueOf<int32>(&ModeOf(Server), TEXT("mMaxStrangersPerAddress")) = 1000;
		TArray<FRegular> Players;
		for (int32 Index = 0; Index < NumPlayers; ++Index)
		{
			const FString Name = FString::Printf(TEXT("Regular%d"), Index);
			FTestWorld& Client = Connect(Server, *Name);
			Players.Add({ Name, StateOf(Server, *Name)->GetPawn(), &Client });
		}
		FString Story;
		const auto Tell = [&](const FRegular& Player, const TCHAR* Deed) { Story += FString::Printf(TEXT("%s %s; "), *Player.Name, Deed); };
		const auto Act = [&](FRegular& Player)
		{
			if (!Player.Client)
			{
				Player.Client = &ConnectFrom(Server, ChooseHost(), TEXT("?Name=") + Player.Name);
				Player.JoinTime = Server->GetRealTimeSeconds();
				Tell(Player, TEXT("joins"));
			}
			else if (Player.IsRefused())
			{
				constexpr double LongestLogin = 16.0;
				EXPECT_GT(Player.JoinTime + LongestLogin, Player.CrashTime + Server->GetNetDriver()->ConnectionTimeout)
					<< TCHAR_TO_UTF8(*Player.Name) << " has lost his place to a stranger";
				CloseWorld(*Player.Client);
				Player.Client = nullptr;
				Tell(Player, TEXT("was refused"));
			}
			else if (const int32 Choice = Random.RandHelper(4); Choice < 2)
			{
				Tell(Player, Player.IsJoining() ? TEXT("crashes while he joins") : TEXT("crashes"));
				Player.CrashTime = Player.IsPlaying() ? Server->GetRealTimeSeconds() : Player.CrashTime;
				Crash(Player);
			}
			else if (Choice == 2)
			{
				NetSockets::MoveLocal(Player.GetPort(), ChooseHost());
				Tell(Player, TEXT("gets another address"));
			}
			else if (Player.IsJoining())
			{
				CloseWorld(*Player.Client);
				Player.Client = nullptr;
				Tell(Player, TEXT("gives up"));
			}
		};
		TArray<FTestWorld*> Strangers;
		for (int32 Step = 0; Step < 25; ++Step)
		{
			Act(Players[Random.RandHelper(NumPlayers)]);
			if (Random.RandHelper(5) == 0)
			{
				Strangers.Add(&ConnectFrom(Server, ChooseHost(), FString::Printf(TEXT("?Name=Stranger%d"), Step)));
			}
			TArray<bool> WasPlaying;
			for (const FRegular& Player : Players)
			{
				WasPlaying.Add(Player.IsPlaying());
			}
			if (APlayerController* const Pausing = Server->GetFirstPlayerController(); Pausing && Random.RandHelper(4) == 0)
			{
				Pausing->SetPause(!Pausing->IsPaused());
				Story += Pausing->IsPaused() ? TEXT("the game is paused; ") : TEXT("the game goes on; ");
			}
			const double Seconds = Random.FRandRange(0.0, Random.RandHelper(4) == 0 ? 20.0 : 3.0);
			Advance(Seconds, 0.05f);
			Story += FString::Printf(TEXT("%.1f s; "), Seconds);
			for (int32 Index = 0; Index < NumPlayers; ++Index)
			{
				EXPECT_TRUE(!WasPlaying[Index] || Players[Index].IsPlaying()) << TCHAR_TO_UTF8(*Players[Index].Name) << " was thrown out";
			}
			EXPECT_LE(Server->GetNumPlayerControllers(), NumPlayers);
			if (HasFailure())
			{
				break;
			}
		}
		ModeOf(Server).ClearPause();
		for (FTestWorld* const Stranger : Strangers)
		{
			CloseWorld(*Stranger);
		}
		for (int32 Try = 0; Try < 2; ++Try)
		{
			Advance(20.0, 0.05f);
			for (FRegular& Player : Players)
			{
				EXPECT_FALSE(Player.IsJoining()) << TCHAR_TO_UTF8(*Player.Name) << " waits for ever";
				if (!Player.IsPlaying())
				{
					if (Player.Client)
					{
						CloseWorld(*Player.Client);
					}
					Player.Client = &ConnectFrom(Server, ChooseHost(), TEXT("?Name=") + Player.Name);
				}
			}
		}
		Advance(20.0, 0.05f);
		for (const FRegular& Player : Players)
		{
			const AKRPlayerState* const State = StateOf(Server, *Player.Name);
			EXPECT_TRUE(State && Player.IsPlaying()) << TCHAR_TO_UTF8(*Player.Name);
			EXPECT_TRUE(State && State->GetPawn() == Player.Body) << TCHAR_TO_UTF8(*Player.Name) << " has another body";
		}
		EXPECT_EQ(Server->GetNumPlayerControllers(), NumPlayers);
		EXPECT_FALSE(HasFailure()) << "round " << Round << ": " << TCHAR_TO_UTF8(*Story);
		CloseWorld(Server);
		OldPorts.Empty();
		NetSockets::SetLocalConditions({});
	}
}
