/*
 * Runs a match as a chain of named states and keeps count of its players. Changes of state go
 * through SetMatchState, which stores the new one, calls its handler and then tells the game state
 * and the listeners. StartPlay, Tick and the arrival of a player can each trigger the start, and
 * players get their pawns only once the match is in progress. When a player leaves, a copy of his
 * player state is kept in InactivePlayerArray, and PostLogin gives it back if he returns.
 */
#include "GameFramework/GameMode.h"

#include "Engine/Engine.h"
#include "Engine/World.h"
#include "GameFramework/GameSession.h"
#include "GameFramework/GameState.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerState.h"
#include "GameFramework/WorldSettings.h"

DEFINE_LOG_CATEGORY_STATIC(LogGameMode, Log, All);

namespace MatchState
{
	const FName EnteringMap = FName(TEXT("EnteringMap"));
	const FName WaitingToStart = FName(TEXT("WaitingToStart"));
	const FName InProgress = FName(TEXT("InProgress"));
	const FName WaitingPostMatch = FName(TEXT("WaitingPostMatch"));
	const FName LeavingMap = FName(TEXT("LeavingMap"));
	const FName Aborted = FName(TEXT("Aborted"));
}

AGameMode::AGameMode(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bDelayedStart(false)
	, MatchState(MatchState::EnteringMap)
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.TickGroup = TG_PrePhysics;
	// SetMatchState passes the state on only to an AGameState. A game state of another class would
	// not be told.
	GameStateClass = AGameState::StaticClass();
}

// ---------------------------------------------------------------------------------------------------------------------
// Match

void AGameMode::InitGame(const FString& MapName, const FString& Options, FString& ErrorMessage)
{
	Super::InitGame(MapName, Options, ErrorMessage);
	// On a fresh game mode this changes nothing, because the constructor has already set
	// EnteringMap: no handler runs and no event is sent.
	SetMatchState(MatchState::EnteringMap);
}

void AGameMode::StartPlay()
{
	if (MatchState == MatchState::EnteringMap)
	{
		SetMatchState(MatchState::WaitingToStart);
	}
	// This tests the state anew, and is no else branch, so that one call can go from EnteringMap
	// through WaitingToStart to InProgress if players are already there.
	if (MatchState == MatchState::WaitingToStart && ReadyToStartMatch())
	{
		StartMatch();
	}
}

void AGameMode::Tick(float DeltaSeconds)
{
	Super::Tick(DeltaSeconds);
	if (MatchState == MatchState::WaitingToStart)
	{
		if (ReadyToStartMatch())
		{
			UE_LOG(LogGameMode, Log, TEXT("GameMode returned ReadyToStartMatch"));
			StartMatch();
		}
	}
	else if (MatchState == MatchState::InProgress && ReadyToEndMatch())
	{
		UE_LOG(LogGameMode, Log, TEXT("GameMode returned ReadyToEndMatch"));
		EndMatch();
	}
}

// Spectators do not count. With bDelayedStart the match waits until something calls StartMatch,
// which does not ask this function.
bool AGameMode::ReadyToStartMatch_Implementation() { return !bDelayedStart && MatchState == MatchState::WaitingToStart && NumPlayers + NumBots > 0; }

bool AGameMode::ReadyToEndMatch_Implementation() { return false; }

bool AGameMode::IsMatchInProgress() const { return MatchState == MatchState::InProgress; }

// This stays true after the match has ended or was aborted, so StartMatch cannot start it a second
// time.
bool AGameMode::HasMatchStarted() const { return MatchState != MatchState::EnteringMap && MatchState != MatchState::WaitingToStart; }

void AGameMode::StartMatch()
{
	if (!HasMatchStarted())
	{
		SetMatchState(MatchState::InProgress);
	}
}

void AGameMode::EndMatch()
{
	if (IsMatchInProgress())
	{
		SetMatchState(MatchState::WaitingPostMatch);
	}
}

void AGameMode::RestartGame()
{
	if (MatchState != MatchState::LeavingMap)
	{
		GetWorld()->ServerTravel(TEXT("?Restart"), false);
	}
}

void AGameMode::AbortMatch() { SetMatchState(MatchState::Aborted); }

void AGameMode::SetMatchState(FName NewState)
{
	if (MatchState == NewState)
	{
		return;
	}
	UE_LOG(LogGameMode, Display, TEXT("Match State Changed from %s to %s"), *MatchState.ToString(), *NewState.ToString());
	// The new state is stored before the handler runs, because HandleMatchHasStarted asks
	// PlayerCanRestart, which refuses as long as the match is not in progress.
	MatchState = NewState;
	OnMatchStateSet();
	if (AGameState* State = GetGameState<AGameState>())
	{
		State->SetMatchState(NewState);
	}
	K2_OnSetMatchState(NewState);
	FGameModeEvents::GameModeMatchStateSetEvent.Broadcast(MatchState);
}

