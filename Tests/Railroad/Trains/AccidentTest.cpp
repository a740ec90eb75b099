/*
 * Drives trains into each other on a test server and checks how they stop, derail, look to clients
 * and come back onto the track. The fixture opens worlds and places trains from drawings with one
 * letter per vehicle; Meet then holds the speeds until the crash. Two tests skip the crash and
 * derail the train directly. The random test lets PlayAccidents mix collisions, repairs and silent
 * network lines, after which DescribeWrongWrecks compares a client's vehicles with the server's.
 * Comparisons come after a pause, because wrecks need time to settle and updates need time to
 * arrive.
 */
#include "Buildables/KRDismantleInterface.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/NetDriver.h"
#include "EngineUtils.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "Net/NetSocketObserver.h"
#include "Rounds.h"
#include "StateOf.h"
#include "TrainFixture.h"
#include "Views.h"

namespace
{
	class Accidents : public FTrainFixture
	{
	protected:
		// The mount makes the map path /TrainTests/FarLine resolvable, so it has to happen before
		// a test opens that world.
		static void SetUpTestSuite() { FPackageName::RegisterMountPoint(TEXT("/TrainTests/"), FPaths::ProjectDir() + TEXT("Tests/Railroad/Trains/Content/")); }

		/** Puts clay into all wagons, which have no container while they are empty. */
		void FillWagons()
		{
			for (AKRFreightWagon* const Wagon : TActorRange<AKRFreightWagon>(Server->Get()))
			{
				Wagon->GetFreightInventory()->AddStack(FInventoryStack(50, LoadContentClass(TEXT("Items/Desc_Clay"))));
			}
		}

		/** Lets trains roll with the velocities that they have when they meet. */
		void Meet(AKRTrain* First, double FirstKmh, AKRTrain* Second, double SecondKmh)
		{
			// Velocities are written again before each tick, so neither drag nor brakes change the
			// speed at impact. Only a tick that leaves both trains at exactly zero counts as the
			// meeting, and 300 ticks without one are a failure.
			for (int32 Frame = 0; Frame < 300; ++Frame)
			{
				First->GetSimulationData().Velocity = FirstKmh * Kmh;
				Second->GetSimulationData().Velocity = SecondKmh * Kmh;
				Tick();
				if (GetVelocity(First) == 0.f && GetVelocity(Second) == 0.f)
				{
					return;
				}
			}
			ADD_FAILURE() << "the trains never meet";
		}

		/** Lets trains collide and be put back for a while, as the lines of some players fall silent. Returns what has happened. */
		FString PlayAccidents(const TArray<FTestWorld*>& Clients, FRandomStream& Random)
		{
			constexpr double Silences[] = { 1.0, 5.0, 20.0 };
			FString Story;
			// Maps a player's port to the time when his silence ends. A second silence for the
			// same port replaces the first end, so it can also shorten the silence.
			TMap<int32, double> SilentPorts;
			double NextEvent = Random.FRandRange(0.5f, 4.f);
			const double Length = Random.FRandRange(6.f, 20.f);
			for (double Now = 0.0; Now < Length; Now += DefaultStep)
			{
				Tick();
				for (auto& [Port, End] : SilentPorts)
				{
					if (Now > End)
					{
						// Conditions with nothing but a port put that line back to the defaults.
						// The entry stays in the map, so this repeats in later frames, which does
						// no harm until a new silence moves the end.
						NetSockets::SetLocalConditions({ .Port = Port });
					}
				}
				if (Now < NextEvent)
				{
					continue;
				}
				// The next event is counted from the planned time of this one. As one frame
				// handles at most one event, the gaps stay close to 0.2 to 3 seconds.
				NextEvent += Random.FRandRange(0.2f, 3.f);
				AKRTrain* const Train = Trains()[Random.RandHelper(Trains().Num())];
				const int32 Player = Random.RandHelper(Clients.Num());
				const int32 Event = Random.RandHelper(5);
				// Two of five events silence a player. The other three act on the chosen train: a
				// wreck is put back, and a train on the track gets a new speed in either
				// direction, up to 3000 cm/s or 108 km/h.
				if (Event < 2)
				{
					const double Silence = Silences[Random.RandHelper(3)];
					const int32 Port = (*Clients[Player])->GetNetDriver()->GetSocket()->GetLocalAddress().Port;
					SilentPorts.Add(Port, Now + Silence);
					NetSockets::SetLocalConditions({ .Loss = 1.0, .Port = Port });
					Story += FString::Printf(TEXT("\n%.1f player %d hears nothing for %g s"), Now, Player, Silence);
				}
				else if (Train->IsDerailed())
				{
					Train->Rerail();
					Story += FString::Printf(TEXT("\n%.1f train %d is put back"), Now, Trains().Find(Train));
				}
				else
				{
					Train->GetSimulationData().Velocity = Random.FRandRange(-3000.f, 3000.f);
					Story += FString::Printf(TEXT("\n%.1f train %d rolls with %g"), Now, Trains().Find(Train), GetVelocity(Train));
				}
			}
			// Trains still on the track lose their speed here, so that the later comparison does
			// not measure the lag of a moving train.
			for (AKRTrain* const Train : Trains())
			{
				Train->GetSimulationData().Velocity = 0.f;
			}
			// A silence of 20 seconds can outlast the whole play. Without this reset the client
			// would still be deaf when it is compared.
			NetSockets::SetLocalConditions({});
			return Story;
		}

