#include "Tests/KRTestManager.h"

#include "Engine/World.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Misc/CommandLine.h"
#include "Misc/Parse.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRTestManager)

AKRTestManager* AKRTestManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mTestManager ); }

AKRTestManager* AKRTestManager::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mTestManager ); }

bool AKRTestManager::ShouldSpawnForWorld( const UWorld* world )
{
	const TCHAR* const Switch = TEXT( "KREnableTestManager" );
	return FParse::Param( FCommandLine::Get(), Switch ) || world->URL.HasOption( Switch ) || *world->URL.GetOption( TEXT( "KRStartupTest=" ), TEXT( "" ) );
}

void AKRTestManager::BeginPlay()
{
	Super::BeginPlay();
	UE_CLOG( HasAuthority(), LogKRTestManager, Warning, TEXT( "Gameplay tests are asked for, but this build has none to run" ) );
}
