#pragma once

#include "KRSubsystem.h"
#include "WorldCollision.h"
#include "KRWorldGridSubsystem.generated.h"

class AKRBuildable;
class USplineComponent;
struct FKRClearanceData;

/** What a level stores of one cell. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRWorldGridCellData
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "World Grid" )
	float Elevation = 0.f;
};

/** One cell of the world grid. Its address does not change while the world lasts. */
USTRUCT()
struct TESSELLARIS_API FKRWorldGridCell
{
	GENERATED_BODY()

	/** Returns the height above which nothing blocks the cell, unless KRWorldGrid.OverrideHeight replaces it. */
	float GetElevation() const;

	/** Takes the elevation from the sweep that measured the cell again. A sweep without hits changes nothing. */
	void OnTraceCompleted( const FTraceHandle& handle, const FTraceDatum& datum );

	FKRWorldGridCellData CellData;
	/** The centre of the cell, with a Z of 0. */
	FVector Location = FVector::ZeroVector;
	int32 Index = INDEX_NONE;
	/** The elevation with which the cell was created. */
	float GeneratedElevation = 0.f;
	/** Whether the cell waits for the next tick to start its sweep. */
	bool IsUpdatePending = false;
};

/**
 * Knows the height of the ground and the buildings without a trace, on a coarse square grid. It exists on the server only and is not saved:
 * AKRWorldGridGeneratorActor supplies the cells, and those under a building are measured again when it comes or goes.
 *
 * Cells change on the game thread and never during the factory tick, so that tick's workers may use all the look-ups.
 */
UCLASS()
class TESSELLARIS_API AKRWorldGridSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	AKRWorldGridSubsystem();

	static AKRWorldGridSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRWorldGridSubsystem* Get( const UObject* worldContext );

	void Tick( float deltaSeconds ) override;

	/** Creates the grid from cells in row order. Logs an error and does nothing if there is a grid already, or the cells do not fill the square. */
	void CreateRuntimeWorldGrid( const TArray<FKRWorldGridCellData>& cells, const FVector2D& gridMin, const FVector2D& gridMax, int32 numDivisions );
	bool HasValidGrid() const { return !mWorldGrid.IsEmpty(); }

	FVector2D GetWorldGridSize() const { return mWorldGridMax - mWorldGridMin; }
	/** Returns zero without a grid. */
	FVector2D GetCellSize() const { return HasValidGrid() ? GetWorldGridSize() / mNumGridDivisions : FVector2D::ZeroVector; }

	/** Returns null outside the grid. The Z of the location is ignored, here and below. */
	const FKRWorldGridCell* GetCellContainingWorldLocation( const FVector& location ) const;
	/** Returns null only without a grid. */
	const FKRWorldGridCell* GetClosestCellToWorldLocation( const FVector& location ) const;

	// Outside the grid, these return one elevation step.
	float GetCellElevationFromWorldLocation( const FVector& location ) const;
	float GetCellElevationFromGridCoordinates( const FIntPoint& coordinates ) const;

	// These return the cells that share a side with the cell, in the order -X, +X, -Y, +Y.
	TArray<const FKRWorldGridCell*> GetCellNeighbours( const FKRWorldGridCell* cell ) const;
	TArray<const FKRWorldGridCell*> GetCellNeighboursFromIndex( int32 cellIndex ) const;
	TArray<int32> GetCellNeighbourIndicesFromIndex( int32 cellIndex ) const;

	/** Has the cells under the building's corners, or along its spline, measured again. The new elevations arrive a few frames later. */
	void UpdateCellContainingBuildable( AKRBuildable* buildable );
	void UpdateCellContainingLocation( const FVector& location );

private:
	using FPoints = TArray<FVector, TInlineAllocator<8>>;

	static FPoints GetClearanceCorners( const AKRBuildable& buildable, const TArray<FKRClearanceData>& clearance );
	static FPoints GetPointsBesideSpline( const USplineComponent& spline );
	static void AddCorners( const AKRBuildable& buildable, const FVector& centre, const FVector& extent, FPoints& out_points );

	/** Returns the column and the row of a location. Outside the grid, they are -1 or the number of divisions. */
	FIntPoint GetGridCoordinates( const FVector& location ) const;
	const FKRWorldGridCell* FindCell( const FIntPoint& coordinates ) const;

	/** Returns false if the location is in no cell. */
	bool QueueCellUpdate( const FVector& location );
	void OnCellMeasured( const FTraceHandle& handle, FTraceDatum& datum );

	UPROPERTY( EditAnywhere, Category = "World Grid" )
	TArray<FKRWorldGridCell> mWorldGrid;

	/** The number of cells on each side. */
	UPROPERTY( EditAnywhere, Category = "World Grid" )
	int32 mNumGridDivisions = 0;

	UPROPERTY( EditAnywhere, Category = "World Grid" )
	FVector2D mWorldGridMin = FVector2D::ZeroVector;

	UPROPERTY( EditAnywhere, Category = "World Grid" )
	FVector2D mWorldGridMax = FVector2D::ZeroVector;

	TArray<FKRWorldGridCell*> mPendingCellUpdates;
};
