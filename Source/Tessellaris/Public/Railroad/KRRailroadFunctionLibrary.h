#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "Railroad/KRRailroadTrackPosition.h"
#include "KRRailroadFunctionLibrary.generated.h"

struct FRailroadPath;

/** Lets content read track positions, and draws tracks for debugging. */
UCLASS()
class TESSELLARIS_API UKRRailroadFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Track Position" )
	static bool IsValid( const FRailroadTrackPosition& position ) { return position.IsValid(); }

	/** Returns null if the track is gone. */
	UFUNCTION( BlueprintPure, Category = "Track Position" )
	static AKRBuildableRailroadTrack* GetTrack( const FRailroadTrackPosition& position ) { return position.GetTrack(); }

	/** Gives the point and the direction that the position faces. Both are zero if the track is gone. */
	UFUNCTION( BlueprintPure, Category = "Track Position" )
	static void GetWorldLocationAndDirection( const FRailroadTrackPosition& position, FVector& out_location, FVector& out_direction )
	{
		position.GetWorldLocationAndDirection( out_location, out_direction );
	}

	/** Draws an arrow at the position, in its direction. */
	UFUNCTION( BlueprintCallable, Category = "Track Position|Debug" )
	static void DrawDebugTrackPosition( const FRailroadTrackPosition& position, FColor color, bool isPersistentLines = false );

	/** Draws a line along the track between two offsets. */
	static void DrawDebugTrack(
		const AKRBuildableRailroadTrack* track, float startOffset, float endOffset, FColor color, float thickness, bool isPersistentLines = false );
	/** Draws the line in two colours that take turns. */
	static void DrawDebugTrackStriped( const AKRBuildableRailroadTrack* track, float startOffset, float endOffset, FColor firstColor, FColor secondColor,
		float thickness, bool isPersistentLines = false );
	/** Draws the tracks of a path, which may be null. */
	static void DrawDebugRailroadPath(
		const TSharedPtr<FRailroadPath>& path, FColor firstColor, FColor secondColor, float thickness, bool isPersistentLines = false );
};
