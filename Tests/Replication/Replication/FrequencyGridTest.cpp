/*
 * Checks how conveyors and pipelines are sorted into a flat grid of cells, how a cell divides its
 * actors by height into buckets, and how often a viewer is sent each of them. Several tests build
 * a grid or a cell directly and call PreReplication or CalcFrequencyForCell by hand, with viewers
 * made up of a location and a direction. The last one joins a real client and reads the ranking
 * that the graph keeps for its connection. Actors in a cell are ordered by height, and a bucket is
 * a range of indices into that order, so both must change together.
 */
#include "Belts.h"
#include "GraphFixture.h"
#include "Pipes.h"
#include "Replication/KRConveyorSpatialFrequencyNode.h"
#include "SeedOf.h"

#include <algorithm>

class FrequencyGrid : public FGraphFixture
{
protected:
	using UFrequencyNode = UKRReplicationGraphNode_ConveyorSpatialFrequency;

	// The pipe runs along X, so both ends share one height and the actor's place in a cell's order
	// is plain.
	AKRBuildablePipeline* PipeAt(const FVector& Location, double Length = 1000.0) { return SpawnPipe(Server, Location, Location + FVector(Length, 0, 0)); }
	AKRBuildablePipeline* PipeAtHeight(double Z) { return PipeAt(FVector(0, 0, Z)); }

	/** Returns the start and the end of each bucket. */
	static TArray<int32> RangesOf(const FFrequencyGrid2D_Cell& Cell)
	{
		// Ranges are half open: the end of one bucket equals the start of the next filled one, as
		// in 0, 7, 7, 14, 14, 20.
		TArray<int32> Ranges;
		for (const FConveyorFrequency_ZBucketNode& Bucket : Cell.ZBuckets)
		{
			Ranges.Append({ Bucket.StartIndex, Bucket.EndIndex });
		}
		return Ranges;
	}

	static FNetViewerArray ViewerAt(const FVector& Location, const FVector& Direction)
	{
		FNetViewerArray Viewers;
		Viewers.AddDefaulted();
		Viewers[0].ViewLocation = Location;
		Viewers[0].ViewDir = Direction;
		return Viewers;
	}

	// The world opens while the fixture is constructed, so each test gets a fresh server before
	// its body runs.
	FTestWorld& Server = OpenValley();
};

TEST_F(FrequencyGrid, EveryLocationHasACellAndTheAxesAreMirrored)
{
	const FFrequencyGrid2D Grid(5, FVector2D(1000, 2000), FVector2D(500, 500));
	const struct
	{
		double X;
		int32 Index;
	} Cases[] = { { 1e30, 0 }, { 1251, 0 }, { 1250, 1 }, { 1151, 1 }, { 1000, 3 }, { 950, 4 }, { 750, 4 }, { -1e30, 4 } };
	for (const auto& Case : Cases)
	{
		// The index is 5 times the row plus the column, and a Y of 2200 falls into row 1. Columns
		// count down as X grows: 1251 gives 0, 1250 gives 1 and 950 gives 4. The outer columns
		// also take everything beyond them, which is why 1e30 is valid.
		EXPECT_EQ(Grid.GetCellIndexForLocation(FVector(Case.X, 2200, 0)), 5 + Case.Index) << Case.X;
	}
	for (int32 Index = 0; Index < 25; ++Index)
	{
		// The location stored in a cell must lead back to the same cell, or actors and rankings
		// would refer to different ones.
		EXPECT_EQ(Grid.GetCellIndexForLocation(Grid.FrequencyCells[Index].Location), Index);
	}
	EXPECT_EQ(FFrequencyGrid2D(0, FVector2D(0, 0), FVector2D(500, 500)).GetCellIndexForLocation(FVector::ZeroVector), INDEX_NONE);
}

