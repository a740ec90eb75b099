#include "Buildables/KRBuildableTrainPlatformCargo.h"

#include "Buildables/KRBuildableRailroadStation.h"
#include "Components/StaticMeshComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableTrainPlatformCargo )

const FName AKRBuildableTrainPlatformCargo::mCargoMeshComponentName( TEXT( "SM_Freight_Cargo" ) );

AKRBuildableTrainPlatformCargo::AKRBuildableTrainPlatformCargo() { mInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "Inventory" ) ); }

void AKRBuildableTrainPlatformCargo::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableTrainPlatformCargo, mCanUnloadAny );
	DOREPLIFETIME( AKRBuildableTrainPlatformCargo, mIsFullUnload );
	DOREPLIFETIME( AKRBuildableTrainPlatformCargo, mCanLoadAny );
	DOREPLIFETIME( AKRBuildableTrainPlatformCargo, mIsFullLoad );
	DOREPLIFETIME( AKRBuildableTrainPlatformCargo, mIsInLoadMode );
	DOREPLIFETIME( AKRBuildableTrainPlatformCargo, mIsLoadUnloading );
}

void AKRBuildableTrainPlatformCargo::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
	outProps.Emplace( StaticClass(), TEXT( "mSmoothedLoadRate" ) );
	outProps.Emplace( StaticClass(), TEXT( "mSmoothedUnloadRate" ) );
	outProps.Emplace( StaticClass(), TEXT( "mReplicatedOutflowRate" ) );
	outProps.Emplace( StaticClass(), TEXT( "mReplicatedInflowRate" ) );
}

void AKRBuildableTrainPlatformCargo::BeginPlay()
{
	Super::BeginPlay();
	if( mFreightCargoType == EFreightCargoType::FCT_Liquid )
	{
		mInventory->SetDefaultSize( 1 );
		mInventory->AddArbitrarySlotSize( 0, GetScaledFluidStackSize() );
	}
	else
	{
		mInventory->SetDefaultSize( mStorageSizeX * mStorageSizeY );
	}
	mInventory->SetReplicationRelevancyOwner( this );
}

float AKRBuildableTrainPlatformCargo::GetDockedVehicleOffset() const
{
	const float Offset = mStationDockingMaster ? mStationDockingMaster->GetDockedVehicleOffset() : 0.f;
	return mIsOrientationReversed ? -Offset : Offset;
}
