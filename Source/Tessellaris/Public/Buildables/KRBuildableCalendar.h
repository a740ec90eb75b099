#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableCalendar.generated.h"

class UKRInventoryComponent;

/** The calendar of a seasonal event, with a reward for each day. */
// TODO(World): creating and filling the inventory, opening the days, and replication.
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableCalendar : public AKRBuildable
{
	GENERATED_BODY()

private:
	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mInventory;

	UPROPERTY( SaveGame )
	bool mPopulatedInitialInventory = false;
};