TEST_F(FrequencyGrid, ACellTakesConveyorsAndPipelinesAndKnowsTheShortOnes)
{
	FFrequencyGrid2D_Cell Cell(FVector::ZeroVector);
	AActor* Short[] = { PipeAt(FVector(0, 0, 10), 498), SpawnBeltRun(Server, FastBelt, FVector(0, 0, 20), { 200.f })[0] };
	AActor* Long[] = { PipeAt(FVector(0, 0, 30), 499.5), SpawnBeltRun(Server, FastBelt, FVector(0, 0, 40), { 201.5f })[0] };
	// The heights arrive as 30, 20, 40, 10, so the sorted result below cannot come from the order
	// of insertion. A second attempt to add the same actor must be refused.
	for (AActor* Actor : { Long[0], Short[1], Long[1], Short[0] })
	{
		EXPECT_TRUE(Cell.AddActor(Actor));
		EXPECT_FALSE(Cell.AddActor(Actor));
	}
	FLogLines Log;
	EXPECT_FALSE(Cell.AddActor(SpawnBuilding(Server, TEXT("Buildables/Build_Depot"))));
	EXPECT_TRUE(Log.Contains(TEXT("not a child of ConveyorBase")));

	Cell.RebuildShortPieces();
	// Pipes turn long between 498 and 499.5, belts between 200 and 201.5. Both lists run from the
	// lowest actor to the highest.
	EXPECT_EQ(Cell.Actors, (TArray<AActor*>{ Short[0], Short[1], Long[0], Long[1] }));
	EXPECT_EQ(Cell.ShortPieces, (TArray<AActor*>{ Short[0], Short[1] }));
}

TEST_F(FrequencyGrid, ACrowdedBucketSplitsIntoThirds)
{
	const struct
	{
		int32 Low, Middle, High;
		// Pairs as RangesOf returns them. A single pair means that the bucket was not split: 19
		// actors stay together, 20 are divided.
		TArray<int32> Ranges;
	} Cases[] = {
		{ 7, 6, 6, { 0, 19 } },
		{ 7, 7, 6, { 0, 7, 7, 14, 14, 20 } },
		{ 20, 0, 0, { 0, 20, INDEX_NONE, INDEX_NONE, INDEX_NONE, INDEX_NONE } },
		{ 19, 0, 1, { 0, 20, INDEX_NONE, INDEX_NONE, INDEX_NONE, INDEX_NONE } }, // The last actor never starts a bucket.
		{ 0, 0, 20, { 0, 0, 0, 0, 0, 20 } },
	};
	for (const auto& Case : Cases)
	{
		FFrequencyGrid2D_Cell Cell(FVector::ZeroVector);
		Cell.ZBuckets[0].MinZ = 0.f;
		Cell.ZBuckets[0].MaxZ = 9000.f;
		for (int32 Index = 0; Index < Case.Low + Case.Middle + Case.High; ++Index)
		{
			// The thirds of 0 to 9000 meet at 3000 and 6000. A pipe at exactly 3000 is expected in
			// the lowest third.
			Cell.AddActor(PipeAtHeight(Index < Case.Low ? 3000 : Index < Case.Low + Case.Middle ? 4000 : 7000));
		}
		Cell.IsChanged = true;
		Cell.PreReplication();
		EXPECT_EQ(RangesOf(Cell), Case.Ranges);
		EXPECT_EQ(Cell.ZBuckets.Last().MinZ, Case.Ranges.Num() > 2 ? 6000.f : 0.f);
	}
}

