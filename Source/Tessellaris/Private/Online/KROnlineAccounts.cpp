/*
 * Keeps account ids in the platform's store of named values so that they outlast a run. The last
 * login id lives under a generic key shared by all builds and under one key per store, with a copy
 * cached in memory. The last used account is kept apart from that, per platform backend, as the
 * hex text of its registry bytes. Smaller helpers recognise ids by their form, parse hex and read
 * a session id from presence data.
 */
#include "Online/KROnlineAccounts.h"

#include "Algo/AllOf.h"
#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "GenericPlatform/GenericPlatformMisc.h"
#include "Interfaces/OnlinePresenceInterface.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "LauncherInfo.h"
#include "Misc/ConfigCacheIni.h"
#include "OnlineIntegrationBackend.h"
#include "OnlineIntegrationSubsystem.h"

namespace
{
	constexpr const TCHAR* AccountStoreId = TEXT( "Amber Groove Studios" );
	constexpr const TCHAR* AccountStoreSection = TEXT( "Tessellaris" );
	constexpr const TCHAR* GenericLoginKey = TEXT( "LastLoginId" );

	/** Where the builds of one store keep the last login id. */
	struct FStoreLogin
	{
		FString Key;
		// The generic key does not say which store's build wrote it, so only the form of the id
		// can tell whether it belongs to this store.
		bool ( *LooksLikeId )( const FString& );
		// Empty until this process first reads or writes the id; after that the stored value is
		// not read again.
		FString CachedId;
	};
	FStoreLogin EpicLogin = { FString( GEpicLauncherId ) + TEXT( "_LastLoginId" ), &KRLooksLikeEpicAccountId, FString() };
	FStoreLogin SteamLogin = { FString( GSteamLauncherId ) + TEXT( "_LastLoginId" ), &KRLooksLikeSteamId, FString() };

	/** Returns null for a build that belongs to no store. */
	FStoreLogin* GetLoginOfThisBuild()
	{
		// The custom config name tells the builds apart: "EGS" and "Steam" have a login entry, any
		// other name has none.
		const FString Variant = FConfigCacheIni::GetCustomConfigString();
		return Variant == TEXT( "EGS" ) ? &EpicLogin : Variant == TEXT( "Steam" ) ? &SteamLogin : nullptr;
	}

	bool ReadAccountValue( const FString& key, FString& out_value )
	{
		return FGenericPlatformMisc::GetStoredValue( AccountStoreId, AccountStoreSection, key, out_value );
	}

	bool WriteAccountValue( const FString& key, const FString& value )
	{
		return FGenericPlatformMisc::SetStoredValue( AccountStoreId, AccountStoreSection, key, value );
	}

	void LogLoginKeyMigration() { UE_LOG( LogGame, Log, TEXT( "EPIC_LASTLOGIN_KEY absent. Migrating old GENERIC_LASTLOGIN_KEY to EPIC_LASTLOGIN_KEY" ) ); }

	// Returns null if the player, its game instance, the integration subsystem or the backend
	// itself is missing.
	const UOnlineIntegrationBackend* FindPlatformBackend( const ULocalPlayer* localPlayer )
	{
		const UGameInstance* const GameInstance = localPlayer ? localPlayer->GetGameInstance() : nullptr;
		const UOnlineIntegrationSubsystem* const Online = GameInstance ? GameInstance->GetSubsystem<UOnlineIntegrationSubsystem>() : nullptr;
		return Online ? Online->GetOnlineIntegrationState()->GetPlatformBackend() : nullptr;
	}

	FString GetLastUsedAccountKey( const UOnlineIntegrationBackend& backend )
	{
		// A backend named Steam, for example, gives "Steam_LastUsedAccountId", so the backends do
		// not overwrite each other's account.
		return FString::Printf( TEXT( "%s_LastUsedAccountId" ), *backend.BackendName.ToString() );
	}

	bool IsDecimalDigit( TCHAR character ) { return character >= TEXT( '0' ) && character <= TEXT( '9' ); }
	bool IsLowerHexDigit( TCHAR character ) { return IsDecimalDigit( character ) || ( character >= TEXT( 'a' ) && character <= TEXT( 'f' ) ); }
}

// Judges the form alone: exactly 32 characters, digits or lowercase a to f. A Steam id has 17
// digits, so no text can pass both tests, and an id under the generic key is never claimed by both
// stores.
bool KRLooksLikeEpicAccountId( const FString& text ) { return text.Len() == 32 && Algo::AllOf( text, &IsLowerHexDigit ); }

bool KRLooksLikeSteamId( const FString& text ) { return text.Len() == 17 && Algo::AllOf( text, &IsDecimalDigit ); }

// Stores the id under the generic key and, for a store build, under that store's key and in the
// cache. Say a Steam build finds an Epic id under the generic key and nothing under the Epic key:
// the old id is first copied to the Epic key, and only then does the new id replace it. An Epic
// key that already exists is left alone.
void KRMigrateLastLoginKey( const FString& loginId )
{
	FStoreLogin* const Login = GetLoginOfThisBuild();
	// The generic key is about to be overwritten, and may hold the only copy of the other store's id.
	if( FString OldId;
		Login == &SteamLogin && !ReadAccountValue( EpicLogin.Key, OldId ) && ReadAccountValue( GenericLoginKey, OldId ) && KRLooksLikeEpicAccountId( OldId ) )
	{
		LogLoginKeyMigration();
		WriteAccountValue( EpicLogin.Key, OldId );
	}
	if( Login )
	{
		Login->CachedId = loginId;
		WriteAccountValue( Login->Key, loginId );
	}
	WriteAccountValue( GenericLoginKey, loginId );
}

