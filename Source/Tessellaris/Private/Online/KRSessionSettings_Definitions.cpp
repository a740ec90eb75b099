// The choice of a session definition and of its profile.

#include "Online/KRSessionSettings.h"

#include "CommonSessionSubsystem.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "KRGameMode.h"
#include "KRLogCategories.h"
#include "Online/KRSessionGameSubsystem.h"
#include "Online/KRSessionSettingsModel.h"
#include "OnlineIntegrationSubsystem.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include "UI/KRSessionInformationModel.h"

void UKRSessionSettings::Initialize( FSubsystemCollectionBase& collection )
{
	Super::Initialize( collection );
	const UOnlineIntegrationState* const Online = collection.InitializeDependency<UOnlineIntegrationSubsystem>()->GetOnlineIntegrationState();
	USessionDefinition* const Chosen = Online->GetSessionDefinitionByName( mSessionDefinitionName );
	// A saved name that no longer leads to a definition falls back to the default. The saved name
	// itself is left alone until settings are applied.
	mCurrentSessionDefinition = IsValid( Chosen ) ? Chosen : Online->GetDefaultSessionDefinition();
	FCoreUObjectDelegates::PostLoadMapWithWorld.AddUObject( this, &UKRSessionSettings::PostLoadMap );
}

void UKRSessionSettings::Deinitialize()
{
	// The delegate is static and outlives this subsystem, so the binding is taken out here.
	FCoreUObjectDelegates::PostLoadMapWithWorld.RemoveAll( this );
	Super::Deinitialize();
}

void UKRSessionSettings::PostLoadMap( UWorld* world )
{
	// The static delegate reports the maps of every game instance in the process, as when several
	// players run in the editor. The world is null if the load failed.
	if( world && world->GetGameInstance() == GetGameInstance() )
	{
		SetActiveSessionDefinition( UCommonSessionStatics::GetSessionDefinitionForWorld( world ) );
	}
}

void UKRSessionSettings::SetActiveSessionDefinition( USessionDefinition* definition )
{
	// Loading another map with the same definition does not bother the listeners.
	if( mActiveSessionDefinition != definition )
	{
		mActiveSessionDefinition = definition;
		mOnActiveDefinitionChanged.Broadcast( definition );
	}
}

void UKRSessionSettings::SetSessionSettingsProfile( FName profileName )
{
	// An unchanged name costs no write to the config.
	if( mSessionSettingsProfile != profileName )
	{
		mSessionSettingsProfile = profileName;
		SaveConfig();
	}
}

FName UKRSessionSettings::GetCurrentProfileForSessionDefinition( USessionDefinition* definition ) const
{
	if( !IsValid( definition ) )
	{
		return NAME_None;
	}
	const FName* const LastUsed = mLastUsedProfilePerSessionDefinition.Find( definition->GetFName() );
	FSessionSettingsProfile Profile;
	// The remembered name counts only while the definition still has such a profile. If "A" is
	// remembered but has been removed from the definition, the default profile name is returned.
	// The profile filled in on the way is not used.
	return LastUsed && definition->GetProfile( *LastUsed, Profile ) ? *LastUsed : definition->GetDefaultProfileName();
}

// ---------------------------------------------------------------------------------------------------------------------
// Profile paths

FSessionProfilePath UKRSessionSettings::MakeSessionProfilePathFromDefinitionAndProfileName( USessionDefinition* definition, FName profileName )
{
	// Definition "Coop" and profile "Private" give "Coop/Private". The functions below split at
	// the first slash, so the definition's name must not contain one. An invalid definition gives
	// an empty path, which they resolve to nothing.
	return { IsValid( definition ) ? FString::Printf( TEXT( "%s/%s" ), *definition->GetName(), *profileName.ToString() ) : FString() };
}

FSessionProfilePath UKRSessionSettings::MakeSessionProfilePathFromDefinitionAndProfile( USessionDefinition* definition, const FSessionSettingsProfile& profile )
{
	return MakeSessionProfilePathFromDefinitionAndProfileName( definition, profile.ProfileName );
}

USessionDefinition* UKRSessionSettings::SessionDefinitionFromProfilePath( const FSessionProfilePath& path ) const
{
	const UOnlineIntegrationState* const Online = GetGameInstance()->GetSubsystem<UOnlineIntegrationSubsystem>()->GetOnlineIntegrationState();
	FString Name;
	// The part before the slash is the definition's name. A path without a slash gives null.
	return path.Path.Split( TEXT( "/" ), &Name, nullptr ) ? Online->GetSessionDefinitionByName( FName( *Name ) ) : nullptr;
}

FName UKRSessionSettings::SessionProfileNameFromProfilePath( const FSessionProfilePath& path )
{
	FString Name;
	// The part after the first slash, or the empty name if there is no slash.
	return path.Path.Split( TEXT( "/" ), nullptr, &Name ) ? FName( *Name ) : FName();
}

FSessionSettingsProfile UKRSessionSettings::SessionProfileFromProfilePath( const FSessionProfilePath& path ) const
{
	FSessionSettingsProfile Profile;
	// An unknown definition is no error: the caller gets a profile as constructed.
	if( const USessionDefinition* const Definition = SessionDefinitionFromProfilePath( path ); IsValid( Definition ) )
	{
		Definition->GetProfile( SessionProfileNameFromProfilePath( path ), Profile );
	}
	return Profile;
}

// ---------------------------------------------------------------------------------------------------------------------
// Editing

