/*
 * Plays scripted acts on a server and checks what they leave behind. The long test opens the
 * ledger once both players have joined and the first objective is reached, runs five acts,
 * restarts and runs the sixth, comparing facts and belongings taken earlier with those found
 * later. The short test asks for the objective and the keys and reads each answer from the end of
 * the transcript.
 */
#include "AuditedPlay.h"
#include "Containers/StringConv.h"
#include "PlayerReports.h"

#include <gmock/gmock.h>

namespace
{
	/** Plays the files of Plays/FromNothing. */
	class FromNothing : public FAuditedPlay
	{
	public:
		FromNothing() { EnableOnboarding(); }

		void JoinBoth()
		{
			Join(TEXT("Ada"));
			Join(TEXT("Bob"));
		}

		int64 GetNumPlatesMade() const { return Ledger.GetAccounts().Made.FindRef(TEXT("Tin Plate")); }
	};
}

TEST_F(FromNothing, TwoPlayersBuildAFactoryThatRunsOnAfterARestartAndNoItemIsLostOrMade)
{
	const FLogLines Log;
	Server = &Open(TEXT("?startloc=Meadow"));
	JoinBoth();
	ASSERT_TRUE(Play({ TEXT("wait until objective A Tool in Hand") }));
	Ledger.Open(*Server);

	// A fatal failure inside PlayAct only leaves PlayAct, so without the macro the next act would
	// run on a broken state.
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("FromNothing/1-Landing")));
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("FromNothing/2-Hub")));
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("FromNothing/3-Factory")));
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("FromNothing/4-Changes")));
	const FFacts Changed = CollectFacts(*Server);
	EXPECT_THAT(Changed, testing::Contains(testing::ContainsRegex("LigniteFurnace.* in Swatch_Slot3")));
	EXPECT_THAT(Changed, testing::Contains(testing::ContainsRegex("Slab.* with Pattern_Chevrons")));

	const FString BobsBelongings = DescribeBelongings(*FindBody(*Server, TEXT("Bob")));
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("FromNothing/5-Deaths")));
	EXPECT_EQ(DescribeBelongings(*FindBody(*Server, TEXT("Bob"))), BobsBelongings);

	LeaveAll();
	Server = &Restart(*Server);
	Ledger.Continue(*Server);
	// Taken after the restart and before the sixth act, so the comparison below shows that plates
	// are still being made.
	const int64 NumPlatesMade = GetNumPlatesMade();
	JoinBoth();
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("FromNothing/6-Return")));
	EXPECT_EQ(CollectFacts(*Server), Changed);
	EXPECT_GT(GetNumPlatesMade(), NumPlatesMade);
	ExpectQuiet(Log);
}

TEST_F(FromNothing, ANewcomerLearnsHisKeysAndTakesHisToolOnlyOnceThatCounts)
{
	Server = &Open(TEXT("?startloc=Meadow"));
	Join(TEXT("Ada"));
	ASSERT_TRUE(Play({ TEXT("wait until objective Landed"), TEXT("equip Mallet"), TEXT("wait until objective Waste Nothing"), TEXT("objective") }));
	EXPECT_THAT(TCHAR_TO_UTF8(*Transcript.Last()), testing::HasSubstr("Dismantle the pod: press X, look at it, and hold Left Mouse Button."));
	// A Play of its own, so that the last line of the transcript answers this command.
	ASSERT_TRUE(Play({ TEXT("keys") }));
	EXPECT_THAT(TCHAR_TO_UTF8(*Transcript.Last()), testing::HasSubstr("Dismantle (X)"));
}
