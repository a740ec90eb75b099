/*
 * Plays the Garden act and expects the server's facts to be the same after it as before, so
 * whatever it builds must go.
 */
#include "AuditedPlay.h"

namespace
{
	using Garden = FAuditedPlay;
}

TEST_F(Garden, WhatOnlyStandsThereIsBuiltPaintedAndTakenAway)
{
	const FLogLines Log;
	Server = &Open(FreeBuilding);
	Join(TEXT("Ada"));
	ASSERT_TRUE(Play({ TEXT("wait 1") }));
	Ledger.Open(*Server, true);
	const FFacts Before = CollectFacts(*Server);
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("Garden")));
	EXPECT_EQ(CollectFacts(*Server), Before);
	ExpectQuiet(Log);
}
