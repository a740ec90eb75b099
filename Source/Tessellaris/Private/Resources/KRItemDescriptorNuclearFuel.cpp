/*
 * Tells what a nuclear fuel item turns into and how much waste it leaves, read from the descriptor
 * of the fuel.
 */
#include "Resources/KRItemDescriptorNuclearFuel.h"

#include "Resources/DescriptorAccess.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRItemDescriptorNuclearFuel )

TSubclassOf<UKRItemDescriptor> UKRItemDescriptorNuclearFuel::GetSpentFuelClass( TSubclassOf<UKRItemDescriptorNuclearFuel> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>(
		inClass, &UKRItemDescriptorNuclearFuel::mSpentFuelClass, nullptr, TEXT( "KRItemDescriptorNuclearFuel::GetSpentFuelClass" ) );
}

int32 UKRItemDescriptorNuclearFuel::GetAmountWasteCreated( TSubclassOf<UKRItemDescriptorNuclearFuel> inClass )
{
	// The fallback amount is 1 and not 0, so a missing class still reports waste although
	// GetSpentFuelClass gives null for it.
	return ReadDescriptor<EMissingClass::Warns>(
		inClass, &UKRItemDescriptorNuclearFuel::mAmountOfWaste, 1, TEXT( "KRItemDescriptorNuclearFuel::GetAmountWasteCreated" ) );
}
