#pragma once

#include "Character/KRCharacterAnimInstance.h"
#include "Equipment/KREquipmentAnimation.h"
#include "KRAnimPlayer.generated.h"

/** The base class of the animation instances of a player character. */
UCLASS()
class TESSELLARIS_API UKRAnimPlayer : public UKRCharacterAnimInstance
{
	GENERATED_BODY()

public:
	// TODO(Character): the update that reads the character's equipment into this and the other values of the animation graph.
	UPROPERTY( BlueprintReadOnly, Category = "Equipment" )
	EArmEquipment mArmSlotType = EArmEquipment::AE_None;
};
