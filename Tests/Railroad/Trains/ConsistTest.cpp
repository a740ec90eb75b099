/*
 * Builds trains from drawings and checks that they stay consistent when vehicles are coupled, cut,
 * destroyed, dismantled, driven, saved and loaded. A letter stands for one vehicle: D for an
 * engine, H for a wagon, and lowercase for one that is turned round. Most tests place a train,
 * change it through the railroad subsystem, the dismantle interface or the vehicles themselves,
 * and compare the drawings of what is left. DrawTrains also checks on the way that trains,
 * vehicles and the replication actor tell the same story. Some tests look through a client as
 * well.
 */
#include "Character/KRCharacterPlayer.h"
#include "Equipment/KRBuildGunDismantle.h"
#include "Railroad/KRTrainReplicationActor.h"
#include "Stations.h"
#include "TrainFixture.h"

namespace
{
	class Consists : public FTrainFixture
	{
	protected:
		/** Draws all trains of the world, and checks that everybody agrees about who is coupled to whom. */
		TArray<FString> DrawTrains() const
		{
			TArray<FString> Drawings;
			int32 NumVehicles = 0;
			for (const AKRTrain* const Train : Trains())
			{
				const auto& Vehicles = Train->GetConsist().Vehicles;
				EXPECT_EQ(Train->GetFirstVehicle(), Vehicles[0]);
				EXPECT_EQ(Train->GetLastVehicle(), Vehicles.Last());
				EXPECT_EQ(Train->GetTrainReplicationActor()->GetVehicles(), Vehicles);
				for (int32 Index = 0; Index < Vehicles.Num(); ++Index)
				{
					EXPECT_EQ(Vehicles[Index]->GetTrain(), Train);
					// The first vehicle must have none before it. A train closed to a ring would
					// fail here.
					EXPECT_EQ(Vehicles[Index]->GetPreviousVehicle(), Index > 0 ? Vehicles[Index - 1] : nullptr);
				}
				Drawings.Add(DrawTrain(Train));
				NumVehicles += Vehicles.Num();
			}
			int32 NumPlaced = 0;
			for (TActorIterator<AKRRailroadVehicle> It(Server->Get()); It; ++It)
			{
				// Vehicles are counted in the world too, apart from those being destroyed. One
				// that has lost its train, or that is listed in two trains, makes the sums differ.
				NumPlaced += !It->IsActorBeingDestroyed();
			}
			EXPECT_EQ(NumVehicles, NumPlaced);
			// Sorting makes the result independent of the order of the trains, so callers must
			// list their expectation in sorted order too.
			Drawings.Sort();
			return Drawings;
		}

		/** Returns the same train with its other end first. */
		static FString TurnDrawing(const FString& Drawing)
		{
			FString Turned;
			for (const TCHAR Letter : Drawing)
			{
				// Each letter changes its case and goes in front of those before it. "DHd" becomes
				// "d", then "hd", then "Dhd".
				Turned = FString::Chr(FChar::IsUpper(Letter) ? FChar::ToLower(Letter) : FChar::ToUpper(Letter)) + Turned;
			}
			return Turned;
		}
		/** A train whose first vehicle was placed backwards runs the other way. */
		static FString AsTrain(const FString& Drawing) { return FChar::IsUpper(Drawing[0]) ? Drawing : TurnDrawing(Drawing); }
	};
}

// Tries all eight orientations of three vehicles with each of the three leaving. A train that
// loses its middle must become two trains, and one that loses an end must stay one.
TEST_F(Consists, VehiclesCoupleAndLeaveInAllOrientations)
{
	OpenServer();
	LayFlatLine();
	for (int32 Turned = 0; Turned < 8; ++Turned)
	{
		FString Drawing = TEXT("DHD");
		for (int32 Index = 0; Index < 3; ++Index)
		{
			// Each bit of Turned turns one vehicle. For 5, which is 101 in binary, the first and
			// the third are turned, and "DHD" becomes "dHd".
			Drawing[Index] = Turned >> Index & 1 ? FChar::ToLower(Drawing[Index]) : Drawing[Index];
		}
		for (int32 Leaving = 0; Leaving < 3; ++Leaving)
		{
			SCOPED_TRACE(testing::PrintToString(Drawing) + " loses " + std::to_string(Leaving));
			const AKRTrain* const Train = PlaceTrain(At(4500), Drawing);
			ASSERT_EQ(DrawTrains(), TArray<FString>{ AsTrain(Drawing) });
			Advance(1.0);
			// Drawn again after a second, because the fixture's drawing may run the other way than
			// the train. Leaving counts along the train, so the expected parts must be cut from
			// this one.
			const FString Placed = DrawTrain(Train);

			GetVehicle(Train, Leaving)->Destroy();
			TArray<FString> Left = { Placed.Left(Leaving), Placed.Mid(Leaving + 1) };
			// When an end leaves, one of the two parts is an empty string, for which there is no
			// train.
			Left.Remove(FString());
			Left.Sort();
			EXPECT_EQ(DrawTrains(), Left);
			Advance(0.1);
			for (const AKRTrain* const Rest : Trains())
			{
				EXPECT_EQ(GetVelocity(Rest), 0.f);
				// Walks through a copy, because destroying a vehicle changes the list of its
				// train.
				for (AKRRailroadVehicle* const Vehicle : TArray<TObjectPtr<AKRRailroadVehicle>>(Rest->GetConsist().Vehicles))
				{
					Vehicle->Destroy();
				}
			}
			ASSERT_TRUE(Trains().IsEmpty());
			// The track keeps its own list of vehicles, which must be empty as well before the
			// next train is placed on the same spot.
			ASSERT_TRUE(FirstTrack->GetVehicles().IsEmpty());
		}
	}
}

