/*
 * Plays particle effects and sounds that follow curves relative to a vertex-animated mesh. Fire
 * evaluates the curves at the given time, then moves the component it made earlier or makes one if
 * there is none. Those components are kept in maps on the mesh component under the notify's object
 * name, which is how later calls find them. Deactivate destroys the component but leaves its map
 * entry, and the next Fire finds that entry invalid and starts anew.
 */
#include "Rendering/KRAnimatedNotifyBase.h"

#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "AkGameplayStatics.h"
#include "Kismet/GameplayStatics.h"
#include "Particles/ParticleSystem.h"
#include "Particles/ParticleSystemComponent.h"
#include "Rendering/KRVertexAnimatedMeshComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAnimatedNotifyBase )

FTransform UKRAnimatedNotifyBase::GetTransformAtTime( float time ) const
{
	const FRotator Rotation( RotationCurvesPitch.Eval( time ), RotationCurvesYaw.Eval( time ), RotationCurvesRoll.Eval( time ) );
	const FVector Translation( FloatCurvesX.Eval( time ), FloatCurvesY.Eval( time ), FloatCurvesZ.Eval( time ) );
	return FTransform( Rotation.Quaternion(), Translation );
}

void UKRAnimatedVFXNotify::Fire( UKRVertexAnimatedMeshComponent* component, float time, bool flag ) const
{
	const FTransform Path = GetTransformAtTime( time );
	if( UParticleSystemComponent* const Effect = component->mSpawnedParticleEffects.FindRef( GetFName() ); IsValid( Effect ) )
	{
		if( !Effect->IsActive() )
		{
			Effect->Activate( true );
		}
		// Path is relative to the mesh, so it needs the mesh's transform to become a world
		// transform. The spawn below takes it as a relative offset instead.
		Effect->SetWorldTransform( Path * component->GetComponentTransform() );
		return;
	}
	// Auto-destroy is off, so an effect that has run out stays available for the reactivation
	// above.
	UParticleSystemComponent* const Effect = UGameplayStatics::SpawnEmitterAttached(
		PSSystem, component, NAME_None, Path.GetLocation(), Path.Rotator(), FVector::OneVector, EAttachLocation::KeepRelativeOffset, false );
	component->mSpawnedParticleEffects.Add( GetFName(), Effect );
}

void UKRAnimatedVFXNotify::Deactivate( UKRVertexAnimatedMeshComponent* component ) const
{
	if( UParticleSystemComponent* const Effect = component->mSpawnedParticleEffects.FindRef( GetFName() ) )
	{
		Effect->DestroyComponent( false );
	}
}

void UKRAnimatedSFXNotify::Fire( UKRVertexAnimatedMeshComponent* component, float time, bool flag ) const
{
	const FTransform Place = GetTransformAtTime( time ) * component->GetComponentTransform();
	if( UAkComponent* const Sound = component->mSpawnedAkSoundComponents.FindRef( GetFName() ); IsValid( Sound ) )
	{
		Sound->SetWorldTransform( Place );
		return;
	}
	UAkComponent* const Sound = UAkGameplayStatics::PostAkEventAtLocation( component, AKEvent, Place.GetLocation(), FRotator::ZeroRotator );
	if( Sound )
	{
		// A speed of 1 gives 100, and a speed of 0 gives the floor of 1.
		Sound->SetRTPCValue( nullptr, FMath::Max( component->GetAnimationSpeed() * 100.f, 1.f ), 0, RTPCName );
	}
	component->mSpawnedAkSoundComponents.Add( GetFName(), Sound );
}

void UKRAnimatedSFXNotify::Deactivate( UKRVertexAnimatedMeshComponent* component ) const
{
	if( UAkComponent* const Sound = component->mSpawnedAkSoundComponents.FindRef( GetFName() ) )
	{
		Sound->DestroyComponent( false );
	}
}
