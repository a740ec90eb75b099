/*
 * Finds a path between two points through a box-shaped grid of cells with the engine's A* search.
 * The constructor works out the grid's frame and size, InitializeGridPoints creates and links the
 * points, CalculateGridNodeCollision marks the obstructed ones, and GetHologramPath searches, so
 * they belong in that order. Links and path nodes are raw pointers into mGridPoints, so rebuilding
 * the grid makes earlier paths unusable. The cost filter reaches the two end indices through the
 * mGrid pointer of a point.
 */
#include "Hologram/KRHologramPathingGrid.h"

#include "CollisionQueryParams.h"
#include "CollisionShape.h"
#include "Engine/World.h"
#include "Hologram/KRHologram.h"
#include "KRLogCategories.h"

FHologramPathingPoint::FHologramPathingPoint( const FVector& worldLocation, const FVector& gridIndex, FHologramPathingGrid* grid )
	: mWorldLocation( worldLocation )
	, mTruncatedLocation( worldLocation )
	, mGridIndex( gridIndex )
	, mGrid( grid )
{}

bool FHologramAStarNode::operator==( const FHologramAStarNode& other ) const
{
	return mPathingPoint && other.mPathingPoint ? mPathingPoint->mWorldLocation == other.mPathingPoint->mWorldLocation : mPathingPoint == other.mPathingPoint;
}

FHologramAStarNode FHolgramAStarHelper::GetNeighbour( const FNodeRef& node, int32 index ) const
{
	const TArray<FHologramPathingPoint*>& Neighbours = node.mPathingPoint->mNeighbours;
	return Neighbours.IsValidIndex( index ) ? FNodeRef( Neighbours[ index ] ) : FNodeRef();
}

FVector FHolgramAStarHelper::GetDirectionNormal( const FNodeRef& a, const FNodeRef& b ) const
{
	return ( a.mPathingPoint->mWorldLocation - b.mPathingPoint->mWorldLocation ).GetSafeNormal();
}

// The estimate is a fraction of the axis-by-axis distance: for 800 units it is 50 in line and 100
// off it, and another 100 is added off level. The factor is at most 0.25, so the estimate does not
// exceed the plain distance.
float FHologramAStarFilter::GetHeuristicCost( const FHologramAStarNode& node, const FHologramAStarNode& goal ) const
{
	constexpr float InLineFactor = 0.0625f;
	constexpr float OffLineFactor = 0.125f;
	constexpr float OffLevelFactor = 0.125f;

	const FVector& Start = node.mPathingPoint->mGrid->mStartGridIndex;
	const FVector& End = node.mPathingPoint->mGrid->mEndGridIndex;
	const FVector& Goal = goal.mPathingPoint->mGridIndex;
	const auto MatchesAnEnd = [ & ]( int32 axis ) { return Goal[ axis ] == Start[ axis ] || Goal[ axis ] == End[ axis ]; };

	const bool IsInLine = MatchesAnEnd( 2 ) && ( MatchesAnEnd( 0 ) || MatchesAnEnd( 1 ) );
	const bool IsOffLevel = FMath::Abs( Goal.Z - End.Z ) > FMath::Abs( End.Z - node.mPathingPoint->mGridIndex.Z );
	return GetTraversalCost( node, goal ) * ( ( IsInLine ? InLineFactor : OffLineFactor ) + ( IsOffLevel ? OffLevelFactor : 0.f ) );
}

// Sums the distances along the world axes. On a grid in line with those axes, a diagonal step of
// (100, 100, 0) costs 200, the same as two straight ones.
float FHologramAStarFilter::GetTraversalCost( const FHologramAStarNode& from, const FHologramAStarNode& to ) const
{
	const FVector Distance = ( from.mPathingPoint->mWorldLocation - to.mPathingPoint->mWorldLocation ).GetAbs();
	return static_cast<float>( Distance.X + Distance.Y + Distance.Z );
}

bool FHologramAStarFilter::IsTraversalAllowed( const FHologramAStarNode& from, const FHologramAStarNode& to ) const
{
	return from.mPathingPoint && to.mPathingPoint && !to.mPathingPoint->mIsBlocked;
}

