/*
 * Runs trains in live game worlds and checks their physics, cab controls, power supply, saving and
 * what several machines show of the same train. A fixture test opens a world, lays a line, places
 * a train at a distance along it and moves it, either through a seated player's keys or by writing
 * the velocity directly. The server's train is the yardstick: the copies on the clients are looked
 * up from it and compared with it. Time passes through Advance, AdvanceUntil and Tick, so a key
 * press or a network setting shows its effect after one of these. Lengths are in centimetres and
 * speeds in centimetres per second.
 */
#include "Components/SkeletalMeshComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "Power/KRCircuitSubsystem.h"
#include "Representation/KRActorRepresentation.h"
#include "Representation/KRActorRepresentationManager.h"
#include "TrainFixture.h"
#include "SeedOf.h"
#include "Views.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

namespace
{
	// Adds nothing to the fixture; it gives these tests a suite name of their own, since TEST_F
	// takes the suite's name from the class.
	class Driving : public FTrainFixture
	{};

	/** An engine and two wagons on a straight line, worked out from the books: what pulls, what climbs and what holds back. */
	struct FPlainTrain
	{
		// Everything here is in kilograms, centimetres and seconds, as in the engine. A newton is
		// therefore 100 units of force and a kilonewton 100000.
		static constexpr double Gravity = 980.0;
		static constexpr double Kilonewton = 100.0 * 1000.0;
		// One engine of 80000 kg and two wagons of 20000 kg, 120000 kg together. It has to match
		// the train that is placed in the test.
		static constexpr double Mass = 80000.0 + 2 * 20000.0;

		// Place is the X distance from the start of the line, and Speed is signed, with negative
		// values for rolling backwards. Both are set by the caller and carried on by Run.
		double Place = 0;
		double Speed = 0;

		// Integrates the motion in steps of a millisecond, whatever the frame rate of the game, so
		// that one model serves as the reference for fast and slow frames. The train is treated as
		// a single point, which is on the slope as soon as Place exceeds ClimbFrom.
		void Run(double Seconds, double Throttle, double AirBrake, double ClimbFrom, double Grade)
		{
			constexpr double Step = 0.001;
			for (double Time = 0; Time < Seconds; Time += Step)
			{
				// One cm/s is 0.036 km/h, so a Speed of 1000 is 36 km/h.
				const double Kmh = Speed * 0.036;
				// The effort in kilonewtons is 500 up to 70 km/h, then falls by 5 for each km/h,
				// and from 140 km/h by 2. The pieces meet: at 140 both give 150. At 100 km/h it is
				// 500 - 5 * 30 = 350.
				const double Effort = Kmh < 70 ? 500 : Kmh < 140 ? 500 - 5 * (Kmh - 70) : 150 - 2 * (Kmh - 140);
				// The engine meets the wind, and the wagons ride in its lee.
				const double Wind = 0.5 * 1.25e-6 * 0.7 * 300 * 500 * Speed * Speed * (0.85 + 0.35 + 0.5);
				// Push has a sign: throttle drives forwards, and on the slope the weight pulls
				// backwards. Grade is the rise divided by the length, which is close enough to the
				// sine for a gentle slope.
				const double Push = Effort * Kilonewton * Throttle - (Place > ClimbFrom ? Mass * Gravity * Grade : 0);
				// Drag is a magnitude without a direction. Rolling resistance is 0.0015 of the
				// weight, about 1.8 kN here, and the full air brake adds 100 kN for each of the
				// three vehicles, 300 kN in all.
				const double Drag = Wind + 0.0015 * Mass * Gravity + 3 * 100 * Kilonewton * AirBrake;
				// Push goes in first and drag is then taken off whatever momentum results. Drag
				// can bring that to zero but not beyond, because of the Min. So a braked train on
				// a slope stays at exactly zero, instead of trembling or being pushed uphill by
				// its own brake.
				const double Momentum = Speed * Mass + Push * Step;
				Speed = (Momentum - FMath::Sign(Momentum) * FMath::Min(FMath::Abs(Momentum), Drag * Step)) / Mass;
				Place += Speed * Step;
			}
		}
	};
}

TEST_F(Driving, ATrainFollowsTheForcesOnItAtAnyFrameRate)
{
	constexpr double Climb = 200.0;
	// The same tolerances apply at 60 and at 8 frames a second, so an integration that depends on
	// the length of a frame fails in one of the two passes.
	for (const float Step : { 1.f / 60.f, 1.f / 8.f })
	{
		SCOPED_TRACE(Step);
		FString Error;
		Server = &OpenWorld(CourseMap, { NM_Standalone });
		Server->GetGameInstance()->CreateLocalPlayer(0, Error, true);
		Advance(1.0);
		// The model reads this list as the rise of each track: three level ones, then eight that
		// climb 200 each. That is why ClimbFrom starts at three track lengths and the grade is
		// Climb / TrackLength.
		LayPoweredLine({ 0, 0, 0, Climb, Climb, Climb, Climb, Climb, Climb, Climb, Climb });
		AKRTrain* const Train = PlaceTrain(At(4000), TEXT("DhH"));
		Advance(0.5);
		ASSERT_TRUE(GetLocomotive(Train)->DriverEnter(CastChecked<AKRCharacterPlayer>(Server->GetPlayer()->GetPawn())));
		const FTestKeys Keys(*this, Server->GetPlayer());

		const double ClimbFrom = 3 * TrackLength + 1500.0; // where the middle of the train begins to climb
		// Runs the game and the model side by side for one phase. The model starts from the
		// train's actual place and speed, so the error of one phase is not carried into the next.
		// The caller must already have pressed or released the keys that match Throttle and
		// AirBrake.
		const auto ExpectModel = [&](const char* Phase, double Seconds, double Throttle, double AirBrake)
		{
			Advance(0.5, Step); // The controls take a few frames to follow the driver.
			// The line runs along X, so the distance from Origin along that axis stands for the
			// distance on the track.
			const auto GetPlace = [&] { return GetVehicle(Train, 0)->GetActorLocation().X - Origin.X; };
			FPlainTrain Model{ GetPlace(), GetVelocity(Train) };
			Advance(Seconds, Step);
			Model.Run(Seconds, Throttle, AirBrake, ClimbFrom, Climb / TrackLength);
			EXPECT_NEAR(GetVelocity(Train), Model.Speed, 50.0) << Phase;
			EXPECT_NEAR(GetPlace(), Model.Place, 150.0) << Phase;
		};
		Keys.Press(EKeys::W);
		ExpectModel("full throttle", 8.0, 1, 0);
		Keys.Release(EKeys::W);
		ExpectModel("coasting uphill", 4.0, 0, 0);
		Keys.Press(EKeys::SpaceBar);
		// The time is long enough to include the stop, so this also checks that game and model
		// agree about standing on the slope.
		ExpectModel("braking", 20.0, 0, 1);
		EXPECT_EQ(GetVelocity(Train), 0.f) << "the brake holds the train on the slope";

		Keys.Release(EKeys::SpaceBar);
		Advance(2.0, Step);
		EXPECT_LT(GetVelocity(Train), -30.f) << "without a brake it rolls back";
		// Each pass opens a world of its own, so this one has to go before the next frame rate is
		// tried.
		CloseWorld(*Server);
	}
}

