#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"

class AKRBuildableDroneStation;
class AKRBuildableTrainPlatform;
class AKRDroneVehicle;
class AKRTrain;
class AKRWheeledVehicle;
class UKRItemDescriptor;
class UKRRailroadTrackConnectionComponent;
class UKRRecipe;
class UWorld;

/** Builds railroads, vehicles and their paths by recipe, as SampleConstruction builds machines. Server only. */
namespace SampleTransport
{
	/** Builds a platform or a station with its track. */
	SAMPLECONTENT_API AKRBuildableTrainPlatform& BuildPlatform(
		UWorld& world, TSubclassOf<UKRRecipe> recipe, TSubclassOf<UKRRecipe> trackRecipe, const FTransform& transform );
	/** Builds a platform right behind a station or another platform, so that it belongs to the same row. */
	SAMPLECONTENT_API AKRBuildableTrainPlatform& BuildPlatformBehind(
		AKRBuildableTrainPlatform& ahead, TSubclassOf<UKRRecipe> recipe, TSubclassOf<UKRRecipe> trackRecipe );

	/**
	 * Lays a line from the end of a track through the corners, which become curves, and on to the end of another track. Without that, the line ends at the
	 * last corner. Returns the two ends of the line: the one that is joined to "from", and the far one.
	 */
	SAMPLECONTENT_API TPair<UKRRailroadTrackConnectionComponent*, UKRRailroadTrackConnectionComponent*> BuildTracks(
		TSubclassOf<UKRRecipe> recipe, UKRRailroadTrackConnectionComponent& from, const TArray<FVector>& corners, UKRRailroadTrackConnectionComponent* to );
	/** Places a signal for the trains that leave a track through this end. */
	SAMPLECONTENT_API void BuildSignal( TSubclassOf<UKRRecipe> recipe, UKRRailroadTrackConnectionComponent& guarded );

	/** Sets a train on a platform, with its first vehicle in the middle of it and the others coupled behind. */
	SAMPLECONTENT_API AKRTrain& BuildTrain( const TArray<TSubclassOf<UKRRecipe>>& recipes, const AKRBuildableTrainPlatform& platform );

	/** Builds a truck at the first corner, and lets it drive the loop through all corners for ever, as if a player had recorded it. The speed is in km/h. */
	SAMPLECONTENT_API AKRWheeledVehicle& BuildTruck(
		UWorld& world, TSubclassOf<UKRRecipe> recipe, TSubclassOf<UKRItemDescriptor> fuel, const TArray<FVector>& corners, int32 speed );

	/** Builds the drone of a station, and lets it fly to another one. */
	SAMPLECONTENT_API AKRDroneVehicle& BuildDrone( TSubclassOf<UKRRecipe> recipe, AKRBuildableDroneStation& home, AKRBuildableDroneStation& destination );
}
