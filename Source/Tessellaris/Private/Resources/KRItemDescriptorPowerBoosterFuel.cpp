/*
 * Gives the strength and duration of the boost that a fuel provides to a power booster, as stored
 * in its descriptor. Both are 0 for a missing class, so code that divides by the duration must
 * check it first.
 */
#include "Resources/KRItemDescriptorPowerBoosterFuel.h"

#include "Resources/DescriptorAccess.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRItemDescriptorPowerBoosterFuel )

float UKRItemDescriptorPowerBoosterFuel::GetBoostPercentage( TSubclassOf<UKRItemDescriptorPowerBoosterFuel> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>(
		inClass, &UKRItemDescriptorPowerBoosterFuel::mBoostPercentage, 0.f, TEXT( "KRItemDescriptorPowerBoosterFuel::GetBoostPercentage" ) );
}

float UKRItemDescriptorPowerBoosterFuel::GetBoostDuration( TSubclassOf<UKRItemDescriptorPowerBoosterFuel> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>(
		inClass, &UKRItemDescriptorPowerBoosterFuel::mBoostDuration, 0.f, TEXT( "KRItemDescriptorPowerBoosterFuel::GetBoostDuration" ) );
}
