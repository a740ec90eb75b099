#include "Equipment/KRHoverPack.h"

#include "Character/KRCharacterPlayer.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRHoverPack )

float AKRHoverPack::GetHeightAboveCurrentConnection() const
{
	const AKRCharacterPlayer* const Wearer = GetOwner<AKRCharacterPlayer>();
	return mHasConnection && Wearer ? float( Wearer->GetActorLocation().Z - mCurrentConnectionLocation.Z ) : 0.f;
}
