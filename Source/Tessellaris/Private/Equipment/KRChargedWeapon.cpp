/*
 * Turns the time the trigger is held into the force of a throw, and later sets off what was
 * thrown. Multicast_BeginPrimaryFire stamps the start of the charge. EndPrimaryFire marks the
 * release but keeps that stamp, because ExecutePrimaryFire still needs it to work out the force on
 * the thrower's machine. The server then fires the magazine object, OnAmmoFired gives the
 * projectile its velocity and remembers it, and Multicast_ResetPressTimestamp ends the charge. A
 * negative start time means that there is no charge.
 */
#include "Equipment/KRChargedWeapon.h"

#include "Character/KRCharacterPlayer.h"
#include "DrawDebugHelpers.h"
#include "Engine/World.h"
#include "EngineDefines.h"
#include "Equipment/KRAmmoType.h"
#include "Equipment/KRProjectile.h"
#include "Equipment/KRProjectileMovementComponent.h"
#include "Equipment/KRWeaponDebug.h"
#include "HAL/IConsoleManager.h"
#include "KRFiniteNumbers.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRChargedWeapon )

static TAutoConsoleVariable<int32> CVarKRWeaponDebug(
	TEXT( "KRWeapon.Debug" ), 0, TEXT( "Enable / Disable KRWeapon / Ammo debug information\n" ), ECVF_Scalability );

bool IsWeaponDebugEnabled() { return CVarKRWeaponDebug.GetValueOnGameThread() != 0; }

AKRChargedWeapon::AKRChargedWeapon()
{
	mAutoReloadDelay = 1.f;
	mDefaultEquipmentActions |= uint8( EDefaultEquipmentAction::SecondaryFire );
}

void AKRChargedWeapon::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	// Invalid entries must go first, because the loop uses each pointer unchecked.
	ForgetLostProjectiles();
	for( AKRProjectile* const Projectile : mDispensedProjectiles )
	{
		Projectile->SetOwner( this );
	}
}

void AKRChargedWeapon::Equip( AKRCharacterPlayer* character )
{
	Super::Equip( character );
	// A throw still due from the last holder lapses when the weapon is taken up again.
	mLateThrower.Reset();
	ForgetLostProjectiles();
	for( AKRProjectile* const Projectile : mDispensedProjectiles )
	{
		Projectile->SetInstigator( character ); // A loaded projectile has lost its thrower.
	}
}

void AKRChargedWeapon::UnEquip()
{
	// Charge started and trigger released, but nothing thrown yet. The client's request may arrive
	// after the weapon is put away, so the server keeps the thrower, read here before
	// Super::UnEquip lets go of him.
	const bool IsThrowDue = mChargeStartTime >= 0.f && !mWantsToFire;
	mLateThrower = HasAuthority() && IsThrowDue ? GetInstigatorCharacter() : nullptr;
	if( GetIsFiring() )
	{
		// While the guard is set, SpawnChargedProjectile fires nothing, so putting the weapon away
		// in mid-charge ends the charge without a throw.
		const TGuardValue<bool> Guard( mIsBeingPutAway, true );
		EndPrimaryFire();
	}
	ForgetLostProjectiles();
	mChargeStartTime = -1.f;
	Super::UnEquip();
}

float AKRChargedWeapon::GetTimeSeconds() const { return float( GetWorld()->GetTimeSeconds() ); }

// Equality still counts as cooling down, so even with a cooldown of zero a new charge cannot start
// at the very time of the release.
bool AKRChargedWeapon::IsCoolingDown() const { return GetTimeSeconds() - mLastReleaseTime <= mReleaseCooldown; }

// ---------------------------------------------------------------------------------------------------------------------
// The charge

float AKRChargedWeapon::GetChargePct() const
{
	if( mChargeStartTime < 0.f )
	{
		return 0.f;
	}
	// A charge begun at 10 seconds with a maximum time of 2 stands at 0.75 when the clock shows
	// 11.5. A maximum of zero means full charge at once and avoids the division.
	return mMaxChargeTime > 0.f ? FMath::Clamp( ( GetTimeSeconds() - mChargeStartTime ) / mMaxChargeTime, 0.f, 1.f ) : 1.f;
}

void AKRChargedWeapon::Multicast_BeginPrimaryFire_Implementation()
{
	if( GetIsReloading() || IsCoolingDown() )
	{
		return;
	}
	if( !CanFire() )
	{
		ReloadOnEmptyTrigger();
		return;
	}
	SetWeaponState( EWeaponState::EWS_Firing );
	mChargeStartTime = GetTimeSeconds();
	mWantsToFire = true;
	OnPrimaryFireStarted();
}

