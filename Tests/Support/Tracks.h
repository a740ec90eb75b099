#pragma once

#include "Buildables/KRBuildableRailroadSignal.h"
#include "Buildables/KRBuildableRailroadSwitchControl.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"

/**
 * These lay tracks of the sample game as a hologram would: an end is joined, before the track begins play, to every end that lies at the same place and
 * faces it. So tracks that leave one point in the same direction form a switch. Its branches are sorted on the next tick.
 */
AKRBuildableRailroadTrack* LayTrack(UWorld* World, const FVector& From, const FVector& To);
/** Lays a curve that leaves From in one direction, and arrives at To in another. */
AKRBuildableRailroadTrack* LayCurve(UWorld* World, const FVector& From, const FVector& LeaveDirection, const FVector& To, const FVector& ArriveDirection);
/** Lays a track along points, which are relative to the location. */
AKRBuildableRailroadTrack* LayTrackAlong(UWorld* World, const FVector& Location, const TArray<FSplinePointData>& Points);
/** Lays a straight track from each point to the next. */
TArray<AKRBuildableRailroadTrack*> LayLine(UWorld* World, const TArray<FVector>& Points);

/** Places a lever that controls the switch at the end of a track. */
AKRBuildableRailroadSwitchControl* PlaceLever(UKRRailroadTrackConnectionComponent* End);

/** Lists what a machine knows of the signals and of the blocks of the tracks. */
TArray<FString> DescribeRailroad(UWorld* World);

/** Places a signal of the sample game that trains meet when they leave a track through an end. */
AKRBuildableRailroadSignal* PlaceSignal(UKRRailroadTrackConnectionComponent* End, const TCHAR* Package = TEXT("Railroad/Build_GuardLamp"));
