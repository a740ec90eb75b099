/*
 * Ties a fuel item to the item it leaves behind and to the count per fuel item, both set in class
 * defaults and read by class.
 */
#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KRItemDescriptorNuclearFuel.generated.h"

/** Describes a fuel that leaves waste. */
UCLASS()
class TESSELLARIS_API UKRItemDescriptorNuclearFuel : public UKRItemDescriptor
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Descriptor|Nuclear Fuel" )
	static TSubclassOf<UKRItemDescriptor> GetSpentFuelClass( TSubclassOf<UKRItemDescriptorNuclearFuel> inClass );
	/** Returns how many waste items each fuel item leaves. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Nuclear Fuel" )
	static int32 GetAmountWasteCreated( TSubclassOf<UKRItemDescriptorNuclearFuel> inClass );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Nuclear Fuel" )
	TSubclassOf<UKRItemDescriptor> mSpentFuelClass;

	/* The default of 1 does not imply a waste item, since mSpentFuelClass stays null until a
	   subclass sets it. */
	UPROPERTY( EditDefaultsOnly, Category = "Nuclear Fuel" )
	int32 mAmountOfWaste = 1;
};