		/** Returns a line for each vehicle and each container that a client shows elsewhere than the server, or in another state. */
		FString DescribeWrongWrecks(const FTestWorld& Client) const
		{
			// Distances are in centimetres and the turn is in degrees.
			constexpr double MaxVehicleError = 15.0, MaxTurn = 5.0, MaxContainerError = 50.0;
			// A train that is put back can press a wreck into the ground, where it finds no rest. Each client pushes it out differently between two updates.
			constexpr double MaxPressedError = 200.0;
			FString Lines;
			for (AKRRailroadVehicle* const Vehicle : TActorRange<AKRRailroadVehicle>(Server->Get()))
			{
				AKRRailroadVehicle* const Copy = Cast<AKRRailroadVehicle>(FindOnClient(Client, Vehicle));
				if (!Copy || Copy->IsDerailed() != Vehicle->IsDerailed() || Copy->IsHidden())
				{
					Lines += Vehicle->GetName();
					// The order of the questions matters: a missing copy must not be asked
					// anything, and a hidden one is reported as hidden whatever its state. What
					// remains is a difference in the derailed state, so a derailed copy means that
					// the server's vehicle is whole.
					Lines += !Copy           ? TEXT(" is missing\n")
						: Copy->IsHidden()   ? TEXT(" is hidden\n")
						: Copy->IsDerailed() ? TEXT(" seems to be a wreck\n")
											 : TEXT(" seems whole\n");
					continue;
				}
				// The container is looked up by name among the vehicle's own objects. Engines and
				// empty wagons yield null, and their container error then counts as zero.
				const auto FindContainer = [](AKRRailroadVehicle* Wagon)
				{ return Cast<USceneComponent>(StaticFindObjectFast(nullptr, Wagon, AKRFreightWagon::CargoMeshComponentName)); };
				const USceneComponent* const Container = FindContainer(Vehicle);
				const double Error = FVector::Dist(Copy->GetActorLocation(), Vehicle->GetActorLocation());
				const double Turn = FMath::RadiansToDegrees(Copy->GetActorQuat().AngularDistance(Vehicle->GetActorQuat()));
				const double ContainerError = Container ? FVector::Dist(FindContainer(Copy)->GetComponentLocation(), Container->GetComponentLocation()) : 0.0;
				// A body that is still awake on the server has found no rest, so it gets the wide
				// limit of 200 cm instead of 15. The limits for turn and container stay the same.
				const double MaxError = Vehicle->GetMesh()->RigidBodyIsAwake() ? MaxPressedError : MaxVehicleError;
				if (Error > MaxError || Turn > MaxTurn || ContainerError > MaxContainerError)
				{
					Lines += FString::Printf(TEXT("%s is off by %.0f and turned by %.0f degrees, and its container is off by %.0f\n"), *Vehicle->GetName(),
						Error, Turn, ContainerError);
				}
			}
			return Lines;
		}
	};
}

