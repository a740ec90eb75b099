/*
 * Decides whether damage to a creature counts towards an accumulated value, and how much it adds.
 * The decision is a chain of filters, each of which can refuse, and the gain is linear in the
 * damage.
 */
#include "AI/KRDamageTypeAccumulator.h"

#include "Creature/KRCreatureController.h"
#include "DamageTypes/KRDamageType.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDamageTypeAccumulator )

/** Returns whether the object is of one of the classes, or the list is empty. */
template<class T> static bool PassesClassFilter( const TArray<TSubclassOf<T>>& classes, const UObject* object )
{
	return classes.IsEmpty()
		|| ( object && classes.ContainsByPredicate( [ object ]( const TSubclassOf<T>& filter ) { return filter && object->IsA( filter ); } ) );
}

bool UKRDamageTypeAccumulator::ShouldAccumulateForDamage_Implementation(
	const AKRCreatureController* controller, float damageAmount, const UKRDamageType* damageType, const AActor* sourceActor ) const
{
	if( !IsValid( controller ) )
	{
		UE_LOG( LogGame, Error, TEXT( "UKRDamageTypeAccumulator::ShouldAccumulateForDamage - Failed: Invalid controller passed as argument." ) );
		return false;
	}
	if( FMath::IsNearlyZero( damageAmount, SMALL_NUMBER ) || controller->CheckCurrentState( mBlockedStates ) )
	{
		return false;
	}
	// A Max that is not above Min sets no upper limit: 10 and 0 accept 10 and more, while 10 and
	// 50 accept 10 to 50 inclusive.
	if( mDamageRange.Min > damageAmount || ( mDamageRange.Max > mDamageRange.Min && damageAmount > mDamageRange.Max ) )
	{
		return false;
	}
	if( !PassesClassFilter( mDamageTypeFilter, damageType ) || !PassesClassFilter( mSourceActorFilter, sourceActor ) )
	{
		return false;
	}
	const AController* const Instigator = sourceActor ? sourceActor->GetInstigatorController() : nullptr;
	// Damage without an instigating controller passes even a filled instigator list, whereas a
	// null damage type or source fails a filled list of its own.
	return !Instigator || PassesClassFilter( mInstigatorFilter, Instigator );
}

float UKRDamageTypeAccumulator::GetAccumulation_Implementation( float damageAmount, const UKRDamageType* damageType, const AActor* sourceActor ) const
{
	return damageAmount * mDamageMultiplierGain + mBaseGain;
}
