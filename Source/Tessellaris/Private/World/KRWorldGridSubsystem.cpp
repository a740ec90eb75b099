/*
 * Holds the elevation of each cell of a square grid over the world, answers look-ups by location,
 * coordinates or index, and measures cells again when something changes there.
 * CreateRuntimeWorldGrid fills the grid once. Later, buildables or locations are turned into
 * points, and QueueCellUpdate marks the cell under each point. Tick then starts one asynchronous
 * sweep per marked cell, and OnCellMeasured stores the result. Pending updates and look-up results
 * point into mWorldGrid, so that array must keep its size once it is filled.
 */
#include "World/KRWorldGridSubsystem.h"

#include "Buildables/KRBuildable.h"
#include "Components/SplineComponent.h"
#include "DrawDebugHelpers.h"
#include "Engine/World.h"
#include "HAL/IConsoleManager.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "World/KRWorldGridSweep.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWorldGridSubsystem )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWorldGridSettings )

static TAutoConsoleVariable<int32> CVarWorldGridDebug( TEXT( "KRWorldGrid.Debug" ), 0, TEXT( "Labels each cell of the world grid that is measured again." ) );
static TAutoConsoleVariable<float> CVarWorldGridOverrideHeight(
	TEXT( "KRWorldGrid.OverrideHeight" ), 0.f, TEXT( "If greater than 0, the elevation of every cell of the world grid." ) );

float FKRWorldGridCell::GetElevation() const
{
	const float Override = CVarWorldGridOverrideHeight.GetValueOnAnyThread();
	// The override only replaces the returned value. The measured elevation stays in CellData and
	// shows again once the variable is back at 0.
	return Override > 0.f ? Override : CellData.Elevation;
}

void FKRWorldGridCell::OnTraceCompleted( const FTraceHandle& handle, const FTraceDatum& datum )
{
	if( !datum.OutHits.IsEmpty() )
	{
		// If the first hit is not blocking, the cell returns to the elevation it was created with
		// instead of keeping an outdated measurement. With a step of 100, a blocking hit at 230
		// gives floor( 3.3 + 0.5 ) * 100 = 300: the nearest step, 200, plus one. A result without
		// hits changes nothing.
		CellData.Elevation = datum.OutHits[ 0 ].bBlockingHit ? FWorldGridSweep::GetElevation( datum.OutHits[ 0 ] ) : GeneratedElevation;
	}
}

AKRWorldGridSubsystem::AKRWorldGridSubsystem() { PrimaryActorTick.bCanEverTick = true; }

AKRWorldGridSubsystem* AKRWorldGridSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mWorldGridSubsystem ); }

AKRWorldGridSubsystem* AKRWorldGridSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mWorldGridSubsystem );
}

