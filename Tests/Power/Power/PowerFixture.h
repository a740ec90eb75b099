#pragma once

#include "Buildables/KRBuildablePriorityPowerSwitch.h"
#include "Buildings.h"
#include "Power/KRCircuitSubsystem.h"
#include "PowerGrid.h"

/** Builds a grid in one server world, each building at a place of its own. */
class FPowerFixture : public FBuildingFixture
{
protected:
	FVector NextPlace() { return FVector(500.0 * ++NumPlaces, 0.0, 0.0); }
	AKRCircuitSubsystem* Circuits() const { return AKRCircuitSubsystem::Get(World->Get()); }

	AKRBuildablePowerPole* Pole() { return SpawnPole(*World, NextPlace()); }
	AKRBuildablePowerPole* Source(float Production) { return SpawnPowerSource(*World, NextPlace(), Production); }
	AKRBuildablePowerPole* Load(float Consumption) { return SpawnPowerLoad(*World, NextPlace(), Consumption); }
	template<class T> T* Build(const TCHAR* Name) { return SpawnBuilding<T>(*World, *(FString(TEXT("Power/Build_")) + Name), NextPlace()); }

	/** Builds a priority switch that is on, between two buildings. */
	AKRBuildablePriorityPowerSwitch* SwitchBetween(const AActor* First, const AActor* Second, int32 Priority = 0)
	{
		auto* const Switch = Build<AKRBuildablePriorityPowerSwitch>(TEXT("LoadShedder"));
		Wire(GetSocket(First), Switch->GetConnection0());
		Wire(Switch->GetConnection1(), GetSocket(Second));
		Switch->SetPriority(Priority);
		Switch->SetSwitchOn(true);
		return Switch;
	}

	FTestWorld* World = &Open();
	int32 NumPlaces = 0;
};
