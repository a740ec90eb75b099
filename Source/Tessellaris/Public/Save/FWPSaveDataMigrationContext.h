#pragma once

#include "CoreMinimal.h"

class AKRWorldSettings;
class UKRSaveSession;
struct FSaveHeader;

/** Checks whether a save still matches the world partition cells of its map. */
class TESSELLARIS_API FWPSaveDataMigrationContext
{
public:
	FWPSaveDataMigrationContext( AKRWorldSettings* worldSettings, const FSaveHeader& saveHeader );

	/** Writes the map's description of its cells to the archive. */
	static void SaveValidationData( FArchive& ar, const UKRSaveSession* saveSession );

	/**
	 * Reads the save's description of the cells and compares it with the world's.
	 * 
	 * @return false when the save cannot be loaded into this world.
	 */
	bool ValidateSaveData( FArchive& ar );

	/** Returns whether the save's objects must be redistributed over the cells before it can be loaded. */
	bool NeedsMigration() const { return bMigrateAll || CellsToRepack.Num() > 0; }

	/** Cells that have changed since the save. */
	TSet<FName> CellsToRepack;
	bool bMigrateAll = false;

private:
	void CompareCells( const struct FWorldPartitionValidationData& saved );

	AKRWorldSettings* WorldSettings;
	const FSaveHeader& SaveHeader;
};
