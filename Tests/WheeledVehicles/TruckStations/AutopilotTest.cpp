/*
 * Drives trucks through a yard and checks what they record, how they follow a path alone, and how
 * they change between driven, simulated and ghosting. In the tests with a worker, keys are pressed
 * in a client's world and the results are mostly read from the server's truck, so time has to
 * advance between an input and its check. The other tests lay a path, spawn a truck, tick once and
 * hand the path over with DrivePath. Whether a truck is simulated depends on how near a player is,
 * so these tests place the player on purpose.
 */
#include "Buildables/KRBuildableDockingStation.h"
#include "Character/KRHealthComponent.h"
#include "SetValue.h"
#include "Tracks.h"
#include "TruckPaths.h"
#include "WheeledVehicles/KRSavedWheeledVehiclePath.h"
#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRTargetPointLinkedList.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"
#include "YardFixture.h"
#include "SeedOf.h"

namespace
{
	/** Far from where the players arrive. */
	const FVector Moor(-35000, -30000, 0);

	class Autopilots : public FYardFixture
	{
	protected:
		// Follows the pointers without a check, so the truck needs its info and a simulation
		// movement. The caller below asks for it only while the truck is simulated.
		static UKRSplinePathMovementComponent& MovementOf(const AKRWheeledVehicle& Truck) { return *Truck.GetInfo()->GetSimulationMovement(); }

		/** Steers a client's truck to a place, at some 25 km/h or another speed. */
		bool DriveTo(const FWorker& Driver, const AKRWheeledVehicle& Truck, const FVector& Place, TFunctionRef<bool()> IsThere, int32 Speed = 25)
		{
			const auto Hold = [&Driver](const FKey& Key, bool bHeld) { bHeld ? Driver.Keys.Press(Key) : Driver.Keys.Release(Key); };
			// The keys are set anew at each poll and keep their last state when the loop ends, so
			// a test that wants the truck to stop or back away has to release W itself. A drive
			// that takes longer than 60 seconds fails.
			return AdvanceUntil(
				[&]
				{
					// Normalising picks the shorter turn: with the place at 175 degrees and the
					// truck at -175, the difference of 350 becomes -10, so the driver steers left.
					// Within 4 degrees both steering keys are up, which keeps him from swaying.
					const double Angle = FRotator::NormalizeAxis((Place - Truck.GetActorLocation()).Rotation().Yaw - Truck.GetActorRotation().Yaw);
					Hold(EKeys::A, Angle < -4);
					Hold(EKeys::D, Angle > 4);
					// The throttle is either held or released, so the speed swings a little around
					// the wanted one.
					Hold(EKeys::W, Truck.GetSpeedInKMH() < Speed);
					return IsThere();
				},
				60.0);
		}

		/** Seats a worker in a vehicle. Returns the vehicle as his client knows it. */
		AKRWheeledVehicle& TakeSeat(const FWorker& Driver, AKRWheeledVehicle& Truck)
		{
			// The worker is placed beside the truck on the server and gets two seconds to settle
			// before he enters. The second after that lets the client learn of it.
			FWalkerFixture::Place(Driver.ServerCharacter, Truck.GetActorLocation() + FVector(0, 300, 0));
			Advance(2.0);
			EXPECT_TRUE(Truck.DriverEnter(Driver.ServerCharacter));
			Advance(1.0);
			// The vehicle is looked up by its type alone, so the result is certain only while the
			// client's world has a single vehicle.
			return *FindActor<AKRWheeledVehicle>(Driver.World);
		}

		/** Seats a worker in a truck and starts a recording. Returns the truck as his client knows it. */
		AKRWheeledVehicle& StartRecording(const FWorker& Driver, AKRWheeledVehicle& Truck)
		{
			AKRWheeledVehicle& Driven = TakeSeat(Driver, Truck);
			// The request is made on the client's copy, as a player would make it. No time passes
			// here, so a caller has to advance before the server's recording shows anything.
			Driven.Server_ToggleRecording();
			return Driven;
		}
	};
}