TEST_F(FrequencyGrid, BucketsCoverEveryActorOnceWhateverComesAndGoes)
{
	// With a single cell all pipes share one list, however far apart their heights are.
	FFrequencyGrid2D Grid(1, FVector2D(0, 0), FVector2D(1000, 1000));
	const FFrequencyGrid2D_Cell& Cell = Grid.FrequencyCells[0];
	FRandomStream Random(SeedOf(7));
	for (int32 Frame = 0; Frame < 600; ++Frame)
	{
		// Two frames in three add a pipe and the third removes one, so about 200 remain after 600
		// frames and buckets must split along the way.
		if (Cell.Actors.IsEmpty() || Random.RandHelper(3) > 0)
		{
			// Most stand on a few floors, and some above and below all buckets.
			Grid.AddActor(PipeAtHeight(Frame % 4 ? 2000 * Random.RandRange(0, 5) : Random.RandRange(-200000, 200000)), Frame);
		}
		else
		{
			Grid.RemoveActor(Cell.Actors[Random.RandHelper(Cell.Actors.Num())], Frame);
		}
		Grid.ClearForcedBefore(Frame - 1);
		Grid.PreReplication();

		int32 Covered = 0;
		for (const FConveyorFrequency_ZBucketNode& Bucket : Cell.ZBuckets)
		{
			ASSERT_FALSE(Bucket.ShouldSplit());
			ASSERT_GE(Bucket.NumActors(), 0);
			// Covered is the index at which the next bucket with a range has to start. Buckets
			// with 3 actors, no range and 2 actors must start at 0, INDEX_NONE and 3, and the sum
			// of 5 must equal the number of actors.
			ASSERT_EQ(Bucket.StartIndex, Bucket.HasRange() ? Covered : INDEX_NONE) << Frame;
			Covered += Bucket.NumActors();
		}
		ASSERT_EQ(Covered, Cell.Actors.Num());
		ASSERT_TRUE(std::ranges::is_sorted(Cell.Actors, {}, [](const AActor* Actor) { return Actor->GetActorLocation().Z; }));
	}
	// A split turns one bucket into three, so more than four buckets take at least two splits.
	EXPECT_GT(Cell.ZBuckets.Num(), 4);
}

TEST_F(FrequencyGrid, ThePeriodGrowsWithDistanceAndAngle)
{
	const UFrequencyNode* Node = GraphOf(Server)->CreateNewNode<UFrequencyNode>();
	const struct
	{
		FVector Cell;
		int32 Min, Max;
	} Cases[] = {
		{ { 5000, 0, 0 }, 6, 6 },
		{ { 16000, 0, 0 }, 74, 74 },
		{ { 30000, 0, 0 }, 112, 120 },
		{ { 35001, 0, 0 }, 0, 0 },
		{ { 1000, 5000, 0 }, 15, 15 },
		{ { -5000, 0, 0 }, 30, 30 },
		{ { 0, 8000, 0 }, 78, 78 },
	};
	for (const auto& Case : Cases)
	{
		FFrequencyGrid2D_Cell Cell(Case.Cell);
		// The first viewer is far away and looks elsewhere, so it must not spoil the period that
		// the second one earns. The second hovers at 50000, yet a cell 5000 ahead gets 6 frames,
		// so height does not count as distance.
		FNetViewerArray Viewers = ViewerAt(FVector(-900000, 0, 0), FVector::BackwardVector);
		Viewers.Append(ViewerAt(FVector(0, 0, 50000), FVector::ForwardVector));
		const int32 Period = Node->CalcFrequencyForCell(Cell, Viewers, 100, false);
		// A period of 0 means that the cell is out of reach, as at 35001. Direction matters as
		// well: 5000 ahead gives 6, and 5000 behind gives 30.
		EXPECT_TRUE(Case.Min <= Period && Period <= Case.Max) << Case.Cell.X << ": " << Period;
		EXPECT_EQ(Cell.ZBuckets[0].Period, Period);
		Cell.IsForced = true;
		// A forced cell is due in every frame, even the one that is out of reach.
		EXPECT_EQ(Node->CalcFrequencyForCell(Cell, Viewers, 100, false), 1);
	}
}

