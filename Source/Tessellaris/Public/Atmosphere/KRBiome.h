/*
 * Holds the look of a region as curves over the day, with inheritance decided for each property on
 * its own. A reader passes the flag of a property to FindSupplier and then samples the matching
 * curve of the biome it gets back, so one sampled look can mix curves from several biomes of a
 * chain. Null means that no biome of the chain sets the flag, and every reader has to deal with
 * it. The wrapper structs and the curves without a 2 in their names serve only the loading of
 * older assets, whose values move to the newer curves before anyone samples them.
 */
#pragma once

#include "Curves/CurveFloat.h"
#include "Curves/CurveLinearColor.h"
#include "UObject/Object.h"
#include "KRBiome.generated.h"

/** The weather states that a biome can name in its mask. */
UENUM( BlueprintType, meta=( Bitflags ) )
enum class EWeatherStateMask : uint8
{
	/* The values are bit positions, not masks: a state is tested with 1 << value. A mask with
	   Cloudy and Foggy is ( 1 << 1 ) | ( 1 << 5 ) = 34. Clear has the value 0, so using it as a
	   mask directly would never match. */
	Clear,
	Cloudy,
	Rainy,
	Windy,
	Stormy,
	/* New states belong behind this one, because inserting or reordering changes the meaning of
	   saved masks. WeatherStatesMask has eight bits, of which six are taken, so there is room for
	   two more. */
	Foggy,
};

/** The form in which older assets stored a curve of numbers. It only exists to load them. */
USTRUCT()
struct FCyclicRuntimeFloatCurve
{
	/* The name of the struct and that of its member are part of the saved format. Renaming either
	   without a redirect would leave the old curves empty after loading. */
	GENERATED_BODY()

	UPROPERTY()
	FRuntimeFloatCurve mCurveData;
};

/** The form in which older assets stored a curve of colours. It only exists to load them. */
USTRUCT()
struct FCyclicRuntimeColorCurve
{
	/* Like its counterpart for numbers, but with four curves inside, one each for red, green, blue
	   and alpha. */
	GENERATED_BODY()

	UPROPERTY()
	FRuntimeCurveLinearColor mCurveData;
};

/**
 * The look of a region over the hours of the day: its fog, its light, its air and its colours.
 *
 * Each property P has a curve P2 and a flag OverrideP. While the flag is not set, the base biome supplies the property. The curve P is how older
 * assets stored it; loading moves it to P2. BiomeProperties.h lists the properties by who reads them.
 */
UCLASS( BlueprintType, EditInlineNew )
class TESSELLARIS_API UKRBiome : public UObject
{
	GENERATED_BODY()

public:
	/* Values that equal the defaults are normally left out of saved assets. Changing a default,
	   here or at a member, thus also changes existing biomes that never set that member. */
	UKRBiome();

	/* The old curves have their values only once the base class has read the properties, so moving
	   them has to come after that call. Saving passes through here as well, and there is nothing
	   to move then. */
	void Serialize( FArchive& ar ) override;

	/** Returns the first biome of the chain of base biomes whose flag is set, or null. A chain that runs in a circle ends after one round. */
	const UKRBiome* FindSupplier( bool UKRBiome::* overrideFlag ) const;

	/** Supplies the properties that this biome does not override. */
	UPROPERTY( EditAnywhere, Category = "Biome" )
	TObjectPtr<UKRBiome> BaseBiome;

	UPROPERTY( EditAnywhere, Category = "Biome" )
	FName DebugName;

	/** For content; no native class reads it. */
	UPROPERTY( EditAnywhere, Category = "Biome", meta = ( Bitmask, BitmaskEnum = "/Script/Tessellaris.EWeatherStateMask" ) )
	uint8 WeatherStatesMask = 0;

