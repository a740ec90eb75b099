#pragma once

#include "Inventory/KRItemPickup.h"
#include "KRItemPickup_Spawnable.generated.h"

/** Items that were dropped while the game runs. */
UCLASS( Abstract )
class TESSELLARIS_API AKRItemPickup_Spawnable : public AKRItemPickup
{
	GENERATED_BODY()
};
