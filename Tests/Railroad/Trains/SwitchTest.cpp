/*
 * Runs trains over three layouts on a server world and checks where the vehicles end up. The first
 * has a trunk that forks at both ends, the second a fork that changes just before the engine
 * reaches it while a client watches with a delay, the third a closed ring. Each test lays its
 * tracks first, then places a train and advances the frames, because switch positions and vehicle
 * places are read from tracks that must already be joined.
 */
#include "TrainFixture.h"

namespace
{
	class Switches : public FTrainFixture
	{};
}

TEST_F(Switches, ATrainThrowsTheSwitchBehindItAndFollowsTheOneAhead)
{
	constexpr double South = 3000.0;
	OpenServer();
	const FVector West = Origin + FVector(12000, 0, 0), East = West + FVector(6000, 0, 0), Ahead = FVector::ForwardVector;
	AKRBuildableRailroadTrack* const Trunk = LayTrack(*Server, West, East);
	AKRBuildableRailroadTrack* const Exits[] = { LayTrack(*Server, West - FVector(9000, 0, 0), West),
		LayCurve(*Server, West + FVector(-9000, South, 0), Ahead, West, Ahead) };
	AKRBuildableRailroadTrack* const Entries[] = { LayTrack(*Server, East, East + FVector(9000, 0, 0)),
		LayCurve(*Server, East, Ahead, East + FVector(9000, South, 0), Ahead) };
	// The trunk is laid from west to east, so connection 0 is its western end. A westbound train
	// meets that fork from the single track and has to choose, while at connection 1 it comes in
	// from one of two branches.
	UKRRailroadTrackConnectionComponent* const Leading = Trunk->GetConnection(0);
	UKRRailroadTrackConnectionComponent* const Trailing = Trunk->GetConnection(1);
	Tick();
	Tick();

	for (const int32 Entry : { 0, 1 })
	{
		for (const int32 Exit : { 1, 0 })
		{
			// The engine faces to the west or to the east, and so does the wagon. The train always runs to the west.
			for (const TCHAR* const Drawing : { TEXT("DH"), TEXT("Dh"), TEXT("dh"), TEXT("dH") })
			{
				SCOPED_TRACE(testing::PrintToString(FString(Drawing)) + " from " + std::to_string(Entry) + " to " + std::to_string(Exit));
				Leading->SetSwitchPosition(Leading->GetSwitchPositionForTrack(Exits[Exit]));
				// The eastern switch is set against the train, to the entry it does not use. The
				// later check of this switch can therefore pass only if the train itself has
				// thrown it.
				Trailing->SetSwitchPosition(Trailing->GetSwitchPositionForTrack(Entries[1 - Entry]));
				const int32 Chosen = Leading->GetSwitchPosition();
				AKRTrain* const Train = PlaceTrain(FRailroadTrackPosition(Entries[Entry], 5000.f, -1.f), Drawing);
				// Vehicle 0 may stand at either end, depending on the drawing. If it is the
				// western one, a positive speed runs west; otherwise the sign must be turned.
				const float Velocity = GetVehicle(Train, 0)->GetActorLocation().X < GetVehicle(Train, 1)->GetActorLocation().X ? 2000.f : -2000.f;
				EXPECT_TRUE(AdvanceUntil(
					[&]
					{
						// The speed is renewed at each check, so that nothing slows the train for
						// long. From 5000 on the entry and over the trunk of 6000 it has about
						// 11000 to go, which takes 5.5 of the 12 seconds.
						Train->GetSimulationData().Velocity = Velocity;
						return Exits[Exit]->GetVehicles().Num() == 2;
					},
					12.0));
				EXPECT_EQ(Trailing->GetSwitchPosition(), Trailing->GetSwitchPositionForTrack(Entries[Entry]));
				EXPECT_EQ(Leading->GetSwitchPosition(), Chosen);
				EXPECT_NEAR(FVector::Dist(GetVehicle(Train, 0)->GetActorLocation(), GetVehicle(Train, 1)->GetActorLocation()), 1500.0, 30.0);
				// The loop walks a copy, since destroying a vehicle may change the consist. The
				// exits must be empty again, as the next run waits for exactly two vehicles on its
				// exit.
				for (AKRRailroadVehicle* const Vehicle : TArray<TObjectPtr<AKRRailroadVehicle>>(Train->GetConsist().Vehicles))
				{
					Vehicle->Destroy();
				}
			}
		}
	}
}

