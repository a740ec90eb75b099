/*
 * Builds small power circuits for tests out of poles and wires. A source is a plain pole whose
 * first connection gets a power info of its own, and a load is a source of 0 that is then told
 * what to consume, so both pass through SpawnPole and GetSocket.
 */
#include "PowerGrid.h"

#include "Buildings.h"

UKRPowerConnectionComponent* GetSocket(const AActor* Building, int32 Index)
{
	const TInlineComponentArray<UKRPowerConnectionComponent*> Sockets(Building);
	checkf(Sockets.IsValidIndex(Index), TEXT("%s has no power connection %d."), *Building->GetName(), Index);
	return Sockets[Index];
}

AKRBuildableWire* Wire(UKRCircuitConnectionComponent* First, UKRCircuitConnectionComponent* Second)
{
	// For ends at X 0 and 800 the wire stands at 400.
	const FVector Middle = (First->GetComponentLocation() + Second->GetComponentLocation()) / 2.0;
	// Unlike check, verify still evaluates its expression in builds without checks, so the wire is
	// connected there too.
	return SpawnBuilding<AKRBuildableWire>(
		First->GetWorld(), TEXT("Power/Build_TinWire"), Middle, [First, Second](AKRBuildableWire& NewWire) { verify(NewWire.Connect(First, Second)); });
}

AKRBuildablePowerPole* SpawnPole(UWorld* World, const FVector& Location)
{
	return SpawnBuilding<AKRBuildablePowerPole>(World, TEXT("Power/Build_Mast"), Location);
}

AKRBuildablePowerPole* SpawnPowerSource(UWorld* World, const FVector& Location, float Production)
{
	AKRBuildablePowerPole* const Pole = SpawnPole(World, Location);
	UKRPowerInfoComponent* const Info = NewObject<UKRPowerInfoComponent>(Pole);
	Info->SetIsReplicated(false);
	Info->RegisterComponent();
	Info->SetBaseProduction(Production);
	GetSocket(Pole)->SetPowerInfo(Info);
	return Pole;
}

AKRBuildablePowerPole* SpawnPowerLoad(UWorld* World, const FVector& Location, float Consumption)
{
	AKRBuildablePowerPole* const Pole = SpawnPowerSource(World, Location, 0.f);
	GetPowerInfo(Pole)->SetTargetConsumption(Consumption);
	GetPowerInfo(Pole)->SetMaximumTargetConsumption(Consumption);
	return Pole;
}
