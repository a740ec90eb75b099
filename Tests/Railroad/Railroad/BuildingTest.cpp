/*
 * Checks track and bridge buildings as objects in the world: how a track is split, what is
 * attached to it, its cost, meshes, clearance and collision, and how damaged or old saves are
 * loaded. The split tests build a layout, cut one track and then look at the pieces through their
 * connections, since the pieces take over the neighbours, switches and signals of the track they
 * replace. Piece 0 holds the old connection 0 and piece 1 the old connection 1. The save tests
 * prepare a state, restart the world as an older version and look the buildings up by location, as
 * earlier pointers are no longer valid.
 */
#include "Buildables/KRBuildableRailroadBridge.h"
#include "Buildables/KRBuildableRailroadSignal.h"
#include "Buildings.h"
#include "Debug/KRFactoryStats.h"
#include "OldSaves.h"
#include "Progression/KRRecipe.h"
#include "Rendering/KRSplineComponent.h"
#include "SetValue.h"
#include "Stations.h"
#include "Trains.h"

namespace
{
	struct FTrackBuildings : FBuildingFixture
	{
		FTestWorld* World = &Open();
	};

	using FTrackSplits = FTrackBuildings;

	/** Returns the world locations of tracks in equal steps. */
	TArray<FVector> SampleTracks(const TArray<AKRBuildableRailroadTrack*>& Tracks, int32 NumSteps)
	{
		// The steps are shares of the total length, so a track and its two pieces give comparable
		// samples.
		float Length = 0.f;
		for (const AKRBuildableRailroadTrack* const Track : Tracks)
		{
			Length += Track->GetLength();
		}
		TArray<FVector> Locations;
		for (int32 Step = 0; Step <= NumSteps; ++Step)
		{
			// Starts at the beginning of the first track, facing forward. Later tracks are reached
			// only through their joints, so they must be connected in the order given, and a
			// missing joint shows up as samples in the wrong place.
			FRailroadTrackPosition Position(Tracks[0], 0.f, 1.f);
			float Moved;
			// Multiplies before it divides, and in float, so the steps are not cut to whole
			// numbers. Step 0 is the start and step NumSteps the far end.
			AKRRailroadSubsystem::MoveTrackPosition(Position, Length * Step / NumSteps, Moved, 0.f);
			FVector Direction;
			Position.GetWorldLocationAndDirection(Locations.AddDefaulted_GetRef(), Direction);
		}
		return Locations;
	}

	TEST_F(FTrackSplits, TheTwoTracksKeepTheCurveWhereverItIsCut)
	{
		const TArray<FSplinePointData> Curve = { { { 0, 0, 0 }, { 6000, 0, 0 } }, { { 4000, 2000, 0 }, { 0, 5000, 400 } },
			{ { 8000, 4000, 500 }, { 5000, 0, 0 } } };
		// Measures where the inner point of the curve lies, on a copy far from the track under
		// test.
		const float InnerPoint = LayTrackAlong(*World, { 0, -20000, 0 }, Curve)->GetSplineComponent()->GetDistanceAlongSplineAtSplinePoint(1);
		// Cuts before, at and after the inner point. Half a centimetre to either side leaves a
		// tiny stretch of curve between the cut and the point, which is where a wrong tangent
		// would show.
		for (const float Offset : { 300.f, InnerPoint - 0.5f, InnerPoint, InnerPoint + 0.5f, InnerPoint + 1500.f })
		{
			AKRBuildableRailroadTrack* const Track = LayTrackAlong(*World, FVector::ZeroVector, Curve);
			const TArray<FVector> Before = SampleTracks({ Track }, 50);
			const TArray<AKRBuildableRailroadTrack*> Pieces = AKRBuildableRailroadTrack::Split(Track, Offset, true);
			ASSERT_EQ(Pieces.Num(), 2);
			EXPECT_NEAR(Pieces[0]->GetLength(), Offset, 20.f);
			EXPECT_EQ(Pieces[0]->GetBuiltWithRecipe(), Track->GetBuiltWithRecipe());
			const TArray<FVector> After = SampleTracks(Pieces, 50);
			for (int32 Index = 0; Index < Before.Num(); ++Index)
			{
				EXPECT_LT(FVector::Dist(Before[Index], After[Index]), 40.0) << Offset << ", sample " << Index;
			}
			// The next round lays its track in the same place, so the pieces have to be gone by
			// then.
			Pieces[0]->Destroy();
			Pieces[1]->Destroy();
			Advance(3, 0.5f);
		}
	}

