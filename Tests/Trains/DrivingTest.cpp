/*
 * Puts a player into the locomotive of a three-vehicle train on a powered line, holds down a key,
 * and prints speed, positions, tractive force and power after each of forty seconds.
 */
#include "TrainFixture.h"

namespace
{
	class Driving : public FTrainFixture
	{};
}

TEST_F(Driving, AnEngineDrivesToTheEndOfTheLine)
{
	FString Error;
	// The standalone world gets its player here, and the pawn is needed further down to enter the
	// locomotive.
	OpenLine(NM_Standalone).GetGameInstance()->CreateLocalPlayer(0, Error, true);
	Advance(1.0);
	const TArray<AKRBuildableRailroadTrack*> Tracks = LayPoweredLine(5);
	AKRTrain* const Train = PlaceTrain(Tracks[0], 5000, TEXT("DHh"));
	EXPECT_EQ(DrawTrain(Train), TEXT("DHh"));
	Advance(1.0);
	AKRCharacterPlayer* const Player = CastChecked<AKRCharacterPlayer>(Server->GetPlayer()->GetPawn());
	ASSERT_TRUE(GetLocomotive(Train)->DriverEnter(Player));
	const FTestKeys Keys(*this, Server->GetPlayer());
	Keys.Press(EKeys::W);
	for (int32 Second = 0; Second < 40; ++Second)
	{
		Advance(1.0);
		const auto Pos = GetVehicle(Train, 0)->GetActorLocation();
		std::cout << Second << " v " << GetVelocity(Train) << " x " << Pos.X << " x1 " << GetVehicle(Train, 1)->GetActorLocation().X << " x2 "
				  << GetVehicle(Train, 2)->GetActorLocation().X << " F " << Train->GetSimulationData().TractiveForce << " power "
				  << GetLocomotive(Train)->HasPower() << "\n";
	}
}
