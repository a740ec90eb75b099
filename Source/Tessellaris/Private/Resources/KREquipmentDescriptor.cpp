/*
 * Gives the equipment class that belongs to an item, or null without a warning when there is none
 * to read.
 */
#include "Resources/KREquipmentDescriptor.h"

#include "Equipment/KREquipment.h"
#include "Resources/DescriptorAccess.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KREquipmentDescriptor )

TSubclassOf<AKREquipment> UKREquipmentDescriptor::GetEquipmentClass( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKREquipmentDescriptor::mEquipmentClass, nullptr, nullptr );
}
