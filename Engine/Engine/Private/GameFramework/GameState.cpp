/*
 * Holds the state of the game that all machines share: the players, the server's clock and the
 * progress of the match. The server changes the values, replication carries them to the clients,
 * and the OnRep methods there repeat the notifications that the server makes directly. AGameState
 * adds named match states to the simple begin flag of AGameStateBase, and handlers that follow
 * each change.
 */
#include "GameFramework/GameState.h"

#include "Engine/World.h"
#include "EngineUtils.h"
#include "GameFramework/Controller.h"
#include "GameFramework/GameMode.h"
#include "GameFramework/PlayerState.h"
#include "GameFramework/WorldSettings.h"
#include "TimerManager.h"

AGameStateBase::AGameStateBase(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	bReplicates = true;
	bAlwaysRelevant = true;
}

const AGameModeBase* AGameStateBase::GetDefaultGameMode() const { return GameModeClass ? GetDefault<AGameModeBase>(GameModeClass) : nullptr; }

double AGameStateBase::GetServerWorldTimeSeconds() const
{
	const UWorld* World = GetWorld();
	// Only the rep notify below changes the delta, so the server itself reads its plain world
	// time.
	return World ? World->GetTimeSeconds() + ServerWorldTimeSecondsDelta : 0.0;
}

bool AGameStateBase::HasBegunPlay() const
{
	const UWorld* World = GetWorld();
	return World && World->GetBegunPlay();
}

bool AGameStateBase::HasMatchStarted() const { return bReplicatedHasBegunPlay; }

void AGameStateBase::AddPlayerState(APlayerState* PlayerState)
{
	if (!PlayerState->IsInactive())
	{
		// PostInitializeComponents adds the states that it finds, so one that has already been
		// added must not appear twice.
		PlayerArray.AddUnique(PlayerState);
	}
}

void AGameStateBase::RemovePlayerState(APlayerState* PlayerState) { PlayerArray.Remove(PlayerState); }

void AGameStateBase::HandleBeginPlay()
{
	// Replication of this flag triggers OnRep_ReplicatedHasBegunPlay, by which the clients follow.
	bReplicatedHasBegunPlay = true;
	GetWorldSettings()->NotifyBeginPlay();
	GetWorldSettings()->NotifyMatchStarted();
}

void AGameStateBase::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	UWorld* World = GetWorld();
	// A client has no game mode to do this, so the game state registers itself.
	World->SetGameState(this);
	// Despite its name, the frequency is used as the interval in seconds. The direct call provides
	// a value before the timer first fires.
	if (HasAuthority() && ServerWorldTimeSecondsUpdateFrequency > 0.f)
	{
		UpdateServerTimeSeconds();
		World->GetTimerManager().SetTimer(
			TimerHandle_UpdateServerTimeSeconds, this, &AGameStateBase::UpdateServerTimeSeconds, ServerWorldTimeSecondsUpdateFrequency, true);
	}
	// On a client, player states may arrive ahead of the game state.
	for (TActorIterator<APlayerState> It(World); It; ++It)
	{
		AddPlayerState(*It);
	}
}

void AGameStateBase::UpdateServerTimeSeconds() { ReplicatedWorldTimeSecondsDouble = GetWorld()->GetTimeSeconds(); }

void AGameStateBase::OnRep_ReplicatedWorldTimeSecondsDouble()
{
	// Lost packets, a changing delay and long frames of either machine shift single values. If the clock followed each of them, all that it moves would jerk.
	constexpr double LargestShift = 1.0, ShareOfStep = 0.1;
	const double Now = GetWorld()->GetTimeSeconds();
	// World time stands still within a frame, so an equal time means another value in the same
	// frame. The delta from before the frame is then kept as the base.
	if (LastServerTimeArrival != Now)
	{
		LastServerTimeArrival = Now;
		DeltaBeforeArrival = ServerWorldTimeSecondsDelta;
	}
	// After a lost packet, several values can arrive in one frame. Only the last of them counts, because the others are old.
	const double Step = ReplicatedWorldTimeSecondsDouble - Now - DeltaBeforeArrival;
	// A delta of exactly 0 means that no value has come yet.
	const bool bIsFirst = DeltaBeforeArrival == 0.0;
	// If the server says 100 at local time 10, the first delta is 90. If it says 105.2 at 15, the
	// step is 0.2 and the delta becomes 90.02. A step of 3 would be taken whole, because smoothing
	// would take too long.
	ServerWorldTimeSecondsDelta = DeltaBeforeArrival + (bIsFirst || FMath::Abs(Step) > LargestShift ? Step : ShareOfStep * Step);
}

void AGameStateBase::OnRep_ReplicatedHasBegunPlay()
{
	if (bReplicatedHasBegunPlay && !HasAuthority())
	{
		GetWorldSettings()->NotifyBeginPlay();
		GetWorldSettings()->NotifyMatchStarted();
	}
}

// ---------------------------------------------------------------------------------------------------------------------

AGameState::AGameState(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, MatchState(MatchState::EnteringMap)
	, PreviousMatchState(MatchState::EnteringMap)
{}

void AGameState::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	// Runs on clients too, so they count the elapsed seconds themselves between updates.
	GetWorldTimerManager().SetTimer(TimerHandle_DefaultTimer, this, &AGameState::DefaultTimer, 1.f, true);
}

void AGameState::DefaultTimer()
{
	if (IsMatchInProgress())
	{
		++ElapsedTime;
	}
}

bool AGameState::IsMatchInProgress() const { return MatchState == MatchState::InProgress; }

// Stays true after the match has ended, because only the two states before its start are excluded.
bool AGameState::HasMatchStarted() const { return MatchState != MatchState::EnteringMap && MatchState != MatchState::WaitingToStart; }

void AGameState::SetMatchState(FName NewState)
{
	if (HasAuthority())
	{
		MatchState = NewState;
		OnRep_MatchState(); // rep notifies only run on clients, so the server calls this itself
	}
}

void AGameState::OnRep_MatchState()
{
	// A client who joins late may receive InProgress as his first state. He then still runs the
	// waiting step before the start, so NotifyBeginPlay can reach him twice.
	if (MatchState == MatchState::WaitingToStart || PreviousMatchState == MatchState::EnteringMap)
	{
		HandleMatchIsWaitingToStart();
	}
	if (MatchState == MatchState::InProgress)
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
	// Must be set last, because the test at the top needs the state before this change.
	PreviousMatchState = MatchState;
}

void AGameState::HandleMatchIsWaitingToStart()
{
	if (!HasAuthority())
	{
		GetWorldSettings()->NotifyBeginPlay(); // on the server, the game mode does this
	}
}

void AGameState::HandleMatchHasStarted()
{
	if (!HasAuthority())
	{
		GetWorldSettings()->NotifyBeginPlay();
		GetWorldSettings()->NotifyMatchStarted();
	}
	else
	{
		// Informs clients through the flag of the base class, whose HandleBeginPlay is not used on
		// this path.
		bReplicatedHasBegunPlay = true;
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(GameStateBase)
#include UE_INLINE_GENERATED_CPP_BY_NAME(GameState)