TEST_F(Driving, APlayerDrivesFromTheCabOverABadLineWhileAnotherWatches)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(4000), TEXT("DHd"));
	Train->SetTrainName(FText::FromString(TEXT("Marsh Runner")));
	Advance(0.5);
	FTestWorld& Watcher = OpenClient(*Server, TEXT("?Name=Bob"));
	FTestWorld& Client = OpenClient(*Server, TEXT("?Name=Ada"));
	FTestBuilder Ada(*this, *Server, Client, GetLocomotive(Train)->GetActorLocation() + FVector(-300, -350, 0));
	// The bad line begins only now, after both clients have joined, so it disturbs the driving and
	// not the joining.
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Loss = 0.05, .Seed = SeedOf(1) });
	Ada.Character->UnequipBuildGun();
	Ada.LookAt(GetLocomotive(Train)->GetActorLocation() + FVector(-300, 0, 250));
	Ada.Keys.Tap(EKeys::E);
	// Entering is asked for on the client and granted by the server. Once her own machine shows
	// the engine as her pawn, the answer has made the whole way back.
	ASSERT_TRUE(AdvanceUntil([&] { return Client.GetPlayer()->GetPawn() && Client.GetPlayer()->GetPawn()->IsA<AKRLocomotive>(); }, 3.0));
	EXPECT_EQ(Train->GetTrainStatus(), ETrainStatus::TS_ManualDriving);

	AKRTrain* const Driven = FindTrain(Client, Train);
	const AKRTrain* const Watched = FindTrain(Watcher, Train);
	ASSERT_TRUE(Driven && Watched);
	EXPECT_EQ(DrawTrain(Driven), TEXT("DHd"));
	Ada.Keys.Press(EKeys::W);
	Advance(2.0); // A lost update makes a machine's train speed up later, which is much only as long as it is slow.
	for (int32 Frame = 0; Frame < 250; ++Frame)
	{
		// Vehicle 2 is the last one, so the check also covers how the rest of the train is placed
		// behind the engine.
		const auto GetPlace = [](const AKRTrain* Copy) { return GetVehicle(Copy, 2)->GetActorLocation().X; };
		const double Before[] = { GetPlace(Driven), GetPlace(Watched) };
		Tick();
		// In each frame both copies should advance as far as the server's speed takes the train.
		// The tolerance grows with it: for an expected 40 cm it is 2 + 4 = 6 cm. Both a standstill
		// and a sudden leap to catch up would break this.
		const double Expected = GetVelocity(Train) * DefaultStep;
		ASSERT_NEAR(GetPlace(Driven) - Before[0], Expected, 2.0 + Expected * 0.1) << "the driver's train jerks in frame " << Frame;
		ASSERT_NEAR(GetPlace(Watched) - Before[1], Expected, 2.0 + Expected * 0.1) << "the watcher's train jerks in frame " << Frame;
		// Even motion alone would not show a copy that is steadily in the wrong place, so the
		// distance to the server's train is limited too.
		ASSERT_NEAR(GetPlace(Driven), GetPlace(Train), 150.0);
	}
	EXPECT_GT(GetVelocity(Train), 100 * Kmh);
	EXPECT_NEAR(Watched->GetClientTrainData().GetSpeed(), GetVelocity(Train), 100.f);
	EXPECT_GT(Watched->GetClientTrainData().GetTractiveShare(), 0.2f);

	Ada.Keys.Release(EKeys::W);
	Ada.Keys.Press(EKeys::SpaceBar);
	ASSERT_TRUE(AdvanceUntil([&] { return GetVelocity(Train) == 0.f; }, 20.0));
	// The server's train stands already, but the copies need time to come to rest where it did
	// before they are held to 5 cm.
	Advance(4.0);
	// The cast gives both pointers the same type, without which the braced list has no element
	// type to deduce.
	for (const AKRTrain* const Copy : { const_cast<const AKRTrain*>(Driven), Watched })
	{
		EXPECT_EQ(DrawTrain(Copy), TEXT("DHd"));
		for (int32 Index = 0; Index < 3; ++Index)
		{
			EXPECT_LT(FVector::Dist(GetVehicle(Copy, Index)->GetActorLocation(), GetVehicle(Train, Index)->GetActorLocation()), 5.0);
		}
	}
	Ada.Keys.Release(EKeys::SpaceBar);
	Ada.Keys.Tap(EKeys::E);
	Advance(1.0);
	EXPECT_FALSE(GetLocomotive(Train)->GetDriver());
	EXPECT_EQ(Client.GetPlayer()->GetPawn(), Ada.Character);
	EXPECT_EQ(Train->GetTrainStatus(), ETrainStatus::TS_Parked);

	// The maps still show the train, though it has no driver any more.
	Advance(2.0);
	// The watcher's train is looked up again because Watched points to a const train.
	for (AKRTrain* const Copy : { Driven, FindTrain(Watcher, Train) })
	{
		const UKRActorRepresentation* const Representation = AKRActorRepresentationManager::Get(Copy->GetWorld())->FindActorRepresentation(Copy);
		ASSERT_TRUE(Representation);
		EXPECT_LT(FVector::Dist(Representation->GetActorLocation(), Train->GetRealActorLocation()), 10.0);
	}
}

TEST_F(Driving, ALineThatIsCutOffWhileATrainBrakesIsDarkButKeepsItsFuse)
{
	FString Error;
	Server = &OpenWorld(CourseMap, { NM_Standalone });
	Server->GetGameInstance()->CreateLocalPlayer(0, Error, true);
	Advance(1.0);
	LayFlatLine();
	UKRPowerConnectionComponent* const ThirdRail = FirstTrack->GetThirdRail();
	// This is read before the load is added, while the link that feeds the line is the first in
	// the list. The test later cuts and restores exactly this link.
	UKRCircuitConnectionComponent* const Source = ThirdRail->GetHiddenConnections()[0];
	AKRBuildablePowerPole* const Load = SpawnPowerLoad(*Server, Origin + FVector(0, 3000, 0), 0.f);
	// The load hangs on the third rail itself, so after the cut it stays in one circuit with the
	// engine and away from the source.
	ThirdRail->AddHiddenConnection(GetSocket(Load));
	AKRLocomotive* const Engine = GetLocomotive(PlaceTrain(At(4000), TEXT("D")));
	Advance(0.5);
	ASSERT_TRUE(Engine->DriverEnter(CastChecked<AKRCharacterPlayer>(Server->GetPlayer()->GetPawn())));
	const FTestKeys Keys(*this, Server->GetPlayer());

	// An engine that brakes gives back more than it takes itself, but less than a platform needs.
	for (const float Consumption : { 0.f, 20.f })
	{
		SCOPED_TRACE(Consumption);
		// With 0 the braking engine has a surplus after the cut, and with 20 there is a shortage.
		// In neither case may the line count as powered or the fuse blow.
		GetPowerInfo(Load)->SetTargetConsumption(Consumption);
		Keys.Press(EKeys::W);
		Advance(4.0);
		Keys.Release(EKeys::W);
		// S against the forward motion brakes with the motors, which then feed the line.
		Keys.Press(EKeys::S);
		Advance(0.5);
		// The cut only tests something if the engine is really producing at that moment, so the
		// test gives up here otherwise.
		ASSERT_GT(Engine->GetPowerInfo()->GetBaseProduction(), 5.f);

		// S is still held, so the engine goes on braking for a second with nothing but the load on
		// its circuit.
		ThirdRail->RemoveHiddenConnection(Source);
		Advance(1.0);
		EXPECT_FALSE(Engine->HasPower());
		Keys.Release(EKeys::S);
		Advance(0.5);
		// Checked after the braking has ended as well, when the line has consumers but no producer
		// left.
		EXPECT_FALSE(Load->GetPowerCircuit()->IsFuseTriggered());
		// Power must come back from the link alone, with no fuse to reset. It also restores the
		// line for the second pass.
		ThirdRail->AddHiddenConnection(Source);
		Advance(0.5);
		EXPECT_TRUE(Engine->HasPower());
	}
}

