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
	/** The actor that the item becomes in a player's slot. Null for items that are no equipment. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Equipment" )
	static TSubclassOf<AKREquipment> GetEquipmentClass( TSubclassOf<UKRItemDescriptor> inClass );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Equipment" )
	TSubclassOf<AKREquipment> mEquipmentClass;
};
