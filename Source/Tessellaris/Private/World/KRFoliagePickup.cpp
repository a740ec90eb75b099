#include "World/KRFoliagePickup.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRFoliagePickup)

AKRFoliagePickup::AKRFoliagePickup()
{
	bReplicates = true;
	bOnlyRelevantToOwner = true;
	bNetUseOwnerRelevancy = true;
}
