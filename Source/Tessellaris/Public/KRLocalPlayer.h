#pragma once

#include "Engine/LocalPlayer.h"
#include "KRLocalPlayer.generated.h"

/** A player at this machine. */
UCLASS()
class TESSELLARIS_API UKRLocalPlayer : public ULocalPlayer
{
	GENERATED_BODY()

public:
	/** Notes the account that the player is logged in with, if there is one, as the last one used. */
	void RefreshRecentRegisteredSocialAccountID() {}
};
