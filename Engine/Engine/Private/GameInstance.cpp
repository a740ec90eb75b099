/*
 * Runs one game from its first empty world to its shutdown and looks after its local players.
 * InitializeAs makes the world context, the placeholder world and the viewport and then calls
 * Init; StartGameInstance needs that context to open the first map. A local player is listed first
 * and then given a controller by the world, or by the server on a client. Console commands go from
 * the viewport to the player's objects and then to the engine. Shutdown undoes the setup, with
 * players leaving before the subsystems close.
 */
#include "Engine/GameInstance.h"

#include "CoreGlobals.h"
#include "Engine/AddressOptions.h"
#include "Engine/Engine.h"
#include "Engine/GameViewportClient.h"
#include "Engine/LocalPlayer.h"
#include "Framework/Application/SlateApplication.h"
#include "GameFramework/CheatManager.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/HUD.h"
#include "GameFramework/OnlineSession.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerInput.h"
#include "GameFramework/WorldSettings.h"
#include "GameMapsSettings.h"
#include "Logging/ClientLogScope.h"
#include "Misc/CommandLine.h"
#include "Misc/Parse.h"
#include "Misc/StringOutputDevice.h"
#include "TimerManager.h"

DEFINE_LOG_CATEGORY_STATIC(LogGameInstance, Log, All);