TEST_F(Autopilots, AClientRecordsALoopThatTheTruckThenDrivesAlone)
{
	OpenYard();
	FWorker& Ada = Hire();
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Moor);
	AKRWheeledVehicle& Driven = StartRecording(Ada, Truck);
	const float Fuel = Truck.GetTotalFuelEnergy();
	const TArray<FVector> Corners{ FVector(4000, 0, 0), FVector(4000, 4000, 0), FVector(0, 4000, 0) };
	// A corner counts as reached within 800 units, so the truck cuts it. This is why a length of
	// about 15500 is expected below and not the 16000 of the full square.
	for (const FVector& Corner : Corners)
	{
		ASSERT_TRUE(DriveTo(Ada, Driven, Moor + Corner, [&] { return FVector::Dist2D(Driven.GetActorLocation(), Moor + Corner) < 800.0; }));
		// At the second corner the driver brakes for 9 seconds, which has to become the one stop
		// of the recording. Part of that time goes into slowing down, so the wait is compared with
		// 8 seconds and a wide tolerance.
		if (Corner == Corners[1])
		{
			Ada.Keys.Release(EKeys::W);
			Ada.Keys.Press(EKeys::SpaceBar);
			Advance(9.0);
			Ada.Keys.Release(EKeys::SpaceBar);
		}
	}
	// Nobody ends the recording by a key: it has to complete by itself when the truck comes back
	// to its start.
	ASSERT_TRUE(DriveTo(Ada, Driven, Moor, [&] { return !Driven.IsRecording(); }));
	const AKRDrivingTargetList& Path = *Truck.GetTargetList(false);
	EXPECT_EQ(Driven.GetRecordingStatus(), ERecordingStatus::RS_RecordingCompleted);
	EXPECT_NEAR(Path.GetPathLength(), 15500.f, 1000.f);
	EXPECT_NEAR(Path.GetPathFuelConsumption(), Fuel - Truck.GetTotalFuelEnergy(), 3.f);
	const TArray<AKRTargetPoint*> Points = PointsOf(Path);
	const TArray<AKRTargetPoint*> Stops = Points.FilterByPredicate([](const AKRTargetPoint* Point) { return Point->GetWaitTime() > 0.f; });
	ASSERT_EQ(Stops.Num(), 1);
	EXPECT_NEAR(Stops[0]->GetWaitTime(), 8.f, 2.5f);

	// The keys still have the state in which DriveTo left them. They are released before the
	// driver hands over to the autopilot and gets out with E.
	for (const FKey& Key : { EKeys::W, EKeys::A, EKeys::D })
	{
		Ada.Keys.Release(Key);
	}
	Driven.Server_ToggleAutoPilot();
	Ada.Keys.Tap(EKeys::E);
	ASSERT_FALSE(Truck.GetDriver());
	TSet<const AKRTargetPoint*> Reached;
	// These are 120 seconds, polled four times a second, so that no target is missed on a lap.
	// Exactly as many targets as points have to be seen, so a moment without a target would count
	// as one too many.
	for (int32 Step = 0; Step < 480; ++Step)
	{
		Advance(0.25);
		Reached.Add(Truck.GetInfo()->GetTarget());
		EXPECT_LT(FVector::Dist(Driven.GetActorLocation(), Truck.GetActorLocation()), 150.0);
	}
	EXPECT_EQ(Reached.Num(), Points.Num());
}

