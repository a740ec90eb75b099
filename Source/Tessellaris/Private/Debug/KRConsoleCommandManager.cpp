/*
 * Runs console commands on behalf of the player controller that owns the command object. The
 * controller is the object's outer, and the world is reached through it. Most commands look up a
 * manager, subsystem or game mode in that world, hand the work to it and write their results to
 * the log. Where such a helper is missing, as the game mode is on a client, the command usually
 * ends without a message. The commands share no state of their own, so their order matters only
 * where one calls another, as saving under a new session name does.
 */
#include "Debug/KRConsoleCommandManager.h"

#include "AkComponentTracking.h"
#include "Buildables/KRBuildable.h"
#include "Debug/KRFactoryStats.h"
#include "Debug/KRMaterialFlowAnalysis.h"
#include "Engine/NetConnection.h"
#include "Engine/World.h"
#include "GameFramework/Pawn.h"
#include "HAL/PlatformApplicationMisc.h"
#include "HAL/PlatformProcess.h"
#include "KRGameMode.h"
#include "KRLogCategories.h"
#include "LauncherInfo.h"
#include "Misc/App.h"
#include "Misc/CommandLine.h"
#include "Misc/EngineBuildSettings.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRSchematicManager.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRTrainScheduler.h"
#include "Save/KRSaveSession.h"
#include "Settings/KRGameUserSettings.h"
#include "UObject/UnrealType.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "WheeledVehicles/KRVehicle.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConsoleCommandManager )

// The object must be created with the controller as its outer. With any other outer the cast gives
// null, and GetWorld then gives null too.
AKRPlayerController* UKRConsoleCommandManager::GetController() const { return Cast<AKRPlayerController>( GetOuter() ); }

UWorld* UKRConsoleCommandManager::GetWorld() const
{
	// The class default object has a package as its outer, so it finds no controller here and
	// reports no world.
	const AKRPlayerController* const Controller = GetController();
	return Controller ? Controller->GetWorld() : nullptr;
}

TMap<FString, FString> UKRConsoleCommandManager::GetFunctionCategories() const
{
	TMap<FString, FString> Categories;
	// The iterator also visits functions inherited from the base classes, so they are listed in
	// the same category as the commands declared here.
	for( TFieldIterator<UFunction> Function( GetClass() ); Function; ++Function )
	{
		Categories.Add( Function->GetName(), TEXT( "Utilities" ) );
	}
	return Categories;
}

void UKRConsoleCommandManager::MaterialFlowAnalysis( const FString& recipeNames )
{
	AKRRecipeManager* const RecipeManager = AKRRecipeManager::Get( GetWorld() );
	if( !RecipeManager )
	{
		return;
	}
	TArray<FString> Names;
	recipeNames.ParseIntoArray( Names, TEXT( "," ) );
	for( FString& Name : Names )
	{
		Name.TrimStartAndEndInline();
	}
	// Parsing drops entries of no length but keeps those made of blanks, which become empty only
	// by the trimming above. So " Wire , ,Cable" is split into three names, and this step leaves
	// "Wire" and "Cable".
	Names.Remove( FString() );
	UKRMaterialFlowAnalysisFunctionLibrary::MaterialFlowAnalysisToLog( Names, RecipeManager );
}

void UKRConsoleCommandManager::MaterialLookup( const FString& itemName )
{
	if( AKRRecipeManager* const RecipeManager = AKRRecipeManager::Get( GetWorld() ) )
	{
		UKRMaterialFlowAnalysisFunctionLibrary::MaterialLookupToLog( itemName, RecipeManager );
	}
}

