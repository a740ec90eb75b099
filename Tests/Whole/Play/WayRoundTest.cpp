/*
 * Checks that a player finds a way on foot: through the sample tinworks and out again, past a
 * mast, and round a machine under a low ceiling. Each test opens its own server, joins Ada and
 * waits a second. It then moves her body on the server with TeleportTo and lets her pilot walk
 * from there. The half second before a walk gives her client time to take over the new place.
 */
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRItemPickup_Spawnable.h"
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
	// The set keeps one name for each kind, however many of it stand in the tinworks.
	for (const FSampleBuilding& Building : LoadContentClass(TEXT("Sample/Tinworks"))->GetDefaultObject<ASampleFactory>()->mBuildings)
	{
		Names.Add(UKRRecipe::GetRecipeName(Building.Recipe).ToString());
	}
	for (const FString& Name : Names)
	{
		// Each walk starts from the landing place, and not from the machine before.
		Body.TeleportTo(Landing, FRotator::ZeroRotator);
		EXPECT_TRUE(Play({ TEXT("wait 0.5"), TEXT("walk to ") + Name }));
	}
	EXPECT_TRUE(Transcript.IsEmpty()) << "Something still stands between him and one of them.";

	Body.TeleportTo(FVector(2700, -8600, 100), FRotator::ZeroRotator);
	EXPECT_TRUE(Play({ TEXT("wait 0.5"), TEXT("walk to Grinder"), TEXT("open") })) << "The belt before the grinder has carried him off.";
}

TEST_F(WayRound, APlayerGetsOutOfTheTinworksAgainAlsoIfAJumpOnTheWayFails)
{
	Server = &Open(TEXT("?SampleFactory?startloc=Meadow?skiponboarding"));
	Join(TEXT("Ada"));
	ASSERT_TRUE(Play({ TEXT("wait 1") }));
	APawn& Body = *(*Server)->GetFirstPlayerController()->GetPawn();
	for (int32 X = 1850; X <= 2150; X += 25) // Along the smelter that is nearest to where he has landed. A pipeline that is hard to jump over lies between.
	{
		Body.TeleportTo(FVector(X, -8900, 98), FRotator::ZeroRotator);
		EXPECT_TRUE(Play({ TEXT("wait 0.5"), TEXT("walk to 0 0") })) << X;
	}
}

TEST_F(WayRound, APlayerPicksUpWhatLiesBehindAMast)
{
	Server = &Open(TEXT("?startloc=Meadow"));
	Join(TEXT("Ada"));
	ASSERT_TRUE(Play({ TEXT("wait 1") }));
	APawn& Body = *(*Server)->GetFirstPlayerController()->GetPawn();
	const FVector Place(3000, 9000, 0);
	SpawnBuilding(*Server, TEXT("Power/Build_Mast"), Place);
	const FInventoryStack Plate(1, LoadContentClass(TEXT("Items/Desc_TinPlate")));
	int32 NumPlates = 0;
	for (const double Distance : { 50.0, 70.0, 100.0 })
	{
		for (const double Yaw : { 150.0, 180.0, 210.0 })
		{
			AKRItemPickup_Spawnable::CreateItemDrop(nullptr, *Server, Plate, Place + FVector(Distance, 0, 0), FRotator::ZeroRotator);
			// The plate lies on the side of positive X, and he starts 700 away on the other side:
			// straight across at 180 degrees, and 30 degrees to either side of that at 150 and
			// 210.
			Body.TeleportTo(Place + FRotator(0.0, Yaw, 0.0).Vector() * 700.0 + FVector(0, 0, 100), FRotator::ZeroRotator);
			// The count grows to 9 over three distances and three directions, so a plate left
			// lying fails the test at once.
			const FString HasIt = FString::Printf(TEXT("wait until carrying %d Tin Plate"), ++NumPlates);
			ASSERT_TRUE(Play({ TEXT("wait 0.5"), TEXT("walk to Tin Plate"), TEXT("press E"), HasIt })) << Distance << " behind it, from " << Yaw << " degrees";
		}
	}
}

TEST_F(WayRound, APlayerFindsTheWayRoundAMachineUnderALowCeiling)
{
	Server = &Open(TEXT("?startloc=Meadow"));
	Join(TEXT("Ada"));
	ASSERT_TRUE(Play({ TEXT("wait 1") }));
	// X and Height place the ceiling, and Goal is the X to walk to, all relative to the machine.
	// The last ceiling hangs lowest and over X 500, so he has to get round it as well to reach
	// 1000.
	const struct
	{
		const char* Place;
		double X, Height, Goal;
	} Ceilings[] = { { "above the machine", 0, 220, 500 }, { "behind the machine", 500, 220, 500 }, { "too low for the player", 500, 192, 1000 } };
	FVector Place(3000, 9000, 0);
	for (const auto& Ceiling : Ceilings)
	{
		// Moves on by 1500 along Y, so that the buildings of one case do not stand in the way of
		// the next.
		Place.Y += 1500;
		SpawnBuilding(*Server, TEXT("Architecture/Build_Slab"), Place + FVector(Ceiling.X, 0, Ceiling.Height + 50));
		SpawnBuilding(*Server, TEXT("Architecture/Build_TinPlinth"), Place + FVector(500, 0, -80)); // The first two goals are on this step.
		SpawnBuilding(*Server, TEXT("Machines/Build_Granary"), Place);
		(*Server)->GetFirstPlayerController()->GetPawn()->TeleportTo(Place + FVector(-300, 0, 100), FRotator::ZeroRotator);
		const FString Goal = FString::Printf(TEXT("%.0f %.0f"), Place.X + Ceiling.Goal, Place.Y);
		EXPECT_TRUE(Play({ TEXT("wait 0.5"), TEXT("walk to ") + Goal, TEXT("wait until near ") + Goal })) << "The ceiling is " << Ceiling.Place;
	}
}
