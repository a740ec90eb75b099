/*
 * Drives the sky by the hour of the day. Tick turns the sun and moon along their curves, tints the
 * sky light and lets the stronger of the two lights cast the shadows, once CanUpdate has found the
 * actors and the time subsystem. Light color and intensity take a separate path:
 * GetSkySphereSettings samples them for a given hour, and ApplySkySphereSettings writes such a set
 * to the lights. The choice of the dominant light then reads the intensity that the lights have at
 * that moment. Tick also starts the weather draw on the authority when the current weather has run
 * its time.
 */
#include "Atmosphere/KRSkySphere.h"

#include "Atmosphere/KRAtmosphereUpdater.h"
#include "Atmosphere/KRWeatherReaction.h"
#include "Components/DirectionalLightComponent.h"
#include "Components/SceneCaptureComponent2D.h"
#include "Components/SkyLightComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Components/VolumetricCloudComponent.h"
#include "Engine/DirectionalLight.h"
#include "Engine/SkyLight.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Materials/MaterialInterface.h"
#include "Materials/MaterialParameterCollection.h"
#include "Math/RotationMatrix.h"
#include "World/KRRainOcclusionActor.h"
#include "World/KRTimeSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSkySphere )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSkySphereSettings )

AKRSkySphere::AKRSkySphere()
{
	PrimaryActorTick.bCanEverTick = true;
	bReplicates = true;
	bAlwaysRelevant = true;

	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "Root" ) );

	mSkyMeshComponent = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "SkySphere" ) );
	mSkyMeshComponent->SetupAttachment( RootComponent );
	mSkyMeshComponent->SetRelativeScale3D( FVector( 5000000.0 ) );
	mSkyMeshComponent->SetCollisionEnabled( ECollisionEnabled::NoCollision );

	USceneCaptureComponent2D* const Capture = CreateDefaultSubobject<USceneCaptureComponent2D>( TEXT( "OcclusionSceneCapture" ) );
	Capture->SetupAttachment( RootComponent );
	// Looks straight down. With the orthographic projection, the captured depth is the distance
	// below the capture plane, without perspective distortion.
	Capture->SetRelativeRotation( FRotator( -90.0, 180.0, 180.0 ) );
	Capture->ProjectionType = ECameraProjectionMode::Orthographic;
	Capture->OrthoWidth = mRainCaptureDistance;
	Capture->CaptureSource = SCS_SceneDepth;
	// The capture runs only on an explicit CaptureScene call, which comes once at the start of
	// play and then from Tick while the weather needs occlusion.
	Capture->bCaptureEveryFrame = false;
	Capture->bCaptureOnMovement = false;
	Capture->ProfilingEventName = TEXT( "OcclusionSceneCapture" );
	mRainOcclusionSceneCapture2DComponent = Capture;

	mSunIntensity.EditorCurveData.DefaultValue = 4.f;
	for( int32 Channel = 0; Channel < 4; ++Channel )
	{
		constexpr int32 Alpha = 3;
		// The default counts while a channel has no keys: the occlusion tint is then opaque black
		// and the sky light opaque white.
		mOcclusionTintColor.ColorCurves[ Channel ].DefaultValue = Channel == Alpha ? 1.f : 0.f;
		mSkyLightColor.ColorCurves[ Channel ].DefaultValue = 1.f;
	}
}

void AKRSkySphere::OnConstruction( const FTransform& transform )
{
	Super::OnConstruction( transform );
	mSkyMeshComponent->SetStaticMesh( mDefaultMesh );
}

void AKRSkySphere::BeginPlay()
{
	Super::BeginPlay();
	mCachedTimeOfDaySubSystem = AKRTimeOfDaySubsystem::Get( this );

	if( IsValid( mSunLight ) && IsValid( mMoonLight ) )
	{
		// UpdateDominantLight takes the shadows only from the light that it replaces. A light that
		// was never the current one has to lose them here, or both would cast shadows.
		CalculateDominantLight();
		( mCurrentLight == mSunLight ? mMoonLight : mSunLight )->GetLightComponent()->SetCastShadows( false );
	}
	if( IsValid( mSunLight ) )
	{
		mSunLight->SetActorRotation( mSunOriginRotation );
	}
	BeginWeather();
	BeginRainOcclusion();
}

