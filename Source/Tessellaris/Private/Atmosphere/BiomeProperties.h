#pragma once

// The properties of a biome, grouped by who reads them. Each list hands the name of every property to a macro.
// For a property P, UKRBiome has the curve P2, the older curve P and the flag OverrideP, and the settings of the group have the value P and the flag bOverride_P.

/** The properties that a height fog component has under the same name. */
#define KR_FOR_EACH_FIRST_FOG_PROPERTY( DO ) \
	DO( FogDensity ) \
	DO( FogInscatteringLuminance ) \
	DO( FullyDirectionalInscatteringColorDistance ) \
	DO( NonDirectionalInscatteringColorDistance ) \
	DO( DirectionalInscatteringExponent ) \
	DO( DirectionalInscatteringStartDistance ) \
	DO( DirectionalInscatteringLuminance ) \
	DO( FogHeightFalloff ) \
	DO( FogMaxOpacity ) \
	DO( StartDistance ) \
	DO( FogCutoffDistance )

/** FExponentialFogSettings */
#define KR_FOR_EACH_FOG_PROPERTY( DO ) \
	KR_FOR_EACH_FIRST_FOG_PROPERTY( DO ) \
	DO( FogHeight ) \
	DO( SecondFogDensity ) \
	DO( SecondFogHeightFalloff ) \
	DO( SecondFogHeightOffset )

/** FSkySphereSettings */
#define KR_FOR_EACH_SKY_SPHERE_PROPERTY( DO ) \
	DO( SunLightColor ) \
	DO( MoonLightColor ) \
	DO( SunIntensity ) \
	DO( MoonIntensity )

/** FPostProcessSettings */
#define KR_FOR_EACH_COLOR_GRADING_PROPERTY( DO ) \
	DO( WhiteTemp ) \
	DO( WhiteTint ) \
	DO( ColorSaturation ) \
	DO( ColorContrast ) \
	DO( ColorGamma ) \
	DO( ColorGain ) \
	DO( ColorOffset ) \
	DO( ColorSaturationShadows ) \
	DO( ColorContrastShadows ) \
	DO( ColorGammaShadows ) \
	DO( ColorGainShadows ) \
	DO( ColorOffsetShadows ) \
	DO( ColorSaturationMidtones ) \
	DO( ColorContrastMidtones ) \
	DO( ColorGammaMidtones ) \
	DO( ColorGainMidtones ) \
	DO( ColorOffsetMidtones ) \
	DO( ColorSaturationHighlights ) \
	DO( ColorContrastHighlights ) \
	DO( ColorGammaHighlights ) \
	DO( ColorGainHighlights ) \
	DO( ColorOffsetHighlights ) \
	DO( ColorCorrectionHighlightsMin ) \
	DO( ColorCorrectionShadowsMax ) \
	DO( BlueCorrection ) \
	DO( ExpandGamut ) \
	DO( SceneColorTint ) \
	DO( FilmSlope ) \
	DO( FilmToe ) \
	DO( FilmShoulder ) \
	DO( FilmBlackClip ) \
	DO( FilmWhiteClip )

/** FSkyAtmosphereSettings. A sky atmosphere component has these under the same name. */
#define KR_FOR_EACH_SKY_ATMOSPHERE_PROPERTY( DO ) \
	DO( RayleighScattering ) \
	DO( RayleighScatteringScale ) \
	DO( RayleighExponentialDistribution ) \
	DO( MieScatteringScale ) \
	DO( MieScattering ) \
	DO( MieAbsorptionScale ) \
	DO( MieAbsorption ) \
	DO( MieAnisotropy ) \
	DO( MieExponentialDistribution ) \
	DO( OtherAbsorptionScale ) \
	DO( OtherAbsorption )

/** All properties with a reader */
#define KR_FOR_EACH_READ_PROPERTY( DO ) \
	KR_FOR_EACH_FOG_PROPERTY( DO ) \
	KR_FOR_EACH_SKY_SPHERE_PROPERTY( DO ) \
	KR_FOR_EACH_COLOR_GRADING_PROPERTY( DO ) \
	KR_FOR_EACH_SKY_ATMOSPHERE_PROPERTY( DO )
