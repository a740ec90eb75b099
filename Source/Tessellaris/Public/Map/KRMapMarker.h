#pragma once

#include "Engine/NetSerialization.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "KRMapMarker.generated.h"

/** A named marker or a stamp that a player has placed on the map. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FMapMarker
{
	GENERATED_BODY()

	/** The ID of a free slot, and of a marker that has not been added yet. */
	static constexpr uint8 InvalidID = 255;

	bool IsValid() const { return MarkerID != InvalidID; }
	/** Compares the IDs only. A marker without an ID equals nothing, not even itself. */
	bool operator==( const FMapMarker& other ) const { return IsValid() && MarkerID == other.MarkerID; }

	/** The index of the marker's slot in the map manager. */
	UPROPERTY( SaveGame )
	uint8 MarkerID = InvalidID;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Map" )
	FVector_NetQuantize Location;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Map" )
	FString Name;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Map" )
	FString CategoryName;

	/** RT_MapMarker for a named marker, RT_Stamp for a stamp. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Map" )
	ERepresentationType MapMarkerType = ERepresentationType::RT_Default;

	/** An icon of the icon database, or -1 for none. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Map" )
	int32 IconID = 0;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Map" )
	FLinearColor Color = FLinearColor::Black;

	/** The scale of the icon on the map. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Map" )
	float Scale = 1.f;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Map" )
	ECompassViewDistance CompassViewDistance = ECompassViewDistance::CVD_Off;

	/** True on the machine that added the marker. It is neither saved nor sent. */
	TOptional<bool> AddedAsNew = false;
};
