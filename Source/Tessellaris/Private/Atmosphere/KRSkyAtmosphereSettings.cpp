/*
 * Starts each settings struct with the values of the engine's own sky atmosphere actor, with one
 * assignment per property in the list macro.
 */
#include "Atmosphere/KRSkyAtmosphereSettings.h"

#include "BiomeProperties.h"
#include "Components/SkyAtmosphereComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSkyAtmosphereSettings )

FSkyAtmosphereSettings::FSkyAtmosphereSettings()
{
	const USkyAtmosphereComponent& Defaults = *GetDefault<ASkyAtmosphere>()->GetComponent();
#define KR_TAKE_DEFAULT( Name ) Name = Defaults.Name;
	KR_FOR_EACH_SKY_ATMOSPHERE_PROPERTY( KR_TAKE_DEFAULT )
#undef KR_TAKE_DEFAULT
}
