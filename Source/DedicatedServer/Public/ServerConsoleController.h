#pragma once

#include "Player/KRPlayerController.h"
#include "ServerConsoleController.generated.h"

/**
 * The player controller through which the server's own console reaches the console command manager. The server program spawns it.
 *
 * It stands for no player: it has no player state and no pawn, is neither saved nor replicated, and is not in the world's list of controllers.
 */
UCLASS( Transient, NotPlaceable )
class DEDICATEDSERVER_API AServerConsoleController : public AKRPlayerController
{
	GENERATED_BODY()

public:
	AServerConsoleController();

	/**
	 * Offers the line only to the console command manager, because a controller's own commands act on its player.
	 *
	 * Saves the world when somebody at a terminal wants to quit. Returns true, so that the server goes on, if that fails for the first time.
	 */
	bool ProcessConsoleExec( const TCHAR* Command, FOutputDevice& Ar, UObject* Executor ) override;

	void InitPlayerState() override {}
	void SpawnPlayerCameraManager() override {}
	void PostInitializeComponents() override;
	void BeginPlay() override;
};
