/*
 * Gives a part of the level its own look by sampling a biome at an hour of the day and handing the
 * result on in two ways. The fog, sky and air settings are pulled out through getters that fill a
 * struct of the caller, while the colours go to the renderer through the post-process interface,
 * from settings kept inside the volume. A volume takes its place in the list of the world settings
 * by the priority it has when it is added. The long tail of curves and flags carries the data of
 * older volumes and has no part in the sampling.
 */
#pragma once

#include "Curves/CurveFloat.h"
#include "Curves/CurveLinearColor.h"
#include "Engine/Scene.h"
#include "GameFramework/Volume.h"
#include "Interfaces/Interface_PostProcessVolume.h"
#include "KRAtmosphereVolume.generated.h"

// The header uses these four types only through pointers and references, so their names are
// enough, and a change to a biome does not rebuild every user of the volume. Code that creates a
// settings struct or looks into the biome has to include the definition itself.
class UKRBiome;
struct FExponentialFogSettings;
struct FSkyAtmosphereSettings;
struct FSkySphereSettings;

/**
 * A region whose fog, light, air and colours follow a biome.
 *
 * UKRAtmosphereUpdater blends the first three into those of the level. The colours reach the picture through the volume's post-process settings.
 */
UCLASS()
class TESSELLARIS_API AKRAtmosphereVolume : public AVolume, public IInterface_PostProcessVolume
{
	GENERATED_BODY()

public:
	// Unreal also runs the constructor for the class default object, which belongs to no world.
	// Anything that needs the world settings, such as entering their list, therefore has to wait
	// until the components are registered.
	AKRAtmosphereVolume();

	// mLoadedVersion is not a UPROPERTY, so the loading of reflected properties does not fill it.
	// The version has to come from the archive, and this is where the archive is at hand. Unreal
	// also calls this for saving, not only for loading.
	void Serialize( FArchive& ar ) override;
	// Runs after Serialize, so the loaded properties are in place by then. Unreal calls it only
	// for objects that were loaded, not for a volume that has just been spawned.
	void PostLoad() override;
	// In the editor, components can be registered many times in the life of one actor. That
	// AddVolume ignores a volume that is already in the list keeps such repeats harmless.
	void PostRegisterAllComponents() override;
	// The counterpart of PostRegisterAllComponents. Unreal can call it while the engine shuts
	// down, when an actor may no longer have a world.
	void PostUnregisterAllComponents() override;

	// IInterface_PostProcessVolume
	bool EncompassesPoint( FVector point, float sphereRadius = 0.f, float* out_distanceToPoint = nullptr ) override;
	/** The settings are those of the current hour. They stay valid until the next call. */
	FPostProcessVolumeProperties GetProperties() const override;

	// These sample the biome, at an hour of the day or at the current one. See BiomeHelpers.h.
	void GetSettings( float hour, FExponentialFogSettings& out_settings ) const;
	// Takes the current hour; the sky and air getters below have no such form and need an hour
	// from the caller.
	void GetSettings( FExponentialFogSettings& out_settings ) const;
	void GetSkySphereSettings( float hour, FSkySphereSettings& out_settings ) const;
	void GetAtmosphereSettings( float hour, FSkyAtmosphereSettings& out_settings ) const;

	// The volume keeps the biome; callers may read it but not change it. The result is null while
	// no biome is set.
	const UKRBiome* GetBiome() const { return mBiome; }
	// A later change of this value does not sort the list again, so the order of the list and the
	// priorities can differ until the volume is removed and added anew.
	float GetPriority() const { return mPriority; }
	// With the default of 100, a point 40 cm outside lies in the fade and one 150 cm outside is
	// beyond the volume's influence.
	float GetBlendDistance() const { return mBlendDistance; }

private:
	/** Puts the volume into the list of the world settings, behind those of the same priority. Does nothing if it is there already. */
	void AddVolume();
	// The counterpart of AddVolume. As AddVolume skips a volume that it finds in the list, a new
	// priority takes effect only if this runs first.
	void RemoveVolume();

	// Instanced gives each volume a biome object of its own, edited in place, which works because
	// UKRBiome is marked EditInlineNew. Biomes can still share their look through BaseBiome.
	UPROPERTY( EditAnywhere, Instanced, Category = "Atmosphere" )
	TObjectPtr<UKRBiome> mBiome;

	/** Where volumes overlap, the one with the higher priority wins. A registered volume keeps its place when this changes. */
	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	float mPriority = 1.f;

	/** The distance outside the volume, in cm, over which its influence fades out. */
	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	float mBlendDistance = 100.f;

	/** The weight of the colours. */
	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	float mBlendWeight = 1.f;

