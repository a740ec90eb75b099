// Creates net drivers, and connects to other servers.

#include "CoreGlobals.h"
#include "Engine/Engine.h"
#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Engine/PendingNetGame.h"
#include "IpNetDriver.h"
#include "Misc/CommandLine.h"
#include "Misc/Parse.h"

DEFINE_LOG_CATEGORY_STATIC(LogEngineNetwork, Log, All);

// ---------------------------------------------------------------------------------------------------------------------
// Clients

/** Opens the default map if a client has no world, or only one that it has played on a server and left. */
static void LeaveLostWorld(FWorldContext& WorldContext)
{
	const UWorld* const World = WorldContext.World();
	// A world that has begun play with neither a net driver nor a game mode was played on a
	// server. Worlds with a game mode are run by this process and are kept.
	if (!World || (World->HasBegunPlay() && !World->GetNetDriver() && !World->GetAuthGameMode()))
	{
		WorldContext.TravelURL = TEXT("?failed");
		WorldContext.TravelType = TRAVEL_Absolute;
	}
}

EBrowseReturnVal::Type UEngine::BrowseToServer(FWorldContext& WorldContext, const FURL& URL, FString& Error)
{
	// There is at most one pending connection for each context, so an earlier one ends here. On
	// success only the new attempt has begun, and TickPendingNetGame carries it on.
	CancelPending(WorldContext);
	ShutdownWorldNetDriver(WorldContext.World()); // tells the current server that the player leaves

	UPendingNetGame* Pending = NewObject<UPendingNetGame>(this);
	Pending->URL = URL;
	Pending->GameInstance = WorldContext.OwningGameInstance;
	// The root set keeps the pending game alive while it connects. CancelPending and the
	// successful join both take it out again.
	Pending->AddToRoot();
	// This is set before the driver is initialized, because CancelPending finds the pending game
	// through the context if that fails.
	WorldContext.PendingNetGame = Pending;
	if (!Pending->InitNetDriver(Error))
	{
		CancelPending(WorldContext);
		BroadcastTravelFailure(WorldContext.World(), ETravelFailure::PendingNetGameCreateFailure, Error);
		LeaveLostWorld(WorldContext);
		return EBrowseReturnVal::Failure;
	}
	return EBrowseReturnVal::Pending;
}

void UEngine::CancelPending(FWorldContext& WorldContext)
{
	if (UPendingNetGame* Pending = WorldContext.PendingNetGame)
	{
		// The context is cleared first, so code that runs during Cancel no longer finds this
		// pending game.
		WorldContext.PendingNetGame = nullptr;
		Pending->Cancel();
		Pending->RemoveFromRoot();
	}
}

void UEngine::TickPendingNetGame(FWorldContext& WorldContext, float DeltaSeconds)
{
	UPendingNetGame* Pending = WorldContext.PendingNetGame;
	if (!Pending)
	{
		return;
	}
	Pending->Tick(DeltaSeconds);
	// This is a copy, because BrowseToServer and LoadMap write to it, and it is still needed after
	// the pending game is cancelled.
	FString Error = Pending->ConnectionError;
	const UNetConnection* const Connection = Pending->NetDriver->ServerConnection;
	// If the server asks for a reconnect, the same URL is opened again with a new pending game.
	// The URL is copied, because the object that holds it is cancelled on the way.
	if (Connection && Connection->GetCloseReason().GetResult() == ENetCloseResult::Reconnect
		&& BrowseToServer(WorldContext, FURL(Pending->URL), Error) != EBrowseReturnVal::Failure)
	{
		return;
	}
	if (Error.IsEmpty() && Pending->bSuccessfullyConnected)
	{
		if (LoadMap(WorldContext, Pending->URL, Pending, Error))
		{
			// The join is sent only when the map is loaded, and before the pending game gives up
			// its driver.
			Pending->SendJoin();
			WorldContext.LastRemoteURL = Pending->URL;
			Pending->NetDriver = nullptr; // the driver now belongs to the world
			WorldContext.PendingNetGame = nullptr;
			Pending->RemoveFromRoot();
			return;
		}
	}
	if (!Error.IsEmpty())
	{
		UE_LOG(LogEngineNetwork, Warning, TEXT("The connection to %s failed: %s"), *Pending->URL.GetHostPortString(), *Error);
		// The pending game is gone before listeners hear of the failure, and LeaveLostWorld comes
		// last to choose where to go if no usable world is left.
		CancelPending(WorldContext);
		BroadcastNetworkFailure(WorldContext.World(), nullptr, ENetworkFailure::PendingConnectionFailure, Error);
		LeaveLostWorld(WorldContext);
	}
}

