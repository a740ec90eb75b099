#include "Tests/KRTestManager.h"

#include "Engine/World.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Misc/CommandLine.h"
#include "Misc/Parse.h"
#include "Tests/KRGameplayTest.h"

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

UKRGameplayTest* AKRTestManager::RunGameplayTest( TSubclassOf<UKRGameplayTest> gameplayTest )
{
	check( HasAuthority() );
	if( !gameplayTest || gameplayTest->HasAnyClassFlags( CLASS_Abstract ) )
	{
		UE_LOG( LogKRTestManager, Error, TEXT( "%s is no gameplay test that can be run" ), *GetNameSafe( gameplayTest ) );
		return nullptr;
	}
	UKRGameplayTest* const Test = NewObject<UKRGameplayTest>( this, gameplayTest );
	mActiveGameplayTests.Add( Test );
	Test->StartTest();
	return Test;
}