	// The properties handed to the renderer hold only a pointer to the settings, so these must
	// outlive the call of GetProperties. They are mutable because that method is const yet has to
	// renew them for the hour.
	mutable FPostProcessSettings mPostProcessSettings;

	/** The version with which the volume was saved. */
	int32 mLoadedVersion;

	// --- What volumes had before they had a biome. It is only loaded and stored ---

	UPROPERTY()
	FRuntimeFloatCurve mFogHeight;
	// Unreal matches saved values to properties by name and type. Renaming or removing one of
	// these without a redirect would drop its value from older volumes at the next save.
	UPROPERTY()
	FRuntimeFloatCurve mFogDensity;
	UPROPERTY()
	FRuntimeCurveLinearColor mFogInscatteringColor;
	UPROPERTY()
	FRuntimeFloatCurve mFullyDirectionalInscatteringColorDistance;
	UPROPERTY()
	FRuntimeFloatCurve mNonDirectionalInscatteringColorDistance;
	UPROPERTY()
	FRuntimeFloatCurve mDirectionalInscatteringExponent;
	UPROPERTY()
	FRuntimeFloatCurve mDirectionalInscatteringStartDistance;
	UPROPERTY()
	FRuntimeCurveLinearColor mDirectionalInscatteringColor;
	UPROPERTY()
	FRuntimeFloatCurve mFogHeightFalloff;
	UPROPERTY()
	FRuntimeFloatCurve mFogMaxOpacity;
	UPROPERTY()
	FRuntimeFloatCurve mStartDistance;
	UPROPERTY()
	FRuntimeFloatCurve mFogCutoffDistance;
	UPROPERTY()
	FRuntimeCurveLinearColor mHorizonColorCurve;
	UPROPERTY()
	FRuntimeCurveLinearColor mZenithColorCurve;
	UPROPERTY()
	FRuntimeCurveLinearColor mCloudColorCurve;
	UPROPERTY()
	FRuntimeCurveLinearColor mSunLightColorCurve;
	UPROPERTY()
	FRuntimeCurveLinearColor mMoonLightColorCurve;
	UPROPERTY()
	FRuntimeFloatCurve mSunIntensity;
	UPROPERTY()
	FRuntimeFloatCurve mMoonIntensity;
	UPROPERTY()
	FRuntimeFloatCurve mCloudOpacity;
	UPROPERTY()
	FRuntimeFloatCurve mWhiteTemp;
	UPROPERTY()
	FRuntimeFloatCurve mWhiteTint;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorSaturation;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorContrast;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorGamma;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorGain;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorOffset;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorSaturationShadows;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorContrastShadows;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorGammaShadows;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorGainShadows;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorOffsetShadows;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorSaturationMidtones;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorContrastMidtones;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorGammaMidtones;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorGainMidtones;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorOffsetMidtones;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorSaturationHighlights;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorContrastHighlights;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorGammaHighlights;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorGainHighlights;
	UPROPERTY()
	FRuntimeCurveLinearColor mColorOffsetHighlights;
	UPROPERTY()
	FRuntimeFloatCurve mColorCorrectionHighlightsMin;
	UPROPERTY()
	FRuntimeFloatCurve mColorCorrectionShadowsMax;
	UPROPERTY()
	FRuntimeFloatCurve mBlueCorrection;
	UPROPERTY()
	FRuntimeFloatCurve mExpandGamut;
	UPROPERTY()
	FRuntimeCurveLinearColor mSceneColorTint;
	UPROPERTY()
	FRuntimeFloatCurve mFilmSlope;
	UPROPERTY()
	FRuntimeFloatCurve mFilmToe;
	UPROPERTY()
	FRuntimeFloatCurve mFilmShoulder;
	UPROPERTY()
	FRuntimeFloatCurve mFilmBlackClip;
	UPROPERTY()
	FRuntimeFloatCurve mFilmWhiteClip;
	// Separate from mColorContrast, mColorGain and mColorSaturation above. UKRBiome has no curves
	// under these three short names.
	UPROPERTY()
	FRuntimeCurveLinearColor mContrast;
	UPROPERTY()
	FRuntimeCurveLinearColor mGain;
	UPROPERTY()
	FRuntimeCurveLinearColor mSaturation;

