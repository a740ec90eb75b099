/*
 * Moves positions over small layouts whose coordinates make the right answer easy to work out by
 * hand. A position is a track, an offset from its connection 0 and a facing, 1 towards connection
 * 1 and -1 towards connection 0. The helpers turn it into a world location and direction, so a
 * result can be checked whichever way a track was laid. Where a test moves one position several
 * times, each move starts from the result of the last.
 */
#include "Buildings.h"
#include "SetValue.h"
#include "Tracks.h"
#include "SeedOf.h"

namespace
{
	struct FTrackPositions : FBuildingFixture
	{
		FTestWorld& World = Open();

		static FVector GetLocation(const FRailroadTrackPosition& Position)
		{
			FVector Location, Direction;
			Position.GetWorldLocationAndDirection(Location, Direction);
			return Location;
		}
		static FVector GetDirection(const FRailroadTrackPosition& Position)
		{
			FVector Location, Direction;
			Position.GetWorldLocationAndDirection(Location, Direction);
			return Direction;
		}
		static bool Move(FRailroadTrackPosition& Position, float Distance, float EndStop = 0.f)
		{
			// Drops the distance covered; the tests look at the position, which changes in place,
			// and at the result, which is false if an end stopped it.
			float Moved;
			return AKRRailroadSubsystem::MoveTrackPosition(Position, Distance, Moved, EndStop);
		}
	};

	TEST_F(FTrackPositions, APositionMovesOverTracksThatWereLaidInEitherDirection)
	{
		constexpr double End = 40000.0, EndStop = 700.0;
		FRandomStream Random(SeedOf(11));
		TArray<double> Joints = { 0.0 };
		while (Joints.Last() < End)
		{
			const double Next = Joints.Last() + Random.RandRange(900, 4000);
			// From 38000 a draw of 1500 would leave only 500 to the end, so the track runs on to
			// End and is 2000 long.
			Joints.Add(Next < End - 900.0 ? Next : End); // No track is shorter than the margin.
			const FVector From(Joints.Last(1), 0, 0), To(Joints.Last(), 0, 0);
			Random.RandRange(0, 1) ? LayTrack(World, From, To) : LayTrack(World, To, From);
		}

		for (const double Facing : { 1.0, -1.0 })
		{
			auto* const Railroad = AKRRailroadSubsystem::Get(World.Get());
			double Place = 20000.0;
			FRailroadTrackPosition Position;
			for (const TWeakObjectPtr<AKRBuildableRailroadTrack>& Track : Railroad->GetTracks())
			{
				const FRailroadTrackPosition Closest = Track->FindTrackPositionClosestToWorldLocation(FVector(Place, 0, 0));
				if (GetLocation(Closest).Equals(FVector(Place, 0, 0), 1.0))
				{
					Position = Closest;
				}
			}
			// On a track laid towards lower X a facing of 1 looks down X, so looking up needs -1.
			Position.Forward = GetDirection(Position).X * Facing > 0 ? 1.f : -1.f;
			for (int32 Step = 0; Step < 200; ++Step)
			{
				const float Distance = Random.FRandRange(-5000.f, 5000.f);
				const double Wanted = Place + Distance * Facing;
				const bool bReachesEnd = Wanted < EndStop || Wanted > End - EndStop;
				ASSERT_EQ(Move(Position, Distance, EndStop), !bReachesEnd) << Step;
				// From 38000 a wish for 40000 returns false and stops at 39300, 700 before the
				// end.
				Place = FMath::Clamp(Wanted, EndStop, End - EndStop);
				ASSERT_TRUE(GetLocation(Position).Equals(FVector(Place, 0, 0), 2.0)) << Step << ": " << GetLocation(Position).X << " and not " << Place;
				ASSERT_NEAR(GetDirection(Position).X, Facing, 0.001) << "It keeps its facing.";
				// Goes on from the real place, so that rounding does not add up over 200 moves.
				Place = GetLocation(Position).X;
			}
		}
	}

