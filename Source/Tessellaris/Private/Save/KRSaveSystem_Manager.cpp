// The operations of the save manager interface.

#include "Save/KRSaveSystem.h"

#include "CommonSessionSubsystem.h"
#include "GameFramework/PlayerController.h"
#include "Kismet/GameplayStatics.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameInstance.h"
#include "KRGameMode.h"
#include "KRLogCategories.h"
#include "Online/KRNewGameSettings.h"
#include "Online/KRSessionSettings.h"
#include "Save/KRSaveSession.h"
#include "Server/KRDedicatedServerInterface.h"
#include "UI/KRSessionInformationModel.h"

// Turns the interface's calls into calls to the rest of the system, and wraps the caller's
// delegates so that they fit the native ones. A new game and a loaded one both end in
// CreateSessionAndTravelToMap: they differ only in where the map, the options and the initial
// session settings come from. A load first asks CanReadSave, so a missing or unreadable file is
// refused while the running session is still untouched. The sequence that comes back has already
// been started, and null means that there is none.
static FOnDeleteSaveGameComplete ForwardDeleteResult( const FOnSaveMgrInterfaceDeleteSaveGameComplete& completeDelegate )
{
	// The lambda holds its own copy of the delegate, so it may run after the caller's variable is
	// gone. The user data is dropped, since the callers here pass null for it.
	return FOnDeleteSaveGameComplete::CreateLambda( [ completeDelegate ]( bool success, void* ) { completeDelegate.ExecuteIfBound( success ); } );
}

/** Returns the world that a save names, or the default map of new games if there is no such world. */
static FSoftObjectPath FindWorldOfSave( const FSaveHeader& save )
{
	FTopLevelAssetPath WorldPath;
	// GetPresentMapName follows a rename first, so a save written under an old map name still
	// finds its world.
	if( UKRBlueprintFunctionLibrary::TryConvertShortMapNameToTopLevelAssetPath( UKRSaveSystem::GetPresentMapName( save ), WorldPath ) )
	{
		return FSoftObjectPath( WorldPath );
	}
	const FSoftObjectPath DefaultMap = UKRNewGameSettings::Get()->mDefaultMap.ToSoftObjectPath();
	// The message shows the name stored in the save, which can differ from the redirected one that
	// was looked up.
	UE_LOG( LogGame, Warning, TEXT( "Failed to resolve legacy mapName '%s' into a valid World Asset. Falling back to default World '%s'" ), *save.MapName,
		*DefaultMap.ToString() );
	return DefaultMap;
}

void UKRSaveSystem::EnumerateSessions( const FOnSaveManagerEnumerateSessionsComplete& completeDelegate )
{
	// currentSession is an index into sessions, or INDEX_NONE if there is no game state or its
	// session has no listed save.
	NativeEnumerateSessionsAsync(
		FOnEnumerateSessionsComplete::CreateLambda( [ completeDelegate ]( bool success, const TArray<FSessionSaveStruct>& sessions, int32 currentSession )
			{ completeDelegate.ExecuteIfBound( success, sessions, currentSession ); } ) );
}

void UKRSaveSystem::DeleteSaveSession( const FSessionSaveStruct& session, FOnSaveMgrInterfaceDeleteSaveGameComplete completeDelegate )
{
	TArray<FString> SaveNames;
	for( const FSaveHeader& Save : session.SaveHeaders )
	{
		SaveNames.Add( Save.SaveName );
	}
	// All names go in one call, so the delegate runs once with the combined result and the change
	// is broadcast once. Only the saves listed in the given session are deleted, not ones written
	// since that list was made. An empty list counts as success.
	DeleteSaveFiles( SaveNames, ForwardDeleteResult( completeDelegate ), nullptr );
}

void UKRSaveSystem::DeleteSaveFile( const FSaveHeader& saveGame, FOnSaveMgrInterfaceDeleteSaveGameComplete completeDelegate )
{
	DeleteSaveFiles( { saveGame.SaveName }, ForwardDeleteResult( completeDelegate ), nullptr );
}

void UKRSaveSystem::SaveGame( const FString& saveName, FOnSaveMgrInterfaceSaveGameComplete completeDelegate )
{
	if( UKRSaveSession* const Session = UKRSaveSession::Get( GetWorld() ) )
	{
		const auto OnComplete = [ completeDelegate ]( bool success, const FText& error, void* ) { completeDelegate.ExecuteIfBound( success, error ); };
		Session->SaveGame( saveName, FOnSaveWorldComplete::CreateLambda( OnComplete ), nullptr );
	}
}

// The outer of this object has to be the game instance; CreateSessionAndTravelToMap relies on that
// too.
bool UKRSaveSystem::SupportsOnlineSettings() const { return !CastChecked<UKRGameInstance>( GetOuter() )->IsDedicatedServerInstance(); }

