/*
 * Lets players join and leave dedicated-server worlds and checks the ties between controller, pawn
 * and player state, then checks how URLs and their options are parsed. Join takes the options of a
 * login and, where a test needs it, an account by which the player is known again, and returns the
 * controller, or null when the login is refused. The order of the players is read from the
 * PlayerArray of the game state. The URL tests need no world and work on FURL and UGameplayStatics
 * directly.
 */
#include "Recorders.h"

#include "Engine/GameInstance.h"
#include "GameFramework/GameSession.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerState.h"
#include "Kismet/GameplayStatics.h"
#include "WorldFixture.h"

namespace
{
	class Players : public FWorldFixture
	{
	protected:
		FTestWorld& World = OpenWorld(TEXT("/Tests/Maps/Order"), { NM_DedicatedServer, UGameInstance::StaticClass() });

		// Gives the names in the order of PlayerArray, so that comparing the lists checks
		// membership and order together.
		TArray<FString> GetNames() const
		{
			TArray<FString> Names;
			for (const APlayerState* State : World->GetGameState()->PlayerArray)
			{
				Names.Add(State->GetPlayerName());
			}
			return Names;
		}
	};

	TEST_F(Players, GetABodyAndKeepTheirOrder)
	{
		APlayerController* Ada = World.Join(TEXT("?Name=Ada"));
		APlayerController* Bo = World.Join(TEXT("?Name=Bo"));
		APlayerController* Cy = World.Join(TEXT("?Name=Cy"));
		ASSERT_TRUE(Ada && Bo && Cy);
		EXPECT_EQ(GetNames(), (TArray<FString>{ TEXT("Ada"), TEXT("Bo"), TEXT("Cy") }));
		ASSERT_TRUE(Ada->GetPawn());
		// Controller, pawn and player state refer to each other in both directions, and each
		// direction is a link of its own that could be left unset.
		EXPECT_EQ(Ada->GetPawn()->GetController(), Ada);
		EXPECT_EQ(Ada->GetPawn()->GetPlayerState(), Ada->PlayerState);
		EXPECT_EQ(Ada->PlayerState->GetPawn(), Ada->GetPawn());
		EXPECT_EQ(Ada->GetPawn()->GetActorLocation(), FVector(0, 0, 100));
		EXPECT_FALSE(Ada->IsLocalController());
		EXPECT_EQ(World->GetNumPlayerControllers(), 3);

		World.Leave(Bo);
		// The gap closes without moving the others: Cy stays behind Ada.
		EXPECT_EQ(GetNames(), (TArray<FString>{ TEXT("Ada"), TEXT("Cy") }));
	}

	TEST_F(Players, CannotWriteIntoTheLogWithTheirName)
	{
		// The name carries an escape character, a line break and U+009B, a control character
		// beyond ASCII that terminals may read as the start of a sequence. These three are
		// removed, while the printable rest such as [2J stays as harmless text.
		APlayerController* Eve = World.Join(TEXT("?Name=Eve\u001b[2J\nLogServer\u009b1m"));
		ASSERT_TRUE(Eve);
		EXPECT_EQ(Eve->PlayerState->GetPlayerName(), TEXT("Eve[2JLogServer1m"));
		World->GetAuthGameMode()->ChangeName(Eve, TEXT("\r\n"), true);
		EXPECT_EQ(Eve->PlayerState->GetPlayerName(), TEXT("Eve[2JLogServer1m")) << "nothing is no name";
		// The filter takes control characters, not everything beyond ASCII: the tab goes, the ë
		// stays.
		World->GetAuthGameMode()->ChangeName(Eve, TEXT("Zoë\t"), true);
		EXPECT_EQ(Eve->PlayerState->GetPlayerName(), TEXT("Zoë"));
	}

