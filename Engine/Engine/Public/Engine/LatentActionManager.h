#pragma once

#include "CoreMinimal.h"
#include "LatentActions.h"
#include "UObject/Class.h"
#include "UObject/ObjectMacros.h"
#include "UObject/WeakObjectPtr.h"
#include "LatentActionManager.generated.h"

/** Says where a script resumes when a latent action has finished. */
USTRUCT(BlueprintType)
struct ENGINE_API FLatentActionInfo
{
	GENERATED_USTRUCT_BODY()

	/** The number that is passed to ExecutionFunction, or INDEX_NONE for no call. */
	UPROPERTY(meta=(NeedsLatentFixup=true))
	int32 Linkage = INDEX_NONE;

	/** Identifies the calling node. A target runs one action for each id. */
	UPROPERTY()
	int32 UUID = INDEX_NONE;

	UPROPERTY()
	FName ExecutionFunction;

	UPROPERTY(meta=(LatentCallbackTarget=true))
	TObjectPtr<UObject> CallbackTarget = nullptr;

	FLatentActionInfo() = default;
	FLatentActionInfo(int32 InLinkage, int32 InUUID, const TCHAR* InFunctionName, UObject* InCallbackTarget)
		: Linkage(InLinkage)
		, UUID(InUUID)
		, ExecutionFunction(InFunctionName)
		, CallbackTarget(InCallbackTarget)
	{}
};

/** Runs a world's latent actions, which continue after the call that starts them. */
USTRUCT()
struct ENGINE_API FLatentActionManager
{
	GENERATED_USTRUCT_BODY()

	FLatentActionManager() = default;
	FLatentActionManager(const FLatentActionManager&) = delete;
	FLatentActionManager& operator=(const FLatentActionManager&) = delete;
	~FLatentActionManager();

	void BeginFrame();
	/** Advances the actions of one object, or of all that were not advanced in this frame. */
	void ProcessLatentActions(UObject* InObject, float DeltaTime);

	template<typename ActionType> ActionType* FindExistingAction(UObject* InActionObject, int32 UUID)
	{
		return static_cast<ActionType*>(FindAction(InActionObject, UUID));
	}

	/** Adds an action and takes ownership of it. */
	void AddNewAction(UObject* InActionObject, int32 UUID, FPendingLatentAction* NewAction);
	void RemoveActionsForObject(TWeakObjectPtr<UObject> InObject);
	int32 GetNumActionsForObject(TWeakObjectPtr<UObject> InObject) const;

private:
	struct FEntry
	{
		int32 UUID;
		FPendingLatentAction* Action;
	};
	struct FObjectActions
	{
		TArray<FEntry> Actions;
		bool bProcessedThisFrame = false;
	};

	FPendingLatentAction* FindAction(UObject* InActionObject, int32 UUID) const;
	void ProcessObject(const TWeakObjectPtr<UObject>& Object, float DeltaTime);

	TMap<TWeakObjectPtr<UObject>, TUniquePtr<FObjectActions>> ObjectToActions;
};

template<> struct TStructOpsTypeTraits<FLatentActionManager> : public TStructOpsTypeTraitsBase2<FLatentActionManager>
{
	enum
	{
		WithCopy = false
	};
};
