/*
 * Sorts conveyor and pipeline actors into a square grid of cells, and within a cell into buckets
 * by height, so that each bucket can have its own replication period. The grid finds the cell for
 * a location, passes additions and removals to it and flags it through MarkChanged. A cell keeps
 * Actors sorted by height, and its buckets are adjacent index ranges over that array, so both must
 * change together. PreReplication splits the buckets of changed cells where needed, and
 * SetBucketPeriods spreads periods around a focus height.
 */
#include "Replication/KRFrequencyGrid.h"

#include "Algo/BinarySearch.h"
#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRBuildablePipeline.h"
#include "KRLogCategories.h"

namespace
{
	double GetActorHeight( const AActor* actor ) { return actor->GetActorLocation().Z; }
}

// The countdown is LastFrame + period - frame. With LastFrame 100 and a period of 8, frame 103
// leaves 5 frames; shortening the period to 2 there gives -1. A schedule that had no period yet
// gets a LastFrame exactly one period back, so its countdown starts at 0.
void FConveyorFrequency_Schedule::SetPeriod( int32 period, int32 frame )
{
	if( Period == 0 && period != 0 )
	{
		LastFrame = frame - period;
	}
	Period = period;
	FramesTillReplicate = period - frame + LastFrame;
}

// ---------------------------------------------------------------------------------------------------------------------
// The actors of a cell

FFrequencyGrid2D_Cell::FFrequencyGrid2D_Cell( const FVector& location )
	: Location( location )
{
	FConveyorFrequency_ZBucketNode& Bucket = ZBuckets.AddDefaulted_GetRef();
	Bucket.StartIndex = Bucket.EndIndex = 0;
}

bool FFrequencyGrid2D_Cell::AddActor( AActor* actor )
{
	if( !actor->IsA<AKRBuildableConveyorBase>() && !actor->IsA<AKRBuildablePipeline>() )
	{
		UE_LOG( LogConveyorFrequencyNodes, Warning, TEXT( "Attempted to add an actor to FrequencyGrid that was not a child of ConveyorBase!" ) );
		return false;
	}
	if( Actors.Contains( actor ) )
	{
		return false;
	}

	// The upper bound is the first index whose actor lies higher than Z, so an actor of equal
	// height goes behind those already there and the array stays sorted.
	const double Z = GetActorHeight( actor );
	const int32 ActorIndex = Algo::UpperBoundBy( Actors, Z, &GetActorHeight );
	const int32 BucketIndex = FindBucketForNewActor( ActorIndex, Z );
	FConveyorFrequency_ZBucketNode& Bucket = ZBuckets[ BucketIndex ];
	if( !Bucket.HasRange() )
	{
		Bucket.StartIndex = Bucket.EndIndex = ActorIndex;
	}
	Actors.Insert( actor, ActorIndex );
	OnActorChangedInBucket( BucketIndex, 1 );
	return true;
}

// Start sums up the actors of the buckets walked so far. With 3, 0 and 2 actors and an index of 3,
// all three buckets touch the index. The first whose MaxZ reaches z wins, and if none does, the
// third is left in Found.
int32 FFrequencyGrid2D_Cell::FindBucketForNewActor( int32 actorIndex, double z ) const
{
	// Only a bucket whose range touches the index can take the actor without a gap. Of those it is the lowest that reaches up to z, or else the highest.
	int32 Found = 0;
	int32 Start = 0;
	for( int32 Index = 0; Index < ZBuckets.Num() && Start <= actorIndex; ++Index )
	{
		Start += ZBuckets[ Index ].NumActors();
		if( actorIndex <= Start )
		{
			Found = Index;
			if( z <= ZBuckets[ Index ].MaxZ )
			{
				break;
			}
		}
	}
	return Found;
}

bool FFrequencyGrid2D_Cell::RemoveActor( AActor* actor )
{
	const int32 ActorIndex = Actors.Find( actor );
	if( ActorIndex == INDEX_NONE )
	{
		return false;
	}
	OnActorChangedInBucket( GetZBucketForActorIndex( ActorIndex ), -1 );
	ShortPieces.RemoveSingle( actor );
	Actors.RemoveAt( ActorIndex );
	return true;
}

int32 FFrequencyGrid2D_Cell::GetZBucketForActorIndex( int32 actorIndex ) const
{
	return ZBuckets.IndexOfByPredicate(
		[ actorIndex ]( const FConveyorFrequency_ZBucketNode& bucket ) { return bucket.StartIndex <= actorIndex && actorIndex < bucket.EndIndex; } );
}

