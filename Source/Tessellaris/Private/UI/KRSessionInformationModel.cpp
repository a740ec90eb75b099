/*
 * Holds the facts shown about a session and fills them from one of two sources. With a game state,
 * InitializeState reads the running game and subscribes to its changes; the setters then store a
 * value and publish it as a session attribute, which takes effect on the authority alone. Without
 * a game state, the session is foreign, and RebuildRows reads its attributes back into the same
 * fields. Attributes carry a bool, an int64 or a string, so the writing helpers, GetAttributeType
 * and ReadForeignAttributes must agree on the type of each key.
 */
#include "UI/KRSessionInformationModel.h"

#include "Blueprint/UserWidget.h"
#include "CommonUserSubsystem.h"
#include "Engine/GameInstance.h"
#include "GameFramework/PlayerController.h"
#include "KRGameState.h"
#include "KRWhenReady.h"
#include "LocalUserInfo.h"
#include "Misc/App.h"
#include "Online/KROnlineIntegrationSettings.h"
#include "Online/KRSessionAttributeTags.h"
#include "Online/KRUnixTime.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRGamePhase.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRSchematic.h"
#include "Progression/KRSchematicManager.h"
#include "Save/KRSaveHeader.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSessionInformationModel )

namespace
{
	namespace Attributes = KRSessionAttributeTags;

	FCustomOnlineSessionSetting MakeAttribute( const FGameplayTag& key, const UE::Online::FSchemaVariant& value ) { return { key.GetTagName(), value }; }

	FCustomOnlineSessionSetting MakePhaseAttribute( const UKRGamePhase* phase )
	{
		// No phase is published as an empty string, which replaces an earlier phase and which
		// LoadNamedObject reads back as null.
		return MakeAttribute( Attributes::CurrentGamePhase, IsValid( phase ) ? phase->GetPathName() : FString() );
	}

	FCustomOnlineSessionSetting MakeSchematicAttribute( const UClass* schematic )
	{
		// Publishes the path of the class itself, because the reader loads it and casts it to
		// UClass.
		return MakeAttribute( Attributes::ActiveSchematic, schematic ? FTopLevelAssetPath( schematic ).ToString() : FString() );
	}

	TArray<FCustomOnlineSessionSetting> MakeStateAttributes( FTimespan playDuration, FDateTime timestamp, EFactorySessionState state )
	{
		// The three belong together: the duration held at the moment of the timestamp. The
		// duration is in ticks of 100 nanoseconds, so 90 seconds are 900000000, while the
		// timestamp is in whole Unix seconds.
		return { MakeAttribute( Attributes::PlayDuration, playDuration.GetTicks() ),
			MakeAttribute( Attributes::LastDurationUpdateTimestamp, timestamp.ToUnixTimestamp() ), MakeAttribute( Attributes::SessionState, int64( state ) ) };
	}

	TArray<FCustomOnlineSessionSetting> MakeInitialAttributes( FTimespan playDuration, const FString& sessionName, bool isCreativeModeEnabled )
	{
		// No game is running yet, so the state is Loading. InitializeState later publishes
		// Running, along with the phase, the schematic and the number of members, which are absent
		// here.
		TArray<FCustomOnlineSessionSetting> Initial = MakeStateAttributes( playDuration, FDateTime::UtcNow(), EFactorySessionState::Loading );
		Initial.Add( MakeAttribute( Attributes::IsCreativeModeEnabled, isCreativeModeEnabled ) );
		Initial.Add( MakeAttribute( Attributes::SaveSessionName, sessionName ) );
		Initial.Add( MakeAttribute( Attributes::BuildVersion, FApp::GetBuildVersion() ) );
		return Initial;
	}

	UE::Online::ESchemaAttributeType GetAttributeType( const FGameplayTag& key )
	{
		if( key == Attributes::IsCreativeModeEnabled )
		{
			return UE::Online::ESchemaAttributeType::Bool;
		}
		const bool IsInteger = key == Attributes::PlayDuration || key == Attributes::LastDurationUpdateTimestamp || key == Attributes::SessionState
			|| key == Attributes::NumSessionMembers;
		// An unlisted key counts as a string. A new bool or integer attribute must be entered in
		// this function, or IsUsableAttribute rejects its values.
		return IsInteger ? UE::Online::ESchemaAttributeType::Int64 : UE::Online::ESchemaAttributeType::String;
	}

