/*
 * Brings up the subsystems of the session on the server and lets a client know when it has them.
 * Init stores the server's date, spawns the subsystems in a fixed order, initializes three of them
 * and sets the default light colours. A client spawns none of them here: its pointers are filled
 * by replication, in no order to rely on. AreClientSubsystemsValid therefore tests a whole set of
 * pointers, and CheckClientSubsystemsValid arranges a broadcast for the moment when the subsystems
 * are ready.
 */
#include "KRGameState.h"

#include "Blueprints/KRBlueprintSubsystem.h"
#include "Conveyors/KRConveyorChainSubsystem.h"
#include "Creature/KRCreatureSubsystem.h"
#include "Drones/KRDroneSubsystem.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRItemRegrowSubsystem.h"
#include "KRGameRulesSubsystem.h"
#include "KRLogCategories.h"
#include "KRSubsystemClasses.h"
#include "KRWhenReady.h"
#include "Map/KRIconDatabaseSubsystem.h"
#include "Map/KRMapManager.h"
#include "Map/KRScannableSubsystem.h"
#include "Narrative/KRStorySubsystem.h"
#include "Pipes/KRPipeSubsystem.h"
#include "Player/KRChatManager.h"
#include "Power/KRBuildableLightSettings.h"
#include "Power/KRCircuitSubsystem.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRResourceSinkSubsystem.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Signs/KRSignSubsystem.h"
#include "SpawnSubsystem.h"
#include "Tests/KRTestManager.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "World/KREventSubsystem.h"
#include "World/KRRadioactivitySubsystem.h"
#include "World/KRWorldEventSubsystem.h"
#include "World/KRWorldGridSubsystem.h"

void AKRGameState::Init()
{
	if( !HasAuthority() )
	{
		return;
	}

	FDateTime ServerDateTime;
	// On success the call has written the date from the command line into ServerDateTime.
	// Otherwise the local clock of the server is read.
	if( AKREventSubsystem::GetOverridenEventDateTime( EEvents::EV_Christmas, ServerDateTime ) )
	{
		UE_LOG( LogSeasonalEvents, Log, TEXT( "Server local date time was overridden by command line argument: %s" ), *ServerDateTime.ToString() );
	}
	else
	{
		ServerDateTime = FDateTime::Now();
	}
	// Ticks are steps of 100 nanoseconds in a 64-bit integer. The value is the time at Init and
	// does not advance here.
	mServerLocalDateTimeTicksAtInit = ServerDateTime.GetTicks();

	// Comes after the date has been stored, so a subsystem that reads the date while it is spawned
	// finds it set.
	SpawnSubsystems();

	// These Init calls wait until everything is spawned. The railroad subsystem, for example, is
	// second in the order, and only from here on can it reach those that are spawned after it. A
	// pointer can still be null if its spawn failed, hence the tests.
	if( mUnlockSubsystem )
	{
		mUnlockSubsystem->Init();
	}
	if( mRailroadSubsystem )
	{
		mRailroadSubsystem->Init();
	}
	if( mIconDatabaseSubsystem && mIconDatabaseSubsystem->HasAuthority() )
	{
		mIconDatabaseSubsystem->Init();
	}

	// Every session starts with the default light colours. The handler is called by hand, as on
	// any write by the server, and passes them on only if the buildable subsystem, which is not
	// among those spawned above, already exists.
	mBuildableLightColorSlots = GetDefault<UKRBuildableLightSettings>()->mDefaultColorSlots;
	OnRep_BuildableLightColorSlots();
}

// Adds this game state and its name to the arguments, so that the list below stays short. The type
// follows from the member that receives the actor. The body is in this file, so other source files
// cannot instantiate the template.
template<class T> void AKRGameState::SpawnSubsystem( TObjectPtr<T>& out_spawnedSubsystem, TSoftClassPtr<AKRSubsystem> spawnClass, FName spawnName )
{
	SpawnSubsystemFor( this, TEXT( "AKRGameState" ), out_spawnedSubsystem, spawnClass, spawnName );
}