// Ranges stay adjacent because the placed buckets above move by the same delta. With ranges 0-3
// and 3-5, end exclusive, adding to the first gives 0-4 and 4-6. Buckets without a range are
// skipped, or INDEX_NONE would turn into an index.
void FFrequencyGrid2D_Cell::OnActorChangedInBucket( int32 bucketIndex, int32 delta )
{
	AreBucketsChanged = true;
	ZBuckets[ bucketIndex ].EndIndex += delta;
	for( int32 Index = bucketIndex + 1; Index < ZBuckets.Num(); ++Index )
	{
		if( ZBuckets[ Index ].HasRange() )
		{
			ZBuckets[ Index ].StartIndex += delta;
			ZBuckets[ Index ].EndIndex += delta;
		}
	}
}

// ShortPieces is a snapshot that AddActor does not extend, though RemoveActor does shrink it.
// CastChecked holds because AddActor admits only conveyors and pipelines.
void FFrequencyGrid2D_Cell::RebuildShortPieces()
{
	ShortPieces = Actors.FilterByPredicate(
		[]( const AActor* actor )
		{
			const AKRBuildableConveyorBase* const Conveyor = Cast<AKRBuildableConveyorBase>( actor );
			return Conveyor ? Conveyor->GetLength() < ShortConveyorLength : CastChecked<AKRBuildablePipeline>( actor )->GetLength() < ShortPipeLength;
		} );
}

// ---------------------------------------------------------------------------------------------------------------------
// The buckets of a cell

void FFrequencyGrid2D_Cell::PreReplication()
{
	// Cleared first, so that after the call the flag tells only whether this pass split a bucket;
	// the grid's PreReplication reads it right afterwards.
	AreBucketsChanged = false;
	if( !IsChanged )
	{
		return;
	}
	// A split moves the buckets above it, so the walk goes downwards.
	for( int32 Index = ZBuckets.Num() - 1; Index >= 0; --Index )
	{
		if( ZBuckets[ Index ].ShouldSplit() )
		{
			SplitBucket( Index );
		}
	}
	IsChanged = false;
}

void FFrequencyGrid2D_Cell::SplitBucket( int32 bucketIndex )
{
	check( ZBuckets.IsValidIndex( bucketIndex ) );
	constexpr int32 NumParts = FConveyorFrequency_ZBucketNode::NumBucketsFromSplit;
	const FConveyorFrequency_ZBucketNode Whole = ZBuckets[ bucketIndex ];
	const float PartHeight = Whole.GetHeight() / NumParts;
	UE_LOG( LogConveyorFrequencyNodes, Verbose, TEXT( "Spliting Bucket with idx %i: CurrentHeight: %f  || StartIndex[%i] -> EndIndex[%i]" ), bucketIndex,
		Whole.GetHeight(), Whole.StartIndex, Whole.EndIndex );
	UE_LOG( LogConveyorFrequencyNodes, Verbose, TEXT( "NewBuckets will have height: %f " ), PartHeight );

	ZBuckets.RemoveAt( bucketIndex );
	int32 Position = Whole.StartIndex;
	for( int32 Part = 0; Part < NumParts; ++Part )
	{
		// Actors are divided by the exact Top, while the stored limits are truncated. With MinZ
		// 100 and a PartHeight of 33.5, the first part takes an actor at 133.2 though its MaxZ is
		// 133. The second part's MinZ is 133 too, so no gap opens.
		const float Top = Whole.MinZ + float( Part + 1 ) * PartHeight;
		FConveyorFrequency_ZBucketNode Bucket;
		Bucket.MinZ = FMath::TruncToFloat( Whole.MinZ + float( Part ) * PartHeight );
		Bucket.MaxZ = FMath::TruncToFloat( Top );
		if( Position < Whole.EndIndex )
		{
			// The highest part also takes the actors that lie above all buckets.
			Bucket.StartIndex = Position;
			Bucket.EndIndex = Position = Part == NumParts - 1 ? Whole.EndIndex : FindEndOfSplitRange( Position, Whole.EndIndex, Top );
			UE_LOG( LogConveyorFrequencyNodes, Verbose, TEXT( "Initializing new Bucket with idx: %i: StartIndex[%i] -> EndIndex[%i]  ||  zMin:%f  zMax:%f" ),
				bucketIndex + Part, Bucket.StartIndex, Bucket.EndIndex, Bucket.MinZ, Bucket.MaxZ );
		}
		else
		{
			UE_LOG( LogConveyorFrequencyNodes, Verbose,
				TEXT( "INDEX_NONE initialize for Bucket with idx: %i: StartIndex[INDEX_NONE] -> EndIndex[INDEX_NONE]  ||  zMin:%.2f  zMax:%.2f" ),
				bucketIndex + Part, Bucket.MinZ, Bucket.MaxZ );
		}
		ZBuckets.Insert( Bucket, bucketIndex + Part );
	}
	AreBucketsChanged = true;
	UE_LOG( LogConveyorFrequencyNodes, Verbose, TEXT( "Final Num Buckets after Split: %i" ), ZBuckets.Num() );

	for( int32 Index = bucketIndex + NumParts - 1; Index >= bucketIndex; --Index )
	{
		if( ZBuckets[ Index ].ShouldSplit() )
		{
			UE_LOG( LogConveyorFrequencyNodes, Verbose, TEXT( "---------- After Split: Initiating Recursive Split ----------" ) );
			SplitBucket( Index );
		}
	}
}

