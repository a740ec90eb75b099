#pragma once

#include "Engine/LocalPlayer.h"
#include "KRLocalPlayer.generated.h"

/** A player at this machine. */
UCLASS()
class TESSELLARIS_API UKRLocalPlayer : public ULocalPlayer
{
	GENERATED_BODY()

public:
	/** Records the player's logged-in account as the last one used. Only store builds have accounts. */
	void RefreshRecentRegisteredSocialAccountID();
};