UGameInstance::UGameInstance(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, TimerManager(MakeUnique<FTimerManager>(this))
{}

void UGameInstance::InitializeStandalone(const FName InPackageName, UPackage* InWorldPackage)
{
	InitializeAs(IsRunningDedicatedServer(), InPackageName, InWorldPackage);
}

void UGameInstance::InitializeAs(bool bDedicatedServer, const FName InPackageName, UPackage* InWorldPackage)
{
	// The engine owns the context and this is only a pointer to it, which Shutdown gives back
	// through DestroyWorldContext.
	WorldContext = &GetEngine()->CreateNewWorldContext(EWorldType::Game);
	WorldContext->OwningGameInstance = this;
	WorldContext->RunAsDedicated = bDedicatedServer;

	// This empty world is used until the first map is open.
	UWorld* DummyWorld = UWorld::CreateWorld(EWorldType::Game, false, InPackageName, InWorldPackage);
	DummyWorld->SetGameInstance(this);
	WorldContext->SetCurrentWorld(DummyWorld);
	// The viewport opens before Init, so the session and the subsystems can already reach it
	// there.
	if (!bDedicatedServer)
	{
		GetEngine()->OpenGameViewport(*WorldContext);
	}
	Init();
}

void UGameInstance::Init()
{
	// This event comes before the session and the subsystems are created, so its handlers cannot
	// rely on either.
	ReceiveInit();
	// A subclass can return a null class to run without an online session.
	if (const TSubclassOf<UOnlineSession> SessionClass = GetOnlineSessionClass())
	{
		OnlineSession = NewObject<UOnlineSession>(this, SessionClass);
		OnlineSession->RegisterOnlineDelegates();
	}
	SubsystemCollection.Initialize(this);
}

void UGameInstance::Shutdown()
{
	ReceiveShutdown();
	if (OnlineSession)
	{
		OnlineSession->ClearOnlineDelegates();
		OnlineSession = nullptr;
	}
	// Counting down keeps the remaining indices right while RemoveLocalPlayer takes entries out of
	// the array.
	for (int32 Index = LocalPlayers.Num() - 1; Index >= 0; --Index)
	{
		RemoveLocalPlayer(LocalPlayers[Index]);
	}
	SubsystemCollection.Deinitialize();
	if (WorldContext)
	{
		if (WorldContext->GameViewport)
		{
			WorldContext->GameViewport->DetachViewportClient();
			// The engine's pointer may belong to another instance's viewport, which has to stay.
			if (GetEngine()->GameViewport == WorldContext->GameViewport)
			{
				GetEngine()->GameViewport = nullptr;
			}
		}
		WorldContext->OwningGameInstance = nullptr;
		GetEngine()->DestroyWorldContext(*WorldContext);
		// With the pointer cleared, GetWorld and GetGameViewportClient return null, and a second
		// call skips this block.
		WorldContext = nullptr;
	}
}

void UGameInstance::StartGameInstance()
{
	// The URL is the first word of the command line that is not a switch.
	TArray<FString> Tokens, Switches;
	FCommandLine::Parse(FCommandLine::Get(), Tokens, Switches);
	FString Address;
	for (const FString& Token : Tokens)
	{
		// Parse also lists a switch among the tokens, without its dash, so the dash test alone
		// would miss it. For "-log Arena" the tokens are log and Arena, log is also a switch, and
		// Arena becomes the address.
		if (!Token.StartsWith(TEXT("-")) && !Switches.Contains(Token))
		{
			Address = Token;
			break;
		}
	}
	const FString DefaultMap = UGameMapsSettings::GetGameDefaultMap();
	FURL DefaultURL(*(DefaultMap + GetDefault<UGameMapsSettings>()->LocalMapOptions));
	FString Error;
	// The address is read against the default URL, so one that names no map opens the default map.
	EBrowseReturnVal::Type Result = GetEngine()->Browse(*WorldContext, Address.IsEmpty() ? DefaultURL : FURL(&DefaultURL, *Address, TRAVEL_Partial), Error);
	// A connection to a server that is still pending is no failure, so OnStart can run before that
	// server's map is loaded.
	if (Result == EBrowseReturnVal::Failure)
	{
		UE_LOG(LogGameInstance, Error, TEXT("Failed to enter %s: %s"), *FAddressOptions::StripForLog(Address.IsEmpty() ? DefaultMap : Address), *Error);
		RequestEngineExit(TEXT("The first map cannot be opened"));
		return;
	}
	BroadcastOnStart();
}

void UGameInstance::BroadcastOnStart()
{
	FWorldDelegates::OnStartGameInstance.Broadcast(this);
	OnStart();
}

AGameModeBase* UGameInstance::CreateGameModeForURL(FURL InURL, UWorld* InWorld)
{
	const FString Options = InURL.GetOptionsText();
	const AWorldSettings* Settings = InWorld->GetWorldSettings();
	// An empty path yields null without a message, while a path that cannot be loaded is logged.
	// Either way the caller goes on to its next source.
	const auto LoadMode = [](const FString& Path) -> UClass*
	{
		UClass* Class = Path.IsEmpty() ? nullptr : StaticLoadClass(AGameModeBase::StaticClass(), nullptr, *Path);
		UE_CLOG(!Class && !Path.IsEmpty(), LogGameInstance, Error, TEXT("There is no game mode '%s'"), *Path);
		return Class;
	};
	// The sources are tried in turn until one gives a class: the game option of the URL, the world
	// settings, the map name, the global default and finally AGameModeBase. A misspelt game option
	// therefore logs an error and falls back to the world's own mode. Later paths are not loaded
	// once a class is found.
	UClass* Class = LoadMode(UGameMapsSettings::GetGameModeForName(InURL.GetOption(TEXT("game"), TEXT(""))));
	Class = Class ? Class : Settings ? *Settings->DefaultGameMode : nullptr;
	Class = Class ? Class : LoadMode(UGameMapsSettings::GetGameModeForMapName(InWorld->GetMapName()));
	Class = Class ? Class : LoadMode(UGameMapsSettings::GetGlobalDefaultGameMode());
	Class = Class ? Class : AGameModeBase::StaticClass();
	// The override sees a class that is never null and has the last word; what it returns is used
	// unchecked, so it must not be null.
	Class = OverrideGameModeClass(Class, InURL.Map, Options, InURL.Portal);
	UE_LOG(LogGameInstance, Log, TEXT("Game class is '%s'"), *Class->GetName());

	FActorSpawnParameters Params;
	Params.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
	Params.ObjectFlags = RF_Transient;
	return InWorld->SpawnActor<AGameModeBase>(Class, Params);
}

bool UGameInstance::EnableListenServer(bool bEnable, int32 PortOverride)
{
	UWorld* World = GetWorld();
	// Without a world, or on a client, there is nothing that could listen.
	if (!World || !World->IsServer())
	{
		return false;
	}
	if (!bEnable)
	{
		GetEngine()->ShutdownWorldNetDriver(World);
		return true;
	}
	// This is a copy, so the option and the port are not written to the world's own URL here.
	FURL URL = World->URL;
	URL.AddOption(TEXT("Listen"));
	// Zero or a negative override keeps the port of the current URL.
	URL.Port = PortOverride > 0 ? PortOverride : URL.Port;
	return World->Listen(URL);
}

void UGameInstance::ReturnToMainMenu()
{
	if (UWorld* World = GetWorld())
	{
		// This only records the destination. The current world is still there when the call
		// returns, and the engine travels on a later tick.
		GetEngine()->SetClientTravel(World, *UGameMapsSettings::GetGameDefaultMap(), TRAVEL_Absolute);
	}
}

bool UGameInstance::Exec(UWorld* InWorld, const TCHAR* Cmd, FOutputDevice& Ar) { return ProcessConsoleExec(Cmd, Ar, nullptr); }

TSubclassOf<UOnlineSession> UGameInstance::GetOnlineSessionClass() { return UOnlineSession::StaticClass(); }

// The engine is found through the chain of outers, so an instance has to be created inside an
// engine object.
UEngine* UGameInstance::GetEngine() const { return GetTypedOuter<UEngine>(); }

UWorld* UGameInstance::GetWorld() const { return WorldContext ? WorldContext->World() : nullptr; }

bool UGameInstance::IsDedicatedServerInstance() const { return WorldContext && WorldContext->RunAsDedicated; }

// ---------------------------------------------------------------------------------------------------------------------
// Players

const TArray<ULocalPlayer*> UGameInstance::GetLocalPlayers() const
{
	// Callers get a copy of the list, so they can add or remove players while looping over it.
	TArray<ULocalPlayer*> Result;
	for (ULocalPlayer* Player : LocalPlayers)
	{
		Result.Add(Player);
	}
	return Result;
}

ULocalPlayer* UGameInstance::CreateLocalPlayer(int32 ControllerId, FString& OutError, bool bSpawnPlayerController)
{
	if (IsDedicatedServerInstance())
	{
		OutError = TEXT("A dedicated server has no local players");
		return nullptr;
	}
	ULocalPlayer* Player = NewObject<ULocalPlayer>(GetEngine(), GetEngine()->LocalPlayerClass ? *GetEngine()->LocalPlayerClass : ULocalPlayer::StaticClass());
	// The player has to be listed before a controller is spawned, because SpawnPlayActor finds its
	// index and game instance through this step.
	AddLocalPlayer(Player, ControllerId);
	UWorld* World = GetWorld();
	// On a client the player is returned without a controller, which arrives from the server. When
	// spawning fails, the player is taken out again and OutError tells why.
	if (bSpawnPlayerController && World && World->GetNetMode() != NM_Client && !Player->SpawnPlayActor(FString(), OutError, World))
	{
		RemoveLocalPlayer(Player);
		return nullptr;
	}
	return Player;
}

int32 UGameInstance::AddLocalPlayer(ULocalPlayer* NewPlayer, int32 ControllerId)
{
	// A player who is already listed is not added twice, and the existing index is returned.
	const int32 Index = LocalPlayers.AddUnique(NewPlayer);
	NewPlayer->SetGameInstance(this);
	NewPlayer->PlayerAdded(WorldContext ? WorldContext->GameViewport : nullptr, FPlatformMisc::GetPlatformUserForUserIndex(ControllerId));
	OnLocalPlayerAddedEvent.Broadcast(NewPlayer);
	return Index;
}

bool UGameInstance::RemoveLocalPlayer(ULocalPlayer* ExistingPlayer)
{
	if (!LocalPlayers.Contains(ExistingPlayer))
	{
		return false;
	}
	// The controller goes first, while the player's subsystems are still running, and the link is
	// cleared so that nobody reaches a destroyed actor through the player.
	if (APlayerController* Controller = ExistingPlayer->PlayerController)
	{
		Controller->Destroy();
		ExistingPlayer->PlayerController = nullptr;
	}
	ExistingPlayer->PlayerRemoved();
	LocalPlayers.Remove(ExistingPlayer);
	// Listeners are told once the player is out of the list, so a count taken there no longer
	// includes this one.
	OnLocalPlayerRemovedEvent.Broadcast(ExistingPlayer);
	return true;
}

APlayerController* UGameInstance::GetFirstLocalPlayerController(const UWorld* World) const
{
	for (const ULocalPlayer* Player : LocalPlayers)
	{
		// A null World accepts a controller in whichever world it is.
		if (Player && Player->PlayerController && (!World || Player->PlayerController->GetWorld() == World))
		{
			return Player->PlayerController;
		}
	}
	return nullptr;
}

FString UPlayer::ConsoleCommand(const FString& Cmd, bool bWriteToLog)
{
	const FClientLogScope OwnLines(nullptr); // The lines that a command logs are not rationed, even if a client has sent it.
	FStringOutputDevice Output;
	// Ends each logged line with a line break, as the lines would otherwise run together in the
	// returned string.
	Output.SetAutoEmitLineTerminator(true);
	if (!Exec(PlayerController ? PlayerController->GetWorld() : nullptr, *Cmd, Output))
	{
		Output.Logf(TEXT("Command not recognized: %s"), *Cmd);
	}
	return Output;
}

UGameViewportClient* UGameInstance::GetGameViewportClient() const { return WorldContext ? WorldContext->GameViewport : nullptr; }

bool ULocalPlayer::Exec(UWorld* InWorld, const TCHAR* Cmd, FOutputDevice& Ar)
{
	// The viewport has the first say, and a command that it handles goes no further.
	return (ViewportClient && ViewportClient->Exec(InWorld, Cmd, Ar)) || Super::Exec(InWorld, Cmd, Ar);
}

TSharedPtr<const FSlateUser> ULocalPlayer::GetSlateUser() const
{
	// Slate is not running on a dedicated server, for example, and the result is then null.
	return FSlateApplication::IsInitialized() ? FSlateApplication::Get().GetUser(ControllerId) : nullptr;
}

bool UPlayer::Exec(UWorld* InWorld, const TCHAR* Cmd, FOutputDevice& Ar)
{
	// The command is offered to the player's own objects first, and to the most specific ones before the others.
	if (PlayerController)
	{
		UObject* Pawn = PlayerController->GetPawn();
		UObject* Cheats = PlayerController->CheatManager;
		UObject* Input = PlayerController->PlayerInput;
		UObject* HUD = PlayerController->MyHUD;
		// The game mode exists only on the server, so a client has null here and the loop passes
		// over it.
		UObject* GameMode = InWorld ? InWorld->GetAuthGameMode() : nullptr;
		for (UObject* Object : { Input, static_cast<UObject*>(PlayerController), HUD, Pawn, Cheats, GameMode })
		{
			if (Object && Object->ProcessConsoleExec(Cmd, Ar, Pawn))
			{
				return true;
			}
		}
	}
	// Reached when none of the objects knew the command, or at once when there is no controller.
	return GEngine && GEngine->Exec(InWorld, Cmd, Ar);
}

void UPlayer::SwitchController(APlayerController* PC)
{
	// The former controller lets go first, so that two controllers never point to this player
	// through this call. The new one must not be null.
	if (PlayerController)
	{
		PlayerController->Player = nullptr;
	}
	PC->Player = this;
	PlayerController = PC;
}

APlayerController* UPlayer::GetPlayerController(const UWorld* InWorld) const
{
	// A null world matches whatever controller there is, which may itself be null.
	return !InWorld || (PlayerController && PlayerController->GetWorld() == InWorld) ? PlayerController.Get() : nullptr;
}

ULocalPlayer::ULocalPlayer() { PendingLevelPlayerControllerClass = APlayerController::StaticClass(); }

void ULocalPlayer::PlayerAdded(UGameViewportClient* InViewportClient, FPlatformUserId InUserId)
{
	ViewportClient = InViewportClient;
	ControllerId = FPlatformMisc::GetUserIndexForPlatformUser(InUserId);
	// The viewport and the controller id are set before this, so subsystems can read them while
	// they start.
	SubsystemCollection.Initialize(this);
}

void ULocalPlayer::PlayerRemoved() { SubsystemCollection.Deinitialize(); }

bool ULocalPlayer::SpawnPlayActor(const FString& URL, FString& OutError, UWorld* InWorld)
{
	if (!InWorld->IsServer())
	{
		return true; // the server will send the controller
	}
	FURL PlayerURL(nullptr, *URL, TRAVEL_Absolute);
	if (!GetNickname().IsEmpty())
	{
		PlayerURL.AddOption(*(TEXT("Name=") + GetNickname()));
	}
	const FString LoginOptions = GetGameLoginOptions();
	if (!LoginOptions.IsEmpty())
	{
		// Reading the login options relative to the URL so far keeps the Name option added above;
		// an absolute read would drop it.
		PlayerURL = FURL(&PlayerURL, *(TEXT("?") + LoginOptions), TRAVEL_Relative);
	}
	// A player who is not listed has index -1, which is raised to 0 before the cast, since it
	// would otherwise become 255.
	PlayerController = InWorld->SpawnPlayActor(
		this, ROLE_SimulatedProxy, PlayerURL, GetPreferredUniqueNetId(), OutError, static_cast<uint8>(FMath::Max(0, GetLocalPlayerIndex())));
	return PlayerController != nullptr;
}

UWorld* ULocalPlayer::GetWorld() const { return OwningGameInstance ? OwningGameInstance->GetWorld() : nullptr; }

int32 ULocalPlayer::GetLocalPlayerIndex() const
{
	// The cast only matches the element type of the array; Find does not change the player.
	return OwningGameInstance ? OwningGameInstance->GetLocalPlayers().Find(const_cast<ULocalPlayer*>(this)) : INDEX_NONE;
}

bool ULocalPlayer::IsPrimaryPlayer() const { return GetLocalPlayerIndex() == 0; }

void ULocalPlayer::SwitchController(APlayerController* PC)
{
	Super::SwitchController(PC);
	// Runs after the base class has stored the controller, so a subsystem that asks the player for
	// it gets the new one.
	SubsystemCollection.ForEachSubsystem([PC](ULocalPlayerSubsystem* Subsystem) { Subsystem->PlayerControllerChanged(PC); });
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(GameInstance)
#include UE_INLINE_GENERATED_CPP_BY_NAME(Player)
#include UE_INLINE_GENERATED_CPP_BY_NAME(LocalPlayer)
