#pragma once

#include "CoreTypes.h"

class FString;
class ULevel;
class UWorld;

/** Returns the name of a level without cells in a save, such as "Level /Game/Maps/Cave.Cave:PersistentLevel". All worlds in a process share it. */
FString GetSavedLevelName( const ULevel* level );

/** Returns the name of the level's map, such as "Cave"; empty for the name of a cell. */
FString GetMapOfSavedLevel( const FString& savedLevelName );

/** Returns the level's present name if its map has been renamed since the save was written, and savedLevelName otherwise. */
FString FindPresentLevelName( const UWorld* world, const FString& savedLevelName );
