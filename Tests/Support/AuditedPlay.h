#pragma once

#include "Buildables/KRBuildableConveyorBase.h"
#include "Character/KRCharacterPlayer.h"
#include "Containers/StringConv.h"
#include "EngineUtils.h"
#include "FindActor.h"
#include "Hologram/KRHologram.h"
#include "Ledger.h"
#include "Net/NetSocket.h"
#include "NetworkAudit.h"
#include "OneCore.h"
#include "PlayFixture.h"
#include "PlayerReports.h"
#include "SeedOf.h"
#include "WorldFacts.h"

#include <gmock/gmock.h>

/** Returns the body of the player with this name, or null. */
inline AKRCharacterPlayer* FindBody(UWorld* World, const FString& Name)
{
	for (TActorIterator<AKRCharacterPlayer> It(World); It; ++It)
	{
		if (GetThingName(*It) == Name)
		{
			return *It;
		}
	}
	return nullptr;
}

/**
 * Plays command files over a bad line, and checks after each act that no item was lost or made, and that all machines agree.
 */
class FAuditedPlay : public FPlayFixture
{
public:
	FAuditedPlay()
	{
		EnableStartItems();
		NetSockets::SetLocalConditions({ .Delay = 0.15, .Loss = 0.03, .Seed = SeedOf(1) });
	}

	virtual ~FAuditedPlay() override { NetSockets::SetLocalConditions({}); }

	/** Plays an act, and then checks the server's accounts and what each client knows. */
	void PlayAct(const TCHAR* File)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(File));
		ASSERT_TRUE(Play({ FString::Printf(TEXT("play Plays/%s.txt"), File), TEXT("wait 8") })); // The last build effect has ended by then.
		EXPECT_TRUE(Ledger.Balances(*Server));
		ExpectAgreement();
	}

	/** Expects that each client knows what the server does. */
	void ExpectAgreement()
	{
		EXPECT_TRUE(NetworksMatchConnections(*Server));
		for (const FPilotedPlayer& Player : Players)
		{
			SCOPED_TRACE(TCHAR_TO_UTF8(*Player.Name));
			ExpectSameWorld(Player.World);
			EXPECT_EQ(DescribeBelongings(Player.Pilot.GetCharacter()), DescribeBelongings(*FindBody(*Server, Player.Name)));
		}
	}

	void ExpectSameWorld(UWorld* Client)
	{
		EXPECT_THAT(Without(CollectFacts(*Server), CollectFacts(Client)), testing::IsEmpty()) << "only the server has these";
		EXPECT_THAT(Without(CollectFacts(Client), CollectFacts(*Server)), testing::IsEmpty()) << "only the client has these";
		for (const FPilotedPlayer& Player : Players)
		{
			const AKRCharacterPlayer* const Body = FindBody(Client, Player.Name);
			ASSERT_TRUE(Body);
			EXPECT_LT(FVector::Dist(Body->GetActorLocation(), FindBody(*Server, Player.Name)->GetActorLocation()), 5.0);
			EXPECT_EQ(Body->IsAliveAndWell(), FindBody(*Server, Player.Name)->IsAliveAndWell());
		}
		for (TActorIterator<AKRBuildableConveyorBase> It(Client); It; ++It)
		{
			// A client shows a belt as it was a moment ago.
			const AKRBuildableConveyorBase* const OnServer = FindBuildingAt<AKRBuildableConveyorBase>(*Server, It->GetActorLocation());
			EXPECT_TRUE(!OnServer || FMath::Abs(OnServer->GetItems().Num() - It->GetItems().Num()) <= 2)
				<< OnServer->GetItems().Num() << " items, not " << It->GetItems().Num() << ", at " << TCHAR_TO_UTF8(*It->GetActorLocation().ToString());
		}
		EXPECT_FALSE(FindActor<AKRHologram>(Client)) << "all have put their guns away";
	}

	/** Expects that nothing has logged a warning or an error. */
	static void ExpectQuiet(const FLogLines& Log)
	{
		for (const FLogLines::FLine& Line : Log.Get())
		{
			EXPECT_GT(Line.Verbosity, ELogVerbosity::Warning) << TCHAR_TO_UTF8(*Line.Text);
		}
	}

	/** Lets all players leave, and waits until the server has noticed it. */
	void LeaveAll()
	{
		for (FPilotedPlayer& Player : Players)
		{
			CloseWorld(Player.World);
		}
		Players.clear();
		AdvanceUntil([this] { return !(*Server)->GetFirstPlayerController(); }, 120.0);
	}

	FLedger Ledger;
};
