/*
 * Runs the engine and its worlds: start-up, frames, console commands, travel between maps and
 * shutdown. A world belongs to an FWorldContext in WorldList, next to its game instance, viewport
 * and requested travel. A request only stores a URL; TickWorldTravel picks it up before the world
 * ticks and hands it to Browse, which loads a local map with LoadMap or turns to a server. LoadMap
 * ends the old world before loading the next, so pointers to a world must not be kept across a
 * travel. UGameEngine adds the game instance and the frame loop.
 */
#include "Engine/Engine.h"

#include "Algo/AllOf.h"
#include "CoreGlobals.h"
#include "Engine/AddressOptions.h"
#include "Engine/GameEngine.h"
#include "Engine/GameInstance.h"
#include "Engine/GameViewportClient.h"
#include "Engine/LocalPlayer.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Framework/Application/SlateApplication.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/GameUserSettings.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/WorldSettings.h"
#include "GameMapsSettings.h"
#include "HAL/IConsoleManager.h"
#include "HAL/PlatformTime.h"
#include "HeapAhead.h"
#include "MapFile.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/PackageName.h"
#include "Misc/Parse.h"
#include "Tickable.h"
#include "TimerManager.h"
#include "UObject/ContentFiles.h"
#include "UObject/GarbageCollection.h"
#include "UObject/Package.h"

DEFINE_LOG_CATEGORY_STATIC(LogEngine, Log, All);
DEFINE_LOG_CATEGORY_STATIC(LogLoad, Log, All);

UEngine* GEngine = nullptr;

/** Says that a map does not exist, and which ones do. */
static FString DescribeMissingMap(const FString& Name)
{
	TArray<FString> Maps;
	FContentFiles::FindPackages(TEXT("/Game/Maps/"), Maps);
	for (FString& Map : Maps)
	{
		// The short name is enough for the user, because MakeSureMapNameIsValid looks in this
		// folder first.
		Map = FPackageName::GetShortName(Map);
	}
	return FString::Printf(TEXT("There is no map '%s', only these: %s"), *Name, *FString::Join(Maps, TEXT(", ")));
}

// The new world is stored before the game instance is told, so a handler that asks the context
// already sees it. World may be null, as when EndWorld clears the context.
void FWorldContext::SetCurrentWorld(UWorld* World)
{
	UWorld* OldWorld = ThisCurrentWorld;
	ThisCurrentWorld = World;
	// LoadMap comes through here before it calls InitWorld and Listen, so the world is marked as a
	// dedicated server before it has a driver that could tell.
	if (World && RunAsDedicated)
	{
		World->SetNetModeWithoutDriver(NM_DedicatedServer);
	}
	if (OwningGameInstance)
	{
		OwningGameInstance->OnWorldChanged(OldWorld, World);
	}
}

