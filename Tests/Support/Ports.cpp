/*
 * Finds the conveyor ports of buildings, links them, and switches the power of a building on or
 * off. Ports are picked from a sorted list of one direction, either by index or as the first that
 * is free. Whatever cannot be found or linked stops the test at a check, so callers need not test
 * for null.
 */
#include "Ports.h"

#include "Buildables/KRBuildableConveyorBase.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Power/KRPowerInfoComponent.h"

namespace
{
	using FPortList = TInlineComponentArray<UKRFactoryConnectionComponent*>;

	void GetSortedPorts(const AActor* Building, EFactoryConnectionDirection Direction, FPortList& OutPorts)
	{
		Building->GetComponents(OutPorts);
		OutPorts.RemoveAll([Direction](const UKRFactoryConnectionComponent* Port) { return Port->GetDirection() != Direction; });
		// Sorting makes an index mean the same port on each call, whatever order the components
		// come in.
		UKRFactoryConnectionComponent::SortComponentList(OutPorts);
	}

	UKRFactoryConnectionComponent* GetPortByIndex(const AActor* Building, EFactoryConnectionDirection Direction, int32 Index)
	{
		FPortList Ports;
		GetSortedPorts(Building, Direction, Ports);
		checkf(Ports.IsValidIndex(Index), TEXT("%s has no port %d of that direction."), *Building->GetName(), Index);
		return Ports[Index];
	}

	UKRFactoryConnectionComponent* GetFirstFreePort(const AActor* Building, EFactoryConnectionDirection Direction)
	{
		FPortList Ports;
		GetSortedPorts(Building, Direction, Ports);
		// Removal keeps the sorted order. Once output 0 is linked, the next LinkBuildings from the
		// same building therefore takes output 1.
		Ports.RemoveAll([](const UKRFactoryConnectionComponent* Port) { return Port->IsConnected(); });
		checkf(!Ports.IsEmpty(), TEXT("%s has no free port of that direction."), *Building->GetName());
		return Ports[0];
	}
}

UKRFactoryConnectionComponent* GetInput(const AActor* Building, int32 Index) { return GetPortByIndex(Building, EFactoryConnectionDirection::FCD_INPUT, Index); }
UKRFactoryConnectionComponent* GetOutput(const AActor* Building, int32 Index)
{
	return GetPortByIndex(Building, EFactoryConnectionDirection::FCD_OUTPUT, Index);
}

void LinkPorts(UKRFactoryConnectionComponent* Output, UKRFactoryConnectionComponent* Input)
{
	Output->SetConnection(Input);
	// SetConnection returns nothing that is looked at here, so the link is read back to notice a
	// refusal.
	checkf(Output->GetConnection() == Input, TEXT("%s refused the link."), *Output->GetFullName());

	AKRBuildableSubsystem* Subsystem = AKRBuildableSubsystem::Get(Output);
	AKRBuildableConveyorBase* Downstream = Subsystem->GetConnectedConveyorBelt(Input);
	// If there is a conveyor at both ports, the downstream one is registered anew. This has to
	// follow SetConnection, so that the subsystem adds it with the link already in place.
	if (Downstream && Subsystem->GetConnectedConveyorBelt(Output))
	{
		Subsystem->RemoveConveyor(Downstream);
		Subsystem->AddConveyor(Downstream);
	}
}

void LinkBuildings(const AActor* From, const AActor* To)
{
	LinkPorts(GetFirstFreePort(From, EFactoryConnectionDirection::FCD_OUTPUT), GetFirstFreePort(To, EFactoryConnectionDirection::FCD_INPUT));
}

void GivePower(const AActor* Building, bool bHasPower)
{
	UKRPowerInfoComponent* Info = Building->FindComponentByClass<UKRPowerInfoComponent>();
	checkf(Info, TEXT("%s has no power info."), *Building->GetName());
	// A building gets all the power it asks for or none: with a target of 30, it is given 30 or 0.
	Info->UpdateSimulationData(0.f, bHasPower ? Info->GetTargetConsumption() : 0.f, false, bHasPower, 0.f);
}
