#pragma once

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
};