TEST_F(Consists, TwoTrainsBecomeOneAndObeyOneDriver)
{
	OpenServer();
	LayFlatLine();
	for (const auto& [Front, Rear, Joined] : std::initializer_list<std::tuple<const TCHAR*, const TCHAR*, const TCHAR*>>{
			 { TEXT("DH"), TEXT("HD"), TEXT("DHHD") }, { TEXT("Dh"), TEXT("dH"), TEXT("DhdH") }, { TEXT("dh"), TEXT("Dh"), TEXT("Hdhd") } })
	{
		SCOPED_TRACE(testing::PrintToString(FString(Joined)));
		AKRTrain* const Parent = PlaceTrain(At(9000), Front);
		// The first train reaches from 9000 back to 7500. The other begins at 6000, one vehicle
		// length of 1500 behind its last centre, so the two ends are next to each other.
		AKRTrain* const Other = PlaceTrain(At(9000 - 3000), Rear);
		// Finds an end by its place on the line, because a train whose first vehicle was placed
		// backwards has its first vehicle in the west.
		const auto FindEnd = [](const AKRTrain* Train, bool bEast)
		{
			AKRRailroadVehicle* const First = Train->GetFirstVehicle();
			AKRRailroadVehicle* const Last = Train->GetLastVehicle();
			return (First->GetActorLocation().X > Last->GetActorLocation().X) == bEast ? First : Last;
		};
		Railroad().CoupleTrains(FindEnd(Parent, false), FindEnd(Other, true));
		ASSERT_EQ(DrawTrains(), TArray<FString>{ Joined });
		EXPECT_TRUE(Other->IsActorBeingDestroyed());

		// Coupling the two ends of one train, and cutting between two vehicles that are no
		// neighbours, are both senseless requests. They must leave the train as it is.
		Railroad().CoupleTrains(Parent->GetFirstVehicle(), Parent->GetLastVehicle());
		Railroad().DecoupleTrains(Parent->GetFirstVehicle(), Parent->GetLastVehicle(), EDecouplingPolicy::KeepFront);
		EXPECT_EQ(DrawTrains(), TArray<FString>{ Joined });
		for (AKRRailroadVehicle* const Vehicle : TArray<TObjectPtr<AKRRailroadVehicle>>(Parent->GetConsist().Vehicles))
		{
			Vehicle->Destroy();
		}
	}
}

