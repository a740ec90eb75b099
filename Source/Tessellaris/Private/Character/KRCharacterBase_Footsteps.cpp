/*
 * Turns footsteps and landings into sound, particles, decals and noise for the AI. Both start with
 * TraceForGround, which supplies the ground hit and a water depth that is negative on dry ground.
 * The hit selects the effect by physical surface, while the depth selects the water sound.
 * SpawnGroundSound prepares a sound without starting it, so that its callers can add their own
 * settings before they post it. The index of the foot selects the socket, the audio event, the
 * decal and the decal's size alike.
 */
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "AkGameplayStatics.h"
#include "Character/KRCharacterBase.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "AI/KRNoise.h"
#include "Engine/BlockingVolume.h"
#include "Engine/World.h"
#include "GameFramework/PhysicsVolume.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRLogCategories.h"
#include "Kismet/GameplayStatics.h"
#include "Materials/MaterialInterface.h"
#include "Particles/ParticleSystem.h"
#include "PhysicsEngine/PhysicsSettings.h"
#include "Player/KRPlayerController.h"
#include "Rendering/KRProximitySubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFootstepEffect )

/** Within this distance of a local player, a step has its particles and its decal wherever the player looks. */
static constexpr float FootstepAlwaysRelevantDistance = 250.f;

// Water outranks the material below it, and a depth of exactly 0 already counts as water. A
// surface type that the project's physics settings don't list gets the default name.
static FName GetFootstepSurfaceName( const FHitResult& groundHit, float waterDepth )
{
	if( waterDepth >= 0.f )
	{
		return TEXT( "Surface_Water" );
	}
	if( const UPhysicalMaterial* const Material = groundHit.PhysMaterial.Get() )
	{
		for( const FPhysicalSurfaceName& Surface : UPhysicsSettings::Get()->PhysicalSurfaces )
		{
			if( Surface.Type == Material->SurfaceType )
			{
				return Surface.Name;
			}
		}
	}
	return TEXT( "Surface_Default" );
}

void FFootstepEffect::Reset()
{
	Particle = nullptr;
	// The array keeps its length and holds nulls, so the indices of the feet remain valid.
	// PlaceFootstepDecal skips a null decal.
	GroundDecals.Init( nullptr, GroundDecals.Num() );
}

// ---------------------------------------------------------------------------------------------------------------------
// The ground and its effects

bool AKRCharacterBase::TraceForGround( FVector traceStart, FVector traceEnd, FHitResult& out_hitResult, float& out_waterDepth )
{
	FCollisionQueryParams Params( TEXT( "Footstep" ), false, this );
	// The trace leaves the physical material out unless asked, and every surface would then look
	// like the default one.
	Params.bReturnPhysicalMaterial = true;
	TArray<FHitResult> Hits;
	// The hits come in order along the line, and the result is true only if something blocked it.
	// What the trace merely overlapped on its way is in the list too.
	const bool FoundGround = GetWorld()->LineTraceMultiByChannel( Hits, traceStart, traceEnd, ECC_Camera, Params );

	out_waterDepth = -1.f;
	const FHitResult* WaterSurface = nullptr;
	for( const FHitResult& Hit : Hits )
	{
		const AActor* const HitActor = Hit.GetActor();
		// Volumes are not ground, except for blocking volumes. A later hit overwrites an earlier
		// one, so the blocking hit at the end of the list wins over what was overlapped before it.
		if( !Cast<AVolume>( HitActor ) || Cast<ABlockingVolume>( HitActor ) )
		{
			out_hitResult = Hit;
			if( WaterSurface )
			{
				// A water surface at a height of 120 above ground at 80 gives a depth of 40. The
				// water must come first in the list, as it does when the trace runs downwards.
				out_waterDepth = static_cast<float>( WaterSurface->ImpactPoint.Z - Hit.ImpactPoint.Z );
			}
		}
		else if( const APhysicsVolume* const Volume = Cast<APhysicsVolume>( HitActor ); Volume && Volume->bWaterVolume )
		{
			WaterSurface = &Hit;
		}
	}
	return FoundGround;
}

const FFootstepEffect& AKRCharacterBase::GetFootstepEffect( const FHitResult& hitResult ) const
{
	return FindFootstepEffect( hitResult, mFootstepEffect, mDefaultFootstepEffect );
}

