#pragma once

#include "GameFramework/Actor.h"
#include "KREquipmentChild.generated.h"

/** The actor that shows a piece of equipment to the other players. */
// TODO(Equipment): equipping, and following the parent equipment.
UCLASS()
class TESSELLARIS_API AKREquipmentChild : public AActor
{
	GENERATED_BODY()

public:
	AKREquipmentChild();
};