TEST_F(Consists, AnEngineThatFacesBackwardsHelpsToPull)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(9000), TEXT("DHdd"));
	Advance(0.5);
	FTestBuilder& Ada = Seat(GetLocomotive(Train));
	Ada.Keys.Press(EKeys::W);
	Advance(2.0);
	// All three engines pull, each with 500 * 100000, so the sum is 150000000. If the turned ones
	// pushed against the first, the sum would be smaller.
	EXPECT_NEAR(Train->GetSimulationData().TractiveForce, 3 * 500 * 100000.f, 1.f);
	EXPECT_EQ(GetLocomotive(Train, 2)->GetLocomotiveMovementComponent()->GetReverser(), -1);
	EXPECT_EQ(GetLocomotive(Train, 2)->GetMultipleUnitRole(), EMultipleUnitControl::MUC_Slave);
	// The leading engine shines, the inner one is dark and the last shows its taillights. Server
	// and client must agree on this.
	for (const auto& [Index, Mode] : { std::pair(0, ELocomotiveHeadlightsMode::LHM_On), std::pair(2, ELocomotiveHeadlightsMode::LHM_Off),
			 std::pair(3, ELocomotiveHeadlightsMode::LHM_Taillights) })
	{
		EXPECT_EQ(GetLocomotive(Train, Index)->GetHeadlightMode(), Mode) << Index;
		EXPECT_EQ(GetLocomotive(FindTrain(Ada.World, Train), Index)->GetHeadlightMode(), Mode) << Index;
	}
	EXPECT_NEAR(GetLocomotive(Train, 3)->GetPowerInfo()->GetActualConsumption(), 15.f, 0.1f);

	// Without power, an engine only brakes.
	GetLocomotive(Train, 2)->GetSlidingShoe()->ClearHiddenConnections();
	// Engine 2 has lost its connection, so two engines are left for pulling. The braking force
	// below still counts all three.
	Advance(0.5);
	EXPECT_NEAR(Train->GetSimulationData().TractiveForce, 2 * 500 * 100000.f, 1.f);
	Ada.Keys.Release(EKeys::W);
	Ada.Keys.Press(EKeys::S);
	Advance(1.0);
	EXPECT_NEAR(Train->GetSimulationData().DynamicBrakingForce, 3 * 300 * 100000.f, 1.f);
	EXPECT_GT(GetLocomotive(Train)->GetPowerInfo()->GetBaseProduction(), 0.f);
	ASSERT_TRUE(AdvanceUntil([&] { return GetVelocity(Train) == 0.f; }, 10.0));

	// At rest, the same key chooses the other direction.
	Ada.Keys.Release(EKeys::S);
	// The key has to be released before it can mean something else. The new press at rest then
	// leads to a negative velocity.
	Advance(0.2);
	Ada.Keys.Press(EKeys::S);
	Advance(1.0);
	EXPECT_LT(GetVelocity(Train), -100.f);

	// A driver who vanishes stays in his seat, but his last inputs do not.
	Server->Leave(GetLocomotive(Train)->GetController<APlayerController>());
	Advance(5.0);
	EXPECT_TRUE(GetLocomotive(Train)->GetDriver());
	EXPECT_EQ(GetVelocity(Train), 0.f);
}

// Cuts a train before the eyes of a client. The vehicles of the rear part must move to a new train
// there without being destroyed and created anew.
TEST_F(Consists, AWatcherKeepsTheVehiclesOfATrainThatIsCut)
{
	OpenServer();
	const FVector FarAway(150000, 0, 0);
	AKRTrain* const Train = PlaceTrain(LayTrack(*Server, FarAway, FarAway + FVector(9000, 0, 0)), 8000, TEXT("DHHH"));
	FTestWorld& Client = OpenClient(*Server);
	FTestBuilder Watcher(*this, *Server, Client, GetVehicle(Train, 0)->GetActorLocation() + FVector(0, 1000, 0));
	const TArray<TObjectPtr<AKRRailroadVehicle>> Seen = FindActor<AKRTrain>(Client)->GetConsist().Vehicles;
	ASSERT_EQ(Seen.Num(), 4);
	// Weak pointers turn invalid when an actor is destroyed. Looking at them in each of 60 frames
	// also catches a vehicle that vanishes only for a moment and returns as a new actor.
	TArray<TWeakObjectPtr<AKRRailroadVehicle>> Kept(Seen);

	Railroad().DecoupleTrains(GetVehicle(Train, 1), GetVehicle(Train, 2), EDecouplingPolicy::KeepFront);
	for (int32 Frame = 0; Frame < 60; ++Frame)
	{
		Tick();
		for (const TWeakObjectPtr<AKRRailroadVehicle>& Vehicle : Kept)
		{
			ASSERT_TRUE(Vehicle.IsValid()) << "frame " << Frame;
		}
	}
	EXPECT_NE(Kept[1]->GetTrain(), Kept[2]->GetTrain());
	EXPECT_EQ(Kept[2]->GetTrain()->GetConsist().Vehicles.Num(), 2);
}

TEST_F(Consists, BothPartsOfATrainThatIsCutShowWhetherSomebodyDrivesThem)
{
	using enum ETrainStatus;
	OpenServer();
	LayFlatLine();
	for (const auto& [Engine, Front, Rear] : { std::tuple(0, TS_ManualDriving, TS_Parked), { 2, TS_Parked, TS_ManualDriving } })
	{
		SCOPED_TRACE(Engine);
		AKRTrain* const Train = PlaceTrain(At(10000 + 10000 * Engine), TEXT("DHD"));
		Advance(0.5);
		Seat(GetLocomotive(Train, Engine), Engine == 0 ? TEXT("Ada") : TEXT("Bob"));
		// The pointers are taken before the cut, as afterwards the second vehicle is no longer
		// part of Train.
		AKRRailroadVehicle* const Vehicles[] = { GetVehicle(Train, 0), GetVehicle(Train, 1) };
		Railroad().DecoupleTrains(Vehicles[0], Vehicles[1], EDecouplingPolicy::KeepFront);
		EXPECT_EQ(Vehicles[0]->GetTrain()->GetTrainStatus(), Front);
		EXPECT_EQ(Vehicles[1]->GetTrain()->GetTrainStatus(), Rear);
	}
}