TEST_F(Switches, AClientWhoHearsOfASwitchTooLateSeesTheTrainOnTheRightTrack)
{
	OpenServer();
	const FVector Fork = Origin + FVector(12000, 0, 0), Ahead = FVector::ForwardVector, Beside(0, 500, 0), Length(7000, 0, 0);
	FirstTrack = LayTrack(*Server, Origin, Fork);
	AKRBuildableRailroadTrack* const Straight = LayTrack(*Server, Fork, Fork + Length * 4);
	// The siding ends 7000 further east and 500 to the side. From there on it runs parallel to the
	// straight track.
	AKRBuildableRailroadTrack* const Siding = LayCurve(*Server, Fork, Ahead, Fork + Length + Beside, Ahead);
	LayTrack(*Server, Fork + Length + Beside, Fork + Length * 4 + Beside);
	PowerTracks(FirstTrack);
	Tick();
	Tick();
	UKRRailroadTrackConnectionComponent* const Switch = FirstTrack->GetConnection(1);
	Switch->SetSwitchPosition(Switch->GetSwitchPositionForTrack(Straight));
	AKRTrain* const Train = PlaceTrain(At(6000), TEXT("DHH"));
	Advance(0.5);
	FTestBuilder& Ada = Seat(GetLocomotive(Train));
	const AKRTrain* const Seen = FindTrain(Ada.World, Train);
	// The delay begins after the player is seated, so that joining is not slowed. An engine faster
	// than 100 / 0.08 = 1250 units a second covers the last 100 before the fork within this delay.
	NetSockets::SetLocalConditions({ .Delay = 0.08 });
	Ada.Keys.Press(EKeys::W);
	ASSERT_TRUE(AdvanceUntil([&] { return GetVehicle(Train, 0)->GetActorLocation().X > Fork.X - 100; }, 20.0));

	Switch->SetSwitchPosition(Switch->GetSwitchPositionForTrack(Siding));
	// The last vehicle must be past the curve. There the tracks lie 500 apart, so a copy on the
	// wrong one misses the limit of 200 below.
	ASSERT_TRUE(AdvanceUntil([&] { return GetVehicle(Train, 2)->GetActorLocation().X > Fork.X + Length.X; }, 20.0));
	for (int32 Index = 0; Index < 3; ++Index)
	{
		EXPECT_LT(FVector::Dist(GetVehicle(Seen, Index)->GetActorLocation(), GetVehicle(Train, Index)->GetActorLocation()), 200.0) << Index;
	}
}

TEST_F(Switches, ALongTrainKeepsTogetherOnATightLoop)
{
	constexpr int32 NumTracks = 8;
	constexpr double Radius = 3000.0, Length = Radius * 2 * UE_DOUBLE_PI / NumTracks;
	OpenServer();
	TArray<AKRBuildableRailroadTrack*> Loop;
	for (int32 Index = 0; Index < NumTracks; ++Index)
	{
		const FRotator From(0, 360.0 / NumTracks * Index, 0), To(0, 360.0 / NumTracks * (Index + 1), 0);
		const FVector Start = From.Vector() * Radius;
		// Each track covers 45 degrees. Its tangents are as long as the arc, about 2356, which
		// keeps the spline close to the circle.
		Loop.Add(LayTrackAlong(*Server, Origin + FVector(10000, 0, 0) + Start,
			{ FSplinePointData(FVector::ZeroVector, From.RotateVector(FVector::RightVector) * Length),
				FSplinePointData(To.Vector() * Radius - Start, To.RotateVector(FVector::RightVector) * Length) }));
	}
	AKRTrain* const Train = PlaceTrain(FRailroadTrackPosition(Loop[3], 100.f, 1.f), TEXT("DHhHhHd"));
	for (const bool bReal : { true, false })
	{
		// Far from all players, the vehicles move without their actors.
		Train->ForEachVehicle([bReal](AKRRailroadVehicle& Vehicle) { Vehicle.SetForceRealMode(bReal); });
		for (const float Velocity : { 3500.f, -3500.f })
		{
			SCOPED_TRACE(testing::Message() << Velocity << (bReal ? " real" : " simulated"));
			// 200 frames of 0.1 seconds at 3500 make 70000 units, more than three rounds of a ring
			// of about 18850. All joints are crossed in both directions.
			for (int32 Frame = 0; Frame < 200; ++Frame)
			{
				Train->GetSimulationData().Velocity = Velocity;
				Tick(0.1f);
				for (int32 Index = 1; Index < 7; ++Index)
				{
					const AKRRailroadVehicle* const Pair[] = { GetVehicle(Train, Index - 1), GetVehicle(Train, Index) };
					// The distance between two centres less half of each length is the space
					// between the vehicles, negative if they overlap.
					const double Gap = FVector::Dist(Pair[0]->GetActorLocation(), Pair[1]->GetActorLocation())
						- (Pair[0]->GetLength() + Pair[1]->GetLength()) / 2;
					ASSERT_NEAR(Gap, 0.0, 50.0) << "before vehicle " << Index << " in frame " << Frame;
				}
			}
		}
	}
	int32 NumStanding = 0;
	for (const AKRBuildableRailroadTrack* const Track : Loop)
	{
		NumStanding += Track->GetVehicles().Num();
	}
	// A vehicle lost from the tracks, or listed on two of them, would change this sum.
	EXPECT_EQ(NumStanding, 7);
}