	TEST_F(Players, LeaveTheirBodyAndComeBackToTheirState)
	{
		// The second argument is the account. It ties the new login to the old state further down,
		// where the name alone would not be enough to go by.
		APlayerController* Ada = World.Join(TEXT("?Name=Ada"), TEXT("account-1"));
		Ada->PlayerState->SetScore(12.f);
		APawn* Body = Ada->GetPawn();
		World.Leave(Ada);
		EXPECT_FALSE(IsValid(Ada));
		// The controller goes with the player, but the pawn stays in the world without one.
		ASSERT_TRUE(IsValid(Body));
		EXPECT_FALSE(Body->GetController());
		AGameMode* GameMode = World->GetAuthGameMode<AGameMode>();
		// The state waits in InactivePlayerArray and has left PlayerArray, so that absent players
		// are not listed.
		EXPECT_EQ(GameMode->InactivePlayerArray.Num(), 1);
		EXPECT_EQ(GetNames().Num(), 0);

		APlayerController* Other = World.Join(TEXT("?Name=Bo"), TEXT("account-2"));
		// Somebody with another account must not be given the state that is waiting.
		EXPECT_EQ(Other->PlayerState->GetScore(), 0.f);
		Ada = World.Join(TEXT("?Name=Ada"), TEXT("account-1"));
		EXPECT_EQ(Ada->PlayerState->GetScore(), 12.f);
		EXPECT_EQ(GameMode->InactivePlayerArray.Num(), 0);
		// Ada gets her 12 points back but not her old place: she is added behind Bo, who came in
		// the meantime.
		EXPECT_EQ(GetNames(), (TArray<FString>{ TEXT("Bo"), TEXT("Ada") }));
		EXPECT_EQ(GameMode->GetNumPlayers(), 2);
	}

	TEST_F(Players, AreTurnedAwayWhenTheServerIsFull)
	{
		// Lowered before the first login, since the limit is applied when somebody wants to join.
		World->GetAuthGameMode()->GameSession->MaxPlayers = 1;
		EXPECT_TRUE(World.Join());
		EXPECT_FALSE(World.Join());
		EXPECT_TRUE(World.GetError() == TEXT("Server full."));
		EXPECT_EQ(World->GetNumPlayerControllers(), 1);
	}

	TEST_F(Players, ChangeBodies)
	{
		APlayerController* Ada = World.Join();
		APlayerController* Bo = World.Join();
		APawn* AdasBody = Ada->GetPawn();
		APawn* BosBody = Bo->GetPawn();
		// Taking a pawn that belongs to somebody unties three parties: Bo loses his pawn, Ada's
		// former one loses its controller, and the taken one changes its player state and its
		// owning player.
		Ada->Possess(BosBody);
		EXPECT_EQ(Ada->GetPawn(), BosBody);
		EXPECT_FALSE(Bo->GetPawn());
		EXPECT_FALSE(AdasBody->GetController());
		EXPECT_EQ(BosBody->GetPlayerState(), Ada->PlayerState);
		EXPECT_EQ(BosBody->GetNetOwningPlayer(), Ada->Player);

		BosBody->Destroy();
		EXPECT_FALSE(Ada->GetPawn());
		// The controller outlives its pawn, and RestartPlayer gives it a new one without another
		// login.
		World->GetAuthGameMode()->RestartPlayer(Ada);
		EXPECT_TRUE(Ada->GetPawn());
	}

	TEST_F(Players, WaitForAMatchThatWaitsForThem)
	{
		// A second world beside that of the fixture. ARecorderGameMode::InitGame finds the Wait
		// option and clears bStartsByItself, which leaves the decision to AGameMode, and that one
		// wants at least one player.
		FTestWorld& Waiting = OpenWorld(TEXT("/Tests/Maps/Order?Wait"), { NM_DedicatedServer, UGameInstance::StaticClass() });
		AGameMode* GameMode = Waiting->GetAuthGameMode<AGameMode>();
		EXPECT_EQ(GameMode->GetMatchState(), MatchState::WaitingToStart);
		EXPECT_TRUE(Waiting->HasBegunPlay()); // the actors play already
		APlayerController* Player = Waiting.Join();
		// No frame is ticked in between, so the login itself has to start the match.
		EXPECT_EQ(GameMode->GetMatchState(), MatchState::InProgress);
		EXPECT_TRUE(Player->GetPawn());
		EXPECT_EQ(Waiting->GetGameState<AGameState>()->GetMatchState(), MatchState::InProgress);
		EXPECT_TRUE(GameMode->IsMatchInProgress());
	}

