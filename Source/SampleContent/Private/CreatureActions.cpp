#include "CreatureActions.h"

#include "Creature/KRCreatureController.h"
#include "DamageTypes/KRDamageType.h"
#include "Kismet/GameplayStatics.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( CreatureActions )

bool UTargetDistanceScorer::GetScore_Implementation( float& out_score ) const
{
	const AKRCreatureController* const Controller = Cast<AKRCreatureController>( mAction->GetController() );
	const AActor* const Target = Controller ? Controller->GetCurrentTarget() : nullptr;
	const double Distance = Target ? FVector::Dist( Target->GetActorLocation(), mAction->GetPawn()->GetActorLocation() ) : mReach;
	if( Distance >= mReach )
	{
		return false;
	}
	out_score = static_cast<float>( 1.0 - Distance / mReach );
	return true;
}

void UBiteAction::PerformAction_Implementation()
{
	AActor* const Target = mCreatureController.IsValid() ? mCreatureController->GetCurrentTarget() : nullptr;
	if( Target )
	{
		UGameplayStatics::ApplyDamage( Target, mDamage, mCreatureController.Get(), mCreature.Get(), mDamageType );
	}
	FinishAction( Target != nullptr );
}