TEST_F(Driving, AMovingTrainAndItsPowerSurviveARestart)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* Train = PlaceTrain(At(8000), TEXT("DhHd"));
	Train->SetTrainName(FText::FromString(TEXT("Marsh Runner")));
	// A second train makes it matter that the trains are told apart and listed in their old order
	// after the restart.
	PlaceTrain(At(1000), TEXT("H"));
	Advance(0.5);
	Train->GetSimulationData().Velocity = 2000.f;
	Advance(1.0);
	const float Velocity = GetVelocity(Train);
	const FVector Place = GetVehicle(Train, 1)->GetActorLocation();

	RestartServer();
	ASSERT_EQ(Trains().Num(), 2);
	// The old pointer belonged to the world that is gone, so the train has to be fetched anew
	// before it is used.
	Train = Trains()[0];
	EXPECT_EQ(Train->GetTrainName().ToString(), TEXT("Marsh Runner"));
	EXPECT_EQ(DrawTrain(Train), TEXT("DhHd"));
	EXPECT_EQ(Train->GetLastVehicle(), GetVehicle(Train, 3));
	// No frame has run yet, so this compares the bare loaded state with the saved one, to within 1
	// cm/s and 1 cm.
	EXPECT_NEAR(GetVelocity(Train), Velocity, 1.f);
	EXPECT_NEAR(GetVehicle(Train, 1)->GetActorLocation().X, Place.X, 1.0);
	Tick();
	// The first frame may cost a little speed through resistance, but a train that starts again
	// from rest or jumps to another place would fail here.
	EXPECT_NEAR(GetVelocity(Train), Velocity, 20.f);
	EXPECT_NEAR(GetVehicle(Train, 1)->GetActorLocation().X, Place.X + Velocity * DefaultStep, 5.0);

	Advance(0.5);
	AKRBuildableRailroadTrack* const Below = Train->GetFirstVehicle()->GetTrackPosition().GetTrack();
	// Both ends of the train are engines. Their shoes must hold exactly one link, to the rail
	// below, so that a link restored from the save does not stay beside a freshly made one.
	for (const int32 Index : { 0, 3 })
	{
		const UKRPowerConnectionComponent* const Shoe = GetLocomotive(Train, Index)->GetSlidingShoe();
		EXPECT_EQ(Shoe->GetNumHiddenConnections(), 1);
		EXPECT_TRUE(Shoe->HasHiddenConnection(Below->GetThirdRail()));
		EXPECT_EQ(Shoe->GetCircuitID(), Below->GetThirdRail()->GetCircuitID());
	}
	EXPECT_EQ(AKRCircuitSubsystem::Get(Server->Get())->GetCircuits().Num(), 1) << "the circuit of the save lives on beside the new one";
}

TEST_F(Driving, TheServerTamesForgedInputs)
{
	// The parameters of the remote call as they lie in memory. ProcessEvent reads them by
	// position, so the order and the types must match the signature of ServerUpdateState exactly;
	// the names do not matter.
	struct FState
	{
		int32 Reverser, Steering;
		float Throttle, DynamicBrake, AirBrake;
		bool Horn;
	};
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(8000), TEXT("DHD"));
	Advance(0.5);
	// Sends a state from the client's copy as if its own controls had produced it. Going through
	// ProcessEvent routes the call to the server like any other remote call, and the short wait
	// lets it arrive.
	const auto Forge = [this](const AKRTrain* Copy, int32 Engine, const FState& State)
	{
		UObject* const Movement = GetLocomotive(Copy, Engine)->GetLocomotiveMovementComponent();
		// ProcessEvent wants memory that it may write to, so it gets a copy of the const state.
		FState Parameters = State;
		Movement->ProcessEvent(Movement->FindFunctionChecked(TEXT("ServerUpdateState")), &Parameters);
		Advance(0.1);
	};
	// Reads what the server has made of the inputs. The steering is not among the values that are
	// compared.
	const auto Read = [Train](int32 Engine)
	{
		const UKRLocomotiveMovementComponent& Movement = *GetLocomotive(Train, Engine)->GetLocomotiveMovementComponent();
		return std::tuple(Movement.GetReverser(), Movement.GetThrottle(), Movement.GetDynamicBrake(), Movement.GetAirBrake(), Movement.GetHornInput());
	};

	FTestBuilder& Ada = Seat(GetLocomotive(Train));
	AKRTrain* const Seen = FindTrain(Ada.World, Train);
	// The client does not send inputs of its own while it takes the train for a self-driving one.
	SetValue(Seen, TEXT("mIsSelfDrivingEnabled"), true);
	Advance(0.2);
	Forge(Seen, 0, { 1000, -1000, 1e9f, -5.f, NAN, true });
	// Values out of range end at their limits: 1000 becomes 1, 1e9 becomes 1 and -5 becomes 0.
	// NaN, which no comparison can put in order, has to end as 0.
	EXPECT_EQ(Read(0), std::tuple(1, 1.f, 0.f, 0.f, false));
	// Engine 2 has no driver and takes the controls of the leading one, so it must receive the
	// tamed values too.
	EXPECT_EQ(Read(2), std::tuple(1, 1.f, 0.f, 0.f, false));
	// Two engines at a full 500 kN each, in the engine's units of force. An untamed throttle would
	// show up here as a multiple of that.
	EXPECT_NEAR(Train->GetSimulationData().TractiveForce, 2 * 500 * 100000.f, 1.f);

	// This time the flag is set on the server's train, whereas before only the client's copy had
	// it. The server must now refuse the inputs instead of limiting them.
	SetValue(Train, TEXT("mIsSelfDrivingEnabled"), true);
	Advance(1.0);
	Forge(Seen, 0, { -1, 1, 1.f, 1.f, 1.f, true });
	EXPECT_EQ(std::get<0>(Read(0)), 0) << "a train that drives itself obeys nobody";
}

TEST(TrainValues, FollowTheirLimits)
{
	// The first rate holds for moving away from zero and the second for moving back. In 0.1 s that
	// is 0.5 or 0.1, so 0.5 rises to 1 but falls to 0.4. Starting from exactly 0 the step is 0.1
	// upwards and 0.5 downwards. From 0.5 to 0.45 the step ends at the target instead of
	// overshooting to 0.4.
	const FTrainInputRate Rate{ 5.f, 1.f };
	for (const auto& [Current, Target, Expected] : std::initializer_list<std::tuple<float, float, float>>{ { 0.5f, 1.f, 1.f }, { 0.5f, 0.f, 0.4f },
			 { -0.5f, -1.f, -1.f }, { -0.5f, 0.f, -0.4f }, { 0.f, 1.f, 0.1f }, { 0.f, -1.f, -0.5f }, { 0.5f, 0.45f, 0.45f } })
	{
		EXPECT_FLOAT_EQ(Rate.Step(0.1f, Current, Target), Expected) << Current << " to " << Target;
	}

	FClientTrainData Data;
	// The arguments fill the bytes from the lowest up. A speed of 5000 is cut to the maximum of
	// 4000 and gives ff, 0.5 gives 80 (127.5 rounded up), NaN gives 00, and 3 is cut to 1 and
	// gives ff.
	Data.Pack(5000.f, 0.5f, NAN, 3.f);
	EXPECT_EQ(Data.PackedData, 0xff0080ffu);
	EXPECT_EQ(Data.GetSpeed(), 4000.f);
}

