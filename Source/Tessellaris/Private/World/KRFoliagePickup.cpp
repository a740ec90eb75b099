#include "World/KRFoliagePickup.h"

#include "Components/HierarchicalInstancedStaticMeshComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRFoliagePickup)

AKRFoliagePickup::AKRFoliagePickup()
{
	bReplicates = true;
	bOnlyRelevantToOwner = true;
	bNetUseOwnerRelevancy = true;
}

void AKRFoliagePickup::SetPickupData( UHierarchicalInstancedStaticMeshComponent* component, int32 instanceIndex, AKRCharacterPlayer* byCharacter )
{
	// TODO(World): outline the instance for the character.
	mFoliageComponent = component;
	mInstanceIndex = instanceIndex;
}
