/*
 * Samples the curves of a biome at a given hour into the settings for fog, sky sphere and
 * atmosphere. A property that the biome chain does not supply keeps the value and flag the caller
 * passed in, as does everything if the biome is null.
 */
#include "Atmosphere/BiomeHelpers.h"

#include "Atmosphere/KRExponentialFogSettings.h"
#include "Atmosphere/KRSkyAtmosphereSettings.h"
#include "Atmosphere/KRSkySphereSettings.h"
#include "BiomeSampling.h"

void GetBiomeFogSettings( const UKRBiome* biome, float time, FExponentialFogSettings& out_settings )
{
	if( biome )
	{
		KR_FOR_EACH_FOG_PROPERTY( KR_SAMPLE_BIOME_PROPERTY )
	}
}

void GetBiomeSkySphereSettings( const UKRBiome* biome, float time, FSkySphereSettings& out_settings )
{
	if( biome )
	{
		KR_FOR_EACH_SKY_SPHERE_PROPERTY( KR_SAMPLE_BIOME_PROPERTY )
	}
}

void GetBiomeAtmosphereSettings( const UKRBiome* biome, float time, FSkyAtmosphereSettings& out_settings )
{
	if( biome )
	{
		KR_FOR_EACH_SKY_ATMOSPHERE_PROPERTY( KR_SAMPLE_BIOME_PROPERTY )
	}
}
