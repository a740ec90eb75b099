#pragma once

#include "Resources/KRBuildDescriptor.h"
#include "KRBuildingDescriptor.generated.h"

class AKRBuildable;

/** Describes a building. The name, the description and the power figures come from the buildable class. */
UCLASS( Abstract )
class TESSELLARIS_API UKRBuildingDescriptor : public UKRBuildDescriptor
{
	GENERATED_BODY()

public:
	UKRBuildingDescriptor();

	UFUNCTION( BlueprintPure, Category = "Descriptor|Building" )
	static TSubclassOf<AKRBuildable> GetBuildableClass( TSubclassOf<UKRBuildingDescriptor> inClass );

	// Power is given in megawatts.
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
	/** Returns the default object of the buildable class. Logs and returns null if there is none. */
	static const AKRBuildable* FindBuilding( const UClass* inClass, const TCHAR* accessor );

	/** The placeholder for mDisplayName and mDescription, which are unused because the buildable class supplies both. */
	static const FText mOverrideDisplayNameAndDescription;
};
