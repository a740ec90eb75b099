#include "AuditedPlay.h"
#include "Equipment/KRBoomBoxPlayer.h"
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
	ASSERT_TRUE(Play({ TEXT("play Plays/Hunt.txt"), TEXT("wait 8") }));
	ExpectAgreement();
	for (UWorld* const World : { Server->Get(), Ada.World.Get() })
	{
		const AKRBoomBoxPlayer* const Music = FindActor<AKRBoomBoxPlayer>(World);
		EXPECT_TRUE(Music && Music->GetCurrentTape() && Music->IsPlaybackEnabled());
	}
	EXPECT_TRUE(Told.Contains(TEXT("The fork points north: water, 27 metres away."))) << TCHAR_TO_UTF8(*Told);
	ExpectQuiet(Log);
}
