/*
 * Fills the curves of a new biome with engine defaults, finds the biome that supplies a property
 * and converts older assets. A biome whose override flag for a property is not set leaves that
 * property to its BaseBiome, and so on along the chain. Serialize moves old curve data into the
 * curves with the suffix 2, so that sampling has to know only those.
 */
#include "Atmosphere/KRBiome.h"

#include "BiomeProperties.h"
#include "Components/ExponentialHeightFogComponent.h"
#include "Components/SkyAtmosphereComponent.h"
#include "Save/KRCustomVersions.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBiome )

// A new curve has one key, so its value is the same at every hour.
static constexpr float DefaultKeyHour = 12.f;

static void AddDefaultKey( FRuntimeFloatCurve& curve, float value )
{
	// An external curve would take precedence over the embedded one, and the key added here would
	// have no effect.
	check( !curve.ExternalCurve );
	curve.EditorCurveData.UpdateOrAddKey( DefaultKeyHour, value );
}

static void AddDefaultKey( FRuntimeCurveLinearColor& curve, const FLinearColor& value )
{
	check( !curve.ExternalCurve );
	const float Channels[] = { value.R, value.G, value.B, value.A };
	for( int32 Channel = 0; Channel < 4; ++Channel )
	{
		curve.ColorCurves[ Channel ].UpdateOrAddKey( DefaultKeyHour, Channels[ Channel ] );
	}
}

UKRBiome::UKRBiome()
{
	// The values come from the engine's default components, so the curves of a new biome start out
	// with the look of an untouched component.
	const USkyAtmosphereComponent& Sky = *GetDefault<USkyAtmosphereComponent>();
	const UExponentialHeightFogComponent& Fog = *GetDefault<UExponentialHeightFogComponent>();

#define KR_ADD_SKY_KEY( Name ) AddDefaultKey( Name##2, Sky.Name );
	KR_FOR_EACH_SKY_ATMOSPHERE_PROPERTY( KR_ADD_SKY_KEY )
#undef KR_ADD_SKY_KEY

#define KR_ADD_FOG_KEY( Name ) AddDefaultKey( Name##2, Fog.Name );
	KR_FOR_EACH_FIRST_FOG_PROPERTY( KR_ADD_FOG_KEY )
#undef KR_ADD_FOG_KEY
	AddDefaultKey( SecondFogDensity2, Fog.SecondFogData.FogDensity );
	AddDefaultKey( SecondFogHeightFalloff2, Fog.SecondFogData.FogHeightFalloff );
	AddDefaultKey( SecondFogHeightOffset2, Fog.SecondFogData.FogHeightOffset );
}

// Follows BaseBiome, starting with this biome, until the flag is set. The result is null if the
// chain ends first or runs in a circle.
const UKRBiome* UKRBiome::FindSupplier( bool UKRBiome::* overrideFlag ) const
{
	// The marked biome moves on after 2, 4, 8 and so on steps. So a circle of any length is noticed, and no list of visited biomes is needed.
	const UKRBiome* Biome = this;
	const UKRBiome* MarkedBiome = this;
	for( int32 NumSteps = 1, NextMark = 2; Biome && !( Biome->*overrideFlag ); ++NumSteps )
	{
		Biome = Biome->BaseBiome;
		// In a circle of three biomes without the flag, the mark moves to the third after step 2
		// and to the second after step 4. Step 7 meets the second again and ends the search.
		if( Biome == MarkedBiome )
		{
			return nullptr;
		}
		// The mark may move only after the comparison. If it moved before, the biome would be
		// compared with itself and an ordinary chain would end here.
		if( NumSteps == NextMark )
		{
			MarkedBiome = Biome;
			NextMark *= 2;
		}
	}
	return Biome;
}

// ---------------------------------------------------------------------------------------------------------------------
// Older assets

static bool HasCurveData( const FRuntimeCurveLinearColor& curve )
{
	const FRichCurve( &Channels )[ 4 ] = curve.ColorCurves;
	return curve.ExternalCurve || !Channels[ 0 ].IsEmpty() || !Channels[ 1 ].IsEmpty() || !Channels[ 2 ].IsEmpty() || !Channels[ 3 ].IsEmpty();
}

template<class OldCurveType, class CurveType> static void MoveOldCurve( OldCurveType& oldCurve, CurveType& curve )
{
	curve = oldCurve.mCurveData;
	// Clearing the old curve keeps the data from being stored twice at the next save.
	oldCurve = OldCurveType();
}

void UKRBiome::Serialize( FArchive& ar )
{
	// An asset of version 23 goes through both steps below, one of version 24 only through the
	// second, and one of version 25 through neither.
	constexpr int32 LastVersionWithFogColors = 23, LastVersionWithOldCurves = 24;

	Super::Serialize( ar );
	ar.UsingCustomVersion( FTessellarisCustomVersion::GUID );
	const int32 Version = ar.CustomVer( FTessellarisCustomVersion::GUID );
	if( !ar.IsLoading() || Version > LastVersionWithOldCurves )
	{
		return;
	}

	if( Version <= LastVersionWithFogColors )
	{
		// This must happen before the curves are moved, since the luminance curves filled here are
		// themselves among those moved below.
		FogInscatteringLuminance = FogInscatteringColor;
		DirectionalInscatteringLuminance = DirectionalInscatteringColor;
		// A colour curve that holds data counts as an override, and a flag that is already set
		// stays set.
		OverrideFogInscatteringLuminance |= HasCurveData( FogInscatteringLuminance.mCurveData );
		OverrideDirectionalInscatteringLuminance |= HasCurveData( DirectionalInscatteringLuminance.mCurveData );
	}
#define KR_MOVE_OLD_CURVE( Name ) MoveOldCurve( Name, Name##2 );
	// This replaces the default keys from the constructor as well. On an asset that is already
	// converted it would overwrite the curves with empty ones, which the version check prevents.
	KR_FOR_EACH_READ_PROPERTY( KR_MOVE_OLD_CURVE )
#undef KR_MOVE_OLD_CURVE
}
