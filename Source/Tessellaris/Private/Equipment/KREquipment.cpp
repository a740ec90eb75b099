#include "Equipment/KREquipment.h"

#include "Character/KRCharacterPlayer.h"
#include "Equipment/KREquipmentChild.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KREquipment)

AKREquipment::AKREquipment()
{
	bReplicates = true;
	bNetUseOwnerRelevancy = true;
}

AKRCharacterPlayer* AKREquipment::GetInstigatorCharacter() const { return Cast<AKRCharacterPlayer>( GetInstigator() ); }

bool AKREquipment::IsLocalInstigator() const
{
	const AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( GetOwner() );
	return Character && Character->IsLocallyControlled();
}

void AKREquipment::WasSlottedIn_Implementation( AKRCharacterPlayer* holder ) {}

void AKREquipment::WasRemovedFromSlot_Implementation() {}

void AKREquipment::LoadFromItemState_Implementation( const FKRDynamicStruct& itemState ) {}

void AKREquipment::SetEquipmentVisibility_Implementation( bool isVisible )
{
	SetActorHiddenInGame( !isVisible );
	if( mChildEquipment )
	{
		mChildEquipment->SetActorHiddenInGame( !isVisible );
	}
}
