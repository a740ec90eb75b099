#pragma once

#include "Buildings.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRTrain.h"
#include "Stations.h"

/** Plays with trains of the sample game. */
class FTrainYard : public FBuildingFixture
{
public:
	static constexpr const TCHAR* LocomotivePackage = TEXT("/Tests/Engine");

	/** Puts a vehicle on a track, at a distance from its start, facing the end of its spline with 1 and the start with -1. */
	template<class T> T* PutVehicle(AKRBuildableRailroadTrack* Track, float Offset, float Forward, const TCHAR* Package = LocomotivePackage)
	{
		const FRailroadTrackPosition Position(Track, Offset, Forward);
		FVector Location, Direction;
		Position.GetWorldLocationAndDirection(Location, Direction);
		const FTransform Transform(Direction.Rotation(), Location);
		T* const Vehicle = World->SpawnActorDeferred<T>(LoadContentClass(Package), Transform);
		Vehicle->SetTrackPosition(Position);
		Vehicle->FinishSpawning(Transform);
		return Vehicle;
	}

	/** Gives a train a time table with these stations, and lets it drive by itself. */
	static void Schedule(AKRTrain* Train, const TArray<AKRBuildableRailroadStation*>& Stations)
	{
		TArray<FTimeTableStop> Stops;
		for (const AKRBuildableRailroadStation* const Station : Stations)
		{
			Stops.AddDefaulted_GetRef().Station = Station->GetStationIdentifier();
		}
		Train->NewTimeTable()->SetStops(Stops);
		Train->SetSelfDrivingEnabled(true);
	}

	FTestWorld& World = Open();
};
