#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "KRMapFunctionLibrary.generated.h"

class AKRMinimapCaptureActor;

/** Functions that relate world locations to the map. */
UCLASS()
class TESSELLARIS_API UKRMapFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Returns the actor that marks the square of the world that the map shows, or null. */
	UFUNCTION( BlueprintPure, Category = "Map", meta=(WorldContext="worldContext") )
	static AKRMinimapCaptureActor* GetMinimapCaptureActor( const UObject* worldContext );

	/** Gives the corners of the world with the smallest and the largest coordinates; the unit square if there is no map. */
	UFUNCTION( BlueprintPure, Category = "Map", meta=(WorldContext="worldContext") )
	static void GetWorldBounds( const UObject* worldContext, FVector2D& min, FVector2D& max );

	// The actor must not be null for these four. They ignore its rotation: the map's X and Y are the world's.

	/** Returns a location's position on a map that is mapResolution units wide. Both axes are clamped to the map. */
	UFUNCTION( BlueprintPure, Category = "Map" )
	static FVector2D GetMapPosition( AKRMinimapCaptureActor* minimapCaptureActor, const FVector& worldLocation, float mapResolution );
	/** Returns a location's position on the map, with both axes clamped to the range from 0 to 1. */
	UFUNCTION( BlueprintPure, Category = "Map" )
	static FVector2D GetNormalizedPosition( AKRMinimapCaptureActor* minimapCaptureActor, const FVector& worldLocation );

	/** Returns the location at height 0 of a position on the map, whose axes are clamped to the range from 0 to 1. */
	UFUNCTION( BlueprintPure, Category = "Map" )
	static FVector GetWorldPosition( AKRMinimapCaptureActor* minimapCaptureActor, FVector2D normalizedLocation );
	/** Returns how long a distance in the world is on a map that is mapResolution units wide; at most the width of the map. */
	UFUNCTION( BlueprintPure, Category = "Map" )
	static float GetMapDistance( AKRMinimapCaptureActor* minimapCaptureActor, float worldDistance, float mapResolution );
};
