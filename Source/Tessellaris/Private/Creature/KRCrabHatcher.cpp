/*
 * Spawns flying babies on the server and keeps them and the hatcher agreed on which players are
 * hostile. A player who deals damage is added to the list and passed to every living baby, and a
 * new baby receives the whole list before it begins play.
 */
#include "Creature/KRCrabHatcher.h"

#include "Character/KRCharacterPlayer.h"
#include "Creature/KRFlyingBabyCrab.h"
#include "Engine/World.h"
#include "GameFramework/Controller.h"
#include "GameFramework/ProjectileMovementComponent.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCrabHatcher )

void AKRCrabHatcher::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRCrabHatcher, mCurrentHealth );
}

AKRFlyingBabyCrab* AKRCrabHatcher::SpawnBabyCrab()
{
	if( !HasAuthority() || !mBabyClass || !mBabyClass->IsChildOf( AKRFlyingBabyCrab::StaticClass() ) )
	{
		return nullptr;
	}
	const FVector Centre = GetActorLocation() + GetActorRotation().RotateVector( mBabySpawnCenterOffset );
	const FVector Location = FMath::RandPointInBox( FBox( Centre - mBabySpawnExtent, Centre + mBabySpawnExtent ) );
	const FTransform Transform( FRotator( 0.0, FMath::FRand() * 360.0, 0.0 ), Location );
	// Spawning is deferred so that the hostile players, velocity and destruction handler are in
	// place before FinishSpawning lets the baby begin play. Overlaps do not prevent the spawn.
	AKRFlyingBabyCrab* const Crab = GetWorld()->SpawnActorDeferred<AKRFlyingBabyCrab>(
		mBabyClass, Transform, this, nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn );
	if( !Crab )
	{
		return nullptr;
	}
	for( const TWeakObjectPtr<AKRCharacterPlayer>& Player : mHostilePlayers )
	{
		Crab->RegisterHostilePlayer( Player.Get() );
	}
	// Throws the baby away from the centre of the box at a random speed from the interval. An
	// offset of (30, 40, 0) and a speed of 500 give (300, 400, 0). A baby exactly at the centre
	// gets no velocity.
	Crab->GetProjectileMovementComp()->Velocity = ( Location - Centre ).GetSafeNormal() * mBabySpawnImpulse.Interpolate( FMath::FRand() );
	Crab->OnDestroyed.AddUniqueDynamic( this, &AKRCrabHatcher::OnBabyCrabDestroyed );
	mSpawnedBabyCrabs.Add( Crab );
	Crab->FinishSpawning( Transform );
	return Crab;
}

void AKRCrabHatcher::OnBabyCrabDestroyed( AActor* babyCrabActor )
{
	// Also drops entries whose baby is already gone, so the list does not gather stale pointers.
	mSpawnedBabyCrabs.RemoveAll( [ babyCrabActor ]( const TWeakObjectPtr<AKRFlyingBabyCrab>& crab ) { return !crab.IsValid() || crab == babyCrabActor; } );
}

float AKRCrabHatcher::TakeDamage( float damage, const FDamageEvent& damageEvent, AController* eventInstigator, AActor* damageCauser )
{
	const float ActualDamage = Super::TakeDamage( damage, damageEvent, eventInstigator, damageCauser );
	// Tests what the base class let through, so damage reduced to zero makes no enemy. Damage
	// without an instigator names no player.
	if( ActualDamage > 0.f && eventInstigator )
	{
		RegisterHostilePlayer( Cast<AKRCharacterPlayer>( eventInstigator->GetPawn() ) );
	}
	return ActualDamage;
}

void AKRCrabHatcher::RegisterHostilePlayer( AKRCharacterPlayer* player )
{
	if( !IsValid( player ) )
	{
		return;
	}
	// A known player is not listed twice, but is still passed on to the babies again.
	mHostilePlayers.AddUnique( player );
	for( const TWeakObjectPtr<AKRFlyingBabyCrab>& Crab : mSpawnedBabyCrabs )
	{
		if( Crab.IsValid() )
		{
			Crab->RegisterHostilePlayer( player );
		}
	}
}