	TEST_F(FTrackBuildings, NothingStopsAPlayerOrHisAimBeyondTheEndOfATrack)
	{
		LayTrack(*World, FVector::ZeroVector, { 1900, 0, 0 });
		Advance(0.5);
		// The points lie 20 cm inside and outside both ends of the 1900 long track, and one lies
		// well beyond it.
		for (const auto& [Distance, bIsOnTrack] : { std::pair(-20.0, false), { 20.0, true }, { 1880.0, true }, { 1920.0, false }, { 2300.0, false } })
		{
			FHitResult Hit;
			// The line runs straight down and stops 30 above the track's own height, so it only
			// hits something that rises higher than that.
			const bool bHits = (*World)->LineTraceSingleByChannel(Hit, FVector(Distance, 0, 200), FVector(Distance, 0, 30), ECC_Pawn);
			EXPECT_EQ(bHits, bIsOnTrack) << Distance;
		}
	}

	TEST_F(FTrackSplits, AnOffsetThatIsNotOnTheTrackChangesNothing)
	{
		AKRBuildableRailroadTrack* const Track = LayTrack(*World, FVector::ZeroVector, { 3000, 0, 0 });
		// NAN fails every comparison, so a check that only looks for offsets that are too small or
		// too large would let it through.
		for (const float Offset : { -0.1f, 0.f, 3000.1f, NAN })
		{
			EXPECT_TRUE(AKRBuildableRailroadTrack::Split(Track, Offset, true).IsEmpty());
			EXPECT_FALSE(Track->GetIsDismantled());
		}
		// The exact length is accepted, unlike 0, and leaves a second piece without length. The
		// time that passes afterwards shows that the world can run with such a piece.
		const TArray<AKRBuildableRailroadTrack*> Pieces = AKRBuildableRailroadTrack::Split(Track, 3000.f, true);
		ASSERT_EQ(Pieces.Num(), 2);
		EXPECT_FLOAT_EQ(Pieces[0]->GetLength(), 3000.f);
		EXPECT_FLOAT_EQ(Pieces[1]->GetLength(), 0.f);
		Advance(3, 0.1f);
	}

