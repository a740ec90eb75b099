#pragma once

#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

/** One point of a path that a test lays. */
struct FPathPoint
{
	FVector Location;
	int32 Speed = 36; // In km/h.
	float WaitTime = 3.f; // Counts only at a speed of 0 or 1.
};

/** Spawns a truck with a full tank, and gives it a frame to register. */
AKRWheeledVehicle* SpawnTruck(UWorld* World, const FVector& Location, double Yaw = 0.0, const TCHAR* Package = TEXT("WheeledVehicles/Vehicle_Dray"));

/** Lays a path whose points face along it, as if a truck of this class had recorded it. It is not prepared for driving yet. */
AKRDrivingTargetList* LayPath(UWorld* World, const TArray<FPathPoint>& Points, const TCHAR* TruckPackage = TEXT("WheeledVehicles/Vehicle_Dray"));

/** Lays a round path of equally distant points. */
AKRDrivingTargetList* LayRoundPath(UWorld* World, const FVector& Center, double Radius, int32 NumPoints, int32 Speed = 36);

/** Lets a truck load the path and drive it by itself. */
void DrivePath(AKRWheeledVehicle& Truck, AKRDrivingTargetList& Path);

TArray<AKRTargetPoint*> PointsOf(const AKRDrivingTargetList& Path);
