/*
 * Answers questions about a buildable from its descriptor class alone, without an instance. Each
 * static getter looks up the class's default object through FindDescriptor and reads a field or
 * asks an internal getter. A null or unrelated class gives null or 0.
 */
#include "Resources/KRBuildDescriptor.h"

#include "GameFramework/Actor.h"
#include "Hologram/KRHologram.h"
#include "Resources/DescriptorAccess.h"
#include "Resources/KRBuildCategory.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildDescriptor )

UKRBuildDescriptor::UKRBuildDescriptor() { mForm = EResourceForm::RF_INVALID; }

TSubclassOf<UKRBuildCategory> UKRBuildDescriptor::GetBuildCategory( TSubclassOf<UKRBuildDescriptor> inClass )
{
	// Category and priority log a missing class as a warning; the hologram and build class getters
	// below log it only at VeryVerbose.
	const UKRBuildDescriptor* const Descriptor = FindDescriptor<UKRBuildDescriptor, EMissingClass::Warns>(
		inClass, TEXT( "KRBuildDescriptor::GetBuildCategory" ) );
	// Wrapping the stored class in TSubclassOf checks its type: a category that is no
	// UKRBuildCategory comes back as null.
	return Descriptor ? TSubclassOf<UKRBuildCategory>( Descriptor->mCategory.Get() ).Get() : nullptr;
}

float UKRBuildDescriptor::GetBuildMenuPriority( TSubclassOf<UKRBuildDescriptor> inClass )
{
	const UKRBuildDescriptor* const Descriptor = FindDescriptor<UKRBuildDescriptor, EMissingClass::Warns>(
		inClass, TEXT( "KRBuildDescriptor::GetBuildMenuPriority" ) );
	return Descriptor ? Descriptor->mMenuPriority : 0.f;
}

TSubclassOf<AKRHologram> UKRBuildDescriptor::GetHologramClass( TSubclassOf<UKRBuildDescriptor> inClass )
{
	const UKRBuildDescriptor* const Descriptor = FindDescriptor<UKRBuildDescriptor>( inClass, TEXT( "KRBuildDescriptor::GetHologramClass" ) );
	// Runs on the default object, so the answer can rest only on class defaults.
	return Descriptor ? Descriptor->GetHologramClassInternal().Get() : nullptr;
}

TSubclassOf<AActor> UKRBuildDescriptor::GetBuildClass( TSubclassOf<UKRBuildDescriptor> inClass )
{
	const UKRBuildDescriptor* const Descriptor = FindDescriptor<UKRBuildDescriptor>( inClass, TEXT( "KRBuildDescriptor::GetBuildClass" ) );
	return Descriptor ? Descriptor->GetBuildClassInternal() : nullptr;
}

// This base has no hologram to offer. Callers of GetHologramClass thus get null for a valid
// descriptor too and have to check for it.
TSubclassOf<AKRHologram> UKRBuildDescriptor::GetHologramClassInternal() const { return nullptr; }

TSubclassOf<AActor> UKRBuildDescriptor::GetBuildClassInternal() const { return nullptr; }
