/*
 * Gives the drone tests their map, items and shortcuts for building stations, adding drones and
 * pairing. A test first opens a map, which sets Server, then calls Build, Hatch and Pair in this
 * order, since a drone needs its station and a flight needs both ends.
 */
#pragma once

#include "Buildables/KRBuildableDroneStation.h"
#include "Drones/KRDroneMovementComponent.h"
#include "Drones/KRDroneStationInfo.h"
#include "Drones/KRDroneSubsystem.h"
#include "Drones/KRDroneVehicle.h"
#include "EngineUtils.h"
#include "FindActor.h"
#include "Machines.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"

inline UClass* Clay() { return LoadContentClass(TEXT("Items/Desc_Clay")); }
inline UClass* TinOre() { return LoadContentClass(TEXT("Items/Desc_TinOre")); }
inline UClass* Peat() { return LoadContentClass(TEXT("Generators/Desc_Peat")); }
inline UClass* Lignite() { return LoadContentClass(TEXT("Generators/Desc_Lignite")); }

/** Plays on a map with two plains, between which the world grid has a ridge. */
class FDroneFixture : public FBuildingFixture
{
protected:
	/* OpenRidge loads from this mount point, so it must exist before the first test of a suite. */
	static void SetUpTestSuite() { FPackageName::RegisterMountPoint(TEXT("/DroneTests/"), FPaths::ProjectDir() + TEXT("Tests/Drones/Content/")); }

	static inline const FVector West = FVector(-35000, 0, 0);
	static inline const FVector East = FVector(35000, 0, 0);
	/* In centimetres: the ridge reaches from -10000 to 10000 and rises 5000 above the plains. */
	static constexpr double PlainElevation = 1000, RidgeElevation = 6000, RidgeHalfWidth = 10000;

	FTestWorld& OpenRidge(const FString& Options = FString()) { return *(Server = &OpenWorld(TEXT("/DroneTests/Ridge") + Options)); }

	/** Saves, closes and loads the map. Drones and stations must be looked up again. */
	void RestartRidge()
	{
		Save(*Server);
		CloseWorld(*Server);
		/* Frees the objects of the closed world before the same map is loaded again. */
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		OpenRidge(TEXT("?loadgame=Restart"));
		/* Stations are supplied with power anew after loading. */
		for (TActorIterator<AKRBuildableDroneStation> It(*Server); It; ++It)
		{
			GivePower(*It);
		}
	}

	/** Builds a station with power and fuel. */
	AKRBuildableDroneStation* Build(const FVector& Location, int32 NumPeat = 100, double Yaw = 0)
	{
		auto* const Station = SpawnBuilding<AKRBuildableDroneStation>(
			*Server, LoadContentClass(TEXT("Drones/Build_Dovecote")), FTransform(FRotator(0, Yaw, 0), Location));
		GivePower(Station);
		/* With NumPeat at 0 the station has power but no fuel. */
		if (NumPeat > 0)
		{
			Station->GetFuelInventory()->AddStack(FInventoryStack(NumPeat, Peat()));
		}
		return Station;
	}

	/** Gives a station its drone, as a player does who builds one there. */
	AKRDroneVehicle* Hatch(AKRBuildableDroneStation* Station, const TCHAR* Package = TEXT("Drones/Vehicle_TinDove"))
	{
		auto* const Drone = CastChecked<AKRDroneVehicle>(
			Server->Get()->SpawnActor<AActor>(LoadContentClass(Package), Station->GetDroneDockingLocation(), FRotator::ZeroRotator));
		/* Spawning at the dock does not make the drone the station's own; this call does. */
		Station->SetStationDrone(Drone);
		return Drone;
	}

	/* A null To clears the pairing. */
	static void Pair(AKRBuildableDroneStation* From, AKRBuildableDroneStation* To) { From->GetInfo()->PairStation(To ? To->GetInfo() : nullptr); }
	static FString ActionOf(const AKRDroneVehicle* Drone) { return Drone->GetRunningAction() ? Drone->GetRunningAction()->GetActionDebugName() : FString(); }

	/* Null until a map is open, and replaced by RestartRidge. */
	FTestWorld* Server = nullptr;
};
