/*
 * Runs a tree as a single task that is started over whenever it ends. StartTree only marks the
 * tree as running; TickComponent creates the task, executes it and ticks it while its state is
 * InProgress. A task ends by its return value or later through FinishLatentTask, and StopTree
 * aborts it.
 */
#include "BehaviorTree/BehaviorTreeComponent.h"

#include "AIController.h"
#include "BehaviorTree/BTTaskNode.h"
#include "BehaviorTree/BehaviorTree.h"
#include "BehaviorTree/BehaviorTreeTypes.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(BTTaskNode)
#include UE_INLINE_GENERATED_CPP_BY_NAME(BehaviorTree)
#include UE_INLINE_GENERATED_CPP_BY_NAME(BehaviorTreeComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(BehaviorTreeTypes)

UWorld* UBTTaskNode::GetWorld() const { return GetOuter() && !HasAnyFlags(RF_ClassDefaultObject) ? GetOuter()->GetWorld() : nullptr; }

void UBTTaskNode::FinishLatentTask(UBehaviorTreeComponent& OwnerComp, EBTNodeResult::Type TaskResult) const
{
	// A late call from a task that was stopped or replaced is ignored.
	if (OwnerComp.Body == this && TaskResult != EBTNodeResult::InProgress)
	{
		OwnerComp.BodyState = TaskResult;
	}
}

void UBehaviorTreeComponent::StartTree(UBehaviorTree& Asset)
{
	StopTree();
	CurrentTree = &Asset;
	StartLogic();
}

void UBehaviorTreeComponent::StopTree()
{
	bIsRunning = false;
	UBTTaskNode* const Stopped = Body;
	// Cleared before the abort, so that a task calling FinishLatentTask or StopTree from AbortTask
	// changes nothing.
	Body = nullptr;
	if (Stopped && BodyState == EBTNodeResult::InProgress)
	{
		BodyState = EBTNodeResult::Aborted;
		Stopped->AbortTask(*this, nullptr);
	}
}

void UBehaviorTreeComponent::StartLogic()
{
	if (CurrentTree && !bIsRunning)
	{
		bIsRunning = true;
		// Any state but InProgress makes the next tick execute the task.
		BodyState = EBTNodeResult::Succeeded;
	}
}

void UBehaviorTreeComponent::StopLogic(const FString& Reason) { StopTree(); }

void UBehaviorTreeComponent::Cleanup()
{
	// Unlike StopLogic, this also forgets the tree, so StartLogic cannot resume it.
	StopTree();
	CurrentTree = nullptr;
}

void UBehaviorTreeComponent::TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction)
{
	Super::TickComponent(DeltaTime, TickType, ThisTickFunction);
	const AAIController* const Controller = GetAIOwner();
	if (!IsRunning() || !CurrentTree->BodyClass || !Controller || !Controller->GetPawn())
	{
		return;
	}
	if (!Body)
	{
		// The same object serves each repetition until the tree stops, so its members keep their
		// values between runs.
		Body = NewObject<UBTTaskNode>(this, CurrentTree->BodyClass);
	}
	if (BodyState == EBTNodeResult::InProgress)
	{
		Body->TickTask(*this, nullptr, DeltaTime);
		return;
	}
	UBTTaskNode* const Started = Body;
	BodyState = EBTNodeResult::InProgress; // set first, because the task may end itself or stop the tree while it starts
	const EBTNodeResult::Type Result = Started->ExecuteTask(*this, nullptr);
	// The return value counts only if nothing was decided meanwhile. A task that finishes as
	// Failed inside ExecuteTask and then returns InProgress stays Failed, and starts again on the
	// next tick.
	if (Body == Started && BodyState == EBTNodeResult::InProgress)
	{
		BodyState = Result;
	}
}

void UBehaviorTreeComponent::OnUnregister()
{
	StopTree();
	Super::OnUnregister();
}
