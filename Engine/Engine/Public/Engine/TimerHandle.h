/*
 * Wraps a 64-bit number that FTimerManager, as a friend, can set; zero means no timer.
 */
#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "TimerHandle.generated.h"

/** Identifies a timer of a timer manager. */
USTRUCT(BlueprintType)
struct FTimerHandle
{
	GENERATED_USTRUCT_BODY()

	bool IsValid() const { return Handle != 0; }
	/* Clears only this copy of the number; the timer manager is not told, so a running timer keeps
	   running. */
	void Invalidate() { Handle = 0; }
	bool operator==(const FTimerHandle& Other) const { return Handle == Other.Handle; }
	bool operator!=(const FTimerHandle& Other) const { return Handle != Other.Handle; }
	FString ToString() const { return FString::Printf(TEXT("%llu"), Handle); }
	friend uint32 GetTypeHash(const FTimerHandle& Value) { return GetTypeHash(Value.Handle); }

private:
	friend class FTimerManager;

	UPROPERTY(Transient)
	uint64 Handle = 0;
};
