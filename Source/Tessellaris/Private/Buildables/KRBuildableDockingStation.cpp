#include "Buildables/KRBuildableDockingStation.h"

#include "Components/BoxComponent.h"
#include "Engine/Texture2D.h"
#include "Inventory/KRInventoryComponent.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"
#include "WheeledVehicles/KRDockingStationInfo.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableDockingStation )

const FName AKRBuildableDockingStation::sFuelTag( TEXT( "Fuel" ) );

AKRBuildableDockingStation::AKRBuildableDockingStation()
{
	mInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "Inventory" ) );
	mFuelInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "FuelInventory" ) );
}

void AKRBuildableDockingStation::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableDockingStation, mIsInLoadMode );
	DOREPLIFETIME( AKRBuildableDockingStation, mIsLoadUnloading );
	DOREPLIFETIME( AKRBuildableDockingStation, mForceSignificance );
	DOREPLIFETIME( AKRBuildableDockingStation, mVehicleFuelConsumptionRate );
	DOREPLIFETIME( AKRBuildableDockingStation, mItemTransferRate );
	DOREPLIFETIME( AKRBuildableDockingStation, mMaximumStackTransferRate );
	DOREPLIFETIME_CONDITION( AKRBuildableDockingStation, mInfo, COND_InitialOnly );
}

FVector AKRBuildableDockingStation::GetWorldDockPosition() const { return GetActorTransform().TransformPosition( FVector( mDockPosition, 0.0 ) ); }

// TODO(WheeledVehicles): the life cycle, docking, refuelling, the transfer of items, and the rates.
void AKRBuildableDockingStation::BeginPlay() { Super::BeginPlay(); }
void AKRBuildableDockingStation::EndPlay( const EEndPlayReason::Type endPlayReason ) { Super::EndPlay( endPlayReason ); }
void AKRBuildableDockingStation::Destroyed() { Super::Destroyed(); }
void AKRBuildableDockingStation::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
}
void AKRBuildableDockingStation::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
}
void AKRBuildableDockingStation::Dismantle_Implementation() { Super::Dismantle_Implementation(); }
void AKRBuildableDockingStation::PreSerializedToBlueprint() { Super::PreSerializedToBlueprint(); }
void AKRBuildableDockingStation::PostSerializedToBlueprint() { Super::PostSerializedToBlueprint(); }
void AKRBuildableDockingStation::PostSerializedFromBlueprint( bool isBlueprintWorld ) { Super::PostSerializedFromBlueprint( isBlueprintWorld ); }
void AKRBuildableDockingStation::Factory_Tick( float dt ) { Super::Factory_Tick( dt ); }
bool AKRBuildableDockingStation::CanProduce_Implementation() const { return false; }
EProductionStatus AKRBuildableDockingStation::GetProductionIndicatorStatus() const { return Super::GetProductionIndicatorStatus(); }
float AKRBuildableDockingStation::GetSignificanceRange() { return Super::GetSignificanceRange(); }
bool AKRBuildableDockingStation::DockActor( AActor* actor ) { return false; }
void AKRBuildableDockingStation::Undock( bool notifyDockedActor ) {}
void AKRBuildableDockingStation::SetIsInLoadMode( bool isInLoadMode ) { mIsInLoadMode = isInLoadMode; }
bool AKRBuildableDockingStation::CanBeRefuelingVehicle( const AKRWheeledVehicle* vehicle ) const { return false; }
void AKRBuildableDockingStation::SetRefuelingVehicle( AKRWheeledVehicle* vehicle ) {}
void AKRBuildableDockingStation::ReleaseVehicle( AKRWheeledVehicle* vehicle ) {}
void AKRBuildableDockingStation::FindStationTargets( TArray<AKRTargetPoint*>& out_targets ) const {}
void AKRBuildableDockingStation::AddDockingVehicle( AKRWheeledVehicle* vehicle ) {}
void AKRBuildableDockingStation::RemoveDockingVehicle( AKRWheeledVehicle* vehicle ) {}
bool AKRBuildableDockingStation::HasSufficientFuelType() const { return true; }
void AKRBuildableDockingStation::Factory_CollectInput_Implementation() {}
void AKRBuildableDockingStation::Factory_TickProducing( float dt ) { Super::Factory_TickProducing( dt ); }