TEST_F(Autopilots, ARecordingHasAPointInEachStationHoweverFastItsDriverPasses)
{
	OpenYard();
	FWorker& Ada = Hire();
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Moor);
	TArray<AKRBuildableDockingStation*> Stations;
	// The stations stand 2500 units apart in a straight line. At 50 km/h, about 1390 units a
	// second, the truck needs less than two seconds from one to the next.
	for (const double Distance : { 6000.0, 8500.0, 11000.0, 13500.0 })
	{
		Stations.Add(SpawnBuilding<AKRBuildableDockingStation>(*Server, TEXT("WheeledVehicles/Build_Wainhouse"), Moor + FVector(Distance, 0, 0)));
	}
	AKRWheeledVehicle& Driven = StartRecording(Ada, Truck);
	// The place to steer for lies far beyond the goal, so the heading hardly changes and the truck
	// passes through the lanes in a straight line.
	ASSERT_TRUE(DriveTo(Ada, Driven, Moor + FVector(30000, 0, 0), [&] { return Driven.GetActorLocation().X > Moor.X + 15000; }, 50));
	for (const AKRBuildableDockingStation* const Station : Stations)
	{
		const auto IsInStation = [Station](const AKRTargetPoint* Point) { return Point->FindDockingStation() == Station; };
		EXPECT_EQ(PointsOf(*Truck.GetTargetList(false)).FilterByPredicate(IsInStation).Num(), 1) << Station->GetActorLocation().X - Moor.X;
	}
}

TEST_F(Autopilots, ADriverCrossesRailwaysWithATruckAtAnySpeedAndWithACartAlsoFromAStand)
{
	for (const auto& [Vehicle, Speeds] : {
			 std::pair(TEXT("WheeledVehicles/Vehicle_Dray"), TArray<int32>{ 8, 30, 60 }),
			 std::pair(TEXT("WheeledVehicles/Vehicle_Barrow"), TArray<int32>{ 15, 60 }),
		 })
	{
		// Each vehicle gets a yard of its own, without the tracks and the vehicle of the round
		// before.
		Server = nullptr;
		OpenYard();
		FWorker& Ada = Hire();
		AKRWheeledVehicle& Driven = TakeSeat(Ada, *SpawnTruck(*Server, Moor, 0, Vehicle));
		// This track lies just 600 units ahead of the standing vehicle, which has to cross it with
		// little speed.
		LayTrack(*Server, Moor + FVector(600, -3000, 0), Moor + FVector(600, 3000, 0));
		double Goal = Moor.X;
		// Each speed has a stretch of 6000 units with tracks at 3500 and 4450. The first stretch
		// is thus crossed at 3500 and 4450 and ends at 6000, the second at 9500 and 10450 and ends
		// at 12000. The free way before the tracks lets the vehicle reach its new speed.
		for (const int32 Speed : Speeds)
		{
			// Its wheels come down between the tracks of a double line.
			for (const double Distance : { 3500.0, 4450.0 })
			{
				LayTrack(*Server, FVector(Goal + Distance, Moor.Y - 3000, 0), FVector(Goal + Distance, Moor.Y + 3000, 0));
			}
			Goal += 6000;
			EXPECT_TRUE(DriveTo(
				Ada, Driven, Moor + FVector(40000, 0, 0), [&] { return Driven.GetActorLocation().X > Goal; }, Speed))
				<< TCHAR_TO_UTF8(Vehicle) << " at " << Speed << " km/h";
		}
	}
}

TEST_F(Autopilots, ATruckThatHitsALowPostWithOneWheelDoesNotClimbItAndBacksAway)
{
	OpenYard();
	FWorker& Ada = Hire();
	AKRWheeledVehicle& Driven = TakeSeat(Ada, *SpawnTruck(*Server, Moor));
	// The post stands 100 units to one side of the truck's middle, so it meets one wheel and not
	// the whole front.
	SpawnBuilding(*Server, TEXT("Architecture/Build_TinBollard"), Moor + FVector(700, 100, 0));
	Ada.Keys.Press(EKeys::W);
	Advance(4.0);
	// Riding up on the post would lift the truck. Its height may change by less than 10 units.
	EXPECT_LT(Driven.GetActorLocation().Z, Moor.Z + 10);
	Ada.Keys.Release(EKeys::W);
	Ada.Keys.Press(EKeys::S);
	EXPECT_TRUE(AdvanceUntil([&] { return Driven.GetActorLocation().X < Moor.X; }, 6.0));
}