TEST_F(FrequencyGrid, BucketPeriodsDoubleAwayFromWhereTheViewerLooks)
{
	const UFrequencyNode* Node = GraphOf(Server)->CreateNewNode<UFrequencyNode>();
	FFrequencyGrid2D_Cell Cell(FVector(3000, 0, 0));
	Cell.ZBuckets.SetNum(8);
	int32 NumActors = 0;
	for (int32 Index = 0; Index < 8; ++Index)
	{
		FConveyorFrequency_ZBucketNode& Bucket = Cell.ZBuckets[Index];
		Bucket.MinZ = 1000.f * float(Index);
		Bucket.MaxZ = Bucket.MinZ + 1000.f;
		Bucket.StartIndex = NumActors;
		// Each bucket claims one actor except bucket 4, whose range is 4 to 4. The cell holds no
		// real actors, so the calculation may rely on the ranges alone.
		Bucket.EndIndex = NumActors += Index == 4 ? 0 : 1;
	}
	// The view ray passes the cell at a height of 2350.
	Node->CalcFrequencyForCell(Cell, ViewerAt(FVector(0, 0, 100), FVector(0.8, 0, 0.6)), 100, false);
	// Bucket 2 contains the height of 2350 and gets the shortest period, 6. Its neighbours get 12,
	// then 24. The empty bucket 4 gets 0 and does not count as a step, so bucket 5 has 24 rather
	// than 48.
	const int32 Expected[] = { 24, 12, 6, 12, 0, 24, 48, 0 };
	for (int32 Index = 0; Index < 8; ++Index)
	{
		EXPECT_EQ(Cell.ZBuckets[Index].Period, Expected[Index]) << Index;
	}
}

TEST_F(FrequencyGrid, TheRankingIsKeptButEveryPipelineIsSent)
{
	// The last lies outside the frequency grid of the viewer's node, which reaches from -25000 to 75000.
	const FVector Places[] = { { 25000, 25000, 0 }, { 30000, 25000, 0 }, { 70000, 25000, 0 }, { 95000, 25000, 0 } };
	TArray<AActor*> Pipes;
	for (const FVector& Place : Places)
	{
		Pipes.Add(PipeAt(Place));
	}
	FTestWorld& Client = OpenClient(Server);
	MoveViewer(Server, Places[0]);
	// The last two pipes lie 45000 and 70000 away, beyond the reach of the ranking but within the
	// cull distance of 75000, so the client must get them all the same.
	EXPECT_EQ(CountActors<AKRBuildablePipeline>(Client), 4);

	UFrequencyNode* Node = CastChecked<UFrequencyNode>(GraphOf(Server)->mConveyorFrequencyNode->FindCell(Places[0]));
	const FConveyorFrequency_Ranking& Ranking = *Node->FindRanking(ConnectionOf(Server));
	// Looks a cell up by location through the same grid that sorted the pipes. A place outside the
	// grid therefore leads to the edge cell that took the pipe in.
	const auto SortedCellAt = [&](const FVector& Place) { return &Ranking.ByCellIndex[Node->GetFrequencyGrid()->GetCellIndexForLocation(Place)]; };
	EXPECT_EQ(Ranking.SortedCells[0]->FramesTillReplicate, 0);
	EXPECT_EQ(SortedCellAt(Places[0])->Period, 1);
	EXPECT_EQ(SortedCellAt(Places[1])->Period, 6);
	EXPECT_EQ(SortedCellAt(Places[2])->Period, 0);
	EXPECT_TRUE(SortedCellAt(Places[3])->Cell->Actors.Contains(Pipes[3]));
	EXPECT_FALSE(Ranking.SortedCells.Last()->HasPeriod());

	// A change brings even a far cell to the head of the ranking, but only for a moment.
	Pipes[2]->Destroy();
	Tick();
	// The cell must come first although it is now empty and too far for a period, because its
	// change has to be handled at once.
	EXPECT_EQ(Ranking.SortedCells[0], SortedCellAt(Places[2]));
	EXPECT_TRUE(SortedCellAt(Places[2])->Cell->Actors.IsEmpty());
	Advance(0.2);
	EXPECT_EQ(SortedCellAt(Places[2])->Period, 0);
	EXPECT_EQ(CountActors<AKRBuildablePipeline>(Client), 3);
}
