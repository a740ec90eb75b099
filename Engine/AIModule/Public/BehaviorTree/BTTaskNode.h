#pragma once

#include "BehaviorTree/BehaviorTreeTypes.h"
#include "UObject/Object.h"
#include "BTTaskNode.generated.h"

class UBehaviorTreeComponent;

/** One activity of a behaviour tree. Each running tree has its own object, so a task can keep state in its members. */
UCLASS(Abstract)
class AIMODULE_API UBTTaskNode : public UObject
{
	GENERATED_BODY()

public:
	virtual UWorld* GetWorld() const override;

	/** Starts the task. One that returns InProgress is ticked until it calls FinishLatentTask. */
	virtual EBTNodeResult::Type ExecuteTask(UBehaviorTreeComponent& OwnerComp, uint8* NodeMemory) { return EBTNodeResult::Succeeded; }
	/** Called when the tree stops while the task is in progress. */
	virtual EBTNodeResult::Type AbortTask(UBehaviorTreeComponent& OwnerComp, uint8* NodeMemory) { return EBTNodeResult::Aborted; }
	virtual void TickTask(UBehaviorTreeComponent& OwnerComp, uint8* NodeMemory, float DeltaSeconds) {}

protected:
	/** Ends a task that is in progress. */
	void FinishLatentTask(UBehaviorTreeComponent& OwnerComp, EBTNodeResult::Type TaskResult) const;
};
