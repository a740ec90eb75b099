#pragma once

#include "Engine/Engine.h"
#include "Engine/LocalPlayer.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"

/** Gives the view of a world's first local player. Returns false, and leaves the outputs alone, unless he has a pawn or spectates. */
inline bool GetLocalPlayerView( UWorld* world, FVector& out_location, FRotator& out_rotation )
{
	const ULocalPlayer* const Player = GEngine->GetGamePlayer( world, 0 );
	const APlayerController* const Controller = Player ? Player->PlayerController : nullptr;
	if( !Controller || !Controller->GetPawnOrSpectator() )
	{
		return false;
	}
	Controller->GetPlayerViewPoint( out_location, out_rotation );
	return true;
}
