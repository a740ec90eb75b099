#include "Evening.h"
#include "HAL/PlatformMisc.h"

namespace
{
	int32 GetNumber(const TCHAR* Variable, int32 Default)
	{
		const FString Value = FPlatformMisc::GetEnvironmentVariable(Variable);
		return Value.IsEmpty() ? Default : FCString::Atoi(*Value);
	}
}

/**
 * EVENING_SEED chooses another evening, EVENING_ROUNDS its length and EVENING_PLAYERS the number of players. EVENING_BUILDINGS=8000 adds so many buildings
 * to the factory. With EVENING_AUDITS=1, the items are counted each second. EVENING_DEEDS="lays a track, equips" lets the players do these things more often.
 */
class LongEvening : public FEvening
{
public:
	LongEvening()
		: FEvening(GetNumber(TEXT("EVENING_SEED"), 2), GetNumber(TEXT("EVENING_PLAYERS"), 4), GetNumber(TEXT("EVENING_BUILDINGS"), 0),
			GetNumber(TEXT("EVENING_AUDITS"), 0) > 0, FPlatformMisc::GetEnvironmentVariable(TEXT("EVENING_DEEDS")))
	{}
};

TEST_F(LongEvening, LeavesTheGameSound)
{
	constexpr double SecondsPerRound = 60.0;
	constexpr int32 ShortForm = 2;
	const int32 NumRounds = GetNumber(TEXT("EVENING_ROUNDS"), ShortForm);
	Begin();
	for (int32 Round = 1; Round <= NumRounds && !HasFailure(); ++Round)
	{
		const FString Faults = PlayRound(SecondsPerRound);
		EXPECT_TRUE(Faults.IsEmpty()) << "in round " << Round << " of the evening " << GetSeed() << "\n" << TCHAR_TO_UTF8(*Faults) << DescribeLastDeeds();
	}
	if (NumRounds > ShortForm)
	{
		std::printf("%s", DescribeEffects().c_str());
	}
	EXPECT_EQ(FindIneffective(), "") << "was tried often, and never took effect";
}
