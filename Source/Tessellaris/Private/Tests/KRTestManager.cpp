/*
 * Runs gameplay tests on the server and supplies them with a power source that never runs dry and
 * a sink that never fills up. RunGameplayTest creates a test and puts it on the active list, Tick
 * drives the listed tests, and a change of state calls back to log the summary. The object is
 * dropped only later, when Tick finds that it has reached its ended state. A test named in the
 * world's URL is started from BeginPlay.
 */
#include "Tests/KRTestManager.h"

#include "Engine/Canvas.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Misc/AutomationTest.h"
#include "Misc/CommandLine.h"
#include "Misc/Parse.h"
#include "Power/KRBatteryInfo.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"
#include "UObject/Package.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTestManager )

namespace
{
	const TCHAR* const EnableTestManagerOption = TEXT( "KREnableTestManager" );

	/** The capacity of the cheat source and the cheat sink, in megawatt-hours; also the most that the sink takes in, in megawatts. */
	constexpr float CheatPowerCapacity = 2'000'000'000.f;

	// The input capacity and the initial store are what tell source and sink apart: the source
	// takes in nothing and starts full, the sink takes in power and starts empty.
	void SetUpCheatBattery( UKRPowerConnectionComponent& connection, UKRPowerInfoComponent& powerInfo, float inputCapacity, float store )
	{
		connection.SetPowerInfo( &powerInfo );
		powerInfo.InitializeBatteryInfo( CheatPowerCapacity, inputCapacity );
		if( UKRBatteryInfo* const Battery = powerInfo.GetBatteryInfo() )
		{
			Battery->mIsActive = true;
			Battery->mPowerStore = store;
		}
	}
}

AKRTestManager::AKRTestManager()
{
	// Clients have no use for it, and their game state does not know it.
	bReplicates = false;
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bStartWithTickEnabled = true;

	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "SceneRoot" ) );
	mCheatPowerSourcePowerInfo = CreateDefaultSubobject<UKRPowerInfoComponent>( TEXT( "CheatPowerSource" ) );
	mCheatPowerSinkPowerInfo = CreateDefaultSubobject<UKRPowerInfoComponent>( TEXT( "CheatPowerSink" ) );
	mCheatPowerSourceConnection = CreateDefaultSubobject<UKRPowerConnectionComponent>( TEXT( "PowerSourceConnection" ) );
	mCheatPowerSinkConnection = CreateDefaultSubobject<UKRPowerConnectionComponent>( TEXT( "PowerSinkConnection" ) );
	for( UKRPowerConnectionComponent* const Connection : { mCheatPowerSourceConnection.Get(), mCheatPowerSinkConnection.Get() } )
	{
		Connection->SetupAttachment( RootComponent );
		Connection->SetVisibility( false, true );
	}
}

AKRTestManager* AKRTestManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mTestManager ); }

AKRTestManager* AKRTestManager::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mTestManager ); }

// Any one of four things is enough: the option on the command line, the same option in the world's
// URL, a startup test in that URL, or a run of automated tests. BeginPlay relies on a manager that
// is not the registered one removing itself.
bool AKRTestManager::ShouldSpawnForWorld( const UWorld* world )
{
	return FParse::Param( FCommandLine::Get(), EnableTestManagerOption ) || world->URL.HasOption( EnableTestManagerOption )
		|| !GetWorldGameplayTestName( world ).IsEmpty() || GIsAutomationTesting;
}

// With the option KRStartupTest=Foo in the URL this returns Foo, and without such an option an
// empty string.
FString AKRTestManager::GetWorldGameplayTestName( const UWorld* world ) { return world->URL.GetOption( TEXT( "KRStartupTest=" ), TEXT( "" ) ); }

// Nothing may ask this actor for its dependencies; a call stops the program where checks are
// compiled in.
void AKRTestManager::GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) { checkNoEntry(); }

