#pragma once

#include "Buildables/KRBuildablePowerPole.h"
#include "Railroad/KRFreightWagon.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRLocomotiveMovementComponent.h"
#include "Railroad/KRTrain.h"
#include "Tracks.h"

/** Sets a vehicle on a track as its hologram would. With a parent, the vehicle is coupled to it where the two face each other. */
AKRRailroadVehicle* PlaceRailroadVehicle(const FRailroadTrackPosition& Position, const TCHAR* Package, AKRRailroadVehicle* Parent = nullptr);

/**
 * Sets a train on a track, with the centre of its first vehicle at the position, and the others behind it.
 *
 *   D  an engine            H  a wagon            d h  the same, but facing backwards
 */
AKRTrain* PlaceTrain(const FRailroadTrackPosition& Position, const FString& Drawing);
inline AKRTrain* PlaceTrain(AKRBuildableRailroadTrack* Track, float Offset, const FString& Drawing, float Forward = 1.f)
{
	return PlaceTrain(FRailroadTrackPosition(Track, Offset, Forward), Drawing);
}

/** Draws the vehicles of a train in the same way. */
FString DrawTrain(const AKRTrain* Train);

/** Returns a vehicle by its place in the train. */
inline AKRRailroadVehicle* GetVehicle(const AKRTrain* Train, int32 Index) { return Train->GetConsist().Vehicles[Index]; }
inline AKRLocomotive* GetLocomotive(const AKRTrain* Train, int32 Index = 0) { return CastChecked<AKRLocomotive>(GetVehicle(Train, Index)); }
inline float GetVelocity(const AKRTrain* Train) { return Train->GetSimulationData().Velocity; }

/** Gives a track's graph more power than any train needs. Returns the source, which a save does not keep. */
AKRBuildablePowerPole* PowerTracks(AKRBuildableRailroadTrack* Track);