	/* Old and new curve need two names because they differ in type. Under a single name, the saved
	   wrapper would not fit the plain curve. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve FogHeight;
	/* A runtime curve holds either keys of its own or a reference to a curve asset, which takes
	   precedence. Blueprints that read this get the curve of this very biome, even where the flag
	   is off and a base biome supplies the value. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Fog" )
	FRuntimeFloatCurve FogHeight2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve FogDensity;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Fog" )
	FRuntimeFloatCurve FogDensity2;

	/* An even older name beside FogInscatteringLuminance. It has neither a curve with a 2 nor a
	   flag of its own; OverrideFogInscatteringLuminance is the only flag for this colour. */
	UPROPERTY()
	FCyclicRuntimeColorCurve FogInscatteringColor;
	UPROPERTY()
	FCyclicRuntimeColorCurve FogInscatteringLuminance;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Fog" )
	FRuntimeCurveLinearColor FogInscatteringLuminance2;

	/* In Unreal's height fog, this distance and the next matter only with an inscattering cubemap.
	   The cubemap is blurred at the non-directional distance and sharp at this one, so this should
	   be the larger of the two. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve FullyDirectionalInscatteringColorDistance;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Fog" )
	FRuntimeFloatCurve FullyDirectionalInscatteringColorDistance2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve NonDirectionalInscatteringColorDistance;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Fog" )
	FRuntimeFloatCurve NonDirectionalInscatteringColorDistance2;

	/* In Unreal's height fog, a larger exponent narrows the glow around the sun. At 60 degrees
	   from it the cosine is 0.5, so an exponent of 2 leaves 0.25 of the glow and one of 4 only
	   0.0625. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve DirectionalInscatteringExponent;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Fog" )
	FRuntimeFloatCurve DirectionalInscatteringExponent2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve DirectionalInscatteringStartDistance;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Fog" )
	FRuntimeFloatCurve DirectionalInscatteringStartDistance2;

	/* As with the fog's own colour, two old names stand beside one newer curve, and the flag goes
	   by the name with Luminance. */
	UPROPERTY()
	FCyclicRuntimeColorCurve DirectionalInscatteringColor;
	UPROPERTY()
	FCyclicRuntimeColorCurve DirectionalInscatteringLuminance;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Fog" )
	FRuntimeCurveLinearColor DirectionalInscatteringLuminance2;

	/* In Unreal's height fog, a larger value makes the fog thin out faster with height. At 0.2 the
	   density halves about every 50 m. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve FogHeightFalloff;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Fog" )
	FRuntimeFloatCurve FogHeightFalloff2;

	/* An opacity from 0 to 1. At 0.8, a fifth of the scene's colour still shows through the
	   thickest fog. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve FogMaxOpacity;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Fog" )
	FRuntimeFloatCurve FogMaxOpacity2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve StartDistance;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Fog" )
	FRuntimeFloatCurve StartDistance2;

	/* Unreal's height fog leaves out whatever lies beyond this distance; 0 turns the cutoff off
	   and does not mean that there is no fog. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve FogCutoffDistance;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Fog" )
	FRuntimeFloatCurve FogCutoffDistance2;

	/* Unreal's height fog can add a second layer with a density and a falloff of its own. While
	   its density is 0 the layer adds nothing, whatever the other two curves say. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve SecondFogDensity;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Fog" )
	FRuntimeFloatCurve SecondFogDensity2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve SecondFogHeightFalloff;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Fog" )
	FRuntimeFloatCurve SecondFogHeightFalloff2;

	/* Relative to the height of the fog, not to the world. With the fog at 500 and an offset of
	   200, the second layer sits at 700 and follows when the fog's height changes. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve SecondFogHeightOffset;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Fog" )
	FRuntimeFloatCurve SecondFogHeightOffset2;

	UPROPERTY()
	FCyclicRuntimeColorCurve CloudColor;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Sky" )
	FRuntimeCurveLinearColor CloudColor2;

	UPROPERTY()
	FCyclicRuntimeColorCurve SunLightColor;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Sky" )
	FRuntimeCurveLinearColor SunLightColor2;

	UPROPERTY()
	FCyclicRuntimeColorCurve MoonLightColor;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Sky" )
	FRuntimeCurveLinearColor MoonLightColor2;

	/* Colour and intensity of a light have separate flags. A biome can dim the sun and still take
	   its colour from the base biome. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve SunIntensity;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Sky" )
	FRuntimeFloatCurve SunIntensity2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve MoonIntensity;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Sky" )
	FRuntimeFloatCurve MoonIntensity2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve CloudOpacity;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Sky" )
	FRuntimeFloatCurve CloudOpacity2;

	/** For content; no native class reads it. */
	UPROPERTY( EditAnywhere, Category = "Biome" )
	float mBlendWeight = 0.f;

