#pragma once

#include "Buildables/KRBuildableRailroadStation.h"
#include "Buildings.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "Tracks.h"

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