// Only the closing speed decides, not the single speeds. West minus East gives 25, 35, 60 - 40 =
// 20, 80 - 40 = 40, 0 + 25 = 25 and 20 + 20 = 40 km/h. Up to 25 the trains stop and stay whole,
// from 35 on both derail, so the cases place the limit somewhere between.
TEST_F(Accidents, TrainsThatCollideStopOrDerailByTheirClosingSpeed)
{
	using enum ETrainStatus;
	// The first train stands in the west. Both drawings begin in the east, so positive velocities lead there.
	const struct
	{
		const TCHAR* West;
		double WestKmh;
		const TCHAR* East;
		double EastKmh;
		ETrainStatus Outcome;
	} Cases[] = {
		{ TEXT("DH"), 25, TEXT("HD"), 0, TS_Parked },
		{ TEXT("DH"), 35, TEXT("HD"), 0, TS_Derailed },
		{ TEXT("Dh"), 60, TEXT("Hd"), 40, TS_Parked },
		{ TEXT("DH"), 80, TEXT("HD"), 40, TS_Derailed },
		{ TEXT("Hd"), 0, TEXT("Dh"), -25, TS_Parked },
		{ TEXT("HD"), 20, TEXT("DH"), -20, TS_Derailed },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		OpenServer();
		LayFlatLine();
		// The first vehicle stands at the given position and the second 1500 cm west of it. The
		// facing ends are therefore the first vehicle of West at 10000 and the last of East at
		// 13100.
		AKRTrain* const West = PlaceTrain(At(10000), Case.West);
		AKRTrain* const East = PlaceTrain(At(14600), Case.East);
		Advance(0.2);
		Meet(West, Case.WestKmh, East, Case.EastKmh);
		EXPECT_EQ(West->GetTrainStatus(), Case.Outcome);
		EXPECT_EQ(East->GetTrainStatus(), Case.Outcome);
		if (Case.Outcome == TS_Parked)
		{
			const AKRRailroadVehicle* const Front = West->GetFirstVehicle();
			const AKRRailroadVehicle* const Back = East->GetLastVehicle();
			// The distance between the two centres minus half of each length leaves the space
			// between the vehicles. It must be nearly zero: they touch without overlapping.
			const double Gap = Back->GetActorLocation().X - Front->GetActorLocation().X - (Front->GetLength() + Back->GetLength()) / 2;
			EXPECT_NEAR(Gap, 0.0, 10.0);
			Advance(1.0);
			EXPECT_EQ(GetVelocity(West), 0.f);
		}
		CloseWorld(*Server);
	}
}

// Follows one wreck from the crash to its repair, on the server and on the driver's client. The
// driver can neither drive nor dismantle it, but she can step out, walk up to it and put it back
// with the use key.
TEST_F(Accidents, AWreckLiesBesideTheTrackUntilAPlayerPutsItBack)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(15000), TEXT("DH"));
	Train->SetTrainName(FText::FromString(TEXT("Marsh Runner")));
	PlaceTrain(At(20000), TEXT("H"));
	Advance(0.5);
	FTestBuilder& Ada = Seat(GetLocomotive(Train));
	const AKRTrain* const Seen = FindTrain(Ada.World, Train);
	Meet(Train, 100, Trains()[1], 0);
	FVector OnTrack, Direction;
	// The track position still names the place on the rails after the vehicle has left them. It
	// serves as the reference for how far the wreck was thrown and for where it must return.
	GetVehicle(Train, 0)->GetTrackPosition().GetWorldLocationAndDirection(OnTrack, Direction);
	// Ten updates per second are fewer than the frames, so the client has to fill the time between
	// them itself.
	GetVehicle(Train, 0)->NetUpdateFrequency = 10.f;
	FVector Shown = GetVehicle(Seen, 0)->GetActorLocation(), LastStep = FVector::ZeroVector;
	double Jerks = 0.0;
	for (int32 Frame = 0; Frame < 240; ++Frame)
	{
		Tick();
		const FVector Step = GetVehicle(Seen, 0)->GetActorLocation() - Shown;
		Shown += Step;
		// Adds up how much the movement changes from frame to frame. Steps of 0, 10, 20, 10, 0
		// give 40, while a stuttering 0, 20, 0, 20, 0 covers the same way and gives 80. Stutter
		// thus shows even when the wreck ends in the right place.
		Jerks += FVector::Dist(Step, LastStep);
		LastStep = Step;
	}
	EXPECT_LT(Jerks, 1000.0) << "the wreck slides smoothly also between two updates";
	for (int32 Index = 0; Index < 2; ++Index)
	{
		AKRRailroadVehicle* const Wreck = GetVehicle(Train, Index);
		for (AKRRailroadVehicle* const Copy : { Wreck, GetVehicle(Seen, Index) })
		{
			EXPECT_TRUE(Copy->IsDerailed());
			EXPECT_FALSE(Copy->GetMesh()->RigidBodyIsAwake());
			EXPECT_GT(FVector::Dist(Copy->GetActorLocation(), OnTrack), 500.0);
			EXPECT_NEAR(Copy->GetActorLocation().Z, -40.0, 5.0) << "the chassis lies on the rails, as the wheelsets do not collide";
		}
		TArray<TSubclassOf<UKRConstructDisqualifier>> Reasons;
		IKRDismantleInterface::Execute_GetDismantleDisqualifiers(Wreck, Reasons, {});
		EXPECT_TRUE(Reasons.Contains(UKRDDRailwayVehicleDerailed::StaticClass()));
		EXPECT_FALSE(IKRDismantleInterface::Execute_CanDismantle(Wreck));
	}
	Ada.Keys.Press(EKeys::W);
	Advance(1.0);
	EXPECT_EQ(Train->GetSimulationData().TractiveForce, 0.f);
	Ada.Keys.Release(EKeys::W);
	Ada.Keys.Tap(EKeys::E);
	Advance(1.0);

	const FVector Beside = GetVehicle(Seen, 1)->GetActorLocation() + FVector(0, 350, 0);
	// The server's body and the client's own body are moved together, so that both sides agree
	// where she stands when she uses the wreck.
	Place(Ada.ServerCharacter, Beside);
	Place(Ada.Character, Beside);
	Ada.Character->UnequipBuildGun();
	Ada.LookAt(GetVehicle(Seen, 1)->GetActorLocation() + FVector(0, 0, 250));
	Ada.Keys.Tap(EKeys::E);
	Advance(4.0);
	EXPECT_EQ(Train->GetTrainStatus(), ETrainStatus::TS_Parked);
	for (const AKRTrain* const Copy : { const_cast<const AKRTrain*>(Train), Seen })
	{
		EXPECT_LT(FVector::Dist(GetVehicle(Copy, 0)->GetActorLocation(), OnTrack), 5.0);
		// The second vehicle belongs 1500 cm behind the first. It gets a wider tolerance than the
		// first.
		EXPECT_LT(FVector::Dist(GetVehicle(Copy, 1)->GetActorLocation(), OnTrack - FVector(1500, 0, 0)), 15.0);
		EXPECT_FALSE(GetVehicle(Copy, 1)->IsDerailed());
	}
	EXPECT_TRUE(IKRDismantleInterface::Execute_CanDismantle(GetVehicle(Train, 1)));
}

