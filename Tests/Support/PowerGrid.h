#pragma once

#include "Buildables/KRBuildablePowerPole.h"
#include "Buildables/KRBuildableWire.h"
#include "Power/KRPowerCircuit.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"

/** Returns the building's power connection with this index, in the order of its components. The connection must exist. */
UKRPowerConnectionComponent* GetSocket(const AActor* Building, int32 Index = 0);
/** Returns the power info behind the building's first power connection, or null. */
inline UKRPowerInfoComponent* GetPowerInfo(const AActor* Building) { return GetSocket(Building)->GetPowerInfo(); }

/** Builds a wire between two connections, however long it is and however many they have already. Destroy it to cut it. */
AKRBuildableWire* Wire(UKRCircuitConnectionComponent* First, UKRCircuitConnectionComponent* Second);
/** Builds a wire between the first power connections of two buildings. */
inline AKRBuildableWire* Wire(const AActor* First, const AActor* Second) { return Wire(GetSocket(First), GetSocket(Second)); }

AKRBuildablePowerPole* SpawnPole(UWorld* World, const FVector& Location);

/** Spawns a pole that produces or draws this many megawatts. GetPowerInfo changes them. After a load it is a plain pole. */
AKRBuildablePowerPole* SpawnPowerSource(UWorld* World, const FVector& Location, float Production);
AKRBuildablePowerPole* SpawnPowerLoad(UWorld* World, const FVector& Location, float Consumption);
