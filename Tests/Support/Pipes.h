#pragma once

#include "Buildables/KRBuildablePipeline.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Pipes/KRPipeNetwork.h"
#include "Pipes/KRPipeSubsystem.h"

/** The pipelines of the sample game, with flow limits of 5 and 10. */
inline constexpr const TCHAR* SlowPipe = TEXT("Pipes/Build_PipeClay");
inline constexpr const TCHAR* FastPipe = TEXT("Pipes/Build_PipeTin");

/** Spawns a straight pipeline as a hologram would: it is linked to the two connections, either of which may be null, before it begins play. */
AKRBuildablePipeline* SpawnPipe(UWorld* World, const FVector& From, const FVector& To, UKRPipeConnectionComponent* Before = nullptr,
	UKRPipeConnectionComponent* After = nullptr, const TCHAR* Package = FastPipe);
/** Spawns a pipeline from one connection to another. */
AKRBuildablePipeline* LinkByPipe(UKRPipeConnectionComponent* From, UKRPipeConnectionComponent* To, const TCHAR* Package = FastPipe);

/** Spawn a building that pushes the fluid without end, and one that swallows any fluid. Both return its port, which lies at the location. */
UKRPipeConnectionComponent* SpawnFluidSource(UWorld* World, const FVector& Location, UClass* Fluid);
UKRPipeConnectionComponent* SpawnFluidSink(UWorld* World, const FVector& Location);

/** Returns the network of a pipeline, attachment, tank or machine port, or null. */
AKRPipeNetwork* GetPipeNetwork(UObject* Integrant);