// Actors are sorted by height, so the first one found above maxZ ends the range. The result can
// equal start, and the part then keeps an empty range at that place.
int32 FFrequencyGrid2D_Cell::FindEndOfSplitRange( int32 start, int32 end, float maxZ ) const
{
	for( int32 Index = start; Index < end - 1; ++Index )
	{
		const double Z = GetActorHeight( Actors[ Index ] );
		UE_LOG(
			LogConveyorFrequencyNodes, Verbose, TEXT( "ActorIdx: %d  ||   PlaceIdx: %d   ---- zPosActor: %.2f    zMaxBucket: %.2f" ), Index, start, Z, maxZ );
		if( Z > maxZ )
		{
			return Index;
		}
		UE_LOG( LogConveyorFrequencyNodes, Verbose, TEXT( "%.2f <= %.2f  ...Continue..." ), Z, maxZ );
	}
	return end;
}

void FFrequencyGrid2D_Cell::SetBucketPeriods( int32 period, double focusZ, int32 maxPeriod, int32 frame )
{
	if( ZBuckets.Num() == 1 )
	{
		ZBuckets[ 0 ].SetPeriod( period, frame );
		return;
	}
	if( period < 1 )
	{
		return;
	}

	constexpr double Limit = double( FConveyorFrequency_ZBucketNode::MaxHalfHeight ) + 0.0001;
	const double Z = FMath::Clamp( focusZ, -Limit, Limit );
	int32 Focus = ZBuckets.IndexOfByPredicate( [ Z ]( const FConveyorFrequency_ZBucketNode& bucket ) { return bucket.MinZ <= Z && Z < bucket.MaxZ; } );
	if( Focus == INDEX_NONE )
	{
		UE_LOG( LogConveyorFrequencyNodes, Verbose, TEXT( "Failed to find appropriate ZBucket for world location: %f" ), Z );
		Focus = 0;
	}
	ZBuckets[ Focus ].SetPeriod( period, frame );

	for( const int32 Direction : { -1, 1 } )
	{
		// An empty bucket uses up a step of the reach, but does not double the period.
		int32 BucketPeriod = period;
		int32 Index = Focus + Direction;
		// Reach doubles with each step and bounds how far the walk goes. With a period of 4 and a
		// maxPeriod of 20 it is 8, then 16, and stops at 32, so two buckets on each side are
		// visited and get 8 and 16. If the nearer one is empty, the farther gets 8. Buckets out of
		// reach keep their schedule.
		for( int64 Reach = 2 * int64( period ); Reach <= maxPeriod && ZBuckets.IsValidIndex( Index ); Reach *= 2, Index += Direction )
		{
			if( ZBuckets[ Index ].NumActors() > 0 )
			{
				BucketPeriod *= 2;
				ZBuckets[ Index ].SetPeriod( BucketPeriod, frame );
			}
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The grid

uint32 FFrequencyGrid2D::GridsCreated = 0;

FFrequencyGrid2D::FFrequencyGrid2D( int32 cellsPerSide, const FVector2D& center, const FVector2D& size )
	: GridNumber( GridsCreated++ )
	, Center( center )
	, Size( size )
	, CellsPerSide( cellsPerSide )
{
	if( CellsPerSide < 1 )
	{
		return;
	}
	CellSize = Size / double( CellsPerSide );
	// Indices rise as coordinates fall, and the first centre lies half a cell outside the upper
	// edge. With a center of 0, a size of 100 and 4 cells per side, the centres on an axis are
	// 62.5, 37.5, 12.5 and -12.5.
	const FVector2D FirstCell = Center + ( Size + CellSize ) / 2.0;
	FrequencyCells.Reserve( CellsPerSide * CellsPerSide );
	for( int32 Y = 0; Y < CellsPerSide; ++Y )
	{
		for( int32 X = 0; X < CellsPerSide; ++X )
		{
			FrequencyCells.Emplace( FVector( FirstCell.X - CellSize.X * X, FirstCell.Y - CellSize.Y * Y, 0.0 ) );
		}
	}
}

int32 FFrequencyGrid2D::GetCellIndexForLocation( const FVector& location ) const
{
	if( FrequencyCells.IsEmpty() )
	{
		return INDEX_NONE;
	}
	const auto GetIndexOnAxis = [ this ]( double distanceFromEdge, double cellSize )
	{
		// The comparison also sends a location that is not a number to the first cell.
		const double Index = distanceFromEdge / cellSize + 1.0;
		// The 1 added to the distance matches that first centre outside the edge: with cells of
		// 25, a distance of 12.5 gives 1.5 and so cell 1. Clamping before the conversion keeps
		// far-off locations within int32 and puts them in a border cell.
		return Index > 0.0 ? FMath::FloorToInt32( FMath::Min( Index, double( CellsPerSide - 1 ) ) ) : 0;
	};
	const FVector2D FromEdge = Center + Size / 2.0 - FVector2D( location.X, location.Y );
	return GetIndexOnAxis( FromEdge.Y, CellSize.Y ) * CellsPerSide + GetIndexOnAxis( FromEdge.X, CellSize.X );
}

FFrequencyGrid2D_Cell* FFrequencyGrid2D::GetCellForLocation( const FVector& location )
{
	const int32 Index = GetCellIndexForLocation( location );
	return Index == INDEX_NONE ? nullptr : &FrequencyCells[ Index ];
}

void FFrequencyGrid2D::AddActor( AActor* actor, int32 frame )
{
	check( actor );
	FFrequencyGrid2D_Cell* const Cell = GetCellForLocation( actor->GetActorLocation() );
	if( Cell && Cell->AddActor( actor ) )
	{
		MarkChanged( *Cell, frame );
	}
}

void FFrequencyGrid2D::RemoveActor( AActor* actor, int32 frame )
{
	FFrequencyGrid2D_Cell* const Expected = GetCellForLocation( actor->GetActorLocation() );
	if( Expected && Expected->RemoveActor( actor ) )
	{
		MarkChanged( *Expected, frame );
		return;
	}
	// The actor may have been moved since it was added.
	for( FFrequencyGrid2D_Cell& Cell : FrequencyCells )
	{
		if( Cell.RemoveActor( actor ) )
		{
			MarkChanged( Cell, frame );
		}
	}
}

// A cell can still be listed with IsChanged false, because it is forced or was just split, hence
// AddUnique. The list points into FrequencyCells, so that array must not grow or be reordered
// after construction.
void FFrequencyGrid2D::MarkChanged( FFrequencyGrid2D_Cell& cell, int32 frame )
{
	if( !cell.IsChanged )
	{
		mFlaggedCells.AddUnique( &cell );
	}
	cell.LastChangeFrame = frame;
	cell.IsChanged = true;
	cell.IsForced = true;
}

void FFrequencyGrid2D::ClearForcedBefore( int32 frame )
{
	for( FFrequencyGrid2D_Cell* Cell : mFlaggedCells )
	{
		// A cell changed in the given frame itself stays forced: with LastChangeFrame 40, a call
		// with 40 keeps it and one with 41 releases it.
		if( Cell->LastChangeFrame < frame )
		{
			Cell->IsForced = false;
		}
	}
}

void FFrequencyGrid2D::PreReplication()
{
	for( FFrequencyGrid2D_Cell* Cell : mFlaggedCells )
	{
		Cell->PreReplication();
	}
	// A cell that was just split stays for one more pass, in which its own PreReplication clears
	// AreBucketsChanged again.
	mFlaggedCells.RemoveAllSwap( []( const FFrequencyGrid2D_Cell* cell ) { return !cell->IsForced && !cell->AreBucketsChanged; } );
}
