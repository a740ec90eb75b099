#pragma once

#include "UObject/Object.h"
#include "KRActionScorer.generated.h"

class UKRAction;

/** Tells how much an action is worth doing now. Content overrides GetScore, which otherwise fails. */
UCLASS( Blueprintable, EditInlineNew, DefaultToInstanced )
class TESSELLARIS_API UKRActionScorer : public UObject
{
	GENERATED_BODY()

public:
	UWorld* GetWorld() const override;

	/** Sets the action that owns the scorer, and calls InitializeScorer. */
	virtual void Initialize_Native( UKRAction* action );

	UFUNCTION( BlueprintNativeEvent, Category = "Scorer" )
	void InitializeScorer();
	/** Returns false, leaving the score as it is, if the action should not be done at all. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Scorer" )
	bool GetScore( float& out_score ) const;

	UFUNCTION( BlueprintPure, Category = "Scorer" )
	UKRAction* GetAction() const { return mAction; }

protected:
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Scorer" )
	TObjectPtr<UKRAction> mAction;
};

/** Sums the scores of other scorers. It only fails if all of them do. */
UCLASS()
class TESSELLARIS_API UKRActionScorerCompound : public UKRActionScorer
{
	GENERATED_BODY()

public:
	void Initialize_Native( UKRAction* action ) override;
	bool GetScore_Implementation( float& out_score ) const override;

protected:
	UPROPERTY( EditAnywhere, Instanced, Category = "Scorer" )
	TArray<TObjectPtr<UKRActionScorer>> mActionScorers;
};