	/* A colour temperature in Kelvin. With Unreal's default white balance, 6500 is neutral, so a
	   value near 0 is not a harmless default. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve WhiteTemp;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeFloatCurve WhiteTemp2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve WhiteTint;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeFloatCurve WhiteTint2;

	/* Unreal's grading values have four components, the last of which acts on all three colours.
	   For saturation, contrast, gamma and gain, 1 is neutral; a gain with 1.5 in red and 2 in
	   alpha scales red by 3. */
	UPROPERTY()
	FCyclicRuntimeColorCurve ColorSaturation;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorSaturation2;

	UPROPERTY()
	FCyclicRuntimeColorCurve ColorContrast;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorContrast2;

	UPROPERTY()
	FCyclicRuntimeColorCurve ColorGamma;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorGamma2;

	UPROPERTY()
	FCyclicRuntimeColorCurve ColorGain;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorGain2;

	/* Offsets are added, not multiplied, so here 0 is neutral, in alpha too. */
	UPROPERTY()
	FCyclicRuntimeColorCurve ColorOffset;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorOffset2;

	/* Unreal combines the values for a tonal range with the general ones instead of replacing
	   them. A general saturation of 0.5 and one of 0.8 here give 0.4 in the shadows; offsets are
	   summed. */
	UPROPERTY()
	FCyclicRuntimeColorCurve ColorSaturationShadows;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorSaturationShadows2;

	UPROPERTY()
	FCyclicRuntimeColorCurve ColorContrastShadows;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorContrastShadows2;

	UPROPERTY()
	FCyclicRuntimeColorCurve ColorGammaShadows;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorGammaShadows2;

	UPROPERTY()
	FCyclicRuntimeColorCurve ColorGainShadows;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorGainShadows2;

	UPROPERTY()
	FCyclicRuntimeColorCurve ColorOffsetShadows;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorOffsetShadows2;

	/* Midtones get the weight that shadows and highlights leave over, so their extent follows from
	   the two limits further below. */
	UPROPERTY()
	FCyclicRuntimeColorCurve ColorSaturationMidtones;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorSaturationMidtones2;

	UPROPERTY()
	FCyclicRuntimeColorCurve ColorContrastMidtones;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorContrastMidtones2;

	UPROPERTY()
	FCyclicRuntimeColorCurve ColorGammaMidtones;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorGammaMidtones2;

	UPROPERTY()
	FCyclicRuntimeColorCurve ColorGainMidtones;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorGainMidtones2;

	UPROPERTY()
	FCyclicRuntimeColorCurve ColorOffsetMidtones;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorOffsetMidtones2;

	UPROPERTY()
	FCyclicRuntimeColorCurve ColorSaturationHighlights;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorSaturationHighlights2;

	UPROPERTY()
	FCyclicRuntimeColorCurve ColorContrastHighlights;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorContrastHighlights2;

	UPROPERTY()
	FCyclicRuntimeColorCurve ColorGammaHighlights;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorGammaHighlights2;

	UPROPERTY()
	FCyclicRuntimeColorCurve ColorGainHighlights;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorGainHighlights2;

	UPROPERTY()
	FCyclicRuntimeColorCurve ColorOffsetHighlights;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeCurveLinearColor ColorOffsetHighlights2;

