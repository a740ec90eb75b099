/*
 * Turns a map marker into a representation that the map and compass can draw. Init copies the
 * marker and derives color, text, icon and material from it; the getters then answer from that
 * copy and from the highlight state. Init therefore has to run before the getters are of use, and
 * again after the marker data changes.
 */
#include "Representation/KRMapMarkerRepresentation.h"

#include "Engine/Texture2D.h"
#include "Map/KRHighlightedMarker.h"
#include "Engine/Texture2D.h"
#include "Map/KRIconDatabaseSubsystem.h"
#include "Materials/MaterialInterface.h"
#include "Representation/KRCompassMaterialSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMapMarkerRepresentation )

UKRMapMarkerRepresentation::UKRMapMarkerRepresentation()
{
	mIsLocal = true;
	mIsStatic = true;
	mShouldShowOnMap = true;
}

void UKRMapMarkerRepresentation::Init( const FMapMarker& mapMarker )
{
	mMapMarker = mapMarker;
	mActorLocation = mapMarker.Location;
	mRepresentationColor = mapMarker.Color;
	mRepresentationText = FText::FromString( mapMarker.Name );
	if( const AKRIconDatabaseSubsystem* const Icons = AKRIconDatabaseSubsystem::Get( GetWorld() ) )
	{
		// An icon that is no UTexture2D becomes null through the cast. Without the icon subsystem
		// the texture keeps its former value.
		mRepresentationTexture = Cast<UTexture2D>( Icons->GetIconTextureFromIconID( mapMarker.IconID ) );
	}
	mRepresentationType = mapMarker.MapMarkerType;

	const UKRCompassMaterialSettings* const Settings = GetDefault<UKRCompassMaterialSettings>();
	// Types other than a stamp take the marker material.
	const bool IsStamp = mRepresentationType == ERepresentationType::RT_Stamp;
	mRepresentationCompassMaterial = ( IsStamp ? Settings->mStampMaterial : Settings->mMarkerMaterial ).LoadSynchronous();
}

// A stamp is off the compass until it is highlighted; a map marker passes here regardless and is
// limited by its view distance.
bool UKRMapMarkerRepresentation::GetShouldShowInCompass() const { return mMapMarker.MapMarkerType == ERepresentationType::RT_MapMarker || IsHighlighted(); }

ECompassViewDistance UKRMapMarkerRepresentation::GetCompassViewDistance() const
{
	switch( mRepresentationType )
	{
	// Highlighting overrides the distance chosen for the marker: one set to CVD_Off shows as
	// CVD_Always while highlighted.
	case ERepresentationType::RT_MapMarker: return IsHighlighted() ? ECompassViewDistance::CVD_Always : mMapMarker.CompassViewDistance;
	case ERepresentationType::RT_Stamp: return IsHighlighted() ? ECompassViewDistance::CVD_Always : ECompassViewDistance::CVD_Off;
	default: return ECompassViewDistance::CVD_Off;
	}
}

float UKRMapMarkerRepresentation::GetScaleOnMap() const { return mRepresentationType == ERepresentationType::RT_MapMarker ? mMapMarker.Scale : 1.f; }

UKRHighlightedMarker* UKRMapMarkerRepresentation::CreateHighlightedMarker( UObject* outer )
{
	UKRHighlightedMarker_MapMarker* const Marker = NewObject<UKRHighlightedMarker_MapMarker>( outer );
	// The highlighted marker gets the data held now, so a later Init does not reach it.
	Marker->mMapMarker = mMapMarker;
	return Marker;
}