// Steps along the reference direction, either way, are free. With X as the reference, going on
// along Y costs 10, and turning from X into Y costs 12.5. The limit of 0.7 lets a 45-degree
// diagonal, at about 0.707, count as running along an axis.
float FHologramAStarFilter::GetDirectionChangeCost( const FVector& previousDirection, const FVector& newDirection, const FVector& referenceDirection ) const
{
	constexpr float OffAxisCost = 10.f;
	constexpr float OffAxisTurnCost = 12.5f;
	const auto IsDirection = []( const FVector& vector ) { return vector.SizeSquared() > 0.05; };
	const auto RunsAlong = [ &newDirection ]( const FVector& axis ) { return static_cast<float>( FMath::Abs( axis | newDirection ) ) >= 0.7f; };

	if( !IsDirection( newDirection ) || RunsAlong( referenceDirection ) )
	{
		return 0.f;
	}
	return IsDirection( previousDirection ) && !RunsAlong( previousDirection ) ? OffAxisTurnCost : OffAxisCost;
}

FHologramPathingGrid::FHologramPathingGrid(
	const FVector& startDirection, const FVector& sideDirection, const FVector& start, const FVector& end, AKRHologram* hologram )
	: mHologram( hologram )
	, mWorld( hologram ? hologram->GetWorld() : nullptr )
	, mStartDirection( startDirection )
{
	constexpr double MinCellsPerAxis = 13.0;

	// The local Z axis points from the start's level towards the end's, so with level directions
	// the end has no negative height in the grid.
	mGridTransform = FTransform( FMatrix( startDirection, sideDirection, start.Z < end.Z ? FVector::UpVector : FVector::DownVector, start ) );
	const FVector LocalEnd = mGridTransform.InverseTransformPosition( end );

	// The centre lies a whole number of cells from the start, and the grid spans about twice the distance between the ends.
	FVector CellsToCentre;
	for( int32 Axis = 0; Axis < 3; ++Axis )
	{
		// With a spacing of 100 and the end 1000 away, 5.5 is cut to 5 cells, which makes 21
		// points on that axis: the start gets index 5, the centre 10 and the end 15. Ends that are
		// close together still get 13 points, which leaves room for a detour.
		CellsToCentre[ Axis ] = FMath::TruncToDouble( ( LocalEnd[ Axis ] + mGridSpacing ) * 0.5 / mGridSpacing );
		mGridSize[ Axis ] = FMath::Max( 4.0 * FMath::Abs( CellsToCentre[ Axis ] ) + 1.0, MinCellsPerAxis );
	}
	mGridCenter = mGridTransform.TransformPosition( CellsToCentre * mGridSpacing );
	mGridTransform.SetTranslation( mGridCenter );

	mGridExtents = mGridSize * mGridSpacing * 0.5;
	// Each size is 4n + 1, and so is the minimum of 13, so it is odd and the middle point has a
	// whole index.
	mGridHalfIndex = ( mGridSize - FVector::OneVector ) * 0.5;
	mGridCornerOffset = mGridTransform.TransformVector( mGridHalfIndex * mGridSpacing );
}

void FHologramPathingGrid::InitializeGridPoints()
{
	const FIntVector Size( mGridSize );
	mGridPoints.Reset();
	mGridPoints.SetNum( Size.X );
	for( int32 X = 0; X < Size.X; ++X )
	{
		mGridPoints[ X ].SetNum( Size.Y );
		for( int32 Y = 0; Y < Size.Y; ++Y )
		{
			TArray<FHologramPathingPoint>& Column = mGridPoints[ X ][ Y ];
			Column.Reserve( Size.Z );
			for( int32 Z = 0; Z < Size.Z; ++Z )
			{
				const FVector Index( X, Y, Z );
				Column.Emplace( GetWorldSpaceOfGridIndex( Index ), Index, this );
			}
		}
	}
	// Linking waits until the arrays have their final size, because the links are pointers that
	// later growth would leave dangling.
	ForEachPoint( [ this ]( FHologramPathingPoint& point ) { LinkNeighbours( point ); } );
}