void UKRConsoleCommandManager::SetSessionName( const FString& newSessionName )
{
	// Only the server has a game mode, so on a client this is null and the name stays as it is.
	AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>();
	if( !GameMode )
	{
		return;
	}
	// A name made of blanks alone counts as no name. SaveWithNewSessionName relies on this check
	// as well, because it passes its session name on unchecked.
	if( newSessionName.TrimStartAndEnd().IsEmpty() )
	{
		UE_LOG( LogGame, Warning, TEXT( "No name was given, so the session keeps the name '%s'" ), *GameMode->GetSaveSessionName() );
		return;
	}
	GameMode->SetSaveSessionName( newSessionName );
	UE_LOG( LogGame, Log, TEXT( "The session is now named '%s'" ), *newSessionName );
}

void UKRConsoleCommandManager::SaveWithNewSessionName( const FString& saveName, const FString& sessionName )
{
	const AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>();
	UKRSaveSession* const SaveSession = GameMode ? GameMode->GetSaveSession() : nullptr;
	if( !SaveSession )
	{
		return;
	}
	// The session is renamed before the save is requested, so that it already bears the new name
	// when SaveGame runs. If the given name is blank, the old name stays and the world is still
	// saved.
	SetSessionName( sessionName );

	// The save session tells only the caller when it refuses a request, and whoever typed the command must not believe that the world is saved.
	const auto WarnOfFailure = [ saveName ]( bool hasSucceeded, const FText& error, void* )
	{ UE_CLOG( !hasSucceeded, LogGame, Warning, TEXT( "The world was not saved as '%s': %s" ), *saveName, *error.ToString() ); };
	// The lambda owns a copy of saveName, so its message stays valid even if the delegate is
	// called after this method has returned.
	SaveSession->SaveGame( saveName, FOnSaveWorldComplete::CreateLambda( WarnOfFailure ), nullptr );
}

void UKRConsoleCommandManager::TrackAllAkStats()
{
	TrackAkComponents( true );
	TrackAkComponents( false );
	TrackAkComponentsWithNoPositionOrOwner();
}

void UKRConsoleCommandManager::TrackAkComponents( bool byClass ) { FAkComponentTracking::TrackComponents( GetWorld(), byClass ); }

void UKRConsoleCommandManager::TrackAkComponentsWithNoPositionOrOwner() { FAkComponentTracking::TrackComponentsWithNoPositionOrOwner( GetWorld() ); }

// Logging at Fatal verbosity ends the process, so nothing after that line runs. A controller
// driven by a local player passes the check, and only one driven by a net connection is turned
// away.
void UKRConsoleCommandManager::CrashTheGame()
{
	// An administrator's command runs on his controller of the server, whose player is a connection.
	if( const AKRPlayerController* const Controller = GetController(); Controller && Controller->Player && Controller->Player->IsA<UNetConnection>() )
	{
		UE_LOG( LogGame, Display, TEXT( "Only the console of the process itself can crash it." ) );
		return;
	}
	UE_LOG( LogGame, Fatal, TEXT( "Crashing the game from a console command." ) );
}

void UKRConsoleCommandManager::DumpCrashContext()
{
	const FString GameName = FString::Printf( TEXT( "UE4-%s" ), FApp::GetProjectName() );
	// The command line may be read only once it has been initialised, hence the check.
	// GetForLogging gives the form meant for logs instead of the raw arguments.
	const TCHAR* const CommandLine = FCommandLine::IsInitialized() ? FCommandLine::GetForLogging() : TEXT( "" );
	const TCHAR* const Launcher = GLauncherId.IsEmpty() ? TEXT( "None" ) : *GLauncherId;
	UE_LOG( LogGame, Log, TEXT( "%d\n%d\n%d\n%d\n%s\n%s\n%s\n%s\n%s\n%d\n%d\n%s\n%d" ), int32( FEngineBuildSettings::IsInternalBuild() ),
		int32( FEngineBuildSettings::IsPerforceBuild() ), int32( FEngineBuildSettings::IsSourceDistribution() ), int32( FApp::IsEngineInstalled() ),
		LexToString( FApp::GetBuildConfiguration() ), *GameName, FPlatformProcess::ExecutableName(), TEXT( "LinuxServer" ), CommandLine, 1, 0, Launcher,
		GWorld ? 1 : 0 );
}