	/* The brightness from which the highlight values begin to count. With 0.5 here and 0.09 for
	   the shadows' limit, a pixel of brightness 0.3 takes the midtone values alone. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve ColorCorrectionHighlightsMin;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeFloatCurve ColorCorrectionHighlightsMin2;

	/* The brightness at which the shadow values have faded out. It should stay below the limit for
	   the highlights, or the ranges overlap and squeeze the midtones. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve ColorCorrectionShadowsMax;
	/* Unlike their neighbours, this curve and the next three, up to SceneColorTint2, are not open
	   to Blueprints. */
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	FRuntimeFloatCurve ColorCorrectionShadowsMax2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve BlueCorrection;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	FRuntimeFloatCurve BlueCorrection2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve ExpandGamut;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	FRuntimeFloatCurve ExpandGamut2;

	/* A factor on the colour of the whole scene, so white is neutral and black blanks the picture. */
	UPROPERTY()
	FCyclicRuntimeColorCurve SceneColorTint;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	FRuntimeCurveLinearColor SceneColorTint2;

	/* The five film values shape one tone curve together. As each has its own flag, a biome that
	   overrides only some of them bends a curve whose other values come from its base and should
	   be checked with that base. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve FilmSlope;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeFloatCurve FilmSlope2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve FilmToe;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeFloatCurve FilmToe2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve FilmShoulder;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeFloatCurve FilmShoulder2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve FilmBlackClip;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeFloatCurve FilmBlackClip2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve FilmWhiteClip;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Color Grading" )
	FRuntimeFloatCurve FilmWhiteClip2;

	/* Unreal's sky multiplies this colour by the scale below. The colour ( 0.2, 0.4, 1 ) with a
	   scale of 0.03 gives ( 0.006, 0.012, 0.03 ), so overriding only one of the two also changes
	   the effect of the inherited other. */
	UPROPERTY()
	FCyclicRuntimeColorCurve RayleighScattering;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Atmosphere" )
	FRuntimeCurveLinearColor RayleighScattering2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve RayleighScatteringScale;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Atmosphere" )
	FRuntimeFloatCurve RayleighScatteringScale2;

	/* The altitude in km over which the density falls to about 37 %. With a value of 8, some 14 %
	   is left at 16 km. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve RayleighExponentialDistribution;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Atmosphere" )
	FRuntimeFloatCurve RayleighExponentialDistribution2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve MieScatteringScale;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Atmosphere" )
	FRuntimeFloatCurve MieScatteringScale2;

	UPROPERTY()
	FCyclicRuntimeColorCurve MieScattering;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Atmosphere" )
	FRuntimeCurveLinearColor MieScattering2;

	/* Scattering redirects light while absorption removes it; both make the haze denser, so
	   raising this darkens the haze instead of brightening it. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve MieAbsorptionScale;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Atmosphere" )
	FRuntimeFloatCurve MieAbsorptionScale2;

	UPROPERTY()
	FCyclicRuntimeColorCurve MieAbsorption;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Atmosphere" )
	FRuntimeCurveLinearColor MieAbsorption2;

	/* 0 scatters evenly in all directions; values towards 1 send the light forward and tighten the
	   halo around the sun. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve MieAnisotropy;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Atmosphere" )
	FRuntimeFloatCurve MieAnisotropy2;

	UPROPERTY()
	FCyclicRuntimeFloatCurve MieExponentialDistribution;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Atmosphere" )
	FRuntimeFloatCurve MieExponentialDistribution2;

	/* A biome can vary the strength and the colour of this absorption, but not its distribution
	   over the altitude, for which there is no curve here. */
	UPROPERTY()
	FCyclicRuntimeFloatCurve OtherAbsorptionScale;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Atmosphere" )
	FRuntimeFloatCurve OtherAbsorptionScale2;