TEST_F(Autopilots, WhoStopsHalfBesideTheLaneOfAStationRecordsNoLongerStopThanHeMade)
{
	OpenYard();
	FWorker& Ada = Hire();
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Moor);
	// The station is shifted by 230 units, so the truck drives beside the middle of its lane, and
	// it starts to brake 250 units before the station's centre.
	SpawnBuilding<AKRBuildableDockingStation>(*Server, TEXT("WheeledVehicles/Build_Wainhouse"), Moor + FVector(6000, -230, 0));
	AKRWheeledVehicle& Driven = StartRecording(Ada, Truck);
	ASSERT_TRUE(DriveTo(Ada, Driven, Moor + FVector(30000, 0, 0), [&] { return Driven.GetActorLocation().X > Moor.X + 5750; }, 20));
	Ada.Keys.Release(EKeys::W);
	Ada.Keys.Press(EKeys::SpaceBar);
	Advance(6.0);
	// The truck must count as being in the station, or the wait checked next would say nothing
	// about docking.
	ASSERT_NE(Truck.GetRefuelingStation(), nullptr);
	// He stands there for less than the 6 seconds of braking, so a wait of 8 or more would be one
	// he did not make.
	EXPECT_LT(PointsOf(*Truck.GetTargetList(false)).Last()->GetWaitTime(), 8.f);
}

TEST_F(Autopilots, WhoKeepsHisSpeedByTappingAKeyRecordsItAndRunsOverWhateverIsInHisWay)
{
	constexpr int32 Speed = 15;
	AKRCharacterPlayer* const Victim = CastChecked<AKRCharacterPlayer>(OpenYard().Join(TEXT("?Name=Bob"))->GetPawn());
	FWorker& Ada = Hire();
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Moor);
	AKRWheeledVehicle& Driven = StartRecording(Ada, Truck);
	// The bush is at 12000 and the victim at 18000. The first drive ends at 16000, between the
	// two, so that the speed can be read before the second collision.
	FWalkerFixture::Place(Victim, Moor + FVector(18000, 0, 0));
	// The weak pointer turns invalid when the bush is destroyed, which is how the test learns that
	// it was run over.
	const TWeakObjectPtr<AActor> Bush = (*Server)->SpawnActor<AActor>(
		LoadContentClass(TEXT("/Tests/WheeledVehicles/Thornbush")), FTransform(Moor + FVector(12000, 0, 100)));
	ASSERT_TRUE(DriveTo(Ada, Driven, Moor + FVector(30000, 0, 0), [&] { return Driven.GetActorLocation().X > Moor.X + 16000; }, Speed));
	EXPECT_FALSE(Bush.IsValid());
	EXPECT_NEAR(PointsOf(*Truck.GetTargetList(false)).Last()->GetTargetSpeed(), Speed, 2);
	EXPECT_TRUE(DriveTo(Ada, Driven, Moor + FVector(30000, 0, 0), [&] { return Victim->IsRagdolled(); }, Speed));
}

TEST_F(Autopilots, ATruckWhoseDriverIsNotHeardAnyMoreHurtsNobodyAndRecordsNothing)
{
	AKRCharacterPlayer* const Victim = CastChecked<AKRCharacterPlayer>(OpenYard().Join(TEXT("?Name=Bob"))->GetPawn());
	FWorker& Ada = Hire();
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Moor);
	AKRWheeledVehicle& Driven = StartRecording(Ada, Truck);
	ASSERT_TRUE(DriveTo(Ada, Driven, Moor + FVector(30000, 0, 0), [&] { return Driven.GetActorLocation().X > Moor.X + 12000; }));
	// All packets are lost from here on, while the client goes on holding his keys.
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	Advance(1.0);
	// The points are counted after one second of silence, as the server may still act on the last
	// input until then.
	const int32 NumPoints = PointsOf(*Truck.GetTargetList(false)).Num();
	// The victim is put 300 units ahead of where the server has the truck, right in its way.
	FWalkerFixture::Place(Victim, Truck.GetActorLocation() + FVector(300, 0, 0));
	Advance(4.0);
	EXPECT_FALSE(Victim->IsRagdolled());
	EXPECT_EQ(PointsOf(*Truck.GetTargetList(false)).Num(), NumPoints);

	// With the line restored, the same recording has to go on. The victim is moved out of the way
	// first, as the truck may now hurt people again.
	NetSockets::SetLocalConditions(FNetLineConditions());
	FWalkerFixture::Place(Victim, Moor);
	EXPECT_TRUE(AdvanceUntil([&] { return PointsOf(*Truck.GetTargetList(false)).Num() > NumPoints; }, 5.0));
}

