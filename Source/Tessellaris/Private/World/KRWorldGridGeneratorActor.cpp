/*
 * Supplies the world grid subsystem with its cells when play begins. Cells already stored in the
 * actor are used as they are; a level without world partition and without stored cells is measured
 * on the spot. GenerateWorldGrid splits the world bounds into equal cells and sweeps a box down
 * through each to find its elevation. The subsystem accepts one grid, so a second generator logs
 * an error and stops.
 */
#include "World/KRWorldGridGeneratorActor.h"

#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Map/KRMapFunctionLibrary.h"
#include "World/KRWorldGridSweep.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWorldGridGeneratorActor )

/** The start of the game measures each cell, a million of them at this limit. */
static constexpr int32 MaxNumGridDivisions = 1024;

void AKRWorldGridGeneratorActor::BeginPlay()
{
	Super::BeginPlay();

	if( mWorldCells.IsEmpty() && !GetWorld()->IsPartitionedWorld() )
	{
		UE_LOG( LogWorldGrid, Log, TEXT( "AKRWorldGridGeneratorActor::BeginPlay - Automatically generating World Grid for level without world partition." ) );
		GenerateWorldGrid( mWorldCells, mWorldGridMin, mWorldGridMax );
	}
	AKRWorldGridSubsystem* const Subsystem = AKRWorldGridSubsystem::Get( GetWorld() );
	// GenerateWorldGrid leaves the array empty when it fails, so a failure ends here, as does a
	// partitioned world without stored cells.
	if( mWorldCells.IsEmpty() || !Subsystem )
	{
		return;
	}
	if( Subsystem->HasValidGrid() )
	{
		UE_LOG( LogWorldGrid, Error,
			TEXT(
				"AKRWorldGridGeneratorActor::BeginPlay - \"%s\" - There's already an existing World Grid assigned to the subsystem. There may be more than one World Grid Generator Actor in the level." ),
			*GetName() );
		return;
	}
	Subsystem->CreateRuntimeWorldGrid( mWorldCells, mWorldGridMin, mWorldGridMax, mNumGridDivisions );
}

void AKRWorldGridGeneratorActor::GenerateWorldGrid( TArray<FKRWorldGridCellData>& out_cells, FVector2D& out_gridMin, FVector2D& out_gridMax ) const
{
	out_cells.Empty();
	const UWorld* const World = GetWorld();
	if( !World )
	{
		return;
	}
	if( mNumGridDivisions < 1 )
	{
		UE_LOG( LogWorldGrid, Error,
			TEXT( "AKRWorldGridGeneratorActor::GenerateWorldGrid - Could not generate world grid. Num Divisions has to be greater than 0." ) );
		return;
	}
	if( mNumGridDivisions > MaxNumGridDivisions )
	{
		UE_LOG( LogWorldGrid, Error,
			TEXT( "AKRWorldGridGeneratorActor::GenerateWorldGrid - Could not generate world grid. Num Divisions is %d, but must not be greater than %d." ),
			mNumGridDivisions, MaxNumGridDivisions );
		return;
	}

	UKRMapFunctionLibrary::GetWorldBounds( this, out_gridMin, out_gridMax );
	// The checks above keep the divisor between 1 and 1024, so neither this division nor the
	// square below can fail or overflow.
	const FVector2D CellSize = ( out_gridMax - out_gridMin ) / mNumGridDivisions;
	FCollisionQueryParams Params;
	// Traces against the triangles of the meshes rather than their simplified collision shapes.
	Params.bTraceComplex = true;

	out_cells.SetNum( FMath::Square( mNumGridDivisions ) );
	for( int32 Index = 0; Index < out_cells.Num(); ++Index )
	{
		const FWorldGridSweep Sweep( FWorldGridSweep::GetCellCentre( Index, mNumGridDivisions, out_gridMin, CellSize ), CellSize );
		FHitResult Hit;
		const bool IsBlocked = World->SweepSingleByChannel( Hit, Sweep.Start, Sweep.End, FQuat::Identity, FWorldGridSweep::Channel, Sweep.Shape, Params );
		// A cell where nothing is hit gets one elevation step, the same value as a hit at height
		// 0. With a step of 100, a hit at 0 gives floor( 1 + 0.5 ) * 100 = 100.
		out_cells[ Index ].Elevation = IsBlocked ? FWorldGridSweep::GetElevation( Hit ) : FWorldGridSweep::GetElevationStep();
	}
}
