#pragma once

#include "BehaviorTree/BehaviorTreeTypes.h"
#include "BrainComponent.h"
#include "BehaviorTreeComponent.generated.h"

class UBTTaskNode;
class UBehaviorTree;

/** Runs the behaviour tree of a controller. */
UCLASS(ClassGroup=AI, meta=(BlueprintSpawnableComponent))
class AIMODULE_API UBehaviorTreeComponent : public UBrainComponent
{
	GENERATED_BODY()

public:
	/** Stops the current tree and runs another from its next tick on. */
	void StartTree(UBehaviorTree& Asset);
	/** Aborts the task that is in progress. */
	void StopTree();

	virtual void StartLogic() override;
	virtual void StopLogic(const FString& Reason) override;
	virtual void Cleanup() override;
	virtual bool IsRunning() const override { return bIsRunning && !IsPaused(); }
	virtual bool IsPaused() const override { return IsResourceLocked(); }

	virtual void TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction) override;
	virtual void OnUnregister() override;

private:
	friend class UBTTaskNode;

	UPROPERTY(Transient)
	TObjectPtr<UBehaviorTree> CurrentTree;

	UPROPERTY(Transient)
	TObjectPtr<UBTTaskNode> Body;

	EBTNodeResult::Type BodyState = EBTNodeResult::Succeeded;
	bool bIsRunning = false;
};