TEST_F(Autopilots, ARecordingKeepsNoSpeedThatNoTruckCanHave)
{
	OpenYard();
	FWorker& Ada = Hire();
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Moor);
	AKRWheeledVehicle& Driven = StartRecording(Ada, Truck);
	// With its tick off, the client's truck does not mix movement of its own into what the loop
	// sends.
	Driven.SetActorTickEnabled(false);
	for (int32 Frame = 0; Frame < 60; ++Frame)
	{
		// A velocity of 1e12 units a second is 3.6e10 km/h, which does not fit into the 32-bit
		// speed of a point. The checks below therefore ask for a positive value as well as for a
		// low one.
		Driven.ReplicateMovementClientToServer(Moor + FVector(500, 0, 0), FQuat::Identity, FVector(1e12, 0, 0));
		Tick();
	}
	const int32 Speed = PointsOf(*Truck.GetTargetList(false)).Last()->GetTargetSpeed();
	EXPECT_GT(Speed, 0);
	EXPECT_LT(Speed, 1000);
}

TEST_F(Autopilots, ATruckDrivesOnWhileAPlayerWalksToItAndAway)
{
	AKRCharacterPlayer* const Player = CastChecked<AKRCharacterPlayer>(OpenYard().Join(TEXT("?Name=Ada"))->GetPawn());
	constexpr double Radius = 4000;
	AKRDrivingTargetList& Path = *LayRoundPath(*Server, Moor, Radius, 20, 40);
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Moor + FVector(Radius, 0, 20), 90);
	Tick();
	DrivePath(Truck, Path);
	// While the truck is simulated, its place is taken from the simulation movement, otherwise
	// from the actor. Comparing the two across a change shows a jump.
	const auto GetPlace = [&] { return Truck.IsSimulated() ? MovementOf(Truck).GetSimulatedLocation() : Truck.GetActorLocation(); };
	FRandomStream Random(SeedOf(3));
	for (int32 Round = 0; Round < 40; ++Round)
	{
		const bool bIsNear = Round % 2 == 0;
		FWalkerFixture::Place(Player, Moor + FVector(bIsNear ? 0 : 30000, 0, 0));
		// The random length of a round lets the changes happen at ever different places of the
		// circle.
		for (int32 Frame = Random.RandRange(60, 400); Frame > 0; --Frame)
		{
			const FVector Before = GetPlace();
			Tick();
			// At 40 km/h the truck covers 1111 units a second, which is 37 in a frame at 30 frames
			// a second. A step of 60 would be a jump.
			ASSERT_LT(FVector::Dist(Before, GetPlace()), 60.0) << Round;
			ASSERT_NEAR(FVector::Dist2D(GetPlace(), Moor), Radius, 120.0) << Round;
		}
		// Near the middle of the circle the player is 4000 units from the truck, which has to be
		// real then. Once he is 30000 away, it has to be simulated.
		EXPECT_EQ(Truck.IsSimulated(), !bIsNear) << Round;
	}
}