void AKRGameState::SpawnSubsystems()
{
	// The order is fixed: a later one may use those before it.
	const UKRSubsystemClasses& Classes = UKRSubsystemClasses::Get();
	// Classes taken from UKRSubsystemClasses can be exchanged there, while those given by
	// StaticClass are fixed in the code. A new subsystem belongs after those it uses, and also in
	// AreClientSubsystemsValid if clients have to wait for it.
	SpawnSubsystem( mCircuitSubsystem, Classes.mCircuitSubsystemClass, TEXT( "CircuitSubsystem" ) );
	SpawnSubsystem( mRailroadSubsystem, Classes.mRailroadSubsystemClass, TEXT( "RailroadSubsystem" ) );
	SpawnSubsystem( mRecipeManager, AKRRecipeManager::StaticClass(), TEXT( "RecipeManager" ) );
	SpawnSubsystem( mEventSubsystem, Classes.mEventSubsystemClass, TEXT( "EventSubsystem" ) );
	SpawnSubsystem( mSchematicManager, Classes.mSchematicManagerClass, TEXT( "SchematicManager" ) );
	SpawnSubsystem( mGamePhaseManager, Classes.mGamePhaseManagerClass, TEXT( "GamePhaseManager" ) );
	SpawnSubsystem( mResearchManager, Classes.mResearchManagerClass, TEXT( "ResearchManager" ) );
	SpawnSubsystem( mActorRepresentationManager, AKRActorRepresentationManager::StaticClass(), TEXT( "ActorRepresentationManager" ) );
	SpawnSubsystem( mStorySubsystem, Classes.mStorySubsystemClass, TEXT( "StorySubsystem" ) );
	SpawnSubsystem( mRadioactivitySubsystem, Classes.mRadioactivitySubsystemClass, TEXT( "RadioactivitySubsystem" ) );
	SpawnSubsystem( mTutorialIntroManager, Classes.mTutorialIntroManagerClass, TEXT( "TutorialIntroManager" ) );
	SpawnSubsystem( mChatManager, Classes.mChatManagerClass, TEXT( "ChatManager" ) );
	SpawnSubsystem( mCentralStorageSubsystem, Classes.mCentralStorageSubsystemClass, TEXT( "CentralStorageSubsystem" ) );
	SpawnSubsystem( mMapManager, Classes.mMapManagerClass, TEXT( "MapManager" ) );
	SpawnSubsystem( mUnlockSubsystem, Classes.mUnlockSubsystem, TEXT( "UnlockSubsystem" ) );
	SpawnSubsystem( mPipeSubsystem, AKRPipeSubsystem::StaticClass(), TEXT( "PipeSubsystem" ) );
	SpawnSubsystem( mResourceSinkSubsystem, Classes.mResourceSinkSubsystemClass, TEXT( "ResourceSinkSubsystem" ) );
	SpawnSubsystem( mItemRegrowSubsystem, Classes.mItemRegrowSubsystemClass, TEXT( "ItemRegrowSubsystem" ) );
	SpawnSubsystem( mVehicleSubsystem, Classes.mVehicleSubsystemClass, TEXT( "VehicleSubsystem" ) );
	SpawnSubsystem( mWorldGridSubsystem, Classes.mWorldGridSubsystemClass, TEXT( "WorldGridSubsystem" ) );
	SpawnSubsystem( mDroneSubsystem, Classes.mDroneSubsystemClass, TEXT( "DroneSubsystem" ) );
	SpawnSubsystem( mStatisticsSubsystem, Classes.mStatisticsSubsystemClass, TEXT( "StatisticsSubsystem" ) );
	SpawnSubsystem( mSignSubsystem, Classes.mSignSubsystemClass, TEXT( "SignSubsystem" ) );
	SpawnSubsystem( mCreatureSubsystem, Classes.mCreatureSubsystemClass, TEXT( "CreatureSubsystem" ) );
	SpawnSubsystem( mScannableSubsystem, Classes.mScannableSubsystemClass, TEXT( "ScannableSubsystem" ) );
	SpawnSubsystem( mBlueprintSubsystem, Classes.mBlueprintSubsystem, TEXT( "BlueprintSubsystem" ) );
	// GetTierOfStartItems reads the saved starting tier from this one and takes 0 while it is
	// missing.
	SpawnSubsystem( mGameRulesSubsystem, AKRGameRulesSubsystem::StaticClass(), TEXT( "GameRulesSubsystem" ) );
	SpawnSubsystem( mIconDatabaseSubsystem, Classes.mIconDatabaseSubsystem, TEXT( "IconDatabaseSubsystem" ) );
	SpawnSubsystem( mWorldEventSubsystem, Classes.mWorldEventSubsystem, TEXT( "WorldEventSubsystem" ) );
	SpawnSubsystem( mConveyorChainSubsystem, AKRConveyorChainSubsystem::StaticClass(), TEXT( "ConveyorChainSubsystem" ) );
	// In other worlds mTestManager stays null, so code that uses it has to test the pointer.
	if( AKRTestManager::ShouldSpawnForWorld( GetWorld() ) )
	{
		SpawnSubsystem( mTestManager, AKRTestManager::StaticClass(), TEXT( "KRTestManager" ) );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// On a client

bool AKRGameState::AreClientSubsystemsValid() const
{
	// Says only that the pointers are set, not that the actors have begun play. Some spawned
	// subsystems are left out, such as those for statistics, unlocks, item regrowth and conveyor
	// chains. A subsystem that never reaches clients must not be listed, or the result would stay
	// false for good.
	return mStorySubsystem && mRailroadSubsystem && mCircuitSubsystem && mRecipeManager && mSchematicManager && mGamePhaseManager && mResearchManager
		&& mTutorialIntroManager && mActorRepresentationManager && mMapManager && mChatManager && mCentralStorageSubsystem && mPipeSubsystem
		&& mResourceSinkSubsystem && mEventSubsystem && mVehicleSubsystem && mDroneSubsystem && mSignSubsystem && mCreatureSubsystem && mScannableSubsystem
		&& mBlueprintSubsystem && mGameRulesSubsystem && mIconDatabaseSubsystem && mWorldEventSubsystem;
}

void AKRGameState::CheckClientSubsystemsValid()
{
	// The server has spawned its subsystems itself and has nothing to wait for, so the delegate is
	// not broadcast there.
	if( !HasAuthority() )
	{
		// The parameter type names the condition to wait for; its value is not used.
		UKRWhenReady::Call( this, [ this ]( UKRWhenReady::FAllSubsystems ) { mOnClientSubsystemsValid.Broadcast(); } );
	}
}

void AKRGameState::OnRep_RecipeManager()
{
	// The notify also runs when the replicated pointer changes to null, so there may be no manager
	// to tell.
	if( mRecipeManager )
	{
		mRecipeManager->NotifyGameStateReadyOnClient();
	}
}
