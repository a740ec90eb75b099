#pragma once

#include "Buildables/KRBuildableDroneStation.h"
#include "CountItems.h"
#include "Drones/KRDroneMovementComponent.h"
#include "Drones/KRDroneStationInfo.h"
#include "Drones/KRDroneSubsystem.h"
#include "Drones/KRDroneVehicle.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "Ports.h"
#include "ValueOf.h"
#include "YardFixture.h"

inline UClass* TinOre() { return LoadContentClass(TEXT("Items/Desc_TinOre")); }
inline UClass* Peat() { return LoadContentClass(TEXT("Generators/Desc_Peat")); }
inline UClass* Lignite() { return LoadContentClass(TEXT("Generators/Desc_Lignite")); }

/** Plays on a map with two plains, between which the world grid has a ridge. */
class FDroneFixture : public FYardFixture
{
protected:
	static void SetUpTestSuite() { FPackageName::RegisterMountPoint(TEXT("/DroneTests/"), FPaths::ProjectDir() + TEXT("Tests/Drones/Drones/Content/")); }

	static inline const FVector West = FVector(-20000, 0, 0);
	static inline const FVector East = FVector(20000, 0, 0);
	static constexpr double PlainElevation = 1000, RidgeElevation = 6000, RidgeHalfWidth = 10000;

	void OpenRidge(const FString& Options = FString()) { Server = &OpenWorld(TEXT("/DroneTests/Ridge") + Options); }

	/** Saves, closes and loads the map. Drones and stations must be looked up again. */
	void RestartRidge()
	{
		Save(*Server);
		CloseWorld(*Server);
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		OpenRidge(TEXT("?loadgame=Restart"));
		for (TActorIterator<AKRBuildableDroneStation> It(*Server); It; ++It)
		{
			GivePower(*It);
		}
	}

	/** Builds a station with power and peat. */
	AKRBuildableDroneStation* Build(const FVector& Location, int32 NumPeat = 100)
	{
		auto* const Station = SpawnBuilding<AKRBuildableDroneStation>(*Server, TEXT("Drones/Build_Dovecote"), Location);
		GivePower(Station);
		Stock(Station->GetFuelInventory(), Peat(), NumPeat);
		return Station;
	}
	AKRBuildableDroneStation* StationAt(const FVector& Location) const { return FindBuildingAt<AKRBuildableDroneStation>(*Server, Location); }

	static void Stock(UKRInventoryComponent* Inventory, UClass* ItemClass, int32 Num)
	{
		if (Num > 0)
		{
			Inventory->AddStack(FInventoryStack(Num, ItemClass));
		}
	}

	/** Gives a station its drone, as a hologram does. */
	AKRDroneVehicle* Hatch(AKRBuildableDroneStation* Station, const TCHAR* Package = TEXT("Drones/Vehicle_TinDove"))
	{
		AActor* const Drone = (*Server)->SpawnActor<AActor>(LoadContentClass(Package), Station->GetDroneDockingLocation(), FRotator::ZeroRotator);
		Station->SetStationDrone(CastChecked<AKRDroneVehicle>(Drone));
		return Station->GetStationDrone();
	}

	static void Pair(AKRBuildableDroneStation* From, AKRBuildableDroneStation* To) { From->GetInfo()->PairStation(To ? To->GetInfo() : nullptr); }
	static bool IsDockedAt(const AKRDroneVehicle* Drone, const AKRBuildableDroneStation* Station)
	{
		return Drone->GetDockedStation() == Station && Drone->GetCurrentDockingState() == EDroneDockingState::DS_DOCKED;
	}

	/** Dismantles an actor as the build gun does, together with what belongs to it. The refund is lost. */
	static void Dismantle(AActor* Actor)
	{
		TArray<AActor*> Actors = { Actor };
		IKRDismantleInterface::Execute_GetChildDismantleActors(Actor, Actors);
		for (AActor* const Each : Actors)
		{
			IKRDismantleInterface::Execute_Dismantle(Each);
		}
	}

	/** Returns the energy of all fuel in the world, with that on board of the drones. */
	double GetEnergy() const
	{
		double Energy = CountItems(*Server, Peat()) * 30.0 + CountItems(*Server, Lignite()) * 400.0;
		for (TActorIterator<AKRDroneVehicle> It(*Server); It; ++It)
		{
			for (const UClass* const Fuel : { Peat(), Lignite() })
			{
				const FKRDroneFuelRuntimeData* const Data = It->GetFuelDataFromName(Fuel->GetFName());
				Energy += Data ? Data->EnergyLevel : 0.0;
			}
		}
		return Energy;
	}

	/** Describes what a drone is doing on which part of its trip, such as "Takeoff out" or "Request Docking 4 back". */
	static FString PhaseOf(const AKRDroneVehicle* Drone)
	{
		const AKRBuildableDroneStation* const Goal = Drone->GetCurrentDestinationStation();
		const bool bIsOnWayBack = Goal ? Goal == Drone->GetHomeStation() : Drone->GetDockedStation() != Drone->GetHomeStation();
		auto* const Action = const_cast<FDroneAction*>(Drone->GetRunningAction());
		FString Phase = Action ? Action->GetActionDebugName()
							   : FString::Printf(TEXT("Docked %d"), int32(Drone->GetDockedStation()->GetItemTransferringStage()));
		if (Action && Action->GetActionStaticStruct() == FDroneAction_RequestDocking::StaticStruct())
		{
			Phase += FString::Printf(TEXT(" %d"), int32(ValueOf<EDroneDockingRequestState>(Action->GetActionStaticStruct(), Action, TEXT("mCurrentState"))));
		}
		return Phase + (bIsOnWayBack ? TEXT(" back") : TEXT(" out"));
	}
};