TEST_F(Autopilots, ATruckDrivesOnHoweverItLosesItsDriver)
{
	Server = &OpenWorld(FWalkerFixture::CourseMap);
	AKRCharacterPlayer* const Player = CastChecked<AKRCharacterPlayer>(Server->Join(TEXT("?Name=Ada"))->GetPawn());
	const FVector Plain(-20000, 0, 0), Pool(1000, 8000, -100);
	AKRDrivingTargetList& Path = *LayRoundPath(*Server, Plain, 4000, 20, 40);
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Plain + FVector(4000, 0, 20), 90);
	Tick();
	DrivePath(Truck, Path);
	FWalkerFixture::Place(Player, Plain);
	// The order matters: the same player has to enter the truck again after the first loss, so his
	// death comes last.
	const std::pair<const char*, TFunction<void()>> Losses[] = {
		{ "the truck falls into the water", [&] { Truck.SetActorLocation(Pool, false, nullptr, ETeleportType::TeleportPhysics); } },
		{ "he dies", [&] { Player->GetHealthComponent()->Kill(); } },
	};
	for (const auto& [Name, Lose] : Losses)
	{
		SCOPED_TRACE(Name);
		ASSERT_TRUE(AdvanceUntil([&] { return Truck.CanDriverEnter(Player); }, 10.0));
		ASSERT_TRUE(Truck.DriverEnter(Player));
		Advance(1.0);
		Lose();
		Advance(0.1);
		EXPECT_FALSE(Truck.GetDriver());
		// The target is noted after the loss. The truck has to be back on its circle and also
		// reach a further target, since standing on the path would not show that it drives.
		const AKRTargetPoint* const Target = Truck.GetInfo()->GetTarget();
		const auto IsOnPath = [&] { return FMath::Abs(FVector::Dist2D(Truck.GetActorLocation(), Plain) - 4000.0) < 90.0; };
		EXPECT_TRUE(AdvanceUntil([&] { return IsOnPath() && Truck.GetInfo()->GetTarget() != Target; }, 60.0));
	}
}

TEST_F(Autopilots, ASimulatedTruckSlidesOutOfAWallThatWasBuiltOnItsPlace)
{
	AKRCharacterPlayer* const Player = CastChecked<AKRCharacterPlayer>(OpenYard().Join(TEXT("?Name=Ada"))->GetPawn());
	const FVector Ahead(3000, 0, 0);
	// The second point has a speed of 0 and a wait of 600 seconds, so the truck stands still at a
	// known place while the wall is put there.
	AKRDrivingTargetList& Path = *LayPath(*Server, { { Moor - Ahead }, { Moor, 0, 600.f }, { Moor + Ahead }, { Moor + FVector(0, 3000, 0) } });
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Moor - Ahead);
	Tick();
	DrivePath(Truck, Path);
	ASSERT_TRUE(AdvanceUntil([&] { return Truck.GetTargetWaitTime() > 0.f; }));
	Advance(2.0);
	ASSERT_LT(FVector::Dist(Truck.GetActorLocation(), Moor), 10.0);

	// The wall stands along the truck, a little to its right.
	AActor* const Wall = (*Server)->SpawnActor<AActor>(LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C")), FTransform(Moor + FVector(0, 60, 150)));
	Wall->SetActorScale3D(FVector(10, 0.4, 3));
	// The player comes within 1500 units, which makes the truck real again. This is the moment
	// when it has to find a free place.
	FWalkerFixture::Place(Player, Moor + FVector(0, -1500, 0));
	ASSERT_TRUE(AdvanceUntil([&] { return !Truck.IsSimulated(); }, 10.0));
	// With a half width of 110, a truck centred at -90 has its right side at about +20, clear of
	// the middle of the wall at +60.
	EXPECT_NEAR(Truck.GetActorLocation().Y, Moor.Y - 90.0, 25.0);
	EXPECT_FALSE(Truck.IsOverlappingOther(Truck.GetActorTransform()));
}

