/*
 * Carries out typed commands about the players and saves of the server. A handler returns what
 * stands in its way as text, and an empty FObstacle if nothing does. What changes the server is
 * sent as a request first; steps added with Pilot.Then then watch the player list, the save list,
 * the world or the request itself until the effect shows. Listing, loading and deleting saves
 * share RequestSaves, which hands the fetched list to a function together with the admin
 * interface. MakeAdminCommands ties the handlers to the words that call them.
 */
#include "Engine/World.h"
#include "GameFramework/GameStateBase.h"
#include "Player/KRPlayerState.h"
#include "Server/KRAdminInterface.h"
#include "ServerSaves.h"
#include "UObject/StrongObjectPtr.h"
#include "Windows.h"

// The server never answers a request that it refuses, so these commands check beforehand what it would refuse.

namespace
{
	const TCHAR* const NoRight = TEXT("Only an administrator can do that. The server's operator makes one by typing 'admin NAME'.");

	// --- Players ---

	FObstacle ListPlayers(FPilot& Pilot, const FArguments&)
	{
		TArray<FString> Lines;
		for (const APlayerState* const State : Pilot.GetWorld().GetGameState()->PlayerArray)
		{
			const bool bIsAdmin = CastChecked<AKRPlayerState>(State)->IsServerAdmin();
			// Gives lines such as "7: Miner, an administrator"; FindPlayers accepts the same
			// number.
			Lines.Add(FString::Printf(TEXT("%d: %s%s"), State->GetPlayerId(), *State->GetPlayerName(), bIsAdmin ? TEXT(", an administrator") : TEXT("")));
		}
		Pilot.Print(FString::Join(Lines, TEXT("\n")));
		return {};
	}

	/** Returns the player with this number, or all players with this name. */
	TArray<AKRPlayerState*> FindPlayers(const FPilot& Pilot, const FString& NameOrNumber)
	{
		// FString's == ignores case, so 'Miner' and 'miner' are namesakes, and the caller must
		// then ask for a number.
		TArray<AKRPlayerState*> Namesakes;
		for (APlayerState* const State : Pilot.GetWorld().GetGameState()->PlayerArray)
		{
			if (FString::FromInt(State->GetPlayerId()) == NameOrNumber)
			{
				// A number beats any name: '7' means player 7 alone, even if somebody named "7"
				// was found before.
				return { CastChecked<AKRPlayerState>(State) };
			}
			if (State->GetPlayerName() == NameOrNumber)
			{
				Namesakes.Add(CastChecked<AKRPlayerState>(State));
			}
		}
		return Namesakes;
	}

	template<bool bKick> FObstacle ManagePlayer(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRAdminInterface* const Interface = Pilot.GetController().GetAdminInterface();
		const TArray<AKRPlayerState*> Players = FindPlayers(Pilot, Arguments.Text);
		if (!Interface || Players.Num() != 1)
		{
			return !Interface       ? NoRight
				: Players.IsEmpty() ? TEXT("Nobody in the game has this name; 'players' lists all.")
									: TEXT("Several players have this name. Type the number that 'players' shows instead.");
		}
		// For a promotion this also keeps the step below honest: it would take a player who is an
		// administrator already for a success.
		if (Players[0]->IsServerAdmin())
		{
			return TEXT("An administrator can be neither kicked nor promoted.");
		}
		bKick ? Interface->KickPlayer(Players[0]) : Interface->MakeAdmin(Players[0]);
		// The player state may be destroyed while the step waits, hence the weak pointer.
		Pilot.Then(
			[&Pilot, Player = TWeakObjectPtr<AKRPlayerState>(Players[0])]
			{
				// A destroyed state counts as gone. That fulfils a kick, but a promotion needs the
				// player present and with his new rights.
				const bool bIsInGame = Player.IsValid() && Pilot.GetWorld().GetGameState()->PlayerArray.Contains(Player.Get());
				return Unless(bKick ? !bIsInGame : bIsInGame && Player->IsServerAdmin(), NoAnswer);
			});
		return {};
	}

	// --- Saves ---

	using FSaveUse = TFunction<FObstacle(AKRAdminInterface&, const TArray<FSaveHeader>&)>;

	/** Asks the server for the list of its saves, and adds a step that uses it. */
	FObstacle RequestSaves(FPilot& Pilot, FSaveUse Use)
	{
		AKRAdminInterface* const Interface = Pilot.GetController().GetAdminInterface();
		if (!Interface)
		{
			return NoRight;
		}
		Pilot.GetWorld().GetSubsystem<UServerSaves>()->Request(*Interface);
		Pilot.Then(
			[&Pilot, Use]() -> FObstacle
			{
				// The interface is fetched anew, because the one that took the request may be gone
				// by the time of this step.
				AKRAdminInterface* const Present = Pilot.GetController().GetAdminInterface();
				const TOptional<TArray<FSaveHeader>>& Saves = Pilot.GetWorld().GetSubsystem<UServerSaves>()->Get();
				// An unset list means that no answer is there yet, while an empty one is an answer
				// and goes to Use. What Use returns becomes the result of this step.
				return Present && Saves ? Use(*Present, *Saves) : FObstacle(NoAnswer);
			});
		return {};
	}

