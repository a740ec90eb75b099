#include "Engine/LatentActionManager.h"

#include "UObject/Class.h"
#include "UObject/Object.h"

namespace
{
	/** An action that is being updated. Its update may destroy its object, and thereby end the action. */
	struct FRunningAction
	{
		FPendingLatentAction* Action;
		FRunningAction* Outer;
		bool bEnded = false;
	};
	FRunningAction* RunningAction = nullptr;

	/** @return whether the action is being updated further up the call stack, where it is then deleted */
	bool EndRunningAction(const FPendingLatentAction* Action)
	{
		for (FRunningAction* Running = RunningAction; Running; Running = Running->Outer)
		{
			if (Running->Action == Action)
			{
				Running->bEnded = true;
				return true;
			}
		}
		return false;
	}
}

FLatentActionManager::~FLatentActionManager()
{
	for (const auto& Pair : ObjectToActions)
	{
		for (const FEntry& Entry : Pair.Value->Actions)
		{
			delete Entry.Action;
		}
	}
}

void FLatentActionManager::BeginFrame()
{
	for (const auto& Pair : ObjectToActions)
	{
		Pair.Value->bProcessedThisFrame = false;
	}
}

FPendingLatentAction* FLatentActionManager::FindAction(UObject* InActionObject, int32 UUID) const
{
	if (const TUniquePtr<FObjectActions>* Object = ObjectToActions.Find(InActionObject))
	{
		for (const FEntry& Entry : (*Object)->Actions)
		{
			if (Entry.UUID == UUID)
			{
				return Entry.Action;
			}
		}
	}
	return nullptr;
}

void FLatentActionManager::AddNewAction(UObject* InActionObject, int32 UUID, FPendingLatentAction* NewAction)
{
	if (FindAction(InActionObject, UUID))
	{
		delete NewAction; // the action that already runs goes on
		return;
	}
	TUniquePtr<FObjectActions>& Object = ObjectToActions.FindOrAdd(InActionObject);
	if (!Object)
	{
		Object = MakeUnique<FObjectActions>();
	}
	Object->Actions.Add({ UUID, NewAction });
}

void FLatentActionManager::RemoveActionsForObject(TWeakObjectPtr<UObject> InObject)
{
	if (const TUniquePtr<FObjectActions>* Object = ObjectToActions.Find(InObject))
	{
		// A caller further up the stack may be iterating over this list.
		const TArray<FEntry> Ended = MoveTemp((*Object)->Actions);
		(*Object)->Actions.Reset();
		for (const FEntry& Entry : Ended)
		{
			Entry.Action->NotifyActionAborted();
			if (!EndRunningAction(Entry.Action))
			{
				delete Entry.Action;
			}
		}
	}
}

int32 FLatentActionManager::GetNumActionsForObject(TWeakObjectPtr<UObject> InObject) const
{
	const TUniquePtr<FObjectActions>* Object = ObjectToActions.Find(InObject);
	return Object ? (*Object)->Actions.Num() : 0;
}

void FLatentActionManager::ProcessLatentActions(UObject* InObject, float DeltaTime)
{
	if (InObject)
	{
		ProcessObject(InObject, DeltaTime);
		return;
	}
	if (ObjectToActions.Num() > 0)
	{
		TArray<TWeakObjectPtr<UObject>> Objects;
		ObjectToActions.GenerateKeyArray(Objects);
		for (const TWeakObjectPtr<UObject>& Object : Objects)
		{
			ProcessObject(Object, DeltaTime);
		}
	}
}

void FLatentActionManager::ProcessObject(const TWeakObjectPtr<UObject>& Object, float DeltaTime)
{
	const TUniquePtr<FObjectActions>* Found = ObjectToActions.Find(Object);
	if (!Found || (*Found)->bProcessedThisFrame)
	{
		return;
	}
	FObjectActions& Actions = **Found; // keeps its address when other objects are added
	Actions.bProcessedThisFrame = true;

	if (!Object.IsValid())
	{
		for (const FEntry& Entry : Actions.Actions)
		{
			Entry.Action->NotifyObjectDestroyed();
			delete Entry.Action;
		}
		ObjectToActions.Remove(Object);
		return;
	}

	FLatentResponse AllLinks(DeltaTime);
	const int32 Num = Actions.Actions.Num(); // actions that are added by these start in the next frame
	TArray<FPendingLatentAction*, TInlineAllocator<4>> Done;
	for (int32 Index = 0; Index < Num && Index < Actions.Actions.Num(); ++Index)
	{
		FPendingLatentAction* Action = Actions.Actions[Index].Action;
		FLatentResponse Response(DeltaTime);
		FRunningAction Running{ Action, RunningAction };
		RunningAction = &Running;
		Action->UpdateOperation(Response);
		RunningAction = Running.Outer;
		if (Running.bEnded)
		{
			delete Action;
		}
		else if (Response.bRemoveAction)
		{
			Done.Add(Action);
		}
		AllLinks.LinksToExecute.Append(Response.LinksToExecute);
	}
	for (FPendingLatentAction* Action : Done)
	{
		if (Actions.Actions.RemoveAll([Action](const FEntry& Entry) { return Entry.Action == Action; }) > 0)
		{
			delete Action;
		}
	}
	if (Actions.Actions.Num() == 0)
	{
		ObjectToActions.Remove(Object);
	}

	// The scripts resume last, because they may start new actions with the same ids.
	for (const FLatentResponse::FExecutionInfo& Link : AllLinks.LinksToExecute)
	{
		UObject* Target = Link.CallbackTarget.Get();
		if (Link.LinkID != INDEX_NONE && Target)
		{
			if (UFunction* Function = Target->FindFunction(Link.ExecutionFunction))
			{
				int32 LinkID = Link.LinkID;
				Target->ProcessEvent(Function, &LinkID);
			}
		}
	}
}
