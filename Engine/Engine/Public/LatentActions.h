#pragma once

#include "CoreMinimal.h"
#include "UObject/WeakObjectPtr.h"

struct FLatentActionInfo;

/** The result of updating a latent action: whether it is done, and which scripts resume. */
struct ENGINE_API FLatentResponse
{
	explicit FLatentResponse(float InDeltaTime)
		: DeltaTime(InDeltaTime)
	{}

	FLatentResponse& DoneIf(bool Condition)
	{
		bRemoveAction = Condition;
		return *this;
	}
	FLatentResponse& TriggerLink(FName ExecutionFunction, int32 LinkID, TWeakObjectPtr<UObject> CallbackTarget)
	{
		LinksToExecute.Add({ ExecutionFunction, LinkID, CallbackTarget });
		return *this;
	}
	FLatentResponse& FinishAndTriggerIf(bool Condition, FName ExecutionFunction, int32 LinkID, TWeakObjectPtr<UObject> CallbackTarget)
	{
		bRemoveAction = Condition;
		return Condition ? TriggerLink(ExecutionFunction, LinkID, CallbackTarget) : *this;
	}
	float ElapsedTime() const { return DeltaTime; }

private:
	friend struct FLatentActionManager;

	struct FExecutionInfo
	{
		FName ExecutionFunction;
		int32 LinkID;
		TWeakObjectPtr<UObject> CallbackTarget;
	};

	TArray<FExecutionInfo, TInlineAllocator<4>> LinksToExecute;
	bool bRemoveAction = false;
	float DeltaTime;
};

/** A latent action in progress. */
class ENGINE_API FPendingLatentAction
{
public:
	virtual ~FPendingLatentAction() = default;

	virtual void UpdateOperation(FLatentResponse& Response) { Response.DoneIf(true); }
	/** Called when the object that started the action was destroyed. */
	virtual void NotifyObjectDestroyed() {}
	/** Called when the action was aborted. */
	virtual void NotifyActionAborted() {}
};
