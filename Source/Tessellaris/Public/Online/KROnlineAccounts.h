#pragma once

#include "Containers/UnrealString.h"

struct FUniqueNetIdRepl;

/** Gets the id of the account last used on this machine. Only store builds have one; other builds keep all saves in one folder. */
TESSELLARIS_API bool KRGetLastLoginAccountId( FString& out_accountId );

namespace EOSId
{
	/** Gets the user id inside a unique net id. Only store builds can; other builds return false and leave out_userId unchanged. */
	inline bool GetEpicUserId( const FUniqueNetIdRepl& uniqueId, FString& out_userId ) { return false; }
}