TEST_F(Driving, ADriverWhoKeepsHisSeatDrivesWhenNobodyElseDoes)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(8000), TEXT("DHDHD"));
	Advance(0.5);
	FTestBuilder& Ada = Seat(GetLocomotive(Train, 0), TEXT("Ada"));
	// Three ways in which the train loses its leading driver: he gets out, his machine
	// disconnects, or the train derails and is put back. Ada stays in the front engine through all
	// of them and should have control afterwards.
	const TFunction<void(FTestBuilder&)> Ways[] = {
		[](FTestBuilder& Bob) { Bob.Keys.Tap(EKeys::E); },
		[this](FTestBuilder& Bob) { CloseWorld(Bob.World); },
		[this, Train](FTestBuilder&)
		{
			Train->NetMulticast_OnDerail(0.f);
			Advance(2.0);
			Train->Rerail();
		},
	};
	for (const auto& StopDriving : Ways)
	{
		// The loop variable is a reference into Ways, so the difference of the addresses is the
		// index of the pass. With a copy it would mean nothing.
		SCOPED_TRACE(&StopDriving - Ways);
		AKRLocomotive* const Other = GetLocomotive(Train, &StopDriving == Ways ? 2 : 4);
		if (&StopDriving != &Ways[2])
		{
			FTestBuilder& Bob = Seat(Other, &StopDriving == Ways ? TEXT("Bob") : TEXT("Cleo"));
			// Whoever sits down last takes control from Ada, and only because of that does his
			// leaving put it to the test.
			EXPECT_EQ(Train->GetMultipleUnitMaster(), Other);
			StopDriving(Bob);
		}
		else
		{
			// Here nobody else is seated. The function ignores its argument and derails the train
			// under Ada.
			StopDriving(Ada);
		}
		Advance(2.0);
		EXPECT_EQ(Train->GetMultipleUnitMaster(), GetLocomotive(Train, 0));
		EXPECT_EQ(GetVelocity(Train), 0.f);
		EXPECT_EQ(Train->GetTrainStatus(), ETrainStatus::TS_ManualDriving);
		// Being named as the master is not enough: her keys must actually move the train again.
		Ada.Keys.Press(EKeys::W);
		Advance(2.0);
		EXPECT_GT(GetVelocity(Train), 100.f);
		Ada.Keys.Release(EKeys::W);
		Ada.Keys.Press(EKeys::SpaceBar);
		ASSERT_TRUE(AdvanceUntil([&] { return GetVelocity(Train) == 0.f; }, 20.0));
		Ada.Keys.Release(EKeys::SpaceBar);
		Ada.Keys.Tap(EKeys::SpaceBar);
	}
}

TEST_F(Driving, AHostDrivesOnWhenTheDriverOfAnotherEngineGetsOut)
{
	FString Error;
	// The host plays on the server itself, so his input takes no way through the network, unlike
	// that of the clients in the other tests.
	Server = &OpenWorld(CourseMap + FString(TEXT("?listen")), { NM_ListenServer });
	Server->GetGameInstance()->CreateLocalPlayer(0, Error, true);
	Advance(1.0);
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(8000), TEXT("DHD"));
	Advance(0.5);
	FTestBuilder& Bob = Seat(GetLocomotive(Train, 2), TEXT("Bob"));
	// He enters after Bob and so takes control of the train, while Bob keeps his seat in engine 2.
	ASSERT_TRUE(GetLocomotive(Train)->DriverEnter(CastChecked<AKRCharacterPlayer>(Server->GetPlayer()->GetPawn())));
	const FTestKeys Keys(*this, Server->GetPlayer());
	Keys.Press(EKeys::W);
	Advance(2.0);
	const float Velocity = GetVelocity(Train);
	EXPECT_GT(Velocity, 100.f);

	const FLogLines Log(TEXT("LogRailroad"));
	// The category has to let ordinary messages through, or the line counted below would not
	// appear. It is set to Warning at the end.
	Server->Exec(TEXT("log LogRailroad Log"));
	Bob.Keys.Tap(EKeys::E);
	ASSERT_TRUE(AdvanceUntil([&] { return !GetLocomotive(Train, 2)->GetDriver(); }));
	Advance(2.0);
	// W has been held all along, so the train must still be gaining speed. If Bob's leaving had
	// cut the throttle, it would be slower by now.
	EXPECT_GT(GetVelocity(Train), Velocity);
	EXPECT_EQ(Train->GetMultipleUnitMaster(), GetLocomotive(Train));

	Keys.Release(EKeys::W);
	Keys.Tap(EKeys::E);
	Advance(1.0);
	EXPECT_FALSE(Train->GetMultipleUnitMaster());
	// The count covers both departures. A single message means that Bob's leaving did not clear
	// the master, and that the host's did.
	EXPECT_EQ(Log.Count(TEXT("ClearMultipleUnitControlMaster, success.")), 1);
	Server->Exec(TEXT("log LogRailroad Warning"));
}

TEST_F(Driving, APlayerTakesOverAMovingTrain)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(50000), TEXT("DH"));
	Advance(0.2);
	Train->GetSimulationData().Velocity = -3000.f;
	FTestBuilder& Ada = Seat(GetLocomotive(Train));
	// The train has lost some speed while Ada was joining, so the comparison starts from what is
	// left. The next line makes sure that it is still rolling backwards fast enough.
	const float Velocity = GetVelocity(Train);
	ASSERT_LT(Velocity, -1000.f);
	Ada.Keys.Tap(EKeys::SpaceBar); // The brake is on, until somebody takes it off.
	Ada.Keys.Press(EKeys::S);
	Advance(2.0);
	// S means braking against forward motion, but here the train already rolls backwards, so it
	// has to pull that way. Two seconds must add more than 300 cm/s.
	EXPECT_LT(GetVelocity(Train), Velocity - 300.f) << "the reverser follows the motion";
}

TEST_F(Driving, TheKeysThatADriverHeldWhenHeLeftHaveNoEffect)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(12500), TEXT("DH"));
	Advance(0.5);
	FTestBuilder& Ada = Seat(GetLocomotive(Train));
	// Gets out while the throttle and horn keys are down and lets go of them only afterwards, so
	// their release comes too late for the engine. The lambda returns nothing because ASSERT
	// macros need that; a failed one leaves the lambda but not the test.
	const auto LeaveWithKeysHeld = [&]
	{
		Ada.Keys.Press(EKeys::W);
		Ada.Keys.Press(EKeys::LeftMouseButton);
		Advance(0.5);
		// Proves that the horn was sounding, so that its silence afterwards means something.
		EXPECT_TRUE(GetLocomotive(Train)->GetLocomotiveMovementComponent()->GetHornInput());
		Ada.Keys.Tap(EKeys::E);
		Advance(0.5);
		Ada.Keys.Release(EKeys::W);
		Ada.Keys.Release(EKeys::LeftMouseButton);
		ASSERT_FALSE(GetLocomotive(Train)->GetDriver());
		for (const AKRTrain* const Copy : { const_cast<const AKRTrain*>(Train), const_cast<const AKRTrain*>(FindTrain(Ada.World, Train)) })
		{
			EXPECT_FALSE(GetLocomotive(Copy)->GetLocomotiveMovementComponent()->GetHornInput());
		}
	};
	LeaveWithKeysHeld();
	ASSERT_TRUE(AdvanceUntil([&] { return GetVelocity(Train) == 0.f; }, 10.0));
	EXPECT_TRUE(GetLocomotive(Train)->DriverEnter(Ada.ServerCharacter));
	Advance(1.0);
	Ada.Keys.Tap(EKeys::SpaceBar); // This releases the brake.
	Advance(1.0);
	// The brake is off and the line is level, so a throttle left over from her last stay would set
	// the train in motion.
	EXPECT_EQ(GetVelocity(Train), 0.f);
	EXPECT_FALSE(GetLocomotive(Train)->GetLocomotiveMovementComponent()->GetHornInput());

	// In a train that drives itself, the horn is all that the player has.
	Train->SetSelfDrivingEnabled(true);
	Train->SetMultipleUnitMaster(GetLocomotive(Train), true);
	Advance(0.5);
	// The same departure again, now with the train under its own control, where the horn could get
	// stuck in the same way.
	LeaveWithKeysHeld();
}

