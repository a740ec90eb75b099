#pragma once

#include "GameFramework/Actor.h"
#include "World/KRWorldGridSubsystem.h"
#include "KRWorldGridGeneratorActor.generated.h"

/**
 * Holds the world grid of a level and hands it to AKRWorldGridSubsystem when play begins. A partitioned level must come with its cells, because
 * its ground is not loaded then. Any other level may leave them empty to have them measured.
 */
UCLASS()
class TESSELLARIS_API AKRWorldGridGeneratorActor : public AActor
{
	GENERATED_BODY()

public:
	void BeginPlay() override;

	/** Measures every cell of a grid over the world's bounds, with one synchronous sweep each. The cells are empty on failure. */
	void GenerateWorldGrid( TArray<FKRWorldGridCellData>& out_cells, FVector2D& out_gridMin, FVector2D& out_gridMax ) const;

	UFUNCTION( BlueprintPure, Category = "World Grid" )
	int32 GetNumGridDivisions() const { return mNumGridDivisions; }
	UFUNCTION( BlueprintPure, Category = "World Grid" )
	const TArray<FKRWorldGridCellData>& GetWorldGridCells() const { return mWorldCells; }
	UFUNCTION( BlueprintPure, Category = "World Grid" )
	FVector2D GetWorldGridMin() const { return mWorldGridMin; }
	UFUNCTION( BlueprintPure, Category = "World Grid" )
	FVector2D GetWorldGridMax() const { return mWorldGridMax; }

private:
	/** The number of cells on each side. */
	UPROPERTY( EditAnywhere, Category = "World Grid" )
	int32 mNumGridDivisions = 64;

	UPROPERTY( EditAnywhere, Category = "World Grid" )
	FVector2D mWorldGridMin = FVector2D::ZeroVector;

	UPROPERTY( EditAnywhere, Category = "World Grid" )
	FVector2D mWorldGridMax = FVector2D::ZeroVector;

	/** The cells, row by row; a row runs along X. */
	UPROPERTY( EditAnywhere, Category = "World Grid" )
	TArray<FKRWorldGridCellData> mWorldCells;
};