// Returns true only in a store build that has an id, which comes from the cache, the store's own
// key or the generic key, in that order.
bool KRGetLastLoginAccountId( FString& out_accountId )
{
	FStoreLogin* const Login = GetLoginOfThisBuild();
	if( !Login )
	{
		out_accountId.Reset();
		ReadAccountValue( GenericLoginKey, out_accountId );
		return false;
	}
	if( Login->CachedId.IsEmpty() )
	{
		if( ReadAccountValue( Login->Key, Login->CachedId ) )
		{
			WriteAccountValue( GenericLoginKey, Login->CachedId );
		}
		else if( FString GenericId; ReadAccountValue( GenericLoginKey, GenericId ) && Login->LooksLikeId( GenericId ) )
		{
			if( Login == &EpicLogin )
			{
				LogLoginKeyMigration();
			}
			// Also fills CachedId, which the end of this function returns.
			KRMigrateLastLoginKey( GenericId );
		}
		else
		{
			// Neither key holds an id of this store. An Epic build that finds only a 17-digit
			// Steam id under the generic key ends here, and out_accountId is not touched.
			return false;
		}
	}
	out_accountId = Login->CachedId;
	return true;
}

// The account should belong to the service of the player's platform backend, because
// KRReadLastUsedAccountId assumes that service when it rebuilds the id.
void KRStoreLastUsedAccountId( const UE::Online::FAccountId& accountId, const ULocalPlayer* localPlayer )
{
	const UOnlineIntegrationBackend* const Backend = FindPlatformBackend( localPlayer );
	if( !Backend )
	{
		UE_LOG( LogGame, Error, TEXT( "Failed to persist the last used account since online integration has no platform backend defined." ) );
		return;
	}
	// The store takes strings, so the binary id is written as hex, which KRParseHexBytes turns
	// back into bytes.
	const TArray<uint8> Bytes = UE::Online::FOnlineIdRegistryRegistry::Get().ToReplicationData( accountId );
	if( !WriteAccountValue( GetLastUsedAccountKey( *Backend ), BytesToHexLower( Bytes.GetData(), Bytes.Num() ) ) )
	{
		UE_LOG( LogGame, Error, TEXT( "Failed to persist the last used account id for platform %s" ), *FConfigCacheIni::GetCustomConfigString() );
	}
}

UE::Online::FAccountId KRReadLastUsedAccountId( const ULocalPlayer* localPlayer )
{
	const UOnlineIntegrationBackend* const Backend = FindPlatformBackend( localPlayer );
	if( !Backend )
	{
		UE_LOG( LogGame, Error, TEXT( "Failed to retrieve the last used account id since online integration has no platform backend defined." ) );
		return {};
	}
	FString Text;
	// A first run with nothing stored yet ends here too, and the caller gets an invalid default
	// id.
	if( !ReadAccountValue( GetLastUsedAccountKey( *Backend ), Text ) )
	{
		UE_LOG( LogGame, Error, TEXT( "Failed to retrieve the last used account id for platform %s" ), *Backend->BackendName.ToString() );
		return {};
	}
	// The service is not part of the stored value and is supplied by the backend. The key carries
	// the backend's name, so the bytes and the service belong together.
	return UE::Online::FOnlineIdRegistryRegistry::Get().ToAccountId( Backend->OnlineServicesType, KRParseHexBytes( Text ) );
}

TArray<uint8> KRParseHexBytes( const FString& text )
{
	TArray<uint8> Bytes;
	// The whole text is checked before anything is converted, so the result is complete or empty.
	// "0aff" gives the two bytes 10 and 255, while "0af" and "0x1f" give none.
	if( text.Len() % 2 == 0 && Algo::AllOf( text, &CheckTCharIsHex ) )
	{
		Bytes.SetNumZeroed( text.Len() / 2 );
		HexToBytes( text, Bytes.GetData() );
	}
	return Bytes;
}

bool FEOSAccountHelpers::GetQvtEosSessionIdFromPresence( const FOnlineUserPresence& presence, FString& out_sessionId )
{
	const UE::Online::FSchemaVariant* const Value = presence.Status.Properties.Find( KRPresenceSessionIdKey );
	// A value of another type counts as missing, since it cannot be read as a string. On false
	// out_sessionId keeps its old content.
	if( !Value || Value->GetType() != UE::Online::ESchemaAttributeType::String )
	{
		return false;
	}
	out_sessionId = Value->GetString();
	return true;
}

bool FEOSAccountHelpers::GetQvtEosSessionIdFromPresence( const TSharedPtr<FOnlineUserPresence>& presence, FString& out_sessionId )
{
	// A null pointer gives false before it could be dereferenced.
	return presence && GetQvtEosSessionIdFromPresence( *presence, out_sessionId );
}

void FEOSAccountHelpers::ConnectLinkAccountToExistingEOSAccount( const FUniqueNetIdRepl& user, const FOnEosAccountConnectionComplete& onComplete )
{
	onComplete.ExecuteIfBound( EEosAccountConnectionResult::Error, nullptr );
}

void FEOSAccountHelpers::CreateNewAccountConnection( const FUniqueNetIdRepl& user, const FOnEosAccountConnectionComplete& onComplete )
{
	onComplete.ExecuteIfBound( EEosAccountConnectionResult::Error, nullptr );
}