TEST_F(Driving, ATrainStopsWhenItsDriversMachineFallsSilentAndObeysWhenItIsHeardAgain)
{
	OpenServer();
	TArray<double> Flat;
	// Sixty level tracks leave room for more than half a minute of running.
	Flat.SetNumZeroed(60);
	LayPoweredLine(Flat);
	AKRTrain* const Train = PlaceTrain(At(4000), TEXT("DH"));
	Advance(0.5);
	FTestBuilder& Ada = Seat(GetLocomotive(Train));
	// Drops every packet for the given time and then restores a perfect line. The key stays
	// pressed on the client meanwhile.
	const auto FallSilent = [&](double Seconds)
	{
		NetSockets::SetLocalConditions({ .Loss = 1.0 });
		Advance(Seconds);
		NetSockets::SetLocalConditions({});
	};
	Ada.Keys.Press(EKeys::W);
	Advance(8.0);
	const float Velocity = GetVelocity(Train);
	FallSilent(2.0);
	// A gap of two seconds must not interrupt the drive: the train keeps its last inputs and goes
	// on gaining speed.
	EXPECT_GT(GetVelocity(Train), Velocity + 200.f);

	Advance(0.5);
	FallSilent(25.0);
	// After 25 seconds without a word the train must have come to a stop by itself.
	EXPECT_EQ(GetVelocity(Train), 0.f);
	Advance(3.0);
	// W was never released, so the train has to pull away again without a new key press.
	EXPECT_GT(GetVelocity(Train), 300.f);
}

TEST_F(Driving, ATruckThatATrainHasHitDrivesOffTheTrack)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(4000), TEXT("DH"));
	// The truck stands on the track at a right angle to it, so its way forward is along Y and
	// leads off the rails.
	const FTransform Across(FRotator(0, 90, 0), Origin + FVector(14000, 0, 50));
	auto* const Truck = (*Server)->SpawnActor<AKRWheeledVehicle>(LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), Across);
	Truck->GetFuelInventory()->AddStack(FInventoryStack(20, LoadContentClass(TEXT("Generators/Desc_Peat"))));
	const FTestBuilder Ada(*this, *Server, OpenClient(*Server, TEXT("?Name=Ada")), Across.GetLocation() + FVector(0, 900, 0));
	ASSERT_TRUE(Truck->DriverEnter(Ada.ServerCharacter));
	Advance(1.0);
	const FVector Start = Truck->GetActorLocation();

	// The condition sets the speed before it answers, so the train is held at 72 km/h while it
	// pushes and the collision cannot slow it down.
	const auto RollUntil = [&](const auto& IsDone) { return AdvanceUntil([&] { return Train->GetSimulationData().Velocity = 72.0 * Kmh, IsDone(); }, 15.0); };
	// A shift of 20 cm shows that the train has reached the truck. Only then does the driver step
	// on it.
	ASSERT_TRUE(RollUntil([&] { return FVector::Dist(Truck->GetActorLocation(), Start) > 20.0; }));
	Ada.Keys.Press(EKeys::W);
	EXPECT_TRUE(RollUntil([&] { return FMath::Abs(Truck->GetActorLocation().Y - Start.Y) > 600.0; }));
	// Leaving the track sideways counts only if the truck was not carried far along the line
	// first.
	EXPECT_LT(FMath::Abs(Truck->GetActorLocation().X - Start.X), 2000.0);
}

TEST_F(Driving, ALongTrainThatLeavesAPlayerDoesNotStopInHisView)
{
	constexpr int32 NumVehicles = 22;
	OpenServer();
	TArray<double> Flat;
	Flat.SetNumZeroed(50);
	LayPoweredLine(Flat);
	AKRTrain* const Train = PlaceTrain(At(45000), FString::ChrN(NumVehicles, 'D'));
	Train->SetTrainName(FText::FromString(TEXT("Marsh Runner")));
	Advance(0.5);
	FTestWorld& Watcher = OpenClient(*Server, TEXT("?Name=Bob"));
	// Bob is the only player so far, so the first controller is his. He must be moved before Ada
	// joins.
	FWalkerFixture::Place(CastChecked<ACharacter>((*Server)->GetFirstPlayerController()->GetPawn()), Origin);
	FTestBuilder& Ada = Seat(GetLocomotive(Train));
	Advance(1.0);
	AKRTrain* const Seen = FindTrain(Watcher, Train);
	ASSERT_TRUE(Seen);
	ASSERT_EQ(Seen->GetConsist().Vehicles.Num(), NumVehicles);

	const UKRActorRepresentation* const OnMap = AKRActorRepresentationManager::Get(Watcher.Get())->FindActorRepresentation(Seen);
	// Two legs: away from Bob until none of the 22 vehicles is shown, and back until all of them
	// are.
	for (const auto& [Key, NumShownAtEnd] : { TPair<FKey, int32>(EKeys::W, 0), { EKeys::S, NumVehicles } })
	{
		Ada.Keys.Press(Key);
		int32 NumShown = -1;
		// Starts at the other end of the range: 22 when they should vanish and 0 when they should
		// appear. The first frame therefore passes the comparison below.
		int32 LastNumShown = NumVehicles - NumShownAtEnd;
		for (int32 Frame = 0; Frame < 3000 && NumShown != NumShownAtEnd; ++Frame)
		{
			Tick();
			NumShown = 0;
			for (int32 Index = 0; Index < Seen->GetConsist().Vehicles.Num(); ++Index)
			{
				const AKRRailroadVehicle* const Vehicle = GetVehicle(Seen, Index);
				NumShown += !Vehicle->IsHidden();
				// A hidden vehicle may be anywhere, while one that is shown must be within 5 m of
				// its real place. A copy left standing in view fails here.
				const double Error = Vehicle->IsHidden() ? 0.0 : FVector::Dist(Vehicle->GetActorLocation(), GetVehicle(Train, Index)->GetActorLocation());
				ASSERT_LT(Error, 500.0) << "vehicle " << Index << " in frame " << Frame;
			}
			// The number may only go in one direction, so a vehicle that disappears and comes back
			// is caught.
			ASSERT_TRUE(NumShownAtEnd == 0 ? NumShown <= LastNumShown : NumShown >= LastNumShown) << "a vehicle flickers in frame " << Frame;
			LastNumShown = NumShown;
			// The marker on the map may lag by 1.5 seconds of travel plus 10 m. At 2000 cm/s that
			// is 4000 cm.
			ASSERT_LT(FVector::Dist(OnMap->GetActorLocation(), Train->GetRealActorLocation()), 1000.0 + 1.5 * FMath::Abs(GetVelocity(Train)))
				<< "on the map in frame " << Frame;
			// Keeps the loop running for the first 300 frames even if the goal is already met. It
			// has to come after LastNumShown is stored, or the -1 would upset the next comparison.
			NumShown = Frame < 300 ? -1 : NumShown;
		}
		EXPECT_EQ(NumShown, NumShownAtEnd);
		Ada.Keys.Release(Key);
		Ada.Keys.Press(EKeys::SpaceBar);
		const AKRTrain* const Own = FindTrain(Ada.World, Train); // The driver can only change the direction once she sees her train stand.
		ASSERT_TRUE(AdvanceUntil([&] { return GetVelocity(Train) == 0.f && GetVelocity(Own) == 0.f; }, 60.0));
		Ada.Keys.Release(EKeys::SpaceBar);
	}
}

