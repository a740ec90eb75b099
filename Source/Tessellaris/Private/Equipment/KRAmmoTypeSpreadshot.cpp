/*
 * Fires several pellets at once, each traced in its own random direction inside a cone around the
 * firing axis. Everything after the base class call needs authority; damage is dealt pellet by
 * pellet, and the effects go out together in one call.
 */
#include "Equipment/KRAmmoTypeSpreadshot.h"

#include "Engine/HitResult.h"
#include "Engine/World.h"
#include "Equipment/KRWeapon.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAmmoTypeSpreadshot )

void UKRAmmoTypeSpreadshot::FireAmmunition_Implementation()
{
	Super::FireAmmunition_Implementation();
	if( !HasAuthority() )
	{
		return;
	}
	// Both ends are included, so 6 to 8 can give 6, 7 or 8 pellets. An invalid range falls back to
	// its minimum.
	const int32 NumPellets = mNumShots.IsValid() ? FMath::RandRange( mNumShots.Min, mNumShots.Max ) : mNumShots.Min;
	if( NumPellets > 0 )
	{
		FirePellets( NumPellets );
	}
	AmmoFiredDelegate.Broadcast( nullptr );
}

void UKRAmmoTypeSpreadshot::FirePellets( int32 numPellets )
{
	if( IsValid( mWeapon ) )
	{
		mWeapon->Multicast_PlayFireEffect( this );
	}
	const FVector Start = mFiringTransform.GetLocation();
	const FVector Forward = mFiringTransform.GetUnitAxis( EAxis::X );
	// VRandCone expects the half angle in radians: a spread of 10 degrees becomes 5 degrees, about
	// 0.087.
	const float HalfAngle = FMath::DegreesToRadians( mSpreadAngleDegrees * 0.5f );
	TArray<FHitResult> Hits;
	for( int32 Pellet = 0; Pellet < numPellets; ++Pellet )
	{
		// Misses stay in the array too, so the effects receive one entry per pellet.
		FHitResult& Hit = Hits.AddDefaulted_GetRef();
		if( TraceShot( *GetWorld(), Hit, Start, Start + FMath::VRandCone( Forward, HalfAngle ) * mMaxAmmoEffectiveRange ) )
		{
			ProcessHit( Hit );
		}
	}
	NetMulticast_PlayEffects( Hits );
}

void UKRAmmoTypeSpreadshot::ProcessHit_Implementation( const FHitResult& hit ) { DealHitDamage( hit ); }

void UKRAmmoTypeSpreadshot::NetMulticast_PlayEffects_Implementation( const TArray<FHitResult>& hits ) { PlayEffects( hits ); }

void UKRAmmoTypeSpreadshot::PlayEffects_Implementation( const TArray<FHitResult>& hits )
{
	for( const FHitResult& Hit : hits )
	{
		SpawnHitEffects( Hit );
	}
}
