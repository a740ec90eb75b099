/*
 * Gives the mesh of a decor item and makes AKRBuildableDecor the buildable class that its
 * descriptors start with, so a descriptor need not set one itself.
 */
#include "Resources/KRDecorDescriptor.h"

#include "Buildables/KRBuildableDecor.h"
#include "Engine/StaticMesh.h"
#include "Resources/DescriptorAccess.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDecorDescriptor )

UKRDecorDescriptor::UKRDecorDescriptor() { mBuildableClass = AKRBuildableDecor::StaticClass(); }

UStaticMesh* UKRDecorDescriptor::GetDecorMesh( TSubclassOf<UKRDecorDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRDecorDescriptor::mDecorMesh, nullptr, TEXT( "KRDecorDescriptor::GetDecorMesh" ) );
}
