#include "ServerConsoleController.h"

#include "Debug/KRConsoleCommandManager.h"
#include "DedicatedServerSubsystem.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "Misc/Parse.h"

#include <unistd.h>

#include UE_INLINE_GENERATED_CPP_BY_NAME( ServerConsoleController )

AServerConsoleController::AServerConsoleController()
{
	bReplicates = false;
	PrimaryActorTick.bCanEverTick = false;
}

bool AServerConsoleController::ProcessConsoleExec( const TCHAR* Command, FOutputDevice& Ar, UObject* Executor )
{
	const TCHAR* Rest = Command;
	if( FParse::Command( &Rest, TEXT( "quit" ) ) || FParse::Command( &Rest, TEXT( "exit" ) ) )
	{
		// A script cannot answer, so for a script the server ends in any case.
		UDedicatedServerSubsystem* const Server = GetGameInstance()->GetSubsystem<UDedicatedServerSubsystem>();
		return isatty( STDIN_FILENO ) && Server && !Server->SaveBeforeQuitting();
	}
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
