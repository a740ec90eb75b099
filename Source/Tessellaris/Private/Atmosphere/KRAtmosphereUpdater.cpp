/*
 * Blends the fog, sky sphere and sky atmosphere of game and editor worlds on each tick and writes
 * the result to the actors of the level. UpdateWorld starts from base settings, gathers the
 * volumes around the first local player, limits their weights and lays them over the base one
 * after another. The order of mFogVolumes, ascending by priority, is kept throughout: LimitWeights
 * forms its groups from it, and the blending lets later volumes cover earlier ones.
 * mBlendingVolumes holds on to the weights for the debug messages, which are drawn outside the
 * tick.
 */
#include "Atmosphere/KRAtmosphereUpdater.h"

#include "Atmosphere/KRAtmosphereVolume.h"
#include "Atmosphere/KRSkyAtmosphereSettings.h"
#include "Atmosphere/KRSkySphere.h"
#include "BiomeProperties.h"
#include "Components/ExponentialHeightFogComponent.h"
#include "Components/SkyAtmosphereComponent.h"
#include "Engine/Engine.h"
#include "Engine/ExponentialHeightFog.h"
#include "Engine/LocalPlayer.h"
#include "Engine/World.h"
#include "HAL/IConsoleManager.h"
#include "KRWorldSettings.h"
#include "World/KRTimeSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAtmosphereUpdater )

static TAutoConsoleVariable<bool> CVarDebugVolumes( TEXT( "Atmosphere.DebugVolumes" ), false, TEXT( "Controls debugging of atmosphere volume blending" ) );

UKRAtmosphereUpdater* UKRAtmosphereUpdater::AtmosphereUpdaterStatic = nullptr;

UKRAtmosphereUpdater::UKRAtmosphereUpdater()
{
	// The default object is never ticked as an updater, so it must not listen to the console
	// variable or add messages.
	if( !HasAnyFlags( RF_ClassDefaultObject ) )
	{
		CVarDebugVolumes->OnChangedDelegate().AddUObject( this, &UKRAtmosphereUpdater::AtmosphereDebuggingChanged );
		// The delegate tells only of later changes, so a value that was set before this object
		// existed is picked up here.
		AtmosphereDebuggingChanged( CVarDebugVolumes.AsVariable() );
	}
}

void UKRAtmosphereUpdater::FinishDestroy()
{
	// Only the registered instance clears the pointer. The end of any other instance must leave it
	// alone.
	if( AtmosphereUpdaterStatic == this )
	{
		AtmosphereUpdaterStatic = nullptr;
	}
	Super::FinishDestroy();
}

void UKRAtmosphereUpdater::Tick( float dt )
{
	// The outer object must be the engine, because CastChecked does not tolerate another type.
	for( const FWorldContext& Context : CastChecked<UEngine>( GetOuter() )->GetWorldContexts() )
	{
		if( ShouldUpdateWorld( Context.World() ) )
		{
			UpdateWorld( Context.World() );
		}
	}
}

bool UKRAtmosphereUpdater::ShouldUpdateWorld( const UWorld* world )
{
	// Other world types, such as editor previews and inactive worlds, are left alone.
	return IsValid( world ) && ( world->WorldType == EWorldType::Game || world->WorldType == EWorldType::Editor || world->WorldType == EWorldType::PIE );
}

void UKRAtmosphereUpdater::UpdateWorld( UWorld* world )
{
	const AKRWorldSettings* const Settings = AKRWorldSettings::Get( world );
	const AKRTimeOfDaySubsystem* const Clock = AKRTimeOfDaySubsystem::Get( world );
	if( !IsValid( Settings ) || !IsValid( Clock ) )
	{
		// Otherwise the debug messages would go on listing the volumes of an earlier update.
		mBlendingVolumes.Reset();
		return;
	}

	const float Hour = Clock->GetTimeOfDayHours();
	AKRSkySphere* const SkySphere = Settings->GetSkySphere();
	FExponentialFogSettings Fog = Settings->mDefaultHeightFogSettings;
	FSkySphereSettings Sky;
	FSkyAtmosphereSettings Atmosphere;
	if( SkySphere )
	{
		SkySphere->GetSkySphereSettings( Hour, Sky );
	}

	// The volumes are weighed from the view of a player. Without a local player the base settings
	// are applied unblended.
	if( const ULocalPlayer* const Player = CastChecked<UEngine>( GetOuter() )->GetFirstGamePlayer( world ) )
	{
		FVolumeBlends Volumes = GatherVolumes( *Settings, Player->LastViewLocation );
		LimitWeights( Volumes );
		for( const FAtmosphereVolumeBlend& Blend : Volumes )
		{
			// These must be new for each volume. The getters set override flags but never clear
			// them, so reused settings would pass the flags of one volume on to the next.
			FExponentialFogSettings VolumeFog;
			FSkySphereSettings VolumeSky;
			FSkyAtmosphereSettings VolumeAtmosphere;
			Blend.Volume->GetSettings( Hour, VolumeFog );
			Blend.Volume->GetSkySphereSettings( Hour, VolumeSky );
			Blend.Volume->GetAtmosphereSettings( Hour, VolumeAtmosphere );
			InterpolateFogSettings( Fog, VolumeFog, Blend.Weight );
			InterpolateSkySphereSettings( Sky, VolumeSky, Blend.Weight );
			InterpolateAtmosphereSettings( Atmosphere, VolumeAtmosphere, Blend.Weight );
		}
		mBlendingVolumes = Volumes;
		Sky.SunIntensity *= mDirectionalLightIntensityMultiplierOverride;
		Sky.MoonIntensity *= mDirectionalLightIntensityMultiplierOverride;
	}

	ApplyFogSettings( Fog, world );
	if( SkySphere )
	{
		SkySphere->ApplySkySphereSettings( Sky );
	}
	ApplySkyAtmosphereSettings( Atmosphere, world );
}

