#pragma once

#include "Engine/LocalPlayer.h"
#include "EnhancedInputSubsystems.h"
#include "GameFramework/PlayerController.h"

/** Returns the enhanced input subsystem of the controller's player; null unless that player is local. */
inline UEnhancedInputLocalPlayerSubsystem* FindInputSubsystem( const APlayerController* controller )
{
	return ULocalPlayer::GetSubsystem<UEnhancedInputLocalPlayerSubsystem>( controller ? controller->GetLocalPlayer() : nullptr );
}

/** Returns the options for a change of the mappings that applies at once, and ignores the held keys until they are released. */
inline FModifyContextOptions MakeImmediateContextOptions()
{
	FModifyContextOptions Options;
	Options.bIgnoreAllPressedKeysUntilRelease = true;
	Options.bForceImmediately = true;
	Options.bNotifyUserSettings = false;
	return Options;
}
