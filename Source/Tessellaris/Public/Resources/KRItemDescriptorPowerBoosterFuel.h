#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KRItemDescriptorPowerBoosterFuel.generated.h"

/** An item that a power booster burns. */
UCLASS( Abstract )
class TESSELLARIS_API UKRItemDescriptorPowerBoosterFuel : public UKRItemDescriptor
{
	GENERATED_BODY()

public:
	/** Returns the fraction by which the item raises production while it burns, such as 0.5 for 50 %; 0 for a class that is no fuel. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	static float GetBoostPercentage( TSubclassOf<UKRItemDescriptorPowerBoosterFuel> inClass );

	/** Returns the seconds for which one item burns; 0 for a class that is no fuel. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	static float GetBoostDuration( TSubclassOf<UKRItemDescriptorPowerBoosterFuel> inClass );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mBoostPercentage = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mBoostDuration = 0.f;
};
