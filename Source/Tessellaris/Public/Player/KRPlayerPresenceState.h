#pragma once

#include "CoreMinimal.h"

/** What a player's friends are told about the game being played. */
struct FPlayerPresenceState
{
	FString PresenceString;
	/** Names the kind of activity, and starts with "#". */
	FString DisplayToken;
	/** The values for the placeholders of the token. */
	TArray<TPair<FString, FString>> PresenceProperties;
};
