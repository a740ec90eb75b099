/*
 * Gives per-player subsystems access to the player that owns them, and a hook for a new
 * controller.
 */
#pragma once

#include "Subsystems/Subsystem.h"
#include "LocalPlayerSubsystem.generated.h"

class APlayerController;
class ULocalPlayer;

/** A subsystem of a player at this machine. */
UCLASS(Abstract, Within=LocalPlayer)
class ENGINE_API ULocalPlayerSubsystem : public USubsystem
{
	GENERATED_BODY()

public:
	ULocalPlayer* GetLocalPlayer() const;
	/* Null if the player is not a T. */
	template<class T> T* GetLocalPlayer() const { return Cast<T>(GetLocalPlayer()); }
	virtual void PlayerControllerChanged(APlayerController* NewPlayerController) {}
};
