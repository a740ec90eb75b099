#include "Inventory/ItemAmount.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( ItemAmount )