// ---------------------------------------------------------------------------------------------------------------------
// Opening sessions

USessionMigrationSequence* UKRSaveSystem::CreateNewGame(
	const FString& sessionName, const FSoftObjectPath& mapAssetName, const FCreateNewGameParameters& createNewGameParameters, APlayerController* player )
{
	FCreateNewGameParameters Parameters = createNewGameParameters;
	// The mere presence of an advanced settings object makes the game a creative one, whatever its
	// values are.
	const bool IsCreative = IsValid( Parameters.AdvancedGameSettings.GetObject() );
	// This replaces any initial session settings that the caller has put into the parameters.
	Parameters.InitialCustomSessionSettings = UKRSessionInformationModel::GetInitialSessionSettingsForNewGame( sessionName, IsCreative );
	return CreateSessionAndTravelToMap( sessionName, mapAssetName, Parameters, player );
}

USessionMigrationSequence* UKRSaveSystem::LoadSaveFile(
	const FSaveHeader& saveGame, const FLoadSaveFileParameters& loadSaveFileParameters, APlayerController* player )
{
	// The travel would end the running session and open an empty world.
	if( FString Error; !CanReadSave( saveGame.SaveName, Error ) )
	{
		UE_LOG( LogSave, Warning, TEXT( "%s. The running session goes on" ), *Error );
		return nullptr;
	}
	FCreateNewGameParameters Parameters;
	Parameters.ExtraOptions = MakeTravelOptions( saveGame );
	// The flag can only add the option. If the save's own map options bring it along, leaving the
	// flag off does not remove it.
	if( loadSaveFileParameters.bEnableAdvancedGameSettings )
	{
		Parameters.ExtraOptions.Add( AKRGameMode::EnableAdvancedGameSettingsOption, FString() );
	}
	Parameters.InitialCustomSessionSettings = UKRSessionInformationModel::GetInitialSessionSettingsFromSaveHeader( saveGame );
	return CreateSessionAndTravelToMap( saveGame.SessionName, FindWorldOfSave( saveGame ), Parameters, player );
}

TMap<FString, FString> UKRSaveSystem::MakeTravelOptions( const FSaveHeader& save )
{
	TMap<FString, FString> Options;
	FString Rest = save.MapOptions, Pair;
	// GrabOption takes one option off the front per pass and stops when the rest does not begin
	// with '?'. From "?a=1?b=2" it takes "a=1", leaves "?b=2", and then takes "b=2".
	while( UGameplayStatics::GrabOption( Rest, Pair ) )
	{
		FString Key, Value;
		UGameplayStatics::GetKeyValue( Pair, Key, Value );
		// A URL cannot carry '#' in a key. Without that sign, the key could turn into one that is never saved.
		if( !Key.IsEmpty() && !Key.Contains( TEXT( "#" ) ) && !AKRGameMode::MapOptionsToNeverSave.Contains( Key.TrimStartAndEnd() ) )
		{
			// A key that occurs twice keeps its last value. The map compares FString keys without
			// regard to case.
			Options.Add( Key, Value );
		}
	}
	// Added last, so that it replaces a load option that the stored options may contain. Otherwise
	// the travel could load a different save.
	Options.Add( AKRGameMode::LoadGameOption, save.SaveName );
	return Options;
}

USessionMigrationSequence* UKRSaveSystem::CreateSessionAndTravelToMap(
	const FString& sessionName, const FSoftObjectPath& mapAssetName, const FCreateNewGameParameters& parameters, APlayerController* player ) const
{
	const FCommonSessionCreationSettings Settings = UKRSessionSettings::MakeSessionCreationSettings( player, sessionName, mapAssetName, parameters );
	const UKRGameInstance* const GameInstance = CastChecked<UKRGameInstance>( GetOuter() );

	USessionMigrationSequence* Sequence = nullptr;
	// A dedicated server needs no player to create the session. If it has no server interface, the
	// branches below apply to it as well, and then a player is required.
	if( IKRDedicatedServerInterface* const Server = GameInstance->IsDedicatedServerInstance() ? GameInstance->GetDedicatedServerInterface() : nullptr )
	{
		Sequence = Server->CreateOnlineSession( Settings );
	}
	else if( !IsValid( player ) )
	{
		UE_LOG( LogGame, Error, TEXT( "UKRSaveSystem::CreateSessionAndTravelToMap: Cannot create non dedicated server session without a player controller" ) );
	}
	else if( UCommonSessionSubsystem* const Sessions = player->GetGameInstance()->GetSubsystem<UCommonSessionSubsystem>() )
	{
		Sequence = Sessions->CreateSessionCreationSequence( Settings );
	}

	// This is the one place that starts the sequence, for both ways of creating it, so callers
	// must not start it again.
	if( Sequence )
	{
		Sequence->Start();
	}
	return Sequence;
}
