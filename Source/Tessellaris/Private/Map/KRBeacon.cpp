/*
 * Replaces a beacon with a map marker that has its place, colour, name and view distance, as soon
 * as the beacon begins play on the server.
 */
#include "Map/KRBeacon.h"

#include "Engine/Texture2D.h"
#include "KRLogCategories.h"
#include "Map/KRMapCompassSettings.h"
#include "Map/KRMapManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBeacon )

void AKRBeacon::BeginPlay()
{
	Super::BeginPlay();
	AKRMapManager* const MapManager = HasAuthority() ? AKRMapManager::Get( GetWorld() ) : nullptr;
	// Clients stop here and leave the beacon to the server.
	if( !MapManager )
	{
		return;
	}

	FMapMarker Marker;
	Marker.Location = GetActorLocation();
	Marker.Color = GetRepresentationColor();
	Marker.Name = GetRepresentationText().ToString();
	Marker.CompassViewDistance = GetCompassViewDistance();
	Marker.IconID = GetDefault<UKRMapCompassSettings>()->mMigratedBeaconIconID;
	Marker.MapMarkerType = ERepresentationType::RT_MapMarker;

	UE_LOG( LogMapManager, Verbose, TEXT( "Trying to migrate beacon to map marker" ) );
	FMapMarker AddedMarker;
	// If the manager refuses the marker, the beacon stays in the world.
	if( MapManager->AddNewMapMarker( Marker, AddedMarker ) )
	{
		Destroy();
	}
}
