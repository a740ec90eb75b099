/*
 * Launches a projectile actor instead of tracing the damage directly. Under authority it settles
 * the target, spawns the actor deferred, copies the settings of the ammunition onto it and only
 * then finishes the spawn, so that the projectile begins play fully configured. Listeners are told
 * last, with the finished projectile.
 */
#include "Equipment/KRAmmoTypeProjectile.h"

#include "Components/SphereComponent.h"
#include "DamageTypes/KRDamageType.h"
#include "Engine/HitResult.h"
#include "Engine/World.h"
#include "Equipment/KRProjectile.h"
#include "Equipment/KRProjectileMovementComponent.h"
#include "Equipment/KRWeapon.h"
#include "GameFramework/Pawn.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAmmoTypeProjectile )

void UKRAmmoTypeProjectile::FireAmmunition_Implementation()
{
	Super::FireAmmunition_Implementation();
	PlayWeaponFireEffect();
	if( HasAuthority() )
	{
		ProjectileFire();
	}
}

void UKRAmmoTypeProjectile::ProjectileFire()
{
	AActor* Target = mAmmoTarget;
	FHitResult Hit;
	// A target that is already set spares the search. Hit then stays empty, which does no harm
	// because the location branch below is not reached.
	if( mHomingProjectile && !IsValid( Target ) )
	{
		Target = GetNewHomingTarget( Hit ) ? Hit.GetActor() : nullptr;
	}

	// The scale is multiplied into the member itself, so each shot needs a fresh transform: with
	// mAmmoScale 2, a second pass over the same one would give 4.
	mFiringTransform.SetScale3D( mFiringTransform.GetScale3D() * mAmmoScale );
	UWorld* const World = GetWorld();
	if( !mProjectileClass || !World )
	{
		return;
	}
	AKRProjectile* const Projectile = World->SpawnActorDeferred<AKRProjectile>(
		mProjectileClass, mFiringTransform, FindHolder(), nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn );
	if( !Projectile )
	{
		return;
	}
	if( mHomingProjectile )
	{
		if( IsValid( Target ) )
		{
			Projectile->SetTargetActor( Target );
		}
		else
		{
			// With no target the projectile homes on the point aimed at, or on the far end of the
			// trace if nothing blocked it.
			Projectile->SetTargetLocation( Hit.IsValidBlockingHit() ? Hit.Location : Hit.TraceEnd );
		}
	}
	SetupProjectile( Projectile );
	Projectile->FinishSpawning( mFiringTransform );
	Projectile->SetActorTransform( mFiringTransform );
	AmmoFiredDelegate.Broadcast( Projectile );
}

void UKRAmmoTypeProjectile::SetupProjectile_Implementation( AKRProjectile* projectile )
{
	projectile->SetInstigator( mInstigator );
	// The projectile starts close to its owner and shooter and would otherwise collide with them
	// on launch.
	projectile->GetCollisionSphere()->IgnoreActorWhenMoving( Cast<AActor>( GetOuter() ), true );
	projectile->GetCollisionSphere()->IgnoreActorWhenMoving( mInstigator, true );

	// The projectile refers to the damage types of its own copy, because the weapon may have dropped this magazine before it lands.
	projectile->SetSourceAmmoDescriptor( this );
	projectile->TakeDamageTypesFromAmmo();
	projectile->mProjectileLifespan = mProjectileLifespan;
	projectile->SetLifeSpan( mProjectileLifespan );
	projectile->mProjectileStickspan = mProjectileStickspan;

	projectile->SetCurveGravityScaleOverLifespan( mGravityScaleOverLifespan );
	projectile->SetIsHomingProjectile( mHomingProjectile );
	projectile->SetCurveHomingStrengthOverDistanceToTarget( mHomingMagnitudeMultiplierOverDistanceToTarget );
	projectile->SetCurveHomingStrengthOverLifespan( mHomingMagnitudeMultiplierOverLifespan );
	projectile->mProjectileColor = mAmmoColor;
	projectile->mProjectileScale = mAmmoScale;

	// A negative override keeps the projectile's own value, while zero is a real setting.
	if( mMaxHomingAccelerationMagnitudeOverride >= 0.f )
	{
		projectile->SetMaximumHomingAccelerationMagnitude( mMaxHomingAccelerationMagnitudeOverride );
	}
	if( mInitialProjectileSpeedOverride >= 0.f )
	{
		// The movement component turns InitialSpeed into a velocity when it initializes during
		// FinishSpawning, so a later change would not affect the launch.
		projectile->GetProjectileMovement()->InitialSpeed = mInitialProjectileSpeedOverride;
	}
	if( mProjectileMaxSpeedOverride >= 0.f )
	{
		projectile->GetProjectileMovement()->MaxSpeed = mProjectileMaxSpeedOverride;
	}
	if( mProjectileHealthOverride >= 0.f )
	{
		projectile->SetInitialHealth( mProjectileHealthOverride );
	}
	if( !projectile->GetThrowRotation().IsNearlyZero() )
	{
		projectile->SetAndEnableRotation( 1.f );
	}
}
