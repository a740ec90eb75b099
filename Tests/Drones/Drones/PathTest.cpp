/*
 * Checks the drones' path search against a simple reference search on random grids. The reference
 * keeps the cells it has met in one array, closes the open one with the lowest sum in each step
 * and follows the parent indices back from the goal. The test gives both searches the same grid
 * and places and wants equal paths, point for point. A change to costs, rounding or the choice
 * between equal sums in AKRDroneVehicle therefore has to be made here as well.
 */
#include "DroneFixture.h"
#include "World/KRWorldGridSubsystem.h"
#include "SeedOf.h"

namespace
{
	using DronePaths = FDroneFixture;

	/** The search as it is described: it looks through all cells in each step. */
	TArray<FVector> FindPathSlowly(const AKRWorldGridSubsystem& Grid, const FVector& Start, const FVector& Goal)
	{
		struct FNode
		{
			const FKRWorldGridCell* Cell;
			float Cost, Heuristic;
			// An index into Nodes, INDEX_NONE for the start. Unlike a pointer, it stays valid when
			// the array grows.
			int32 Parent;
			bool bClosed = false;
		};
		const auto Above = [&Grid](const FVector& Place) { return FVector(Place.X, Place.Y, Grid.GetClosestCellToWorldLocation(Place)->GetElevation()); };
		const FVector First = Above(Start), Last = Above(Goal), HalfCell(Grid.GetCellSize() / 2, 0);
		const FKRWorldGridCell* const LastCell = Grid.GetClosestCellToWorldLocation(Goal);
		TArray<FNode> Nodes = { { Grid.GetClosestCellToWorldLocation(Start), 0, float(FVector::DistSquared(First, Last)), INDEX_NONE } };
		for (;;)
		{
			int32 Best = INDEX_NONE;
			for (int32 Index = 0; Index < Nodes.Num(); ++Index)
			{
				const auto Sum = [&Nodes](int32 Node) { return Nodes[Node].Cost + Nodes[Node].Heuristic; };
				// The strict comparison lets the node that was added first win a tie, which
				// decides between equally good ways.
				Best = !Nodes[Index].bClosed && (Best == INDEX_NONE || Sum(Index) < Sum(Best)) ? Index : Best;
			}
			Nodes[Best].bClosed = true;
			const FVector From = Nodes[Best].Cell->Location;
			if (Nodes[Best].Cell == LastCell)
			{
				// The path grows from its end to its front. Two adjacent cells give three points:
				// the start, the middle between the cells at the higher of their elevations, and
				// the goal. A single cell gives just the two ends.
				TArray<FVector> Path = { Last };
				const FKRWorldGridCell* Previous = LastCell;
				for (int32 Index = Nodes[Best].Parent; Index != INDEX_NONE; Index = Nodes[Index].Parent)
				{
					const FKRWorldGridCell* const Cell = Nodes[Index].Cell;
					FVector Point = (Cell->Location + Previous->Location) / 2;
					Point.Z = FMath::Max(Cell->GetElevation(), Previous->GetElevation());
					Path.Insert(Point, 0);
					Previous = Cell;
				}
				Path.Insert(First, 0);
				return Path;
			}
			for (const FKRWorldGridCell* const Neighbour : Grid.GetCellNeighbours(Nodes[Best].Cell))
			{
				const FVector Top = Neighbour->Location + FVector(0, 0, Neighbour->GetElevation());
				const FVector Direction = (Top - From).GetSafeNormal2D();
				const FVector Crossing = Top - FVector(FMath::Max(1.0, UE_SQRT_2 * Direction.X), FMath::Max(1.0, UE_SQRT_2 * Direction.Y), 0) * HalfCell;
				const float Cost = Nodes[Best].Cost + float(FVector::DistSquared(Crossing, From));
				const int32 Known = Nodes.IndexOfByPredicate([Neighbour](const FNode& Node) { return Node.Cell == Neighbour; });
				if (Known == INDEX_NONE)
				{
					Nodes.Add({ Neighbour, Cost, float(FVector::DistSquared(Last, Crossing)), Best });
				}
				else if (!Nodes[Known].bClosed && Cost < Nodes[Known].Cost)
				{
					// The heuristic stays that of the crossing by which the cell was first met.
					Nodes[Known].Cost = Cost;
					Nodes[Known].Parent = Best;
				}
			}
		}
	}
}

TEST_F(DronePaths, TheQuickSearchFindsTheWaysOfTheSlowOne)
{
	FRandomStream Random(SeedOf(11));
	for (const float HighestHill : { 1000.f, 20000.f })
	{
		FTestWorld& World = OpenWorld(FWalkerFixture::CourseMap);
		AKRWorldGridSubsystem& Grid = *AKRWorldGridSubsystem::Get(World.Get());
		TArray<FKRWorldGridCellData> Cells;
		for (int32 Index = 0; Index < 144; ++Index)
		{
			// Steps of 500 make equal heights common. With hills up to 1000 there are only 0, 500
			// and 1000, so ties are likely.
			Cells.AddDefaulted_GetRef().Elevation = 500.f * FMath::RoundToInt(Random.FRandRange(0.f, HighestHill) / 500.f);
		}
		Grid.CreateRuntimeWorldGrid(Cells, FVector2D(-60000, -60000), FVector2D(60000, 60000), 12);
		for (int32 Trip = 0; Trip < 50; ++Trip)
		{
			// Some places lie outside the grid.
			const auto Pick = [&Random] { return FVector(Random.FRandRange(-70000.f, 70000.f), Random.FRandRange(-70000.f, 70000.f), 0); };
			const FVector Start = Pick(), Goal = Trip == 0 ? Start : Pick();
			const TArray<FVector> Path = AKRDroneVehicle::GeneratePathToDestination(Start, Goal, World.Get());
			ASSERT_EQ(Path, FindPathSlowly(Grid, Start, Goal)) << Trip;
			EXPECT_EQ(Path.Last().X, Goal.X);
			EXPECT_EQ(Path.Num() == 2, Grid.GetClosestCellToWorldLocation(Start) == Grid.GetClosestCellToWorldLocation(Goal));
		}
		CloseWorld(World);
	}
}
