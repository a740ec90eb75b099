/*
 * Holds two checks for creature actions: a score that falls with the distance to the target, and a
 * test for low health. Both only read the state of the creature, its action and its controller.
 */
#include "CreatureActions.h"

#include "Character/KRHealthComponent.h"
#include "Creature/KRCreatureAction.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( CreatureActions )

const AActor* UTargetDistanceScorer::FindTarget() const
{
	const UKRCreatureAction* const Action = Cast<UKRCreatureAction>( mAction );
	if( Action && Action->GetCurrentTarget() )
	{
		return Action->GetCurrentTarget();
	}
	// An action without a target of its own uses the one that the creature is fighting.
	const AKRCreatureController* const Controller = Cast<AKRCreatureController>( mAction->GetController() );
	return Controller ? Controller->GetCurrentTarget() : nullptr;
}

bool UTargetDistanceScorer::GetScore_Implementation( float& out_score ) const
{
	const AActor* const Target = FindTarget();
	// Without a target the distance equals the reach, which the next check rejects.
	const double Distance = Target ? FVector::Dist( Target->GetActorLocation(), mAction->GetPawn()->GetActorLocation() ) : mReach;
	if( Distance >= mReach || Distance < mMinDistance )
	{
		return false;
	}
	// Nearer targets score higher: with a reach of 1000, a distance of 250 gives 0.75.
	out_score = static_cast<float>( 1.0 - Distance / mReach );
	return true;
}

bool UWoundedTest::ExecuteCheck_Implementation() const
{
	const UKRHealthComponent* const Health = mCreature ? mCreature->GetHealthComponent() : nullptr;
	return Health && Health->GetCurrentHealth() < Health->GetMaxHealth() * mHealthShare;
}