// Looks up the recipe of buildings that have none. With the flag set it also checks buildings that
// have one and replaces it if the search finds another. Take ten buildings of which three lack a
// recipe, and a search that succeeds for two of them: without the flag seven are skipped, and the
// last line reports 2 fixed, 0 updated, 1 failed.
void UKRConsoleCommandManager::FixupBuiltByRecipeInOldSave( bool reapplyRecipeIfBetterMatchFound )
{
	const AKRSchematicManager* const SchematicManager = AKRSchematicManager::Get( GetWorld() );
	if( !SchematicManager )
	{
		return;
	}
	UE_LOG( LogGame, Log, TEXT( "=============================== FixupBuiltByRecipeInOldSave ===============================" ) );
	int32 NumFixed = 0, NumUpdated = 0, NumFailed = 0;
	for( AKRBuildable* const Building : FFactoryStatHelpers::GetBuildings( GetWorld() ) )
	{
		const TSubclassOf<UKRRecipe> Current = Building->GetBuiltWithRecipe();
		if( Current && !reapplyRecipeIfBetterMatchFound )
		{
			continue;
		}
		const TSubclassOf<UKRRecipe> Found = SchematicManager->FixupSave_FindBuiltByRecipe( Building );
		if( !Found )
		{
			// With the flag set this also counts buildings that already have a recipe. They keep
			// it, since nothing is written on this path.
			++NumFailed;
			UE_LOG( LogGame, Warning, TEXT( "FAILED:  '%s': Current '%s'" ), *Building->GetName(), Current ? *Current->GetFullName() : TEXT( "None" ) );
		}
		else if( Found != Current )
		{
			Building->SetBuiltWithRecipe( Found );
			// Current was read before the new recipe was set, so it still tells a replaced recipe
			// from one that was missing. A building whose search returns the recipe it already has
			// reaches neither counter.
			++( Current ? NumUpdated : NumFixed );
			// UE_CLOG evaluates its arguments only if the condition holds, so a null Current is
			// never dereferenced here.
			UE_CLOG( Current, LogGame, Log, TEXT( "SUCCESS: '%s': Updated '%s' -> '%s'" ), *Building->GetName(), *Current->GetName(), *Found->GetName() );
			UE_CLOG( !Current, LogGame, Log, TEXT( "SUCCESS: '%s': Found '%s'" ), *Building->GetName(), *Found->GetName() );
		}
	}
	UE_LOG( LogGame, Log, TEXT( "========================== %i fixed, %i updated, %i failed ==========================" ), NumFixed, NumUpdated, NumFailed );
}

void UKRConsoleCommandManager::DumpFactoryStatsToLog()
{
	FFactoryStats Stats;
	FFactoryStatHelpers::GetFactoryStats( GetWorld(), Stats );
	UE_LOG( LogGame, Log, TEXT( "%s" ), *Stats.ToString() );
}

void UKRConsoleCommandManager::CopyPlayerCoordinates() { DumpPlayerCoordinates( FString(), true ); }

void UKRConsoleCommandManager::DumpPlayerCoordinates( const FString& label, bool copyToClipboard )
{
	const AKRPlayerController* const Controller = GetController();
	FVector Location;
	FRotator Rotation;
	Controller->GetPlayerViewPoint( Location, Rotation );
	if( const APawn* const Pawn = Controller->GetPawn() )
	{
		// The pawn's own position replaces that of the view, which may belong to a camera some way
		// off. The rotation remains that of the view, and without a pawn so does the location.
		Location = Pawn->GetActorLocation();
	}

	// The line has the form of the engine's BugItGo command, so it can be pasted into a console to
	// return to the spot. The order of the six numbers must stay as it is.
	const FString Command = FString::Printf(
		TEXT( "BugItGo %f %f %f %f %f %f" ), Location.X, Location.Y, Location.Z, Rotation.Pitch, Rotation.Yaw, Rotation.Roll );
	if( copyToClipboard )
	{
		FPlatformApplicationMisc::ClipboardCopy( *Command );
	}
	UE_LOG( LogGame, Log, TEXT( "==BUGIT: [%s] ==\n%s" ), *label, *Command );
}

