/*
 * Checks that the railroad keeps one track graph for each set of connected tracks while tracks are
 * laid, cut and removed. A small geometric model of straight segments works out on its own which
 * tracks belong together, and the fixture compares that with the graphs and third rails of the
 * game. A long random run does this after each step and across restarts; two shorter tests look at
 * graph numbers and at when rebuilding happens. Merging takes effect at once, but a cut only in
 * the next frame, so time must pass before graphs are compared.
 */
#include "Buildings.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Tracks.h"

namespace
{
	/** A straight track as the model knows it. */
	struct FSegment
	{
		// From lies at the track's connection 0 and To at connection 1. FindTrack depends on this
		// order.
		FVector From, To;

		FVector GetDirection() const { return (To - From).GetSafeNormal(); }

		/** Tracks are joined where an end of one faces an end of the other. */
		bool IsJoinedTo(const FSegment& Other) const
		{
			// Takes two ends and the directions that lead out of their tracks. Ends in line give
			// -1 and a bend of 45 degrees about -0.7, so both join; a right angle gives 0 and does
			// not. The small threshold keeps rounding from turning a right angle into a joint.
			const auto Meet = [](const FVector& A, const FVector& OutOfA, const FVector& B, const FVector& OutOfB)
			{ return A.Equals(B, 1.0) && (OutOfA | OutOfB) < -1e-6; };
			const FVector Mine = GetDirection(), Its = Other.GetDirection();
			return Meet(From, -Mine, Other.From, -Its) || Meet(From, -Mine, Other.To, Its) || Meet(To, Mine, Other.From, -Its) || Meet(To, Mine, Other.To, Its);
		}

		/** Returns whether the two strips of ground overlap, by looking for a line that separates them. */
		bool Crosses(const FSegment& Other) const
		{
			// The gap shortens a strip at both ends, so tracks that merely follow each other don't
			// overlap. For two of 4000 in a row, the centres are 4000 apart and the reaches add up
			// to 3999.9.
			constexpr double HalfWidth = 300.0, EndGap = 0.05;
			// One height per segment is enough because the test lays level tracks.
			if (FMath::Abs(From.Z - Other.From.Z) > 100.0)
			{
				return false;
			}
			// Two rectangles are apart exactly when one of their four side directions separates
			// them, so the directions along and across both segments are tried.
			for (const FSegment* const Side : { this, &Other })
			{
				const FVector Along = Side->GetDirection();
				for (const FVector& Axis : { Along, FVector(-Along.Y, Along.X, 0) })
				{
					// Half the extent of a strip as seen along the axis: the part from its length
					// plus the part from its width.
					const auto GetReach = [&Axis](const FSegment& Each)
					{
						const FVector Direction = Each.GetDirection();
						const double HalfLength = 0.5 * FVector::Dist(Each.From, Each.To) - EndGap;
						return HalfLength * FMath::Abs(Direction | Axis) + HalfWidth * FMath::Abs(FVector(-Direction.Y, Direction.X, 0) | Axis);
					};
					if (FMath::Abs((From + To - Other.From - Other.To) * 0.5 | Axis) >= GetReach(*this) + GetReach(Other))
					{
						return false;
					}
				}
			}
			return true;
		}

		// Tracks that cross without a joint count as connected too, as they share a graph.
		bool IsConnectedWith(const FSegment& Other) const { return IsJoinedTo(Other) || Crosses(Other); }
	};

	/** Numbers the sets of segments that are connected, directly or through others. */
	TArray<int32> NumberConnectedSets(const TArray<FSegment>& Segments)
	{
		TArray<int32> Sets;
		for (int32 Index = 0; Index < Segments.Num(); ++Index)
		{
			// A segment starts as a set of its own, named by its index, and then takes over the
			// sets of earlier segments it touches. If 2 touches 0 and 1, which were apart, the
			// numbers go from 0, 1, 2 to 2, 1, 2 and then to 2, 2, 2.
			Sets.Add(Index);
			for (int32 Earlier = 0; Earlier < Index; ++Earlier)
			{
				if (Segments[Index].IsConnectedWith(Segments[Earlier]) && Sets[Earlier] != Sets[Index])
				{
					// Copied first, because the loop overwrites Sets[Earlier] itself.
					const int32 Absorbed = Sets[Earlier];
					for (int32& Set : Sets)
					{
						Set = Set == Absorbed ? Sets[Index] : Set;
					}
				}
			}
		}
		return Sets;
	}

	struct FTrackNetwork : FBuildingFixture
	{
		FTestWorld* World = &Open();

