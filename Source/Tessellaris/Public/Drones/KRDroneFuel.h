#pragma once

#include "Resources/KRItemDescriptor.h"
#include "Templates/SubclassOf.h"
#include "UObject/Class.h"
#include "KRDroneFuel.generated.h"

/** A fuel that a class of drones accepts, and how the drone flies with it. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRDroneFuelType
{
	GENERATED_BODY()

	/** Returns the name under which drones and saves know this fuel type: that of its item class, or none. */
	FName GetFuelName() const { return Item ? Item->GetFName() : FName(); }

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Drone Fuel" )
	TSubclassOf<UKRItemDescriptor> Item;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Drone Fuel" )
	FColor ThrusterColor = FColor( 0, 0, 0, 0 );

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Drone Fuel" )
	FColor ThrusterEndColor = FColor( 0, 0, 0, 0 );

	/** The maximum speed near a station: climbing, circling and descending. In units per second. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Drone Fuel" )
	float FlightSpeed = 0.f;

	/** The maximum speed on the way from one station to another, in units per second. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Drone Fuel" )
	float TravelSpeed = 0.f;
};

/** The energy of one fuel type that a drone has on board. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRDroneFuelRuntimeData
{
	GENERATED_BODY()

	/** FKRDroneFuelType::GetFuelName of the type. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Drone Fuel" )
	FName FuelTypeName;

	/** In the unit of UKRItemDescriptor::GetEnergyValue. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Drone Fuel" )
	float EnergyLevel = 0.f;
};

/** What a station's drone would achieve with one of its fuels, on the way to the paired station and back. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRDroneFuelInformation
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Drone Fuel" )
	TSubclassOf<UKRItemDescriptor> FuelItemDescriptor;

	/** The fuel items that one round trip burns. */
	UPROPERTY( BlueprintReadOnly, Category = "Drone Fuel" )
	float SingleTripFuelCost = 0.f;

	/** The fuel items that it burns per minute. */
	UPROPERTY( BlueprintReadOnly, Category = "Drone Fuel" )
	float EstimatedFuelCostRate = 0.f;

	/** In seconds. */
	UPROPERTY( BlueprintReadOnly, Category = "Drone Fuel" )
	float EstimatedRoundTripTime = 0.f;

	/** The stacks per minute that a full drone carries in one direction. */
	UPROPERTY( BlueprintReadOnly, Category = "Drone Fuel" )
	float EstimatedTransportRate = 0.f;
};