// A request for the track alone is refused while vehicles stand on it. The same request succeeds
// when it names these vehicles too.
TEST_F(Consists, OneRequestDismantlesATrackWithTheTrainOnIt)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(13500), TEXT("DH"));
	Advance(0.5);
	FTestBuilder Ada(*this, *Server, OpenClient(*Server), GetVehicle(Train, 0)->GetActorLocation() + FVector(0, 600, 0));
	Ada.Keys.Tap(EKeys::X);
	// The request goes to the dismantle state of the server's gun, so that state has to be active
	// there before the cast.
	ASSERT_TRUE(AdvanceUntil([&] { return Ada.ServerGun().IsInState(EBuildGunState::BGS_DISMANTLE); }, 5.0));
	AKRBuildableRailroadTrack* const Track = At(13500).GetTrack();
	ASSERT_EQ(Track->GetVehicles().Num(), 2);
	auto* const Dismantler = CastChecked<UKRBuildGunStateDismantle>(Ada.ServerGun().GetCurrentState());
	Dismantler->Server_DismantleActors({ Track }, {});
	EXPECT_FALSE(Track->GetIsDismantled());
	Dismantler->Server_DismantleActors({ Track, GetVehicle(Train, 0), GetVehicle(Train, 1) }, {});
	EXPECT_TRUE(Track->GetIsDismantled());
	Advance(5.0);
	EXPECT_TRUE(Trains().IsEmpty());
}

TEST_F(Consists, ACheatBringsATrainToAStation)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(5000), TEXT("DHd"));
	Advance(0.1);
	Train->Cheat_Teleport(PlaceStation(At(32000).GetTrack()));
	Advance(1.0);
	// The first vehicle stops 800 cm before 35000, at 34200, and the others follow at 32700 and
	// 31200, each 1500 cm further back.
	for (const auto& [Index, Distance] : { std::pair(0, 35000 - 800), std::pair(1, 35000 - 800 - 1500), std::pair(2, 35000 - 800 - 3000) })
	{
		EXPECT_NEAR(GetVehicle(Train, Index)->GetActorLocation().X, Origin.X + Distance, 1.0);
	}
}

TEST_F(Consists, ADismantledVehicleLeavesItsTrainAtOnceAndForGood)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const First = PlaceTrain(At(10000), TEXT("HDH"));
	AKRTrain* const Middle = PlaceTrain(At(30000), TEXT("DHH"));
	Advance(0.5);
	IKRDismantleInterface::Execute_Dismantle(GetVehicle(First, 0));
	IKRDismantleInterface::Execute_Dismantle(GetVehicle(Middle, 1));
	// Saved without a tick after the dismantling. A vehicle that only waited for its removal would
	// come back with the load.
	RestartServer();
	EXPECT_EQ(DrawTrains(), (TArray<FString>{ TEXT("D"), TEXT("DH"), TEXT("H") }));
	Advance(3.0);
}

