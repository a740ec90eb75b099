#include "ServerConsoleController.h"

#include "Debug/KRConsoleCommandManager.h"
#include "Engine/World.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( ServerConsoleController )

AServerConsoleController::AServerConsoleController()
{
	bReplicates = false;
	PrimaryActorTick.bCanEverTick = false;
}

bool AServerConsoleController::ProcessConsoleExec( const TCHAR* Command, FOutputDevice& Ar, UObject* Executor )
{
	UKRConsoleCommandManager* const Commands = GetConsoleCommandManager();
	return Commands && Commands->ProcessConsoleExec( Command, Ar, Executor );
}

void AServerConsoleController::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	GetWorld()->RemoveController( this );
}

void AServerConsoleController::BeginPlay()
{
	// The game's controllers set up what a player needs, such as the actors that replicate to that player.
	APlayerController::BeginPlay();
}
