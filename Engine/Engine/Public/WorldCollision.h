#pragma once

#include "CollisionQueryParams.h"
#include "Delegates/Delegate.h"
#include "Engine/HitResult.h"
#include "Engine/OverlapResult.h"

/** What a later answer is to hold. */
enum class EAsyncTraceType : uint8
{
	Test, // only whether something blocks: one hit without details, or none
	Single,
	Multi,
};

/** Names a question that is answered in a later frame. */
struct FTraceHandle
{
	uint64 _Handle = 0;

	bool IsValid() const { return _Handle != 0; }
	void Invalidate() { _Handle = 0; }
	bool operator==(const FTraceHandle&) const = default;
	friend uint32 GetTypeHash(const FTraceHandle& Handle) { return static_cast<uint32>(Handle._Handle); }
};

/** A question about a way, and its answer. */
struct FTraceDatum
{
	FVector Start = FVector::ZeroVector;
	FVector End = FVector::ZeroVector;
	FQuat Rot = FQuat::Identity;
	ECollisionChannel TraceChannel = ECC_MAX;
	FCollisionShape CollisionShape;
	uint32 UserData = 0;
	EAsyncTraceType TraceType = EAsyncTraceType::Single;
	TArray<FHitResult> OutHits;
};

/** A question about a place, and its answer. */
struct FOverlapDatum
{
	FVector Pos = FVector::ZeroVector;
	FQuat Rot = FQuat::Identity;
	ECollisionChannel TraceChannel = ECC_MAX;
	FCollisionShape CollisionShape;
	uint32 UserData = 0;
	TArray<FOverlapResult> OutOverlaps;
};

DECLARE_DELEGATE_TwoParams(FTraceDelegate, const FTraceHandle&, FTraceDatum&);
DECLARE_DELEGATE_TwoParams(FOverlapDelegate, const FTraceHandle&, FOverlapDatum&);
