#pragma once

#include "Engine/LevelStreaming.h"
#include "FindActor.h"
#include "HandsFixture.h"

/** Plays on the moor of Tests/Support/Content/Maps/Moor.txt. */
class FFindsFixture : public FHandsFixture
{
public:
	static constexpr const TCHAR* MoorMap = TEXT("/Tests/Maps/Moor");

	FFindsFixture() { Server = &OpenWorld(MoorMap); }

	/** Opens the moor again from the last save. The clients must have been closed. */
	void ReopenMoor()
	{
		CloseWorld(*Server);
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		Server = &OpenWorld(MoorMap + FString(TEXT("?loadgame=Restart")));
	}

	/** Lets the part of the moor that is a level of its own stream in or out on the server. */
	void ShowBeyond(bool bShown)
	{
		ULevelStreaming* const Beyond = Server->Get()->GetStreamingLevels()[0];
		Beyond->SetShouldBeLoaded(bShown);
		Beyond->SetShouldBeVisible(bShown);
		ASSERT_TRUE(AdvanceUntil([&] { return Beyond->IsLevelVisible() == bShown && Beyond->HasLoadedLevel() == bShown; }, 5.0));
	}
};