	TEST_F(FTrackSplits, SwitchesAndLeversAroundTheTrackKeepTheirBranches)
	{
		// Two three-way switches face each other, and the middle track joins them. Each case selects one branch of either.
		for (int32 Case = 0; Case < 9; ++Case)
		{
			const double Row = 20000.0 * Case;
			AKRBuildableRailroadTrack* const Middle = LayTrack(*World, { 0, Row, 0 }, { 6000, Row, 0 });
			TArray<AKRBuildableRailroadTrack*> West, East;
			for (const double Side : { -2000.0, 0.0, 2000.0 })
			{
				// The three branches on a side start at the same point and in the same direction,
				// which makes the end of the middle track a switch with three positions.
				West.Add(LayCurve(*World, { 0, Row, 0 }, { -1, 0, 0 }, { -6000, Row + Side, 0 }, { -1, 0, 0 }));
				East.Add(LayCurve(*World, { 6000, Row, 0 }, { 1, 0, 0 }, { 12000, Row + Side, 0 }, { 1, 0, 0 }));
			}
			// A fourth track lets the first branch in the east choose, too.
			LayCurve(*World, { 6000, Row, 0 }, { -1, 0, 0 }, { 1000, Row + 4000, 0 }, { -1, 0, 0 });
			Tick();
			AKRBuildableRailroadSwitchControl* const WestLever = PlaceLever(Middle->GetConnection(0));
			AKRBuildableRailroadSwitchControl* const EastLever = PlaceLever(Middle->GetConnection(1));
			AKRBuildableRailroadSwitchControl* const BranchLever = PlaceLever(East[0]->GetConnection(0));
			// Position numbers depend on how the connection orders its tracks, so the number is
			// looked up from the wanted branch.
			const auto Select = [](UKRRailroadTrackConnectionComponent* Connection, const AKRBuildableRailroadTrack* Branch)
			{ Connection->SetSwitchPosition(Connection->GetSwitchPositionForTrack(Branch)); };
			// Case counts through the nine pairs: case 5 selects West[2] and East[1].
			Select(Middle->GetConnection(0), West[Case % 3]);
			Select(Middle->GetConnection(1), East[Case / 3]);
			// This end can lead to the middle track or to the fourth one. Selecting the middle
			// means that the cut replaces the very track it points to.
			Select(East[0]->GetConnection(0), Middle);
			const int32 BranchPosition = BranchLever->GetSwitchPosition();

			const TArray<AKRBuildableRailroadTrack*> Pieces = AKRBuildableRailroadTrack::Split(Middle, 2500.f, true);
			// Checks right after the cut and again after each of the next two frames, as an update
			// that comes late could still move a switch or a lever.
			for (int32 Frame = 0; Frame < 3; ++Frame)
			{
				EXPECT_EQ(Pieces[0]->GetConnection(0)->GetConnectionAtSwitchPosition()->GetTrack(), West[Case % 3]) << Case;
				EXPECT_EQ(Pieces[1]->GetConnection(1)->GetConnectionAtSwitchPosition()->GetTrack(), East[Case / 3]) << Case;
				// The second piece has taken the place of the middle track in the branch's own
				// switch.
				EXPECT_EQ(East[0]->GetConnection(0)->GetConnectionAtSwitchPosition()->GetTrack(), Pieces[1]) << Case;
				EXPECT_EQ(WestLever->GetControlledConnection(), Pieces[0]->GetConnection(0));
				EXPECT_EQ(EastLever->GetControlledConnection(), Pieces[1]->GetConnection(1));
				EXPECT_EQ(WestLever->GetSwitchPosition(), Pieces[0]->GetConnection(0)->GetSwitchPosition());
				EXPECT_EQ(WestLever->GetNumSwitchPositions(), 3);
				// The number itself has to stay as it was, not just the track that it leads to.
				EXPECT_EQ(BranchLever->GetSwitchPosition(), BranchPosition);
				Tick();
			}
			// The levers stood at a track that is now replaced and must not be dismantled along
			// with it.
			EXPECT_FALSE(WestLever->GetIsDismantled() || EastLever->GetIsDismantled() || BranchLever->GetIsDismantled());
		}
	}

	TEST_F(FTrackSplits, ASignalKeepsItsTrackAndAStationRefuses)
	{
		const auto PlaceSignal = [this](UKRRailroadTrackConnectionComponent* End)
		{
			return SpawnBuilding<AKRBuildableRailroadSignal>(*World, TEXT("Railroad/Build_GuardLamp"), End->GetComponentLocation(),
				[End](AKRBuildableRailroadSignal& Signal) { Signal.AddGuardedConnection(End); });
		};
		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(*World, { { 0, 0, 0 }, { 3000, 0, 0 }, { 6000, 0, 0 } });
		// The inner signal guards the end of track 0 and observes the start of track 1, while the
		// outer one guards the far end of track 1. Cutting track 1 therefore touches one signal by
		// what it observes and the other by what it guards.
		const AKRBuildableRailroadSignal* const Inner = PlaceSignal(Line[0]->GetConnection(1));
		const AKRBuildableRailroadSignal* const Outer = PlaceSignal(Line[1]->GetConnection(1));
		const TArray<AKRBuildableRailroadTrack*> Pieces = AKRBuildableRailroadTrack::Split(Line[1], 1500.f, true);
		Advance(3, 0.5f);
		EXPECT_EQ(Inner->GetObservedConnections(), TArray<UKRRailroadTrackConnectionComponent*>({ Pieces[0]->GetConnection(0) }));
		EXPECT_EQ(Pieces[0]->GetConnection(0)->GetTrailingSignal(), Inner);
		EXPECT_EQ(Outer->GetGuardedConnections(), TArray<UKRRailroadTrackConnectionComponent*>({ Pieces[1]->GetConnection(1) }));
		EXPECT_EQ(Pieces[1]->GetConnection(1)->GetFacingSignal(), Outer);

		PlaceStation(Line[0]);
		// A track that carries a station can't be split, and an empty array reports the refusal.
		EXPECT_TRUE(AKRBuildableRailroadTrack::Split(Line[0], 1500.f, true).IsEmpty());
	}

