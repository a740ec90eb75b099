#include "DamageTypes/KRDamageType.h"

#include "AkAudioEvent.h"
#include "AkGameplayStatics.h"
#include "GameFramework/Character.h"
#include "Kismet/GameplayStatics.h"
#include "Particles/ParticleSystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDamageType )

UKRDamageType::UKRDamageType()
{
	DamageImpulse = 0.f;
	DestructibleImpulse = 0.f;
}

void UKRDamageType::ProcessDamage(
	const FHitResult& hitResult, AController* instigator, AActor* damageCauser, float damageAmount, TArray<AActor*> ignoredActors )
{
	ACharacter* const Character = Cast<ACharacter>( hitResult.GetActor() );
	if( IsValid( Character ) && DamageImpulse > 0.f )
	{
		Character->LaunchCharacter( -hitResult.Normal.GetSafeNormal() * DamageImpulse, true, true );
	}
}

void UKRDamageType::SpawnEffects( const FHitResult& hitResult, AActor* outer )
{
	const FRotator Rotation = ( -hitResult.ImpactNormal ).Rotation();
	AActor* const HitActor = hitResult.GetActor();
	if( mAttachParticleToTarget && IsValid( HitActor ) )
	{
		UGameplayStatics::SpawnEmitterAttached( mImpactParticle, HitActor->GetRootComponent(), NAME_None, hitResult.ImpactPoint, Rotation, FVector::OneVector,
			EAttachLocation::KeepWorldPosition, true, EPSCPoolMethod::AutoRelease );
		UAkGameplayStatics::PostEvent( mImpactAudioEvent, HitActor );
	}
	else if( IsValid( outer ) )
	{
		UGameplayStatics::SpawnEmitterAtLocation(
			outer, mImpactParticle, hitResult.ImpactPoint, Rotation, FVector::OneVector, true, EPSCPoolMethod::AutoRelease );
		UAkGameplayStatics::PostEventAtLocation( mImpactAudioEvent, hitResult.ImpactPoint, Rotation, outer );
	}
}
