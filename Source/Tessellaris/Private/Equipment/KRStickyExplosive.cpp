/*
 * Gives a thrown explosive its tumble, stops it on impact, and sets it off. A trigger, a delay,
 * the replicated mDetonateIn and damage that uses up its health all end in SetToDetonate, which
 * expresses the fuse as the actor's life span.
 */
#include "Equipment/KRStickyExplosive.h"

#include "Components/SphereComponent.h"
#include "GameFramework/RotatingMovementComponent.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRStickyExplosive )

AKRStickyExplosive::AKRStickyExplosive()
{
	mRotatingMovementComp = CreateDefaultSubobject<URotatingMovementComponent>( TEXT( "RotatingMovementComponent" ) );
	// No spin by default, so that it does not turn before it is given a rate.
	mRotatingMovementComp->RotationRate = FRotator::ZeroRotator;
	mAttachOnImpact = true;
}

void AKRStickyExplosive::PostInitProperties()
{
	Super::PostInitProperties();
	// Each explosive tumbles in its own way. A value that the constructor draws would be replaced by that of the class's default object.
	mThrowRotation = FRotator( FMath::FRandRange( -420.f, -100.f ), FMath::FRandRange( -95.f, 95.f ), FMath::FRandRange( -240.f, -60.f ) );
}

void AKRStickyExplosive::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRStickyExplosive, mDetonateIn );
}

void AKRStickyExplosive::OnImpact_Native( const FHitResult& hitResult )
{
	// Stopped before the base class handles the impact, or the explosive would go on turning where
	// it has stuck.
	mRotatingMovementComp->Deactivate();
	Super::OnImpact_Native( hitResult );
}

void AKRStickyExplosive::SetToDetonate( float delayTime )
{
	constexpr float ShortestLifeSpan = 0.001f; // A life span of 0 would never end.
	// A later call replaces the time still left. A delay of 3 gives 3 s; 0 or -1 gives 0.001 s.
	SetLifeSpan( delayTime > 0.f ? delayTime : ShortestLifeSpan );
}

void AKRStickyExplosive::TriggerSecondary() { SetToDetonate( 0.f ); }

void AKRStickyExplosive::TriggerSecondaryWithDelay( float delayTime ) { SetToDetonate( delayTime ); }

void AKRStickyExplosive::OnRep_DetonateIn() { SetToDetonate( mDetonateIn ); }

float AKRStickyExplosive::TakeDamage( float damageAmount, const FDamageEvent& damageEvent, AController* eventInstigator, AActor* damageCauser )
{
	const float HealthBefore = mProjectileCurrentHealth;
	const float DamageTaken = Super::TakeDamage( damageAmount, damageEvent, eventInstigator, damageCauser );
	// Only a hit that lowers the health can set it off: a change from 10 to 0 does, but 10 to 4 or
	// 0 to 0 does not.
	if( !mHasExploded && mProjectileCurrentHealth < HealthBefore && mProjectileCurrentHealth <= 0.f )
	{
		TriggerSecondary();
	}
	return DamageTaken;
}