UEngine::UEngine(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bSmoothFrameRate(false)
{
	// These are only names; Init turns them into classes.
	LocalPlayerClassName = FSoftClassPath(TEXT("/Script/Engine.LocalPlayer"));
	WorldSettingsClassName = FSoftClassPath(TEXT("/Script/Engine.WorldSettings"));
	GameUserSettingsClassName = FSoftClassPath(TEXT("/Script/Engine.GameUserSettings"));
}

// The contexts are created with plain new and are not objects themselves, so their worlds, game
// instances and viewports are reported to the collector here. Otherwise it could free them while
// they are in use.
void UEngine::AddReferencedObjects(UObject* InThis, FReferenceCollector& Collector)
{
	for (FWorldContext& Context : static_cast<UEngine*>(InThis)->WorldList)
	{
		UWorld* World = Context.World();
		Collector.AddReferencedObject(World, InThis);
		Collector.AddReferencedObject(Context.OwningGameInstance, InThis);
		Collector.AddReferencedObject(Context.GameViewport, InThis);
	}
	Super::AddReferencedObjects(InThis, Collector);
}

// ---------------------------------------------------------------------------------------------------------------------
// Life

void UEngine::Init(IEngineLoop* InEngineLoop)
{
	EngineLoop = InEngineLoop;
	FURL::StaticInit();
	// If the configuration names a wrong class, logs that and uses the engine's own class.
	const auto LoadNamed = [](const FSoftClassPath& Path, UClass* Base) -> UClass*
	{
		// An unset path simply means the base class; only a path that fails to load is logged as
		// an error.
		UClass* Class = Path.IsValid() ? StaticLoadClass(Base, nullptr, *Path.ToString()) : Base;
		UE_CLOG(!Class, LogEngine, Error, TEXT("The configuration names '%s', which is not a %s"), *Path.ToString(), *Base->GetName());
		return Class ? Class : Base;
	};
	WorldSettingsClass = LoadNamed(WorldSettingsClassName, AWorldSettings::StaticClass());
	LocalPlayerClass = LoadNamed(LocalPlayerClassName, ULocalPlayer::StaticClass());
	GameViewportClientClass = LoadNamed(GameViewportClientClassName, UGameViewportClient::StaticClass());
	UClass* SettingsClass = LoadNamed(GameUserSettingsClassName, UGameUserSettings::StaticClass());
	GameUserSettings = NewObject<UGameUserSettings>(GetTransientPackage(), SettingsClass);
	GameUserSettings->LoadSettings();

	// The subsystems start last, so the classes and the user settings are ready for them.
	EngineSubsystemCollection.Initialize(this);
	bIsInitialized = true;
}

void UEngine::PreExit()
{
	// UGameEngine ends its worlds and its game instance before it calls this, so the subsystems
	// outlive both.
	EngineSubsystemCollection.Deinitialize();
	bIsInitialized = false;
}

UGameUserSettings* UEngine::GetGameUserSettings() const { return GameUserSettings; }

float UEngine::GetMaxTickRate(float DeltaTime, bool bAllowFrameRateSmoothing) const { return FixedFrameRate; }

void UEngine::AddOnScreenDebugMessage(
	int32 Key, float TimeToDisplay, FColor DisplayColor, const FString& DebugMessage, bool bNewerOnTop, const FVector2D& TextScale)
{
	// The cast extends the sign, so a key of -1 becomes the same 64-bit value that the other
	// overload compares with INDEX_NONE and still means that there is no key.
	AddOnScreenDebugMessage(static_cast<uint64>(Key), TimeToDisplay, DisplayColor, DebugMessage, bNewerOnTop, TextScale);
}

// The message goes to the log, and for a message with a key only the end of its display time is
// kept. Repeating a key replaces that time.
void UEngine::AddOnScreenDebugMessage(
	uint64 Key, float TimeToDisplay, FColor DisplayColor, const FString& DebugMessage, bool bNewerOnTop, const FVector2D& TextScale)
{
	UE_LOG(LogEngine, Display, TEXT("%s"), *DebugMessage);
	if (Key != static_cast<uint64>(INDEX_NONE))
	{
		ScreenMessageEndTimes.Add(Key, FPlatformTime::Seconds() + TimeToDisplay);
	}
}

bool UEngine::OnScreenDebugMessageExists(uint64 Key) const
{
	const double* const EndTime = ScreenMessageEndTimes.Find(Key);
	return EndTime && FPlatformTime::Seconds() < *EndTime;
}

// A requested collection runs at the next call, while a timed one must also be worthwhile. If it
// is not, the elapsed time is kept, so the question comes up again in the next frame.
void UEngine::ConditionalCollectGarbage(float DeltaSeconds)
{
	TimeSinceLastCollection += DeltaSeconds;
	// An interval of zero or less turns timed collections off.
	const bool bIsDue = TimeBetweenPurgingPendingKillObjects > 0.f && TimeSinceLastCollection >= TimeBetweenPurgingPendingKillObjects;
	if (bGarbageCollectionWanted || (bIsDue && IsGarbageCollectionWorthwhile()))
	{
		bGarbageCollectionWanted = false;
		TimeSinceLastCollection = 0.f;
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	}
}

// Returns whether the command was recognised, not whether it succeeded: a refused travel writes
// its reason to Ar and still returns true. Each match of FParse::Command moves Rest behind the
// word, so Rest then holds the arguments.
bool UEngine::Exec(UWorld* InWorld, const TCHAR* Cmd, FOutputDevice& Ar)
{
	const TCHAR* Rest = Cmd;
	if (FParse::Command(&Rest, TEXT("EXIT")) || FParse::Command(&Rest, TEXT("QUIT")))
	{
		RequestEngineExit(TEXT("Console command"));
		return true;
	}
	if (FParse::Command(&Rest, TEXT("GC")) || FParse::Command(&Rest, TEXT("OBJ GC")))
	{
		ForceGarbageCollection(true);
		return true;
	}
	// The word is consumed here, before the test for a server, so that OPEN on a dedicated server
	// enters the next branch with Rest already at the map.
	const bool bOpens = FParse::Command(&Rest, TEXT("OPEN"));
	// If a server simply opened another map, it would lose its players. So it travels with them.
	if (FParse::Command(&Rest, TEXT("SERVERTRAVEL")) || (bOpens && InWorld && InWorld->GetNetMode() == NM_DedicatedServer))
	{
		const FWorldContext* Context = GetWorldContextFromWorld(InWorld);
		// Only the map name is taken from this URL, for the check below; ServerTravel receives the
		// text as it was typed.
		FString Map = FURL(Context ? &Context->LastURL : nullptr, Rest, TRAVEL_Relative).Map;
		FString Error;
		// A context is found only for a world that is not null, so testing Context first also
		// covers the use of InWorld.
		if (!*Rest || !Context || !InWorld->IsServer())
		{
			Ar.Logf(TEXT("servertravel needs a map, such as 'servertravel Start', and works only on a server"));
		}
		else if (!MakeSureMapNameIsValid(Map))
		{
			Ar.Log(DescribeMissingMap(Rest));
		}
		else if (!FAddressOptions().Check(Rest, Error))
		{
			Ar.Logf(TEXT("The travel is refused: %s; the server's -help lists what there is"), *Error);
		}
		else if (!InWorld->ServerTravel(Rest))
		{
			Ar.Logf(TEXT("The travel is refused for the reason above"));
		}
		return true;
	}
	if (bOpens)
	{
		FString Map = FURL(nullptr, Rest, TRAVEL_Absolute).Map;
		if (!InWorld || !MakeSureMapNameIsValid(Map))
		{
			Ar.Log(DescribeMissingMap(Rest));
			return true;
		}
		// This only stores the request. The map changes when TickWorldTravel runs, so the world is
		// not destroyed while its command is still being carried out.
		SetClientTravel(InWorld, Rest, TRAVEL_Partial);
		return true;
	}
	// The console of a server has no player, so the commands of the game mode are offered here.
	AGameModeBase* GameMode = InWorld ? InWorld->GetAuthGameMode() : nullptr;
	return IConsoleManager::Get().ProcessUserConsoleInput(Cmd, Ar, InWorld) || (GameMode && GameMode->ProcessConsoleExec(Cmd, Ar, nullptr));
}

// ---------------------------------------------------------------------------------------------------------------------
// Worlds

FWorldContext& UEngine::CreateNewWorldContext(EWorldType::Type WorldType)
{
	FWorldContext* Context = new FWorldContext;
	WorldList.Add(Context);
	Context->WorldType = WorldType;
	return *Context;
}

// A null world finds nothing, although a context whose world has ended holds null as well.
FWorldContext* UEngine::GetWorldContextFromWorld(const UWorld* InWorld)
{
	for (FWorldContext& Context : WorldList)
	{
		if (InWorld && Context.World() == InWorld)
		{
			return &Context;
		}
	}
	return nullptr;
}

// The cast only selects the overload above, which changes nothing, and the result is const again.
const FWorldContext* UEngine::GetWorldContextFromWorld(const UWorld* InWorld) const { return const_cast<UEngine*>(this)->GetWorldContextFromWorld(InWorld); }

// For callers to whom a missing context is a programming error, such as SetClientTravel.
FWorldContext& UEngine::GetWorldContextFromWorldChecked(const UWorld* InWorld)
{
	FWorldContext* Context = GetWorldContextFromWorld(InWorld);
	checkf(Context, TEXT("%s has no context"), *GetPathNameSafe(InWorld));
	return *Context;
}

// Init must have resolved GameViewportClientClass before this. The first viewport opened also
// becomes the engine's own; later ones belong to their context only.
void UEngine::OpenGameViewport(FWorldContext& WorldContext)
{
	WorldContext.GameViewport = NewObject<UGameViewportClient>(this, GameViewportClientClass);
	WorldContext.GameViewport->Init(WorldContext, WorldContext.OwningGameInstance);
	if (!GameViewport)
	{
		GameViewport = WorldContext.GameViewport;
	}
}

void UEngine::DestroyWorldContext(UWorld* InWorld)
{
	if (FWorldContext* Context = GetWorldContextFromWorld(InWorld))
	{
		DestroyWorldContext(*Context);
	}
}

void UEngine::DestroyWorldContext(FWorldContext& Context)
{
	for (int32 Index = 0; Index < WorldList.Num(); ++Index)
	{
		// Compares addresses rather than worlds, because several contexts may hold a null world at
		// once. The caller must not use Context after its removal.
		if (&WorldList[Index] == &Context)
		{
			WorldList.RemoveAt(Index);
			return;
		}
	}
}

// ReturnNull accepts a missing world silently, and the other modes log it. Assert then fails a
// check, after the log has named the object.
UWorld* UEngine::GetWorldFromContextObject(const UObject* Object, EGetWorldErrorMode ErrorMode) const
{
	UWorld* World = Object ? Object->GetWorld() : nullptr;
	if (!World && ErrorMode != EGetWorldErrorMode::ReturnNull)
	{
		UE_LOG(LogEngine, Warning, TEXT("No world was found for object (%s) passed in to UEngine::GetWorldFromContextObject()."), *GetPathNameSafe(Object));
		check(ErrorMode != EGetWorldErrorMode::Assert);
	}
	return World;
}

// Prefers the given world if it is a game world; otherwise the answer is the only game world there
// is, or null if there is none.
UWorld* UEngine::GetCurrentPlayWorld(UWorld* PossiblePlayWorld) const
{
	if (PossiblePlayWorld && PossiblePlayWorld->IsGameWorld())
	{
		return PossiblePlayWorld;
	}
	UWorld* Result = nullptr;
	for (const FWorldContext& Context : WorldList)
	{
		if (Context.World() && Context.World()->IsGameWorld())
		{
			if (Result)
			{
				return nullptr; // the object does not tell which of several worlds is meant
			}
			Result = Context.World();
		}
	}
	return Result;
}

void UEngine::TickWorld(FWorldContext& Context, float DeltaSeconds)
{
	// Travel comes first because it can replace the world or leave none, which is why the world is
	// read from the context only afterwards.
	TickWorldTravel(Context, DeltaSeconds);
	if (UWorld* World = Context.World(); World && World->bShouldTick)
	{
		World->Tick(LEVELTICK_All, DeltaSeconds);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Travel

bool UEngine::MakeSureMapNameIsValid(FString& InOutMapName)
{
	if (InOutMapName.IsEmpty())
	{
		return false;
	}
	if (FPackageName::IsShortPackageName(InOutMapName))
	{
		// A map is searched for in the maps folder, unless a path is given.
		const FString InFolder = TEXT("/Game/Maps/") + InOutMapName;
		// 'Start' becomes /Game/Maps/Start if that package exists, otherwise /Game/Start. The name
		// is rewritten even if the check below then fails.
		InOutMapName = FPackageName::DoesPackageExist(InFolder) ? InFolder : TEXT("/Game/") + InOutMapName;
	}
	return FPackageName::IsValidLongPackageName(InOutMapName) && FPackageName::DoesPackageExist(InOutMapName);
}

// Decides where a URL leads. The options are handled first, since they replace the whole URL, and
// the kind of the resulting URL then selects loading or connecting. URL is a copy, so the caller's
// stays as it was.
EBrowseReturnVal::Type UEngine::Browse(FWorldContext& WorldContext, FURL URL, FString& Error)
{
	Error.Empty();
	// Drops a travel that is still waiting, so it can't follow this one and replace its result.
	WorldContext.TravelURL.Empty();
	UE_LOG(LogEngine, Log, TEXT("Browse: \"%s\""), *FAddressOptions::StripForLog(URL.ToString()));
	if (!URL.Valid)
	{
		Error = FString::Printf(TEXT("Invalid URL: %s"), *FAddressOptions::StripForLog(URL.ToString()));
		BroadcastTravelFailure(WorldContext.World(), ETravelFailure::InvalidURL, Error);
		return EBrowseReturnVal::Failure;
	}
	// HandleDisconnect stores '?closed', which arrives here.
	if (URL.HasOption(TEXT("failed")) || URL.HasOption(TEXT("closed")))
	{
		URL = FURL(*UGameMapsSettings::GetGameDefaultMap()); // without a connection, opens the default map
	}
	if (URL.HasOption(TEXT("restart")))
	{
		URL = WorldContext.LastURL;
	}
	if (URL.IsLocalInternal())
	{
		return LoadMap(WorldContext, URL, nullptr, Error) ? EBrowseReturnVal::Success : EBrowseReturnVal::Failure;
	}
	if (URL.IsInternal())
	{
		return BrowseToServer(WorldContext, URL, Error);
	}
	Error = FString::Printf(TEXT("Nothing here opens %s"), *FAddressOptions::StripForLog(URL.ToString()));
	return EBrowseReturnVal::Failure;
}

// Replaces the world of a context. Pending is the connection through which a client joins a
// server, and null for a local map. The name and the map file are checked while the old world
// still runs, so those failures leave it in place; if LoadWorld fails, the old world is already
// gone and the context has none.
bool UEngine::LoadMap(FWorldContext& WorldContext, FURL URL, UPendingNetGame* Pending, FString& Error)
{
	const double StartTime = FPlatformTime::Seconds();
	Error.Empty();
	if (URL.Map.IsEmpty())
	{
		URL.Map = UGameMapsSettings::GetGameDefaultMap();
	}
	// MakeSureMapNameIsValid may rewrite the name, and the message should show what was asked for.
	const FString AskedFor = URL.Map;
	if (!MakeSureMapNameIsValid(URL.Map))
	{
		Error = DescribeMissingMap(AskedFor);
		UE_LOG(LogLoad, Log, TEXT("LoadMap: %s"), *Error); // the caller reports the error
		BroadcastTravelFailure(WorldContext.World(), ETravelFailure::PackageMissing, Error);
		return false; // the current world stays
	}
	if (!FMapFile::IsMap(URL.Map, Error))
	{
		UE_LOG(LogLoad, Log, TEXT("LoadMap: %s"), *Error);
		BroadcastTravelFailure(WorldContext.World(), ETravelFailure::LoadMapFailure, Error);
		return false;
	}
	UE_LOG(LogLoad, Log, TEXT("LoadMap: %s"), *FAddressOptions::StripForLog(URL.ToString()));
	// Listeners are told while the old world still exists.
	FCoreUObjectDelegates::PreLoadMapWithContext.Broadcast(WorldContext, URL.Map);
	FCoreUObjectDelegates::PreLoadMap.Broadcast(URL.Map);

	if (WorldContext.World())
	{
		EndWorld(WorldContext);
		// Frees the objects of the old world before the new one is loaded, so that both need not
		// fit in memory together.
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	}

	const FHeapAhead HeapAhead;
	UWorld* World = UWorld::LoadWorld(URL.Map, WorldContext.WorldType, Error);
	if (!World)
	{
		UE_LOG(LogLoad, Log, TEXT("LoadMap: %s"), *Error); // the caller reports the error
		BroadcastTravelFailure(nullptr, ETravelFailure::LoadMapFailure, Error);
		return false;
	}
	GWorld = World;
	World->URL = URL;
	World->SetGameInstance(WorldContext.OwningGameInstance);
	if (Pending)
	{
		MovePendingLevel(WorldContext, Pending, World);
	}
	WorldContext.SetCurrentWorld(World);
	World->InitWorld();
	World->SetGameMode(URL);
	// A client that joins a server does not listen itself. A dedicated server listens even without
	// the option. A failure is only logged, and the map still starts.
	if (!Pending && (WorldContext.RunAsDedicated || URL.HasOption(TEXT("Listen"))) && !World->Listen(URL))
	{
		UE_LOG(LogLoad, Log, TEXT("LoadMap: failed to Listen(%s)"), *FAddressOptions::StripForLog(URL.ToString()));
	}

	// Waits for the requested levels, so that their actors take part in the initialization below.
	World->FlushLevelStreaming();
	// Later travel is resolved against this URL, and the option 'restart' loads it again.
	WorldContext.LastURL = URL;
	World->InitializeActorsForPlay(URL);

	if (WorldContext.OwningGameInstance)
	{
		for (ULocalPlayer* Player : WorldContext.OwningGameInstance->GetLocalPlayers())
		{
			FString PlayerError;
			// Only a server or a standalone game creates controllers here; a client gets its own
			// from the server. A player who can't be spawned is logged and does not stop the load.
			if (World->IsServer() && !Player->SpawnPlayActor(URL.ToString(true), PlayerError, World))
			{
				UE_LOG(LogLoad, Error, TEXT("Couldn't spawn player: %s"), *PlayerError);
			}
		}
	}
	// Play begins after the local players have been spawned, so actors can find their controllers
	// in BeginPlay.
	World->BeginPlay();
	FCoreUObjectDelegates::PostLoadMapWithWorld.Broadcast(World);
	const float LoadTime = static_cast<float>(FPlatformTime::Seconds() - StartTime);
	UE_LOG(LogLoad, Log, TEXT("Took %f seconds to LoadMap(%s)"), LoadTime, *URL.Map);
	if (WorldContext.OwningGameInstance)
	{
		WorldContext.OwningGameInstance->LoadComplete(LoadTime, URL.Map);
	}
	return true;
}

// Takes a world down in a fixed order: it is marked and announced while everything still exists,
// then widgets, network driver and player actors go, and the world itself comes last. Without a
// world it does nothing, so it may be called for every context at shutdown.
void UEngine::EndWorld(FWorldContext& WorldContext)
{
	UWorld* World = WorldContext.World();
	if (!World)
	{
		return;
	}
	World->bIsTearingDown = true;
	FWorldDelegates::OnWorldBeginTearDown.Broadcast(World);
	if (WorldContext.GameViewport)
	{
		WorldContext.GameViewport->RemoveWidgetsOfWorld();
	}
	ShutdownWorldNetDriver(World);
	if (WorldContext.OwningGameInstance)
	{
		for (ULocalPlayer* Player : WorldContext.OwningGameInstance->GetLocalPlayers())
		{
			Player->CleanupViewState();
			// The controller may belong to another world, and then it is left alone.
			if (APlayerController* Controller = Player->PlayerController; Controller && Controller->GetWorld() == World)
			{
				if (APawn* Pawn = Controller->GetPawn())
				{
					// The pawn goes first, because it is reached through the controller.
					World->DestroyActor(Pawn, true);
				}
				World->DestroyActor(Controller, true);
				// The local player outlives the world, so it must not keep a pointer to the
				// destroyed controller.
				Player->PlayerController = nullptr;
			}
		}
	}
	// Cleared before the world is destroyed, so the game instance is still handed an intact old
	// world in OnWorldChanged.
	WorldContext.SetCurrentWorld(nullptr);
	World->DestroyWorld(false);
}

// Only records the travel; a second request before the next tick replaces the first. The world
// must have a context.
void UEngine::SetClientTravel(UWorld* InWorld, const TCHAR* NextURL, ETravelType InTravelType)
{
	FWorldContext& Context = GetWorldContextFromWorldChecked(InWorld);
	Context.TravelURL = NextURL;
	Context.TravelType = InTravelType;
}

/** Returns whether all clients have received the call to travel. Travelling closes their connections, so a client without that call would be left behind. */
static bool HaveClientsGotEverything(const UWorld& World)
{
	const UNetDriver* const Driver = World.GetNetDriver();
	// Without a driver there are no clients to wait for.
	return !Driver || Algo::AllOf(Driver->ClientConnections, [](const UNetConnection* Connection) { return Connection->HasDeliveredReliableData(); });
}

// Handles a server's travel first, then a travel requested by SetClientTravel or HandleDisconnect,
// and at last the connection that is still being made.
void UEngine::TickWorldTravel(FWorldContext& WorldContext, float DeltaSeconds)
{
	FString Error;
	UWorld* World = WorldContext.World();
	if (World && !World->NextURL.IsEmpty())
	{
		World->NextSwitchCountdown -= DeltaSeconds;
		// The countdown is the longest wait: travel starts earlier once the clients have the call,
		// and a client on a bad line can't hold it up beyond that.
		if (World->NextSwitchCountdown <= 0.f || HaveClientsGotEverything(*World))
		{
			const FString NextURL = World->NextURL;
			// Emptied before the travel, so a failed one is not repeated in every frame. The copy
			// is still needed for the URL and the log.
			World->NextURL.Empty();
			FURL URL(&WorldContext.LastURL, *NextURL, World->NextTravelType);
			if (World->GetNetDriver() && World->IsServer())
			{
				// The clients return to the address that they know, even after an absolute travel.
				URL.Protocol = World->URL.Protocol;
				URL.Port = World->URL.Port;
				// Those who are still joining, or whose line was too slow for the call to travel, follow as well.
				for (UNetConnection* const Connection : World->GetNetDriver()->ClientConnections)
				{
					Connection->Close(ENetCloseResult::Reconnect);
				}
			}
			const EBrowseReturnVal::Type Result = Browse(WorldContext, URL, Error);
			// A server's travel must load a map at once, so anything but success counts as a
			// failure here.
			if (Result != EBrowseReturnVal::Success)
			{
				UE_LOG(LogEngine, Error, TEXT("Server travel to %s failed: %s"), *NextURL, *Error);
				// Asks the context for the world again, because Browse may have destroyed the one
				// that World points to.
				BroadcastTravelFailure(WorldContext.World(), ETravelFailure::ServerTravelFailure, Error);
			}
			return;
		}
	}
	if (!WorldContext.TravelURL.IsEmpty())
	{
		const FString TravelURL = WorldContext.TravelURL;
		// Cleared before Browse runs, so a request made during the travel is not wiped afterwards
		// by this line.
		WorldContext.TravelURL.Empty();
		// Compares with Failure, not with Success, since a connection to a server may still be
		// pending, which is no error.
		if (Browse(WorldContext, FURL(&WorldContext.LastURL, *TravelURL, WorldContext.TravelType), Error) == EBrowseReturnVal::Failure)
		{
			UE_LOG(LogEngine, Error, TEXT("Travel to %s failed: %s"), *FAddressOptions::StripForLog(TravelURL), *Error);
			BroadcastTravelFailure(WorldContext.World(), ETravelFailure::ClientTravelFailure, Error);
		}
	}
	TickPendingNetGame(WorldContext, DeltaSeconds);
}

// Doesn't leave the world at once but stores a travel, which Browse turns into the default map on
// a later tick. A world without a context is ignored.
void UEngine::HandleDisconnect(UWorld* InWorld, UNetDriver* NetDriver)
{
	if (FWorldContext* Context = GetWorldContextFromWorld(InWorld))
	{
		Context->TravelURL = TEXT("?closed");
		Context->TravelType = TRAVEL_Absolute;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Players

ULocalPlayer* UEngine::GetGamePlayer(const UWorld* InWorld, int32 InPlayer) const
{
	// A null world or one without a game instance simply has no players; the other lookups here
	// follow the same rule.
	const UGameInstance* GameInstance = InWorld ? InWorld->GetGameInstance() : nullptr;
	return GameInstance ? GameInstance->GetLocalPlayerByIndex(InPlayer) : nullptr;
}

ULocalPlayer* UEngine::GetFirstGamePlayer(const UWorld* InWorld) const { return GetGamePlayer(InWorld, 0); }

int32 UEngine::GetNumGamePlayers(const UWorld* InWorld) const
{
	const UGameInstance* GameInstance = InWorld ? InWorld->GetGameInstance() : nullptr;
	return GameInstance ? GameInstance->GetNumLocalPlayers() : 0;
}

APlayerController* UEngine::GetFirstLocalPlayerController(const UWorld* InWorld) const
{
	const UGameInstance* GameInstance = InWorld ? InWorld->GetGameInstance() : nullptr;
	return GameInstance ? GameInstance->GetFirstLocalPlayerController(InWorld) : nullptr;
}

ULocalPlayer* UEngine::GetLocalPlayerFromControllerId(const UWorld* InWorld, int32 ControllerId) const
{
	// Ends at the first index for which GetGamePlayer returns null, so a null world ends it at
	// once.
	for (int32 Index = 0; ULocalPlayer* Player = GetGamePlayer(InWorld, Index); ++Index)
	{
		if (Player->GetControllerId() == ControllerId)
		{
			return Player;
		}
	}
	return nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------

UGameEngine::UGameEngine(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{}

// The base goes first, so settings and subsystems are ready when the game instance initializes. A
// configured class that can't be loaded is replaced by UGameInstance, so Start finds an instance
// after this.
void UGameEngine::Init(IEngineLoop* InEngineLoop)
{
	Super::Init(InEngineLoop);
	const FSoftClassPath ClassPath = GetDefault<UGameMapsSettings>()->GameInstanceClass;
	UClass* Class = ClassPath.IsValid() ? StaticLoadClass(UGameInstance::StaticClass(), nullptr, *ClassPath.ToString()) : UGameInstance::StaticClass();
	if (!Class)
	{
		UE_LOG(LogEngine, Error, TEXT("Unable to load GameInstance Class '%s'. Falling back to generic UGameInstance."), *ClassPath.ToString());
		Class = UGameInstance::StaticClass();
	}
	GameInstance = NewObject<UGameInstance>(this, Class);
	GameInstance->InitializeStandalone();
	UE_LOG(LogEngine, Display, TEXT("Game Engine Initialized."));
}

void UGameEngine::Start()
{
	UE_LOG(LogEngine, Display, TEXT("Starting Game."));
	GameInstance->StartGameInstance();
}

// The worlds end first because EndWorld still needs the players of the game instance. The instance
// follows, and the subsystems of the base come last.
void UGameEngine::PreExit()
{
	for (int32 Index = WorldList.Num() - 1; Index >= 0; --Index)
	{
		EndWorld(WorldList[Index]);
	}
	if (GameInstance)
	{
		GameInstance->Shutdown();
	}
	Super::PreExit();
}

// One frame: input preprocessors, then for each context its world, timers and viewport, then the
// tickable objects, and garbage at the end.
void UGameEngine::Tick(float DeltaSeconds, bool bIdleMode)
{
	// Slate need not be running, for instance on a dedicated server.
	if (FSlateApplication::IsInitialized())
	{
		FSlateApplication::Get().TickPreProcessors(DeltaSeconds);
	}
	// Counts by index and reads Num anew each time, because a tick may add a context to the list.
	for (int32 Index = 0; Index < WorldList.Num(); ++Index)
	{
		FWorldContext& Context = WorldList[Index];
		if (Context.OwningGameInstance)
		{
			Context.OwningGameInstance->GetTimerManager().BeginFrame();
		}
		// Idle mode skips the world and its travel, while timers and widgets go on.
		if (!bIdleMode)
		{
			// Code that uses GWorld must see the world being ticked. If TickWorld travels, LoadMap
			// sets it again.
			GWorld = Context.World();
			TickWorld(Context, DeltaSeconds);
		}
		if (Context.OwningGameInstance)
		{
			Context.OwningGameInstance->GetTimerManager().Tick(DeltaSeconds);
		}
		if (Context.GameViewport)
		{
			Context.GameViewport->Tick(DeltaSeconds);
			Context.GameViewport->TickWidgets(DeltaSeconds);
		}
	}
	FTickableGameObject::TickObjects(nullptr, LEVELTICK_All, false, DeltaSeconds);
	// Collects last, when no world is in the middle of its tick.
	ConditionalCollectGarbage(DeltaSeconds);
}

bool UGameEngine::Exec(UWorld* InWorld, const TCHAR* Cmd, FOutputDevice& Ar)
{
	// The game instance is asked first, so it can take over a command before the engine sees it.
	return (GameInstance && GameInstance->Exec(InWorld, Cmd, Ar)) || Super::Exec(InWorld, Cmd, Ar);
}

// A server's network rate comes before the user's limit, and that before the fixed rate of the
// base. A server with a rate of 30 gets 30 even if the user's limit is 60. Zero from one source
// means that the next one is asked.
float UGameEngine::GetMaxTickRate(float DeltaTime, bool bAllowFrameRateSmoothing) const
{
	const UWorld* World = GetGameWorld();
	const UNetDriver* Driver = World ? World->GetNetDriver() : nullptr;
	const int32 NetRate = Driver && Driver->IsServer() ? Driver->GetNetServerMaxTickRate() : 0;
	if (NetRate > 0)
	{
		return static_cast<float>(NetRate);
	}
	UGameUserSettings* Settings = GetGameUserSettings();
	const float Limit = Settings ? Settings->GetEffectiveFrameRateLimit() : 0.f;
	return Limit > 0.f ? Limit : Super::GetMaxTickRate(DeltaTime, bAllowFrameRateSmoothing);
}

// Null until Init has created the game instance, which GetMaxTickRate allows for.
UWorld* UGameEngine::GetGameWorld() const { return GameInstance ? GameInstance->GetWorld() : nullptr; }

#include UE_INLINE_GENERATED_CPP_BY_NAME(Engine)
#include UE_INLINE_GENERATED_CPP_BY_NAME(GameEngine)