	// One flag for each of the 55 curves above, though in a different order; as single bits they
	// fit into seven bytes. A value equal to its default is normally not written, so changing a
	// default here would also change what older volumes load.
	UPROPERTY()
	uint8 mEnableContrast : 1 = false;
	UPROPERTY()
	uint8 mEnableGain : 1 = false;
	UPROPERTY()
	uint8 mEnableSaturation : 1 = false;
	UPROPERTY()
	uint8 mEnableFogHeight : 1 = false;
	UPROPERTY()
	uint8 mEnableFogDensity : 1 = false;
	UPROPERTY()
	uint8 mEnableFogInscatteringColor : 1 = false;
	UPROPERTY()
	uint8 mEnableFullyDirectionalInscatteringColorDistance : 1 = false;
	UPROPERTY()
	uint8 mEnableNonDirectionalInscatteringColorDistance : 1 = false;
	UPROPERTY()
	uint8 mEnableDirectionalInscatteringExponent : 1 = false;
	UPROPERTY()
	uint8 mEnableDirectionalInscatteringStartDistance : 1 = false;
	UPROPERTY()
	uint8 mEnableDirectionalInscatteringColor : 1 = false;
	UPROPERTY()
	uint8 mEnableFogHeightFalloff : 1 = false;
	UPROPERTY()
	uint8 mEnableFogMaxOpacity : 1 = false;
	UPROPERTY()
	uint8 mEnableStartDistance : 1 = false;
	UPROPERTY()
	uint8 mEnableFogCutoffDistance : 1 = false;
	// The eight sky flags from here to mOverrideCloudOpacity begin with mOverride instead of
	// mEnable. Code that derives a flag's name from its curve has to allow for that.
	UPROPERTY()
	uint8 mOverrideHorizonColor : 1 = false;
	UPROPERTY()
	uint8 mOverrideZenithColor : 1 = false;
	UPROPERTY()
	uint8 mOverrideCloudColor : 1 = false;
	UPROPERTY()
	uint8 mOverrideSunLightColor : 1 = false;
	UPROPERTY()
	uint8 mOverrideMoonLightColor : 1 = false;
	UPROPERTY()
	uint8 mOverrideSunIntensity : 1 = false;
	UPROPERTY()
	uint8 mOverrideMoonIntensity : 1 = false;
	UPROPERTY()
	uint8 mOverrideCloudOpacity : 1 = false;
	UPROPERTY()
	uint8 mEnableWhiteTemp : 1 = false;
	UPROPERTY()
	uint8 mEnableWhiteTint : 1 = false;
	UPROPERTY()
	uint8 mEnableColorSaturation : 1 = false;
	UPROPERTY()
	uint8 mEnableColorContrast : 1 = false;
	UPROPERTY()
	uint8 mEnableColorGamma : 1 = false;
	UPROPERTY()
	uint8 mEnableColorGain : 1 = false;
	UPROPERTY()
	uint8 mEnableColorOffset : 1 = false;
	UPROPERTY()
	uint8 mEnableColorSaturationShadows : 1 = false;
	UPROPERTY()
	uint8 mEnableColorContrastShadows : 1 = false;
	UPROPERTY()
	uint8 mEnableColorGammaShadows : 1 = false;
	UPROPERTY()
	uint8 mEnableColorGainShadows : 1 = false;
	UPROPERTY()
	uint8 mEnableColorOffsetShadows : 1 = false;
	UPROPERTY()
	uint8 mEnableColorSaturationMidtones : 1 = false;
	UPROPERTY()
	uint8 mEnableColorContrastMidtones : 1 = false;
	UPROPERTY()
	uint8 mEnableColorGammaMidtones : 1 = false;
	UPROPERTY()
	uint8 mEnableColorGainMidtones : 1 = false;
	UPROPERTY()
	uint8 mEnableColorOffsetMidtones : 1 = false;
	UPROPERTY()
	uint8 mEnableColorSaturationHighlights : 1 = false;
	UPROPERTY()
	uint8 mEnableColorContrastHighlights : 1 = false;
	UPROPERTY()
	uint8 mEnableColorGammaHighlights : 1 = false;
	UPROPERTY()
	uint8 mEnableColorGainHighlights : 1 = false;
	UPROPERTY()
	uint8 mEnableColorOffsetHighlights : 1 = false;
	UPROPERTY()
	uint8 mEnableColorCorrectionHighlightsMin : 1 = false;
	UPROPERTY()
	uint8 mEnableColorCorrectionShadowsMax : 1 = false;
	UPROPERTY()
	uint8 mEnableBlueCorrection : 1 = false;
	UPROPERTY()
	uint8 mEnableExpandGamut : 1 = false;
	UPROPERTY()
	uint8 mEnableSceneColorTint : 1 = false;
	UPROPERTY()
	uint8 mEnableFilmSlope : 1 = false;
	UPROPERTY()
	uint8 mEnableFilmToe : 1 = false;
	UPROPERTY()
	uint8 mEnableFilmShoulder : 1 = false;
	UPROPERTY()
	uint8 mEnableFilmBlackClip : 1 = false;
	UPROPERTY()
	uint8 mEnableFilmWhiteClip : 1 = false;
};
