/*
 * Holds the session definition, profile and name that a player is choosing, next to the values in
 * force, until UKRSessionSettings applies them. Delegates of the settings and of the game state
 * keep the values in force up to date. Reset returns to the default definition, which follows the
 * active definition in a running game and the current one otherwise. The setters also announce the
 * computed fields, because bindings to those would not notice that a value beneath them has
 * changed.
 */
#include "Online/KRSessionSettingsModel.h"

#include "KRGameMode.h"
#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSessionSettingsModel )

void UKRSessionSettingsModel::Initialize( UKRSessionSettings* settings, AKRGameMode* gameMode )
{
	mSessionSettings = settings;
	// Has to be known before the two handlers below run, since it decides which of them sets the
	// default definition.
	UE_MVVM_SET_PROPERTY_VALUE( mInGameSettingsModel, IsValid( gameMode ) );
	OnActiveSessionDefinitionChanged( settings->GetActiveSessionDefinition() );
	OnCurrentSessionDefinitionChanged( settings->GetCurrentSessionDefinition() );
	// The handlers have just filled in the default, so the model opens with that definition and
	// its profile.
	SetSessionDefinition( mDefaultSessionDefinition );

	if( AKRGameState* const GameState = mInGameSettingsModel ? gameMode->GetGameState<AKRGameState>() : nullptr )
	{
		// The delegate reports later changes alone, so the present name is fetched once by hand.
		SetCurrentSessionName( gameMode->GetSaveSessionName() );
		GameState->OnSessionNameChanged.AddDynamic( this, &UKRSessionSettingsModel::SetCurrentSessionName );
	}
	using FDelegate = FOnSessionDefinitionChanged::FDelegate;
	settings->AddOnActiveSessionDefinitionChangedDelegate( FDelegate::CreateUObject( this, &UKRSessionSettingsModel::OnActiveSessionDefinitionChanged ) );
	settings->AddOnCurrentSessionDefinitionChangedDelegate( FDelegate::CreateUObject( this, &UKRSessionSettingsModel::OnCurrentSessionDefinitionChanged ) );
}

void UKRSessionSettingsModel::OnActiveSessionDefinitionChanged( USessionDefinition* definition )
{
	UE_MVVM_SET_PROPERTY_VALUE( mActiveSessionDefinition, definition );
	// The macro returns true if the value has changed. Outside a game the first operand stops the
	// assignment, and the default stays with the current definition.
	if( mInGameSettingsModel && UE_MVVM_SET_PROPERTY_VALUE( mDefaultSessionDefinition, definition ) )
	{
		UE_MVVM_BROADCAST_FIELD_VALUE_CHANGED( HasPendingSessionDefinition );
		UE_MVVM_BROADCAST_FIELD_VALUE_CHANGED( RequiresSessionRestart );
	}
}

void UKRSessionSettingsModel::OnCurrentSessionDefinitionChanged( USessionDefinition* definition )
{
	UE_MVVM_SET_PROPERTY_VALUE( mCurrentSessionDefinition, definition );
	// The mirror image of the handler above: for a given model just one of the two moves the
	// default.
	if( !mInGameSettingsModel && UE_MVVM_SET_PROPERTY_VALUE( mDefaultSessionDefinition, definition ) )
	{
		UE_MVVM_BROADCAST_FIELD_VALUE_CHANGED( HasPendingSessionDefinition );
	}
}

FSessionSettingsProfile UKRSessionSettingsModel::FindCurrentProfile() const
{
	FSessionSettingsProfile Profile;
	if( IsValid( mSessionDefinition ) )
	{
		// Without a valid definition the profile stays as constructed.
		mSessionDefinition->GetProfile( mSessionSettings->GetCurrentProfileForSessionDefinition( mSessionDefinition ), Profile );
	}
	return Profile;
}

void UKRSessionSettingsModel::SetSessionDefinition( USessionDefinition* definition )
{
	if( UE_MVVM_SET_PROPERTY_VALUE( mSessionDefinition, definition ) )
	{
		// A profile belongs to its definition, so a new definition discards the chosen profile and
		// brings the one last used with it, or its default.
		mSessionSettingsProfile = FindCurrentProfile();
		UE_MVVM_BROADCAST_FIELD_VALUE_CHANGED( mSessionSettingsProfile );
		UE_MVVM_BROADCAST_FIELD_VALUE_CHANGED( HasPendingSessionDefinition );
		UE_MVVM_BROADCAST_FIELD_VALUE_CHANGED( RequiresSessionRestart );
	}
}

void UKRSessionSettingsModel::SetSessionProfile( const FSessionProfilePath& path )
{
	// A path that leads to another definition is ignored, so the definition has to be chosen
	// before the profile.
	if( mSessionSettings->SessionDefinitionFromProfilePath( path ) == mSessionDefinition )
	{
		SetPendingProfile( mSessionSettings->SessionProfileFromProfilePath( path ) );
	}
}

void UKRSessionSettingsModel::SetPendingProfile( const FSessionSettingsProfile& profile )
{
	// Profiles are told apart by name alone.
	if( profile.ProfileName != mSessionSettingsProfile.ProfileName )
	{
		mSessionSettingsProfile = profile;
		UE_MVVM_BROADCAST_FIELD_VALUE_CHANGED( mSessionSettingsProfile );
		UE_MVVM_BROADCAST_FIELD_VALUE_CHANGED( HasPendingSessionProfile );
	}
}

void UKRSessionSettingsModel::SetSessionName( const FString& sessionName )
{
	if( UE_MVVM_SET_PROPERTY_VALUE( mSessionName, sessionName ) )
	{
		UE_MVVM_BROADCAST_FIELD_VALUE_CHANGED( HasPendingSessionName );
	}
}

void UKRSessionSettingsModel::SetCurrentSessionName( const FString& sessionName )
{
	if( UE_MVVM_SET_PROPERTY_VALUE( mCurrentSessionName, sessionName ) )
	{
		UE_MVVM_BROADCAST_FIELD_VALUE_CHANGED( HasPendingSessionName );
	}
}

void UKRSessionSettingsModel::Reset()
{
	SetSessionDefinition( mDefaultSessionDefinition );
	// SetSessionDefinition reloads the profile only if the definition changes, so a profile chosen
	// within the default definition has to be reset separately.
	SetPendingProfile( FindCurrentProfile() );
	SetSessionName( FString() );
}

bool UKRSessionSettingsModel::HasPendingSessionProfile() const
{
	// If "A" was last used with the chosen definition and "B" is selected now, a profile is
	// pending. ApplySettingsModel ends that by storing "B" as the last used one.
	return mSessionSettings->GetCurrentProfileForSessionDefinition( mSessionDefinition ) != mSessionSettingsProfile.ProfileName;
}
