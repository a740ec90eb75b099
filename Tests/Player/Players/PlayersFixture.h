#pragma once

#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "CountActors.h"
#include "Engine/NetDriver.h"
#include "Engine/PendingNetGame.h"
#include "FindActor.h"
#include "KRGameMode.h"
#include "KRGameState.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "Net/NetSocket.h"
#include "Net/NetSocketObserver.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "StateOf.h"

/** The start map, and players who come and go. */
class FPlayersFixture : public FBuildingFixture
{
public:
	using EOnlineServices = UE::Online::EOnlineServices;

	static void SetUpTestSuite()
	{
		[[maybe_unused]] static const bool bIsMounted = []
		{
			FPackageName::RegisterMountPoint(TEXT("/PlayerTests/"), FPaths::ProjectDir() + TEXT("Tests/Player/Players/Content/"));
			return true;
		}();
	}

	static AKRGameMode& ModeOf(UWorld* World) { return *World->GetAuthGameMode<AKRGameMode>(); }

	static UE::Online::FAccountId Account(EOnlineServices Service, uint8 Number)
	{
		return UE::Online::FOnlineIdRegistryRegistry::Get().ToAccountId(Service, { Number });
	}

	/** Joins over a connection, and waits until the client has all that it will get. */
	FTestWorld& Connect(FTestWorld& Server, const TCHAR* Name)
	{
		FTestWorld& Client = OpenClient(Server, FString(TEXT("?Name=")) + Name, { .bWaitForBody = false });
		Advance(2);
		return Client;
	}

	/** Begins to join from another host. */
	FTestWorld& ConnectFrom(FTestWorld& Server, const FNetAddress& Host, const FString& LoginOptions)
	{
		FTestWorld& Client = OpenClient(Server, LoginOptions, {}, 0.0);
		NetSockets::MoveLocal(Client.GetContext().PendingNetGame->NetDriver->GetSocket()->GetLocalAddress().Port, Host);
		return Client;
	}

	/** Ends a client without a word to the server. While the returned port is open, no new client can come from the same one, which the server would notice. */
	TUniquePtr<INetSocket> Crash(FTestWorld& Client)
	{
		NetSockets::SetLocalConditions({ .Loss = 1.0 });
		CloseWorld(Client);
		NetSockets::SetLocalConditions({});
		FString Error;
		return NetSockets::OpenLocal(0, Error);
	}
};