void AKRTestManager::BeginPlay()
{
	Super::BeginPlay();
	if( !HasAuthority() )
	{
		return;
	}
	// This must come before the set-up below, so that a surplus manager starts neither power nor
	// tests.
	if( Get( GetWorld() ) != this )
	{
		// A save of a session with gameplay tests has brought the manager into one that did not ask for it.
		Destroy();
		return;
	}

	SetUpCheatBattery( *mCheatPowerSourceConnection, *mCheatPowerSourcePowerInfo, 0.f, CheatPowerCapacity );
	SetUpCheatBattery( *mCheatPowerSinkConnection, *mCheatPowerSinkPowerInfo, CheatPowerCapacity, 0.f );
	if( UKRBatteryInfo* const Sink = mCheatPowerSinkPowerInfo->GetBatteryInfo() )
	{
		Sink->mDrawsDynamicProduction = true;
	}

	// During automated testing the name in the URL is ignored, so that no startup test runs beside
	// the automated ones.
	const FString TestName = GIsAutomationTesting ? FString() : GetWorldGameplayTestName( GetWorld() );
	const TSubclassOf<UKRGameplayTest> Test = TestName.IsEmpty() ? nullptr : FindGameplayTestByName( TestName );
	if( Test )
	{
		UE_LOG( LogKRTestManager, Display, TEXT( "Starting Startup Gameplay Test '%s'" ), *Test->GetFullName() );
		RunGameplayTest( Test );
	}
	UE_CLOG( !Test && !TestName.IsEmpty(), LogKRTestManager, Error, TEXT( "There is no gameplay test '%s' to start" ), *TestName );
}

void AKRTestManager::Tick( float dt )
{
	Super::Tick( dt );
	// Only the authority sets up the batteries and runs tests, so there is nothing to drive
	// elsewhere.
	if( HasAuthority() )
	{
		TickPowerInfo();
		TickTestGenerators();
		TickTestManufacturers();
		TickGameplayTests( dt );
	}
}

