/*
 * A volume that takes its look from a biome, sampled at the time of day. Registering its
 * components enters it in the post process list of the world and, sorted by priority, in
 * mFogVolumes of the world settings; unregistering takes it out of both. Colour grading is fetched
 * through GetProperties, while the settings for fog, sky sphere and atmosphere are handed out for
 * an hour that the caller chooses. Serialize and PostLoad work as a pair to bring older volumes up
 * to date.
 */
#include "Atmosphere/KRAtmosphereVolume.h"

#include "Atmosphere/BiomeHelpers.h"
#include "Atmosphere/KRExponentialFogSettings.h"
#include "BiomeSampling.h"
#include "Components/BrushComponent.h"
#include "Engine/CollisionProfile.h"
#include "Engine/World.h"
#include "KRWorldSettings.h"
#include "Save/KRCustomVersions.h"
#include "World/KRTimeSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAtmosphereVolume )

/** Gives a colour curve without keys the value black, with full opacity. */
static void SetDefaultToBlack( FRuntimeCurveLinearColor& curve )
{
	constexpr int32 Alpha = 3;
	for( int32 Channel = 0; Channel < 4; ++Channel )
	{
		curve.ColorCurves[ Channel ].DefaultValue = Channel == Alpha ? 1.f : 0.f;
	}
}

// The version counts as the latest until Serialize reads another one, so only loaded data can be
// taken for old.
AKRAtmosphereVolume::AKRAtmosphereVolume()
	: mLoadedVersion( FTessellarisCustomVersion::LatestVersion )
{
	mBiome = CreateDefaultSubobject<UKRBiome>( TEXT( "Biome" ) );

	// Nothing collides with the volume, but the distance to its shape must be known.
	GetBrushComponent()->SetCollisionProfileName( UCollisionProfile::NoCollision_ProfileName );
	// A component without collision would otherwise have no physics state, and the distance is
	// measured against that state.
	GetBrushComponent()->bAlwaysCreatePhysicsState = true;
	// Brushes are hidden from the start, and a hidden volume has no influence.
	SetHidden( false );

	// A default value is used only while its curve has no keys, so these numbers do not affect a
	// curve that has been filled in.
	mFogHeight.EditorCurveData.DefaultValue = 5000.f;
	mFogDensity.EditorCurveData.DefaultValue = 0.02f;
	mFullyDirectionalInscatteringColorDistance.EditorCurveData.DefaultValue = 100000.f;
	mNonDirectionalInscatteringColorDistance.EditorCurveData.DefaultValue = 1000.f;
	mDirectionalInscatteringExponent.EditorCurveData.DefaultValue = 4.f;
	mDirectionalInscatteringStartDistance.EditorCurveData.DefaultValue = 10000.f;
	mFogHeightFalloff.EditorCurveData.DefaultValue = 0.2f;
	mFogMaxOpacity.EditorCurveData.DefaultValue = 1.f;
	mStartDistance.EditorCurveData.DefaultValue = 0.f;
	mFogCutoffDistance.EditorCurveData.DefaultValue = 0.f;
	SetDefaultToBlack( mFogInscatteringColor );
	SetDefaultToBlack( mDirectionalInscatteringColor );
}

void AKRAtmosphereVolume::Serialize( FArchive& ar )
{
	Super::Serialize( ar );
	// This has to come before the version is asked for. When saving, it also records the current
	// version in the archive.
	ar.UsingCustomVersion( FTessellarisCustomVersion::GUID );
	if( ar.IsLoading() )
	{
		mLoadedVersion = ar.CustomVer( FTessellarisCustomVersion::GUID );
	}
}

