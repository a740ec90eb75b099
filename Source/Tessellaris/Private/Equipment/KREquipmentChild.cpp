#include "Equipment/KREquipmentChild.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KREquipmentChild)

AKREquipmentChild::AKREquipmentChild() { bReplicates = true; }
