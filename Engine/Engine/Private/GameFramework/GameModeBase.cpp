/*
 * Runs the rules of a game on the server: it creates the session and the game state, admits
 * players, gives them pawns, and handles pauses and travel. A login passes through PreLogin, then
 * Login, which spawns a controller and lets InitNewPlayer register and name it, then PostLogin,
 * which ends in RestartPlayer if the player may have a body. A restart finds a start spot, spawns
 * a pawn if the controller has none, and possesses it. InitGame must come before any login,
 * because logins ask GameSession, and PreInitializeComponents must come before StartPlay, which
 * uses GameState.
 */
#include "GameFramework/GameModeBase.h"

#include "Engine/Engine.h"
#include "Engine/PlayerStartPIE.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "GameFramework/DefaultPawn.h"
#include "GameFramework/GameSession.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/HUD.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerStart.h"
#include "GameFramework/PlayerState.h"
#include "GameFramework/SpectatorPawn.h"
#include "GameFramework/WorldSettings.h"
#include "Kismet/GameplayStatics.h"

DEFINE_LOG_CATEGORY_STATIC(LogGameMode, Log, All);

// The events are static, so a listener stays bound when a map change replaces the game mode. The
// broadcasts below pass the game mode first, which tells the games apart if one process runs
// several worlds.
FGameModeEvents::FGameModeInitializedEvent FGameModeEvents::GameModeInitializedEvent;
FGameModeEvents::FGameModePreLoginEvent FGameModeEvents::GameModePreLoginEvent;
FGameModeEvents::FGameModePostLoginEvent FGameModeEvents::GameModePostLoginEvent;
FGameModeEvents::FGameModeLogoutEvent FGameModeEvents::GameModeLogoutEvent;
FGameModeEvents::FGameModeMatchStateSetEvent FGameModeEvents::GameModeMatchStateSetEvent;

