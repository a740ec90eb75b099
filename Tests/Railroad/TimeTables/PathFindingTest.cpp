#include "Math/RandomStream.h"
#include "Railroad/KRRailroadNavigation.h"
#include "Stations.h"
#include "SeedOf.h"

namespace
{
	class PathFinding : public FBuildingFixture
	{
	public:
		FTestWorld& World = Open();
	};

	/** The end of a track, as numbers: 0 is the start of its spline. */
	struct FTrackEnd
	{
		int32 Track;
		int32 End;

		FTrackEnd Opposite() const { return { Track, 1 - End }; }
		bool operator==(const FTrackEnd&) const = default;
	};

	/**
	 * A random network, in the world and in plain numbers. Its joints have two sides, and a train that leaves a track at one side of a joint can go on to
	 * every track at the other side.
	 */
	class FRandomNetwork
	{
	public:
		/** The side of a joint at which a track ends: the direction in which a train leaves the track there. */
		struct FPlace
		{
			int32 Joint;
			bool bEast;

			bool operator==(const FPlace&) const = default;
		};

		FRandomNetwork(UWorld* World, FRandomStream& Random, const FVector& Origin)
		{
			constexpr int32 NumJoints = 12, NumTracks = 20, NumSignals = 8, NumStations = 5;
			const auto GetLocation = [&Origin](int32 Joint) { return Origin + FVector(6000.0 * (Joint % 4), 5000.0 * (Joint / 4), 0.0); };
			while (Tracks.Num() < NumTracks)
			{
				const FPlace From{ Random.RandHelper(NumJoints), Random.RandHelper(2) == 0 }, To{ Random.RandHelper(NumJoints), Random.RandHelper(2) == 0 };
				if (From.Joint != To.Joint)
				{
					Places.Add({ From, To });
					Tracks.Add(LayCurve(World, GetLocation(From.Joint), FVector(From.bEast ? -1.0 : 1.0, 0.0, 0.0), GetLocation(To.Joint),
						FVector(To.bEast ? 1.0 : -1.0, 0.0, 0.0)));
				}
			}
			for (int32 Index = 0; Index < NumSignals; ++Index)
			{
				const FTrackEnd End{ Random.RandHelper(NumTracks), Random.RandHelper(2) };
				if (!Signals.Contains(GetPlace(End)) && !GetNeighbours(End).IsEmpty())
				{
					Signals.Add(GetPlace(End));
					PlaceSignal(GetConnection(End));
				}
			}
			for (int32 Index = 0; Index < NumStations; ++Index)
			{
				Stations.Add(PlaceStation(Tracks[Index]));
			}
		}

		UKRRailroadTrackConnectionComponent* GetConnection(const FTrackEnd& End) const { return Tracks[End.Track]->GetConnection(End.End); }
		const FPlace& GetPlace(const FTrackEnd& End) const { return Places[End.Track][End.End]; }

		/** Returns the ends that a train can reach next when it leaves a track. */
		TArray<FTrackEnd> GetNeighbours(const FTrackEnd& From) const
		{
			TArray<FTrackEnd> Neighbours;
			const FPlace Across{ GetPlace(From).Joint, !GetPlace(From).bEast };
			for (int32 Index = 0; Index < 2 * Tracks.Num(); ++Index)
			{
				const FTrackEnd Entry{ Index / 2, Index % 2 };
				if (GetPlace(Entry) == Across)
				{
					Neighbours.Add(Entry.Opposite());
				}
			}
			return Neighbours;
		}
		/** Returns whether a train meets a signal at the end, or no signal at all. */
		bool MayLeave(const FTrackEnd& End) const
		{
			const FPlace Place = GetPlace(End);
			return Signals.Contains(Place) || !Signals.Contains(FPlace{ Place.Joint, !Place.bEast });
		}
		float GetCost(const FTrackEnd& To) const { return Tracks[To.Track]->GetLength() + (To.End == 1 && To.Track < Stations.Num() ? 10000.f : 0.f); }