void AKRChargedWeapon::EndPrimaryFire()
{
	if( !mWantsToFire || mChargeStartTime < 0.f || !GetIsFiring() )
	{
		return;
	}
	SetWeaponState( GetRestingState() );
	PlayFireReleasedEffects();
	// No longer wanting to fire while the start time is still set is what marks a throw as due;
	// UnEquip tests for exactly this pair.
	mWantsToFire = false;
	mLastReleaseTime = GetTimeSeconds();
	OnPrimaryFireEnded();
}

void AKRChargedWeapon::UpdateDispersion( float deltaSeconds )
{
	if( GetIsReloading() && mWantsToFire )
	{
		// The reload has broken off a charge. Its release will throw nothing, so nothing else would end it.
		mWantsToFire = false;
		mChargeStartTime = -1.f;
	}
	const float Charge = GetChargePct();
	if( Charge > 0.f && IsValid( mCurrentMagazineObject ) )
	{
		// The spread moves from the resting to the firing value as the charge grows: 1 and 5 give
		// 3 at half charge.
		mCurrentDispersion = FMath::Lerp( mCurrentMagazineObject->GetRestingDispersion(), mCurrentMagazineObject->GetFiringDispersion(), Charge );
	}
	else
	{
		Super::UpdateDispersion( deltaSeconds );
	}
}

bool AKRChargedWeapon::IsEquipmentMontageTagAllowed_Implementation( FName montageTag ) const
{
	static const FName LowCharged( TEXT( "LowCharged" ) );
	static const FName MediumCharged( TEXT( "MediumCharged" ) );
	static const FName FullyCharged( TEXT( "FullyCharged" ) );
	constexpr float MediumCharge = 0.3f;
	constexpr float FullCharge = 0.8f;
	const float Charge = GetChargePct();
	// The ranges meet without overlapping, so one of the three tags fits any charge: exactly 0.3
	// is medium and exactly 0.8 is full. Without a charge the value is 0, which allows LowCharged.
	if( montageTag == LowCharged )
	{
		return Charge < MediumCharge;
	}
	if( montageTag == MediumCharged )
	{
		return Charge >= MediumCharge && Charge < FullCharge;
	}
	return montageTag == FullyCharged ? Charge >= FullCharge : Super::IsEquipmentMontageTagAllowed_Implementation( montageTag );
}

void AKRChargedWeapon::OnPrimaryFireStarted_Implementation() {}

void AKRChargedWeapon::OnPrimaryFireEnded_Implementation() {}

// ---------------------------------------------------------------------------------------------------------------------
// The throw

void AKRChargedWeapon::ExecutePrimaryFire( FVector spawnLocation )
{
	if( !IsLocalInstigator() )
	{
		return;
	}
	constexpr double DistanceFromHand = 20.0;
	const FRotator Aim = GetInstigator() ? GetInstigator()->GetBaseAimRotation() : GetActorRotation();
	const FTransform SpawnTransform( Aim, spawnLocation + Aim.Vector() * DistanceFromHand );
	// Forces of 400 and 1000 with a charge of 0.75 give 850; a fraction is cut off.
	const int32 ThrowForce = FMath::TruncToInt32( mMinThrowForce + ( mMaxThrowForce - mMinThrowForce ) * GetChargePct() );
	if( IsWeaponDebugEnabled() )
	{
		constexpr double ArrowLength = 100.0;
		const FVector Start = SpawnTransform.GetLocation();
		DrawDebugDirectionalArrow( GetWorld(), Start, Start + Aim.Vector() * ArrowLength, 10.f, FColor::Red );
	}
	SpawnChargedProjectile( SpawnTransform, ThrowForce );
}

bool AKRChargedWeapon::Server_SpawnChargedProjectile_Validate( const FTransform& transform, int32 throwForce ) { return true; }

void AKRChargedWeapon::Server_SpawnChargedProjectile_Implementation( const FTransform& transform, int32 throwForce )
{
	if( !AreNumbersFinite( transform ) )
	{
		return;
	}
	if( IsEquipped() )
	{
		SpawnChargedProjectile( transform, throwForce );
	}
	else if( AKRCharacterPlayer* const Thrower = mLateThrower.Get() )
	{
		// Cleared first, so that one release pays for one late throw. The thrower is lent to the
		// weapon as its instigator for this call and taken away again, and the state is set back
		// to unequipped in case the throw has changed it.
		mLateThrower.Reset();
		SetInstigator( Thrower );
		SpawnChargedProjectile( transform, throwForce );
		SetInstigator( nullptr );
		SetWeaponState( EWeaponState::EWS_Unequipped );
	}
}

