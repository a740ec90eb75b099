#include "Resources/KRResourceDescriptor.h"

#include "Engine/Texture2D.h"
#include "Resources/DescriptorAccess.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRResourceDescriptor)

UTexture2D* UKRResourceDescriptor::GetCompasTexture( TSubclassOf<UKRResourceDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKRResourceDescriptor::mCompassTexture, nullptr, nullptr );
}

float UKRResourceDescriptor::GetCollectSpeedMultiplier( TSubclassOf<UKRResourceDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKRResourceDescriptor::mCollectSpeedMultiplier, -1.f, nullptr );
}