	TEST_F(FTrackPositions, APositionFollowsSwitchesAndRunsRoundALoop)
	{
		// A ring of four curves, with a siding that leaves it at the start.
		const FVector Corners[] = { { 0, 0, 0 }, { 5000, 5000, 0 }, { 0, 10000, 0 }, { -5000, 5000, 0 } };
		const FVector Directions[] = { { 1, 0, 0 }, { 0, 1, 0 }, { -1, 0, 0 }, { 0, -1, 0 } };
		TArray<AKRBuildableRailroadTrack*> Ring;
		float Length = 0.f;
		for (int32 Index = 0; Index < 4; ++Index)
		{
			const int32 Next = (Index + 1) % 4;
			Ring.Add(LayCurve(World, Corners[Index], Directions[Index], Corners[Next], Directions[Next]));
			Length += Ring.Last()->GetLength();
		}
		// Starts where the ring closes and in the same direction, so the end of the fourth curve
		// gets two branches.
		AKRBuildableRailroadTrack* const Siding = LayTrack(World, Corners[0], { 8000, 0, 0 });
		Tick();

		FRailroadTrackPosition Position(Ring[0], 1000.f, 1.f);
		UKRRailroadTrackConnectionComponent* const Switch = Ring[3]->GetConnection(1);
		ASSERT_EQ(Switch->GetNumConnections(), 2);
		// Asked by track, because sorting decides which index a branch has.
		Switch->SetSwitchPosition(Switch->GetSwitchPositionForTrack(Ring[0]));
		EXPECT_TRUE(Move(Position, 3 * Length));
		EXPECT_EQ(Position.GetTrack(), Ring[0]);
		EXPECT_NEAR(Position.Offset, 1000.f, 1.f);

		Switch->SetSwitchPosition(Switch->GetSwitchPositionForTrack(Siding));
		EXPECT_EQ(FRailroadTrackPosition(Ring[3], 10.f, 1.f).GetForwardTrack(), Siding);
		// Length - 1000 brings it to the switch, and the last 1000 lead into the siding. The way
		// back takes the same distances in reverse: 1000 to the switch and the rest round the
		// ring.
		EXPECT_TRUE(Move(Position, Length));
		EXPECT_EQ(Position.GetTrack(), Siding);
		EXPECT_TRUE(Move(Position, -Length)) << "Backwards it takes the ring, wherever the switch leads.";
		EXPECT_EQ(Position.GetTrack(), Ring[0]);
	}

	TEST_F(FTrackPositions, ADeadEndThatIsShorterThanTheMarginStopsAtItsStart)
	{
		// The margin of 700 would put the stop at 4600, behind the place at 4900 where the move
		// begins. The position goes on to the start of the last track, which is 300 long, instead
		// of being pushed back.
		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(World, { { 0, 0, 0 }, { 5000, 0, 0 }, { 5300, 0, 0 } });
		FRailroadTrackPosition Position(Line[0], 4900.f, 1.f);
		EXPECT_FALSE(Move(Position, 250.f, 700.f));
		EXPECT_EQ(Position.GetTrack(), Line[1]);
		EXPECT_EQ(Position.Offset, 0.f);
	}

	TEST_F(FTrackPositions, ATrackWithoutLengthStopsNobody)
	{
		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(World, { { 0, 0, 0 }, { 3000, 0, 0 }, { 6000, 0, 0 } });
		// A cut at the very end leaves a second piece of length 0 between two normal tracks.
		const TArray<AKRBuildableRailroadTrack*> Pieces = AKRBuildableRailroadTrack::Split(Line[0], 3000.f, true);
		ASSERT_EQ(Pieces[1]->GetLength(), 0.f);
		FRailroadTrackPosition Position(Pieces[0], 2000.f, 1.f);
		// Each move starts where the last one ended: 2000, 2900, 3200 and back to 2000, crossing
		// the empty piece twice.
		for (const auto& [Distance, Place] : { std::pair(900.f, 2900.0), { 300.f, 3200.0 }, { -1200.f, 2000.0 } })
		{
			EXPECT_TRUE(Move(Position, Distance));
			EXPECT_TRUE(GetLocation(Position).Equals(FVector(Place, 0, 0), 1.0)) << GetLocation(Position).X;
		}
	}

	TEST_F(FTrackPositions, AClientFindsJointsThatItHasNotReceived)
	{
		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(World, { { 0, 0, 0 }, { 3000, 0, 0 }, { 6000, 0, 0 } });
		FTestWorld& Client = OpenClient(World, TEXT("?Name=Ada"));
		Advance(1);
		auto* const First = FindBuildingAt<AKRBuildableRailroadTrack>(Client, Line[0]->GetActorLocation());
		auto* const Second = FindBuildingAt<AKRBuildableRailroadTrack>(Client, Line[1]->GetActorLocation());
		ASSERT_TRUE(First && Second);
		EXPECT_EQ(First->GetConnection(1)->GetConnectionAtSwitchPosition(), Second->GetConnection(0));
		EXPECT_FLOAT_EQ(First->GetLength(), 3000.f);

		// Empties the list of one end at the client only, as if the joint had not arrived yet. The
		// move then has to find the neighbour without it: 2000 more from 2000 passes the joint at
		// 3000 and ends on the second track.
		SetValue<TArray<TObjectPtr<UKRRailroadTrackConnectionComponent>>>(First->GetConnection(1), TEXT("mConnectedComponents"), {});
		FRailroadTrackPosition Position(First, 2000.f, 1.f);
		EXPECT_TRUE(Move(Position, 2000.f));
		EXPECT_EQ(Position.GetTrack(), Second);
		EXPECT_FALSE(UKRRailroadTrackConnectionComponent::FindProbableClientConnection(First->GetConnection(0)));
	}

