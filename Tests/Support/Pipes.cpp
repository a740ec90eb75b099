/*
 * Spawns pipelines and the buildings at their ends, and looks up the network that a part belongs
 * to. Ports returned by the source and sink functions can be passed to LinkByPipe, which takes the
 * ends of the pipe from their locations and leaves the spawning to SpawnPipe.
 */
#include "Pipes.h"

#include "Belts.h"
#include "Buildings.h"
#include "Inventory/KRInventoryComponent.h"

AKRBuildablePipeline* SpawnPipe(
	UWorld* World, const FVector& From, const FVector& To, UKRPipeConnectionComponent* Before, UKRPipeConnectionComponent* After, const TCHAR* Package)
{
	// The spline is relative to the actor, which stands at From, hence the difference: from (100,
	// 0, 0) to (500, 0, 0) it is 400 long.
	return SpawnBuilding<AKRBuildablePipeline>(World, Package, From,
		[&](AKRBuildablePipeline& Pipe)
		{
			*Pipe.GetMutableSplinePointData() = MakeStraightSpline(To - From);
			if (Before)
			{
				Pipe.GetConnection0()->SetConnection(Before);
			}
			if (After)
			{
				Pipe.GetConnection1()->SetConnection(After);
			}
		});
}

AKRBuildablePipeline* LinkByPipe(UKRPipeConnectionComponent* From, UKRPipeConnectionComponent* To, const TCHAR* Package)
{
	return SpawnPipe(From->GetWorld(), From->GetComponentLocation(), To->GetComponentLocation(), From, To, Package);
}

UKRPipeConnectionComponent* SpawnFluidSource(UWorld* World, const FVector& Location, UClass* Fluid)
{
	AKRBuildable* Spring = SpawnBuilding(World, TEXT("/Tests/Pipes/Build_Spring"), Location);
	// This stack is the only place where the kind of fluid is given.
	Spring->FindComponentByClass<UKRInventoryComponent>()->AddStackToIndex(0, FInventoryStack(1, Fluid));
	return Spring->FindComponentByClass<UKRPipeConnectionComponent>();
}

UKRPipeConnectionComponent* SpawnFluidSink(UWorld* World, const FVector& Location)
{
	return SpawnBuilding(World, TEXT("/Tests/Pipes/Build_Soakaway"), Location)->FindComponentByClass<UKRPipeConnectionComponent>();
}

AKRPipeNetwork* GetPipeNetwork(UObject* Integrant)
{
	// The integrant has to implement the fluid interface, and also leads to the subsystem.
	return AKRPipeSubsystem::GetPipeSubsystem(Integrant)->FindPipeNetwork(Cast<IKRFluidIntegrantInterface>(Integrant)->GetIntegrantNetworkID());
}