		/** Returns the cost of the cheapest way of at least one step, found by trying every step again and again; UE_BIG_NUMBER if there is none. */
		float FindCheapestWay(const FTrackEnd& Start, const FTrackEnd& Goal, bool bIgnoreSignals) const
		{
			TArray<float> Costs;
			Costs.Init(UE_BIG_NUMBER, 2 * Tracks.Num());
			const auto TrySteps = [&](const FTrackEnd& From, float Cost)
			{
				bool bImproved = false;
				for (const FTrackEnd& To : bIgnoreSignals || MayLeave(From) ? GetNeighbours(From) : TArray<FTrackEnd>())
				{
					float& Known = Costs[2 * To.Track + To.End];
					bImproved |= Cost + GetCost(To) < Known;
					Known = FMath::Min(Known, Cost + GetCost(To));
				}
				return bImproved;
			};
			for (bool bImproved = TrySteps(Start, 0.f); bImproved;)
			{
				bImproved = false;
				for (int32 Index = 0; Index < Costs.Num(); ++Index)
				{
					bImproved |= Costs[Index] < UE_BIG_NUMBER && TrySteps({ Index / 2, Index % 2 }, Costs[Index]);
				}
			}
			return Costs[2 * Goal.Track + Goal.End];
		}

		TArray<AKRBuildableRailroadTrack*> Tracks;
		/** The places of both ends of each track. */
		TArray<TArray<FPlace>> Places;
		TArray<FPlace> Signals;
		/** The first stations stand on the first tracks. */
		TArray<AKRBuildableRailroadStation*> Stations;
	};
}

TEST_F(PathFinding, PathsAreTheCheapestOnRandomNetworksWithSignalsAndStations)
{
	FRandomStream Random(SeedOf(57));
	TMap<ERailroadPathFindingResult, int32> NumResults;
	for (int32 Round = 0; Round < 12; ++Round)
	{
		const FRandomNetwork Network(World, Random, FVector(0.0, 40000.0 * Round, 0.0));
		AKRLocomotive* const Locomotive = GetLocomotive(PlaceTrain(Network.Tracks[0], 1000.f, TEXT("D")));
		for (int32 Search = 0; Search < 60; ++Search)
		{
			const FTrackEnd Start{ Random.RandHelper(Network.Tracks.Num()), Random.RandHelper(2) }, Goal{ Random.RandHelper(Network.Stations.Num()), 1 };
			const bool bIgnoreSignals = Search % 4 == 0;
			const bool bRunPastStop = Random.RandHelper(2) == 0;
			const float Length = Network.Tracks[Start.Track]->GetLength(), Remaining = bRunPastStop ? 680.f : 690.f;
			Locomotive->SetTrackPosition({ Network.Tracks[Start.Track], Start.End == 1 ? Length - Remaining : Remaining, Start.End == 1 ? 1.f : -1.f });

			const FRailroadPathFindingResult Result = FRailroadNavigation::FindPathSync(
				Locomotive, Network.Stations[Goal.Track], { .bIgnoreSignalDirection = bIgnoreSignals });
			++NumResults.FindOrAdd(Result.Result);
			const float CheapestCost = Start == Goal && !bRunPastStop ? 0.f : Network.FindCheapestWay(Start, Goal, bIgnoreSignals);
			ASSERT_EQ(Result.IsSuccess(), CheapestCost < UE_BIG_NUMBER);
			if (!Result.IsSuccess())
			{
				ASSERT_EQ(Result.Result, ERailroadPathFindingResult::RPFR_Unreachable);
				continue;
			}

			// The points are a way that a train can take, and it costs as little as possible.
			float Cost = 0.f, Distance = 0.f;
			FTrackEnd At = Start;
			const TArray<FRailroadPathPoint>& Points = Result.Path->PathPoints;
			ASSERT_EQ(Points[0].TrackConnection, Network.GetConnection(Start));
			for (int32 Index = 1; Index < Points.Num(); ++Index)
			{
				const TArray<FTrackEnd> Neighbours = Network.GetNeighbours(At);
				const FTrackEnd* const Next = Neighbours.FindByPredicate(
					[&](const FTrackEnd& To) { return Network.GetConnection(To) == Points[Index].TrackConnection; });
				ASSERT_TRUE(Next && (bIgnoreSignals || Network.MayLeave(At)));
				At = *Next;
				Cost += Network.GetCost(At);
				Distance += Network.Tracks[At.Track]->GetLength();
			}
			ASSERT_EQ(At, Goal);
			ASSERT_EQ(Points.Last().Distance, 0.f);
			ASSERT_NEAR(Points[0].Distance, Distance, 1.f);
			ASSERT_NEAR(Cost, CheapestCost, 2.f);
		}
	}
	EXPECT_GT(NumResults.FindRef(ERailroadPathFindingResult::RPFR_Success), 10);
	EXPECT_GT(NumResults.FindRef(ERailroadPathFindingResult::RPFR_Unreachable), 10);
}
