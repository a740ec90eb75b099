#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KREquipmentSlot.generated.h"

/** Where on the body a player carries a piece of equipment. */
UENUM( BlueprintType )
enum class EEquipmentSlot : uint8
{
	ES_NONE,
	ES_ARMS,
	ES_BACK,
	ES_LEGS,
	ES_HEAD,
	ES_BODY,
	ES_MAX UMETA( Hidden ),
};
