#pragma once

#include "Containers/UnrealString.h"

/** Gets the id of the account last used on this machine. Only store builds have one; other builds keep all saves in one folder. */
TESSELLARIS_API bool KRGetLastLoginAccountId( FString& out_accountId );
