#pragma once

#include "CoreMinimal.h"
#include "UObject/WeakObjectPtr.h"

struct FLatentActionInfo;

/** What an action answers when it is advanced: whether it is done, and which scripts go on. */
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

/** An action under way. */
class ENGINE_API FPendingLatentAction
{
public:
	virtual ~FPendingLatentAction() = default;

	virtual void UpdateOperation(FLatentResponse& Response) { Response.DoneIf(true); }
	/** The object that started the action died. */
	virtual void NotifyObjectDestroyed() {}
	/** Somebody ended the action. */
	virtual void NotifyActionAborted() {}
};
