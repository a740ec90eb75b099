#include "Equipment/KREquipmentBoomBox.h"

#include "Character/KRCharacterPlayer.h"
#include "Equipment/KRBoomBoxPlayer.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KREquipmentBoomBox )

void AKREquipmentBoomBox::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKREquipmentBoomBox, mBoomBoxPlayer );
}

void AKREquipmentBoomBox::SetBoomBoxPlayer( AKRBoomBoxPlayer* player )
{
	mBoomBoxPlayer = player;
	if( IsValid( player ) )
	{
		player->SetEquipmentActor( this );
		player->mOwningCharacter = GetOwner<AKRCharacterPlayer>();
		player->SetMode( IsEquipped() ? EBoomBoxMode::EquippedVisible : EBoomBoxMode::EquippedHidden );
	}
}
