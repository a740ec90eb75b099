#pragma once

#include "Buildables/KRBuildableRailroadStation.h"
#include "Buildings.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "Trains.h"

/** Builds a station of the sample game on a track. Trains that run towards the end of the track's spline call there. */
inline AKRBuildableRailroadStation* PlaceStation(AKRBuildableRailroadTrack* Track, const TCHAR* Name = nullptr)
{
	FVector Middle, Direction;
	Track->GetWorldLocationAndDirectionAtDistance(Track->GetLength() / 2.f, Middle, Direction);
	auto* const Station = SpawnBuilding<AKRBuildableRailroadStation>(
		Track->GetWorld(), TEXT("Railroad/Build_Halt"), Middle, [Track](AKRBuildableRailroadStation& Unfinished) { Unfinished.AssignRailroadTrack(Track); });
	if (Name)
	{
		Station->GetStationIdentifier()->SetStationName(FText::FromString(Name));
	}
	return Station;
}

/** Gives a train a time table with these stations, and lets it drive by itself. */
inline void Schedule(AKRTrain* Train, const TArray<AKRBuildableRailroadStation*>& Stations)
{
	TArray<FTimeTableStop> Stops;
	for (const AKRBuildableRailroadStation* const Station : Stations)
	{
		Stops.AddDefaulted_GetRef().Station = Station->GetStationIdentifier();
	}
	Train->NewTimeTable()->SetStops(Stops);
	Train->SetSelfDrivingEnabled(true);
}

/** Returns the name of the station that a train stands at or runs into, or nothing. */
inline FString GetStationAhead(const AKRTrain* Train)
{
	const UKRRailroadTrackConnectionComponent* const Ahead = Train->GetFirstVehicle()->GetTrackPosition().GetForwardConnection();
	return Ahead && Ahead->GetStation() ? Ahead->GetStation()->GetStationIdentifier()->GetStationName().ToString() : FString();
}