// The crash falls completely into a silence, so the clients miss the moment of derailing and must
// learn the result from later updates. The second half does the same with the return to the track.
TEST_F(Accidents, AWreckLiesWhereItIsAlsoForPlayersWhoseLinesWereSilent)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(5000), TEXT("DH"));
	AKRTrain* const Other = PlaceTrain(At(15000), TEXT("H"));
	FillWagons();
	Advance(0.5);
	FTestWorld& Watcher = OpenClient(*Server, TEXT("?Name=Bob"));
	FWalkerFixture::Place(CastChecked<ACharacter>((*Server)->GetFirstPlayerController()->GetPawn()), Origin + FVector(0, 3000, 100));
	FTestBuilder& Ada = Seat(GetLocomotive(Train));
	Advance(1.0);
	Train->GetSimulationData().Velocity = 50 * Kmh;
	Advance(0.2);
	// No port is named, unlike in PlayAccidents, so the loss is not aimed at one player. It begins
	// before the trains touch and lasts until three seconds after.
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	Meet(Train, 50, Other, 0);
	Advance(3.0);
	NetSockets::SetLocalConditions(FNetLineConditions());
	Advance(8.0);
	for (const AKRRailroadVehicle* const Wreck : TActorRange<AKRRailroadVehicle>(Server->Get()))
	{
		for (const FTestWorld* const Client : { &Watcher, &Ada.World })
		{
			const AKRRailroadVehicle* const Copy = CastChecked<AKRRailroadVehicle>(FindOnClient(*Client, Wreck));
			EXPECT_TRUE(Copy->IsDerailed());
			EXPECT_LT(FVector::Dist(Copy->GetActorLocation(), Wreck->GetActorLocation()), 5.0);
		}
	}

	// They hear together that the trains are back on the track, and that these have no collision since, because they are simulated.
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	for (AKRTrain* const Each : { Train, Other })
	{
		Each->Rerail();
	}
	for (AKRRailroadVehicle* const Vehicle : TActorRange<AKRRailroadVehicle>(Server->Get()))
	{
		Vehicle->SetForceSimulationMode(true);
	}
	Advance(1.0);
	NetSockets::SetLocalConditions(FNetLineConditions());
	Advance(8.0);
	EXPECT_EQ(DescribeWrongWrecks(Watcher), FString());
	EXPECT_EQ(DescribeWrongWrecks(Ada.World), FString());
}