void FHologramPathingGrid::LinkNeighbours( FHologramPathingPoint& point )
{
	const auto Link = [ this, &point ]( const FVector& step )
	{
		if( FHologramPathingPoint* const Neighbour = FindPoint( point.mGridIndex + step ) )
		{
			point.mNeighbours.Add( Neighbour );
		}
	};

	// Four level and two vertical neighbours make 6, and the level diagonals add 4. Diagonals that
	// also change height are not linked, and points at the border get fewer.
	point.mNeighbours.Reserve( mAllowDiagonalMovement ? 10 : 6 );
	for( int32 X = -1; X <= 1; ++X )
	{
		for( int32 Y = -1; Y <= 1; ++Y )
		{
			if( X == 0 && Y == 0 )
			{
				Link( FVector( 0.0, 0.0, -1.0 ) );
				Link( FVector( 0.0, 0.0, 1.0 ) );
			}
			else if( X == 0 || Y == 0 || mAllowDiagonalMovement )
			{
				Link( FVector( X, Y, 0.0 ) );
			}
		}
	}
}

void FHologramPathingGrid::CalculateGridNodeCollision()
{
	check( mWorld );

	// MakeBox takes half extents, so each test box is as wide as the spacing. It stays in line
	// with the world axes even if the grid is turned.
	const FCollisionShape Cell = FCollisionShape::MakeBox( FVector( mGridSpacing * 0.5 ) );
	FCollisionQueryParams Params = FCollisionQueryParams::DefaultQueryParam;
	Params.AddIgnoredActor( mHologram );
	ForEachPoint( [ & ]( FHologramPathingPoint& point )
		{ point.mIsBlocked |= mWorld->OverlapBlockingTestByChannel( point.mWorldLocation, FQuat::Identity, ECC_WorldStatic, Cell, Params ); } );
}

EGraphAStarResult FHologramPathingGrid::GetHologramPath(
	const FVector& start, const FVector& end, const FVector& endDirection, TArray<FHologramAStarNode>& out_path )
{
	FHologramPathingPoint* const StartPoint = GetPathPointForWorldLocation( start );
	FHologramPathingPoint* const EndPoint = GetPathPointForWorldLocation( end );
	// Locations outside the grid fall back to a corner point, so a null here means that the points
	// have not been created.
	if( !StartPoint || !EndPoint )
	{
		out_path.Reset();
		return SearchFail;
	}
	mStartGridIndex = StartPoint->mGridIndex;
	mEndGridIndex = EndPoint->mGridIndex;

	const auto GetPointBeside = [ this ]( const FHologramPathingPoint& point, const FVector& direction )
	{
		const FIntVector& Location = point.mTruncatedLocation;
		return GetPathPointForWorldLocation( FVector( Location.X, Location.Y, Location.Z ) + direction * mGridSpacing );
	};
	// Around each end one neighbour is left out of the blocking, so the path has to leave the
	// start against mStartDirection and reach the end from the endDirection side.
	BlockAround( *StartPoint, GetPointBeside( *StartPoint, -mStartDirection ) );
	BlockAround( *EndPoint, GetPointBeside( *EndPoint, endDirection ) );
	// Done after both calls, because ends that are neighbours can block each other, and the
	// collision test can have blocked either.
	StartPoint->mIsBlocked = false;
	EndPoint->mIsBlocked = false;

	const FHolgramAStarHelper Graph;
	FGraphAStar<FHolgramAStarHelper> Search( Graph );
	const EGraphAStarResult Result = Search.FindPath( FHologramAStarNode( StartPoint ), FHologramAStarNode( EndPoint ), FHologramAStarFilter(), out_path );
	if( !out_path.IsEmpty() )
	{
		// The engine's search leaves the start out of its path by default, so it is added here; an
		// empty path stays empty.
		out_path.Insert( FHologramAStarNode( StartPoint ), 0 );
	}
	return Result;
}

void FHologramPathingGrid::BlockAround( const FHologramPathingPoint& point, const FHologramPathingPoint* opening )
{
	for( int32 X = -1; X <= 1; ++X )
	{
		for( int32 Y = -1; Y <= 1; ++Y )
		{
			for( int32 Z = -1; Z <= 1; ++Z )
			{
				FHologramPathingPoint* const Nearby = FindPoint( point.mGridIndex + FVector( X, Y, Z ) );
				if( Nearby && Nearby != &point && Nearby != opening )
				{
					Nearby->mIsBlocked = true;
				}
			}
		}
	}
}

