#pragma once

#include "Equipment/KREquipment.h"
#include "KRResourceMiner.generated.h"

/** The tool with which a player mines by hand. Every player character has one. */
UCLASS()
class TESSELLARIS_API AKRResourceMiner : public AKREquipment
{
	GENERATED_BODY()

	// TODO(Equipment): mining.
};