// Server, three clients and their bodies serve for all rounds, while the trains are new in each.
// The loop ends with the first failure, whose message carries the story of the round.
TEST_F(Accidents, WrecksLieWhereTheyAreForAllPlayersWhateverTheirLinesHaveMissed)
{
	const FRounds Rounds(6);
	OpenServer();
	LayFlatLine();
	TArray<FTestWorld*> Clients;
	TArray<AKRCharacterPlayer*> Bodies;
	for (const TCHAR* const Name : { TEXT("?Name=Ada"), TEXT("?Name=Bob"), TEXT("?Name=Cy") })
	{
		Clients.Add(&OpenClient(*Server, Name));
		Bodies.Add(CastChecked<AKRCharacterPlayer>(GetServerController(*Clients.Last())->GetPawn()));
	}
	for (int32 Round = Rounds.First; Round < Rounds.End && !HasFailure(); ++Round)
	{
		FRandomStream Random(SeedOf(Round + 1));
		PlaceTrain(At(12000), Random.RandHelper(2) ? TEXT("DHD") : TEXT("DH"));
		PlaceTrain(At(26000), Random.RandHelper(2) ? TEXT("DHH") : TEXT("DD"));
		Advance(0.5);
		for (AKRTrain* const Train : Trains())
		{
			if (Random.RandHelper(2))
			{
				// The index of the train picks the body, so Ada can sit in the first train and Bob
				// in the second. Cy only watches.
				GetLocomotive(Train)->DriverEnter(Bodies[Trains().Find(Train)]);
			}
			// The first train rolls east with 1000 to 3000 cm/s and the other west with half of
			// such a speed. They start with a closing speed of at least 1500 cm/s, or 54 km/h,
			// which is well above the derailing limit.
			Train->GetSimulationData().Velocity = Random.FRandRange(1000.f, 3000.f) * (Train == Trains()[0] ? 1.f : -0.5f);
		}
		FillWagons();
		const FString Story = PlayAccidents(Clients, Random);
		Advance(10.0);
		// This player joins when everything is over. He has seen no collision and no event, so his
		// picture must come from the lasting state alone.
		FTestWorld& Latecomer = OpenClient(*Server, TEXT("?Name=Dot"));
		Advance(2.0);
		for (const FTestWorld* const Client : { Clients[0], Clients[1], Clients[2], &Latecomer })
		{
			EXPECT_EQ(DescribeWrongWrecks(*Client), FString())
				<< "in round " << Round << " for " << TCHAR_TO_UTF8(*StateOf(Client->GetPlayer())->GetPlayerName()) << TCHAR_TO_UTF8(*Story);
		}
		CloseWorld(Latecomer);
		// All vehicles go before the next round places its trains, because the world stays open.
		// The pause after it lets the clients hear of it.
		for (AKRRailroadVehicle* const Vehicle : TActorRange<AKRRailroadVehicle>(Server->Get()))
		{
			Vehicle->Destroy();
		}
		Advance(0.5);
	}
}

TEST_F(Accidents, AWreckIsSeenAlsoByAPlayerWhoKnowsNoTracksThere)
{
	OpenServer();
	TArray<double> Flat;
	Flat.SetNumZeroed(50);
	LayPoweredLine(Flat);
	AKRTrain* const Train = PlaceTrain(At(45000), FString::ChrN(22, 'D')); // A long train is known farther away than tracks are.
	Advance(0.5);
	FTestWorld& Client = OpenClient(*Server, TEXT("?Name=Ada"));
	FWalkerFixture::Place(CastChecked<ACharacter>(GetServerController(Client)->GetPawn()), Origin);
	Advance(1.0);
	const auto FindCopy = [&](int32 Index) { return Cast<AKRRailroadVehicle>(FindOnClient(Client, GetVehicle(Train, Index))); };
	ASSERT_TRUE(FindCopy(0) && FindCopy(1));
	const auto AreHidden = [&]
	{
		// The speed is renewed whenever the condition is asked, so the train keeps moving away
		// until the client hides both of its first vehicles.
		Train->GetSimulationData().Velocity = 3000.f;
		return FindCopy(0)->IsHidden() && FindCopy(1)->IsHidden();
	};
	ASSERT_TRUE(AdvanceUntil(AreHidden));
	GetVehicle(Train, 0)->OnDerail(FVector::ZeroVector); // The client hears of this vehicle before it hears of the train.
	GetVehicle(Train, 0)->ForceNetUpdate();
	Advance(0.2);
	Train->NetMulticast_OnDerail(500.f);
	Advance(1.0);
	for (const int32 Index : { 0, 1 })
	{
		EXPECT_FALSE(FindCopy(Index)->IsHidden()) << Index;
		EXPECT_LT(FVector::Dist(FindCopy(Index)->GetActorLocation(), GetVehicle(Train, Index)->GetActorLocation()), 200.0) << Index;
	}
}