UKRSessionSettingsModel* UKRSessionSettings::MakeSessionSettingsModel( AKRGameMode* gameMode )
{
	UKRSessionSettingsModel* const Model = NewObject<UKRSessionSettingsModel>( this );
	// The model binds itself to the delegates of these settings, so it follows later changes
	// without further calls.
	Model->Initialize( this, gameMode );
	return Model;
}

void UKRSessionSettings::ApplySettingsModel( UKRSessionSettingsModel* model )
{
	if( !IsValid( model ) )
	{
		return;
	}
	// Comes first, so that the game mode already has the new name when RestartSession asks it for
	// the name of the save.
	ApplyPendingSessionName( *model );

	// Tells that the model has a definition, not that it differs from the current one. The
	// comparison that matters for a restart is made further down.
	const bool HasDefinition = IsValid( model->GetSessionDefinition() );
	if( HasDefinition )
	{
		mCurrentSessionDefinition = model->GetSessionDefinition();
		mSessionDefinitionName = mCurrentSessionDefinition->GetFName();
	}
	// Has to be asked before the Add below, which changes the very value that
	// HasPendingSessionProfile compares with.
	const bool HasProfileChanged = model->HasPendingSessionProfile() && mCurrentSessionDefinition;
	if( HasProfileChanged )
	{
		// Remembered per definition, so switching to another definition and back finds the same
		// profile again.
		mLastUsedProfilePerSessionDefinition.Add( mCurrentSessionDefinition->GetFName(), model->GetSessionProfile() );
		model->SetSessionProfile( MakeSessionProfilePathFromDefinitionAndProfileName( mCurrentSessionDefinition, model->GetSessionProfile() ) );
	}
	if( HasDefinition || HasProfileChanged )
	{
		SaveConfig();
	}

	// Before a game there is nothing running to change. MakeSessionCreationSettings reads the
	// stored choice when the session is created.
	if( !model->IsInGameSettingsModel() )
	{
		return;
	}
	// A running session takes on a new definition through a save and a reload, while a new profile
	// can be applied in place. The restart goes first, and then the profile is not applied to the
	// session that is about to end.
	if( HasDefinition && mCurrentSessionDefinition != mActiveSessionDefinition )
	{
		RestartSession();
	}
	else if( HasProfileChanged )
	{
		ApplyProfileToRunningSession();
	}
}

void UKRSessionSettings::ApplyPendingSessionName( UKRSessionSettingsModel& model ) const
{
	if( !model.HasPendingSessionName() )
	{
		return;
	}
	// Copied before the pending name is cleared, because the getter would return the empty name
	// afterwards.
	const FString Name = model.GetSessionName();
	model.SetSessionName( FString() );
	// Clients have no game mode, so there the name goes no further.
	if( AKRGameMode* const GameMode = GetGameInstance()->GetWorld()->GetAuthGameMode<AKRGameMode>() )
	{
		GameMode->SetSaveSessionName( Name );
	}
}

void UKRSessionSettings::RestartSession()
{
	// Restarting needs the authority and a save session to write the world with. Without either
	// the new definition stays stored for later.
	const AKRGameMode* const GameMode = GetGameInstance()->GetWorld()->GetAuthGameMode<AKRGameMode>();
	if( !GameMode || !GameMode->GetSaveSession() )
	{
		return;
	}
	UE_LOG( LogFactory, Log, TEXT( "Changing session definition to %s. Restarting session for the change to apply." ), *mCurrentSessionDefinition->GetName() );
	FString SaveName;
	GameMode->GetRestartSessionSaveName( SaveName );

	// Runs once the save is done: the restart consists of loading the file just written. The name
	// is captured by value, since this function may have returned by then.
	const auto LoadAfterSuccess = [ this, SaveName ]( bool success, const FText&, void* )
	{
		// The world is fetched again, because it may have changed while the save was written. If
		// saving or reading the header fails, nothing is loaded and the present session goes on.
		UWorld* const World = GetGameInstance()->GetWorld();
		UKRSaveSystem* const SaveSystem = success && World ? UKRSaveSystem::Get( World ) : nullptr;
		if( FSaveHeader Header; SaveSystem && SaveSystem->LoadSaveGameHeaderSync( SaveName, Header ) )
		{
			SaveSystem->LoadSaveFile( Header, FLoadSaveFileParameters(), World->GetFirstPlayerController() );
		}
	};
	// The weak lambda is skipped if this subsystem is gone before the save completes.
	GameMode->GetSaveSession()->SaveGame( SaveName, FOnSaveWorldComplete::CreateWeakLambda( this, LoadAfterSuccess ), nullptr );
}

void UKRSessionSettings::ApplyProfileToRunningSession() const
{
	const UKRSessionInformationModel* const Model = GetGameInstance()->GetSubsystem<UKRSessionGameSubsystem>()->GetSessionInformationModel();
	// The information model exists only after a migration has set up a session, so there may be
	// nothing to apply the profile to.
	if( IsValid( Model ) && IsValid( Model->GetOnlineSessionInfo() ) )
	{
		// Looks up the name that ApplySettingsModel has just stored, which also replaces a name
		// unknown to the definition by its default.
		const FName Profile = GetCurrentProfileForSessionDefinition( mActiveSessionDefinition );
		UE_LOG( LogFactory, Log, TEXT( "Changing session profile to %s" ), *Profile.ToString() );
		Model->GetOnlineSessionInfo()->ApplyProfile( Profile );
	}
}
