/*
 * Sets off a charge once: the server raises a replicated flag and applies the damage, then the
 * actor is hidden and destroyed a little later. On the server, BeginPlay reads the same flag to
 * put away a charge that is already spent.
 */
#include "Equipment/KRC4Explosive.h"

#include "DamageTypes/KRDamageType.h"
#include "Kismet/GameplayStatics.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRC4Explosive )

AKRC4Explosive::AKRC4Explosive()
{
	mDamageType = UKRDamageType::StaticClass();
	bReplicates = true;
	bReplicateMovement = true;
}

void AKRC4Explosive::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRC4Explosive, mIsDetonated );
}

void AKRC4Explosive::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() && mIsDetonated )
	{
		Disappear(); // The charge was saved after it had gone off.
	}
}

void AKRC4Explosive::Detonate()
{
	if( HasAuthority() )
	{
		if( mIsDetonated )
		{
			return;
		}
		// Set before the damage, so a second Detonate brought about by that damage returns at the
		// check above.
		mIsDetonated = true;
		UGameplayStatics::ApplyRadialDamage( this, mBaseDamage, GetActorLocation(), mDamageRadius, mDamageType, {}, this );
	}
	Disappear();
}

void AKRC4Explosive::Disappear()
{
	constexpr float SecondsUntilDestroyed = 5.f;
	PlayExplosionEffects();
	SetActorHiddenInGame( true );
	SetLifeSpan( SecondsUntilDestroyed );
}

void AKRC4Explosive::PlayExplosionEffects_Implementation() {}
