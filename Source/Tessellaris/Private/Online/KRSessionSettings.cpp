/*
 * Turns the parameters of a new game into the settings a session is created with. The map and the
 * URL options come from the parameters and the project settings, while the hosting user, the
 * session definition and the profile need a host with a local player.
 */
#include "Online/KRSessionSettings.h"

#include "CommonUserSubsystem.h"
#include "Engine/GameInstance.h"
#include "GameFramework/PlayerController.h"
#include "KRGameMode.h"
#include "Misc/ConfigCacheIni.h"
#include "Online/KRNewGameSettings.h"
#include "OnlineIntegrationSubsystem.h"
#include "Save/KRSaveManagerInterface.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSessionSettings )

static constexpr int32 DefaultMaxPlayersOfSession = 4;

static TMap<FString, FString> MakeSessionURLOptions( const FString& sessionName, const FCreateNewGameParameters& parameters )
{
	// The caller's extra options go in first, so an option added below replaces an extra one with
	// the same key.
	TMap<FString, FString> Options = parameters.ExtraOptions;
	Options.Add( AKRGameMode::SessionNameOption, sessionName );
	if( !parameters.StartingLocation.IsEmpty() )
	{
		Options.Add( AKRGameMode::StartLocationOption, parameters.StartingLocation );
	}
	const FString Rules = parameters.AdvancedGameSettings.GetObject() ? parameters.AdvancedGameSettings->SerializeSettingsToString() : FString();
	if( !Rules.IsEmpty() )
	{
		Options.Add( AKRGameMode::AdvancedGameSettingsOption, Rules );
	}
	if( parameters.bSkipOnboarding )
	{
		// The option carries no value. Its presence in the URL is the whole message.
		Options.Add( AKRGameMode::SkipOnboarding, FString() );
	}
	return Options;
}

static FTopLevelAssetPath ChooseSessionMap( const FSoftObjectPath& mapAssetName, const FString& startingLocation )
{
	const UKRNewGameSettings* const Maps = UKRNewGameSettings::Get();
	// "TestMap", in upper or lower case, wins over the map that was asked for. The same text still
	// goes into the URL options as the starting location.
	if( startingLocation.Equals( TEXT( "TestMap" ), ESearchCase::IgnoreCase ) )
	{
		return Maps->mTestMap.ToSoftObjectPath().GetAssetPath();
	}
	const FTopLevelAssetPath Map = mapAssetName.GetAssetPath();
	// A path without a package name, such as an empty one, gives the default map.
	return Map.GetPackageName().IsNone() ? Maps->mDefaultMap.ToSoftObjectPath().GetAssetPath() : Map;
}

FCommonSessionCreationSettings UKRSessionSettings::MakeSessionCreationSettings(
	APlayerController* host, const FString& sessionName, const FSoftObjectPath& mapAssetName, const FCreateNewGameParameters& parameters )
{
	FCommonSessionCreationSettings Settings;
	Settings.MapAssetPath = ChooseSessionMap( mapAssetName, parameters.StartingLocation );
	Settings.URLOptions = MakeSessionURLOptions( sessionName, parameters );
	Settings.InitialCustomSessionSettings = parameters.InitialCustomSessionSettings;

	// Without a local player the user, definition and profile keep the defaults of the struct.
	const UGameInstance* const GameInstance = host && host->GetLocalPlayer() ? host->GetGameInstance() : nullptr;
	if( const UCommonUserSubsystem* const Users = GameInstance ? GameInstance->GetSubsystem<UOnlineIntegrationSubsystem>()->GetUserManager() : nullptr )
	{
		const UKRSessionSettings* const Choice = GameInstance->GetSubsystem<UKRSessionSettings>();
		Settings.HostingUser = Users->GetUserInfoForLocalPlayer( host->GetLocalPlayer() );
		Settings.SessionDefinition = Choice->mCurrentSessionDefinition;
		Settings.ProfileName = Choice->GetCurrentProfileForSessionDefinition( Choice->mCurrentSessionDefinition );
	}
	// The game ini decides the limit, and without its MaxPlayers key the limit is 4.
	if( !GConfig->GetInt( TEXT( "/Script/Engine.GameSession" ), TEXT( "MaxPlayers" ), Settings.MaxNumPlayers, GGameIni ) )
	{
		Settings.MaxNumPlayers = DefaultMaxPlayersOfSession;
	}
	return Settings;
}