void AKRSkySphere::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( CanUpdate() )
	{
		UpdateLights();
		// The depth is captured again only in weather that uses it, because each capture renders
		// the scene once more.
		if( DoesWeatherEffectNeedOcclusion( GetCurrentWeatherState() ) )
		{
			mRainOcclusionSceneCapture2DComponent->CaptureScene();
		}
	}
	// Only the authority draws new weather, and clients follow the replicated index. A locked
	// weather stays, however long it has lasted.
	if( HasAuthority() && !mWeatherLocked && mCachedTimeOfDaySubSystem && GetWorld()->GetTimeSeconds() - mWeatherStartTime > mWeatherDuration )
	{
		GetNewWeatherState();
	}
}

bool AKRSkySphere::CanUpdate()
{
	// Only a positive answer is kept, so the search goes on each tick until everything is there.
	// Afterwards nothing is checked again, which is why the update methods still test the lights
	// that they touch.
	if( !mCanUpdateCached )
	{
		mCachedTimeOfDaySubSystem = AKRTimeOfDaySubsystem::Get( this );
		mCanUpdateCached = CanUpdatePreview() && IsValid( mCachedTimeOfDaySubSystem );
	}
	return mCanUpdateCached;
}

bool AKRSkySphere::CanUpdatePreview() const { return IsValid( mSunLight ) && IsValid( mMoonLight ) && IsValid( mSkyLight ) && IsValid( mClouds ); }

void AKRSkySphere::UpdatePreview()
{
	if( CanUpdatePreview() )
	{
		mCachedTimeOfDaySubSystem = AKRTimeOfDaySubsystem::Get( this );
		if( mCachedTimeOfDaySubSystem )
		{
			UpdateLights();
		}
	}
}

// Without the time subsystem the curves are read at hour 0.
float AKRSkySphere::GetHour() const { return mCachedTimeOfDaySubSystem ? mCachedTimeOfDaySubSystem->GetTimeOfDayHours() : 0.f; }

void AKRSkySphere::UpdateMaterial( bool withVolumetricClouds )
{
	mSkyMeshComponent->SetMaterial( 0, withVolumetricClouds ? mDefaultMaterial : mDefaultLowSpecMaterial );
}

// ---------------------------------------------------------------------------------------------------------------------
// Sun and moon

/** Returns null for a light that is not set or is gone. */
static UDirectionalLightComponent* FindDirectionalLightComponent( const ADirectionalLight* light )
{
	return IsValid( light ) ? Cast<UDirectionalLightComponent>( light->GetLightComponent() ) : nullptr;
}

void AKRSkySphere::UpdateLights()
{
	UpdateLightRotation();
	UpdateCurvesFromTime();
	CalculateDominantLight();
}

void AKRSkySphere::UpdateLightRotation()
{
	if( IsValid( mSunLight ) )
	{
		mSunLight->SetActorRotation( CalculateLightRotation( mSunOriginRotation, mSunRotationAxis, mSunRotationPitch ) );
	}
	if( IsValid( mMoonLight ) )
	{
		mMoonLight->SetActorRotation( CalculateLightRotation( mMoonOriginRotation, mMoonRotationAxis, mMoonRotationPitch ) );
	}
}

// Takes the axis direction into the local space of the original rotation, pitches it there by the
// negated curve value and takes it back to world space. The light then shines along the result.
// With both rotators zero and a curve value of 30, the local direction (1, 0, 0) becomes about
// (0.87, 0, -0.5), so the light points 30 degrees downwards.
FRotator AKRSkySphere::CalculateLightRotation( FRotator originalRotation, FRotator rotationAxis, const FRuntimeFloatCurve& lightRotationCurve ) const
{
	const FVector LocalAxis = originalRotation.UnrotateVector( rotationAxis.Vector() ).GetSafeNormal();
	const FVector LocalDirection = FRotator( -GetFloatCurveValue( lightRotationCurve, GetHour() ), 0.0, 0.0 ).RotateVector( LocalAxis );
	return FRotationMatrix::MakeFromX( originalRotation.RotateVector( LocalDirection ) ).Rotator();
}

void AKRSkySphere::UpdateCurvesFromTime()
{
	if( IsValid( mSkyLight ) )
	{
		mSkyLight->GetLightComponent()->SetLightColor( GetColorCurveValue( mSkyLightColor, GetHour() ) );
		// The tint is stored as 8-bit color, so the linear curve value is converted to sRGB.
		mSkyLight->GetLightComponent()->SetOcclusionTint( GetColorCurveValue( mOcclusionTintColor, GetHour() ).ToFColor( true ) );
	}
}

