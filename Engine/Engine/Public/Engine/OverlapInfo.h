#pragma once

#include "Engine/HitResult.h"

/** One overlap of a component. Two overlaps are equal if they have the same component and instance. */
struct ENGINE_API FOverlapInfo
{
	FOverlapInfo() = default;
	explicit FOverlapInfo(const FHitResult& InSweepResult)
		: bFromSweep(true)
		, OverlapInfo(InSweepResult)
	{}
	explicit FOverlapInfo(UPrimitiveComponent* InComponent, int32 InBodyIndex = INDEX_NONE);

	int32 GetBodyIndex() const { return OverlapInfo.Item; }
	friend bool operator==(const FOverlapInfo& A, const FOverlapInfo& B)
	{
		return A.OverlapInfo.Component == B.OverlapInfo.Component && A.OverlapInfo.Item == B.OverlapInfo.Item;
	}

	bool bFromSweep = false;
	FHitResult OverlapInfo;
};
