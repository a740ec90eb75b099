#pragma once

#include "Engine/LocalPlayer.h"
#include "KRLocalPlayer.generated.h"

/** A player at this machine. */
UCLASS()
class TESSELLARIS_API UKRLocalPlayer : public ULocalPlayer
{
	GENERATED_BODY()

public:
	/** Notes the account that the player is logged in with as the last one used. Only builds for a store know one. */
	void RefreshRecentRegisteredSocialAccountID();
};