TEST_F(Driving, ATrainThatAClientHasRunIntoAnotherGetsBackToItsPlace)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(4000), TEXT("D"));
	Train->SetTrainName(FText::FromString(TEXT("Marsh Runner")));
	PlaceTrain(At(4000 + GetLocomotive(Train)->GetLength() - 30), TEXT("D")); // Trains that are put back after an accident may overlap a little.
	Advance(0.5);
	FTestWorld& Client = OpenClient(*Server, TEXT("?Name=Ada"));
	Advance(1.0);

	// A client's train leaves its place while the client hears nothing.
	AKRLocomotive* const Seen = GetLocomotive(FindTrain(Client, Train));
	// One long shift towards the other train, and one of 45 cm back. The second checks that a
	// small error is put right as well as a large one.
	for (const float Distance : { 2000.f, -45.f })
	{
		// This is a copy of the position. It takes effect when it is handed back, and then on the
		// client alone, while the server's train stays where it is.
		FRailroadTrackPosition Place = Seen->GetTrackPosition();
		float Moved = 0.f;
		AKRRailroadSubsystem::MoveTrackPosition(Place, Distance, Moved, 0.f);
		Seen->SetTrackPosition(Place);
		Advance(5.0);
		EXPECT_LT(FVector::Dist(Seen->GetActorLocation(), GetLocomotive(Train)->GetActorLocation()), 10.0) << "after " << Distance;
	}
}

TEST_F(Driving, ATrainThatStopsAbruptlyDoesNotRunOnForOthers)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(5000), TEXT("DHH"));
	Train->SetTrainName(FText::FromString(TEXT("Marsh Runner")));
	Advance(0.5);
	FTestWorld& Client = OpenClient(*Server, TEXT("?Name=Ada"));
	Advance(1.0);
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.02, .Seed = SeedOf(1) });
	const AKRRailroadVehicle* const Seen = GetVehicle(FindTrain(Client, Train), 0);
	for (int32 Frame = 0; Frame < 300; ++Frame)
	{
		// Written again before every frame, so that resistance does not slow the train before the
		// sudden stop.
		Train->GetSimulationData().Velocity = 2500.f;
		Tick();
	}
	Train->GetSimulationData().Velocity = 0.f;
	for (int32 Frame = 0; Frame < 200; ++Frame)
	{
		Tick();
		// One-sided on purpose: the copy may lag behind while the news travels, but it must not
		// run on past the real train by more than 150 cm.
		ASSERT_LT(Seen->GetActorLocation().X, GetVehicle(Train, 0)->GetActorLocation().X + 150.0) << "in frame " << Frame;
	}
	EXPECT_NEAR(Seen->GetActorLocation().X, GetVehicle(Train, 0)->GetActorLocation().X, 5.0);
}

TEST_F(Driving, AnEngineSetsOffWithoutAJerkForADriverWhoHearsTheServerLate)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(5000), TEXT("D"));
	Train->SetTrainName(FText::FromString(TEXT("Marsh Runner")));
	Advance(0.5);
	const FTestBuilder& Ada = Seat(GetLocomotive(Train));
	Advance(1.0);
	NetSockets::SetLocalConditions({ .Delay = 0.25 });
	const AKRRailroadVehicle* const Driven = GetVehicle(FindTrain(Ada.World, Train), 0);
	Ada.Keys.Press(EKeys::W);
	for (int32 Frame = 0; Frame < 100; ++Frame)
	{
		const double Before = Driven->GetActorLocation().X;
		Tick();
		// Her copy may set off late, but it must not be pulled back when the server's older
		// positions arrive. The 0.1 cm is for rounding.
		ASSERT_GT(Driven->GetActorLocation().X, Before - 0.1) << "in frame " << Frame;
	}
	EXPECT_GT(GetVelocity(Train), 1000.f);
}

TEST_F(Driving, APlayerWhomATrainPushesSeesHimselfInHisPlaceOnceItStands)
{
	OpenServer();
	LayFlatLine();
	FTestBuilder Ada(*this, *Server, OpenClient(*Server, TEXT("?Name=Ada")), Origin + FVector(8000, 900, 0));
	NetSockets::SetLocalConditions({ .Delay = 0.05 });
	AKRTrain* const Train = PlaceTrain(At(8000), TEXT("D"));
	Advance(1.0);
	const FVector OnTrack = GetLocomotive(Train)->GetActorLocation() + FVector(1500, 0, 70);
	// She is moved on the server alone, and the second that follows gives her own machine time to
	// take over the new place.
	Place(Ada.ServerCharacter, OnTrack);
	Advance(1.0);
	for (int32 Frame = 0; Frame < 120; ++Frame)
	{
		Train->GetSimulationData().Velocity = 1300.f;
		Tick();
	}
	Train->GetSimulationData().Velocity = 0.f;
	Advance(6.0); // The client's copy of the train first runs on, and takes her with it.
	// Makes sure that the train has pushed her along and not passed her by, before the two views
	// of her place are compared.
	EXPECT_GT(Ada.ServerCharacter->GetActorLocation().X, OnTrack.X + 2000.0);
	EXPECT_LT(FVector::Dist(Ada.ServerCharacter->GetActorLocation(), Ada.Character->GetActorLocation()), 2.0);
}

TEST_F(Driving, APlayerOnTheRoofOfARollingTrainStandsStillOnHisOwnMachine)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(4000), TEXT("D"));
	Train->SetTrainName(FText::FromString(TEXT("Marsh Runner")));
	FTestBuilder& Bob = Seat(GetLocomotive(Train), TEXT("Bob"));
	FTestBuilder Ada(*this, *Server, OpenClient(*Server, TEXT("?Name=Ada")), Origin + FVector(4000, 900, 0));
	NetSockets::SetLocalConditions({ .Delay = 0.05 });
	const FBox Engine = GetLocomotive(Train)->GetComponentsBoundingBox();
	Place(Ada.ServerCharacter, FVector(Engine.GetCenter().X, Engine.GetCenter().Y, Engine.Max.Z));
	Advance(2.0);

	const AKRLocomotive* const Seen = GetLocomotive(FindTrain(Ada.World, Train));
	// Her place relative to the engine as her own machine shows both. The delay of the train
	// itself drops out of it.
	const auto GetPlaceOnRoof = [&] { return Ada.Character->GetActorLocation() - Seen->GetActorLocation(); };
	const FVector Start = GetPlaceOnRoof();
	// A reference, so that the same counter can be read again after the ride. It counts how often
	// the server has overruled her movement.
	const int32& Corrections = Ada.Character->GetCharacterMovement()->GetPredictionData_Client_Character()->NumCorrections;
	const int32 CorrectionsBefore = Corrections;
	Bob.Keys.Press(EKeys::W);
	for (int32 Frame = 0; Frame < 150; ++Frame)
	{
		Tick();
		// The engine has already made the way of this frame, and she follows in the next one.
		const double WayInFrame = FMath::Abs(GetVelocity(Train)) * DefaultStep;
		ASSERT_LT(FVector::Dist(GetPlaceOnRoof(), Start), 20.0 + 1.5 * WayInFrame) << "in frame " << Frame;
	}
	EXPECT_GT(GetVelocity(Train), 1500.f);
	// Riding along must agree with the server without a single correction; otherwise she might
	// look steady and still be put back again and again.
	EXPECT_EQ(Corrections, CorrectionsBefore);
}

