/*
 * Runs the firing loop of the weapon. The server multicasts the press and the release of the
 * trigger, so each machine runs its own shots, refire timer and dispersion, while only the server
 * uses up ammunition. FireAmmunition fires the magazine object and, while the trigger is held,
 * starts the timer that leads back to it through RefireCheckTimer. Shots push the dispersion
 * towards its firing value, Tick brings it back to the resting one, and the dispersion can in turn
 * change the time between shots.
 */
#include "Equipment/KRWeapon.h"

#include "AkAudioEvent.h"
#include "AkGameplayStatics.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Equipment/KRAmmoType.h"
#include "Equipment/KRTimerOrNextTick.h"
#include "GameFramework/Controller.h"
#include "KRLogCategories.h"
#include "Kismet/GameplayStatics.h"
#include "Particles/ParticleSystem.h"

// ---------------------------------------------------------------------------------------------------------------------
// The trigger

void AKRWeapon::HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent )
{
	Super::HandleDefaultEquipmentActionEvent( action, actionEvent );
	// Only the server goes on, because a multicast called on a client would run on that client
	// alone. Below, an event other than Pressed counts as a release.
	if( !HasAuthority() || !IsEquipped() || action != EDefaultEquipmentAction::PrimaryFire )
	{
		return;
	}
	if( actionEvent == EDefaultEquipmentActionEvent::Pressed )
	{
		Multicast_BeginPrimaryFire();
	}
	else
	{
		Multicast_EndPrimaryFire();
	}
}

bool AKRWeapon::CanFire() const
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	return HasAmmunition() && Character && Character->CanInteractWithEnvironment();
}

void AKRWeapon::Multicast_BeginPrimaryFire_Implementation()
{
	// Set before the checks, so it also holds for a press that cannot fire yet. FireAmmunition
	// reads it to decide whether to time another shot.
	mWantsToFire = true;
	if( GetIsReloading() )
	{
		return;
	}
	if( !CanFire() )
	{
		ReloadOnEmptyTrigger();
		return;
	}
	SetWeaponState( EWeaponState::EWS_Firing );
	// While the time since the last shot runs, its end fires the next one. So pressing faster than the fire rate gains nothing.
	if( !GetWorldTimerManager().IsTimerPending( mRefireTimerHandle ) )
	{
		FireAmmunition();
	}
}

void AKRWeapon::ReloadOnEmptyTrigger()
{
	// The press runs on every machine that gets the multicast. Limiting this to the local
	// instigator sends one request to the server instead of one from each machine.
	if( IsLocalInstigator() && mWeaponState == EWeaponState::EWS_NeedReload && CanReload() )
	{
		Reload();
	}
}

void AKRWeapon::Multicast_EndPrimaryFire_Implementation() { EndPrimaryFire(); }

