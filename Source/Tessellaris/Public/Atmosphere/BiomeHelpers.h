#pragma once

#include "CoreMinimal.h"

class UKRBiome;
struct FExponentialFogSettings;
struct FSkyAtmosphereSettings;
struct FSkySphereSettings;

// These functions sample a biome at an hour of the day. They set the values, with their flags, that the biome or one of its base biomes supplies,
// and leave all others as they are. Without a biome, they do nothing.

TESSELLARIS_API void GetBiomeFogSettings( const UKRBiome* biome, float time, FExponentialFogSettings& out_settings );
TESSELLARIS_API void GetBiomeSkySphereSettings( const UKRBiome* biome, float time, FSkySphereSettings& out_settings );
TESSELLARIS_API void GetBiomeAtmosphereSettings( const UKRBiome* biome, float time, FSkyAtmosphereSettings& out_settings );