	UPROPERTY()
	FCyclicRuntimeColorCurve OtherAbsorption;
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Atmosphere" )
	FRuntimeCurveLinearColor OtherAbsorption2;

	/* The flags are full bools and not single bits because FindSupplier takes a pointer to the
	   member, which C++ does not allow for bit-fields. If this is false here and true in the base
	   biome, FindSupplier( &UKRBiome::OverrideFogDensity ) returns the base, and its FogDensity2
	   counts. */
	UPROPERTY( EditAnywhere, Category = "Fog" )
	bool OverrideFogDensity = false;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	bool OverrideFogInscatteringLuminance = false;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	bool OverrideFullyDirectionalInscatteringColorDistance = false;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	bool OverrideNonDirectionalInscatteringColorDistance = false;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	bool OverrideDirectionalInscatteringExponent = false;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	bool OverrideDirectionalInscatteringStartDistance = false;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	bool OverrideDirectionalInscatteringLuminance = false;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	bool OverrideFogHeightFalloff = false;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	bool OverrideFogMaxOpacity = false;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	bool OverrideStartDistance = false;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	bool OverrideFogCutoffDistance = false;
	/* Stands apart from its curve, which comes first among the fog curves. Flags and curves belong
	   together by name, not by position. */
	UPROPERTY( EditAnywhere, Category = "Fog" )
	bool OverrideFogHeight = false;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	bool OverrideSecondFogDensity = false;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	bool OverrideSecondFogHeightFalloff = false;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	bool OverrideSecondFogHeightOffset = false;
	UPROPERTY( EditAnywhere, Category = "Sky" )
	bool OverrideZenithColor = false;
	UPROPERTY( EditAnywhere, Category = "Sky" )
	bool OverrideCloudColor = false;
	UPROPERTY( EditAnywhere, Category = "Sky" )
	bool OverrideSunLightColor = false;
	UPROPERTY( EditAnywhere, Category = "Sky" )
	bool OverrideMoonLightColor = false;
	UPROPERTY( EditAnywhere, Category = "Sky" )
	bool OverrideSunIntensity = false;
	UPROPERTY( EditAnywhere, Category = "Sky" )
	bool OverrideMoonIntensity = false;
	UPROPERTY( EditAnywhere, Category = "Sky" )
	bool OverrideCloudOpacity = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideWhiteTemp = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideWhiteTint = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorSaturation = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorContrast = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorGamma = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorGain = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorOffset = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorSaturationShadows = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorContrastShadows = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorGammaShadows = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorGainShadows = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorOffsetShadows = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorSaturationMidtones = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorContrastMidtones = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorGammaMidtones = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorGainMidtones = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorOffsetMidtones = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorSaturationHighlights = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorContrastHighlights = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorGammaHighlights = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorGainHighlights = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorOffsetHighlights = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorCorrectionHighlightsMin = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideColorCorrectionShadowsMax = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideBlueCorrection = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideExpandGamut = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideSceneColorTint = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideFilmSlope = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideFilmToe = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideFilmShoulder = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideFilmBlackClip = false;
	UPROPERTY( EditAnywhere, Category = "Color Grading" )
	bool OverrideFilmWhiteClip = false;
	/* None of the flags is open to Blueprints, so a Blueprint can read a curve but cannot tell
	   from the biome whether that curve is in force. */
	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	bool OverrideRayleighScattering = false;
	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	bool OverrideRayleighScatteringScale = false;
	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	bool OverrideRayleighExponentialDistribution = false;
	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	bool OverrideMieScatteringScale = false;
	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	bool OverrideMieScattering = false;
	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	bool OverrideMieAbsorptionScale = false;
	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	bool OverrideMieAbsorption = false;
	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	bool OverrideMieAnisotropy = false;
	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	bool OverrideMieExponentialDistribution = false;
	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	bool OverrideOtherAbsorptionScale = false;
	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	bool OverrideOtherAbsorption = false;
};
