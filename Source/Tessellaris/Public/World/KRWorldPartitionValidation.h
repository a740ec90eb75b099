#pragma once

#include "CoreMinimal.h"
#include "KRWorldPartitionValidation.generated.h"

/** The cell of a partitioned world that holds an actor. */
USTRUCT()
struct TESSELLARIS_API FWPCellIdentifier
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "World Partition" )
	FName GridName;

	UPROPERTY( EditAnywhere, Category = "World Partition" )
	FName CellName;
};

/** The cells of one grid, as they were when the map was made. */
USTRUCT()
struct TESSELLARIS_API FWPGridValidationData
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "World Partition" )
	int32 CellSize = 0;

	UPROPERTY( EditAnywhere, Category = "World Partition" )
	uint32 GridHash = 0;

	UPROPERTY( EditAnywhere, Category = "World Partition" )
	TMap<FName, uint32> CellHashes;

	friend FArchive& operator<<( FArchive& ar, FWPGridValidationData& grid ) { return ar << grid.CellSize << grid.GridHash << grid.CellHashes; }
};

/** Describes how a world is divided into cells, to check whether a save was made with the same division. */
USTRUCT()
struct TESSELLARIS_API FWorldPartitionValidationData
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "World Partition" )
	TMap<FName, FWPGridValidationData> Grids;
};
