#pragma once

#include "Engine/World.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/PlayerController.h"
#include "Player/KRPlayerState.h"

/** Returns null without a controller. */
inline AKRPlayerState* StateOf(const APlayerController* Controller) { return Controller ? Controller->GetPlayerState<AKRPlayerState>() : nullptr; }

/** Returns the state of the player with this name, as a server or client world has it; null if there is none. */
inline AKRPlayerState* StateOf(UWorld* World, const FString& Name)
{
	const auto* Found = World->GetGameState()->PlayerArray.FindByPredicate([&Name](const APlayerState* Each) { return Each->GetPlayerName() == Name; });
	return Found ? Cast<AKRPlayerState>(*Found) : nullptr;
}
