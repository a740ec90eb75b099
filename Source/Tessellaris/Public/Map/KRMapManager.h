#pragma once

#include "KRSubsystem.h"
#include "Map/KRMapMarker.h"
#include "KRMapManager.generated.h"

class AKRPlayerState;
class UKRActorRepresentation;

/** Keeps the map: its fog of war and its markers. */
UCLASS()
class TESSELLARIS_API AKRMapManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRMapManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRMapManager* Get( const UObject* worldContext );

	/** Adds a marker that has no ID yet. Returns whether it was added, and the stored copy. */
	// TODO(Map): the marker slots. Until they exist, every marker is refused.
	UFUNCTION( BlueprintCallable, Category = "Map" )
	bool AddNewMapMarker( const FMapMarker& mapMarker, FMapMarker& out_NewMapMarker ) { return false; }

	/** Makes the record the player's highlight. Null clears the highlight. */
	// TODO(Map): keeping the highlights. Until then, nothing is highlighted.
	void SetHighLightMarker( AKRPlayerState* playerState, UKRActorRepresentation* representation ) {}
	/** Returns whether a player has highlighted the record, and if so in which colour and whether it was the local player. */
	bool IsActorRepresentationHighlighted( const UKRActorRepresentation* representation, FLinearColor& out_color, bool& out_byLocalPlayer ) const
	{
		return false;
	}

	// TODO(Map): the markers in the world, which these two show, hide and stop highlighting.
	void SetMapMarkerComponentsVisible( bool isVisible ) {}
	void ClearHoveredMapMarker() {}
};