TEST_F(Autopilots, TrucksThatMeetOnOneRoadGhostPastEachOtherBeforeAPlayersEyes)
{
	AKRCharacterPlayer* const Player = CastChecked<AKRCharacterPlayer>(OpenYard().Join(TEXT("?Name=Ada"))->GetPawn());
	FWalkerFixture::Place(Player, Moor);
	TArray<AKRWheeledVehicle*> Trucks;
	for (const double Direction : { 1.0, -1.0 })
	{
		TArray<FPathPoint> Points;
		for (int32 Index = 0; Index < 20; ++Index)
		{
			// The 20 points stand 18 degrees apart, which makes a full circle. Direction reverses
			// their order, so both trucks use the same road in opposite senses.
			Points.Add({ Moor + FRotator(0, 18.0 * Direction * Index, 0).Vector() * 4000.0, 30 });
		}
		// At opposite ends of the circle both trucks face 180 degrees, each along its own sense of
		// travel, so they first meet on the side of negative X.
		Trucks.Add(SpawnTruck(*Server, Moor + FVector(0, 4000.0 * Direction, 20), 180));
		Tick();
		DrivePath(*Trucks.Last(), *LayPath(*Server, Points));
	}

	int32 NumTargets[] = { 0, 0 };
	const AKRTargetPoint* Targets[] = { nullptr, nullptr };
	bool bHaveGhosted = false;
	for (int32 Frame = 0; Frame < 30 * 150; ++Frame)
	{
		Tick();
		for (const int32 Index : { 0, 1 })
		{
			const AKRTargetPoint* const Target = Trucks[Index]->GetInfo()->GetTarget();
			// Counts the changes of target. The first target counts as one too, so more than 20
			// means at least a whole lap of 20 points.
			NumTargets[Index] += Target != Targets[Index] ? 1 : 0;
			Targets[Index] = Target;
		}
		const bool bIsGhosting = Trucks[0]->GetInfo()->IsGhosting() || Trucks[1]->GetInfo()->IsGhosting();
		bHaveGhosted |= bIsGhosting;
		// In each frame the trucks have to be apart unless one of them ghosts, so ghosting must
		// start before they touch.
		ASSERT_TRUE(bIsGhosting || FVector::Dist(Trucks[0]->GetActorLocation(), Trucks[1]->GetActorLocation()) > 200.0) << Frame;
	}
	EXPECT_TRUE(bHaveGhosted);
	EXPECT_GT(NumTargets[0], 20);
	EXPECT_GT(NumTargets[1], 20);
}

TEST_F(Autopilots, ATruckGhostsThroughAWallAcrossItsPath)
{
	AKRCharacterPlayer* const Player = CastChecked<AKRCharacterPlayer>(OpenYard().Join(TEXT("?Name=Ada"))->GetPawn());
	FWalkerFixture::Place(Player, Moor);
	AKRDrivingTargetList& Path = *LayRoundPath(*Server, Moor, 4000, 20, 40);
	AActor* const Wall = (*Server)->SpawnActor<AActor>(LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C")), FTransform(Moor + FVector(0, 4000, 150)));
	Wall->SetActorScale3D(FVector(0.4, 30, 3));
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Moor + FVector(4000, 0, 20), 90);
	Tick();
	DrivePath(Truck, Path);
	// The truck arrives from positive X, so it has to begin ghosting on that side of the wall and
	// become solid again beyond it, at less than -280.
	ASSERT_TRUE(AdvanceUntil([&] { return Truck.GetInfo()->IsGhosting(); }));
	EXPECT_NEAR(Truck.GetActorLocation().X, Moor.X + 280.0, 500.0);
	ASSERT_TRUE(AdvanceUntil([&] { return !Truck.IsSimulated(); }, 10.0));
	EXPECT_LT(Truck.GetActorLocation().X, Moor.X - 280.0);
	Advance(2.0);
	EXPECT_GT(Truck.GetSpeedInKMH(), 20);

	// A driver does not have to wait until a ghosting truck finds a free place.
	Truck.StartGhosting();
	ASSERT_TRUE(Truck.DriverEnter(Player));
	Advance(0.2);
	EXPECT_FALSE(Truck.IsSimulated() || Truck.GetInfo()->IsGhosting() || Truck.GetInfo()->IsFollowingPath());
	Truck.Server_DriverLeave();
	EXPECT_TRUE(Truck.GetInfo()->IsFollowingPath());
}

TEST_F(Autopilots, ClientsSeeThatATruckGhosts)
{
	FTestWorld& Client = OpenClient(OpenYard(), TEXT("?Name=Ada"));
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Moor);
	// The client has to know the info before the flag is set, so that the test sees a change
	// arrive and not just a first state.
	ASSERT_TRUE(AdvanceUntil([&] { return FindActor<AKRWheeledVehicleInfo>(Client) != nullptr; }, 5.0));
	Truck.GetInfo()->SetIsGhosting(true);
	EXPECT_TRUE(AdvanceUntil([&] { return FindActor<AKRWheeledVehicleInfo>(Client)->IsGhosting(); }, 2.0));
}