void AKRWeapon::EndPrimaryFire()
{
	mWantsToFire = false;
	// Has to be asked before SetWeaponState below replaces the firing state, or the release
	// effects would not play.
	if( GetIsFiring() )
	{
		PlayFireReleasedEffects();
	}
	if( IsEquipped() && !GetIsReloading() )
	{
		SetWeaponState( GetRestingState() );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Shots

void AKRWeapon::FireAmmunition()
{
	if( CanFire() )
	{
		if( HasAuthority() )
		{
			// With one round left, this brings the count to 0 and the state to EWS_NeedReload, yet
			// the shot below still leaves the weapon. The next RefireCheckTimer then finds that
			// the weapon is not firing and stops. Clients get the new count by replication.
			ConsumeAmmunition();
		}
		if( IsValid( mCurrentMagazineObject ) )
		{
			AimMagazine();
			mCurrentMagazineObject->FireAmmunition();
			// Comes after the shot, so each shot uses the dispersion that the earlier ones left.
			// The first shot from rest has the resting dispersion.
			ApplyDispersion();
		}
	}
	else
	{
		SetWeaponState( GetRestingState() );
		PlayFailedToFireEffects();
	}
	if( HasAuthority() )
	{
		TryAutoReload();
	}
	if( mWantsToFire )
	{
		TriggerRefireTimer();
	}
}

void AKRWeapon::AimMagazine()
{
	// The weapon's own place and rotation serve when there is no controller, as on a client for
	// the characters of other players.
	FVector ViewLocation = GetActorLocation();
	FRotator ViewRotation = GetActorRotation();
	if( const AController* const Controller = GetInstigatorController() )
	{
		Controller->GetPlayerViewPoint( ViewLocation, ViewRotation );
	}
	const FVector ViewDirection = ViewRotation.Vector();
	// The dispersion is the half angle of a cone in degrees: at 2, a shot strays up to 2 degrees
	// from the view. The draw is random, so machines get different directions.
	const FRotator FiringRotation = mCurrentMagazineObject->GetFiringTransformIgnoresDispersion()
		? ViewRotation
		: FMath::VRandCone( ViewDirection, FMath::DegreesToRadians( mCurrentDispersion ) ).Rotation();
	mCurrentMagazineObject->SetFiringDirection( ViewDirection );
	mCurrentMagazineObject->SetFiringTransform( FTransform( FiringRotation, ViewLocation ) );
}

void AKRWeapon::TriggerRefireTimer()
{
	if( IsValid( mCurrentMagazineObject ) )
	{
		KRTimerOrNextTick::Set( mRefireTimerHandle, this, &AKRWeapon::RefireCheckTimer, GetShotInterval() );
	}
}

void AKRWeapon::RefireCheckTimer()
{
	if( GetIsFiring() )
	{
		FireAmmunition();
	}
	else
	{
		GetWorldTimerManager().ClearTimer( mRefireTimerHandle );
	}
}

// Gives the seconds between two shots, so a larger GetFireRate of the magazine means slower fire.
// The factor runs from 1 at rest to the multiplier at full dispersion: with 0.2 seconds, a
// multiplier of 2 and a normalized dispersion of 0.5 it is 1.5, which gives about 0.13 seconds.
// Callers must check the magazine object first.
float AKRWeapon::GetShotInterval() const
{
	const float Multiplier = mCurrentMagazineObject->GetDispersionFireRateMultiplier();
	const float Factor = FMath::IsNearlyEqual( Multiplier, 1.f ) ? 1.f : GetNormalizedDispersionValue() * ( Multiplier - 1.f ) + 1.f;
	return mCurrentMagazineObject->GetFireRate() / FMath::Max( Factor, MIN_flt );
}

bool AKRWeapon::GetFireRate( float& out_fireRate ) const
{
	if( !IsValid( mCurrentMagazineObject ) )
	{
		return true;
	}
	out_fireRate = GetShotInterval();
	return false;
}

// ---------------------------------------------------------------------------------------------------------------------
// Dispersion

static float ClampDispersion( const UKRAmmoType& ammo, float dispersion )
{
	const float Resting = ammo.GetRestingDispersion();
	const float Firing = ammo.GetFiringDispersion();
	// The firing value may be below the resting one, for a weapon that gets steadier as it fires,
	// so the two are put in order before they serve as limits.
	return FMath::Clamp( dispersion, FMath::Min( Resting, Firing ), FMath::Max( Resting, Firing ) );
}

void AKRWeapon::ApplyDispersion()
{
	if( IsValid( mCurrentMagazineObject ) )
	{
		mCurrentDispersion = ClampDispersion( *mCurrentMagazineObject, mCurrentDispersion + mCurrentMagazineObject->GetDispersionPerShot() );
	}
}

void AKRWeapon::UpdateDispersion( float deltaSeconds )
{
	if( !IsValid( mCurrentMagazineObject ) )
	{
		mCurrentDispersion = mDispersionOnNoMagazine;
		return;
	}
	if( mFiringBlocksDispersionReduction && GetIsFiring() )
	{
		return;
	}
	const float Resting = mCurrentMagazineObject->GetRestingDispersion();
	const float RecoveryTime = mCurrentMagazineObject->GetDispersionRecoveryTime();
	// Signed, so it works in both directions. With a resting value of 1, a firing value of 5 and a
	// recovery time of 2 seconds it is -4, and half a second takes 1 off the dispersion.
	const float WholeRecovery = Resting - mCurrentMagazineObject->GetFiringDispersion();
	mCurrentDispersion = FMath::IsNearlyZero( RecoveryTime )
		? Resting
		: ClampDispersion( *mCurrentMagazineObject, mCurrentDispersion + deltaSeconds / RecoveryTime * WholeRecovery );
}

float AKRWeapon::GetNormalizedDispersionValue() const
{
	if( !IsValid( mCurrentMagazineObject ) )
	{
		UE_LOG( LogEquipment, Error, TEXT( "%s - Cannot get Normalized Dispersion Value because magazine object doesn't exist." ), *GetName() );
		return 0.f;
	}
	const float Resting = mCurrentMagazineObject->GetRestingDispersion();
	const float Firing = mCurrentMagazineObject->GetFiringDispersion();
	// Equal values leave no range to divide by, so the result is just 0 or 1.
	if( FMath::IsNearlyEqual( Resting, Firing ) )
	{
		return mCurrentDispersion >= Firing ? 1.f : 0.f;
	}
	return FMath::Clamp( ( mCurrentDispersion - Resting ) / ( Firing - Resting ), 0.f, 1.f );
}

// ---------------------------------------------------------------------------------------------------------------------
// Effects

void AKRWeapon::Multicast_PlayFireEffect_Implementation( UKRAmmoType* ammo )
{
	// A client can hear of a shot before it has received the ammunition of a weapon that has just come.
	if( ammo || HasAuthority() )
	{
		PlayFireEffect( ammo );
	}
}

void AKRWeapon::PlayFireEffect_Implementation( UKRAmmoType* ammo )
{
	if( !IsValid( ammo ) )
	{
		UE_LOG( LogEquipment, Error, TEXT( "%s tried to play fire effect but ammo type object wasn't valid for class %s" ), *GetName(),
			*GetNameSafe( mCurrentAmmunitionClass ) );
		return;
	}
	if( !IsValid( mWeaponMesh ) )
	{
		return;
	}
	UGameplayStatics::SpawnEmitterAttached( ammo->GetMuzzleFlashVFX(), mWeaponMesh, mMuzzleSocketName, FVector::ZeroVector, FRotator::ZeroRotator,
		ammo->GetMuzzleFlashScale(), EAttachLocation::SnapToTargetIncludingScale );
	// The shooter hears the 1P sounds only if the ammunition has some, and otherwise the same
	// sounds as the others.
	const bool IsHeardByShooter = IsLocalInstigator() && !ammo->GetFiringSounds1P().IsEmpty();
	for( UAkAudioEvent* const Sound : IsHeardByShooter ? ammo->GetFiringSounds1P() : ammo->GetFiringSounds() )
	{
		UAkGameplayStatics::PostEventAttached( Sound, mWeaponMesh, mMuzzleSocketName );
	}
}

FVector AKRWeapon::GetWeaponMeshSocketLocation_Implementation( FName socket ) const
{
	UE_LOG( LogGame, Error, TEXT( "Trying to get socket location \"%s\" from weapon \"%s\" but weapon does not override GetMeshSocketLocation." ),
		*socket.ToString(), *GetName() );
	return FVector::ZeroVector;
}
