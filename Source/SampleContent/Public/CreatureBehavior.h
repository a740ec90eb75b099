#pragma once

#include "BehaviorTree/BTTaskNode.h"
#include "Creature/KRCreatureState.h"
#include "CreatureBehavior.generated.h"

class AKRCreature;
class AKRCreatureController;
class UKRAction;

/**
 * The behavior tree of the sample creatures.
 *
 * They roam around their nest or along their path, turn towards what alerts them, go where they have noticed something, and run from threats. In a fight
 * they do the action with the best score, and walk to their target while there is none.
 */
UCLASS()
class SAMPLECONTENT_API UCreatureBehavior : public UBTTaskNode
{
	GENERATED_BODY()

public:
	EBTNodeResult::Type ExecuteTask( UBehaviorTreeComponent& ownerComp, uint8* nodeMemory ) override;
	EBTNodeResult::Type AbortTask( UBehaviorTreeComponent& ownerComp, uint8* nodeMemory ) override;
	void TickTask( UBehaviorTreeComponent& ownerComp, uint8* nodeMemory, float deltaSeconds ) override;

private:
	void EnterState( AKRCreatureController& controller, ECreatureState state );
	void Roam( AKRCreatureController& controller );
	void LookAtAlert( AKRCreatureController& controller );
	void Investigate( AKRCreatureController& controller );
	void Flee( AKRCreatureController& controller );
	void Fight( AKRCreatureController& controller );

	/** Starts the action with the best score. Returns false if there is none. */
	bool StartBestAction( AKRCreatureController& controller );

	ECreatureState mState = ECreatureState::CS_Default;
	float mWaitTime = 0.f; // The seconds until the creature decides anew.

	/** The action that this tree has started last. */
	UPROPERTY( Transient )
	TObjectPtr<UKRAction> mAction;
};
