#pragma once

#include "AITypes.h"
#include "Components/ActorComponent.h"
#include "BrainComponent.generated.h"

class AAIController;
class UBlackboardComponent;

/** Runs the logic of a controller. */
UCLASS(ClassGroup=AI, BlueprintType, abstract)
class AIMODULE_API UBrainComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	UBrainComponent();

	/** Starts the logic from the beginning. While a lock holds, it starts when the last lock is cleared. */
	UFUNCTION(BlueprintCallable, Category="AI|Logic")
	virtual void StartLogic() {}
	UFUNCTION(BlueprintCallable, Category="AI|Logic")
	virtual void StopLogic(const FString& Reason) {}
	virtual void Cleanup() {}

	UFUNCTION(BlueprintPure, Category="AI|Logic")
	virtual bool IsRunning() const { return false; }
	UFUNCTION(BlueprintPure, Category="AI|Logic")
	virtual bool IsPaused() const { return false; }

	/** Holds the logic still until the lock of the same priority is cleared. */
	void LockResource(EAIRequestPriority::Type LockSource);
	void ClearResourceLock(EAIRequestPriority::Type LockSource);
	bool IsResourceLocked() const { return Locks != 0; }

	AAIController* GetAIOwner() const;
	UBlackboardComponent* GetBlackboardComponent() const { return BlackboardComp; }
	void CacheBlackboardComponent(UBlackboardComponent* BBComp) { BlackboardComp = BBComp; }

protected:
	/** Called when the first lock is set and when the last one is cleared. */
	virtual void OnResourceLockChanged(bool bLocked) {}

	UPROPERTY(Transient)
	TObjectPtr<UBlackboardComponent> BlackboardComp;

private:
	/** One bit for each priority. */
	uint32 Locks = 0;
};