void AKRSkySphere::CalculateDominantLight()
{
	if( IsValid( mSunLight ) && IsValid( mMoonLight ) )
	{
		// On equal intensity the sun wins, so the choice does not flip between the two lights.
		UpdateDominantLight( mSunLight->GetLightComponent()->Intensity >= mMoonLight->GetLightComponent()->Intensity ? mSunLight : mMoonLight );
	}
}

// Hands the shadows over from the old light to the new one and sets the tick interval for day or
// night. A call with the light that is already current returns at once, so it may come every tick.
void AKRSkySphere::UpdateDominantLight( ADirectionalLight* light )
{
	if( !IsValid( light ) || light == mCurrentLight )
	{
		return;
	}
	if( IsValid( mCurrentLight ) )
	{
		mCurrentLight->GetLightComponent()->SetCastShadows( false );
	}
	mCurrentLight = light;
	light->GetLightComponent()->SetCastShadows( true );
	SetActorTickInterval( light == mSunLight ? mDayTickRate : mNightTickRate );
}

// Samples the curves for the hour passed in, not for the current time, and changes no light. Each
// value is marked as overridden along with its assignment.
void AKRSkySphere::GetSkySphereSettings( float hour, FSkySphereSettings& out_settings ) const
{
	out_settings.SunLightColor = GetColorCurveValue( mSunLightColorCurve, hour );
	out_settings.SunIntensity = GetFloatCurveValue( mSunIntensity, hour );
	out_settings.MoonLightColor = GetColorCurveValue( mMoonLightColorCurve, hour );
	out_settings.MoonIntensity = GetFloatCurveValue( mMoonIntensity, hour );
	out_settings.bOverride_SunLightColor = true;
	out_settings.bOverride_SunIntensity = true;
	out_settings.bOverride_MoonLightColor = true;
	out_settings.bOverride_MoonIntensity = true;
}

void AKRSkySphere::ApplySkySphereSettings_Implementation( const FSkySphereSettings& settings )
{
	const auto Apply = []( const ADirectionalLight* light, const FLinearColor& color, float intensity )
	{
		// A missing light is skipped, and the other one still gets its values.
		if( UDirectionalLightComponent* const Component = FindDirectionalLightComponent( light ) )
		{
			Component->SetLightColor( color );
			Component->SetIntensity( intensity );
		}
	};
	Apply( mSunLight, settings.SunLightColor, settings.SunIntensity );
	Apply( mMoonLight, settings.MoonLightColor, settings.MoonIntensity );
}

void AKRSkySphere::SetCloudShadowIntensity( float intensity )
{
	for( const ADirectionalLight* const Light : { mMoonLight.Get(), mSunLight.Get() } )
	{
		if( UDirectionalLightComponent* const Component = FindDirectionalLightComponent( Light ) )
		{
			Component->CloudShadowStrength = intensity;
		}
	}
}

// Reads the moon alone, because SetCloudShadowIntensity gives both lights the same value. Without
// a moon light the result is 0, even if the sun has a strength.
float AKRSkySphere::GetCloudShadowIntensity() const
{
	const UDirectionalLightComponent* const Moon = FindDirectionalLightComponent( mMoonLight );
	return Moon ? Moon->CloudShadowStrength : 0.f;
}

// The value lives in the one static updater, not in this actor. It is limited to the range from 0
// to 1, so 1.5 is stored as 1, and it is dropped if there is no updater.
void AKRSkySphere::SetDirectionalLightIntensityMultiplierOverride( float multiplier )
{
	if( UKRAtmosphereUpdater* const Updater = UKRAtmosphereUpdater::AtmosphereUpdaterStatic )
	{
		Updater->mDirectionalLightIntensityMultiplierOverride = FMath::Clamp( multiplier, 0.f, 1.f );
	}
}

float AKRSkySphere::GetDirectionalLightIntensityMultiplierOverride()
{
	const UKRAtmosphereUpdater* const Updater = UKRAtmosphereUpdater::AtmosphereUpdaterStatic;
	// Without an updater the neutral factor 1 is returned.
	return Updater ? Updater->mDirectionalLightIntensityMultiplierOverride : 1.f;
}
