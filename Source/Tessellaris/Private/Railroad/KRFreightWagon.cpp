#include "Railroad/KRFreightWagon.h"

#include "Components/SkeletalMeshComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRRailroadVehicleMovementComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRFreightWagon)

const FName AKRFreightWagon::VehicleMovementComponentName( TEXT( "VehicleMovementComponent" ) );

AKRFreightWagon::AKRFreightWagon()
{
	mVehicleMovement = CreateDefaultSubobject<UKRRailroadVehicleMovementComponent>( VehicleMovementComponentName );
	mVehicleMovement->SetUpdatedComponent( mMesh );

	mStorageInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "StorageInventory" ) );
}

void AKRFreightWagon::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRFreightWagon, mCargoMeshComponentDerailedTransform );
}

void AKRFreightWagon::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() )
	{
		mStorageInventory->SetDefaultSize( mInventorySize );
	}
}

UPawnMovementComponent* AKRFreightWagon::GetMovementComponent() const { return mVehicleMovement; }
