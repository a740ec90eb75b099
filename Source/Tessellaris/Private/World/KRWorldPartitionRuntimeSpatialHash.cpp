/*
 * Adds two kinds of query to the spatial hash of world partition: finding a streaming cell by
 * name, and asking whether a grid has a cell, or a visible one, at a location. Names are answered
 * from a cache that is rebuilt at the first look-up after streaming objects were injected or
 * removed. Locations are tested against the grid squares first and then against the content bounds
 * of cells. Both location queries share these helpers and differ only in the predicate.
 */
#include "World/KRWorldPartitionRuntimeSpatialHash.h"

#include "Engine/World.h"
#include "KRLogCategories.h"
#include "WorldPartition/WorldPartitionRuntimeCell.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWorldPartitionRuntimeSpatialHash )

bool UKRWorldPartitionRuntimeSpatialHash::InjectExternalStreamingObject( URuntimeHashExternalStreamingObjectBase* externalStreamingObject )
{
	const bool IsTaken = Super::InjectExternalStreamingObject( externalStreamingObject );
	// The flag is combined rather than assigned, so a failed call does not clear a rebuild that an
	// earlier change still needs.
	mNameToCellMapDirty |= IsTaken;
	return IsTaken;
}

bool UKRWorldPartitionRuntimeSpatialHash::RemoveExternalStreamingObject( URuntimeHashExternalStreamingObjectBase* externalStreamingObject )
{
	const bool IsRemoved = Super::RemoveExternalStreamingObject( externalStreamingObject );
	mNameToCellMapDirty |= IsRemoved;
	return IsRemoved;
}

const UWorldPartitionRuntimeCell* UKRWorldPartitionRuntimeSpatialHash::FindCellByName( FName cellName ) const
{
	// Several injections in a row cost a single rebuild here. The cache is written although the
	// method is const. An unknown name gives null.
	if( mNameToCellMapDirty )
	{
		RebuildNameToCellMap();
		mNameToCellMapDirty = false;
	}
	return mNameToCellMap.FindRef( cellName );
}

using FRuntimeCellPredicate = TFunctionRef<bool( const UWorldPartitionRuntimeCell* )>;

// A level that is loaded but not yet visible does not count, so the loaded query below really asks
// for visibility.
static bool IsRuntimeCellVisible( const UWorldPartitionRuntimeCell* cell ) { return cell->GetStreamingStatus() == LEVEL_Visible; }

/** Returns whether, on any level of the grid, the square around the location has a cell that the predicate accepts. */
static bool HasCellInGridSquare( const FSpatialHashStreamingGrid& grid, const FVector& location, FRuntimeCellPredicate predicate )
{
	const FSquare2DGridHelper Geometry = grid.GetGridHelper();
	for( int32 LevelIndex = 0; LevelIndex < Geometry.Levels.Num(); ++LevelIndex )
	{
		FIntVector2 Coords;
		// Each level divides the world into cells of its own size, so the coordinates are worked
		// out anew for each. A location outside one level may still lie in another.
		if( !Geometry.Levels[ LevelIndex ].GetCellCoords( FVector2D( location ), Coords ) )
		{
			continue;
		}
		check( grid.GridLevels.IsValidIndex( LevelIndex ) );
		const FSpatialHashStreamingGridLevel& Level = grid.GridLevels[ LevelIndex ];
		// The mapping is sparse: a square without an entry has no cells on this level. The value
		// found is an index into LayerCells.
		const int32* const LayerCell = Level.LayerCellsMapping.Find( Geometry.Levels[ LevelIndex ].GetCellIndex( Coords ) );
		if( LayerCell && Level.LayerCells[ *LayerCell ].GridCells.ContainsByPredicate( predicate ) )
		{
			return true;
		}
	}
	return false;
}

/** Returns whether the content of a cell that the predicate accepts covers the location. Content may reach beyond the square of its cell. */
static bool HasCellWithContentAt( const FSpatialHashStreamingGrid& grid, const FVector& location, FRuntimeCellPredicate predicate )
{
	FWorldPartitionStreamingQuerySource Query( location );
	Query.bUseGridLoadingRange = true;
	// With the spatial query off, the engine returns the always loaded cells whatever the
	// location, so the bounds test below has to decide which of them cover it.
	Query.bSpatialQuery = false;
	TSet<const UWorldPartitionRuntimeCell*> Cells;
	grid.GetCells( Query, Cells, false );
	for( const UWorldPartitionRuntimeCell* const Cell : Cells )
	{
		const FBox& Bounds = Cell->GetContentBounds();
		// Only X and Y are compared, edges included, so a location far above or below the content
		// still counts as covered.
		const bool IsInside = location.X >= Bounds.Min.X && location.X <= Bounds.Max.X && location.Y >= Bounds.Min.Y && location.Y <= Bounds.Max.Y;
		if( IsInside && predicate( Cell ) )
		{
			return true;
		}
	}
	return false;
}

bool UKRWorldPartitionRuntimeSpatialHash::IsCellContainingWorldLocationLoaded( FName gridName, const FVector& location ) const
{
	const FSpatialHashStreamingGrid* const Grid = GetStreamingGridByName( gridName );
	// An unknown grid name gives false. The look-up by square runs first, as it inspects one
	// square per level, and the content bounds are gathered only if it finds nothing.
	return Grid && ( HasCellInGridSquare( *Grid, location, IsRuntimeCellVisible ) || HasCellWithContentAt( *Grid, location, IsRuntimeCellVisible ) );
}

bool UKRWorldPartitionRuntimeSpatialHash::HasCellContainingWorldLocation( FName gridName, const FVector& location ) const
{
	// Accepts a cell in whatever streaming state, so the result also covers places whose content
	// is not loaded at the moment.
	const auto IsAnyCell = []( const UWorldPartitionRuntimeCell* cell ) { return true; };
	const FSpatialHashStreamingGrid* const Grid = GetStreamingGridByName( gridName );
	return Grid && ( HasCellInGridSquare( *Grid, location, IsAnyCell ) || HasCellWithContentAt( *Grid, location, IsAnyCell ) );
}

void UKRWorldPartitionRuntimeSpatialHash::RebuildNameToCellMap() const
{
	mNameToCellMap.Reset();
	ForEachStreamingCells(
		[ this ]( const UWorldPartitionRuntimeCell* cell )
		{
			const UWorldPartitionRuntimeCell* const Other = mNameToCellMap.FindRef( cell->GetFName() );
			// The name is the key of the map, so a duplicate would silently hide one of the two
			// cells. Fatal stops the program instead.
			UE_CLOG(
				Other, LogGame, Fatal, TEXT( "World Partition Cells with Duplicate Names found: '%s' and '%s'" ), *cell->GetFullName(), *Other->GetFullName() );
			mNameToCellMap.Add( cell->GetFName(), cell );
			// Returning true keeps the enumeration going to the next cell.
			return true;
		} );
	UE_LOG( LogGame, Log, TEXT( "Built World Partition cell cache for World '%s', %d cells in cache." ), *GetPathNameSafe( GetWorld() ), mNameToCellMap.Num() );
}