void AKRTestManager::TickPowerInfo()
{
	if( UKRBatteryInfo* const Source = mCheatPowerSourcePowerInfo->GetBatteryInfo() )
	{
		// Resetting both stores each frame undoes what the circuit drew from the source or fed
		// into the sink since the last one.
		Source->mPowerStore = Source->mPowerStoreCapacity;
	}
	if( UKRBatteryInfo* const Sink = mCheatPowerSinkPowerInfo->GetBatteryInfo() )
	{
		Sink->mPowerStore = 0.f;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Running tests

UKRGameplayTest* AKRTestManager::RunGameplayTest( TSubclassOf<UKRGameplayTest> gameplayTest )
{
	check( HasAuthority() );
	if( !gameplayTest || gameplayTest->HasAnyClassFlags( CLASS_Abstract ) )
	{
		UE_LOG( LogKRTestManager, Error, TEXT( "Failed to run GameplayTest '%s' because it's class is Abstract or Invalid" ),
			*GetPathNameSafe( gameplayTest.Get() ) );
		return nullptr;
	}

	// The manager is the outer of the test until clean-up, and the transient flag keeps the test
	// out of saves.
	UKRGameplayTest* const Test = NewObject<UKRGameplayTest>( this, gameplayTest, NAME_None, RF_Transient );
	check( Test );
	mActiveGameplayTests.Add( Test );
	// Listing the test and subscribing come before the transition, so that the summary is logged
	// even for a test that finishes while it is starting.
	Test->mOnStateChanged.AddUObject( this, &AKRTestManager::OnGameplayTestStateChanged );
	Test->Internal_TransitionToState( EKRGameplayTestState::Running );
	UE_LOG( LogKRTestManager, Display, TEXT( "Running GameplayTest '%s' (%s)" ), *Test->mDisplayName.ToString(), *Test->GetFullName() );
	return Test;
}

// Appends to the array without clearing it. Tests that have finished but are not yet cleaned up
// are included.
void AKRTestManager::GetRunningGameplayTests( TArray<UKRGameplayTest*>& out_gameplayTests ) const { out_gameplayTests.Append( mActiveGameplayTests ); }

void AKRTestManager::TickGameplayTests( float dt )
{
	// A test may start another one, which then waits for the next frame.
	for( UKRGameplayTest* const Test : TArray<TObjectPtr<UKRGameplayTest>>( mActiveGameplayTests ) )
	{
		check( Test );
		Test->Internal_Tick( dt );
	}

	// Goes backwards because RemoveAt moves the later entries down: when entry 1 of 0 to 2 is
	// removed, old entry 2 takes its place, and that one has been visited already.
	for( int32 Index = mActiveGameplayTests.Num() - 1; Index >= 0; --Index )
	{
		UKRGameplayTest* const Test = mActiveGameplayTests[ Index ];
		// Ended is a different state from Finished, on which the summary is logged. Removing tests
		// here, and not in the callback, keeps them alive while their own code is still running.
		if( Test->GetGameplayTestState() == EKRGameplayTestState::Ended )
		{
			UE_LOG( LogKRTestManager, Display, TEXT( "Cleaning up finished GameplayTest '%s'" ), *Test->GetFullName() );
			// Moves the test out of the manager, which thus no longer is its outer, before it is
			// given up to garbage collection.
			Test->Rename( nullptr, GetTransientPackage() );
			Test->MarkAsGarbage();
			mActiveGameplayTests.RemoveAt( Index );
		}
	}
}

void AKRTestManager::OnGameplayTestStateChanged( UKRGameplayTest* gameplayTest )
{
	check( gameplayTest );
	// The callback comes for other changes of state too, such as the one to running, and these are
	// not reported.
	if( gameplayTest->GetGameplayTestState() != EKRGameplayTestState::Finished )
	{
		return;
	}

	const FKRGameplayTestResult Result = gameplayTest->GetGameplayTestResult();
	const FString DisplayName = gameplayTest->mDisplayName.ToString();
	const FString ClassName = gameplayTest->GetClass()->GetName();
	const FString ResultName = StaticEnum<EKRGameplayTestResult>()->GetNameStringByValue( int64( Result.TestResult ) );

	UE_LOG( LogKRTestManager, Display, TEXT( "========================== GAMEPLAY TEST SUMMARY ==========================" ) );
	// Any result other than a pass is logged as an error, so its name is printed to tell the kinds
	// of failure apart.
	if( Result.TestResult == EKRGameplayTestResult::Passed )
	{
		UE_LOG( LogKRTestManager, Display, TEXT( "GameplayTest '%s' (%s) SUCCEEDED in %.2f" ), *DisplayName, *ClassName, Result.Duration );
		UE_LOG( LogKRTestManager, Display, TEXT( "Test Result: %s" ), *ResultName );
	}
	else
	{
		UE_LOG( LogKRTestManager, Error, TEXT( "GameplayTest '%s' (%s) FAILED in %.2f" ), *DisplayName, *ClassName, Result.Duration );
		UE_LOG( LogKRTestManager, Error, TEXT( "Test Result: %s" ), *ResultName );
	}
	if( Result.Metadata )
	{
		UE_LOG( LogKRTestManager, Display, TEXT( "Metadata: %s" ), *Result.GetMetadataText() );
	}
	for( const FKRGameplayTestMessage& Message : Result.Messages )
	{
		const FString Line = FString::Printf( TEXT( "%s %s" ), *Message.Message.ToString(), *Message.Context );
		// Messages keep their severity in the log, so an error reported by a test also shows up as
		// an error of this log category.
		switch( Message.Level )
		{
		case EKRGameplayTestMessageLevel::Info: UE_LOG( LogKRTestManager, Display, TEXT( "%s" ), *Line ); break;
		case EKRGameplayTestMessageLevel::Warning: UE_LOG( LogKRTestManager, Warning, TEXT( "%s" ), *Line ); break;
		case EKRGameplayTestMessageLevel::Error: UE_LOG( LogKRTestManager, Error, TEXT( "%s" ), *Line ); break;
		}
	}
	UE_LOG( LogKRTestManager, Display, TEXT( "===========================================================================" ) );
}

// Draws through the canvas's own debug display manager, which keeps the position; YL and YPos are
// left unchanged.
void AKRTestManager::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos )
{
	canvas->DisplayDebugManager.SetDrawColor( FColor::Magenta );
	canvas->DisplayDebugManager.DrawString( TEXT( "KRTestManager Debug" ) );
	canvas->DisplayDebugManager.ShiftYDrawPosition( 10.f );
	for( UKRGameplayTest* const Test : mActiveGameplayTests )
	{
		check( Test );
		Test->DrawDebug( canvas );
	}
}
