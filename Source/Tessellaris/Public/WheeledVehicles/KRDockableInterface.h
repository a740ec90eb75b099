/*
 * Lets a station ask a vehicle whether it may dock, reach its two inventories, and tell it about
 * docking and transfers.
 */
#pragma once

#include "UObject/Interface.h"
#include "KRDockableInterface.generated.h"

class AKRBuildableDockingStation;
class UKRInventoryComponent;

UENUM( BlueprintType )
enum class EDockStationType : uint8
{
	DST_NONE,
	DST_TRUCK,
	DST_TRAIN,
};

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRDockableInterface : public UInterface
{
	GENERATED_BODY()
};

/** What a vehicle offers the station at which it docks. By default it docks nowhere. */
class TESSELLARIS_API IKRDockableInterface
{
	GENERATED_BODY()

public:
	/* Call these events through their static Execute_ functions; a direct call on the interface
	   fails an assertion. */
	UFUNCTION( BlueprintNativeEvent, Category = "Docking" )
	bool CanDock( EDockStationType atStation ) const;
	UFUNCTION( BlueprintNativeEvent, Category = "Docking" )
	UKRInventoryComponent* GetDockInventory() const;
	UFUNCTION( BlueprintNativeEvent, Category = "Docking" )
	UKRInventoryComponent* GetDockFuelInventory() const;
	UFUNCTION( BlueprintNativeEvent, Category = "Docking" )
	void WasDocked( AKRBuildableDockingStation* atStation );
	/* Passes no station, so a vehicle that needs it here must keep the one from WasDocked. */
	UFUNCTION( BlueprintNativeEvent, Category = "Docking" )
	void WasUndocked();
	UFUNCTION( BlueprintNativeEvent, Category = "Docking" )
	void OnBeginLoadVehicle();
	UFUNCTION( BlueprintNativeEvent, Category = "Docking" )
	void OnBeginUnloadVehicle();
	/* Does not say which transfer ended; a vehicle that cares must remember whether loading or
	   unloading began. */
	UFUNCTION( BlueprintNativeEvent, Category = "Docking" )
	void OnTransferComplete();
};
