#pragma once

#include "Equipment/KREquipment.h"
#include "Lantern.generated.h"

/** The lantern in a player's hands. It takes its charge from its item. */
UCLASS()
class SAMPLECONTENT_API ALantern : public AKREquipment
{
	GENERATED_BODY()

public:
	ALantern() { mEquipmentSlot = EEquipmentSlot::ES_ARMS; }

	void LoadFromItemState_Implementation( const FKRDynamicStruct& itemState ) override;

	/** From 0 to 1. */
	UPROPERTY( SaveGame )
	float mCharge = 1.f;
};