// ---------------------------------------------------------------------------------------------------------------------
// Blending

UKRAtmosphereUpdater::FVolumeBlends UKRAtmosphereUpdater::GatherVolumes( const AKRWorldSettings& settings, const FVector& viewPoint )
{
	FVolumeBlends Volumes;
	for( AKRAtmosphereVolume* const Volume : settings.mFogVolumes )
	{
		if( !IsValid( Volume ) || Volume->IsHidden() || !Volume->GetBiome() )
		{
			continue;
		}
		// The distance is negative if it cannot be measured.
		float Distance = -1.f;
		Volume->EncompassesPoint( viewPoint, 0.f, &Distance );
		// The measured distance is 0 for a point inside the shape.
		const bool IsInside = Distance >= 0.f && Distance < UE_SMALL_NUMBER;
		if( IsInside || ( Distance > 0.f && Distance < Volume->GetBlendDistance() ) )
		{
			// The weight falls in a straight line from 1 at the shape to 0 at the blend distance.
			// With a blend distance of 1000, a point 250 away gets 0.75. A blend distance of 0
			// never gets to the division, since the condition above then admits only points
			// inside.
			Volumes.Add( { Volume, IsInside ? 1.f : 1.f - Distance / Volume->GetBlendDistance() } );
		}
	}
	return Volumes;
}

void UKRAtmosphereUpdater::LimitWeights( FVolumeBlends& volumes )
{
	float UsedWeight = 0.f;
	for( int32 End = volumes.Num(); End > 0; )
	{
		const float Priority = volumes[ End - 1 ].Volume->GetPriority();
		float GroupWeight = 0.f;
		int32 Start = End;
		// The last volume always matches its own priority, so Start moves at least once and the
		// outer loop comes to an end.
		while( Start > 0 && FMath::IsNearlyEqual( volumes[ Start - 1 ].Volume->GetPriority(), Priority, UE_SMALL_NUMBER ) )
		{
			GroupWeight += volumes[ --Start ].Weight;
		}

		if( GroupWeight > 1.f - UsedWeight )
		{
			// Rounding can push UsedWeight slightly above 1, and the lower bound then prevents
			// negative weights.
			const float Factor = FMath::Max( 0.f, ( 1.f - UsedWeight ) / GroupWeight );
			for( int32 Index = Start; Index < End; ++Index )
			{
				volumes[ Index ].Weight *= Factor;
			}
			GroupWeight *= Factor;
		}
		UsedWeight += GroupWeight;
		End = Start;
	}
}

