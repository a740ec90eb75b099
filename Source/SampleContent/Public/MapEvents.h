#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "MapEvents.generated.h"

class AKRAttentionPingActor;
class AKRBeacon;
class AKRBuildableRadarTower;
class AKRBuildableSpaceElevator;
class AKRCrate;
class AKRObjectScanner;
class AKRResourceScanner;
struct FNodeClusterData;

/** The bodies of the events that the things on the map and the compass answer. */
UCLASS()
class SAMPLECONTENT_API UMapEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Returns red for the belongings of a dead player, and brown for all other crates. */
	UFUNCTION()
	static FLinearColor GetCrateColor( AKRCrate* crate );
	UFUNCTION()
	static FLinearColor GetSkyHoistColor( AKRBuildableSpaceElevator* hoist ) { return FLinearColor( 0.2f, 0.6f, 1.f ); }

	/** Plays the ping's chime at its place. */
	UFUNCTION()
	static void Chime( AKRAttentionPingActor* ping );

	UFUNCTION()
	static FLinearColor GetWaypostColor( AKRBeacon* waypost ) { return FLinearColor::Yellow; }
	UFUNCTION()
	static FText GetWaypostText( AKRBeacon* waypost ) { return NSLOCTEXT( "Representation", "Waypost", "Waypost" ); }
	UFUNCTION()
	static ECompassViewDistance GetWaypostViewDistance( AKRBeacon* waypost ) { return ECompassViewDistance::CVD_Far; }

	UFUNCTION()
	static float GetSpireHeight( AKRBuildableRadarTower* spire ) { return 2400.f; }
	UFUNCTION()
	static FText GetSpireText( AKRBuildableRadarTower* spire ) { return NSLOCTEXT( "Map", "WatchSpire", "Watch Spire" ); }
	UFUNCTION()
	static FLinearColor GetSpireColor( AKRBuildableRadarTower* spire ) { return FLinearColor( 0.3f, 0.8f, 0.4f ); }

	UFUNCTION()
	static void RingBell( AKRObjectScanner* bell );

	/** Selects the resource that follows in the list of those that can be scanned for. Returns whether there is any. */
	UFUNCTION()
	static bool SelectNextResource( AKRResourceScanner* whistle );
	/** Marks the clusters on the player's compass. */
	UFUNCTION()
	static void ShowClusters( AKRResourceScanner* whistle, const TArray<FNodeClusterData>& clusters );
	UFUNCTION()
	static void BlowWhistle( AKRResourceScanner* whistle );
};
