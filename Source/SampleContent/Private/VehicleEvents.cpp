#include "VehicleEvents.h"

#include "Buildables/KRBuildableDockingStation.h"
#include "Components/BoxComponent.h"
#include "WheeledVehicles/KRVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(VehicleEvents)

void UVehicleEvents::FindWorkBenchBox( AKRVehicle* vehicle ) { vehicle->mOptionalWorkBenchBox = FindObject<UBoxComponent>( vehicle, TEXT( "BenchBox" ) ); }

UBoxComponent* UVehicleEvents::FindDockArea( AKRBuildableDockingStation* station ) { return FindObject<UBoxComponent>( station, TEXT( "DockArea" ) ); }
