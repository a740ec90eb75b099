/*
 * A latent task: ExecuteTask returns InProgress, and the third TickTask finishes it with success.
 * NumTicks starts over with each execution, whereas the static NumStarts and NumAborts run on
 * across instances until a test resets them.
 */
#pragma once

#include "BehaviorTree/BTTaskNode.h"
#include "CountingTask.generated.h"

/** A task that takes three ticks, and counts how it fares. */
UCLASS()
class UCountingTask : public UBTTaskNode
{
	GENERATED_BODY()

public:
	virtual EBTNodeResult::Type ExecuteTask(UBehaviorTreeComponent& OwnerComp, uint8* NodeMemory) override
	{
		++NumStarts;
		NumTicks = 0;
		return EBTNodeResult::InProgress;
	}
	virtual void TickTask(UBehaviorTreeComponent& OwnerComp, uint8* NodeMemory, float DeltaSeconds) override
	{
		if (++NumTicks == 3)
		{
			FinishLatentTask(OwnerComp, EBTNodeResult::Succeeded);
		}
	}
	virtual EBTNodeResult::Type AbortTask(UBehaviorTreeComponent& OwnerComp, uint8* NodeMemory) override
	{
		++NumAborts;
		return EBTNodeResult::Aborted;
	}

	inline static int32 NumStarts = 0;
	inline static int32 NumAborts = 0;
	int32 NumTicks = 0;
};
