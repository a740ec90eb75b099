/*
 * Wraps a gameplay tag container, to which tags can be added but not removed.
 */
#pragma once

#include "GameplayTagContainer.h"
#include "MVVMViewModelBase.h"
#include "GameplayTagContainerViewModel.generated.h"

/** The tags that describe a user or a platform. */
UCLASS()
class ONLINEINTEGRATION_API UGameplayTagContainerViewModel : public UMVVMViewModelBase
{
	GENERATED_BODY()

public:
	void AddTag(const FGameplayTag& Tag) { Tags.AddTag(Tag); }
	/* Parents do not match: holding A.B does not satisfy A. */
	bool HasAllExact(const FGameplayTagContainer& Required) const { return Tags.HasAllExact(Required); }

private:
	FGameplayTagContainer Tags;
};
