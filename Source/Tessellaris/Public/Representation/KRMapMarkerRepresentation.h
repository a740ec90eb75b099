#pragma once

#include "Map/KRMapMarker.h"
#include "Representation/KRActorRepresentation.h"
#include "KRMapMarkerRepresentation.generated.h"

/** The representation of a named marker or a stamp. Each machine makes its own. */
UCLASS()
class TESSELLARIS_API UKRMapMarkerRepresentation : public UKRActorRepresentation
{
	GENERATED_BODY()

public:
	UKRMapMarkerRepresentation();

	/** Makes the representation show the marker. Call it again when the marker has changed. */
	void Init( const FMapMarker& mapMarker );
	UFUNCTION( BlueprintPure, Category = "Representation" )
	FMapMarker GetMapMarker() const { return mMapMarker; }

	FVector GetActorLocation() const override { return mMapMarker.Location; }
	/** A stamp is on the compass only while it is highlighted. */
	bool GetShouldShowInCompass() const override;
	ECompassViewDistance GetCompassViewDistance() const override;
	float GetScaleOnMap() const override;
	bool CanBeHighlighted() const override { return true; }
	UKRHighlightedMarker* CreateHighlightedMarker( UObject* outer ) override;

private:
	UPROPERTY()
	FMapMarker mMapMarker;
};
