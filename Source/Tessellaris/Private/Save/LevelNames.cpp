/*
 * Converts between levels and the names they have in saves, and follows renamed maps.
 * FindPresentLevelName takes the map out of a saved name, asks UKRSaveSystem for its new name and
 * looks for a level of that map in the world. If a step finds nothing, the saved name is kept.
 */
#include "Save/LevelNames.h"

#include "Engine/Level.h"
#include "Engine/LevelStreaming.h"
#include "Engine/World.h"
#include "Save/KRSaveSystem.h"

FString GetSavedLevelName( const ULevel* level ) { return UWorld::RemovePIEPrefix( level->GetFullName() ); }

FString GetMapOfSavedLevel( const FString& savedLevelName )
{
	FString WorldPath, MapName;
	// Split writes nothing if the separator is missing, so a name of another form ends as an empty
	// map name.
	savedLevelName.Split( TEXT( ":" ), &WorldPath, nullptr );
	WorldPath.Split( TEXT( "." ), nullptr, &MapName );
	return MapName;
}

/** Returns the saved name of the world's level that comes from this map; empty if there is none. */
static FString FindLevelOfMap( const UWorld* world, const FString& mapName )
{
	if( world->GetName() == mapName )
	{
		return GetSavedLevelName( world->PersistentLevel );
	}
	for( const ULevelStreaming* Streaming : world->GetStreamingLevels() )
	{
		if( Streaming && Streaming->GetWorldAsset().GetAssetName() == mapName )
		{
			// Built by hand in the form of GetSavedLevelName, because a streaming level may not be
			// loaded and then has no ULevel to ask.
			return FString::Printf( TEXT( "Level %s:PersistentLevel" ), *Streaming->GetWorldAsset().ToString() );
		}
	}
	return FString();
}

FString FindPresentLevelName( const UWorld* world, const FString& savedLevelName )
{
	const FString MapName = GetMapOfSavedLevel( savedLevelName );
	FString NewMapName;
	// A level of the old map that is still in the world takes precedence over the redirector.
	const bool IsRenamed = UKRSaveSystem::FindNewMapName( MapName, NewMapName ) && FindLevelOfMap( world, MapName ).IsEmpty();
	const FString PresentName = IsRenamed ? FindLevelOfMap( world, NewMapName ) : FString();
	return PresentName.IsEmpty() ? savedLevelName : PresentName;
}
