#include "Evening.h"
#include "HAL/PlatformMisc.h"
#include "Rounds.h"

/**
 * EVENING_PLAYERS sets the number of players, and EVENING_BUILDINGS=8000 adds so many buildings to the factory. With EVENING_AUDITS=1, the items are counted
 * each second. EVENING_DEEDS="lays a track, equips" lets the players do these things more often.
 */
class LongEvening : public FEvening
{
public:
	LongEvening()
		: FEvening(SeedOf(2), NumberOf("EVENING_PLAYERS", 4), NumberOf("EVENING_BUILDINGS", 0), NumberOf("EVENING_AUDITS", 0) > 0,
			  FPlatformMisc::GetEnvironmentVariable(TEXT("EVENING_DEEDS")))
	{}
};

TEST_F(LongEvening, LeavesTheGameSound)
{
	constexpr double SecondsPerRound = 60.0;
	constexpr int32 ShortForm = 2;
	const int32 NumRounds = FRounds(ShortForm).Num; // An evening always begins with its first round.
	Begin();
	for (int32 Round = 1; Round <= NumRounds && !HasFailure(); ++Round)
	{
		const FString Faults = PlayRound(SecondsPerRound);
		EXPECT_TRUE(Faults.IsEmpty()) << "in round " << Round << "\n" << TCHAR_TO_UTF8(*Faults) << DescribeLastDeeds();
	}
	if (NumRounds > ShortForm)
	{
		std::printf("%s", DescribeEffects().c_str());
	}
	EXPECT_EQ(FindIneffective(), "") << "was tried often, and never took effect";
}
