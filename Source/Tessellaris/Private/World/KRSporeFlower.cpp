/*
 * Makes a flower die when it takes damage of a type that may harm destructibles, and tells which
 * actors can set it off. It is registered for significance while it is in play.
 */
#include "World/KRSporeFlower.h"

#include "Algo/AnyOf.h"
#include "DamageTypes/KRDamageType.h"
#include "Engine/DamageEvents.h"
#include "KRBlueprintFunctionLibrary.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSporeFlower )

void AKRSporeFlower::BeginPlay()
{
	Super::BeginPlay();
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
}

void AKRSporeFlower::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	Super::EndPlay( endPlayReason );
}

float AKRSporeFlower::TakeDamage( float damage, const FDamageEvent& damageEvent, AController* instigator, AActor* damageCauser )
{
	// Damage without a type counts as UKRDamageType, whose default object then supplies the flag.
	// The amount of damage plays no part in the decision.
	const TSubclassOf<UDamageType> Class = damageEvent.DamageTypeClass ? damageEvent.DamageTypeClass : TSubclassOf<UDamageType>( UKRDamageType::StaticClass() );
	const UKRDamageType* const DamageType = Cast<UKRDamageType>( Class.GetDefaultObject() );
	if( !DamageType || !DamageType->mShouldDamageDestructible )
	{
		return 0.f;
	}
	// With a death time of 3, the flower stays for three seconds after OnDied. Otherwise it
	// vanishes at once.
	if( mDeathTime > 0.f )
	{
		SetLifeSpan( mDeathTime );
		OnDied();
	}
	else
	{
		Destroy();
	}
	return Super::TakeDamage( damage, damageEvent, instigator, damageCauser );
}

bool AKRSporeFlower::ActorShouldTriggerFlower( AActor* actor ) const
{
	// Subclasses of a listed class match too, and empty entries are skipped.
	return IsValid( actor ) && Algo::AnyOf( mTriggerActorClasses, [ actor ]( TSubclassOf<AActor> each ) { return each && actor->IsA( each ); } );
}