/** For the lists of BiomeProperties.h, within the three functions below. */
#define KR_INTERPOLATE_SETTING( Name ) \
	if( B.bOverride_##Name ) \
	{ \
		A.Name = A.Name + ( B.Name - A.Name ) * Alpha; \
	}

// Moves A towards B by the fraction Alpha, but only for properties whose override flag is set in
// B. A fog density of 0.02 and one of 0.06 give 0.03 at an Alpha of 0.25. The flags of A are
// neither read nor changed, and the two functions below work in the same way.
void UKRAtmosphereUpdater::InterpolateFogSettings( FExponentialFogSettings& A, const FExponentialFogSettings& B, float Alpha ) const
{
	KR_FOR_EACH_FOG_PROPERTY( KR_INTERPOLATE_SETTING )
}

void UKRAtmosphereUpdater::InterpolateSkySphereSettings( FSkySphereSettings& A, const FSkySphereSettings& B, float Alpha ) const
{
	KR_FOR_EACH_SKY_SPHERE_PROPERTY( KR_INTERPOLATE_SETTING )
}

void UKRAtmosphereUpdater::InterpolateAtmosphereSettings( FSkyAtmosphereSettings& A, const FSkyAtmosphereSettings& B, float Alpha ) const
{
	KR_FOR_EACH_SKY_ATMOSPHERE_PROPERTY( KR_INTERPOLATE_SETTING )
}

#undef KR_INTERPOLATE_SETTING

// ---------------------------------------------------------------------------------------------------------------------
// The actors of the level

void UKRAtmosphereUpdater::ApplyFogSettings( const FExponentialFogSettings& settings, const UWorld* world ) const
{
	const AKRWorldSettings* const WorldSettings = AKRWorldSettings::Get( world );
	AExponentialHeightFog* const Fog = WorldSettings ? WorldSettings->GetExponentialHeightFog() : nullptr;
	if( !IsValid( Fog ) )
	{
		return;
	}
	// The override flags are not consulted from here on. Each value is written, so the settings
	// must be complete when they arrive.
	UExponentialHeightFogComponent& Component = *Fog->GetComponent();
	Component.SetFogDensity( settings.FogDensity );
	Component.SetFullyDirectionalInscatteringColorDistance( settings.FullyDirectionalInscatteringColorDistance );
	Component.SetNonDirectionalInscatteringColorDistance( settings.NonDirectionalInscatteringColorDistance );
	Component.SetDirectionalInscatteringExponent( settings.DirectionalInscatteringExponent );
	Component.SetDirectionalInscatteringStartDistance( settings.DirectionalInscatteringStartDistance );
	Component.SetFogHeightFalloff( settings.FogHeightFalloff );
	Component.SetFogMaxOpacity( settings.FogMaxOpacity );
	Component.SetStartDistance( settings.StartDistance );
	Component.SetFogCutoffDistance( settings.FogCutoffDistance );
	// The setters of the two luminances have Color in their names, so these calls cannot be
	// generated from the property names as they are for the sky atmosphere.
	Component.SetFogInscatteringColor( settings.FogInscatteringLuminance );
	Component.SetDirectionalInscatteringColor( settings.DirectionalInscatteringLuminance );
	Component.SetSecondFogDensity( settings.SecondFogDensity );
	Component.SetSecondFogHeightFalloff( settings.SecondFogHeightFalloff );
	Component.SetSecondFogHeightOffset( settings.SecondFogHeightOffset );

	const FVector Location = Fog->GetActorLocation();
	// The height of the fog is the Z coordinate of its actor, so the actor itself is moved while X
	// and Y stay.
	Fog->SetActorLocation( FVector( Location.X, Location.Y, settings.FogHeight ) );
}

void UKRAtmosphereUpdater::ApplySkyAtmosphereSettings( const FSkyAtmosphereSettings& settings, const UWorld* world ) const
{
	const AKRWorldSettings* const WorldSettings = AKRWorldSettings::Get( world );
	if( const ASkyAtmosphere* const Sky = WorldSettings ? WorldSettings->GetSkyAtmosphere() : nullptr )
	{
		USkyAtmosphereComponent& Component = *Sky->GetComponent();
// The setter name is built from the property name. A property added to the list needs a matching
// setter on the component, or this will not compile.
#define KR_APPLY_SKY_SETTING( Name ) Component.Set##Name( settings.Name );
		KR_FOR_EACH_SKY_ATMOSPHERE_PROPERTY( KR_APPLY_SKY_SETTING )
#undef KR_APPLY_SKY_SETTING
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Messages on the screen

void UKRAtmosphereUpdater::AtmosphereDebuggingChanged( IConsoleVariable* variable )
{
	// The code below toggles the message handler, so it may run only on a real change. Setting the
	// variable to true twice would otherwise take the messages away again.
	if( variable->GetBool() == mDebugVolumesEnabled )
	{
		return;
	}
	mDebugVolumesEnabled = variable->GetBool();
	if( mOnScreenMessageHandle.IsValid() )
	{
		FCoreDelegates::OnGetOnScreenMessages.Remove( mOnScreenMessageHandle );
		mOnScreenMessageHandle.Reset();
	}
	else
	{
		mOnScreenMessageHandle = FCoreDelegates::OnGetOnScreenMessages.AddUObject( this, &UKRAtmosphereUpdater::AddDebugMessages );
	}
}

void UKRAtmosphereUpdater::AddDebugMessages( FSeverityMessageMap& out_messages ) const
{
	const auto AddLine = [ &out_messages ]( const FString& line ) { out_messages.Add( EOnScreenMessageSeverity::Info, FText::FromString( line ) ); };
	if( mBlendingVolumes.IsEmpty() )
	{
		AddLine( TEXT( "Not affected by any atmosphere volumes" ) );
		return;
	}
	AddLine( FString::Printf( TEXT( "Affected by the following %i atmosphere volumes:" ), mBlendingVolumes.Num() ) );
	for( const FAtmosphereVolumeBlend& Blend : mBlendingVolumes )
	{
		// LimitWeights can cut a volume down to 0 if higher priorities use up the whole weight.
		// Such a volume has no influence and gets no line.
		if( Blend.Weight <= 0.f )
		{
			continue;
		}
		// The blends are kept from the last update, so a volume may have gone in the meantime.
		const AKRAtmosphereVolume* const Volume = Blend.Volume.Get();
		AddLine( Volume
				? FString::Printf( TEXT( "Blend: %.01f %%, Priority: %.02f, Volume: %s" ), Blend.Weight * 100.f, Volume->GetPriority(), *Volume->GetName() )
				: FString( TEXT( "Invalid volume" ) ) );
	}
}
