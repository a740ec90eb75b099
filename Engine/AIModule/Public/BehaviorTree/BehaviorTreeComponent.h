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
	UBehaviorTree* GetCurrentTree() const { return CurrentTree; }
	/** Returns the object that runs the tree; null while nothing runs. */
	UBTTaskNode* GetActiveNode() const { return Body; }

	virtual void StartLogic() override;
	virtual void RestartLogic() override;
	virtual void StopLogic(const FString& Reason) override;
	virtual void PauseLogic(const FString& Reason) override { bIsPaused = true; }
	virtual void ResumeLogic(const FString& Reason) override { bIsPaused = false; }
	virtual void Cleanup() override;
	virtual bool IsRunning() const override { return bIsRunning && !IsPaused(); }
	virtual bool IsPaused() const override { return bIsPaused || IsResourceLocked(); }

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
	bool bIsPaused = false;
};