	TEST_F(FTrackSplits, AClosedRingOfOneTrackStaysClosed)
	{
		AKRBuildableRailroadTrack* const Ring = LayTrackAlong(
			*World, FVector::ZeroVector, { { { 0, 0, 0 }, { 15000, 0, 0 } }, { { 0, 8000, 0 }, { -15000, 0, 0 } }, { { 0, 0, 0 }, { 15000, 0, 0 } } });
		// The two ends lie in the same place but still have to be connected by hand.
		Ring->GetConnection(0)->AddConnection(Ring->GetConnection(1));
		const TArray<AKRBuildableRailroadTrack*> Pieces = AKRBuildableRailroadTrack::Split(Ring, 4000.f, true);
		Advance(3, 0.5f);
		// Two pieces of a ring meet at two joints, the new cut and the place where the ring was
		// closed. The two checks together need both of them.
		EXPECT_EQ(Pieces[0]->GetConnection(0)->GetNext(), Pieces[1]->GetConnection(0));
		EXPECT_EQ(Pieces[0]->GetConnection(1)->GetNext(), Pieces[1]->GetConnection(1));
	}

	TEST_F(FTrackBuildings, TracksCostDrawAndClearTheGroundByTheirLength)
	{
		// 2880 and 3000 lie on either side of a step in both the cost and the number of meshes.
		// The short track shows that the cost doesn't drop to nothing.
		for (const auto& [Length, Cost, NumInstances] : { std::tuple(2880.0, 2, 3), { 3000.0, 3, 4 }, { 500.0, 1, 1 } })
		{
			AKRBuildableRailroadTrack* const Track = LayTrack(*World, { 1000, 0, 200 }, { 1000, Length, 200 });
			EXPECT_EQ(Track->GetDismantleRefundReturnsMultiplier(), Cost);

			const TArray<FInstanceData> Instances = IAbstractInstanceInterface::Execute_GetActorLightweightInstanceData(Track);
			ASSERT_EQ(Instances.Num(), NumInstances);
			const TArray<float>& Floats = Instances.Last().DefaultPerInstanceCustomData;
			EXPECT_EQ(Instances.Last().NumCustomDataFloats, 33);
			// Values 21 to 23 hold a point in world space: here the far end of the track, not an
			// offset from the actor.
			EXPECT_TRUE(FVector(Floats[21], Floats[22], Floats[23]).Equals(FVector(1000, Length, 200), 1.0)) << "The end of the last piece.";
			EXPECT_EQ(Floats[27], 1.f);

			TArray<FKRClearanceData> Clearance;
			IKRClearanceInterface::Execute_GetClearanceData(Track, Clearance);
			ASSERT_EQ(Clearance.Num(), 1);
			// Brings the box from its own space through the relative transform and then the
			// actor's into the world. The track runs along Y, so the box should reach 120 to
			// either side in X, the full length in Y and 100 upwards.
			const FBox Box = Clearance[0].ClearanceBox.TransformBy(Clearance[0].RelativeTransform * Track->GetActorTransform());
			EXPECT_TRUE(Box.Min.Equals(FVector(880, 0, 200), 1.0) && Box.Max.Equals(FVector(1120, Length, 300), 1.0));
			Track->Destroy();
		}
	}

