/*
 * Fires projectiles from a magazine object when the action's montage raises a trigger notify.
 * InitializeAction prepares the magazine, PerformAction subscribes to its shots on the authority,
 * and InternalActionCleanup unsubscribes. Each shot takes an aim point, which can lead a moving
 * target, turns it into a direction with random scatter, and hands both to the magazine before
 * firing.
 */
#include "Creature/KRCreatureActionAmmoAttack.h"

#include "Creature/KRCreatureMagazine.h"
#include "Equipment/KRAmmoTypeProjectile.h"
#include "Equipment/KRProjectile.h"
#include "Equipment/KRProjectileMovementComponent.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureActionAmmoAttack )

/** Without a target, the creature shoots at a point this far in front of it. */
static constexpr double AimDistanceWithoutTarget = 2000.0;

UKRCreatureActionAmmoAttack::UKRCreatureActionAmmoAttack()
{
	mCancelsOnStateChange = false;
	mTargetRequirements.TargetType = ECreatureActionTargetSelectionType::RandomWeighted;
	mTargetRequirements.VisibilityRequirement = ETargetVisibilityRequirement::TVR_Visible;
}

void UKRCreatureActionAmmoAttack::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRCreatureActionAmmoAttack, mMagazineObject );
}

bool UKRCreatureActionAmmoAttack::InitializeAction( AController* controller, APawn* pawn )
{
	// Prepare runs first, and if it fails the base class is not initialized. mCreature is only set
	// by the base call, so Prepare gets the pawn itself.
	return KRCreatureMagazine::Prepare( *this, mAmmoType, pawn, mCurrentTarget.Get(), mMagazineObject ) && Super::InitializeAction( controller, pawn );
}

void UKRCreatureActionAmmoAttack::PerformAction_Implementation()
{
	if( HasAuthority() && IsValid( mMagazineObject ) )
	{
		// Subscribing comes before the base call, so that no shot of this run is missed.
		mMagazineObject->AmmoFiredDelegate.AddUniqueDynamic( this, &UKRCreatureActionAmmoAttack::OnProjectileFired );
	}
	Super::PerformAction_Implementation();
}

void UKRCreatureActionAmmoAttack::OnAnimNotify_Implementation( const UKRAnimNotify* notify )
{
	if( HasAuthority() && IsValid( mMagazineObject ) )
	{
		FireProjectile();
	}
}

// Zero means that no speed is known, and GetAimLocation then aims without leading. An override
// above zero wins over the initial speed in the projectile's class defaults.
float UKRCreatureActionAmmoAttack::GetProjectileSpeed() const
{
	const UKRAmmoTypeProjectile* const Ammo = Cast<UKRAmmoTypeProjectile>( mMagazineObject );
	if( !Ammo || !Ammo->GetProjectileClass() )
	{
		return 0.f;
	}
	const float Override = Ammo->GetInitialSpeedOverride();
	return Override > 0.f ? Override : Ammo->GetProjectileClass().GetDefaultObject()->GetProjectileMovement()->InitialSpeed;
}

FVector UKRCreatureActionAmmoAttack::GetAimLocation( const FVector& muzzle ) const
{
	const AActor* const Target = mCurrentTarget.Get();
	if( !Target )
	{
		return mCreature->GetActorLocation() + mCreature->GetActorForwardVector() * AimDistanceWithoutTarget;
	}
	const float Speed = mPredictTargetLocation ? GetProjectileSpeed() : 0.f;
	// At 3000 units and a speed of 1500 the flight takes 2 seconds, so a target moving at 200
	// units per second is led by 400, or by 200 with a multiplier of 0.5. The distance is the
	// present one and is not refined for the target's movement.
	const double FlightTime = Speed > 0.f ? FVector::Dist( muzzle, Target->GetActorLocation() ) / Speed : 0.0;
	return Target->GetActorLocation() + Target->GetVelocity() * FlightTime * mPredictionDistanceMultiplier;
}

void UKRCreatureActionAmmoAttack::FireProjectile()
{
	if( !mCreature.IsValid() || !IsValid( mMagazineObject ) )
	{
		return;
	}
	// The time of flight is that from the socket. The offset only moves the start of the shot.
	const FVector Aim = GetAimLocation( KRCreatureMagazine::GetMuzzleLocation( *mCreature, mProjectileFiringSocketName, FVector::ZeroVector ) );
	const FVector Muzzle = KRCreatureMagazine::GetMuzzleLocation( *mCreature, mProjectileFiringSocketName, mLocalFiringOffsetLocation );
	// The launch offset is multiplied on the right, so it turns in the frame of the aim: a pitch
	// offset lifts the shot relative to the line to the target, whichever way the creature faces.
	const FVector Direction = ( ( Aim - Muzzle ).ToOrientationQuat() * mLaunchAngleOffset.Quaternion() ).GetForwardVector();
	const float Dispersion = FMath::DegreesToRadians( mMagazineObject->GetFiringDispersion() * mFiringDispersionMultiplier );

	mMagazineObject->SetAmmoTarget( mCurrentTarget.Get() );
	mMagazineObject->SetFiringDirection( Direction );
	// Only this transform carries the scatter, while SetFiringDirection gets the exact direction.
	// VRandCone takes a half angle in radians: a dispersion of 3 degrees with a multiplier of 2
	// gives up to 6 degrees, about 0.105 radians, to each side.
	mMagazineObject->SetFiringTransform( FTransform( FMath::VRandCone( Direction, Dispersion ).Rotation(), Muzzle ) );
	mMagazineObject->SetAmmoColor( mProjectileColor );
	mMagazineObject->SetAmmoScale( mProjectileScale );
	mMagazineObject->FireAmmunition();
}

void UKRCreatureActionAmmoAttack::InternalActionCleanup( bool success )
{
	Super::InternalActionCleanup( success );
	if( IsValid( mMagazineObject ) )
	{
		// The magazine stays with the action after the run, so the subscription has to be removed
		// explicitly.
		mMagazineObject->AmmoFiredDelegate.RemoveDynamic( this, &UKRCreatureActionAmmoAttack::OnProjectileFired );
	}
}
