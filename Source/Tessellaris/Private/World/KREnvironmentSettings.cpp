/*
 * Hands out the material parameter collections for world bounds and weather, read from the default
 * object of the environment settings and not from an instance, and defines the two parameter names
 * for the world bounds.
 */
#include "World/KREnvironmentSettings.h"

#include "KRGlobalSettings.h"
#include "Materials/MaterialParameterCollection.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KREnvironmentSettings )

const FName UKREnvironmentSettings::WorldBoundsMinName( TEXT( "Min2D" ) );
const FName UKREnvironmentSettings::WorldBoundsExtentName( TEXT( "Bounds2D" ) );

UMaterialParameterCollection* UKREnvironmentSettings::GetWorldBoundsParameters()
{
	return UKRGlobalSettings::GetEnvironmentSettingsCDO()->mWorldBoundsParameters;
}

UMaterialParameterCollection* UKREnvironmentSettings::GetWeatherParameters() { return UKRGlobalSettings::GetEnvironmentSettingsCDO()->mWeatherParameters; }