TEST_F(Consists, ATimeTableStaysWithTheEngineWhenAVehicleIsDismantled)
{
	OpenServer();
	LayFlatLine();
	AKRBuildableRailroadStation* const Station = PlaceStation(At(52000).GetTrack());
	// Each case names the train, the index of its master or -1 for none, the vehicle that leaves,
	// and the part that must keep name and timetable. "DHHd" without its second vehicle falls into
	// "D" and "Hd": with no master "D" keeps them, with the last engine as master "Hd" does. When
	// the only engine leaves "HDHH", they stay with the front wagon.
	for (const auto& [Drawing, Master, Leaving, Kept] :
		std::initializer_list<std::tuple<const TCHAR*, int32, int32, FString>>{ { TEXT("HHHd"), -1, 1, TEXT("Hd") }, { TEXT("HHHd"), 3, 0, TEXT("HHd") },
			{ TEXT("DHHH"), 0, 2, TEXT("DH") }, { TEXT("DHHd"), -1, 1, TEXT("D") }, { TEXT("DHHd"), 3, 1, TEXT("Hd") }, { TEXT("HDHH"), 1, 1, TEXT("H") } })
	{
		SCOPED_TRACE(testing::PrintToString(FString(Drawing)) + " loses " + std::to_string(Leaving));
		AKRTrain* const Train = PlaceTrain(At(20000), Drawing);
		Train->SetMultipleUnitMaster(Master < 0 ? nullptr : GetLocomotive(Train, Master), true);
		Train->SetTrainName(FText::FromString(TEXT("Ore")));
		Schedule(Train, { Station });
		IKRDismantleInterface::Execute_Dismantle(GetVehicle(Train, Leaving));
		TArray<FString> Keepers;
		for (const AKRTrain* const Part : Trains())
		{
			if (Part->HasTimeTable() && Part->GetTrainName().ToString() == TEXT("Ore"))
			{
				Keepers.Add(DrawTrain(Part));
			}
			for (AKRRailroadVehicle* const Vehicle : TArray<TObjectPtr<AKRRailroadVehicle>>(Part->GetConsist().Vehicles))
			{
				Vehicle->Destroy();
			}
		}
		// Joining shows a wrong number of keepers as well: two would give something like "D Hd",
		// none an empty text.
		EXPECT_EQ(FString::Join(Keepers, TEXT(" ")), Kept);
	}
}

TEST_F(Consists, WhoeverDrivesAnEngineThatIsDismantledStandsBesideItAtOnce)
{
	OpenServer();
	LayFlatLine();
	AKRLocomotive* const Engine = GetLocomotive(PlaceTrain(At(10000), TEXT("DH")));
	Advance(0.5);
	const AKRCharacterPlayer* const Ada = Seat(Engine).ServerCharacter;
	IKRDismantleInterface::Execute_Dismantle(Engine);
	// Checked before any tick, because the player must have his body back within the same call.
	EXPECT_TRUE(Ada->IsPlayerControlled());
	EXPECT_FALSE(Ada->GetDrivenVehicle());
	Advance(3.0);
	EXPECT_EQ(DrawTrains(), (TArray<FString>{ TEXT("H") }));
}

// Spoils the couplers and trains of five placements, saves and loads them. The 13 vehicles must
// all come back, divided into trains that fit together.
TEST_F(Consists, ALoadRepairsCouplersAndTrains)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Ring = PlaceTrain(At(10000), TEXT("DHHD"));
	AKRTrain* const OneSided = PlaceTrain(At(20000), TEXT("DHH"));
	AKRTrain* const Turned = PlaceTrain(At(30000), TEXT("DHH"));
	AKRTrain* const Twice = PlaceTrain(At(40000), TEXT("DH"));
	// A damaged save may name anything.
	ValueOf<TObjectPtr<AKRRailroadVehicle>>(Twice->GetFirstVehicle(), TEXT("mCoupledVehicleFront")) = reinterpret_cast<AKRRailroadVehicle*>(FirstTrack);
	// Ties both ends of the train together, so that following the couplers would never come to an
	// end. The load must open the ring again and keep "DHHD".
	Ring->GetFirstVehicle()->CoupleVehicleAt(Ring->GetLastVehicle(), ERailroadVehicleCoupler::RVC_FRONT);
	Ring->GetLastVehicle()->CoupleVehicleAt(Ring->GetFirstVehicle(), ERailroadVehicleCoupler::RVC_BACK);
	// Releases the coupler on one side only. The load is expected to part the train there, into
	// "DH" and "H".
	GetVehicle(OneSided, 1)->DecoupleVehicleAt(ERailroadVehicleCoupler::RVC_BACK);
	// Turns the vehicle without touching its couplers, so they no longer fit its neighbours. This
	// train falls into three single vehicles.
	GetVehicle(Turned, 1)->SetOrientationReversed(true);
	// Two trains now claim the same vehicle. It must stay in "DH", while the wagon that was passed
	// over still gets a train.
	SetValue<TObjectPtr<AKRRailroadVehicle>>(PlaceTrain(At(50000), TEXT("H")), TEXT("FirstVehicle"), Twice->GetLastVehicle());

	// Has to listen before the restart, as the messages come while saving and loading.
	FLogLines Lines(TEXT("LogSave"));
	RestartServer();
	EXPECT_FALSE(Lines.Contains(TEXT("coupled to 'Build_Track")));
	EXPECT_EQ(DrawTrains(), (TArray<FString>{ TEXT("D"), TEXT("DH"), TEXT("DH"), TEXT("DHHD"), TEXT("H"), TEXT("H"), TEXT("H"), TEXT("h") }));
	Advance(1.0);
}
