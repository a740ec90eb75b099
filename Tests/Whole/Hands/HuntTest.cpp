#include "AuditedPlay.h"
#include "News.h"

namespace
{
	/** Plays the files of Plays/Hunt, and notes what the game tells the player. */
	class Hunt : public FAuditedPlay
	{
	public:
		std::unique_ptr<FNews> News;
		FString Told;

	protected:
		virtual void OnFrame() override
		{
			if (News)
			{
				News->Tick();
			}
		}
	};
}

// The ledger does not know what is shot, eaten and breathed through, so it is left out.
TEST_F(Hunt, APlayerUsesAllThatSheMakesAtABench)
{
	const FLogLines Log;
	Server = &Open(FreeBuilding);
	FPilotedPlayer& Ada = Join(TEXT("Ada"));
	News = std::make_unique<FNews>(*Ada.World.GetGameInstance(), [this](const FString& Text) { Told += Text + TEXT("\n"); });
	for (const TCHAR* const Act : { TEXT("1-Bench"), TEXT("2-Ore"), TEXT("3-Flights"), TEXT("4-Chase"), TEXT("5-Wood") })
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Act));
		ASSERT_TRUE(Play({ FString::Printf(TEXT("play Plays/Hunt/%s.txt"), Act), TEXT("wait 8") }));
		ExpectAgreement();
	}
	EXPECT_TRUE(Told.Contains(TEXT("The fork points north: water, 27 metres away."))) << TCHAR_TO_UTF8(*Told);
	ExpectQuiet(Log);
}