void AGameMode::OnMatchStateSet()
{
	if (MatchState == MatchState::WaitingToStart)
	{
		HandleMatchIsWaitingToStart();
	}
	else if (MatchState == MatchState::InProgress)
	{
		HandleMatchHasStarted();
	}
	else if (MatchState == MatchState::WaitingPostMatch)
	{
		HandleMatchHasEnded();
	}
	else if (MatchState == MatchState::LeavingMap)
	{
		HandleLeavingMap();
	}
	else if (MatchState == MatchState::Aborted)
	{
		HandleMatchAborted();
	}
}

void AGameMode::HandleMatchIsWaitingToStart()
{
	if (GameSession)
	{
		GameSession->HandleMatchIsWaitingToStart();
	}
	// Actors begin play already, although the match still waits for players.
	GetWorldSettings()->NotifyBeginPlay();
}

void AGameMode::HandleMatchHasStarted()
{
	GameSession->HandleMatchHasStarted();
	for (FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It)
	{
		APlayerController* Controller = It->Get();
		if (!Controller->GetPawn() && PlayerCanRestart(Controller))
		{
			RestartPlayer(Controller);
		}
	}
	GetWorld()->BlockTillLevelStreamingCompleted();
	// StartMatch can also be called straight from EnteringMap, and then
	// HandleMatchIsWaitingToStart has not run and not begun play.
	GetWorldSettings()->NotifyBeginPlay();
	GetWorldSettings()->NotifyMatchStarted();
}

void AGameMode::HandleMatchHasEnded() { GameSession->HandleMatchHasEnded(); }

void AGameMode::HandleLeavingMap() {}

void AGameMode::HandleMatchAborted() {}

// ---------------------------------------------------------------------------------------------------------------------
// Players

void AGameMode::PreLogin(const FString& Options, const FString& Address, const FUniqueNetIdRepl& UniqueId, FString& ErrorMessage)
{
	Super::PreLogin(Options, Address, UniqueId, ErrorMessage);
}

void AGameMode::PostLogin(APlayerController* NewPlayer)
{
	if (MustSpectate(NewPlayer))
	{
		++NumSpectators;
	}
	else
	{
		++NumPlayers;
	}

	// A returning player has the same address, but another port.
	FString Address = NewPlayer->GetPlayerNetworkAddress();
	int32 Colon = INDEX_NONE;
	// The last colon is the one before the port, since an IPv6 address has colons of its own.
	// Without a colon the address stays whole.
	if (Address.FindLastChar(TEXT(':'), Colon))
	{
		Address.LeftInline(Colon);
	}
	NewPlayer->PlayerState->SavedNetworkAddress = Address;

	// The search compares the address saved above, and may replace the player state. So it runs
	// after that line, and before Super::PostLogin works with the controller.
	FindInactivePlayer(NewPlayer);
	Super::PostLogin(NewPlayer);
}

void AGameMode::Logout(AController* Exiting)
{
	if (APlayerController* PlayerController = Cast<APlayerController>(Exiting))
	{
		RemovePlayerControllerFromPlayerCount(PlayerController);
		if (PlayerController->PlayerState)
		{
			// The copy has to be made now: once Logout returns, the controller destroys its player
			// state.
			AddInactivePlayer(PlayerController->PlayerState, PlayerController);
		}
	}
	Super::Logout(Exiting);
}

void AGameMode::RemovePlayerControllerFromPlayerCount(APlayerController* PC)
{
	if (PC)
	{
		int32& Count = MustSpectate(PC) ? NumSpectators : NumPlayers;
		Count = FMath::Max(0, Count - 1);
	}
}

void AGameMode::HandleStartingNewPlayer_Implementation(APlayerController* NewPlayer)
{
	if (bStartPlayersAsSpectators || MustSpectate(NewPlayer))
	{
		return;
	}
	if (IsMatchInProgress())
	{
		if (PlayerCanRestart(NewPlayer))
		{
			RestartPlayer(NewPlayer);
		}
	}
	else if (MatchState == MatchState::WaitingToStart && ReadyToStartMatch())
	{
		StartMatch(); // the match starts at once, and not only in the next tick
	}
}

bool AGameMode::PlayerCanRestart_Implementation(APlayerController* Player) { return IsMatchInProgress() && Super::PlayerCanRestart_Implementation(Player); }

