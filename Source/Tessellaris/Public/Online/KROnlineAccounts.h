#pragma once

#include "Containers/UnrealString.h"

/** The account that was last used on this machine. Only builds for a store know one: others keep all saves in one folder. */
TESSELLARIS_API bool KRGetLastLoginAccountId( FString& out_accountId );
