#include "Inventory/KRItemPickup_Spawnable.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRItemPickup_Spawnable)