void UEngine::MovePendingLevel(FWorldContext& WorldContext, UPendingNetGame* Pending, UWorld* NewWorld)
{
	UNetDriver* Driver = Pending->GetNetDriver();
	// World and driver must refer to each other, so both links are set together.
	NewWorld->SetNetDriver(Driver);
	Driver->SetWorld(NewWorld);
}

void UEngine::SetClientTravel(UPendingNetGame* PendingNetGame, const TCHAR* NextURL, ETravelType InTravelType)
{
	for (FWorldContext& Context : WorldList)
	{
		// The travel is only noted in the context that owns this pending game. If none does,
		// nothing happens.
		if (Context.PendingNetGame == PendingNetGame)
		{
			Context.TravelURL = NextURL;
			Context.TravelType = InTravelType;
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Drivers

UNetDriver* UEngine::MakeNetDriver(UObject* Outer, FName Definition)
{
	const FNetDriverDefinition* Entry = NetDriverDefinitions.FindByPredicate(
		[Definition](const FNetDriverDefinition& Each) { return Each.DefName == Definition; });
	// The IP driver is used only if the definition is missing. If a definition exists but neither
	// of its classes loads, the result is null.
	UClass* Class = UIpNetDriver::StaticClass();
	if (Entry)
	{
		Class = StaticLoadClass(UNetDriver::StaticClass(), nullptr, *Entry->DriverClassName.ToString());
		Class = Class ? Class : StaticLoadClass(UNetDriver::StaticClass(), nullptr, *Entry->DriverClassNameFallback.ToString());
	}
	UNetDriver* Driver = Class ? NewObject<UNetDriver>(Outer, Class) : nullptr;
	if (Driver)
	{
		Driver->LoadConfig(); // the settings that are changed while the game runs are stored in the default object
	}
	return Driver;
}

// A world has a single driver here, so the name makes no difference to the result.
UNetDriver* UEngine::FindNamedNetDriver(const UWorld* InWorld, FName NetDriverName) { return InWorld ? InWorld->GetNetDriver() : nullptr; }

bool UEngine::CreateNamedNetDriver(UWorld* InWorld, FName NetDriverName, FName NetDriverDefinition)
{
	// A driver that is already there is never replaced; the call fails instead.
	UNetDriver* Driver = InWorld->GetNetDriver() ? nullptr : MakeNetDriver(InWorld, NetDriverDefinition);
	if (!Driver)
	{
		return false;
	}
	InWorld->SetNetDriver(Driver);
	return true;
}

void UEngine::DestroyNamedNetDriver(UWorld* InWorld, FName NetDriverName)
{
	if (UNetDriver* Driver = FindNamedNetDriver(InWorld, NetDriverName))
	{
		// The driver is shut down while it still belongs to the world, and detached afterwards.
		Driver->Shutdown();
		InWorld->SetNetDriver(nullptr);
	}
}

void UEngine::ShutdownWorldNetDriver(UWorld* InWorld) { DestroyNamedNetDriver(InWorld, FName()); }

bool UWorld::Listen(FURL& InURL)
{
	if (NetDriver)
	{
		return false;
	}
	int32 Port = 0;
	// With port=7778 on the command line, the caller's URL gets port 7778, unless its protocol is
	// local.
	if (FParse::Value(FCommandLine::Get(), TEXT("port="), Port) && InURL.Protocol != TEXT("local"))
	{
		InURL.Port = Port;
	}
	FString Error;
	// CreateNamedNetDriver sets the NetDriver member, which the second half then uses. If creating
	// the driver fails, InitListen is skipped and Error stays empty.
	if (!GEngine->CreateNamedNetDriver(this, TEXT("GameNetDriver"), TEXT("GameNetDriver")) || !NetDriver->InitListen(InURL, Error))
	{
		UE_LOG(LogEngineNetwork, Log, TEXT("Failed to listen: %s"), *Error);
		// Listeners are told while the member still points to the driver that failed; it is null
		// if none was created.
		GEngine->BroadcastNetworkFailure(this, NetDriver, ENetworkFailure::NetDriverListenFailure, Error);
		NetDriver = nullptr;
		return false;
	}
	// The world's own URL takes the port only once listening has succeeded.
	URL.Port = InURL.Port;
	NetDriver->SetWorld(this);
	return true;
}

void UGameInstance::ReceivedNetworkEncryptionToken(const FString& EncryptionToken, const FOnEncryptionKeyResponse& Delegate)
{
	// The answer is given within the call, so the connection is refused at once instead of waiting
	// for a key.
	Delegate.ExecuteIfBound(FEncryptionKeyResponse(EEncryptionResponse::Failure, TEXT("This game has no keys")));
}

void UGameInstance::ReceivedNetworkEncryptionAck(const FOnEncryptionKeyResponse& Delegate)
{
	Delegate.ExecuteIfBound(FEncryptionKeyResponse(EEncryptionResponse::Failure, TEXT("This game has no keys")));
}
