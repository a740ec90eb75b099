#include "Drones/KRDroneVehicle.h"

#include "HAL/PlatformTime.h"
#include "KRLogCategories.h"
#include "World/KRWorldGridSettings.h"
#include "World/KRWorldGridSubsystem.h"

namespace
{
	/** A cell that the search has reached. Costs are squared distances, so the search prefers many short steps to few long ones. */
	struct FDronePathNode
	{
		const FKRWorldGridCell* Cell = nullptr;
		float Cost = 0.f;
		float Heuristic = 0.f;
		int32 ParentIndex = INDEX_NONE;
		bool IsClosed = false;
	};

	/** Finds the cells that a drone flies over. */
	class FDronePathSearch
	{
	public:
		FDronePathSearch( const AKRWorldGridSubsystem& worldGrid, const FVector& goal )
			: mWorldGrid( worldGrid )
			, mGoal( goal )
			, mHalfCell( worldGrid.GetCellSize() / 2.0 )
		{}

		/** Returns the cells from last to first. They are empty if the search fails. */
		TArray<const FKRWorldGridCell*> Search( const FKRWorldGridCell* first, const FKRWorldGridCell* last, float heuristic )
		{
			AddNode( first, 0.f, heuristic, INDEX_NONE );
			while( !mOpen.IsEmpty() )
			{
				FOpenNode Next;
				mOpen.HeapPop( Next );
				if( mNodes[ Next.Index ].IsClosed )
				{
					continue; // The node has been opened again at a lower cost, and expanded since.
				}
				mNodes[ Next.Index ].IsClosed = true;
				if( mNodes[ Next.Index ].Cell == last )
				{
					return TracePath( Next.Index );
				}
				Expand( Next.Index );
			}
			return {};
		}

	private:
		struct FOpenNode
		{
			/** Of two equal nodes, the one that was reached first comes first. */
			bool operator<( const FOpenNode& other ) const { return Sum != other.Sum ? Sum < other.Sum : Index < other.Index; }

			float Sum = 0.f;
			int32 Index = INDEX_NONE;
		};

		void AddNode( const FKRWorldGridCell* cell, float cost, float heuristic, int32 parentIndex )
		{
			const int32 Index = mNodes.Add( { cell, cost, heuristic, parentIndex } );
			mNodeIndices.Add( cell, Index );
			mOpen.HeapPush( { cost + heuristic, Index } );
		}

		void Expand( int32 index )
		{
			const FVector Location = mNodes[ index ].Cell ? mNodes[ index ].Cell->Location : FVector::ZeroVector;
			for( const FKRWorldGridCell* const Neighbour : mWorldGrid.GetCellNeighbours( mNodes[ index ].Cell ) )
			{
				const FVector Crossing = GetCrossing( Location, *Neighbour );
				const float Cost = mNodes[ index ].Cost + float( FVector::DistSquared( Crossing, Location ) );
				const int32* const Known = mNodeIndices.Find( Neighbour );
				if( !Known )
				{
					AddNode( Neighbour, Cost, float( FVector::DistSquared( mGoal, Crossing ) ), index );
				}
				else if( FDronePathNode& Node = mNodes[ *Known ]; !Node.IsClosed && Cost < Node.Cost )
				{
					Node.Cost = Cost;
					Node.ParentIndex = index;
					mOpen.HeapPush( { Cost + Node.Heuristic, *Known } );
				}
			}
		}

		/** Returns the point on the way into a cell by which the search measures. It lies farther out towards +X and +Y than towards -X and -Y. */
		FVector GetCrossing( const FVector& from, const FKRWorldGridCell& cell ) const
		{
			const FVector Lifted = cell.Location + FVector( 0.0, 0.0, cell.GetElevation() );
			const FVector Direction = ( Lifted - from ).GetSafeNormal2D();
			const FVector2D Factor( FMath::Max( 1.0, UE_SQRT_2 * Direction.X ), FMath::Max( 1.0, UE_SQRT_2 * Direction.Y ) );
			return Lifted - FVector( Factor * mHalfCell, 0.0 );
		}

		TArray<const FKRWorldGridCell*> TracePath( int32 index ) const
		{
			TArray<const FKRWorldGridCell*> Cells;
			for( ; index != INDEX_NONE; index = mNodes[ index ].ParentIndex )
			{
				Cells.Add( mNodes[ index ].Cell );
			}
			return Cells;
		}

		const AKRWorldGridSubsystem& mWorldGrid;
		const FVector mGoal;
		const FVector2D mHalfCell;
		TArray<FDronePathNode> mNodes; // In the order in which they were reached.
		TMap<const FKRWorldGridCell*, int32> mNodeIndices;
		TArray<FOpenNode> mOpen; // A heap.
	};

	/** Returns the middle between two neighbours, at the height of the higher one. */
	FVector GetMiddleBetween( const FKRWorldGridCell& cell, const FKRWorldGridCell& other )
	{
		return FVector( ( cell.Location.X + other.Location.X ) / 2.0, ( cell.Location.Y + other.Location.Y ) / 2.0,
			cell.Location.Z + FMath::Max( cell.GetElevation(), other.GetElevation() ) );
	}

	FString DescribePathPoint( const FVector& point ) { return FString::Printf( TEXT( "X=%3.3f Y=%3.3f Z=%3.3f" ), point.X, point.Y, point.Z ); }
}

TArray<FVector> AKRDroneVehicle::GeneratePathToDestination( const FVector& start, const FVector& destination, UWorld* world )
{
	const double StartTime = FPlatformTime::Seconds();
	const AKRWorldGridSubsystem* const WorldGrid = AKRWorldGridSubsystem::Get( world );
	if( !WorldGrid )
	{
		return {};
	}

	const auto GetPointAbove = []( const FVector& location, const FKRWorldGridCell* cell )
	{ return FVector( location.X, location.Y, cell ? cell->GetElevation() : GetDefault<UKRWorldGridSettings>()->mElevationStepSize ); };
	const FKRWorldGridCell* const FirstCell = WorldGrid->GetClosestCellToWorldLocation( start );
	const FKRWorldGridCell* const LastCell = WorldGrid->GetClosestCellToWorldLocation( destination );
	const FVector First = GetPointAbove( start, FirstCell );
	const FVector Last = GetPointAbove( destination, LastCell );

	const TArray<const FKRWorldGridCell*> Cells =
		FDronePathSearch( *WorldGrid, Last ).Search( FirstCell, LastCell, float( FVector::DistSquared( Last, First ) ) );
	if( Cells.IsEmpty() )
	{
		UE_LOG( LogDrones, Error, TEXT( "Wasn't able to calculate a drone path between \"%s\" and \"%s\". Start or destination could be out of bounds." ),
			*DescribePathPoint( start ), *DescribePathPoint( destination ) );
		return {};
	}

	TArray<FVector> Path = { First };
	for( int32 Index = Cells.Num() - 1; Index > 0; --Index )
	{
		Path.Add( GetMiddleBetween( *Cells[ Index ], *Cells[ Index - 1 ] ) );
	}
	Path.Add( Last );
	UE_LOG( LogDrones, Verbose, TEXT( "Drone generated path between %s and %s [%.2f meters] in %lld ms." ), *DescribePathPoint( start ),
		*DescribePathPoint( destination ), FVector::Dist( start, destination ) / 100.0, int64( ( FPlatformTime::Seconds() - StartTime ) * 1000.0 ) );
	return Path;
}