void AGameMode::AddInactivePlayer(APlayerState* PlayerState, APlayerController* PC)
{
	if (!ensure(PlayerState) || PlayerState->IsFromPreviousLevel() || MustSpectate(PC) || GetWorld()->bIsTearingDown)
	{
		return;
	}
	APlayerState* Kept = PlayerState->Duplicate();
	if (!Kept)
	{
		return;
	}
	GameState->RemovePlayerState(Kept); // it was added to the game state when it was spawned
	Kept->SetReplicates(false);
	// The copy destroys itself after this time, which leaves an invalid entry in the array. The
	// loops here and in FindInactivePlayer clear such entries away.
	Kept->SetLifeSpan(InactivePlayerStateLifeSpan);

	// A player has at most one inactive state.
	for (int32 Index = InactivePlayerArray.Num() - 1; Index >= 0; --Index)
	{
		APlayerState* Other = InactivePlayerArray[Index];
		if (!IsValid(Other) || (Other->GetUniqueId().IsValid() && Other->GetUniqueId() == Kept->GetUniqueId()))
		{
			InactivePlayerArray.RemoveAt(Index);
			if (IsValid(Other))
			{
				Other->Destroy();
			}
		}
	}
	InactivePlayerArray.Add(Kept);
	// New entries go to the end, so the oldest is at index 0. With a maximum of 16, the 17th entry
	// pushes out the first; a maximum of 0 means no limit.
	while (MaxInactivePlayers > 0 && InactivePlayerArray.Num() > MaxInactivePlayers)
	{
		APlayerState* Oldest = InactivePlayerArray[0];
		InactivePlayerArray.RemoveAt(0);
		if (IsValid(Oldest))
		{
			UE_LOG(LogGameMode, Warning, TEXT("More than %d players are inactive: the player state %s of '%s' is dropped"), MaxInactivePlayers,
				*Oldest->GetName(), *Oldest->GetPlayerName());
			Oldest->Destroy();
		}
	}
}

bool AGameMode::FindInactivePlayer(APlayerController* PC)
{
	check(PC && PC->PlayerState);
	if (MustSpectate(PC))
	{
		return false;
	}
	APlayerState* Fresh = PC->PlayerState;
	for (int32 Index = 0; Index < InactivePlayerArray.Num(); ++Index)
	{
		APlayerState* Old = InactivePlayerArray[Index];
		if (!IsValid(Old))
		{
			// The next entry moves into the gap, so the index steps back before the loop moves it
			// on.
			InactivePlayerArray.RemoveAt(Index--);
			continue;
		}
		const bool bSameAccount = Fresh->GetUniqueId().IsValid() && Old->GetUniqueId() == Fresh->GetUniqueId();
		// Address and name are compared only if neither state has a valid id. Several players may
		// share one address, so the name must match, too; an empty address matches nobody.
		const bool bSameMachine = !Fresh->GetUniqueId().IsValid() && !Old->GetUniqueId().IsValid() && !Fresh->SavedNetworkAddress.IsEmpty()
			&& Old->SavedNetworkAddress == Fresh->SavedNetworkAddress && Old->GetPlayerName() == Fresh->GetPlayerName();
		if (bSameAccount || bSameMachine)
		{
			// From here on PC->PlayerState is the old state. OverridePlayerState relies on that:
			// it takes the old state from the controller and hands it the fresh one.
			PC->PlayerState = Old;
			Old->SetOwner(PC);
			Old->SetReplicates(true);
			// A life span of zero cancels the timer that AddInactivePlayer started, which would
			// otherwise destroy the state in the middle of the game.
			Old->SetLifeSpan(0.f);
			OverridePlayerState(PC, Fresh);
			GameState->AddPlayerState(Old);
			InactivePlayerArray.RemoveAt(Index);
			Fresh->SetIsInactive(true);
			Fresh->SetUniqueId(FUniqueNetIdRepl()); // the player's id now belongs to the old state
			Fresh->Destroy();
			Old->OnReactivated();
			return true;
		}
	}
	return false;
}

void AGameMode::OverridePlayerState(APlayerController* PC, APlayerState* OldPlayerState) { PC->PlayerState->DispatchOverrideWith(OldPlayerState); }

void AGameMode::HandleDisconnect(UWorld* World, UNetDriver* NetDriver) { AbortMatch(); }

// ---------------------------------------------------------------------------------------------------------------------
// Travel and talk

bool AGameMode::CanServerTravel(const FString& URL, bool bAbsolute) { return Super::CanServerTravel(URL, bAbsolute); }

void AGameMode::ProcessServerTravel(const FString& URL, bool bAbsolute)
{
	// The state changes before the travel begins, so that HandleLeavingMap runs while this map is
	// still there, and RestartGame does not ask for a second travel.
	SetMatchState(MatchState::LeavingMap);
	Super::ProcessServerTravel(URL, bAbsolute);
}

void AGameMode::Say(const FString& Msg) { Broadcast(nullptr, Msg, NAME_None); }

void AGameMode::Broadcast(AActor* Sender, const FString& Msg, FName Type)
{
	for (FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It)
	{
		(*It)->ClientMessage(Msg, Type);
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(GameMode)
