#include "VehicleEvents.h"

#include "Buildables/KRBuildableDockingStation.h"
#include "Buildables/KRBuildablePipeline.h"
#include "Components/BoxComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "Materials/MaterialInterface.h"
#include "Pipes/KRPipeBuilderTrail.h"
#include "Resources/KRItemDescriptor.h"
#include "WheeledVehicles/KRVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( VehicleEvents )

void UVehicleEvents::FindWorkBenchBox( AKRVehicle* vehicle ) { vehicle->mOptionalWorkBenchBox = FindObject<UBoxComponent>( vehicle, TEXT( "BenchBox" ) ); }

UBoxComponent* UVehicleEvents::FindDockArea( AKRBuildableDockingStation* station ) { return FindObject<UBoxComponent>( station, TEXT( "DockArea" ) ); }

void UVehicleEvents::ReturnFoldedGig( const AKRVehicle* vehicle, TArray<FInventoryStack>& out_returns )
{
	out_returns.Add( FInventoryStack( 1, LoadClass<UKRItemDescriptor>( nullptr, TEXT( "/Game/Travel/Desc_FoldedGig.Desc_FoldedGig_C" ) ) ) );
}

void UVehicleEvents::EndBuildEffect( AKRPipeBuilderTrail* trail, float deltaSeconds )
{
	const AKRBuildablePipeline* const Pipeline = trail->GetCurrentPipeline();
	if( Pipeline && !Pipeline->IsPlayingBuildEffect() )
	{
		trail->EffectDone();
	}
}

UMaterialInterface* UVehicleEvents::GetStationCompassMaterial( AKRBuildableDockingStation* station )
{
	return LoadObject<UMaterialInterface>( nullptr, TEXT( "/Game/Representation/CompassLooks.Mat_Plain" ) );
}
