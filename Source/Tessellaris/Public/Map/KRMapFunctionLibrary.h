#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "KRMapFunctionLibrary.generated.h"

class AKRMinimapCaptureActor;

/** Where things of the world are on the map. */
UCLASS()
class TESSELLARIS_API UKRMapFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** The actor that marks the square of the map, or null. */
	UFUNCTION( BlueprintPure, Category = "Map", meta=(WorldContext="worldContext") )
	static AKRMinimapCaptureActor* GetMinimapCaptureActor( const UObject* worldContext );

	/** The corners of the world with the smallest and the largest coordinates; the unit square without a map. */
	UFUNCTION( BlueprintPure, Category = "Map", meta=(WorldContext="worldContext") )
	static void GetWorldBounds( const UObject* worldContext, FVector2D& min, FVector2D& max );
};
