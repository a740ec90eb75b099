#pragma once

#include "CoreMinimal.h"
#include "Save/KRSaveArchiveProxies.h"

class AKRWorldSettings;
class UKRSaveSession;
struct FLoadedSaveRecords;
struct FSavedObjects;
struct FSaveHeader;
struct FWorldPartitionValidationData;
struct FWPCellIdentifier;

/** The contents of a record, decoded from its blobs. */
struct FUnpackedSaveData
{
	TArray<FTableOfContentsEntry> Headers;
	/** The data of each object, in the order of Headers. */
	TArray<FObjectSaveData> SaveData;
	TArray<FObjectReferenceDisc> DestroyedActors;
};

/**
 * Checks whether a save still matches the world partition cells of its map, and moves its objects into the cells that now hold their actors.
 *
 * A context lives for one load, on the game thread. Wherever it names cells, None stands for the persistent level.
 */
class TESSELLARIS_API FWPSaveDataMigrationContext
{
public:
	FWPSaveDataMigrationContext( AKRWorldSettings* worldSettings, const FSaveHeader& saveHeader );

	/** Writes the map's description of its cells to the archive. */
	static void SaveValidationData( FArchive& ar, const UKRSaveSession* saveSession );

	/** Returns the map's entry for the actor that is, or contains, the referenced object. Returns null if the map has no such actor. */
	static const FWPCellIdentifier* FindCell( const FObjectReferenceDisc& reference, const AKRWorldSettings* worldSettings );

	/**
	 * Reads the save's description of the cells and compares it with the world's.
	 * 
	 * @return false when the save cannot be loaded into this world.
	 */
	bool ValidateSaveData( FArchive& ar );

	/** Returns whether the save's objects must be redistributed over the cells before it can be loaded. */
	bool NeedsMigration() const { return bMigrateAll || CellsToRepack.Num() > 0; }

	/**
	 * Rebuilds the records of the cells that validation has selected, and of every cell that receives something from them. Other records are not decoded.
	 *
	 * @return false when a record that must be rebuilt is damaged. The records are then incomplete and must not be used.
	 */
	bool PerformSaveDataMigration( FLoadedSaveRecords& records );

	/** The cells whose records must be rebuilt. */
	TSet<FName> CellsToRepack;
	bool bMigrateAll = false;

private:
	void CompareCells( const FWorldPartitionValidationData& saved );

	bool IsSelected( const FString& levelName ) const;
	/** Takes the selected level records out and migrates them. Returns false if one is damaged. */
	bool MigrateSelectedLevels( FLoadedSaveRecords& records );
	bool MigratePersistentRecord( FLoadedSaveRecords& records );
	/** Decodes and migrates the objects of a record. Returns false if its blobs are damaged or hold different numbers of objects. */
	bool MigrateBlobs( const FSavedObjects& saved, bool isPersistent );
	void MigrateUnpackedData( FUnpackedSaveData& unpacked, bool isPersistent );
	void MigrateDestroyedActors( const TArray<FObjectReferenceDisc>& destroyedActors );
	/** Changes the entry's paths to those that its object has in this world. */
	void RetargetEntry( FTableOfContentsEntry& entry ) const;
	/** Returns what has been gathered for a cell, and selects the cell, so that its own record is merged in. */
	FUnpackedSaveData& ReceiveInCell( FName cellName );
	/** Turns MigratedCellData into records, in the place of those that were taken out. */
	void RepackSaveData( FLoadedSaveRecords& records );

	/** The migrated objects and destroyed actors, by the cell that they belong to now. */
	TMap<FName, FUnpackedSaveData> MigratedCellData;

	AKRWorldSettings* WorldSettings;
	const FSaveHeader& SaveHeader;
};
