#include "AuditedPlay.h"

namespace
{
	/** Plays files one after the other in a world in which everything is unlocked and building is free. */
	using Journey = FAuditedPlay;
}

TEST_F(Journey, APlayerTravelsSurveysAndSendsWhatSheFinds)
{
	const FLogLines Log;
	Server = &Open(FreeBuilding);
	Join(TEXT("Ada"));
	ASSERT_TRUE(Play({ TEXT("wait 1") }));
	Ledger.Open(*Server, true);
	for (const TCHAR* const Act : { TEXT("Tubes"), TEXT("Survey") })
	{
		ASSERT_NO_FATAL_FAILURE(PlayAct(Act));
	}
	ExpectQuiet(Log);
}
