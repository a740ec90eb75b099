#pragma once

#include "Railroad/KRRailroadVehicle.h"
#include "KRFreightWagon.generated.h"

class UKRInventoryComponent;

/** The wagon that carries cargo. */
UCLASS()
class TESSELLARIS_API AKRFreightWagon : public AKRRailroadVehicle
{
	GENERATED_BODY()

public:
	static const FName VehicleMovementComponentName;

	// TODO(Railroad): the cargo type with its inventory layout and container mesh, the payload mass, and opening the inventory.
	AKRFreightWagon();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	UPawnMovementComponent* GetMovementComponent() const override;
	UKRRailroadVehicleMovementComponent* GetRailroadVehicleMovementComponent() const override { return mVehicleMovement; }
	/** Nobody rides in a wagon. */
	bool CanDriverEnter( AKRCharacterPlayer* character ) override { return false; }

	UFUNCTION( BlueprintPure, Category = "Freight" )
	UKRInventoryComponent* GetFreightInventory() const { return mStorageInventory; }

protected:
	UPROPERTY( VisibleAnywhere, Category = "Vehicle" )
	TObjectPtr<UKRRailroadVehicleMovementComponent> mVehicleMovement;

	UPROPERTY( SaveGame, VisibleAnywhere, Category = "Freight" )
	TObjectPtr<UKRInventoryComponent> mStorageInventory;

	/** The number of slots for solid cargo. */
	UPROPERTY( EditDefaultsOnly, Category = "Freight" )
	int32 mInventorySize = 24;

	/** Where the container of a derailed wagon lies. */
	UPROPERTY( SaveGame, Replicated )
	FTransform mCargoMeshComponentDerailedTransform = FTransform::Identity;
};
