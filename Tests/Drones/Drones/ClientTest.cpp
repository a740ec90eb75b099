/*
 * Checks what a connected client sees of drones that the server flies. The tests build on the
 * server, let a client join and compare its copy of a drone or station with the original, partly
 * under delay and loss. They run both worlds step by step through AdvanceUntil, so limits on
 * distance are measured per step of DefaultStep seconds.
 */
#include "DroneFixture.h"
#include "Representation/KRActorRepresentationManager.h"
#include "SeedOf.h"

namespace
{
	class DroneClients : public FDroneFixture
	{
	protected:
		/** Lets a player join, and stands him somewhere. */
		FTestWorld& Join(const FVector& Feet)
		{
			FTestWorld& Client = OpenClient(*Server, TEXT("?Name=Ada"));
			// The player is moved in both worlds, so that server and client agree on where he
			// stands.
			for (UWorld* const World : { Server->Get(), Client.Get() })
			{
				FWalkerFixture::Place(FindActor<AKRCharacterPlayer>(World), Feet);
			}
			Advance(2);
			return Client;
		}
	};
}

TEST_F(DroneClients, ADelayedClientFollowsAFlightOverTheRidgeWithoutAJump)
{
	OpenRidge();
	AKRBuildableDroneStation* const Home = Build(FVector(-15000, 0, 0));
	AKRBuildableDroneStation* const Far = Build(FVector(15000, 0, 0));
	const AKRDroneVehicle* const Drone = Hatch(Home);
	FTestWorld& Client = Join(FVector(0, 4000, 0));
	// Set after joining, so that the connection itself is made without delay or loss. The seed
	// fixes the random part.
	NetSockets::SetLocalConditions({ .Delay = 0.1, .Jitter = 0.02, .Loss = 0.05, .Seed = SeedOf(1) });
	const AKRDroneVehicle* const Seen = FindActor<AKRDroneVehicle>(Client);
	ASSERT_TRUE(Seen);

	Pair(Home, Far);
	ASSERT_TRUE(AdvanceUntil([&] { return Seen->GetCurrentDockingState() == EDroneDockingState::DS_UNDOCKED; }));
	EXPECT_EQ(Seen->GetActiveFuelType().Item, Peat());
	double Highest = 0;
	FVector Last = Seen->GetActorLocation();
	ASSERT_TRUE(AdvanceUntil(
		[&]
		{
			const FVector Location = Seen->GetActorLocation();
			// After lost packets it is up to half a second behind, and catches up by flying faster for a while, the more so the farther it is behind.
			const double Behind = FVector::Dist(Last, Drone->GetActorLocation());
			// The larger limit counts. Two normal steps are allowed when the client is close; at
			// 10000 behind, a step of up to 3500 passes if that is more.
			EXPECT_LT(FVector::Dist(Location, Last), FMath::Max(2.0 * Drone->GetSpeedTraveling() * DefaultStep, 0.35 * Behind));
			// Bounds the lag itself to half a second of flight.
			EXPECT_LT(FVector::Dist(Location, Drone->GetActorLocation()), 0.5 * Drone->GetSpeedTraveling());
			Highest = FMath::Max(Highest, Location.Z);
			Last = Location;
			return IsDockedAt(Seen, Seen->GetDockedStation());
		}));
	// Proves that the client saw the drone go over the ridge rather than through it.
	EXPECT_NEAR(Highest, RidgeElevation, 100);
	// Time for the last updates to arrive; after it both copies must rest at the same place.
	Advance(2);
	EXPECT_LT(FVector::Dist(Seen->GetActorLocation(), Drone->GetActorLocation()), 1.0);
	EXPECT_FALSE(Seen->GetDroneMovementComponent()->IsMoving() || Seen->GetDroneMovementComponent()->IsBraking());
}

TEST_F(DroneClients, AClientThatJoinsBelowADroneInFlightSeesItFly)
{
	OpenRidge();
	AKRBuildableDroneStation* const Home = Build(West);
	AKRBuildableDroneStation* const Far = Build(FVector(0, 3000, 0));
	// Without power the station cannot take the drone in, so it stays in the queue and is still in
	// the air when the client joins.
	GivePower(Far, false);
	const AKRDroneVehicle* const Drone = Hatch(Home);
	Pair(Home, Far);
	ASSERT_TRUE(AdvanceUntil([&] { return Far->IsDroneInQueue(Drone); }));

	// The drone is so near that it reaches the client before the drone subsystem does.
	FTestWorld& Client = OpenClient(*Server, TEXT("?Name=Ada"));
	Advance(3);
	const AKRDroneVehicle* const Seen = FindActor<AKRDroneVehicle>(Client);
	ASSERT_TRUE(Seen);
	EXPECT_TRUE(Seen->GetDroneMovementComponent()->IsMoving());
}