	// Returns null if there is none. The pointer leads into the array, so it must not outlive it.
	const FSaveHeader* FindSave(const TArray<FSaveHeader>& Saves, const FString& Name)
	{
		return Saves.FindByPredicate([&Name](const FSaveHeader& Each) { return Each.SaveName == Name; });
	}

	const TCHAR* const NoSuchSave = TEXT("The server has no such save; 'list saves' lists all.");

	FObstacle ListSaves(FPilot& Pilot, const FArguments&)
	{
		return RequestSaves(Pilot,
			[&Pilot](AKRAdminInterface&, const TArray<FSaveHeader>& Saves)
			{
				const auto Describe = [](const FSaveHeader& Save)
				{ return FString::Printf(TEXT("%s, of the session '%s', saved at %s UTC"), *Save.SaveName, *Save.SessionName, *Save.SaveDateTime.ToString()); };
				Pilot.Print(Saves.IsEmpty() ? FString(TEXT("The server has no saves.")) : FString::JoinBy(Saves, TEXT("\n"), Describe));
				return FObstacle();
			});
	}

	FObstacle LoadSave(FPilot& Pilot, const FArguments& Arguments)
	{
		// The name is copied into the function, which runs in a later step, when the reference to
		// the arguments may no longer hold.
		return RequestSaves(Pilot,
			[&Pilot, Name = Arguments.Text](AKRAdminInterface& Interface, const TArray<FSaveHeader>& Saves) -> FObstacle
			{
				constexpr double Patience = 60.0; // The server first saves the world that it leaves.
				const FSaveHeader* const Save = FindSave(Saves, Name);
				if (!Save)
				{
					return NoSuchSave;
				}
				Interface.LoadGame(false, *Save);
				// Loading is over once the pilot is in another world. A weak pointer also tells a
				// new world from the old one if both had the same address.
				Pilot.Then([&Pilot, World = TWeakObjectPtr<UWorld>(&Pilot.GetWorld())] { return Unless(World != &Pilot.GetWorld(), NoAnswer); }, Patience);
				return {};
			});
	}

	const TCHAR* const NoAnswerToSave = TEXT("The server has not answered. 'list saves' shows whether the save is there.");

	FObstacle SaveWorld(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRAdminInterface* const Interface = Pilot.GetController().GetAdminInterface();
		if (!Interface)
		{
			return NoRight;
		}
		constexpr double Patience = 60.0; // A large world takes its time.
		// Nothing else here keeps the request from garbage collection; the copies in both steps
		// hold it until they are done.
		const TStrongObjectPtr<UWorldSaveRequest> Request(NewObject<UWorldSaveRequest>());
		Request->Send(*Interface, Arguments.Text);
		// If the server opens another map, the interface is destroyed with its world, and no answer comes any more.
		Pilot.Then([Request, Asked = TWeakObjectPtr<AKRAdminInterface>(Interface)]
			{ return Unless(Request->GetError().IsSet() || !Asked.IsValid(), NoAnswerToSave); }, Patience);
		Pilot.Then(
			[&Pilot, Request, Name = Arguments.Text]
			{
				// An error that is set but has no text means success, one with text is the reason
				// of the failure, and an unset one means that no answer came.
				const FObstacle Error = Request->GetError() ? Request->GetError()->ToString() : NoAnswerToSave;
				if (Error.IsEmpty())
				{
					Pilot.Print(FString::Printf(TEXT("The world is saved as '%s'."), *Name));
				}
				return Error;
			},
			NoPatience);
		return {};
	}

	FObstacle DeleteSave(FPilot& Pilot, const FArguments& Arguments)
	{
		return RequestSaves(Pilot,
			[&Pilot, Name = Arguments.Text](AKRAdminInterface& Interface, const TArray<FSaveHeader>& Saves) -> FObstacle
			{
				if (!FindSave(Saves, Name))
				{
					return NoSuchSave;
				}
				Interface.DeleteSaveFile(false, Name, FOnAdminDeleteSaveGameComplete());
				// The deletion reports to nobody, as its delegate is unbound, so a second list is
				// the proof. It must be requested after the deletion, or it could still contain
				// the save.
				return RequestSaves(Pilot,
					[Name](AKRAdminInterface&, const TArray<FSaveHeader>& Left) { return Unless(!FindSave(Left, Name), TEXT("It could not be deleted.")); });
			});
	}
}

TArray<FCommand> MakeAdminCommands()
{
	// What is typed in place of NAME reaches the handler as Arguments.Text: 'save world Base'
	// passes "Base".
	return {
		{ TEXT("players"), TEXT("lists who is in the game, each with his number"), &ListPlayers },
		{ TEXT("kick NAME"), TEXT("for administrators: throws a player out of the game"), &ManagePlayer<true>, NoPatience },
		{ TEXT("promote NAME"), TEXT("for administrators: makes a player an administrator, too"), &ManagePlayer<false>, NoPatience },
		{ TEXT("save world NAME"), TEXT("for administrators: saves the world of the server under a name"), &SaveWorld, NoPatience },
		{ TEXT("list saves"), TEXT("for administrators: lists the saves of the server"), &ListSaves, NoPatience },
		{ TEXT("load save NAME"), TEXT("for administrators: lets the server go on with one of its saves, for all players"), &LoadSave, NoPatience },
		{ TEXT("delete save NAME"), TEXT("for administrators: deletes a save of the server"), &DeleteSave, NoPatience },
	};
}
