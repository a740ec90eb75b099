#include "Equipment/KRBoomBoxPlayer.h"

#include "Character/KRCharacterPlayer.h"
#include "Equipment/KREquipmentBoomBox.h"
#include "KRBlueprintFunctionLibrary.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRBoomBoxPlayer)

void AKRBoomBoxPlayer::UpdateOutlineOcclusion()
{
	if( IsValid( mOwningCharacter ) )
	{
		UKRBlueprintFunctionLibrary::OccludeOutlineByActor( this, mOwningCharacter->IsLocallyControlled() );
	}
}
