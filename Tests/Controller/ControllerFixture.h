#pragma once

#include "Buildings.h"
#include "ControllerTypes.h"
#include "Engine/GameInstance.h"
#include "KRGameState.h"
#include "Net/NetSocket.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "UObject/StrongObjectPtr.h"

#include <limits>

inline constexpr float NotANumber = std::numeric_limits<float>::quiet_NaN();
inline constexpr float Infinity = std::numeric_limits<float>::infinity();

/** The start map, and players at clients. */
class FControllerFixture : public FBuildingFixture
{
public:
	~FControllerFixture() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	FTestWorld& Connect(FTestWorld& Server, const TCHAR* Name)
	{
		FTestWorld& Client = OpenClient(Server, FString(TEXT("?Name=")) + Name);
		Advance(1);
		return Client;
	}

	/** Opens a game with a player at its own machine. */
	FTestWorld& OpenAlone()
	{
		FTestWorld& World = Open(FString(), { NM_Standalone });
		FString Error;
		World.GetGameInstance()->CreateLocalPlayer(0, Error, true);
		Advance(1);
		return World;
	}

	static AKRPlayerController& PlayerOf(FTestWorld& World) { return *CastChecked<AKRPlayerController>(World.GetPlayer()); }

	/** Returns the state of the player of this name, as a server or client world has it. */
	static AKRPlayerState* StateOf(UWorld* World, const TCHAR* Name)
	{
		const auto* Found = World->GetGameState()->PlayerArray.FindByPredicate([Name](const APlayerState* Each) { return Each->GetPlayerName() == Name; });
		return Found ? Cast<AKRPlayerState>(*Found) : nullptr;
	}

	UEventCounter* NewCounter() { return Counters.Emplace_GetRef(NewObject<UEventCounter>()).Get(); }

private:
	TArray<TStrongObjectPtr<UEventCounter>> Counters;
};
