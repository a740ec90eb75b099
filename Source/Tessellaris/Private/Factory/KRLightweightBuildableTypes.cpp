/*
 * Registers the custom version for the saved data of lightweight instances and implements small
 * helpers on that data.
 */
#include "Factory/KRLightweightBuildableTypes.h"

#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildable.h"
#include "Progression/KRRecipe.h"
#include "Serialization/CustomVersion.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRLightweightBuildableTypes )

// Archives identify the version by this value, so changing it would cut the link to existing
// saves.
const FGuid FRuntimeBuildableInstanceDataVersion::GUID( 0xBA00F45E, 0x573F0061, 0x5AE8F571, 0x694B8FF1 );

static FCustomVersionRegistration RegisterRuntimeBuildableInstanceVersion(
	FRuntimeBuildableInstanceDataVersion::GUID, FRuntimeBuildableInstanceDataVersion::LatestVersion, TEXT( "RuntimeBuildableInstanceVersion" ) );

bool FRuntimeBuildableInstanceData::HasRecipe() const { return BuiltWithRecipe.Get() != nullptr; }

void FRuntimeBuildableInstanceData::ShowInstances()
{
	for( FInstanceHandle* const Handle : InstanceHandles )
	{
		Handle->UnHideInstance( true );
	}
}

// Clears everything listed here but leaves the transform as it was.
void FRuntimeBuildableInstanceData::Reset()
{
	CustomizationData = FFactoryCustomizationData();
	BuiltWithRecipe = nullptr;
	BlueprintProxy.Reset();
	InstanceHandles.Empty();
}
