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

	/** Returns a location's position on the map, with both axes clamped to the range from 0 to 1. The actor must not be null. */
	UFUNCTION( BlueprintPure, Category = "Map" )
	static FVector2D GetNormalizedPosition( AKRMinimapCaptureActor* minimapCaptureActor, const FVector& worldLocation );

	/** Returns the location at height 0 of a position on the map, whose axes are clamped to the range from 0 to 1. The actor must not be null. */
	UFUNCTION( BlueprintPure, Category = "Map" )
	static FVector GetWorldPosition( AKRMinimapCaptureActor* minimapCaptureActor, FVector2D normalizedLocation );
};
