#pragma once

#include "Engine/GameInstance.h"
#include "WorldFixture.h"

/** Lets a player in at the machine of a world that was opened with NM_Standalone. */
inline APlayerController* AddLocalPlayer(FTestWorld& World)
{
	FString Error;
	World.GetGameInstance()->CreateLocalPlayer(0, Error, true);
	EXPECT_TRUE(Error.IsEmpty()) << testing::PrintToString(Error);
	return World.GetPlayer();
}