		// Asks the current world each time, since a restart replaces it.
		AKRRailroadSubsystem& GetRailroad() const { return *AKRRailroadSubsystem::Get(World->Get()); }

		// Finds a track by its ends, to within 1 cm, and not by a stored pointer, so the model
		// stays valid across restarts. A track laid the other way round doesn't match, and
		// dismantled ones are passed over. Returns null if there is none.
		AKRBuildableRailroadTrack* FindTrack(const FSegment& Segment) const
		{
			for (const TWeakObjectPtr<AKRBuildableRailroadTrack>& Track : GetRailroad().GetTracks())
			{
				if (!Track->GetIsDismantled() && Track->GetConnection(0)->GetComponentLocation().Equals(Segment.From, 1.0)
					&& Track->GetConnection(1)->GetComponentLocation().Equals(Segment.To, 1.0))
				{
					return Track.Get();
				}
			}
			return nullptr;
		}

		/** Compares the graphs with the connected sets of the model. */
		void ExpectGraphsOf(const TArray<FSegment>& Segments) const
		{
			const TArray<int32> Sets = NumberConnectedSets(Segments);
			TMap<int32, int32> GraphOfSet;
			TSet<const UKRPowerConnectionComponent*> ThirdRails;
			for (int32 Index = 0; Index < Segments.Num(); ++Index)
			{
				AKRBuildableRailroadTrack* const Track = FindTrack(Segments[Index]);
				ASSERT_TRUE(Track);
				const int32 GraphID = Track->GetTrackGraphID();
				// The first track of a set enters its graph and later ones must agree. Two sets
				// that wrongly share a graph get past this line, but then the counts below differ:
				// two sets against one graph.
				ASSERT_EQ(GraphOfSet.FindOrAdd(Sets[Index], GraphID), GraphID) << "Connected tracks share a graph.";
				ASSERT_TRUE(GetRailroad().FindTrackGraph(GraphID)->Tracks.Contains(Track));
				ThirdRails.Add(Track->GetThirdRail());
			}
			ASSERT_FALSE(ThirdRails.Contains(nullptr));
			ASSERT_EQ(ThirdRails.Num(), GraphOfSet.Num()) << "Each set has a third rail of its own.";
			ASSERT_EQ(GetRailroad().GetTrackGraphs().Num(), GraphOfSet.Num()) << "Empty graphs are removed.";
		}
	};

	TEST_F(FTrackNetwork, RandomLayingCrossingSplittingAndDismantlingKeepsTheGraphsOfConnectedTracks)
	{
		// The fixed seed makes a failing step happen again in the next run.
		FRandomStream Random(7);
		const auto PickPoint = [&Random] { return FIntVector(Random.RandRange(0, 4), Random.RandRange(0, 4), Random.RandRange(0, 1)); };
		// The two levels are 10 m apart, too far for tracks of different levels to cross.
		const auto GetLocation = [](const FIntVector& Point) { return FVector(Point.X * 4000.0, Point.Y * 4000.0 - 30000.0, Point.Z * 1000.0); };
		TArray<FSegment> Segments;
		for (int32 Step = 0; Step < 160; ++Step)
		{
			SCOPED_TRACE(Step);
			// Six in ten steps lay a track, two dismantle and two split. Below eight segments a
			// step lays regardless, which also keeps the INDEX_NONE of an empty list from being
			// used.
			const int32 Choice = Random.RandRange(0, 9);
			const int32 Index = Segments.IsEmpty() ? INDEX_NONE : Random.RandRange(0, Segments.Num() - 1);
			if (Choice < 6 || Segments.Num() < 8)
			{
				const FIntVector From = PickPoint();
				const FIntVector To(FMath::Clamp(From.X + Random.RandRange(-1, 1), 0, 4), FMath::Clamp(From.Y + Random.RandRange(-1, 1), 0, 4), From.Z);
				const FSegment New{ GetLocation(From), GetLocation(To) };
				// Refuses a track that would lie on top of a parallel one, in either direction.
				// Crossing at an angle and continuing in line remain allowed.
				const auto IsTaken = [&New](const FSegment& Old)
				{ return FVector::CrossProduct(New.GetDirection(), Old.GetDirection()).IsNearlyZero() && New.Crosses(Old) && !New.IsJoinedTo(Old); };
				if (From != To && !Segments.ContainsByPredicate(IsTaken))
				{
					LayTrack(*World, New.From, New.To);
					Segments.Add(New);
				}
			}
			else if (Choice < 8)
			{
				IKRDismantleInterface::Execute_Dismantle(FindTrack(Segments[Index]));
				Segments.RemoveAt(Index);
				Advance(2.5, 0.25f);
			}
			else if (const FSegment Old = Segments[Index]; FVector::Dist(Old.From, Old.To) > 2000.0)
			{
				const bool bConnect = Random.RandRange(0, 3) > 0;
				// Only segments over 2000 are split, so the second piece is longer than 800 even
				// at the largest offset.
				const float Offset = FMath::RoundToFloat(Random.FRandRange(800.f, 1200.f));
				const FVector Middle = Old.From + Old.GetDirection() * Offset;
				ASSERT_EQ(AKRBuildableRailroadTrack::Split(FindTrack(Old), Offset, bConnect).Num(), 2);
				// The pieces take the place of the old segment, in the order in which Split is
				// expected to lay them out.
				Segments[Index] = { Old.From, Middle };
				Segments.Insert({ Middle, Old.To }, Index + 1);
				Advance(2.5, 0.25f);
				if (!bConnect)
				{
					// The model knows no ends that touch without a joint.
					IKRDismantleInterface::Execute_Dismantle(FindTrack(Segments[Index]));
					Segments.RemoveAt(Index);
					Advance(2.5, 0.25f);
				}
			}
			// Restarts after steps 39, 79, 119 and 159, which checks that the graphs come back
			// right from a save.
			if (Step % 40 == 39)
			{
				World = &Restart(*World);
			}
			Advance(0.2, 0.1f);
			ExpectGraphsOf(Segments);
			// An ASSERT in ExpectGraphsOf leaves only that function, so the loop has to be stopped
			// here.
			ASSERT_FALSE(HasFatalFailure());
		}
		// Makes sure the run has not ended with a single graph, which would say little about
		// keeping sets apart.
		EXPECT_GT(GetRailroad().GetTrackGraphs().Num(), 1);
	}

