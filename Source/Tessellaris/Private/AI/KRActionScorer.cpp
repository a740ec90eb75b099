/*
 * Rates an action for its ScoreAction. A scorer that returns false gives no score, which the
 * action takes as a veto; the base class does so until GetScore is overridden. The compound adds
 * up its inner scorers and is more lenient, as it fails only if none of them gives a score.
 */
#include "AI/KRActionScorer.h"

#include "AI/KRAction.h"
#include "GameFramework/Pawn.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRActionScorer )

UWorld* UKRActionScorer::GetWorld() const { return !HasAnyFlags( RF_ClassDefaultObject ) && GetOuter() ? GetOuter()->GetWorld() : nullptr; }

void UKRActionScorer::Initialize_Native( UKRAction* action )
{
	mAction = action;
	InitializeScorer();
}

void UKRActionScorer::InitializeScorer_Implementation() {}

bool UKRActionScorer::GetScore_Implementation( float& out_score ) const { return false; }

void UKRActionScorerCompound::Initialize_Native( UKRAction* action )
{
	Super::Initialize_Native( action );
	for( UKRActionScorer* const Scorer : mActionScorers )
	{
		if( IsValid( Scorer ) )
		{
			Scorer->Initialize_Native( action );
		}
		else
		{
			UE_LOG( LogAction, Error, TEXT( "%s - %s - Compound Scorer has NULL scorer inside ActionScorer array. " ), *GetNameSafe( action->GetPawn() ),
				*action->GetActionLabel() );
		}
	}
}

bool UKRActionScorerCompound::GetScore_Implementation( float& out_score ) const
{
	float Sum = 0.f;
	bool HasAnyScore = false;
	for( const UKRActionScorer* const Scorer : mActionScorers )
	{
		float Score = 0.f;
		if( IsValid( Scorer ) && Scorer->GetScore( Score ) )
		{
			Sum += Score;
			HasAnyScore = true;
		}
	}
	// Inner scorers that give 2, nothing and 3 make 5. If none gives a score, out_score stays
	// untouched.
	if( HasAnyScore )
	{
		out_score = Sum;
	}
	return HasAnyScore;
}
