#pragma once

#include "Engine/World.h"
#include "GameFramework/GameStateBase.h"

/** Returns the server's world time in seconds; 0 without a game state. */
inline double GetServerTimeOf( const UWorld* world )
{
	const AGameStateBase* const GameState = world->GetGameState();
	return GameState ? GameState->GetServerWorldTimeSeconds() : 0.0;
}
