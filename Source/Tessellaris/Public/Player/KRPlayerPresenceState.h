#pragma once

#include "CoreMinimal.h"

class UWorld;

/** What a player's friends are told about the game being played. */
struct FPlayerPresenceState
{
	FString PresenceString;
	/** Names the kind of activity, and starts with "#". */
	FString DisplayToken;
	/** The values for the placeholders of the token. */
	TArray<TPair<FString, FString>> PresenceProperties;
};

namespace KRPlayerPresence
{
	/** Returns whether a player with his eyes at this location counts as being at a base. */
	bool IsNearBase( UWorld* world, const FVector& eyes );
}