	/** Returns whether a value has the type of its attribute and, if it is a time, fits into the calendar. */
	bool IsUsableAttribute( const FGameplayTag& key, const UE::Online::FSchemaVariant& value )
	{
		// Comes first because the getters below expect a value of the matching type.
		if( value.GetType() != GetAttributeType( key ) )
		{
			return false;
		}
		if( key == Attributes::PlayDuration )
		{
			// Rejects negative durations and those longer than the whole calendar.
			return value.GetInt64() >= 0 && value.GetInt64() <= FDateTime::MaxValue().GetTicks();
		}
		// Other keys pass on their type alone. A timestamp must also convert to a date, which
		// ReadForeignAttributes relies on when it calls FromUnixTimestamp.
		return key != Attributes::LastDurationUpdateTimestamp || KRDateFromUnixSeconds( value.GetInt64() ).IsSet();
	}

	/** Reads the attributes of a foreign session. An attribute that is not usable counts as missing. */
	struct FAttributeReader
	{
		// An absent attribute, a wrong type and a time out of range give the same empty result, so
		// callers need a single fallback.
		TOptional<UE::Online::FSchemaVariant> Find( const FGameplayTag& key ) const
		{
			FCustomOnlineSessionSetting Setting;
			if( !Session.GetCustomSetting( key.GetTagName(), Setting ) || !IsUsableAttribute( key, Setting.Value ) )
			{
				return {};
			}
			return Setting.Value;
		}

		// The getter must suit the type that GetAttributeType gives the key. The fallback is
		// wrapped in a variant too, so both cases end in the same getter.
		bool GetBool( const FGameplayTag& key, bool ifMissing ) const { return Find( key ).Get( ifMissing ).GetBoolean(); }
		int64 GetInteger( const FGameplayTag& key, int64 ifMissing ) const { return Find( key ).Get( ifMissing ).GetInt64(); }
		FString GetString( const FGameplayTag& key, const FString& ifMissing ) const { return Find( key ).Get( ifMissing ).GetString(); }

		/** Loads the object that an attribute names. Returns null if there is none. */
		UObject* LoadNamedObject( const FGameplayTag& key ) const
		{
			const FString Path = GetString( key, FString() );
			// The path comes from another machine and becomes an FName, which cannot hold
			// NAME_SIZE characters or more. Such a path counts as naming nothing. TryLoad blocks
			// until the object is loaded.
			return Path.IsEmpty() || Path.Len() >= NAME_SIZE ? nullptr : FSoftObjectPath( Path ).TryLoad();
		}

		// Held by reference, so a reader must not outlive the session; the uses below are local to
		// one call.
		const USessionInformation& Session;
	};

	/** Returns null for a class that is not a schematic. */
	UClass* AsSchematicClass( UClass* candidate ) { return candidate && candidate->IsChildOf( UKRSchematic::StaticClass() ) ? candidate : nullptr; }
}

TArray<FCustomOnlineSessionSetting> UKRSessionInformationModel::GetInitialSessionSettingsFromSaveHeader( const FSaveHeader& header )
{
	return MakeInitialAttributes( FTimespan::FromSeconds( header.PlayDurationSeconds ), header.SessionName, header.IsCreativeModeEnabled );
}

TArray<FCustomOnlineSessionSetting> UKRSessionInformationModel::GetInitialSessionSettingsForNewGame( const FString& sessionName, bool isCreativeModeEnabled )
{
	return MakeInitialAttributes( FTimespan(), sessionName, isCreativeModeEnabled );
}

