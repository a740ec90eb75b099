/*
 * Plays random railroad changes into a test world and into a plain list of segments, and compares
 * the two after each step. The segments hold places instead of pointers, so tracks are looked up
 * by their ends and the list outlives a restart of the world. A change to one side has to be made
 * to the other in the same call. From geometry alone the model works out which tracks belong
 * together, and graphs, third rails and engine power have to agree. Two shorter tests pin down
 * when graphs are cut, merged and rebuilt.
 */
#include "Buildings.h"
#include "PowerGrid.h"
#include "Stations.h"
#include "SeedOf.h"

namespace
{
	/** A straight track as the model knows it. */
	struct FSegment
	{
		// The order counts: FindTrack expects connection 0 at From and connection 1 at To, and
		// offsets run from From.
		FVector From, To;
		bool bHasStation = false; // Every station of the test feeds its tracks.
		double EngineOffset = 0.0; // Above 0 if an engine stands on the track.

		double GetLength() const { return FVector::Dist(From, To); }

		FVector GetDirection() const { return (To - From).GetSafeNormal(); }

		/** Tracks are joined where an end of one faces an end of the other. */
		bool IsJoinedTo(const FSegment& Other) const
		{
			// Both directions point out of their tracks, so they must be more than 90 degrees
			// apart. A straight joint gives -1 and a bend of 45 degrees -0.71, while a right angle
			// gives 0 and is no joint; the small limit keeps rounding from making it one.
			const auto Meet = [](const FVector& A, const FVector& OutOfA, const FVector& B, const FVector& OutOfB)
			{ return A.Equals(B, 1.0) && (OutOfA | OutOfB) < -1e-6; };
			const FVector Mine = GetDirection(), Its = Other.GetDirection();
			return Meet(From, -Mine, Other.From, -Its) || Meet(From, -Mine, Other.To, Its) || Meet(To, Mine, Other.From, -Its) || Meet(To, Mine, Other.To, Its);
		}

