#pragma once

#include "Equipment/KREquipment.h"
#include "KRResourceScanner.generated.h"

/** The tool with which a player finds resource nodes. Every player character has one, and it is equipped while he plays. */
UCLASS()
class TESSELLARIS_API AKRResourceScanner : public AKREquipment
{
	GENERATED_BODY()

	// TODO(Equipment): scanning.
};
