/*
 * Resolves a shot at once with a single trace along the firing transform. Fire effects may play on
 * any machine that fires, while the trace, the damage and the noise at the point of impact need
 * authority. The laser variant changes only the damage amount, through the overridable total that
 * is asked for once per damage type.
 */
#include "Equipment/KRAmmoTypeInstantHit.h"

#include "AI/KRNoise.h"
#include "DamageTypes/KRDamageType.h"
#include "Engine/HitResult.h"
#include "Engine/World.h"
#include "Equipment/KRAmmoTypeLaser.h"
#include "Equipment/KRWeapon.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAmmoTypeInstantHit )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAmmoTypeLaser )

void UKRAmmoTypeInstantHit::FireAmmunition_Implementation()
{
	Super::FireAmmunition_Implementation();
	InstantFire();
}

void UKRAmmoTypeInstantHit::InstantFire()
{
	if( mPlayFireEffects )
	{
		PlayWeaponFireEffect();
	}
	if( !HasAuthority() )
	{
		return;
	}
	const FVector Start = mFiringTransform.GetLocation();
	FHitResult Hit;
	CalcWeaponFire( Start, Start + mFiringTransform.GetUnitAxis( EAxis::X ) * mMaxAmmoEffectiveRange, Hit );
	ProcessHit( Hit );
	NetMulticast_PlayEffects( Hit );
}

// Without a weapon out_hit stays as the caller passed it, so InstantFire carries on with a default
// hit.
void UKRAmmoTypeInstantHit::CalcWeaponFire( const FVector& start, const FVector& end, FHitResult& out_hit ) const
{
	const UWorld* const World = IsValid( mWeapon ) ? mWeapon->GetWorld() : nullptr;
	if( !World )
	{
		UE_LOG( LogEquipment, Error, TEXT( "%s: Trying to shoot without a weapon." ), *GetName() );
		return;
	}
	TraceShot( *World, out_hit, start, end );
}

void UKRAmmoTypeInstantHit::ProcessHit_Implementation( const FHitResult& hit )
{
	DealDamage( hit );
	if( mHitNoise )
	{
		UKRNoise::MakeNoiseOfType( mHitNoise, mWeapon, hit.Location );
	}
}

void UKRAmmoTypeInstantHit::DealDamage( const FHitResult& hit )
{
	if( HasAuthority() )
	{
		for( UKRDamageType* const DamageType : mDamageTypesOnImpact )
		{
			if( IsValid( DamageType ) )
			{
				DealDamageOf( *DamageType, hit, GetTotalHitDamageAmount( hit, DamageType ) );
			}
		}
	}
	// Listeners get null because this kind of ammunition spawns no projectile.
	AmmoFiredDelegate.Broadcast( nullptr );
}

// The damage type is dereferenced unchecked; DealDamage filters out invalid entries before it
// asks.
float UKRAmmoTypeInstantHit::GetTotalHitDamageAmount_Implementation( const FHitResult& hit, UKRDamageType* damageType ) const
{
	return GetHitDamage( *damageType, hit );
}

void UKRAmmoTypeInstantHit::NetMulticast_PlayEffects_Implementation( const FHitResult& hit ) { PlayEffects( hit ); }

void UKRAmmoTypeInstantHit::PlayEffects_Implementation( const FHitResult& hit ) { SpawnHitEffects( hit ); }

float UKRAmmoTypeLaser::GetTotalHitDamageAmount_Implementation( const FHitResult& hit, UKRDamageType* damageType ) const
{
	// The bonus is a fraction, not a number out of 100. With a dispersion of 0.5 and a bonus of
	// 0.4, a base damage of 100 becomes 100 * 1.2 = 120. Without a weapon the base damage stands.
	const float Dispersion = IsValid( mWeapon ) ? mWeapon->GetNormalizedDispersionValue() : 0.f;
	return Super::GetTotalHitDamageAmount_Implementation( hit, damageType ) * ( 1.f + Dispersion * mBonusChargeDamagePercentage );
}
