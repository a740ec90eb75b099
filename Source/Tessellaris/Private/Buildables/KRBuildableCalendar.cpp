#include "Buildables/KRBuildableCalendar.h"

#include "Inventory/KRInventoryComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableCalendar )
