#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "MapWidgetEvents.generated.h"

class AKRPlayerController;
class UKRActorRepresentation;
class UKRMapObjectWidget;
class UKRMapWidget;

/** The bodies of the events that the map and its objects answer. The objects lie on the map's canvas "Objects". */
UCLASS()
class SAMPLECONTENT_API UMapWidgetEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Opens the window with the map, or closes it. */
	UFUNCTION()
	static void ToggleMap( AKRPlayerController* controller );

	/** Adds an object for the representation, unless the map has one. */
	UFUNCTION()
	static void AddObject( UKRMapWidget* map, UKRActorRepresentation* actorRepresentation, bool addedAfterMapOpened );
	UFUNCTION()
	static void RemoveObject( UKRMapWidget* map, UKRActorRepresentation* actorRepresentation );
	UFUNCTION()
	static void UpdateObject( UKRMapWidget* map, UKRActorRepresentation* actorRepresentation );
	/** Returns null if the map does not show the representation. */
	static UKRMapObjectWidget* FindObject( const UKRMapWidget* map, const UKRActorRepresentation* actorRepresentation );

	UFUNCTION()
	static void MoveObject( UKRMapObjectWidget* object, FVector2D normalizedLocation );
	/** Shows the representation's name and colour in the object's text block "Label". */
	UFUNCTION()
	static void ShowObject( UKRMapObjectWidget* object );
	UFUNCTION()
	static void FilterObject( UKRMapObjectWidget* object, bool visible );
	/** Tints the object with the colour of the player who has highlighted it. */
	UFUNCTION()
	static void HighlightObject( UKRMapObjectWidget* object, bool highlighted, bool isHighlightedByLocalPlayer, FLinearColor color );
};
