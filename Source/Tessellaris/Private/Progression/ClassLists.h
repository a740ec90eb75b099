#pragma once

#include "Inventory/ItemAmount.h"
#include "KRLogCategories.h"

/** Functions for the lists of classes that the progression subsystems keep and save. */
namespace KRClassLists
{
	/** Removes the entries that name no class of the right kind, as after loading a save whose content is gone. Returns how many. */
	template<class T> int32 RemoveMissing( TArray<TSubclassOf<T>>& classes )
	{
		return classes.RemoveAll( []( const TSubclassOf<T>& entry ) { return !entry; } );
	}

	inline void RemoveMissing( TArray<FItemAmount>& amounts )
	{
		amounts.RemoveAll( []( const FItemAmount& entry ) { return !entry.ItemClass; } );
	}

	/** Warns that a load has dropped entries from a saved list, unless their number is 0. */
	inline void WarnOfMissing( int32 numRemoved, const TCHAR* listName )
	{
		UE_CLOG( numRemoved > 0, LogSave, Warning, TEXT( "Warning, found %i nullpointers in %s during load" ), numRemoved, listName );
	}

	/** Logs the path name of each class on a line of its own. */
	template<class T> void LogPathNames( const TArray<TSubclassOf<T>>& classes )
	{
		for( const UClass* const Class : classes )
		{
			UE_LOG( LogGame, Log, TEXT( "%s" ), *GetPathNameSafe( Class ) );
		}
	}
}