// The first entry for the surface wins, so a second entry for the same surface has no effect. The
// result refers to the caller's own array or default and must not outlive them.
const FFootstepEffect& AKRCharacterBase::FindFootstepEffect(
	const FHitResult& hitResult, const TArray<FFootstepEffectSurface>& effects, const FFootstepEffect& defaultEffect )
{
	if( const UPhysicalMaterial* const Material = hitResult.PhysMaterial.Get() )
	{
		for( const FFootstepEffectSurface& Entry : effects )
		{
			if( Entry.Surface == Material->SurfaceType )
			{
				return Entry.Effect;
			}
		}
	}
	return defaultEffect;
}

UAkAudioEvent* AKRCharacterBase::GetFootstepEvent( int32 footDown ) const
{
	return mFootstepAudioEvents.IsValidIndex( footDown ) ? mFootstepAudioEvents[ footDown ].Get() : nullptr;
}

// Expects the entries in ascending order of MinWaterDepth, because the count stops at the first
// one that is not exceeded. With minimums of 0, 30 and 80, a depth of 50 exceeds two and selects
// the entry for 30. Dry ground at -1 exceeds none of these, and out_effect then stays untouched.
bool AKRCharacterBase::GetWaterFootstepEffect( const TArray<FFootstepEffectWater>& waterEffects, float waterDepth, FFootstepEffect& out_effect ) const
{
	int32 NumExceeded = 0;
	while( NumExceeded < waterEffects.Num() && waterDepth > waterEffects[ NumExceeded ].MinWaterDepth )
	{
		++NumExceeded;
	}
	if( NumExceeded > 0 )
	{
		out_effect = waterEffects[ NumExceeded - 1 ].Effect;
	}
	return NumExceeded > 0;
}

UAkComponent* AKRCharacterBase::SpawnGroundSound( UAkAudioEvent& sound, const FVector& location, const FHitResult& groundHit, float waterDepth )
{
	// Beyond the attenuation radius the sound could not be heard, so no component is made. Callers
	// have to expect null.
	if( !UKRBlueprintFunctionLibrary::ImpactEffectIsWithinDistance( this, this, location, sound.MaxAttenuationRadius ) )
	{
		return nullptr;
	}
	// The event is not posted on creation, because the surface and the water depth have to be set
	// before it starts. The component destroys itself when the sound is over.
	UAkComponent* const Component = UAkGameplayStatics::SpawnAkComponentAtLocation( this, &sound, location, FRotator::ZeroRotator, false, true );
	if( Component )
	{
		Component->SetSwitch( TEXT( "Footstep_Surface" ), GetFootstepSurfaceName( groundHit, waterDepth ) );
		Component->SetRTPCValue( TEXT( "RTPC_WaterDepth" ), waterDepth );
	}
	return Component;
}

// ---------------------------------------------------------------------------------------------------------------------
// Steps

void AKRCharacterBase::PlayFootstepEffect_Implementation( int32 footDown, bool playSound )
{
	if( !mFeetNames.IsValidIndex( footDown ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::PlayFootstepEffect( %i ) ignored, no feet name" ), *GetName(), footDown );
		return;
	}
	const USkeletalMeshComponent* const MainMesh = GetMainMesh();
	if( !MainMesh )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::PlayFootstepEffect( %i ) ignored, no skeletal mesh" ), *GetName(), footDown );
		return;
	}

	const FTransform Foot = MainMesh->GetSocketTransform( mFeetNames[ footDown ] );
	// Starting above the foot finds the ground even when the animation has pushed the foot a
	// little below it.
	const FVector Reach( 0.0, 0.0, 100.0 );
	FHitResult Hit;
	float WaterDepth;
	if( !TraceForGround( Foot.GetLocation() + Reach, Foot.GetLocation() - Reach, Hit, WaterDepth ) )
	{
		return;
	}

	const FFootstepEffect& Effect = GetFootstepEffect( Hit );
	// Without sound there is no noise for the AI either, since PlayFootstepAudio makes both.
	if( playSound )
	{
		PlayFootstepAudio( footDown, Hit, WaterDepth );
	}
	PlayFootstepParticle( Hit, Effect, Foot.Rotator() );
	PlaceFootstepDecal( Hit, Effect, Foot.Rotator(), footDown );
}

