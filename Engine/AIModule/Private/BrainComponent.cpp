/*
 * Keeps one lock bit for each priority and calls OnResourceLockChanged only when the first lock is
 * set or the last one is cleared.
 */
#include "BrainComponent.h"

#include "AIController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(BrainComponent)

UBrainComponent::UBrainComponent()
{
	PrimaryComponentTick.bCanEverTick = true;
	bAutoActivate = true;
}

void UBrainComponent::LockResource(EAIRequestPriority::Type LockSource)
{
	const bool bWasLocked = IsResourceLocked();
	Locks |= 1u << LockSource;
	if (!bWasLocked)
	{
		OnResourceLockChanged(true);
	}
}

void UBrainComponent::ClearResourceLock(EAIRequestPriority::Type LockSource)
{
	const bool bWasLocked = IsResourceLocked();
	// A bit holds no count, so one clear undoes repeated locks from the same source.
	Locks &= ~(1u << LockSource);
	if (bWasLocked && !IsResourceLocked())
	{
		OnResourceLockChanged(false);
	}
}

AAIController* UBrainComponent::GetAIOwner() const { return Cast<AAIController>(GetOwner()); }