void AKRChargedWeapon::SpawnChargedProjectile( const FTransform& transform, int32 throwForce )
{
	if( !HasAuthority() )
	{
		Server_SpawnChargedProjectile( transform, throwForce );
		return;
	}
	if( CanFire() && !mIsBeingPutAway )
	{
		ConsumeAmmunition();
		if( IsValid( mCurrentMagazineObject ) )
		{
			const FVector Forward = transform.GetRotation().GetNormalized().GetForwardVector();
			// The dispersion is the half angle of the cone, in degrees. The random direction goes
			// into the firing transform, while SetFiringDirection gets the aim without spread.
			const FVector Direction = FMath::VRandCone( Forward, FMath::DegreesToRadians( mCurrentDispersion ) );
			// Kept in a field for OnAmmoFired, so it must be set before FireAmmunition. The inner
			// Max keeps the range valid if the maximum is below the minimum: 500 and 300 always
			// give 500.
			mCurrentThrowForce = FMath::Clamp( throwForce, mMinThrowForce, FMath::Max( mMinThrowForce, mMaxThrowForce ) );
			mCurrentMagazineObject->SetFiringDirection( Forward );
			mCurrentMagazineObject->SetFiringTransform( FTransform( Direction.Rotation(), transform.GetLocation().BoundToCube( HALF_WORLD_MAX ) ) );
			mCurrentMagazineObject->FireAmmunition();
		}
	}
	// Also reached when nothing was fired, so that a refused throw still ends the charge on all
	// machines.
	Multicast_ResetPressTimestamp();
	TryAutoReload();
}

void AKRChargedWeapon::Multicast_ResetPressTimestamp_Implementation() { mChargeStartTime = -1.f; }

void AKRChargedWeapon::OnAmmoFired( AActor* spawnedActor )
{
	AKRProjectile* const Projectile = Cast<AKRProjectile>( spawnedActor );
	if( !IsValid( Projectile ) )
	{
		return;
	}
	const FVector ThrowerVelocity = GetInstigator() ? GetInstigator()->GetVelocity() : FVector::ZeroVector;
	// The thrower's own movement is added: a force of 900 while running at 300 in the same
	// direction gives 1200.
	Projectile->SetInitialVelocity( Projectile->GetActorForwardVector() * mCurrentThrowForce + ThrowerVelocity );
	// The casts matter, since 750 / 1000 in whole numbers would be 0.
	Projectile->SetAndEnableRotation( mMaxThrowForce > 0 ? float( mCurrentThrowForce ) / float( mMaxThrowForce ) : 0.f );
	mDispensedProjectiles.Add( Projectile );
	ApplyDispersion();
	mCurrentThrowForce = 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// Secondary fire

void AKRChargedWeapon::HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent )
{
	Super::HandleDefaultEquipmentActionEvent( action, actionEvent );
	if( IsEquipped() && action == EDefaultEquipmentAction::SecondaryFire && actionEvent == EDefaultEquipmentActionEvent::Pressed )
	{
		Multicast_SecondaryFirePressed();
	}
}

void AKRChargedWeapon::Multicast_SecondaryFirePressed_Implementation()
{
	if( !GetIsReloading() && !GetIsFiring() && !IsCoolingDown() )
	{
		OnSecondaryFirePressed();
	}
}

void AKRChargedWeapon::OnSecondaryFirePressed_Implementation() {}

void AKRChargedWeapon::ExecuteSecondaryFire()
{
	if( HasAuthority() )
	{
		TriggerDispensedProjectiles();
	}
	else
	{
		Server_ExecuteSecondaryFire();
	}
}

void AKRChargedWeapon::StartChargedProjectileSecondary()
{
	if( HasAuthority() )
	{
		TriggerDispensedProjectiles();
	}
	else
	{
		Server_StartChargedProjectileSecondary();
	}
}

void AKRChargedWeapon::Server_ExecuteSecondaryFire_Implementation()
{
	// Unlike a throw, a secondary request that arrives after the weapon was put away is dropped.
	if( IsEquipped() )
	{
		ExecuteSecondaryFire();
	}
}

void AKRChargedWeapon::Server_StartChargedProjectileSecondary_Implementation()
{
	if( IsEquipped() )
	{
		StartChargedProjectileSecondary();
	}
}

void AKRChargedWeapon::TriggerDispensedProjectiles()
{
	// The list is emptied before anything is triggered, so a second press does not trigger the
	// same projectiles again.
	const TArray<TObjectPtr<AKRProjectile>> Projectiles = MoveTemp( mDispensedProjectiles );
	mDispensedProjectiles.Empty();
	for( int32 Index = 0; Index < Projectiles.Num(); ++Index )
	{
		if( IsValid( Projectiles[ Index ] ) )
		{
			// Lost projectiles keep their place in the count: with a delay of 0.2 and the second
			// of three gone, the others go off after 0 and 0.4 seconds.
			Projectiles[ Index ]->TriggerSecondaryWithDelay( Index * mDelayBetweenSecondaryTriggers );
		}
	}
}

void AKRChargedWeapon::ForgetLostProjectiles()
{
	// The last entries fill the gaps, so order is not kept: A, B, C, D without A becomes D, B, C,
	// and the projectiles are then triggered in that order.
	mDispensedProjectiles.RemoveAllSwap( []( const AKRProjectile* projectile ) { return !IsValid( projectile ); } );
}
