#pragma once

#include "Online/CoreOnline.h"

class ULocalPlayer;
struct FOnlineUserPresence;
struct FUniqueNetIdRepl;

/** Returns whether a text is 32 lower-case hexadecimal digits. */
TESSELLARIS_API bool KRLooksLikeEpicAccountId( const FString& text );
/** Returns whether a text is 17 decimal digits. */
TESSELLARIS_API bool KRLooksLikeSteamId( const FString& text );

/** Stores the id of the account that has logged in, under the key of this build's store and under the key that all stores share. */
TESSELLARIS_API void KRMigrateLastLoginKey( const FString& loginId );
/** Gets the id of the account last used on this machine. Only store builds return true; other builds keep all saves in one folder. */
TESSELLARIS_API bool KRGetLastLoginAccountId( FString& out_accountId );

/** Stores the account that the player has used at the platform's service. Logs an error on failure. */
TESSELLARIS_API void KRStoreLastUsedAccountId( const UE::Online::FAccountId& accountId, const ULocalPlayer* localPlayer );
/** Reads what KRStoreLastUsedAccountId stored. Logs an error and returns an invalid id on failure. */
TESSELLARIS_API UE::Online::FAccountId KRReadLastUsedAccountId( const ULocalPlayer* localPlayer );

/** Returns the bytes of a hexadecimal text, or none if it is not made of pairs of hexadecimal digits. */
TESSELLARIS_API TArray<uint8> KRParseHexBytes( const FString& text );

/** How an attempt to connect an account to the cross-play service has ended. */
enum class EEosAccountConnectionResult : uint8
{
	Success,
	NoConnecedId,
	SuccessButDifferentAccountConnected,
	NoConnecedIdButDifferentAccountConnected,
	Error,
	SignedOutEpicUsingSteam,
	Close,
};

DECLARE_DELEGATE_TwoParams( FOnEosAccountConnectionComplete, EEosAccountConnectionResult, const void* /*continuanceToken*/ );
DECLARE_DELEGATE_OneParam( FOnEosAccountUnlinked, bool /*success*/ );

/** The account functions of the cross-play service. This build has no such service, so every request fails at once and no id is valid. */
struct TESSELLARIS_API FEOSAccountHelpers
{
	/** Gets the id of the session that a presence names. Returns false if the presence has no such text. */
	static bool GetQvtEosSessionIdFromPresence( const FOnlineUserPresence& presence, FString& out_sessionId );
	static bool GetQvtEosSessionIdFromPresence( const TSharedPtr<FOnlineUserPresence>& presence, FString& out_sessionId );

	static void ConnectLinkAccountToExistingEOSAccount( const FUniqueNetIdRepl& user, const FOnEosAccountConnectionComplete& onComplete );
	static void CreateNewAccountConnection( const FUniqueNetIdRepl& user, const FOnEosAccountConnectionComplete& onComplete );
	static void UnlinkAccount( const FUniqueNetIdRepl& user, const FOnEosAccountUnlinked& onComplete ) { onComplete.ExecuteIfBound( false ); }
	static FString GetProductUserId( const FUniqueNetIdRepl& user ) { return FString(); }
	static void LogoutAndForgetPresistent( const FUniqueNetIdRepl& user ) {}
	static void AddIdentificationToPresence( FOnlineUserPresence& presence ) {}
	static void SetupLoginRefreshForUser( const FUniqueNetIdRepl& user ) {}
	static bool ProductUserIDIsValid( const FString& productUserId ) { return false; }
	static bool EpicAccountIDIsValid( const FString& accountId ) { return false; }
	static bool IsNetIDEpicAccountIDValid( const FUniqueNetIdRepl& user ) { return false; }
};

/** Renews a player's login at the cross-play service. This build has no login to renew. */
struct RefreshEOSConnectionForPlayer
{
	void CallLoginRefresh() {}
};

/** Each of these gets an id inside a unique net id. Only store builds can; other builds return false and leave out_userId unchanged. */
namespace EOSId
{
	inline bool GetEpicUserId( const FUniqueNetIdRepl& uniqueId, FString& out_userId ) { return false; }
	inline bool GetProductUserId( const FUniqueNetIdRepl& uniqueId, FString& out_userId ) { return false; }
}
