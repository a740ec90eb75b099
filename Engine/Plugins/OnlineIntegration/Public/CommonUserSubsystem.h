#pragma once

#include "Subsystems/GameInstanceSubsystem.h"
#include "CommonUserSubsystem.generated.h"

class ULocalPlayer;
class ULocalUserInfo;

/** Connects the local players of a game instance with the users who are logged in at this machine. */
UCLASS()
class ONLINEINTEGRATION_API UCommonUserSubsystem : public UGameInstanceSubsystem
{
	GENERATED_BODY()

public:
	/** Returns null for a null player, and for a player who is not logged in. Only the primary player can be. */
	ULocalUserInfo* GetUserInfo(const ULocalPlayer* LocalPlayer) const;

	/** Allows or forbids the users of this machine to earn achievements. */
	void SetAchievementsEnabled(bool bEnabled) { bAchievementsEnabled = bEnabled; }
	bool AreAchievementsEnabled() const { return bAchievementsEnabled; }

private:
	bool bAchievementsEnabled = true;
};
