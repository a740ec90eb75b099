/*
 * Decides whether the objects of a save have to be divided anew among the cells of a world. Saving
 * writes the grids of the world settings, and loading reads them back and compares them with those
 * of the current map. The outcome is kept in CellsToRepack and bMigrateAll, which select the
 * records to migrate, so the validation has to run before the migration.
 */
#include "Save/FWPSaveDataMigrationContext.h"

#include "Engine/World.h"
#include "HAL/IConsoleManager.h"
#include "KRLogCategories.h"
#include "KRWorldSettings.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveSession.h"

static TAutoConsoleVariable<bool> CVarForceFullMigration( TEXT( "KR.WorldPartitionMigration.ForceFullMigration" ), false,
	TEXT( "Whenever to force a full World Partition Migration for the save game data, even if no World Partition has changed" ) );

FWPSaveDataMigrationContext::FWPSaveDataMigrationContext( AKRWorldSettings* worldSettings, const FSaveHeader& saveHeader )
	: WorldSettings( worldSettings )
	, SaveHeader( saveHeader )
{}

void FWPSaveDataMigrationContext::SaveValidationData( FArchive& ar, const UKRSaveSession* saveSession )
{
	ar << CastChecked<AKRWorldSettings>( saveSession->GetWorld()->GetWorldSettings() )->SaveGameValidationData.Grids;
}

// False means that the save cannot be loaded, not that it needs a migration.
bool FWPSaveDataMigrationContext::ValidateSaveData( FArchive& ar )
{
	const bool IsPartitionedWorld = WorldSettings->GetWorld()->IsPartitionedWorld();
	if( SaveHeader.SaveVersion < FSaveCustomVersion::DataWithVersion )
	{
		// Nothing is read from so old a save, so there are no hashes to compare and a partitioned
		// world migrates everything.
		bMigrateAll = IsPartitionedWorld;
	}
	else
	{
		if( SaveHeader.IsPartitionedWorld && !IsPartitionedWorld )
		{
			UE_LOG( LogSave, Error, TEXT( "Loading a save game that was created for a partitioned world into a non-partitioned world is not possibe." ) );
			return false;
		}
		FWorldPartitionValidationData Saved;
		ar << Saved.Grids;
		if( ar.IsError() )
		{
			return false;
		}
		if( IsPartitionedWorld )
		{
			CompareCells( Saved );
		}
	}
	// Without cells there is nothing to divide anew: objects would only be lost.
	if( IsPartitionedWorld && CVarForceFullMigration.GetValueOnGameThread() )
	{
		CellsToRepack.Empty();
		bMigrateAll = true;
	}
	return true;
}

void FWPSaveDataMigrationContext::CompareCells( const FWorldPartitionValidationData& saved )
{
	for( const auto& [ GridName, SavedGrid ] : saved.Grids )
	{
		const FWPGridValidationData* const Grid = WorldSettings->SaveGameValidationData.Grids.Find( GridName );
		// A grid with another cell size counts as a different one, so all of its saved cells are
		// repacked.
		const bool IsSameGrid = Grid && Grid->CellSize == SavedGrid.CellSize;
		if( IsSameGrid && Grid->GridHash == SavedGrid.GridHash )
		{
			continue;
		}
		for( const auto& [ CellName, SavedHash ] : SavedGrid.CellHashes )
		{
			const uint32* const Hash = IsSameGrid ? Grid->CellHashes.Find( CellName ) : nullptr;
			// If the save has A=1, B=2 and C=3, and the map has A=1 and B=5, then B and C are
			// repacked.
			if( !Hash || *Hash != SavedHash )
			{
				CellsToRepack.Add( CellName );
			}
		}
	}
	// A map may say nothing of its cells. Then a save of that map fits.
	bMigrateAll |= saved.Grids.IsEmpty() && ( !SaveHeader.IsPartitionedWorld || !WorldSettings->SaveGameValidationData.Grids.IsEmpty() );
}