void AKRAtmosphereVolume::PostLoad()
{
	Super::PostLoad();
	constexpr int32 LastVersionWithShortNames = 14;
	// Up to version 14 the values are in the fields with the short names. From version 15 on the
	// copy must not run, because it would overwrite the long-named fields with whatever the short
	// ones hold.
	if( mLoadedVersion <= LastVersionWithShortNames )
	{
		mColorSaturation = mSaturation;
		mColorGain = mGain;
		mColorContrast = mContrast;
		mEnableColorSaturation = mEnableSaturation;
		mEnableColorGain = mEnableGain;
		mEnableColorContrast = mEnableContrast;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The lists of the world

void AKRAtmosphereVolume::PostRegisterAllComponents()
{
	Super::PostRegisterAllComponents();
	GetWorld()->InsertPostProcessVolume( this );
	AddVolume();
}

void AKRAtmosphereVolume::PostUnregisterAllComponents()
{
	if( UWorld* const World = GetWorld() )
	{
		World->RemovePostProcessVolume( this );
	}
	Super::PostUnregisterAllComponents();
	RemoveVolume();
}

void AKRAtmosphereVolume::AddVolume()
{
	AKRWorldSettings* const Settings = AKRWorldSettings::Get( GetWorld() );
	// Components can be registered repeatedly, and a second entry would count the volume twice in
	// the blending.
	if( Settings && !Settings->mFogVolumes.Contains( this ) )
	{
		// The volume goes in front of the first one with a higher priority, and so behind those of
		// equal priority. A volume of priority 2 joins a list of 1, 2, 3 at index 2. The position
		// is worked out only here, so after a change of mPriority the volume must be removed and
		// added again to keep the list ascending.
		const int32 FirstHigher = Settings->mFogVolumes.IndexOfByPredicate(
			[ this ]( const AKRAtmosphereVolume* volume ) { return volume && volume->mPriority > mPriority; } );
		Settings->mFogVolumes.Insert( this, FirstHigher == INDEX_NONE ? Settings->mFogVolumes.Num() : FirstHigher );
	}
}

void AKRAtmosphereVolume::RemoveVolume()
{
	if( AKRWorldSettings* const Settings = AKRWorldSettings::Get( GetWorld() ) )
	{
		Settings->mFogVolumes.RemoveSingle( this );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The biome

/** Returns null in a world without a clock. */
static const AKRTimeOfDaySubsystem* FindClock( const AActor& actor ) { return AKRTimeOfDaySubsystem::Get( actor.GetWorld() ); }

bool AKRAtmosphereVolume::EncompassesPoint( FVector point, float sphereRadius, float* out_distanceToPoint )
{
	return Super::EncompassesPoint( point, sphereRadius, out_distanceToPoint );
}

FPostProcessVolumeProperties AKRAtmosphereVolume::GetProperties() const
{
	// KR_SAMPLE_BIOME_PROPERTY needs the names out_settings, biome and time exactly as they are
	// spelled here.
	FPostProcessSettings& out_settings = mPostProcessSettings;
	// Starting from fresh settings drops overrides from the previous call that the biome no longer
	// supplies.
	out_settings = FPostProcessSettings();
	const AKRTimeOfDaySubsystem* const Clock = FindClock( *this );
	// Without a clock the biome counts as null, so the settings are returned without overrides.
	if( const UKRBiome* const biome = Clock ? mBiome.Get() : nullptr )
	{
		const float time = Clock->GetTimeOfDayHours();
		KR_FOR_EACH_COLOR_GRADING_PROPERTY( KR_SAMPLE_BIOME_PROPERTY )
	}

	FPostProcessVolumeProperties Properties;
	// The result points into this volume. Its settings are valid only while the volume exists, and
	// the next call rewrites them.
	Properties.Settings = &mPostProcessSettings;
	Properties.Priority = mPriority;
	Properties.BlendRadius = mBlendDistance;
	Properties.BlendWeight = mBlendWeight;
	Properties.bIsEnabled = !IsHidden();
	return Properties;
}

void AKRAtmosphereVolume::GetSettings( float hour, FExponentialFogSettings& out_settings ) const { GetBiomeFogSettings( mBiome, hour, out_settings ); }

void AKRAtmosphereVolume::GetSettings( FExponentialFogSettings& out_settings ) const
{
	const AKRTimeOfDaySubsystem* const Clock = FindClock( *this );
	// Without a clock the curves are read at hour 0.
	GetSettings( Clock ? Clock->GetTimeOfDayHours() : 0.f, out_settings );
}

void AKRAtmosphereVolume::GetSkySphereSettings( float hour, FSkySphereSettings& out_settings ) const
{
	GetBiomeSkySphereSettings( mBiome, hour, out_settings );
}

void AKRAtmosphereVolume::GetAtmosphereSettings( float hour, FSkyAtmosphereSettings& out_settings ) const
{
	GetBiomeAtmosphereSettings( mBiome, hour, out_settings );
}