TEST_F(Driving, PlayersWhoStandCloseTogetherOnARollingTrainSeeEachOtherThere)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(4000), TEXT("D"));
	FTestBuilder& Bob = Seat(GetLocomotive(Train), TEXT("Bob"));
	FTestBuilder Ada(*this, *Server, OpenClient(*Server, TEXT("?Name=Ada")), Origin + FVector(4000, 900, 0));
	FTestBuilder Cleo(*this, *Server, OpenClient(*Server, TEXT("?Name=Cleo")), Origin + FVector(4000, 1200, 0));
	const FBox Engine = GetLocomotive(Train)->GetComponentsBoundingBox();
	const FVector Roof(Engine.GetCenter().X, Engine.GetCenter().Y, Engine.Max.Z);
	Place(Ada.ServerCharacter, Roof);
	// Only 75 cm from Ada, so that a copy of one that lags behind would get in the way of the
	// other.
	Place(Cleo.ServerCharacter, Roof + FVector(75, 0, 0));
	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	Advance(2.0);

	// Tells how far the watcher sees the other player from where she really is on the engine. Both
	// places are taken relative to the engine on the same machine, so a train that is shown late
	// does not count as an error.
	const auto GetWayBehind = [&](const FTestBuilder& Watcher, const FTestBuilder& Other)
	{
		const AActor* const Shown = CastChecked<AActor>(FindOnClient(Watcher.World, Other.ServerCharacter));
		const AActor* const ShownEngine = CastChecked<AActor>(FindOnClient(Watcher.World, GetLocomotive(Train)));
		const FVector RealPlace = Other.ServerCharacter->GetActorLocation() - GetLocomotive(Train)->GetActorLocation();
		return FVector::Dist(Shown->GetActorLocation() - ShownEngine->GetActorLocation(), RealPlace);
	};
	const auto GetRealPlace = [&] { return Ada.ServerCharacter->GetActorLocation() - GetLocomotive(Train)->GetActorLocation(); };
	const FVector Start = GetRealPlace();
	Bob.Keys.Press(EKeys::W);
	for (int32 Frame = 0; Frame < 100; ++Frame)
	{
		Tick();
		ASSERT_LT(GetWayBehind(Ada, Cleo), 100.0) << "in frame " << Frame;
		ASSERT_LT(GetWayBehind(Cleo, Ada), 100.0) << "in frame " << Frame;
	}
	EXPECT_GT(GetVelocity(Train), 1500.f);

	Bob.Keys.Release(EKeys::W);
	Bob.Keys.Press(EKeys::SpaceBar);
	ASSERT_TRUE(AdvanceUntil([&] { return GetVelocity(Train) == 0.f; }, 30.0));
	Advance(10.0); // The copies of the train take some time to come to its place.
	EXPECT_LT(GetWayBehind(Ada, Cleo), 2.0);
	EXPECT_LT(GetWayBehind(Cleo, Ada), 2.0);
	EXPECT_LT(FVector::Dist(GetRealPlace(), Start), 2.0) << "the other one has held her back";
}

TEST_F(Driving, WhoeverJoinsWhileATrainRollsSeesTheRiderOnItsRoofAtOnce)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(4000), TEXT("D"));
	FTestBuilder& Bob = Seat(GetLocomotive(Train), TEXT("Bob"));
	const FTestBuilder Ada(*this, *Server, OpenClient(*Server, TEXT("?Name=Ada")), Origin + FVector(4000, 900, 0));
	const FBox Engine = GetLocomotive(Train)->GetComponentsBoundingBox();
	Place(Ada.ServerCharacter, FVector(Engine.GetCenter().X, Engine.GetCenter().Y, Engine.Max.Z));
	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	Bob.Keys.Press(EKeys::W);
	ASSERT_TRUE(AdvanceUntil([&] { return GetVelocity(Train) > 1500.f; }, 20.0));

	FTestWorld& Cleo = OpenClient(*Server, TEXT("?Name=Cleo"));
	// Once is enough, since the rider does not move on the roof and the offset stays the same
	// while the train rolls.
	const FVector RealPlace = Ada.ServerCharacter->GetActorLocation() - GetLocomotive(Train)->GetActorLocation();
	TArray<FVector> Seen;
	double MaxError = 0.0;
	// Does its work while it is asked: from the first time that both the rider and the engine
	// exist at the client, it takes 100 samples and keeps the worst error.
	const auto HasLooked = [&]
	{
		const AActor* const Shown = Cast<AActor>(FindOnClient(Cleo, Ada.ServerCharacter));
		const AActor* const ShownEngine = Cast<AActor>(FindOnClient(Cleo, GetLocomotive(Train)));
		// While Cleo is joining, either of the two may not have arrived yet. Such moments give no
		// sample.
		if (Shown && ShownEngine)
		{
			Seen.Add(ShownEngine->GetActorLocation());
			MaxError = FMath::Max(MaxError, FVector::Dist(Shown->GetActorLocation() - ShownEngine->GetActorLocation(), RealPlace));
		}
		return Seen.Num() == 100;
	};
	ASSERT_TRUE(AdvanceUntil(HasLooked, 10.0));
	// Shows that the engine was moving on her screen during the samples, so the small error is not
	// that of a standing train.
	EXPECT_GT(FVector::Dist(Seen[0], Seen.Last()), 1000.0);
	EXPECT_LT(MaxError, 2.0);
}

TEST_F(Driving, ARollingTrainCarriesLimpPlayersAlongAndThrowsNobodyIntoTheAirAtTheGapBetweenWagons)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(20000), TEXT("DHHHHH"));
	const AKRRailroadVehicle* const Wagon = GetVehicle(Train, 2);
	const FBox Bounds = Wagon->GetComponentsBoundingBox();
	// Both are offsets from the wagon's own location. Gap lies 120 cm beyond the end of its
	// bounds, so with a half length of 800 it would be 920 along X.
	const FVector Roof(0, 0, Bounds.Max.Z - Wagon->GetActorLocation().Z), Gap = Roof + FVector(Bounds.GetExtent().X + 120.0, 0, 0);
	const FTestBuilder Ada(*this, *Server, OpenClient(*Server, TEXT("?Name=Ada")), Wagon->GetActorLocation() + FVector(0, 900, 0));
	const FTestBuilder Bob(*this, *Server, OpenClient(*Server, TEXT("?Name=Bob")), Wagon->GetActorLocation() + FVector(Gap.X, 900, 0));
	const AKRCharacterPlayer& OnRoof = *Ada.ServerCharacter;
	const AKRCharacterPlayer& AtGap = *Bob.ServerCharacter;
	for (const float Speed : { 300.f, 2500.f, 3000.f })
	{
		SCOPED_TRACE(Speed);
		const auto RollUntil = [&](double MaxSeconds, const auto& IsDone)
		{ return AdvanceUntil([&] { return Train->GetSimulationData().Velocity = Speed, IsDone(); }, MaxSeconds); };
		// The condition is never met, so this simply rolls for the given time at the held speed.
		const auto Roll = [&](double Seconds) { RollUntil(Seconds, [] { return false; }); };
		Roll(0.2);
		for (const auto& [Player, Start] : { std::pair(&Ada, Roof), std::pair(&Bob, Gap) })
		{
			// Both the client's and the server's character are moved, so that neither has to
			// correct the other first.
			Place(Player->Character, Wagon->GetActorLocation() + Start);
			Place(Player->ServerCharacter, Wagon->GetActorLocation() + Start);
		}
		Roll(0.4);
		Ada.ServerCharacter->RagdollCharacter(true);
		Bob.ServerCharacter->RagdollCharacter(true);
		double Highest = 0.0;
		// Also notes how high the player at the gap gets above the roof, because a throw in
		// between would not show once he has landed.
		const auto AreUp = [&]
		{
			Highest = FMath::Max(Highest, AtGap.GetActorLocation().Z - Wagon->GetActorLocation().Z - Roof.Z);
			return !OnRoof.IsRagdolled() && !AtGap.IsRagdolled();
		};
		EXPECT_TRUE(RollUntil(10.0, AreUp));
		EXPECT_LT(Highest, 250.0);
		EXPECT_LT(FMath::Abs(OnRoof.GetActorLocation().X - Wagon->GetActorLocation().X), 300.0);
	}
}