void AKRCharacterBase::PlayFootstepAudio( int32 footDown, const FHitResult& hitResult, float waterDepth )
{
	UAkAudioEvent* const Event = GetFootstepEvent( footDown );
	if( !Event )
	{
		return;
	}

	const UKRCharacterMovementComponent* const Movement = Cast<UKRCharacterMovementComponent>( GetCharacterMovement() );
	const bool IsSprinting = Movement && Movement->GetIsSprinting();
	// Noise belongs to the server, and crouching keeps a character quiet. This comes before the
	// sound is spawned, so the AI can hear a step that is out of earshot for the players.
	if( HasAuthority() && Movement && !Movement->IsCrouching() && mFootstepLandingNoiseClass )
	{
		MakeFootstepNoise( hitResult.ImpactPoint, IsSprinting );
	}

	if( UAkComponent* const Sound = SpawnGroundSound( *Event, hitResult.ImpactPoint, hitResult, waterDepth ) )
	{
		Sound->SetSwitch( TEXT( "MovementState" ), IsSprinting ? TEXT( "Sprinting" ) : TEXT( "Walking" ) );
		Sound->PostAssociatedAkEvent();
	}
}

void AKRCharacterBase::MakeFootstepNoise( const FVector& location, bool isSprinting )
{
	// A sprinting character without a sprinting noise of its own makes the walking noise. If that
	// is unset too, the step is silent to the AI.
	if( const TSubclassOf<UKRNoise> Noise = isSprinting && mFootstepSprintingNoiseClass ? mFootstepSprintingNoiseClass : mFootstepWalkingNoiseClass )
	{
		UKRNoise::MakeNoiseOfType( Noise, this, location );
	}
}

void AKRCharacterBase::PlayFootstepParticle( const FHitResult& hitResult, const FFootstepEffect& effect, const FRotator& rotation )
{
	if( effect.Particle
		&& UKRBlueprintFunctionLibrary::ImpactEffectIsRelevant(
			this, this, hitResult.ImpactPoint, mMaxFootstepParticleSpawnDistance, FootstepAlwaysRelevantDistance, true ) )
	{
		UGameplayStatics::SpawnEmitterAtLocation( this, effect.Particle, hitResult.ImpactPoint, rotation );
	}
}

void AKRCharacterBase::PlaceFootstepDecal( const FHitResult& hitResult, const FFootstepEffect& effect, const FRotator& rotation, int32 footDown )
{
	// The two arrays are filled separately, so the foot needs an entry in both.
	if( !effect.GroundDecals.IsValidIndex( footDown ) || !mFootstepDecalSize.IsValidIndex( footDown ) || !effect.GroundDecals[ footDown ]
		|| !UKRBlueprintFunctionLibrary::ImpactEffectIsRelevant(
			this, this, hitResult.ImpactPoint, mMaxFootstepDecalSpawnDistance, FootstepAlwaysRelevantDistance, true ) )
	{
		return;
	}
	const AKRPlayerController* const LocalPlayer = UKRBlueprintFunctionLibrary::GetLocalPlayerController( this );
	// Decals come from the local player's pool. A machine without a local player, such as a
	// dedicated server, places none.
	if( AKRProximitySubsystem* const Proximity = IsValid( LocalPlayer ) ? LocalPlayer->GetProximitySubsystem() : nullptr )
	{
		Proximity->SpawnPooledDecal(
			this, effect.GroundDecals[ footDown ], mFootstepDecalSize[ footDown ], hitResult.ImpactPoint, rotation, mFootstepDecalLifetime );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Landings

void AKRCharacterBase::PlayLandEffects()
{
	// A dead character, or one without a landing event, drops the landing for good instead of
	// leaving it pending.
	if( !mPendingLandEffects || !IsAliveAndWell() || !mLandEvent )
	{
		mPendingLandEffects = false;
		return;
	}

	const FVector Location = GetActorLocation();
	FHitResult Hit;
	float WaterDepth;
	if( !TraceForGround( Location + FVector( 0.0, 0.0, 75.0 ), Location - FVector( 0.0, 0.0, 125.0 ), Hit, WaterDepth ) )
	{
		return; // The landing stays pending, so the next notify tries again.
	}

	if( HasAuthority() && mFootstepLandingNoiseClass )
	{
		UKRNoise::MakeNoiseOfType( mFootstepLandingNoiseClass, this, Hit.ImpactPoint );
	}
	if( UAkComponent* const Sound = SpawnGroundSound( *mLandEvent, Location, Hit, WaterDepth ) )
	{
		// Falling speed is negative here. It is the stored velocity, because the current one may
		// no longer show the fall when the effects play.
		Sound->SetRTPCValue( TEXT( "RTPC_LandVelocity" ), static_cast<float>( mLastFallingVelocity.Z ) );
		Sound->PostAssociatedAkEvent();
	}
	mPendingLandEffects = false;
}
