#pragma once

#include "Resources/KRBuildDescriptor.h"
#include "KRBuildingDescriptor.generated.h"

class AKRBuildable;

/** Describes a building: its name, its description and its numbers are those of the building's class. */
UCLASS( Abstract )
class TESSELLARIS_API UKRBuildingDescriptor : public UKRBuildDescriptor
{
	GENERATED_BODY()

public:
	UKRBuildingDescriptor();

	UFUNCTION( BlueprintPure, Category = "Descriptor|Building" )
	static TSubclassOf<AKRBuildable> GetBuildableClass( TSubclassOf<UKRBuildingDescriptor> inClass );

	// In megawatts
	UFUNCTION( BlueprintPure, Category = "Descriptor|Building" )
	static float GetPowerConsumption( TSubclassOf<UKRBuildingDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Building" )
	static bool HasVariablePowerConsumption( TSubclassOf<UKRBuildingDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Building" )
	static float GetMinimumPowerConsumption( TSubclassOf<UKRBuildingDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Building" )
	static float GetMaximumPowerConsumption( TSubclassOf<UKRBuildingDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Building" )
	static float GetPowerProduction( TSubclassOf<UKRBuildingDescriptor> inClass );

protected:
	FText GetItemNameInternal() const override;
	FString GetItemNameInternalAsString() const override { return GetItemNameInternal().ToString(); }
	FText GetItemDescriptionInternal() const override;
	bool CanItemBePickedupInternal() const override { return false; }
	TSubclassOf<AKRHologram> GetHologramClassInternal() const override;
	TSubclassOf<AActor> GetBuildClassInternal() const override;

	UPROPERTY( EditDefaultsOnly, Category = "Building" )
	TSubclassOf<AKRBuildable> mBuildableClass;

private:
	const AKRBuildable* GetBuilding() const;
	/** The default object of the building; null, and told in the log, without one. */
	static const AKRBuildable* FindBuilding( const UClass* inClass, const TCHAR* accessor );

	/** Stands in the fields of the item, which nobody reads. */
	static const FText mOverrideDisplayNameAndDescription;
};