FHologramPathingPoint* FHologramPathingGrid::GetPathPointForWorldLocation( const FVector& worldLocation )
{
	// Rounding has to come before the lookup, because FindPoint cuts fractions off. With a spacing
	// of 100 and a middle index of 10, a local -480 becomes -4.8, then -5, then index 5.
	const FVector Index = ( mGridTransform.InverseTransformPosition( worldLocation ) / mGridSpacing ).GridSnap( 1.0 ) + mGridHalfIndex;
	if( FHologramPathingPoint* const Point = FindPoint( Index ) )
	{
		return Point;
	}
	UE_LOG(
		LogGame, Warning, TEXT( "Invalid Grid Index for GetPathPointForWorldLocation: %s, with dimensions: %s" ), *Index.ToString(), *mGridSize.ToString() );
	return FindPoint( FVector::ZeroVector );
}

FVector FHologramPathingGrid::GetWorldSpaceOfGridIndex( const FVector& index ) const
{
	return mGridCenter + mGridTransform.TransformVector( ( index - mGridHalfIndex ) * mGridSpacing );
}

bool FHologramPathingGrid::IsValidGridIndex( const FVector& index ) const
{
	const FIntVector Cell( index );
	return mGridPoints.IsValidIndex( Cell.X ) && mGridPoints[ Cell.X ].IsValidIndex( Cell.Y ) && mGridPoints[ Cell.X ][ Cell.Y ].IsValidIndex( Cell.Z );
}

FHologramPathingPoint* FHologramPathingGrid::FindPoint( const FVector& index )
{
	const FIntVector Cell( index );
	return IsValidGridIndex( index ) ? &mGridPoints[ Cell.X ][ Cell.Y ][ Cell.Z ] : nullptr;
}

void FHologramPathingGrid::ForEachPoint( TFunctionRef<void( FHologramPathingPoint& )> visit )
{
	for( TArray<TArray<FHologramPathingPoint>>& Slice : mGridPoints )
	{
		for( TArray<FHologramPathingPoint>& Column : Slice )
		{
			for( FHologramPathingPoint& Point : Column )
			{
				visit( Point );
			}
		}
	}
}

bool FHologramPathingGrid::CanConstructGridFrom( const FVector& a, const FVector& b, const FVector& directionA, const FVector& directionB )
{
	constexpr int32 Spacing = 100;
	constexpr double MaxHeightOffset = 2.0;
	constexpr int32 MaxHorizontalOffset = 2;

	const float Dot = static_cast<float>( directionA.X * directionB.X + directionA.Y * directionB.Y );
	if( Dot != 0.f && FMath::Abs( Dot ) != 1.f )
	{
		UE_LOG( LogGame, Verbose, TEXT( "Cannot Pathfind: Dot discrepency. %.2f" ), Dot );
	}

	// Flooring keeps the result from 0 up to 100 for negative heights too: -30 floors to cell -1
	// and gives -30 + 100 = 70.
	const auto GetHeightInCell = []( const FVector& location ) { return location.Z - FMath::FloorToDouble( location.Z / Spacing ) * Spacing; };
	if( FMath::Abs( GetHeightInCell( a ) - GetHeightInCell( b ) ) > MaxHeightOffset )
	{
		UE_LOG( LogGame, Verbose, TEXT( "Cannot Pathfind: zOffsetDiscrepency. %.2f | %.2f " ), GetHeightInCell( a ), GetHeightInCell( b ) );
	}

	const int32 OffsetX = FMath::FloorToInt32( a.X - b.X ) % Spacing;
	const int32 OffsetY = FMath::FloorToInt32( a.Y - b.Y ) % Spacing;
	if( OffsetX > MaxHorizontalOffset || OffsetY > MaxHorizontalOffset )
	{
		UE_LOG( LogGame, Verbose, TEXT( "Cannot Pathfind: xyOffsetDiscrepency. %d | %d " ), OffsetX, OffsetY );
	}
	return true;
}