TEST_F(DroneClients, AClientKnowsAndFindsEveryStationHoweverFarAway)
{
	OpenRidge();
	AKRBuildableDroneStation* const Home = Build(West);
	AKRBuildableDroneStation* const Far = Build(East);
	Stock(Home->GetInputInventory(), Clay(), 100);
	AKRDroneVehicle* const Drone = Hatch(Home, TEXT("Drones/Vehicle_TinStork"));
	Pair(Home, Far);
	AKRDroneSubsystem::Get(Server->Get())->SetStationName(Far->GetInfo(), TEXT("Salt Steps"));
	// Far from both stations, so what the client knows cannot depend on being near them.
	FTestWorld& Client = Join(FVector(-45000, 40000, 0));
	// The time is above zero only after a complete round trip, so the amounts and rates compared
	// below have been filled in.
	ASSERT_TRUE(AdvanceUntil([&] { return Home->GetInfo()->GetLatestRoundTripTime() > 0; }, 200));
	Advance(1);

	AKRDroneSubsystem* const Drones = AKRDroneSubsystem::Get(Client.Get());
	ASSERT_EQ(Drones->GetStations().Num(), 2);
	AKRDroneStationInfo* const SeenHome = Drones->GetStations()[0];
	TArray<FDroneStationData> Found;
	// The search text is in lower case and is only part of the name "Salt Steps".
	Drones->SearchStations(SeenHome, nullptr, TEXT("salt"), true, true, true, false, Found);
	ASSERT_EQ(Found.Num(), 1);
	EXPECT_EQ(Found[0].Station, SeenHome->GetPairedStation());
	EXPECT_NEAR(Found[0].Distance, 400, 1);
	EXPECT_EQ(SeenHome->GetDroneStatus(), Home->GetInfo()->GetDroneStatus());
	EXPECT_EQ(SeenHome->GetLatestTripOutgoingItemAmount(), 100);
	EXPECT_EQ(SeenHome->GetDroneActiveFuelType(), Peat());
	EXPECT_EQ(SeenHome->GetActiveFuelInfo().EstimatedTransportRate, Home->GetInfo()->GetActiveFuelInfo().EstimatedTransportRate);
	EXPECT_GT(SeenHome->GetActiveFuelInfo().EstimatedTransportRate, 0.f);

	// The map has a representation of each, under the station's name.
	TMap<ERepresentationType, FString> Texts;
	for (const UKRActorRepresentation* const Representation : AKRActorRepresentationManager::Get(Client.Get())->GetAllRepresentations())
	{
		// Texts of one type are joined, so a second representation of the drone would show as a
		// longer text. For stations the comparison also fixes the order, Home before Far.
		Texts.FindOrAdd(Representation->GetRepresentationType()) += Representation->GetRepresentationText().ToString();
	}
	const FString HomeName = IKRBuildingTagInterface::Execute_GetBuildingTag(SeenHome);
	EXPECT_EQ(Texts.FindRef(ERepresentationType::RT_DronePort), HomeName + TEXT("Salt Steps"));
	EXPECT_EQ(Texts.FindRef(ERepresentationType::RT_Drone), TEXT("Drone: ") + HomeName);
	EXPECT_EQ(Drone->GetRealActorRotation(), Drone->GetActorRotation());

	Dismantle(Home);
	// The removal has to reach the client, where only Far may remain.
	Advance(4);
	EXPECT_EQ(Drones->GetStations().Num(), 1);
}

TEST_F(DroneClients, ADroneLandsOnAClientWithoutAPause)
{
	OpenRidge();
	AKRBuildableDroneStation* const Home = Build(West);
	AKRBuildableDroneStation* const Far = Build(West + FVector(0, 8000, 0));
	const AKRDroneVehicle* const Drone = Hatch(Home);
	FTestWorld& Client = Join(West + FVector(10000, 4000, 0)); // So far away that the drone is updated only now and then.
	NetSockets::SetLocalConditions({ .Delay = 0.05 });
	const AKRDroneVehicle* const Seen = FindActor<AKRDroneVehicle>(Client);
	Pair(Home, Far);

	// Each landing begins at another moment between two updates of the drone.
	int32 NumLandings = 0;
	double Pause = 0, LongestPause = 0, LongestStep = 0;
	FVector Last = Drone->GetActorLocation(), LastSeen = Seen->GetActorLocation();
	ASSERT_TRUE(AdvanceUntil(
		[&]
		{
			// exchange stores the new location and returns the old one. The second argument refers
			// to the updated variable, so the result is the distance of this one step.
			const double Moved = FVector::Dist(std::exchange(Last, Drone->GetActorLocation()), Last);
			const double SeenMoved = FVector::Dist(std::exchange(LastSeen, Seen->GetActorLocation()), LastSeen);
			// Adds up time while the server's drone moves more than 10 in a step and the client's
			// less than 1. Any other step sets it back to 0, so only unbroken standstill counts.
			Pause = Moved > 10 && SeenMoved < 1 ? Pause + DefaultStep : 0;
			LongestPause = FMath::Max(LongestPause, Pause);
			LongestStep = FMath::Max(LongestStep, SeenMoved);
			// The drone lands at Far first, then in turn. Once a landing is counted the other
			// station is awaited, so staying docked is not counted again.
			const AKRBuildableDroneStation* const Next = NumLandings % 2 == 0 ? Far : Home;
			NumLandings += IsDockedAt(Drone, Next);
			return NumLandings == 8;
		},
		600));
	EXPECT_LT(LongestPause, 0.25);
	// A step may be at most half longer than one at travel speed, so a pause must not be made up
	// by a jump.
	EXPECT_LT(LongestStep, 1.5 * Drone->GetSpeedTraveling() * DefaultStep);
}
