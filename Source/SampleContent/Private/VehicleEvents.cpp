#include "VehicleEvents.h"

#include "Buildables/KRBuildableDockingStation.h"
#include "Buildables/KRBuildablePipeline.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseKey.h"
#include "Components/BoxComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "Materials/MaterialInterface.h"
#include "Pipes/KRPipeBuilderTrail.h"
#include "Resources/KRItemDescriptor.h"
#include "UI/KRHUD.h"
#include "UI/KRInteractWidget.h"
#include "WheeledVehicles/KRUseState_Vehicle.h"
#include "WheeledVehicles/KRVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( VehicleEvents )

void UVehicleEvents::FindWorkBenchBox( AKRVehicle* vehicle ) { vehicle->mOptionalWorkBenchBox = FindObject<UBoxComponent>( vehicle, TEXT( "BenchBox" ) ); }

UBoxComponent* UVehicleEvents::FindDockArea( AKRBuildableDockingStation* station ) { return FindObject<UBoxComponent>( station, TEXT( "DockArea" ) ); }

static bool IsAtWorkBench( const FUseState& state ) { return state.State == UKRUseState_WorkBench::StaticClass(); }

void UVehicleEvents::UseBenchOrEnter( AKRVehicle* vehicle, AKRCharacterPlayer* player, const FUseState& state )
{
	if( !IsAtWorkBench( state ) )
	{
		vehicle->OnUse_Implementation( player, state );
	}
	else if( AKRHUD* const HUD = player ? AKRHUD::GetOfLocalPawn( *player ) : nullptr )
	{
		HUD->OpenInteractUI( LoadClass<UKRInteractWidget>( nullptr, TEXT( "/Game/UI/MachineWindow.MachineWindow_C" ) ), vehicle );
	}
}

FText UVehicleEvents::DescribeBenchOrSeat( const AKRVehicle* vehicle, AKRCharacterPlayer* player, const FUseState& state )
{
	return IsAtWorkBench( state ) ? FText::Format( NSLOCTEXT( "Vehicles", "UseBench", "Press {0} to work at the bench" ), KRUseKey::GetName( player ) )
								  : vehicle->GetLookAtDecription_Implementation( player, state );
}

void UVehicleEvents::RefundFoldedGig( const AKRVehicle* vehicle, TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled )
{
	vehicle->GetDismantleRefund_Implementation( out_refund, noBuildCostEnabled );
	out_refund.Add( FInventoryStack( 1, LoadClass<UKRItemDescriptor>( nullptr, TEXT( "/Game/Travel/Desc_FoldedGig.Desc_FoldedGig_C" ) ) ) );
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