	TEST_F(FTrackNetwork, TheLastPartOfABrokenGraphKeepsItsNumber)
	{
		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(*World, { { 0, 0, 0 }, { 3000, 0, 0 }, { 6000, 0, 0 }, { 9000, 0, 0 } });
		const int32 GraphID = Line[0]->GetTrackGraphID();
		Tick();
		// Takes out the middle of three tracks. Until the next tick both outer ones still carry
		// the old number; then the first gets a new one and the last keeps it.
		Line[1]->Destroy();
		EXPECT_EQ(Line[0]->GetTrackGraphID(), Line[2]->GetTrackGraphID()) << "A graph is cut in the next frame.";
		Tick();
		EXPECT_NE(Line[0]->GetTrackGraphID(), GraphID);
		EXPECT_EQ(Line[2]->GetTrackGraphID(), GraphID);

		AKRBuildableRailroadTrack* const Link = LayTrack(*World, { 3000, 0, 0 }, { 6000, 0, 0 });
		EXPECT_EQ(Line[0]->GetTrackGraphID(), Line[2]->GetTrackGraphID()) << "Graphs merge at once.";
		Link->Destroy();
		Line[0]->Destroy();
		Line[2]->Destroy();
		Tick();
		EXPECT_TRUE(GetRailroad().GetTrackGraphs().IsEmpty());
		// The third rail is a component of the railroad itself, so it has to go along with the
		// last graph.
		EXPECT_FALSE(GetRailroad().FindComponentByClass<UKRPowerConnectionComponent>());
	}

	TEST_F(FTrackNetwork, AFrameWithoutChangesRebuildsNothingUnlessAnIntervalForcesIt)
	{
		LayLine(*World, { { 0, 0, 0 }, { 3000, 0, 0 } });
		// Gets the rebuild caused by laying the tracks out of the way before lines are counted.
		Tick();
		FLogLines Lines(TEXT("LogRailroad"));
		World->Exec(TEXT("log LogRailroad Log"));
		Advance(1);
		EXPECT_EQ(Lines.Count(TEXT("Tick, ")), 0);

		SetConsoleVariable(TEXT("Trains.DebugRebuildGraphInterval"), TEXT("10"));
		SetConsoleVariable(TEXT("Trains.DebugRebuildGraphIntervalRandomness"), TEXT("2"));
		Advance(30, 0.1f);
		const int32 NumForced = Lines.Count(TEXT("marked for full rebuild"));
		EXPECT_GE(NumForced, 3);
		// The intervals vary at random, so the number is only known within a range. What must
		// match exactly is one rebuild for each time a graph was marked.
		EXPECT_LE(NumForced, 4);
		EXPECT_EQ(Lines.Count(TEXT("Tick, rebuilding graph")), NumForced);
		// Puts the category back to the quieter level for the tests that follow.
		World->Exec(TEXT("log LogRailroad Warning"));
	}
}
