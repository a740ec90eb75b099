#pragma once

#include "AI/KRAction.h"
#include "KRCreatureAction.generated.h"

class AKRCreature;
class AKRCreatureController;

/** An action of a creature. While its main phase runs, it is the current action of the creature's controller. */
// TODO(Creature): the choice of a target, and ending with a stun, in water and when the creature's state changes.
UCLASS()
class TESSELLARIS_API UKRCreatureAction : public UKRAction
{
	GENERATED_BODY()

public:
	bool InitializeAction( AController* controller, APawn* pawn ) override;

	/** Returns whether a change of the creature's state ends the action. If not, the change waits for the end of the action. */
	bool CancelsOnStateChange() const { return mCancelsOnStateChange; }

protected:
	bool ExecuteMainAction() override;
	void InternalActionCleanup( bool success ) override;

	UPROPERTY( Transient )
	TWeakObjectPtr<AKRCreatureController> mCreatureController;

	UPROPERTY( Transient )
	TWeakObjectPtr<AKRCreature> mCreature;

	UPROPERTY( EditAnywhere, Category = "Action" )
	bool mCancelsOnStateChange = true;
};
