#include "Equipment/KREquipment.h"

#include "Character/KRCharacterPlayer.h"
#include "Equipment/KREquipmentChild.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KREquipment)

AKREquipment::AKREquipment()
{
	bReplicates = true;
	bNetUseOwnerRelevancy = true;
}

void AKREquipment::WasSlottedIn_Implementation( AKRCharacterPlayer* holder ) {}

void AKREquipment::WasRemovedFromSlot_Implementation() {}

void AKREquipment::LoadFromItemState_Implementation( const FKRDynamicStruct& itemState ) {}
