#pragma once

#include "Engine/EngineTypes.h"
#include "UObject/WeakObjectPtr.h"
#include "OverlapResult.generated.h"

/** One component that an overlap query has found. */
USTRUCT()
struct ENGINE_API FOverlapResult
{
	GENERATED_BODY()

	UPROPERTY()
	TWeakObjectPtr<AActor> OverlapObjectHandle;

	UPROPERTY()
	TWeakObjectPtr<UPrimitiveComponent> Component;

	/** The index of the component's instance that overlaps. */
	int32 ItemIndex = INDEX_NONE;

	UPROPERTY()
	uint32 bBlockingHit : 1;

	FOverlapResult()
		: bBlockingHit(false)
	{}

	AActor* GetActor() const { return OverlapObjectHandle.Get(); }
	UPrimitiveComponent* GetComponent() const { return Component.Get(); }
};