		/** Returns whether the two strips of ground overlap, by looking for a line that separates them. */
		bool Crosses(const FSegment& Other) const
		{
			// The gap keeps tracks that only touch end to end from overlapping: two of 4000 in a
			// row have centres 4000 apart but reach only 1999.95 each.
			constexpr double HalfWidth = 300.0, EndGap = 0.05;
			if (FMath::Abs(From.Z - Other.From.Z) > 100.0)
			{
				return false;
			}
			// Two rectangles are apart exactly if the direction of a side of either one separates
			// them, so four axes settle it.
			for (const FSegment* const Side : { this, &Other })
			{
				const FVector Along = Side->GetDirection();
				for (const FVector& Axis : { Along, FVector(-Along.Y, Along.X, 0) })
				{
					const auto GetReach = [&Axis](const FSegment& Each)
					{
						const FVector Direction = Each.GetDirection();
						const double HalfLength = 0.5 * Each.GetLength() - EndGap;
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

		// A right-angled corner is no joint, but there the strips overlap by their width, so it
		// still connects.
		bool IsConnectedWith(const FSegment& Other) const { return IsJoinedTo(Other) || Crosses(Other); }
	};

	/** Numbers the sets of segments that are connected, directly or through others. */
	TArray<int32> NumberConnectedSets(const TArray<FSegment>& Segments)
	{
		TArray<int32> Sets;
		for (int32 Index = 0; Index < Segments.Num(); ++Index)
		{
			// A new segment starts a set of its own and then takes over the earlier sets it
			// touches. If 2 touches the separate 0 and 1, the numbers go from 0, 1, 2 to 2, 1, 2
			// and then to 2, 2, 2.
			Sets.Add(Index);
			for (int32 Earlier = 0; Earlier < Index; ++Earlier)
			{
				if (Segments[Index].IsConnectedWith(Segments[Earlier]) && Sets[Earlier] != Sets[Index])
				{
					// Copied, because the loop overwrites Sets[Earlier] while it still compares
					// with the old number.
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
		FRandomStream Random;
		TArray<FSegment> Segments;

		AKRRailroadSubsystem& GetRailroad() const { return *AKRRailroadSubsystem::Get(World->Get()); }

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

		/** Lays a track between two neighbouring points of a grid with two floors, unless another one lies there. */
		void LaySomewhere()
		{
			const auto GetLocation = [](const FIntVector& Point) { return FVector(Point.X * 4000.0, Point.Y * 4000.0 - 30000.0, Point.Z * 1000.0); };
			const FIntVector From(Random.RandRange(0, 4), Random.RandRange(0, 4), Random.RandRange(0, 1));
			// Clamping at the edge can give the same point again, and then nothing is laid.
			const FIntVector To(FMath::Clamp(From.X + Random.RandRange(-1, 1), 0, 4), FMath::Clamp(From.Y + Random.RandRange(-1, 1), 0, 4), From.Z);
			const FSegment New{ GetLocation(From), GetLocation(To) };
			// Parallel strips that overlap cover the same ground, also where the old one is only a
			// piece left by a split.
			const auto LiesOnNew = [&New](const FSegment& Old)
			{ return FVector::CrossProduct(New.GetDirection(), Old.GetDirection()).IsNearlyZero() && New.Crosses(Old) && !New.IsJoinedTo(Old); };
			if (From != To && !Segments.ContainsByPredicate(LiesOnNew))
			{
				LayTrack(*World, New.From, New.To);
				Segments.Add(New);
			}
		}

		void Dismantle(int32 Index)
		{
			AKRBuildableRailroadTrack* const Track = FindTrack(Segments[Index]);
			const bool bIsFree = Segments[Index].EngineOffset == 0.0 && !Segments[Index].bHasStation;
			ASSERT_EQ(IKRDismantleInterface::Execute_CanDismantle(Track), bIsFree);
			if (bIsFree)
			{
				IKRDismantleInterface::Execute_Dismantle(Track);
				Segments.RemoveAt(Index);
				Advance(2.5, 0.25f);
			}
		}

		void Split(int32 Index)
		{
			const FSegment Old = Segments[Index];
			const double Offset = Random.RandRange(800, 1200);
			// The first piece is at most 1200 long and so is never split again; the rest of a 4000
			// track, 2800 or more, can be.
			if (Old.bHasStation || Old.GetLength() < 2500.0)
			{
				return;
			}
			const FVector Middle = Old.From + Old.GetDirection() * Offset;
			ASSERT_EQ(AKRBuildableRailroadTrack::Split(FindTrack(Old), Offset, true).Num(), 2);
			// An engine beyond the cut loses the length of the first piece: 3000 with a cut at
			// 1000 becomes 2000. Without an engine both pieces get 0.
			const bool bIsEngineOnFirst = Old.EngineOffset < Offset;
			Segments[Index] = { Old.From, Middle, false, bIsEngineOnFirst ? Old.EngineOffset : 0.0 };
			Segments.Add({ Middle, Old.To, false, bIsEngineOnFirst ? 0.0 : Old.EngineOffset - Offset });
			Advance(2.5, 0.25f);
		}

		/** Builds a station that is wired to a wind wheel. */
		void PlaceStationOn(FSegment& Segment)
		{
			const AKRBuildableRailroadStation* const Station = PlaceStation(FindTrack(Segment));
			Wire(Station, SpawnBuilding(*World, TEXT("Generators/Build_WindWheel"), Station->GetActorLocation() + FVector(0, 0, 5000)));
			GetRailroad().MarkGraphAsChanged(Station->GetTrackGraphID()); // A station usually comes with a new track.
			Segment.bHasStation = true;
		}

		void PlaceEngineOn(FSegment& Segment)
		{
			// Staying off the ends keeps the offset above 0, which would mean no engine.
			Segment.EngineOffset = Segment.GetLength() * Random.FRandRange(0.1f, 0.9f);
			PlaceTrain(FindTrack(Segment), Segment.EngineOffset, TEXT("D"));
		}

		/** Compares the graphs with the connected sets of the model, and the engines that have power with those in a set with a station. */
		void ExpectGraphsAndPowerOfModel() const
		{
			const TArray<int32> Sets = NumberConnectedSets(Segments);
			TMap<int32, int32> GraphOfSet;
			TSet<int32> PoweredSets;
			TSet<const UKRPowerConnectionComponent*> ThirdRails;
			for (int32 Index = 0; Index < Segments.Num(); ++Index)
			{
				AKRBuildableRailroadTrack* const Track = FindTrack(Segments[Index]);
				ASSERT_TRUE(Track);
				const int32 GraphID = Track->GetTrackGraphID();
				// The first track of a set fixes the graph for the rest. Two sets that share a
				// graph are left to the counts below.
				ASSERT_EQ(GraphOfSet.FindOrAdd(Sets[Index], GraphID), GraphID) << "Connected tracks share a graph.";
				ASSERT_TRUE(GetRailroad().FindTrackGraph(GraphID)->Tracks.Contains(Track));
				ThirdRails.Add(Track->GetThirdRail());
				if (Segments[Index].bHasStation)
				{
					PoweredSets.Add(Sets[Index]);
				}
			}
			ASSERT_FALSE(ThirdRails.Contains(nullptr));
			ASSERT_EQ(ThirdRails.Num(), GraphOfSet.Num()) << "Each set has a third rail of its own.";
			ASSERT_EQ(GetRailroad().GetTrackGraphs().Num(), GraphOfSet.Num()) << "Empty graphs are removed.";
			ASSERT_EQ(TInlineComponentArray<UKRPowerConnectionComponent*>(&GetRailroad()).Num(), GraphOfSet.Num())
				<< "The third rails of a save do not live on.";

			// A second pass, because a station further down the list can power an engine seen
			// earlier.
			for (int32 Index = 0; Index < Segments.Num(); ++Index)
			{
				const TSet<TObjectPtr<AKRRailroadVehicle>>& Vehicles = FindTrack(Segments[Index])->GetVehicles();
				ASSERT_EQ(Vehicles.Num(), Segments[Index].EngineOffset > 0.0) << Index;
				for (const AKRRailroadVehicle* const Vehicle : Vehicles)
				{
					ASSERT_NEAR(Vehicle->GetTrackPosition().Offset, Segments[Index].EngineOffset, 1.0);
					ASSERT_EQ(CastChecked<AKRLocomotive>(Vehicle)->HasPower(), PoweredSets.Contains(Sets[Index])) << Index;
				}
			}
		}
	};

	TEST_F(FTrackNetwork, RandomLayingCrossingSplittingAndDismantlingKeepsGraphsAndPowerRight)
	{
		Random.Initialize(SeedOf(7));
		// With a single graph all the time the comparison would prove little, so the run must have
		// had several at once.
		int32 MostGraphs = 0;
		for (int32 Step = 0; Step < 200; ++Step)
		{
			SCOPED_TRACE(Step);
			// Below 8 segments it only lays, so Index is valid wherever it is used. After that 10
			// of 20 draws lay, 4 dismantle, 3 split, 1 places a station and 2 an engine.
			const int32 Choice = Segments.Num() < 8 ? 0 : Random.RandRange(0, 19);
			const int32 Index = Segments.IsEmpty() ? INDEX_NONE : Random.RandRange(0, Segments.Num() - 1);
			if (Choice < 10)
			{
				LaySomewhere();
			}
			else if (Choice < 14)
			{
				Dismantle(Index);
			}
			else if (Choice < 17)
			{
				Split(Index);
			}
			else if (Segments[Index].EngineOffset == 0.0 && !Segments[Index].bHasStation)
			{
				Choice < 18 ? PlaceStationOn(Segments[Index]) : PlaceEngineOn(Segments[Index]);
			}
			// Restarts follow the changes of steps 39, 79, 119, 159 and 199, so later changes also
			// act on loaded tracks.
			if (Step % 40 == 39)
			{
				World = &Restart(*World);
			}
			Advance(0.5, 0.1f);
			ExpectGraphsAndPowerOfModel();
			// An ASSERT in a helper leaves only that helper, so the test has to stop itself.
			if (HasFatalFailure())
			{
				return;
			}
			MostGraphs = FMath::Max(MostGraphs, GetRailroad().GetTrackGraphs().Num());
		}
		EXPECT_GT(MostGraphs, 1);
	}

	TEST_F(FTrackNetwork, TheLastPartOfABrokenGraphKeepsItsNumber)
	{
		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(*World, { { 0, 0, 0 }, { 3000, 0, 0 }, { 6000, 0, 0 }, { 9000, 0, 0 } });
		const int32 GraphID = Line[0]->GetTrackGraphID();
		Tick();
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
		EXPECT_FALSE(GetRailroad().FindComponentByClass<UKRPowerConnectionComponent>());
	}

	TEST_F(FTrackNetwork, AFrameWithoutChangesRebuildsNothingUnlessAnIntervalForcesIt)
	{
		LayLine(*World, { { 0, 0, 0 }, { 3000, 0, 0 } });
		// Uses up the rebuild that laying caused, which would otherwise show in the count.
		Tick();
		FLogLines Lines(TEXT("LogRailroad"));
		// At a lower verbosity the zero below would prove nothing.
		World->Exec(TEXT("log LogRailroad Log"));
		Advance(1);
		EXPECT_EQ(Lines.Count(TEXT("Tick, ")), 0);

		SetConsoleVariable(TEXT("Trains.DebugRebuildGraphInterval"), TEXT("10"));
		SetConsoleVariable(TEXT("Trains.DebugRebuildGraphIntervalRandomness"), TEXT("2"));
		Advance(30, 0.1f);
		const int32 NumForced = Lines.Count(TEXT("marked for full rebuild"));
		// An interval of 10 fits three times into 30; the randomness of 2 leaves room for one
		// more.
		EXPECT_GE(NumForced, 3);
		EXPECT_LE(NumForced, 4);
		EXPECT_EQ(Lines.Count(TEXT("Tick, rebuilding graph")), NumForced);
		World->Exec(TEXT("log LogRailroad Warning"));
	}
}