	TEST_F(FTrackBuildings, DamagedTracksAndBridgesAreDestroyedAndOldOnesAreTurnedUpright)
	{
		const auto PlaceBridge = [this](const FVector& Location, const TArray<FSplinePointData>& Points)
		{
			return SpawnBuilding<AKRBuildableRailroadBridge>(
				*World, TEXT("Railroad/Build_Trestle"), Location, [&Points](AKRBuildableRailroadBridge& Bridge) { Bridge.mSplineData = Points; });
		};
		const TArray<FSplinePointData> Straight = { { FVector::ZeroVector, { 4000, 0, 0 } }, { { 4000, 0, 0 }, { 4000, 0, 0 } } };
		AKRBuildableRailroadBridge* const Bridge = PlaceBridge({ 0, 3000, 0 }, Straight);
		EXPECT_FLOAT_EQ(Bridge->GetLength(), 4000.f);
		EXPECT_EQ(Bridge->FindComponentByClass<UKRSplineComponent>()->GetNumberOfMeshes(), 5);

		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(*World, { { 0, 0, 0 }, { 3000, 0, 0 }, { 6000, 0, 0 } });
		// A single point doesn't make a curve. This damages the middle track, and the next line a
		// second bridge, before the world is saved.
		Line[1]->GetMutableSplinePointData()->SetNum(1);
		PlaceBridge({ 0, 6000, 0 }, Straight)->mSplineData.SetNum(1);

		// Older versions turned the actor and not its points.
		AKRBuildableRailroadTrack* const Turned = LayTrack(*World, { 0, -9000, 0 }, { 3000, -9000, 0 });
		Turned->GetRootComponent()->UnregisterComponent();
		// Turning by 90 degrees points the track along Y: its end moves from (3000, -9000) to (0,
		// -6000). After loading, the end must still be there, but with the rotation taken up by
		// the points and the actor upright.
		Turned->SetActorRotation(FRotator(0, 90, 0));

		FLogLines Lines(TEXT("LogGame"));
		World = &RestartAsVersion(*this, *World, 41);
		Tick();
		// One error is expected for each of the two damaged buildings.
		EXPECT_EQ(Lines.CountAtLeast(ELogVerbosity::Error), 2);
		EXPECT_TRUE(FindBuildableAt(*World, { 0, 3000, 0 }));
		EXPECT_FALSE(FindBuildableAt(*World, { 0, 6000, 0 }));
		EXPECT_FALSE(FindBuildableAt(*World, { 3000, 0, 0 }));
		auto* const First = FindBuildingAt<AKRBuildableRailroadTrack>(*World, FVector::ZeroVector);
		ASSERT_TRUE(First);
		// The neighbour that was destroyed must not leave a connection behind.
		EXPECT_FALSE(First->GetConnection(1)->IsConnected());

		auto* const Upright = FindBuildingAt<AKRBuildableRailroadTrack>(*World, { 0, -9000, 0 });
		ASSERT_TRUE(Upright);
		EXPECT_TRUE(Upright->GetActorRotation().IsNearlyZero());
		EXPECT_TRUE(Upright->GetConnection(1)->GetComponentLocation().Equals(FVector(0, -6000, 0), 1.0));
	}

	TEST_F(FTrackBuildings, TrainsOfOldSavesAreReplacedAndKeepWhatTheyWere)
	{
		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(*World, { { 0, 0, 0 }, { 6000, 0, 0 }, { 12000, 0, 0 } });
		AKRTrain* const Express = PlaceTrain(Line[0], 5000, TEXT("DhH"));
		Express->SetTrainName(FText::FromString(TEXT("Marsh Runner")));
		Express->NewTimeTable();
		Express->SetSelfDrivingEnabled(true);
		PlaceTrain(Line[1], 4000, TEXT("D"));
		Tick();
		// Set after the last tick before the save, so no simulated frame changes the value that is
		// expected back.
		Express->GetSimulationData().Velocity = 500.f;

		// The lines counted below are only written at this level, so it has to be raised before
		// the restart.
		World->Exec(TEXT("log LogSave Log"));
		FLogLines Lines(TEXT("LogSave"));
		World = &RestartAsVersion(*this, *World, 27);
		// One line for each train, which shows that both really went through the replacement.
		EXPECT_EQ(Lines.Count(TEXT("migrating train")), 2);
		World->Exec(TEXT("log LogSave Warning"));
		TArray<AKRTrain*> Trains;
		AKRRailroadSubsystem::Get(World->Get())->GetAllTrains(Trains);
		ASSERT_EQ(Trains.Num(), 2);
		EXPECT_EQ(Trains[0]->GetTrainName().ToString(), TEXT("Marsh Runner"));
		EXPECT_EQ(DrawTrain(Trains[0]), TEXT("DhH"));
		EXPECT_EQ(Trains[0]->GetLastVehicle(), GetVehicle(Trains[0], 2));
		// Read before the new world has advanced, so the speed must match exactly.
		EXPECT_EQ(GetVelocity(Trains[0]), 500.f);
		EXPECT_TRUE(Trains[0]->GetTimeTable() && Trains[0]->IsSelfDrivingEnabled());
		EXPECT_EQ(DrawTrain(Trains[1]), TEXT("D"));
		// Lets the replaced trains run for a while, since a broken one might only fail once it is
		// simulated.
		Advance(0.5);
	}
}