void UKRConsoleCommandManager::DumpDynamicOptionsSettings()
{
	if( const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		Settings->DumpDynamicOptionsSettings();
	}
}

// Dismantles vehicles that lie far below the player but close to him horizontally, and puts their
// refunds in front of him. With the player at a height of 1000, a vehicle must be below -4000 and
// less than 10000 units away, measured without regard to height.
void UKRConsoleCommandManager::DismantleVehiclesUnderWorld()
{
	constexpr double MinDepth = 5000.0;
	constexpr double MaxDistance = 10000.0;
	APawn* const Pawn = GetController() ? GetController()->GetPawn() : nullptr;
	if( Pawn && !Pawn->HasAuthority() )
	{
		UE_LOG( LogGame, Warning, TEXT( "Failed, this must be run on the host." ) );
		return;
	}
	const AKRVehicleSubsystem* const Vehicles = Pawn ? AKRVehicleSubsystem::Get( Pawn->GetWorld() ) : nullptr;
	if( !Vehicles )
	{
		return;
	}

	const FVector Here = Pawn->GetActorLocation();
	// The loop walks a copy of the list, so it is not disturbed if dismantling a vehicle changes
	// the subsystem's own list.
	for( AKRVehicle* const Vehicle : TArray<TObjectPtr<AKRVehicle>>( Vehicles->GetVehicles() ) )
	{
		const FVector There = Vehicle->GetActorLocation();
		if( There.Z < Here.Z - MinDepth && FVector::Dist2D( Here, There ) < MaxDistance && !Vehicle->GetIsDismantled() )
		{
			UE_LOG( LogGame, Log, TEXT( "Dismantling '%s'." ), *Vehicle->GetName() );
			TArray<FInventoryStack> Refund;
			// The refund must be fetched while the vehicle still exists, so this comes before
			// Execute_Dismantle.
			IKRDismantleInterface::Execute_GetDismantleRefund( Vehicle, Refund, false );
			AKRCrate* Crate = nullptr;
			// The crate appears 200 units in front of the player, because he could not reach one
			// left beside the vehicle.
			AKRItemPickup_Spawnable::SpawnInventoryCrate(
				Pawn->GetWorld(), Refund, Here + Pawn->GetActorForwardVector() * 200.0, { Pawn }, Crate, EKRCrateType::CT_DismantleCrate );
			IKRDismantleInterface::Execute_Dismantle( Vehicle );
		}
	}
}

void UKRConsoleCommandManager::ToggleRailroadBlockVisualization( bool enabled )
{
	if( AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( GetWorld() ) )
	{
		Railroad->ToggleBlockVisualizationAlways( enabled );
	}
}

// Gives null if the world has no railroad subsystem or the subsystem has no scheduler, so callers
// check only once.
static AKRTrainScheduler* FindTrainScheduler( UWorld* world )
{
	const AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( world );
	return Railroad ? Railroad->GetTrainScheduler() : nullptr;
}

void UKRConsoleCommandManager::EnableTrainSchedulerBlackBox( int32 numRecordsToKeep )
{
	if( AKRTrainScheduler* const Scheduler = FindTrainScheduler( GetWorld() ) )
	{
		Scheduler->Debug_EnableBlackBox( true, numRecordsToKeep );
	}
}

void UKRConsoleCommandManager::DisableTrainSchedulerBlackBox( bool dump )
{
	if( AKRTrainScheduler* const Scheduler = FindTrainScheduler( GetWorld() ) )
	{
		if( dump )
		{
			// The records are dumped while the black box is still enabled, before the call below
			// turns it off and asks it to keep none.
			Scheduler->Debug_DumpBlackBox();
		}
		Scheduler->Debug_EnableBlackBox( false, 0 );
	}
}
