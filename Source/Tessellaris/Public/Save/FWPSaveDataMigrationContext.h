#pragma once

#include "CoreMinimal.h"

class AKRWorldSettings;
class UKRSaveSession;
struct FSaveHeader;

/** Finds out whether a save still fits the division of its world into cells. */
class TESSELLARIS_API FWPSaveDataMigrationContext
{
public:
	FWPSaveDataMigrationContext( AKRWorldSettings* worldSettings, const FSaveHeader& saveHeader );

	/** Writes what the world's map says about its cells. */
	static void SaveValidationData( FArchive& ar, const UKRSaveSession* saveSession );

	/**
	 * Reads what the save says about the cells and compares it with the world.
	 *
	 * @return false when the save cannot be loaded into this world.
	 */
	bool ValidateSaveData( FArchive& ar );

	/** Whether the save must be divided anew before it can be loaded. */
	bool NeedsMigration() const { return bMigrateAll || CellsToRepack.Num() > 0; }

	/** Cells that have changed since the save. */
	TSet<FName> CellsToRepack;
	bool bMigrateAll = false;

private:
	void CompareCells( const struct FWorldPartitionValidationData& saved );

	AKRWorldSettings* WorldSettings;
	const FSaveHeader& SaveHeader;
};
