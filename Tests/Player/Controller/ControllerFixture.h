/*
 * Gives controller tests a server, named clients or a lone local player, and access to their
 * controllers. Its destructor restores the line conditions, so a test that ends early does not
 * slow down the next one.
 */
#pragma once

#include "Buildings.h"
#include "ControllerTypes.h"
#include "Engine/GameInstance.h"
#include "KRGameState.h"
#include "LocalPlayer.h"
#include "Net/NetSocket.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "StateOf.h"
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
		AddLocalPlayer(World);
		Advance(1);
		return World;
	}

	static AKRPlayerController& PlayerOf(FTestWorld& World) { return *CastChecked<AKRPlayerController>(World.GetPlayer()); }

	/* The strong pointers keep the counters from being garbage collected, since a dynamic delegate
	   does not keep its listener alive. The returned pointer stays valid when the array grows. */
	UEventCounter* NewCounter() { return Counters.Emplace_GetRef(NewObject<UEventCounter>()).Get(); }

private:
	TArray<TStrongObjectPtr<UEventCounter>> Counters;
};