// Derails the train directly, without a collision. The place beside the track must survive saving
// and loading, and when the middle vehicle is lost, both remaining parts must still be wrecks that
// can be put back.
TEST_F(Accidents, AWreckSurvivesARestartAndTheLossOfAVehicle)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* Train = PlaceTrain(At(15000), TEXT("DHD"));
	Advance(0.5);
	const FVector OnTrack = GetVehicle(Train, 0)->GetActorLocation();
	Train->NetMulticast_OnDerail(2000.f);
	Advance(8.0);
	const FVector Beside = GetVehicle(Train, 0)->GetActorLocation();
	EXPECT_GT(FVector::Dist(Beside, OnTrack), 300.0);

	RestartServer();
	// The restart replaces the world, so the old pointer must not be used any more.
	Train = Trains()[0];
	Advance(2.0);
	EXPECT_EQ(Train->GetTrainStatus(), ETrainStatus::TS_Derailed);
	EXPECT_LT(FVector::Dist(GetVehicle(Train, 0)->GetActorLocation(), Beside), 20.0);
	GetVehicle(Train, 1)->Destroy();
	ASSERT_EQ(Trains().Num(), 2);
	for (AKRTrain* const Rest : Trains())
	{
		EXPECT_EQ(Rest->GetTrainStatus(), ETrainStatus::TS_Derailed);
		Rest->Rerail();
	}
	Advance(1.0);
	EXPECT_LT(FVector::Dist(GetVehicle(Trains()[0], 0)->GetActorLocation(), OnTrack), 5.0);
	// The last vehicle was third in the train, so it returns 2 * 1500 = 3000 cm behind the first,
	// although it now leads a train of its own.
	EXPECT_LT(FVector::Dist(GetVehicle(Trains()[1], 0)->GetActorLocation(), OnTrack - FVector(3000, 0, 0)), 5.0);
}

// With no player in the world, a crash sets only the status to derailed, while IsDerailed stays
// false. The real derailment follows when a client joins. If the vehicle that was hit disappears
// first, the trains go back to parked.
TEST_F(Accidents, TrainsWaitForTheWorldAroundThemBeforeTheyDerail)
{
	const auto Collide = [this]
	{
		Server = &OpenWorld(TEXT("/TrainTests/FarLine"));
		// Server and FirstTrack are set by hand, because this world is not opened by OpenServer
		// and the fixture's positions depend on them.
		FirstTrack = LayLine(*Server, { FVector::ZeroVector, FVector(5000, 0, 0), FVector(10000, 0, 0) })[0];
		AKRTrain* const Train = PlaceTrain(At(3000), TEXT("DH"));
		AKRTrain* const Other = PlaceTrain(At(7000), TEXT("HH"));
		Tick();
		Meet(Train, 50, Other, 0);
		Advance(2.0);
		for (const AKRTrain* const Each : { Train, Other })
		{
			EXPECT_EQ(Each->GetTrainStatus(), ETrainStatus::TS_Derailed);
			EXPECT_FALSE(Each->IsDerailed());
		}
		return std::pair(Train, Other);
	};
	{
		const auto [Train, Other] = Collide();
		FTestWorld& Client = OpenClient(*Server);
		EXPECT_TRUE(AdvanceUntil([&] { return Train->IsDerailed() && Other->IsDerailed(); }, 10.0));
		CloseWorld(Client);
		CloseWorld(*Server);
	}

	// Nobody is frozen for ever when the other vehicle of the collision is gone.
	const auto [Train, Other] = Collide();
	// The last vehicle of the eastern train is its western end, the one that the other train has
	// run into.
	Other->GetLastVehicle()->Destroy();
	Tick();
	for (const AKRTrain* const Each : Trains())
	{
		EXPECT_EQ(Each->GetTrainStatus(), ETrainStatus::TS_Parked);
	}
}
