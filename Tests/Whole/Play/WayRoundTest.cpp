#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "PlayFixture.h"
#include "Progression/KRRecipe.h"
#include "SampleFactory.h"

namespace
{
	using WayRound = FPlayFixture;
}

TEST_F(WayRound, APlayerWalksFromWhereHeHasLandedUpToEachKindOfMachineInTheTinworks)
{
	Server = &Open(TEXT("?SampleFactory?startloc=Meadow"));
	Join(TEXT("Ada"));
	ASSERT_TRUE(Play({ TEXT("wait 1") }));
	APawn& Body = *(*Server)->GetFirstPlayerController()->GetPawn();
	const FVector Landing = Body.GetActorLocation();
	TSet<FString> Names;
	for (const FSampleBuilding& Building : LoadContentClass(TEXT("Sample/Tinworks"))->GetDefaultObject<ASampleFactory>()->mBuildings)
	{
		Names.Add(UKRRecipe::GetRecipeName(Building.Recipe).ToString());
	}
	for (const FString& Name : Names)
	{
		Body.TeleportTo(Landing, FRotator::ZeroRotator);
		EXPECT_TRUE(Play({ TEXT("wait 0.5"), TEXT("walk to ") + Name }));
	}
	EXPECT_TRUE(Transcript.IsEmpty()) << "Something still stands between him and one of them.";
}