	// -----------------------------------------------------------------------------------------------------------------

	TEST(URLs, AreTakenApartAndPutTogether)
	{
		// Serves as the base of every case below. An absolute URL takes nothing from it, a
		// relative one inherits options and portal, and the map too if the text begins with a
		// question mark.
		const FURL Base(nullptr, TEXT("/Game/Maps/Start?Mode=Hard?Listen#North"), TRAVEL_Absolute);
		struct FCase
		{
			const TCHAR* Text;
			ETravelType Type;
			const TCHAR* Result;
		};
		// Option names are compared without regard to case: mode=Easy replaces Mode=Hard in its
		// place and brings its own spelling, and loadgame is new and goes to the end. A minus
		// removes an option, so ?-Listen#South leaves Mode=Hard and changes the portal. A host
		// without a map gets a single slash.
		const FCase Cases[] = {
			{ TEXT("/Game/Maps/Next"), TRAVEL_Absolute, TEXT("/Game/Maps/Next") },
			{ TEXT("Next?A=1"), TRAVEL_Absolute, TEXT("Next?A=1") },
			{ TEXT("/Game/Maps/Next"), TRAVEL_Relative, TEXT("/Game/Maps/Next?Mode=Hard?Listen#North") },
			{ TEXT("?mode=Easy?loadgame=a_continue"), TRAVEL_Relative, TEXT("/Game/Maps/Start?mode=Easy?Listen?loadgame=a_continue#North") },
			{ TEXT("?-Listen#South"), TRAVEL_Relative, TEXT("/Game/Maps/Start?Mode=Hard#South") },
			{ TEXT("192.168.0.7:7000/Game/Maps/Next"), TRAVEL_Absolute, TEXT("192.168.0.7:7000/Game/Maps/Next") },
			{ TEXT("play.example.org"), TRAVEL_Absolute, TEXT("play.example.org/") },
			{ TEXT("[::1]:7000"), TRAVEL_Absolute, TEXT("[::1]:7000/") },
			{ TEXT("http://example.org/x"), TRAVEL_Absolute, TEXT("http://example.org/x") },
		};
		for (const FCase& Case : Cases)
		{
			EXPECT_TRUE(FURL(&Base, Case.Text, Case.Type).ToString() == Case.Result)
				<< testing::PrintToString(FString(Case.Text)) << " gives " << testing::PrintToString(FURL(&Base, Case.Text, Case.Type).ToString());
		}
		// A port has to be a number, and one that fits into 16 bits, so that 99999 is refused as
		// well.
		EXPECT_FALSE(FURL(nullptr, TEXT("127.0.0.1:port"), TRAVEL_Absolute).Valid);
		EXPECT_FALSE(FURL(nullptr, TEXT("127.0.0.1:99999"), TRAVEL_Absolute).Valid);
	}

	TEST(URLs, GiveTheValueBehindTheFirstEqualsSign)
	{
		// The value of Token has equals signs of its own, so the split must be made at the first
		// one.
		const FString Options = TEXT("?Name=Ada?Token=ab==?Flag?Port=7");
		EXPECT_TRUE(UGameplayStatics::ParseOption(Options, TEXT("token")) == TEXT("ab=="));
		EXPECT_TRUE(UGameplayStatics::HasOption(Options, TEXT("FLAG")));
		// Tok is the beginning of Token, but an option has to match with its whole name.
		EXPECT_FALSE(UGameplayStatics::HasOption(Options, TEXT("Tok")));
		EXPECT_EQ(UGameplayStatics::GetIntOption(Options, TEXT("Port"), 1), 7);
		EXPECT_EQ(UGameplayStatics::GetIntOption(Options, TEXT("Other"), 1), 1);
		const FURL URL(*(TEXT("/Game/Map") + Options));
		// GetOption is asked with the equals sign included and returns what stands behind it.
		EXPECT_TRUE(FString(URL.GetOption(TEXT("TOKEN="), TEXT(""))) == TEXT("ab=="));
		EXPECT_FALSE(URL.HasOption(TEXT("Tok")));
	}
}
