#pragma once

#include "Debug/KRCheatBoardFunctionCategoryProvider.h"
#include "UObject/CheatBoardFlag.h"
#include "UObject/Object.h"
#include "KRConsoleCommandManager.generated.h"

class AKRPlayerController;

/**
 * Carries the console commands for developers and server operators. Every player controller owns one, and is its outer.
 *
 * A command runs in the process where it was typed, on the world of that controller, and answers in the log. It sends nothing to another machine.
 * A command whose subsystem is missing does nothing.
 */
UCLASS()
class TESSELLARIS_API UKRConsoleCommandManager : public UObject, public IKRCheatBoardFunctionCategoryProvider
{
	GENERATED_BODY()

public:
	UWorld* GetWorld() const override;
	TMap<FString, FString> GetFunctionCategories() const override;

	// --- Recipes and items, by their display names ---

	/** Logs the machines that lead from raw resources to the recipes, whose names are separated by commas. */
	UFUNCTION( Exec, CheatBoard )
	void MaterialFlowAnalysis( const FString& recipeNames );

	/** Logs the recipes that use the item and those that produce it. */
	UFUNCTION( Exec, CheatBoard )
	void MaterialLookup( const FString& itemName );

	// --- The session. These do nothing on a client ---

	/** Renames the session, unless the name is blank. */
	UFUNCTION( Exec, CheatBoard )
	void SetSessionName( const FString& newSessionName );

	/** Renames the session, and saves the world at the end of the frame. */
	UFUNCTION( Exec, CheatBoard )
	void SaveWithNewSessionName( const FString& saveName, const FString& sessionName );

	// --- Sound components ---

	/** Logs all three reports about sound components. */
	UFUNCTION( Exec, CheatBoard )
	void TrackAllAkStats();

	UFUNCTION( Exec, CheatBoard )
	void TrackAkComponents( bool byClass );

	UFUNCTION( Exec, CheatBoard )
	void TrackAkComponentsWithNoPositionOrOwner();

	// --- The process ---

	/** Ends the process with a fatal error, without saving. Does nothing for an administrator on another machine. */
	UFUNCTION( Exec, CheatBoard )
	void CrashTheGame();

	/** Logs the facts about the build and the process that a crash report carries, one in each line. */
	UFUNCTION( Exec, CheatBoard )
	void DumpCrashContext();

	/** Does nothing. */
	UFUNCTION( Exec, CheatBoard )
	void ResetOnlineStats() {}

	// --- Buildings ---

	/**
	 * Gives each building without a recipe the one that builds its class. With the flag set, also replaces recipes that differ from that one.
	 * A client that has the building already keeps the old recipe, because the recipe is replicated only once.
	 */
	UFUNCTION( Exec, CheatBoard )
	void FixupBuiltByRecipeInOldSave( bool reapplyRecipeIfBetterMatchFound );

	/** Logs what has been built, what it cost and what it holds. A client counts what it has received. */
	UFUNCTION( Exec, CheatBoard )
	void DumpFactoryStatsToLog();

	// --- The player ---

	UFUNCTION( Exec, CheatBoard )
	void CopyPlayerCoordinates();

	/** Logs the command that teleports a player to this player's location and view. */
	UFUNCTION( Exec, CheatBoard )
	void DumpPlayerCoordinates( const FString& label, bool copyToClipboard );

	/** Logs the user settings that differ from their defaults, and the state of the video settings. */
	UFUNCTION( Exec, CheatBoard )
	void DumpDynamicOptionsSettings();

	/** Dismantles the vehicles that lie far below the player, and puts the refund of each into a crate in front of him. Host only. */
	UFUNCTION( Exec, CheatBoard )
	void DismantleVehiclesUnderWorld();

	// --- The railroad ---

	/** Shows the tracks around the local player in the colours of their signal blocks, or only while he holds a signal. */
	UFUNCTION( Exec, CheatBoard )
	void ToggleRailroadBlockVisualization( bool enabled );

	/**
	 * Records what the train scheduler sees, and logs the records at the first deadlock or derailment. Host only.
	 * With 0 records to keep, logs each change at once.
	 */
	UFUNCTION( Exec )
	void EnableTrainSchedulerBlackBox( int32 numRecordsToKeep );

	/** Stops that recording. With the flag set, logs the records first. Host only. */
	UFUNCTION( Exec )
	void DisableTrainSchedulerBlackBox( bool dump );

private:
	/** Returns null for the class default object. */
	AKRPlayerController* GetController() const;
};