TEST_F(Driving, WhoeverJumpsOrFallsLimpOnTheContainerOfARollingWagonStaysThere)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(5000), TEXT("DH"));
	AKRFreightWagon* const Wagon = CastChecked<AKRFreightWagon>(GetVehicle(Train, 1));
	Wagon->GetFreightInventory()->AddStack(FInventoryStack(20000, LoadContentClass(TEXT("Items/Desc_Water"))), true);
	const FTestBuilder Ada(*this, *Server, OpenClient(*Server, TEXT("?Name=Ada")), Wagon->GetActorLocation() + FVector(0, 900, 0));
	AKRCharacterPlayer& Rider = *Ada.ServerCharacter;
	const auto RollUntil = [&](double MaxSeconds, const auto& IsDone)
	{ return AdvanceUntil([&] { return Train->GetSimulationData().Velocity = 2000.f, IsDone(); }, MaxSeconds); };
	const auto GetPlaceOnWagon = [&] { return Rider.GetActorLocation().X - Wagon->GetActorLocation().X; };

	// The container is as high as the wagon, so it depends on the place which of them a player stands on.
	bool bHasStoodOnContainer = false;
	for (const double Start : { 400.0, 200.0, 0.0, -200.0, -400.0 })
	{
		SCOPED_TRACE(Start);
		const FVector Roof = Wagon->GetActorLocation() + FVector(Start, 0, 400);
		Place(&Rider, Roof);
		Place(Ada.Character, Roof);
		RollUntil(0.5, [] { return false; });
		// Standing on something other than the wagon's own mesh is taken as standing on the
		// container.
		bHasStoodOnContainer |= Rider.GetMovementBase() && Rider.GetMovementBase() != Wagon->GetMesh();
		Ada.Keys.Press(EKeys::SpaceBar);
		// The key stays down until the server sees the jump; the landing is awaited separately. If
		// the wagon rolled on beneath the rider, the place compared afterwards would be off.
		EXPECT_TRUE(RollUntil(1.0, [&] { return Rider.GetCharacterMovement()->IsFalling(); }));
		Ada.Keys.Release(EKeys::SpaceBar);
		EXPECT_TRUE(RollUntil(3.0, [&] { return Rider.GetCharacterMovement()->IsMovingOnGround(); }));
		RollUntil(0.5, [] { return false; });
		EXPECT_NEAR(GetPlaceOnWagon(), Start, 200.0);
	}
	// Without this, the test could pass although each start happened to put the rider on the wagon
	// itself.
	EXPECT_TRUE(bHasStoodOnContainer);

	const double Start = GetPlaceOnWagon();
	Rider.RagdollCharacter(true);
	EXPECT_TRUE(RollUntil(10.0, [&] { return !Rider.IsRagdolled(); }));
	EXPECT_NEAR(GetPlaceOnWagon(), Start, 200.0);
}

TEST_F(Driving, PlayersOnSlowLinesSeeALimpRiderWhereHeLiesOnTheRoof)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(12000), TEXT("DHHHH"));
	const AKRRailroadVehicle* const Wagon = GetVehicle(Train, 2);
	const FVector Roof(Wagon->GetActorLocation().X, Wagon->GetActorLocation().Y, Wagon->GetComponentsBoundingBox().Max.Z);
	const FTestBuilder Ada(*this, *Server, OpenClient(*Server, TEXT("?Name=Ada")), Roof);
	const FTestBuilder& Bob = Seat(GetLocomotive(Train), TEXT("Bob"));
	NetSockets::SetLocalConditions({ .Delay = 0.15, .Loss = 0.05, .Seed = SeedOf(1) });
	Bob.Keys.Press(EKeys::W);
	Advance(6.0);
	Ada.ServerCharacter->RagdollCharacter(true);
	Advance(1.0);
	ASSERT_GT(GetVelocity(Train), 2000.f);
	// Checks the whole time that she is limp, and ends early once a check has failed.
	while (Ada.ServerCharacter->IsRagdolled() && !HasFailure())
	{
		Tick();
		for (const FTestBuilder* const Player : { &Ada, &Bob })
		{
			const auto* const Body = Cast<AKRCharacterPlayer>(FindOnClient(Player->World, Ada.ServerCharacter));
			const auto* const Shown = Cast<AKRRailroadVehicle>(FindOnClient(Player->World, Wagon));
			ASSERT_TRUE(Body && Shown);
			// The pelvis shows where the limp body is drawn, which need not be where the actor is.
			// It is compared with the wagon on the same machine, for the rider herself and for the
			// driver.
			EXPECT_LT(FMath::Abs(Body->GetMesh3P()->GetBoneLocation(TEXT("Pelvis")).X - Shown->GetActorLocation().X), 500.0);
		}
	}
}

TEST_F(Driving, APlayerWhoIsJoiningListsTheTrainsThatHaveArrived)
{
	OpenServer();
	LayFlatLine();
	for (const double Place : { 10000, 20000, 30000, 40000 })
	{
		PlaceTrain(At(Place), TEXT("D"));
	}
	Advance(0.5);

	int32 NumFramesWithGaps = 0;
	// Runs at least 60 connections with different patterns of loss, and up to 600 if none of them
	// has yet shown a gap in the list.
	for (int32 Seed = 1; Seed <= 60 || (NumFramesWithGaps == 0 && Seed <= 600); ++Seed)
	{
		NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.1, .Loss = 0.4, .Seed = SeedOf(Seed) });
		FTestWorld& Client = OpenClient(*Server, TEXT("?Name=Ada"), FTestWorld::FOptions(), 0.0);
		const auto HasAllTrains = [&]
		{
			AKRRailroadSubsystem* const OnClient = AKRRailroadSubsystem::Get(Client.Get());
			if (!OnClient)
			{
				return false;
			}
			// The list can arrive before the trains it refers to, and their entries are null until
			// then. Frames with such entries are counted, since they are the case that matters
			// here.
			NumFramesWithGaps += ValueOf<TArray<TObjectPtr<AKRTrain>>>(OnClient, TEXT("mTrains")).Contains(nullptr);
			TArray<AKRTrain*> Listed;
			OnClient->GetAllTrains(Listed);
			// Whatever the raw list holds, callers must get only trains that have arrived.
			EXPECT_FALSE(Listed.Contains(nullptr));
			return Listed.Num() == 4;
		};
		EXPECT_TRUE(AdvanceUntil(HasAllTrains, 60.0));
		// The client leaves before the next pass, so that just one is joining at a time.
		CloseWorld(Client);
	}
	EXPECT_GT(NumFramesWithGaps, 0) << "All trains have always arrived before the list of them.";
}