void AKRWorldGridSubsystem::CreateRuntimeWorldGrid(
	const TArray<FKRWorldGridCellData>& cells, const FVector2D& gridMin, const FVector2D& gridMax, int32 numDivisions )
{
	if( HasValidGrid() )
	{
		UE_LOG( LogWorldGrid, Error, TEXT( "The world grid cannot be created twice." ) );
		return;
	}
	// The product is taken in 64 bits, because in 32 bits it overflows from 46341 divisions on.
	if( numDivisions < 1 || cells.Num() != static_cast<int64>( numDivisions ) * numDivisions )
	{
		UE_LOG( LogWorldGrid, Error, TEXT( "A world grid with %d cells on each side cannot be made of %d cells." ), numDivisions, cells.Num() );
		return;
	}
	// GetCellSize takes no arguments, so the divisions and bounds must be stored before the loop
	// below calls it.
	mNumGridDivisions = numDivisions;
	mWorldGridMin = gridMin;
	mWorldGridMax = gridMax;
	mWorldGrid.SetNum( cells.Num() );
	for( int32 Index = 0; Index < cells.Num(); ++Index )
	{
		FKRWorldGridCell& Cell = mWorldGrid[ Index ];
		Cell.CellData = cells[ Index ];
		// Kept apart from CellData, which later sweeps overwrite, so that there is a value to
		// return to.
		Cell.GeneratedElevation = cells[ Index ].Elevation;
		Cell.Location = FWorldGridSweep::GetCellCentre( Index, numDivisions, gridMin, GetCellSize() );
		Cell.Index = Index;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Look-ups

FIntPoint AKRWorldGridSubsystem::GetGridCoordinates( const FVector& location ) const
{
	const auto ToCoordinate = [ this ]( double offset, double cellSize )
	{
		// The limits come before the conversion, which is undefined for a huge value and for one that is not a number.
		const double Coordinate = offset / cellSize;
		// A negative offset becomes -1, since a plain conversion would round -0.01 to 0 and place
		// the point inside the first cell. Not a number fails the comparison and becomes -1 too.
		// Values past the far edge stop at mNumGridDivisions, one beyond the last cell. With 10
		// cells of 100 units, offset 250 gives 2, while 1000 and 5000 both give 10, which FindCell
		// rejects.
		return Coordinate >= 0.0 ? static_cast<int32>( FMath::Min<double>( Coordinate, mNumGridDivisions ) ) : -1;
	};
	const FVector2D CellSize = GetCellSize();
	return FIntPoint( ToCoordinate( location.X - mWorldGridMin.X, CellSize.X ), ToCoordinate( location.Y - mWorldGridMin.Y, CellSize.Y ) );
}

const FKRWorldGridCell* AKRWorldGridSubsystem::FindCell( const FIntPoint& coordinates ) const
{
	const auto IsInside = [ this ]( int32 coordinate ) { return coordinate >= 0 && coordinate < mNumGridDivisions; };
	// Cells lie row by row with X running fastest: with 10 divisions, coordinates ( 3, 2 ) are
	// index 23. Both coordinates are checked separately, because ( 10, 0 ) would otherwise read
	// index 10, the first cell of the next row.
	return HasValidGrid() && IsInside( coordinates.X ) && IsInside( coordinates.Y ) ? &mWorldGrid[ coordinates.Y * mNumGridDivisions + coordinates.X ]
																					: nullptr;
}

const FKRWorldGridCell* AKRWorldGridSubsystem::GetCellContainingWorldLocation( const FVector& location ) const
{
	return FindCell( GetGridCoordinates( location ) );
}

const FKRWorldGridCell* AKRWorldGridSubsystem::GetClosestCellToWorldLocation( const FVector& location ) const
{
	const FIntPoint Coordinates = GetGridCoordinates( location );
	// The out-of-range values -1 and mNumGridDivisions are clamped to the border, so a location
	// outside the grid gets the nearest edge cell. The result is still null when there is no valid
	// grid.
	return FindCell( FIntPoint( FMath::Clamp( Coordinates.X, 0, mNumGridDivisions - 1 ), FMath::Clamp( Coordinates.Y, 0, mNumGridDivisions - 1 ) ) );
}

float AKRWorldGridSubsystem::GetCellElevationFromWorldLocation( const FVector& location ) const
{
	return GetCellElevationFromGridCoordinates( GetGridCoordinates( location ) );
}

float AKRWorldGridSubsystem::GetCellElevationFromGridCoordinates( const FIntPoint& coordinates ) const
{
	const FKRWorldGridCell* const Cell = FindCell( coordinates );
	// Outside the grid the result is one elevation step, as for a generated cell where nothing was
	// hit. The height override does not apply to this fallback.
	return Cell ? Cell->GetElevation() : FWorldGridSweep::GetElevationStep();
}

TArray<const FKRWorldGridCell*> AKRWorldGridSubsystem::GetCellNeighbours( const FKRWorldGridCell* cell ) const
{
	return GetCellNeighboursFromIndex( cell ? cell->Index : INDEX_NONE );
}

TArray<const FKRWorldGridCell*> AKRWorldGridSubsystem::GetCellNeighboursFromIndex( int32 cellIndex ) const
{
	TArray<const FKRWorldGridCell*> Neighbours;
	if( mWorldGrid.IsValidIndex( cellIndex ) )
	{
		// Undoes the index formula of FindCell. With 10 divisions, cell 9 is ( 9, 0 ) and its
		// neighbours are 8 and 19. The step to ( 10, 0 ) is rejected by FindCell rather than
		// wrapping round to cell 10.
		const FIntPoint Coordinates( cellIndex % mNumGridDivisions, cellIndex / mNumGridDivisions );
		for( const FIntPoint& Step : { FIntPoint( -1, 0 ), FIntPoint( 1, 0 ), FIntPoint( 0, -1 ), FIntPoint( 0, 1 ) } )
		{
			if( const FKRWorldGridCell* const Neighbour = FindCell( Coordinates + Step ) )
			{
				Neighbours.Add( Neighbour );
			}
		}
	}
	return Neighbours;
}

TArray<int32> AKRWorldGridSubsystem::GetCellNeighbourIndicesFromIndex( int32 cellIndex ) const
{
	TArray<int32> Indices;
	for( const FKRWorldGridCell* const Neighbour : GetCellNeighboursFromIndex( cellIndex ) )
	{
		Indices.Add( Neighbour->Index );
	}
	return Indices;
}

// ---------------------------------------------------------------------------------------------------------------------
// Measuring again

void AKRWorldGridSubsystem::AddCorners( const AKRBuildable& buildable, const FVector& centre, const FVector& extent, FPoints& out_points )
{
	// The extent holds half sizes, laid along the actor's own axes so that the corners turn with
	// the building. Its Z is left out, since cells are looked up by X and Y alone.
	const FVector Right = buildable.GetActorRightVector() * extent.Y;
	const FVector Forward = buildable.GetActorForwardVector() * extent.X;
	out_points.Append( { centre + Right + Forward, centre + Right - Forward, centre - Right + Forward, centre - Right - Forward } );
}

AKRWorldGridSubsystem::FPoints AKRWorldGridSubsystem::GetClearanceCorners( const AKRBuildable& buildable, const TArray<FKRClearanceData>& clearance )
{
	FPoints Corners;
	for( const FKRClearanceData& Entry : clearance )
	{
		// An invalid entry becomes an empty box at the actor's origin. Its four corners coincide,
		// so the cell under the actor is still measured, and only once, because QueueCellUpdate
		// skips a cell that is already pending.
		const FBox Box = Entry.IsValid() ? Entry.GetTransformedClearanceBox() : FBox( FVector::ZeroVector, FVector::ZeroVector );
		AddCorners( buildable, buildable.GetActorTransform().TransformPosition( Box.GetCenter() ), Box.GetExtent(), Corners );
	}
	return Corners;
}

// Samples the spline every 750 units and takes a point 200 units to either side of each sample.
AKRWorldGridSubsystem::FPoints AKRWorldGridSubsystem::GetPointsBesideSpline( const USplineComponent& spline )
{
	constexpr float Spacing = 750.f;
	constexpr double HalfWidth = 200.0;

	FPoints Points;
	const auto AddPointsAt = [ &spline, &Points ]( float distance )
	{
		const FTransform Transform = spline.GetTransformAtDistanceAlongSpline( distance, ESplineCoordinateSpace::World );
		const FVector Side = Transform.GetUnitAxis( EAxis::Y ) * HalfWidth;
		Points.Append( { Transform.GetLocation() + Side, Transform.GetLocation() - Side } );
	};
	const float Length = spline.GetSplineLength();
	// A damaged save may hold a spline of any length. No building is longer than this many steps.
	constexpr int32 MaxSteps = 10000;
	for( int32 Step = 0; Step < MaxSteps && Step * Spacing < Length; ++Step )
	{
		AddPointsAt( Step * Spacing );
	}
	// The end is added separately because the loop stops short of it. A length of 2000 gives
	// samples at 0, 750, 1500 and 2000, so 8 points; a length of 0 still gives one pair.
	AddPointsAt( Length );
	return Points;
}

// Picks the most precise outline there is: the clearance boxes, else points along the spline, else
// the actor's bounds. The buildable must not be null, as it is dereferenced without a check.
void AKRWorldGridSubsystem::UpdateCellContainingBuildable( AKRBuildable* buildable )
{
	TArray<FKRClearanceData> Clearance;
	IKRClearanceInterface::Execute_GetClearanceData( buildable, Clearance );

	FPoints Points;
	const TCHAR* Method;
	if( !Clearance.IsEmpty() )
	{
		Points = GetClearanceCorners( *buildable, Clearance );
		Method = TEXT( "clearance component" );
	}
	else if( const USplineComponent* const Spline = buildable->FindComponentByClass<USplineComponent>() )
	{
		Points = GetPointsBesideSpline( *Spline );
		Method = TEXT( "spline component" );
	}
	else
	{
		FVector Origin, Extent;
		// False includes components without collision in the bounds.
		buildable->GetActorBounds( false, Origin, Extent );
		AddCorners( *buildable, Origin, Extent, Points );
		Method = TEXT( "actor bounds" );
	}

	for( const FVector& Point : Points )
	{
		if( !QueueCellUpdate( Point ) )
		{
			UE_LOG( LogWorldGrid, VeryVerbose, TEXT( "Could not find world grid cell containing buildable corner \"%s\". Location: [%s]" ),
				*buildable->mDisplayName.ToString(), *Point.ToString() );
		}
	}
	UE_LOG( LogWorldGrid, VeryVerbose, TEXT( "Updating world grid cell for buildable \"%s\" using %s." ), *buildable->mDisplayName.ToString(), Method );
}

void AKRWorldGridSubsystem::UpdateCellContainingLocation( const FVector& location )
{
	if( !QueueCellUpdate( location ) )
	{
		UE_LOG( LogWorldGrid, VeryVerbose, TEXT( "Could not find world grid cell containing location: %s" ), *location.ToString() );
	}
}

bool AKRWorldGridSubsystem::QueueCellUpdate( const FVector& location )
{
	const FKRWorldGridCell* const Found = GetCellContainingWorldLocation( location );
	// The flag keeps a cell from being queued twice, however many points fall into it before the
	// next tick.
	if( Found && !Found->IsUpdatePending )
	{
		FKRWorldGridCell& Cell = mWorldGrid[ Found->Index ];
		Cell.IsUpdatePending = true;
		mPendingCellUpdates.Add( &Cell );
	}
	// Also true for a cell that was already pending; false means only that no cell lies at the
	// location.
	return Found != nullptr;
}

void AKRWorldGridSubsystem::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( mPendingCellUpdates.IsEmpty() )
	{
		return;
	}

	// A sweep names its cell by index and holds the subsystem weakly, because it may complete after the subsystem has ended.
	const FTraceDelegate OnCompleted = FTraceDelegate::CreateUObject( this, &AKRWorldGridSubsystem::OnCellMeasured );
	for( FKRWorldGridCell* const Cell : mPendingCellUpdates )
	{
		// Cleared when the sweep is started, not when it completes, so a change made while the
		// sweep is under way can queue the cell again.
		Cell->IsUpdatePending = false;
		const FWorldGridSweep Sweep( Cell->Location, GetCellSize() );
		GetWorld()->AsyncSweepByChannel( EAsyncTraceType::Single, Sweep.Start, Sweep.End, FQuat::Identity, FWorldGridSweep::Channel, Sweep.Shape,
			FCollisionQueryParams::DefaultQueryParam, FCollisionResponseParams::DefaultResponseParam, &OnCompleted, Cell->Index );
	}
	mPendingCellUpdates.Empty();
}

void AKRWorldGridSubsystem::OnCellMeasured( const FTraceHandle& handle, FTraceDatum& datum )
{
	if( !HasActorBegunPlay() )
	{
		return;
	}
	// UserData is the cell index that Tick passed along with the sweep.
	FKRWorldGridCell& Cell = mWorldGrid[ datum.UserData ];
	Cell.OnTraceCompleted( handle, datum );
	if( CVarWorldGridDebug.GetValueOnAnyThread() != 0 )
	{
		const float Elevation = Cell.CellData.Elevation;
		// The cell's location has a Z of 0, so adding the elevation puts the label at the measured
		// height. It shows the stored value, even while the height override is in force.
		DrawDebugString( GetWorld(), Cell.Location + FVector::UpVector * Elevation, FString::Printf( TEXT( "New Height: %.1f" ), Elevation ) );
	}
}