void UKRSessionInformationModel::SetOnlineSessionInfo( USessionInformation* info )
{
	// Changes within the same session arrive through the delegates, so there is nothing to redo.
	if( info == mOnlineSessionInfo )
	{
		return;
	}
	// The handles belong to the old session and must be removed before the property and the
	// handles are overwritten. Otherwise the old session would go on calling this model.
	if( IsValid( mOnlineSessionInfo ) )
	{
		mOnlineSessionInfo->RemoveOnSessionAttributesAddedDelegate( mAttributesAddedHandle );
		mOnlineSessionInfo->RemoveOnSessionAttributesRemovedDelegate( mAttributesRemovedHandle );
		mOnlineSessionInfo->RemoveOnSessionAttributesUpdatedDelegate( mAttributesUpdatedHandle );
	}
	UE_MVVM_SET_PROPERTY_VALUE( mOnlineSessionInfo, info );
	// Runs for null as well, so that rows chosen for the previous session do not remain.
	RebuildRows();
	if( IsValid( info ) )
	{
		// Added, removed and updated attributes share one handler, but each list of delegates
		// needs its own handle for removal.
		const auto OnChanged = USessionInformation::FOnAttributesChanged::FDelegate::CreateUObject(
			this, &UKRSessionInformationModel::OnSessionAttributesChanged );
		mAttributesAddedHandle = info->AddOnSessionAttributesAddedDelegate( OnChanged );
		mAttributesRemovedHandle = info->AddOnSessionAttributesRemovedDelegate( OnChanged );
		mAttributesUpdatedHandle = info->AddOnSessionAttributesUpdatedDelegate( OnChanged );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The running session

void UKRSessionInformationModel::InitializeState( APlayerController* playerController, AKRGameState* gameState )
{
	// Without a game state the rows come from the online session, if one is set.
	if( !IsValid( gameState ) )
	{
		RebuildRows();
		return;
	}
	mFirstLocalPlayerController = playerController;
	mGameState = gameState;
	gameState->OnSessionNameChanged.AddUniqueDynamic( this, &UKRSessionInformationModel::SetSessionName );
	gameState->mOnCreativeModeEnabledChanged.AddUObject( this, &UKRSessionInformationModel::SetCreativeModeEnabled );
	// The authority and a client whose subsystems are valid can read the managers now. Another
	// client waits for the callback.
	if( gameState->HasAuthority() || gameState->AreClientSubsystemsValid() )
	{
		InitializeStateFromSubsystems();
	}
	else
	{
		UKRWhenReady::Call( this, [ this ]( UKRWhenReady::FAllSubsystems ) { ReadyToReadFromSubsystems(); } );
		// Until the callback runs, the schematic and the phase are unknown. Null keeps those of an
		// earlier game from showing.
		UE_MVVM_SET_PROPERTY_VALUE( mActiveSchematic, nullptr );
		UE_MVVM_SET_PROPERTY_VALUE( mCurrentGamePhase, nullptr );
	}

	UE_MVVM_SET_PROPERTY_VALUE( mIsCreativeModeEnabled, gameState->IsCreativeModeEnabled() );
	UE_MVVM_SET_PROPERTY_VALUE( mVersionString, FApp::GetBuildVersion() );
	UE_MVVM_SET_PROPERTY_VALUE( mNumSessionMembers, gameState->PlayerArray.Num() );
	UE_MVVM_SET_PROPERTY_VALUE( mSessionName, gameState->GetSessionName() );
	// Taken next to each other, so that the duration and its timestamp describe the same moment.
	UE_MVVM_SET_PROPERTY_VALUE( mLastUpdateUTCTimestamp, FDateTime::UtcNow() );
	UE_MVVM_SET_PROPERTY_VALUE( mLastUpdateDuration, FTimespan::FromSeconds( gameState->GetTotalPlayDuration() ) );
	UE_MVVM_SET_PROPERTY_VALUE( mSessionState, EFactorySessionState::Running );

	// Collects nine attributes for one update of the session, where going through the setters
	// would send one after another.
	TArray<FCustomOnlineSessionSetting> All = { MakeAttribute( Attributes::IsCreativeModeEnabled, mIsCreativeModeEnabled ),
		MakeAttribute( Attributes::BuildVersion, mVersionString ), MakeAttribute( Attributes::NumSessionMembers, int64( mNumSessionMembers ) ) };
	All.Append( MakeStateAttributes( mLastUpdateDuration, mLastUpdateUTCTimestamp, mSessionState ) );
	All.Add( MakeSchematicAttribute( mActiveSchematic ) );
	All.Add( MakePhaseAttribute( mCurrentGamePhase ) );
	All.Add( MakeAttribute( Attributes::SaveSessionName, mSessionName ) );
	Publish( All );
	RebuildRows();
}

void UKRSessionInformationModel::ReadyToReadFromSubsystems() { InitializeStateFromSubsystems(); }

void UKRSessionInformationModel::InitializeStateFromSubsystems()
{
	// The deferred call may come after the game state has gone; both blocks are skipped then.
	// Values are set here without publishing, because InitializeState publishes them after a
	// direct call, and a deferred call happens on a client, where Publish sends nothing.
	if( AKRSchematicManager* const Schematics = mGameState.IsValid() ? mGameState->GetSchematicManager() : nullptr )
	{
		Schematics->mOnActiveSchematicChanged.AddUniqueDynamic( this, &UKRSessionInformationModel::SetActiveSchematic );
		UE_MVVM_SET_PROPERTY_VALUE( mActiveSchematic, AsSchematicClass( Schematics->GetActiveSchematic() ) );
	}
	if( AKRGamePhaseManager* const Phases = mGameState.IsValid() ? mGameState->GetGamePhaseManager() : nullptr )
	{
		Phases->mOnCurrentGamePhaseUpdated.AddUniqueDynamic( this, &UKRSessionInformationModel::SetCurrentGamePhase );
		UE_MVVM_SET_PROPERTY_VALUE( mCurrentGamePhase, Phases->GetCurrentGamePhase() );
	}
}

void UKRSessionInformationModel::Publish( const TArray<FCustomOnlineSessionSetting>& attributes ) const
{
	// Clients keep their values for display; the authority alone writes to the online session.
	if( mGameState.IsValid() && mGameState->HasAuthority() && IsValid( mOnlineSessionInfo ) )
	{
		mOnlineSessionInfo->UpdateCustomSettings( mFirstLocalPlayerController.Get(), attributes );
	}
}

void UKRSessionInformationModel::SetSessionName( const FString& sessionName )
{
	UE_MVVM_SET_PROPERTY_VALUE( mSessionName, sessionName );
	Publish( { MakeAttribute( Attributes::SaveSessionName, sessionName ) } );
}

void UKRSessionInformationModel::SetCreativeModeEnabled( bool isEnabled )
{
	UE_MVVM_SET_PROPERTY_VALUE( mIsCreativeModeEnabled, isEnabled );
	Publish( { MakeAttribute( Attributes::IsCreativeModeEnabled, isEnabled ) } );
}

void UKRSessionInformationModel::SetCurrentGamePhase( UKRGamePhase* gamePhase )
{
	UE_MVVM_SET_PROPERTY_VALUE( mCurrentGamePhase, gamePhase );
	Publish( { MakePhaseAttribute( gamePhase ) } );
}

void UKRSessionInformationModel::SetActiveSchematic( TSubclassOf<UKRSchematic> schematic )
{
	UE_MVVM_SET_PROPERTY_VALUE( mActiveSchematic, AsSchematicClass( schematic ) );
	// Publishes the stored class and not the argument, so a class that is no schematic goes out as
	// an empty string.
	Publish( { MakeSchematicAttribute( mActiveSchematic ) } );
}

void UKRSessionInformationModel::SetSessionState( EFactorySessionState state, FTimespan playDuration )
{
	UE_MVVM_SET_PROPERTY_VALUE( mLastUpdateUTCTimestamp, FDateTime::UtcNow() );
	UE_MVVM_SET_PROPERTY_VALUE( mLastUpdateDuration, playDuration );
	UE_MVVM_SET_PROPERTY_VALUE( mSessionState, state );
	// Uses the stored timestamp instead of asking the clock again, so the published time equals
	// the displayed one.
	Publish( MakeStateAttributes( playDuration, mLastUpdateUTCTimestamp, state ) );
}

void UKRSessionInformationModel::SetNumSessionMembers( int32 numMembers )
{
	UE_MVVM_SET_PROPERTY_VALUE( mNumSessionMembers, numMembers );
	// GetAttributeType expects Int64 for this key, so the int32 is widened before it goes into the
	// variant.
	Publish( { MakeAttribute( Attributes::NumSessionMembers, int64( numMembers ) ) } );
}

USessionInformation* UKRSessionInformationModel::FindSessionForMember( const AKRPlayerState* player ) const
{
	// A standalone game has no online session to join, and the session interface used here needs a
	// player with an Online Services id.
	if( !IsValid( player ) || player->GetNetMode() == NM_Standalone || !player->GetUniqueId().IsV2() )
	{
		return nullptr;
	}
	const UGameInstance* const GameInstance = player->GetGameInstance();
	const ULocalUserInfo* const User = GameInstance->GetSubsystem<UCommonUserSubsystem>()->GetUserInfoForLocalPlayer( GameInstance->GetFirstGamePlayer() );
	// This is the game session of the first local user, not one looked up for the given player.
	return IsValid( User ) && IsValid( User->GetGameSession() ) ? User->GetGameSession() : nullptr;
}

void UKRSessionInformationModel::AddPlayerToSession( AKRPlayerState* player )
{
	// Counts the player even if no session is found. InitializeState sets the starting number, so
	// a game with 3 players goes to 4 here.
	SetNumSessionMembers( mNumSessionMembers + 1 );
	if( USessionInformation* const Session = FindSessionForMember( player ) )
	{
		Session->AddSessionMember( player );
	}
}

void UKRSessionInformationModel::RemovePlayerFromSession( AKRPlayerState* player )
{
	// Mirrors AddPlayerToSession: the count drops whether or not there is a session to leave.
	SetNumSessionMembers( mNumSessionMembers - 1 );
	if( USessionInformation* const Session = FindSessionForMember( player ) )
	{
		Session->RemoveSessionMember( player );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Rows and foreign sessions

void UKRSessionInformationModel::RebuildRows()
{
	RefillList(
		[ this ]
		{
			AddAttributeRows();
			// A running game is its own source. Reading the attributes back would overwrite its
			// values with what was last published.
			if( !mGameState.IsValid() && IsValid( mOnlineSessionInfo ) )
			{
				ReadForeignAttributes();
			}
		} );
}

void UKRSessionInformationModel::AddAttributeRows()
{
	const bool IsForeign = !mGameState.IsValid() && IsValid( mOnlineSessionInfo );
	const UDataTable* const Table = UKROnlineIntegrationSettings::Get()->GetReadOnlySessionInfoRowDescTable();
	for( const FReadOnlySessionInfoRowDesc* const Row : GetTableRows<FReadOnlySessionInfoRowDesc>( Table ) )
	{
		// A foreign session shows a row if the row names no attribute or if that attribute is
		// usable. For example, a session whose PlayDuration is negative lacks the row for it. In a
		// running game every row of the table is shown.
		if( !IsForeign || !Row->SessionAttribute.IsValid() || FAttributeReader{ *mOnlineSessionInfo }.Find( Row->SessionAttribute ).IsSet() )
		{
			// Rows with a widget share this model as their item; a row without one gets null.
			AddListEntry( Row->WidgetClass, Row->WidgetClass.IsNull() ? nullptr : this );
		}
	}
}

void UKRSessionInformationModel::ReadForeignAttributes()
{
	const FAttributeReader Reader{ *mOnlineSessionInfo };
	// The current value serves as the fallback, so a missing attribute leaves the property as it
	// is.
	UE_MVVM_SET_PROPERTY_VALUE( mIsCreativeModeEnabled, Reader.GetBool( Attributes::IsCreativeModeEnabled, mIsCreativeModeEnabled ) );
	UE_MVVM_SET_PROPERTY_VALUE( mVersionString, Reader.GetString( Attributes::BuildVersion, mVersionString ) );
	UE_MVVM_SET_PROPERTY_VALUE( mLastUpdateDuration, FTimespan( Reader.GetInteger( Attributes::PlayDuration, mLastUpdateDuration.GetTicks() ) ) );
	// Set only if present and valid, since the conversion accepts no seconds outside the calendar.
	if( const TOptional<UE::Online::FSchemaVariant> Seconds = Reader.Find( Attributes::LastDurationUpdateTimestamp ); Seconds.IsSet() )
	{
		UE_MVVM_SET_PROPERTY_VALUE( mLastUpdateUTCTimestamp, FDateTime::FromUnixTimestamp( Seconds->GetInt64() ) );
	}
	UE_MVVM_SET_PROPERTY_VALUE( mSessionState, EFactorySessionState( uint8( Reader.GetInteger( Attributes::SessionState, int64( mSessionState ) ) ) ) );
	UE_MVVM_SET_PROPERTY_VALUE( mNumSessionMembers, int32( Reader.GetInteger( Attributes::NumSessionMembers, mNumSessionMembers ) ) );
	// Unlike the values above, the phase and the schematic have no fallback: a missing or
	// unloadable one becomes null. The casts also turn an object of another type into null.
	UE_MVVM_SET_PROPERTY_VALUE( mCurrentGamePhase, Cast<UKRGamePhase>( Reader.LoadNamedObject( Attributes::CurrentGamePhase ) ) );
	UE_MVVM_SET_PROPERTY_VALUE( mActiveSchematic, AsSchematicClass( Cast<UClass>( Reader.LoadNamedObject( Attributes::ActiveSchematic ) ) ) );
	UE_MVVM_SET_PROPERTY_VALUE( mSessionName, Reader.GetString( Attributes::SaveSessionName, mSessionName ) );
}
