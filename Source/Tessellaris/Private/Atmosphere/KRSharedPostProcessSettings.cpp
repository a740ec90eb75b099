/*
 * Turns a settings class into the properties of a post process volume. The values come from the
 * class default object, so no instance is needed, and the result points into that object instead
 * of copying its settings.
 */
#include "Atmosphere/KRSharedPostProcessSettings.h"

#include "Interfaces/Interface_PostProcessVolume.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSharedPostProcessSettings )

FPostProcessVolumeProperties UKRSharedPostProcessSettings::MakeVolumeProperties( TSubclassOf<UKRSharedPostProcessSettings> settings )
{
	FPostProcessVolumeProperties Properties;
	// Without a class the caller gets the properties as constructed.
	if( settings )
	{
		const UKRSharedPostProcessSettings* const Shared = settings.GetDefaultObject();
		Properties.Settings = &Shared->mPostProcessSettings;
		Properties.Priority = Shared->mPriority;
		Properties.BlendRadius = Shared->mBlendRadius;
		Properties.BlendWeight = Shared->mBlendWeight;
		Properties.bIsEnabled = true;
	}
	return Properties;
}
