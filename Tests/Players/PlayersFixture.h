#pragma once

#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "FindActor.h"
#include "KRGameMode.h"
#include "KRGameState.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"

/** The start map, and players who come and go. */
class FPlayersFixture : public FBuildingFixture
{
public:
	using EOnlineServices = UE::Online::EOnlineServices;

	static void SetUpTestSuite()
	{
		[[maybe_unused]] static const bool bIsMounted = []
		{
			FPackageName::RegisterMountPoint(TEXT("/PlayerTests/"), FPaths::ProjectDir() + TEXT("Tests/Players/Content/"));
			return true;
		}();
	}

	static AKRPlayerState* StateOf(const APlayerController* Controller) { return Controller ? Controller->GetPlayerState<AKRPlayerState>() : nullptr; }
	static AKRGameMode& ModeOf(UWorld* World) { return *World->GetAuthGameMode<AKRGameMode>(); }

	/** Returns the state of the player of this name, as a server or client world has it. */
	static AKRPlayerState* StateOf(UWorld* World, const TCHAR* Name)
	{
		const auto* Found = World->GetGameState()->PlayerArray.FindByPredicate([Name](const APlayerState* Each) { return Each->GetPlayerName() == Name; });
		return Found ? Cast<AKRPlayerState>(*Found) : nullptr;
	}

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

	template<class T> static int32 CountActors(UWorld* World)
	{
		int32 Num = 0;
		for (TActorIterator<T> It(World); It; ++It)
		{
			++Num;
		}
		return Num;
	}
};
