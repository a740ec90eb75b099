/*
 * Fires projectiles at a steady interval while the creature charges. The magazine is prepared
 * before the action is initialised, and a server timer started in BeginCharge calls FireProjectile
 * until the charge ends. Three places stop the timer, as not every charge passes through
 * EndCharge. Each shot updates the magazine's target, direction and transform, with a randomly
 * drawn muzzle and spread, before it fires.
 */
#include "Creature/KRCreatureActionProjectileCharge.h"

#include "Creature/KRCreatureMagazine.h"
#include "Engine/World.h"
#include "Equipment/KRAmmoType.h"
#include "Net/UnrealNetwork.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureActionProjectileCharge )

void UKRCreatureActionProjectileCharge::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRCreatureActionProjectileCharge, mMagazineObject );
}

bool UKRCreatureActionProjectileCharge::InitializeAction( AController* controller, APawn* pawn )
{
	// The order matters: if the magazine cannot be prepared, the base initialisation does not run
	// and the action reports failure.
	return KRCreatureMagazine::Prepare( *this, mAmmoType, pawn, mCurrentTarget.Get(), mMagazineObject ) && Super::InitializeAction( controller, pawn );
}

// ---------------------------------------------------------------------------------------------------------------------
// The charge

void UKRCreatureActionProjectileCharge::BeginCharge_Implementation()
{
	Super::BeginCharge_Implementation();
	StartActiveChargeProjectiles();
}

void UKRCreatureActionProjectileCharge::EndCharge_Implementation()
{
	Super::EndCharge_Implementation();
	StopActiveChargeProjectiles();
}

void UKRCreatureActionProjectileCharge::CleanupAction_Implementation( bool success )
{
	Super::CleanupAction_Implementation( success );
	StopActiveChargeProjectiles(); // A charge whose time is over has no EndCharge.
}

void UKRCreatureActionProjectileCharge::InternalActionCleanup( bool success )
{
	Super::InternalActionCleanup( success );
	// Clearing a timer that has already stopped has no effect, so the stops may overlap.
	StopActiveChargeProjectiles();
}

void UKRCreatureActionProjectileCharge::StartActiveChargeProjectiles()
{
	if( !HasAuthority() || mActiveChargeFiringRate <= 0.f )
	{
		return;
	}
	FTimerManager& Timers = GetWorld()->GetTimerManager();
	// A second BeginCharge must not restart the interval and so delay the next shot.
	if( !Timers.IsTimerActive( mActiveChargeFiringTimerHandle ) )
	{
		// Despite its name, the rate is the number of seconds between shots: 0.25 gives four per
		// second, the first one 0.25 s after the start.
		Timers.SetTimer( mActiveChargeFiringTimerHandle, this, &UKRCreatureActionProjectileCharge::FireActiveChargeProjectile, mActiveChargeFiringRate, true );
	}
}

void UKRCreatureActionProjectileCharge::StopActiveChargeProjectiles()
{
	if( HasAuthority() && GetWorld() )
	{
		GetWorld()->GetTimerManager().ClearTimer( mActiveChargeFiringTimerHandle );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The shots

void UKRCreatureActionProjectileCharge::FireActiveChargeProjectile_Implementation() { FireProjectile(); }

void UKRCreatureActionProjectileCharge::FireProjectile()
{
	if( !mCreature.IsValid() || !IsValid( mMagazineObject ) )
	{
		return;
	}
	// Set again for every shot, because the creature and its target move during the charge. The
	// firing direction is the plain facing; the spread goes into the transform alone.
	mMagazineObject->SetAmmoTarget( mCurrentTarget.Get() );
	mMagazineObject->SetFiringDirection( mCreature->GetActorForwardVector() );
	// Drawn in a statement of its own because C++ does not fix the order in which arguments are
	// evaluated, and both calls draw random numbers.
	const FVector Muzzle = DrawMuzzleLocation();
	mMagazineObject->SetFiringTransform( FTransform( DrawShotDirection().Rotation(), Muzzle ) );
	mMagazineObject->FireAmmunition();
}

FVector UKRCreatureActionProjectileCharge::DrawMuzzleLocation() const
{
	FName SocketName;
	if( const int32 NumSockets = mProjectileFiringSocketNames.Num() )
	{
		// With three sockets, a draw of 0.5 gives index 1. A draw of exactly 1 would give 3, which
		// the outer Min brings back to 2. An empty list leaves the socket name at None.
		SocketName = mProjectileFiringSocketNames[ FMath::Min( FMath::TruncToInt( static_cast<float>( NumSockets ) * FMath::FRand() ), NumSockets - 1 ) ];
	}
	FVector Location = KRCreatureMagazine::GetMuzzleLocation( *mCreature, SocketName, mLocalFiringOffsetLocation );
	if( mProjectileSpawnLocationOffsetRadius > 0.f )
	{
		const FVector Direction = FMath::VRand();
		// The distance is drawn evenly along the radius, so muzzles gather near the centre: a draw
		// of 0.4 with a radius of 50 shifts this one by 20 units.
		Location += Direction * ( FMath::FRand() * mProjectileSpawnLocationOffsetRadius );
	}
	return Location;
}

FVector UKRCreatureActionProjectileCharge::DrawShotDirection() const
{
	// A quarter of the angle to each side: a spread of 40 draws a yaw between -10 and 10 degrees.
	const float Yaw = FMath::DegreesToRadians( FMath::FRandRange( -0.25f, 0.25f ) * mProjectileSpreadAngle );
	const float Pitch = FMath::DegreesToRadians( FMath::FRandRange( mProjectileVerticalAngle.Min, mProjectileVerticalAngle.Max ) );
	// X and Y leave out a cosine on purpose: steep shots still spread to the sides.
	const FVector LocalDirection = FVector( FMath::Cos( Pitch ), FMath::Sin( Yaw ), FMath::Sin( Pitch ) ).GetSafeNormal();
	return mCreature->GetActorRotation().RotateVector( LocalDirection );
}
