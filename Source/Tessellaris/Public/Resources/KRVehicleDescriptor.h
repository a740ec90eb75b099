#pragma once

#include "Resources/KRBuildDescriptor.h"
#include "KRVehicleDescriptor.generated.h"

class AKRVehicle;

/** Describes a vehicle. The name and the description come from the vehicle class. */
UCLASS()
class TESSELLARIS_API UKRVehicleDescriptor : public UKRBuildDescriptor
{
	GENERATED_BODY()

public:
	UKRVehicleDescriptor();

	UFUNCTION( BlueprintPure, Category = "Descriptor|Vehicle" )
	static TSubclassOf<AKRVehicle> GetVehicleClass( TSubclassOf<UKRVehicleDescriptor> inClass );

protected:
	FText GetItemNameInternal() const override;
	FString GetItemNameInternalAsString() const override { return GetItemNameInternal().ToString(); }
	FText GetItemDescriptionInternal() const override;
	bool CanItemBePickedupInternal() const override { return false; }
	TSubclassOf<AKRHologram> GetHologramClassInternal() const override;
	TSubclassOf<AActor> GetBuildClassInternal() const override;

	UPROPERTY( EditDefaultsOnly, Category = "Vehicle" )
	TSubclassOf<AKRVehicle> mVehicleClass;

private:
	/** The placeholder for mDisplayName and mDescription, which are unused because the vehicle class supplies both. */
	static const FText mOverrideDisplayNameAndDescription;
};