	TEST_F(FTrackPositions, TheSearchForAnEndGivesTheNearestWithThoseBesideIt)
	{
		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(World, { { 0, 0, 0 }, { 3000, 0, 0 } });
		AKRBuildableRailroadTrack* const Beside = LayTrack(World, { 3200, 0, 0 }, { 6000, 0, 0 });
		AKRBuildableRailroadTrack* const Crossing = LayTrack(World, { 3000, -3000, 0 }, { 3000, 0, 0 });
		const auto Find = [&](const FVector& Location, float Radius, bool bWithPlatforms, TArray<UKRRailroadTrackConnectionComponent*>& OutOthers)
		{ return UKRRailroadTrackConnectionComponent::FindOverlappingConnections(Line[0]->GetConnection(0), Location, Radius, bWithPlatforms, &OutOthers); };

		TArray<UKRRailroadTrackConnectionComponent*> Others;
		// The radius covers the end at 3200 too, but the two at 3000 are nearest. Either may be
		// the result, and the other one is listed.
		UKRRailroadTrackConnectionComponent* const Found = Find({ 3000, 0, 0 }, 400.f, false, Others);
		EXPECT_TRUE(Found == Line[0]->GetConnection(1) || Found == Crossing->GetConnection(1));
		ASSERT_EQ(Others.Num(), 1);
		EXPECT_TRUE(Others[0] != Found && Others[0]->GetComponentLocation().Equals(FVector(3000, 0, 0), 1.0));
		// Here 3200 is 50 away and 3000 is 150, so the ends at 3000 lose, and the list, filled by
		// the last call, has to come back empty.
		EXPECT_EQ(Find({ 3150, 0, 0 }, 400.f, false, Others), Beside->GetConnection(0));
		EXPECT_TRUE(Others.IsEmpty());
		EXPECT_FALSE(Find({ 4500, 0, 0 }, 400.f, false, Others));

		// The inner end of a platform's track is taken.
		AKRBuildableRailroadTrack* const Next = LayTrack(World, { 6000, 0, 0 }, { 9000, 0, 0 });
		Next->SetIsOwnedByPlatform(true);
		EXPECT_FALSE(Find({ 6000, 0, 0 }, 400.f, false, Others));
		// The same spot answers once platforms are allowed; the outer end at 9000 does so without.
		EXPECT_TRUE(Find({ 6000, 0, 0 }, 400.f, true, Others));
		EXPECT_EQ(Find({ 9000, 0, 0 }, 400.f, false, Others), Next->GetConnection(1));
	}

	TEST_F(FTrackPositions, QueriesAnswerForEitherFacingAndForNoTrack)
	{
		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(World, { { 0, 0, 0 }, { 3000, 0, 0 }, { 6000, 0, 0 }, { 9000, 0, 0 } });
		AKRBuildableRailroadTrack* const Track = Line[1];

		const FRailroadTrackPosition Ahead(Track, 1000.f, 1.f), Back(Track, 1000.f, -1.f);
		// Each offset is counted from the end that lies behind that way of travel: facing
		// connection 1 at 1000, forward is 1000 from connection 0 and reverse 2000 from connection
		// 1. Turning round swaps them.
		EXPECT_FLOAT_EQ(Ahead.GetForwardOffset(), 1000.f);
		EXPECT_FLOAT_EQ(Ahead.GetReverseOffset(), 2000.f);
		EXPECT_EQ(Ahead.GetForwardConnection(), Track->GetConnection(1));
		EXPECT_EQ(Ahead.GetForwardTrack(), Line[2]);
		EXPECT_EQ(Ahead.GetReverseTrack(), Line[0]);
		EXPECT_FLOAT_EQ(Back.GetForwardOffset(), 2000.f);
		EXPECT_EQ(Back.GetForwardConnection(), Track->GetConnection(0));
		EXPECT_EQ(Back.GetForwardTrack(), Line[0]);
		EXPECT_TRUE(GetDirection(Back).Equals(FVector(-1, 0, 0)));

		// Facing 0 means no direction, although the track is there.
		const FRailroadTrackPosition Undirected(Track, 1000.f, 0.f);
		Line[2]->Destroy();
		EXPECT_FALSE(Ahead.GetForwardTrack());
		const FRailroadTrackPosition Lost(Line[2], 500.f, 1.f);
		for (const FRailroadTrackPosition& Position : { FRailroadTrackPosition(), Lost, Undirected })
		{
			EXPECT_EQ(Position.GetForwardOffset(), 0.f);
			EXPECT_EQ(Position.GetReverseOffset(), 0.f);
			EXPECT_FALSE(Position.GetForwardConnection());
			EXPECT_FALSE(Position.GetReverseConnection());
			EXPECT_FALSE(Position.GetForwardTrack());
			EXPECT_FALSE(Position.GetReverseTrack());
			EXPECT_TRUE(GetDirection(Position).IsZero());
			// Only the undirected position still has a place, at X 4000; the other two are invalid
			// and give the origin.
			EXPECT_EQ(GetLocation(Position).IsZero(), !Position.IsValid());
		}
	}
}
