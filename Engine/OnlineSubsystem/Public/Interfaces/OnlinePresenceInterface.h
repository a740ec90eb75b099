#pragma once

#include "Online/SchemaTypes.h"

/** What a user tells friends about the game being played. */
struct FOnlineUserPresenceStatus
{
	TMap<FString, UE::Online::FSchemaVariant> Properties;
};

/** The presence of one user. */
struct FOnlineUserPresence
{
	FOnlineUserPresenceStatus Status;
};
