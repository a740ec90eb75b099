#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KREquipmentDescriptor.generated.h"

class AKREquipment;

/** Describes an item that a player can wear or hold. */
UCLASS( Abstract )
class TESSELLARIS_API UKREquipmentDescriptor : public UKRItemDescriptor
{
	GENERATED_BODY()

public:
	/** Returns the class of the actor that is spawned when the item is equipped; null for items that are not equipment. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Equipment" )
	static TSubclassOf<AKREquipment> GetEquipmentClass( TSubclassOf<UKRItemDescriptor> inClass );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Equipment" )
	TSubclassOf<AKREquipment> mEquipmentClass;
};