AGameModeBase::AGameModeBase(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bUseSeamlessTravel(false)
	, bStartPlayersAsSpectators(false)
	, bPauseable(true)
{
	// A subclass replaces these defaults in its own constructor, which runs after this one.
	GameStateClass = AGameStateBase::StaticClass();
	PlayerControllerClass = APlayerController::StaticClass();
	PlayerStateClass = APlayerState::StaticClass();
	DefaultPawnClass = ADefaultPawn::StaticClass();
	HUDClass = AHUD::StaticClass();
	GameSessionClass = AGameSession::StaticClass();
	SpectatorClass = ASpectatorPawn::StaticClass();
	DefaultPlayerName = FText::FromString(TEXT("Player"));
}

namespace
{
	/** Removes control characters. The name appears in logs and on terminals, where they could forge lines or send commands. */
	FString WithoutControlCharacters(const FString& Name)
	{
		FString Result;
		for (const TCHAR Char : Name)
		{
			// The range 0x80 to 0x9f is tested separately, so these control codes go whatever
			// IsControl says about them. "Ann", a line feed and "Bob" become "AnnBob". A name of
			// nothing but control characters becomes empty, and the callers must expect that.
			if (!FChar::IsControl(Char) && (Char < 0x80 || Char > 0x9f))
			{
				Result.AppendChar(Char);
			}
		}
		return Result;
	}

	// Returns a copy that the caller may extend: SpawnPlayerControllerCommon defers the
	// construction, and SpawnDefaultPawnAtTransform sets the collision handling.
	FActorSpawnParameters MakeSpawnParameters(const AActor& Spawner)
	{
		FActorSpawnParameters Params;
		Params.Instigator = Spawner.GetInstigator();
		Params.ObjectFlags = RF_Transient; // is never saved, because each game creates it again
		return Params;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Start

void AGameModeBase::InitGame(const FString& MapName, const FString& Options, FString& ErrorMessage)
{
	OptionsString = Options;
	// The session is spawned and has read its options before the broadcast, so that listeners can
	// already use it.
	GameSession = GetWorld()->SpawnActor<AGameSession>(GetGameSessionClass(), MakeSpawnParameters(*this));
	GameSession->InitOptions(Options);
	FGameModeEvents::GameModeInitializedEvent.Broadcast(this);
	// In a standalone game nobody can join, so neither call is made. Otherwise a true result of
	// ProcessAutoLogin skips the registration here.
	if (GetNetMode() != NM_Standalone && !GameSession->ProcessAutoLogin())
	{
		GameSession->RegisterServer();
	}
}

void AGameModeBase::PreInitializeComponents()
{
	Super::PreInitializeComponents();
	// Without a class there would be nothing to spawn, and the calls on GameState further down
	// need an object.
	if (!GameStateClass)
	{
		UE_LOG(LogGameMode, Warning, TEXT("No GameStateClass was specified in %s (%s)"), *GetName(), *GetClass()->GetName());
		GameStateClass = AGameStateBase::StaticClass();
	}
	GameState = GetWorld()->SpawnActor<AGameStateBase>(GameStateClass, MakeSpawnParameters(*this));
	GetWorld()->SetGameState(GameState);
	if (GameState)
	{
		GameState->AuthorityGameMode = this;
	}
	// Comes last, because it writes to the game state that was spawned above.
	InitGameState();
}

void AGameModeBase::InitGameState()
{
	// Each class is assigned before its Received call, so that the code in that call finds the new
	// value. Reset runs this again on the same game state, so an override must bear repetition.
	GameState->GameModeClass = GetClass();
	GameState->ReceivedGameModeClass();
	GameState->SpectatorClass = SpectatorClass;
	GameState->ReceivedSpectatorClass();
}

// The game state, not the game mode, starts the play, because it also holds the flag that tells
// the clients.
void AGameModeBase::StartPlay() { GameState->HandleBeginPlay(); }

// The answer depends on the class of the game state: AGameStateBase reads a flag, AGameState its
// match state.
bool AGameModeBase::HasMatchStarted() const { return GameState->HasMatchStarted(); }

TSubclassOf<AGameSession> AGameModeBase::GetGameSessionClass() const
{
	// Gives InitGame a class to spawn even if GameSessionClass was cleared.
	return GameSessionClass ? GameSessionClass : TSubclassOf<AGameSession>(AGameSession::StaticClass());
}

void AGameModeBase::Reset()
{
	Super::Reset();
	InitGameState();
}

// ---------------------------------------------------------------------------------------------------------------------
// Players

void AGameModeBase::PreLogin(const FString& Options, const FString& Address, const FUniqueNetIdRepl& UniqueId, FString& ErrorMessage)
{
	// An empty message admits the player. Any other text refuses him and is the reason.
	ErrorMessage = GameSession->ApproveLogin(Options);
	FGameModeEvents::GameModePreLoginEvent.Broadcast(this, UniqueId, ErrorMessage);
}

// Answers before it returns, since PreLogin gives its result at once. An override that needs more
// time has to execute OnComplete itself when its answer is known.
void AGameModeBase::PreLoginAsync(
	const FString& Options, const FString& Address, const FUniqueNetIdRepl& UniqueId, const FOnPreLoginCompleteDelegate& OnComplete)
{
	FString ErrorMessage;
	PreLogin(Options, Address, UniqueId, ErrorMessage);
	OnComplete.ExecuteIfBound(ErrorMessage);
}

APlayerController* AGameModeBase::Login(
	UPlayer* NewPlayer, ENetRole InRemoteRole, const FString& Portal, const FString& Options, const FUniqueNetIdRepl& UniqueId, FString& ErrorMessage)
{
	if (!GameSession)
	{
		ErrorMessage = TEXT("Failed to spawn player controller, GameSession is null");
		return nullptr;
	}
	// Asks again what PreLogin has already asked, because the result depends on the present number
	// of players, and others may have taken the last place in between.
	ErrorMessage = GameSession->ApproveLogin(Options);
	if (!ErrorMessage.IsEmpty())
	{
		return nullptr;
	}
	// Spawned only after the approval, so the newcomer is not yet among the players that
	// ApproveLogin counts.
	APlayerController* Controller = SpawnPlayerController(InRemoteRole, Options);
	if (!Controller)
	{
		UE_LOG(LogGameMode, Log, TEXT("Login: Couldn't spawn player controller of class %s"), *GetNameSafe(PlayerControllerClass));
		ErrorMessage = TEXT("Failed to spawn player controller");
		return nullptr;
	}
	ErrorMessage = InitNewPlayer(Controller, UniqueId, Options, Portal);
	if (!ErrorMessage.IsEmpty())
	{
		// A refused controller must not stay in the world, where the player iterators would still
		// find it.
		Controller->Destroy();
		return nullptr;
	}
	return Controller;
}

APlayerController* AGameModeBase::SpawnPlayerController(ENetRole InRemoteRole, const FString& Options)
{
	// The origin is only a provisional place. UpdatePlayerStartSpot sets the real one during
	// InitNewPlayer.
	return SpawnPlayerControllerCommon(InRemoteRole, FVector::ZeroVector, FRotator::ZeroRotator, PlayerControllerClass);
}

APlayerController* AGameModeBase::SpawnPlayerControllerCommon(
	ENetRole InRemoteRole, const FVector& SpawnLocation, const FRotator& SpawnRotation, TSubclassOf<APlayerController> InPlayerControllerClass)
{
	FActorSpawnParameters Params = MakeSpawnParameters(*this);
	// Holds back the construction until FinishSpawning, so that there is a moment to set up the
	// controller in between. Without that second call the actor would remain unfinished.
	Params.bDeferConstruction = true;
	APlayerController* Controller = GetWorld()->SpawnActor<APlayerController>(InPlayerControllerClass, SpawnLocation, SpawnRotation, Params);
	if (Controller)
	{
		Controller->FinishSpawning(FTransform(SpawnRotation, SpawnLocation), true);
	}
	return Controller;
}

FString AGameModeBase::InitNewPlayer(APlayerController* NewPlayerController, const FUniqueNetIdRepl& UniqueId, const FString& Options, const FString& Portal)
{
	// The id, the name and the registration are all stored in the player state, so a login without
	// one is refused.
	if (!NewPlayerController->PlayerState)
	{
		return TEXT("PlayerState is null");
	}
	// Must come before the name is chosen, because it assigns the player id that the default name
	// contains.
	GameSession->RegisterPlayer(NewPlayerController, UniqueId, UGameplayStatics::HasOption(Options, TEXT("bIsFromInvite")));

	FString ErrorMessage;
	// A failure is only logged and does not become the return value, which would make Login
	// destroy the controller.
	if (!UpdatePlayerStartSpot(NewPlayerController, Portal, ErrorMessage))
	{
		UE_LOG(LogGameMode, Warning, TEXT("InitNewPlayer: %s"), *ErrorMessage);
	}
	// Cleans first and cuts afterwards, so that removed characters do not use up any of the 20
	// places.
	FString Name = WithoutControlCharacters(UGameplayStatics::ParseOption(Options, TEXT("Name"))).Left(20);
	if (Name.IsEmpty())
	{
		// The first player registered in a process has the id 256, and with the default "Player"
		// he is called "Player256".
		Name = FString::Printf(TEXT("%s%d"), *DefaultPlayerName.ToString(), NewPlayerController->PlayerState->GetPlayerId());
	}
	ChangeName(NewPlayerController, Name, false);
	// If no player start is free, the player is let in nevertheless, and waits for one.
	return FString();
}

void AGameModeBase::PostLogin(APlayerController* NewPlayer)
{
	// The HUD is set up before the events below, and the pawn is spawned after them. Listeners can
	// thus prepare the player before he gets a body, but must not expect a pawn from this login
	// yet.
	GenericPlayerInitialization(NewPlayer);
	if (MustSpectate(NewPlayer))
	{
		NewPlayer->ClientGotoState(NAME_Spectating);
	}
	if (GameSession)
	{
		GameSession->PostLogin(NewPlayer);
	}
	K2_PostLogin(NewPlayer);
	FGameModeEvents::GameModePostLoginEvent.Broadcast(this, NewPlayer);
	HandleStartingNewPlayer(NewPlayer);
}

void AGameModeBase::GenericPlayerInitialization(AController* C)
{
	// Other controllers, such as those of an AI, have no screen and need no HUD.
	if (APlayerController* PlayerController = Cast<APlayerController>(C))
	{
		InitializeHUDForPlayer(PlayerController);
	}
}

void AGameModeBase::InitializeHUDForPlayer_Implementation(APlayerController* NewPlayer) { NewPlayer->ClientSetHUD(HUDClass); }

void AGameModeBase::Logout(AController* Exiting)
{
	if (APlayerController* PlayerController = Cast<APlayerController>(Exiting))
	{
		// Listeners hear of the logout before the session unregisters the player.
		FGameModeEvents::GameModeLogoutEvent.Broadcast(this, Exiting);
		K2_OnLogout(Exiting);
		if (GameSession)
		{
			GameSession->NotifyLogout(PlayerController);
		}
	}
}

void AGameModeBase::ChangeName(AController* Controller, const FString& NewName, bool bNameChange)
{
	// Cleans the name again, because callers other than InitNewPlayer may pass any text. If
	// nothing is left, the old name stays.
	const FString Name = WithoutControlCharacters(NewName);
	if (Controller && Controller->PlayerState && !Name.IsEmpty())
	{
		Controller->PlayerState->SetPlayerName(Name);
	}
}

void AGameModeBase::HandleStartingNewPlayer_Implementation(APlayerController* NewPlayer)
{
	// A player who is held back here stays without a pawn until something else calls
	// RestartPlayer.
	if (!bStartPlayersAsSpectators && !MustSpectate(NewPlayer) && PlayerCanRestart(NewPlayer))
	{
		RestartPlayer(NewPlayer);
	}
}

bool AGameModeBase::MustSpectate_Implementation(APlayerController* NewPlayerController) const
{
	// False for null. RestartPlayerAtPlayerStart relies on this: its cast yields null for an AI
	// controller, which shall still get a pawn.
	return NewPlayerController && NewPlayerController->PlayerState && NewPlayerController->PlayerState->IsOnlyASpectator();
}

int32 AGameModeBase::GetNumPlayers()
{
	int32 Count = 0;
	for (FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It)
	{
		// The condition adds 0 or 1. A controller without a player state counts neither here nor
		// in GetNumSpectators: of three controllers, one a spectator and one without a state, each
		// method counts one. AGameSession::AtCapacity compares these numbers with its limits.
		Count += (*It)->PlayerState && !MustSpectate(It->Get());
	}
	return Count;
}

int32 AGameModeBase::GetNumSpectators()
{
	int32 Count = 0;
	for (FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It)
	{
		Count += (*It)->PlayerState && MustSpectate(It->Get());
	}
	return Count;
}

// ---------------------------------------------------------------------------------------------------------------------
// Bodies and starts

bool AGameModeBase::PlayerCanRestart_Implementation(APlayerController* Player)
{
	return Player && !Player->IsPendingKillPending() && Player->CanRestartPlayer();
}

void AGameModeBase::RestartPlayer(AController* NewPlayer)
{
	if (!NewPlayer || NewPlayer->IsPendingKillPending())
	{
		return;
	}
	AActor* StartSpot = FindPlayerStart(NewPlayer);
	// FindPlayerStart as implemented here ends with the world settings, so this mainly serves
	// overrides that return null.
	if (!StartSpot && NewPlayer->StartSpot.IsValid())
	{
		StartSpot = NewPlayer->StartSpot.Get();
		UE_LOG(LogGameMode, Warning, TEXT("RestartPlayer: Player start not found, using last start spot"));
	}
	RestartPlayerAtPlayerStart(NewPlayer, StartSpot);
}

void AGameModeBase::RestartPlayerAtPlayerStart(AController* NewPlayer, AActor* StartSpot)
{
	if (!NewPlayer || NewPlayer->IsPendingKillPending())
	{
		return;
	}
	if (!StartSpot)
	{
		UE_LOG(LogGameMode, Warning, TEXT("RestartPlayerAtPlayerStart: Player start not found"));
		return;
	}
	// Checked here too, because this method can be called directly, without the checks of
	// HandleStartingNewPlayer.
	if (MustSpectate(Cast<APlayerController>(NewPlayer)))
	{
		return;
	}
	// A new pawn takes the view direction of the start spot. A player who still has a pawn keeps
	// that pawn and its direction, and is not moved to the spot.
	FRotator Rotation = StartSpot->GetActorRotation();
	if (NewPlayer->GetPawn())
	{
		Rotation = NewPlayer->GetPawn()->GetActorRotation();
	}
	else if (GetDefaultPawnClassForController(NewPlayer))
	{
		if (APawn* NewPawn = SpawnDefaultPawnFor(NewPlayer, StartSpot); IsValid(NewPawn))
		{
			// Must be set before FinishRestartPlayer, which possesses whatever GetPawn returns.
			NewPlayer->SetPawn(NewPawn);
		}
	}
	// Catches both a missing pawn class and a failed spawn.
	if (!IsValid(NewPlayer->GetPawn()))
	{
		FailedToRestartPlayer(NewPlayer);
		return;
	}
	InitStartSpot(StartSpot, NewPlayer);
	FinishRestartPlayer(NewPlayer, Rotation);
}

void AGameModeBase::RestartPlayerAtTransform(AController* NewPlayer, const FTransform& SpawnTransform)
{
	// Works like RestartPlayerAtPlayerStart, but without a start actor, so InitStartSpot is not
	// called. An override that relies on that hook is not reached on this path.
	if (!NewPlayer || NewPlayer->IsPendingKillPending() || MustSpectate(Cast<APlayerController>(NewPlayer)))
	{
		return;
	}
	FRotator Rotation = SpawnTransform.Rotator();
	if (NewPlayer->GetPawn())
	{
		Rotation = NewPlayer->GetPawn()->GetActorRotation();
	}
	else if (GetDefaultPawnClassForController(NewPlayer))
	{
		if (APawn* NewPawn = SpawnDefaultPawnAtTransform(NewPlayer, SpawnTransform); IsValid(NewPawn))
		{
			NewPlayer->SetPawn(NewPawn);
		}
	}
	if (!IsValid(NewPlayer->GetPawn()))
	{
		FailedToRestartPlayer(NewPlayer);
		return;
	}
	FinishRestartPlayer(NewPlayer, Rotation);
}

void AGameModeBase::FinishRestartPlayer(AController* NewPlayer, const FRotator& StartRotation)
{
	NewPlayer->Possess(NewPlayer->GetPawn());
	if (!IsValid(NewPlayer->GetPawn()))
	{
		FailedToRestartPlayer(NewPlayer); // the player has lost his pawn during the possession
		return;
	}
	NewPlayer->ClientSetRotation(NewPlayer->GetPawn()->GetActorRotation(), true);
	// Drops the roll, so that the view is level: pitch 10, yaw 90, roll 5 become 10, 90, 0.
	NewPlayer->SetControlRotation(FRotator(StartRotation.Pitch, StartRotation.Yaw, 0.0));
	SetPlayerDefaults(NewPlayer->GetPawn());
}

void AGameModeBase::FailedToRestartPlayer(AController* NewPlayer) { NewPlayer->FailedToSpawnPawn(); }

// Receives the controller so that an override can give each player a different pawn.
// ChoosePlayerStart asks it as well, so the starts are tested with the same class that is spawned
// later.
UClass* AGameModeBase::GetDefaultPawnClassForController_Implementation(AController* InController) { return DefaultPawnClass; }

APawn* AGameModeBase::SpawnDefaultPawnFor_Implementation(AController* NewPlayer, AActor* StartSpot)
{
	// The pawn stands upright, even if the player start is tilted.
	return SpawnDefaultPawnAtTransform(NewPlayer, FTransform(FRotator(0.0, StartSpot->GetActorRotation().Yaw, 0.0), StartSpot->GetActorLocation()));
}

APawn* AGameModeBase::SpawnDefaultPawnAtTransform_Implementation(AController* NewPlayer, const FTransform& SpawnTransform)
{
	UClass* PawnClass = GetDefaultPawnClassForController(NewPlayer);
	FActorSpawnParameters Parameters = MakeSpawnParameters(*this);
	Parameters.SpawnCollisionHandlingOverride =
		ESpawnActorCollisionHandlingMethod::AdjustIfPossibleButAlwaysSpawn; // Another pawn may already be at the player start.
	APawn* Pawn = GetWorld()->SpawnActor<APawn>(PawnClass, SpawnTransform, Parameters);
	// The callers treat a null pawn as a failed restart, but only this place knows the class and
	// the transform.
	UE_CLOG(!Pawn, LogGameMode, Warning, TEXT("SpawnDefaultPawnAtTransform: Couldn't spawn Pawn of type %s at %s"), *GetNameSafe(PawnClass),
		*SpawnTransform.ToHumanReadableString());
	return Pawn;
}

AActor* AGameModeBase::ChoosePlayerStart_Implementation(AController* Player)
{
	const UClass* PawnClass = GetDefaultPawnClassForController(Player);
	// The default object lends its size to the tests below, so no pawn has to be spawned for them.
	const APawn* PawnToFit = PawnClass ? GetDefault<APawn>(PawnClass) : nullptr;
	TArray<APlayerStart*> Free, Occupied;
	for (TActorIterator<APlayerStart> It(GetWorld()); It; ++It)
	{
		// The editor places this actor to play from a chosen spot, so it wins over all other
		// starts, even if it is blocked.
		if (It->IsA<APlayerStartPIE>())
		{
			return *It;
		}
		// A copy, because FindTeleportSpot may change it. The player start itself stays in place.
		FVector Location = It->GetActorLocation();
		if (!GetWorld()->EncroachingBlockingGeometry(PawnToFit, Location, It->GetActorRotation()))
		{
			Free.Add(*It);
		}
		else if (GetWorld()->FindTeleportSpot(PawnToFit, Location, It->GetActorRotation()))
		{
			// Something is in the way, but there is room close by, and the spawn may shift the
			// pawn there. A start without such room is in neither list.
			Occupied.Add(*It);
		}
	}
	const TArray<APlayerStart*>& Starts = Free.Num() > 0 ? Free : Occupied;
	// RandRange includes both ends, hence the -1. With two free starts and three occupied ones,
	// the index is 0 or 1 and the occupied ones are ignored.
	return Starts.Num() > 0 ? Starts[FMath::RandRange(0, Starts.Num() - 1)] : nullptr;
}

AActor* AGameModeBase::FindPlayerStart_Implementation(AController* Player, const FString& IncomingName)
{
	// A requested start is taken without a test for room. If no tag matches, the search goes on as
	// if no name had been given.
	if (!IncomingName.IsEmpty())
	{
		// Compares texts, because a name that is created is never freed, and the text may come from a client's URL.
		for (TActorIterator<APlayerStart> It(GetWorld()); It; ++It)
		{
			if (It->PlayerStartTag.ToString() == IncomingName)
			{
				return *It;
			}
		}
	}
	// UpdatePlayerStartSpot stores the spot at login, so later restarts return to it and do not
	// draw a new one. Override ShouldSpawnAtStartSpot to return false if each restart shall choose
	// anew.
	if (ShouldSpawnAtStartSpot(Player) && Player->StartSpot.IsValid())
	{
		return Player->StartSpot.Get();
	}
	if (AActor* Best = ChoosePlayerStart(Player))
	{
		return Best;
	}
	UE_LOG(LogGameMode, Log, TEXT("FindPlayerStart: PATHS NOT DEFINED or NO PLAYERSTART with positive rating"));
	return GetWorld()->GetWorldSettings(); // without any player start, the player starts at the centre of the world
}

void AGameModeBase::InitStartSpot_Implementation(AActor* StartSpot, AController* NewPlayer) {}

bool AGameModeBase::ShouldSpawnAtStartSpot(AController* Player) { return Player && Player->StartSpot.IsValid(); }

bool AGameModeBase::UpdatePlayerStartSpot(AController* Player, const FString& Portal, FString& OutErrorMessage)
{
	// Clears text left from an earlier call, so that the message is only filled on failure.
	OutErrorMessage.Empty();
	if (AActor* StartSpot = FindPlayerStart(Player, Portal))
	{
		// Uses the yaw alone, like SpawnDefaultPawnFor, so that a tilted start does not tilt the
		// player.
		Player->SetInitialLocationAndRotation(StartSpot->GetActorLocation(), FRotator(0.0, StartSpot->GetActorRotation().Yaw, 0.0));
		Player->StartSpot = StartSpot;
		return true;
	}
	OutErrorMessage = TEXT("Could not find a starting spot");
	return false;
}

void AGameModeBase::SetPlayerDefaults(APawn* PlayerPawn) { PlayerPawn->SetPlayerDefaults(); }

// ---------------------------------------------------------------------------------------------------------------------
// Pause

bool AGameModeBase::AllowPausing(APlayerController* PC) { return bPauseable || GetNetMode() == NM_Standalone; }

bool AGameModeBase::SetPause(APlayerController* PC, FCanUnpause CanUnpauseDelegate)
{
	// A standalone game can be paused even if bPauseable is false, because nobody else has to
	// wait.
	if (!AllowPausing(PC) || !PC || !PC->PlayerState)
	{
		return false;
	}
	Pausers.Add(CanUnpauseDelegate);
	AWorldSettings* Settings = GetWorldSettings();
	// Only the first pauser is recorded. Later ones just add their delegates, each of which must
	// agree before the pause ends.
	if (!Settings->GetPauserPlayerState())
	{
		Settings->SetPauserPlayerState(PC->PlayerState);
	}
	return true;
}

bool AGameModeBase::ClearPause()
{
	// A delegate returns whether the pause that it belongs to may end. If it may not, it is kept.
	const int32 Before = Pausers.Num();
	// Unbound delegates are dropped, because nobody is left to ask. The others run while the array
	// is being changed, so they must not add or remove pausers themselves.
	Pausers.RemoveAll([](const FCanUnpause& CanUnpause) { return !CanUnpause.IsBound() || CanUnpause.Execute(); });
	// The result tells whether any delegate has gone, not whether the game runs again: if two of
	// three agree, it is true and the pause continues.
	if (Pausers.Num() == 0)
	{
		GetWorldSettings()->SetPauserPlayerState(nullptr);
	}
	return Pausers.Num() < Before;
}

void AGameModeBase::ForceClearUnpauseDelegates(AActor* PauseActor)
{
	if (PauseActor)
	{
		// Removes the delegates of the actor without asking them, for example when he goes and
		// could no longer end his pause.
		Pausers.RemoveAll([PauseActor](const FCanUnpause& CanUnpause) { return CanUnpause.IsBoundToObject(PauseActor); });
		const APlayerController* Controller = Cast<APlayerController>(PauseActor);
		AWorldSettings* Settings = GetWorldSettings();
		// The record is also cleared if it names this very player, even while delegates of others
		// remain.
		if (Pausers.Num() == 0 || (Controller && Controller->PlayerState && Settings->GetPauserPlayerState() == Controller->PlayerState))
		{
			Settings->SetPauserPlayerState(nullptr);
		}
	}
}

// The recorded player state alone decides. The number of delegates is not consulted.
bool AGameModeBase::IsPaused() const { return GetWorldSettings()->GetPauserPlayerState() != nullptr; }

bool AGameModeBase::AllowCheats(APlayerController* P) { return GetNetMode() == NM_Standalone; }

// ---------------------------------------------------------------------------------------------------------------------
// Travel

void AGameModeBase::ReturnToMainMenuHost()
{
	if (GameSession)
	{
		GameSession->ReturnToMainMenuHost();
	}
}

bool AGameModeBase::CanServerTravel(const FString& URL, bool bAbsolute)
{
	if (URL.Contains(TEXT("%")))
	{
		// The doubled sign is the format's escape and prints a single one.
		UE_LOG(LogGameMode, Error, TEXT("CanServerTravel: FURL %s Contains illegal character '%%'."), *URL);
		return false;
	}
	return true;
}

void AGameModeBase::ProcessServerTravel(const FString& URL, bool bAbsolute)
{
	// A protocol in front of the map would make the clients forget this server's address.
	FString ClientURL = URL;
	ClientURL.RemoveFromStart(GetWorld()->URL.Protocol + TEXT("://"));
	ProcessClientTravel(ClientURL, bUseSeamlessTravel, bAbsolute);

	// The longest time that the server waits for its clients to get that call.
	constexpr float ServerTravelPause = 4.f;
	// Started after the clients were told, so that the whole pause is available to them.
	GetWorld()->NextSwitchCountdown = ServerTravelPause;
}

APlayerController* AGameModeBase::ProcessClientTravel(FString& URL, bool bSeamless, bool bAbsolute)
{
	// The clients reconnect to the address of this server, and receive the new map from it.
	APlayerController* LocalController = nullptr;
	for (FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It)
	{
		APlayerController* Controller = It->Get();
		if (Controller->GetNetConnection())
		{
			// Relative even if bAbsolute is set, because an absolute URL without a host would lose
			// the server's address.
			Controller->ClientTravel(URL, TRAVEL_Relative, bSeamless);
		}
		else
		{
			LocalController = Controller;
			// A local player is only notified, because he changes the map together with the
			// server's world. If there are several, the last one is returned; if each controller
			// has a connection, the result is null.
			Controller->PreClientTravel(URL, bAbsolute ? TRAVEL_Absolute : TRAVEL_Relative, bSeamless);
		}
	}
	return LocalController;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(GameModeBase)
