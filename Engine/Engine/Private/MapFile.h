#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineBaseTypes.h"
#include "Templates/SharedPointer.h"

class FContentFile;
class ULevel;
class UWorld;
class UWorldPartition;
class UWorldPartitionRuntimeSpatialHash;
struct FContentSection;
struct FSpatialHashStreamingGrid;

/**
 * A map as text. Content/Maps/Start.txt is the package /Game/Maps/Start:
 *
 *	; the class of the world settings, and their values. Hash= names the class that keeps the cells of the grids below.
 *	[World /Script/Engine.WorldSettings]
 *	DefaultGameMode=/Script/Engine.GameMode
 *
 *	; another map that belongs to this one: Always, Now (it can be streamed out) or Later
 *	[Level /Game/Maps/Start_Cave Load=Always Location=0,0,-5000]
 *
 *	; the actors of a data layer: a map that is there while the layer is activated
 *	[Level /Game/Maps/Start_Market DataLayer=/Game/World/Layers.Layer_Market]
 *
 *	; cells that come and go with the players; LOD=True marks those with far-away stand-ins
 *	[Grid MainGrid CellSize=25600 LoadingRange=51200]
 *
 *	; an actor. Location, Rotation (pitch, yaw, roll) and Scale as numbers; with Grid= it lies in the cell of its place
 *	[Actor Start_1 Class=/Script/Engine.PlayerStart Location=0,0,100 Rotation=0,90,0]
 *	PlayerStartTag=Meadow
 *
 *	; values of one of its components
 *	[Component CollisionCapsule]
 *
 *	; an actor of a grid that is there only while the content bundle in that package is injected
 *	[Actor Stall Class=/Script/Engine.Actor Location=500,0,0 Grid=MainGrid Bundle=/Game/World/Bundle_Market]
 */
class FMapFile
{
public:
	/** Returns whether a package is a map that Load can read. If not, gives the reason. */
	static bool IsMap(const FString& MapPackageName, FString& OutError);
	/** Reads a map. Returns null and the reason if that fails. Logs and skips smaller errors. */
	static TSharedPtr<FMapFile> Load(const FString& MapPackageName, FString& OutError);

	/** Creates the world, with all levels that exist from its start. */
	UWorld* MakeWorld(const FString& PackageName, EWorldType::Type WorldType) const;
	/** Creates a level for an existing world. */
	ULevel* MakeLevel(UWorld& OwningWorld, const FString& PackageName) const;
	/** Creates the level of one cell, with the actors of the given sections. */
	ULevel* MakeCellLevel(UWorld& OwningWorld, const FString& PackageName, const TArray<int32>& ActorSections) const;

private:
	UWorld* MakeEmptyWorld(const FString& PackageName, UWorld* OwningWorld) const;
	/** Sets the values of the world settings. Call it after the actors were placed, because the values may refer to them. */
	void ApplyWorldValues(const ULevel& Level) const;
	void PlaceActor(ULevel& Level, int32 SectionIndex) const;
	void AddStreamingLevel(UWorld& World, const FContentSection& Section) const;
	void AddPartition(UWorld& World) const;
	void AssignActorToCell(UWorld& World, UWorldPartitionRuntimeSpatialHash& Hash, int32 SectionIndex) const;
	/** Returns the grid that holds the cells which a content bundle adds to a grid of the map. */
	static FSpatialHashStreamingGrid& FindOrAddBundleGrid(UWorldPartition& Partition, FName Bundle, const FSpatialHashStreamingGrid& MapGrid);
	FTransform ReadPlace(const FContentSection& Section) const;
	bool ReadNumbers(const FContentSection& Section, const TCHAR* Word, double (&OutNumbers)[3]) const;

	TSharedPtr<FContentFile> File;
};
