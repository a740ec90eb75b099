/*
 * Gives the meshes that a consumable puts in place of the usual ones in first and third person. A
 * missing class yields null through the silent lookup, which is why no accessor name is passed.
 */
#include "Resources/KRConsumableDescriptor.h"

#include "AkAudioEvent.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/SkeletalMesh.h"
#include "Engine/StaticMesh.h"
#include "Resources/DescriptorAccess.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConsumableDescriptor )

USkeletalMesh* UKRConsumableDescriptor::GetFPOverrideMesh( TSubclassOf<UKRConsumableDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKRConsumableDescriptor::mFPOverrideMesh, nullptr, nullptr );
}

UStaticMesh* UKRConsumableDescriptor::GetTPOverrideMesh( TSubclassOf<UKRConsumableDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKRConsumableDescriptor::mTPOverrideMesh, nullptr, nullptr );
}
