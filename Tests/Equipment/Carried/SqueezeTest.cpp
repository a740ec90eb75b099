/*
 * Walks two players against a wall, one behind the other, and checks that the front one rests at
 * the same place on the server and on his own machine.
 */
#include "Gear.h"

class SqueezedPlayer : public FGearFixture
{};

TEST_F(SqueezedPlayer, BetweenAWallAndAnotherPlayerStaysWhereTheServerHasHim)
{
	const FVector Home(-6000, -9000, 0);
	const FPlayer Ada = Enter(TEXT("Ada"), Home + FVector(400, 0, 0)), Bob = Enter(TEXT("Bob"), Home + FVector(700, 0, 0));
	SpawnBuilding(*Server, TEXT("Machines/Build_Granary"), Home);
	Advance(1.0);
	const auto WalkToWall = [this](const FPlayer& Player)
	{
		Player.Own->GetController()->SetControlRotation(FRotator(0, 180, 0));
		KeysOf(Player).Press(EKeys::W);
		Advance(1.5);
		KeysOf(Player).Release(EKeys::W);
		Advance(0.5);
	};
	WalkToWall(Ada);
	WalkToWall(Bob);
	// The keys are up by now, so a gap in any of these frames comes from the squeeze and not from
	// walking.
	double LargestGap = 0;
	for (int32 Frame = 0; Frame < 30; ++Frame)
	{
		Tick();
		LargestGap = FMath::Max(LargestGap, FVector::Dist(Ada.OnServer->GetActorLocation(), Ada.Own->GetActorLocation()));
	}
	EXPECT_LT(FVector::Dist(Ada.OnServer->GetActorLocation(), Bob.OnServer->GetActorLocation()), 80);
	EXPECT_LT(LargestGap, 2);
}
