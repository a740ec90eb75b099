/*
 * Answers events of vehicles, docking stations and the trail that builds pipelines. Use and
 * DescribeUse belong together: both sort a use into workbench, overturned vehicle or ordinary use,
 * so the text that a player reads must follow the same cases as the action. The remaining
 * functions stand alone, and mostly look up a component by name or an asset by path.
 */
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
#include "WheeledVehicles/KRWheeledVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( VehicleEvents )

void UVehicleEvents::FindWorkBenchBox( AKRVehicle* vehicle ) { vehicle->mOptionalWorkBenchBox = FindObject<UBoxComponent>( vehicle, TEXT( "BenchBox" ) ); }

UBoxComponent* UVehicleEvents::FindDockArea( AKRBuildableDockingStation* station ) { return FindObject<UBoxComponent>( station, TEXT( "DockArea" ) ); }

static bool IsAtWorkBench( const FUseState& state ) { return state.State == UKRUseState_WorkBench::StaticClass(); }

/** Returns whether a vehicle lies on its side or its roof, where no driver can get it away. */
static bool IsOverturned( const AKRVehicle& vehicle )
{
	constexpr double MinUp = 0.5; // No vehicle climbs a slope of 60 degrees.
	// The Z of the up vector is the cosine of the tilt: 1 when upright, 0 on the side and -1 on
	// the roof. A tilt of 70 degrees gives about 0.34 and counts as overturned.
	return vehicle.GetActorUpVector().Z < MinUp;
}

void UVehicleEvents::Use( AKRVehicle* vehicle, AKRCharacterPlayer* player, const FUseState& state )
{
	// The bench comes before the test for an overturned vehicle, so it can be used in any
	// position.
	if( IsAtWorkBench( state ) )
	{
		if( AKRHUD* const HUD = player ? AKRHUD::GetOfLocalPawn( *player ) : nullptr )
		{
			HUD->OpenInteractUI( LoadClass<UKRInteractWidget>( nullptr, TEXT( "/Game/UI/MachineWindow.MachineWindow_C" ) ), vehicle );
		}
	}
	else if( !IsOverturned( *vehicle ) )
	{
		// Calls the C++ body and not the event, so an override of the event that leads here is not
		// entered a second time.
		vehicle->OnUse_Implementation( player, state );
	}
	else if( vehicle->HasAuthority() && vehicle->CanDriverEnter( player ) )
	{
		CastChecked<AKRWheeledVehicle>( vehicle )->TurnOverVehicle();
	}
}

FText UVehicleEvents::DescribeUse( const AKRVehicle* vehicle, AKRCharacterPlayer* player, const FUseState& state )
{
	if( IsAtWorkBench( state ) )
	{
		return FText::Format( NSLOCTEXT( "Vehicles", "UseBench", "Press {0} to work at the bench" ), KRUseKey::GetName( player ) );
	}
	// Limited to the valid state, so that in other states the vehicle's own text is still shown.
	if( IsOverturned( *vehicle ) && state.State == UKRUseState_Valid::StaticClass() )
	{
		return FText::Format( NSLOCTEXT( "Vehicles", "TurnOver", "Press {0} to put it back on its wheels" ), KRUseKey::GetName( player ) );
	}
	return vehicle->GetLookAtDecription_Implementation( player, state );
}

// The folded gig comes on top of the vehicle's own refund, and is added whether or not building is
// free.
void UVehicleEvents::RefundFoldedGig( const AKRVehicle* vehicle, TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled )
{
	vehicle->GetDismantleRefund_Implementation( out_refund, noBuildCostEnabled );
	out_refund.Add( FInventoryStack( 1, LoadClass<UKRItemDescriptor>( nullptr, TEXT( "/Game/Travel/Desc_FoldedGig.Desc_FoldedGig_C" ) ) ) );
}

void UVehicleEvents::EndBuildEffect( AKRPipeBuilderTrail* trail, float deltaSeconds )
{
	const AKRBuildablePipeline* const Pipeline = trail->GetCurrentPipeline();
	// The trail is released only when it has a pipeline whose effect has stopped. Until then this
	// has to be called again.
	if( Pipeline && !Pipeline->IsPlayingBuildEffect() )
	{
		trail->EffectDone();
	}
}

UMaterialInterface* UVehicleEvents::GetStationCompassMaterial( AKRBuildableDockingStation* station )
{
	return LoadObject<UMaterialInterface>( nullptr, TEXT( "/Game/Representation/CompassLooks.Mat_Plain" ) );
}