TEST_F(Autopilots, BadRequestsOfADriverChangeNothing)
{
	OpenYard();
	AKRDrivingTargetList& Path = *LayRoundPath(*Server, Moor, 3000, 10);
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Moor);
	AKRWheeledVehicle& Other = *SpawnTruck(*Server, Moor + FVector(0, 1000, 0));
	Tick();
	Truck.Server_LoadPath(&Path);
	ASSERT_EQ(Truck.GetTargetList(false), &Path);

	Other.Server_ToggleRecording();
	AKRDrivingTargetList* const Recorded = Other.GetTargetList(false);
	AKRDrivingTargetList* const Dying = LayRoundPath(*Server, Moor, 2000, 5);
	Dying->Destroy();
	// These are the paths that must be refused: none at all, one that another truck is still
	// recording, one that is destroyed, and one without points.
	for (AKRDrivingTargetList* const List : { static_cast<AKRDrivingTargetList*>(nullptr), Recorded, Dying, (*Server)->SpawnActor<AKRDrivingTargetList>() })
	{
		Truck.Server_LoadPath(List);
		EXPECT_EQ(Truck.GetTargetList(false), &Path);
	}
	Truck.Server_UnsavePath(nullptr);

	// A recording goes on when its driver asks for another path, and shares no points with it.
	Other.Server_LoadPath(&Path);
	Other.Server_SavePath(TEXT("Half a loop"));
	EXPECT_EQ(Other.GetTargetList(false), Recorded);
	EXPECT_TRUE(Other.IsRecording());
	// A recording that is not finished must not be saved, and the list has to be empty for the
	// index 0 used below.
	EXPECT_TRUE(AKRVehicleSubsystem::Get(Server->Get())->GetSavedPaths().IsEmpty());

	Truck.Server_SavePath(FString::ChrN(10000, 'x'));
	EXPECT_EQ(AKRVehicleSubsystem::Get(Server->Get())->GetSavedPaths()[0]->mPathName.Len(), AKRSavedWheeledVehiclePath::MaxNameLength);
}

TEST_F(Autopilots, AnOldSavesChainOfPointsBecomesThePath)
{
	OpenYard();
	AKRDrivingTargetList* const Path = LayRoundPath(*Server, Moor, 3000, 6);
	UKRTargetPointLinkedList* const OldPath = NewObject<UKRTargetPointLinkedList>(Server->Get());
	OldPath->mFirst = Path->GetFirst();
	OldPath->mLast = Path->GetLast();
	OldPath->mCurrentTarget = Path->FindTargetByIndex(2);
	// Spawning is deferred so that the old property is filled and PostLoadGame has run before the
	// truck begins to play, as when a save is loaded.
	AKRWheeledVehicle& Truck = *(*Server)->SpawnActorDeferred<AKRWheeledVehicle>(LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(Moor));
	SetValue<TObjectPtr<UKRTargetPointLinkedList>>(&Truck, TEXT("mTargetNodeLinkedList"), OldPath);
	IKRSaveInterface::Execute_PostLoadGame(&Truck, 20, 0);
	Truck.FinishSpawning(FTransform(Moor));

	ASSERT_TRUE(Truck.GetTargetList(false));
	// The arrays hold pointers, so the truck has to take over the very same points and not copies
	// of them.
	EXPECT_EQ(PointsOf(*Truck.GetTargetList(false)), PointsOf(*Path));
	EXPECT_EQ(Truck.GetTargetList(false)->GetVehicleType(), Truck.GetClass());
	// The truck goes on to the third point, which was its target in the old chain, and does not
	// start again at the first.
	EXPECT_EQ(Truck.GetInfo()->GetTarget(), OldPath->mCurrentTarget);
}
