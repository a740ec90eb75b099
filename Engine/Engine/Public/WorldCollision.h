#pragma once

#include "CollisionQueryParams.h"
#include "Delegates/Delegate.h"
#include "Engine/HitResult.h"
#include "Engine/OverlapResult.h"

/** Which hits an asynchronous trace reports. */
enum class EAsyncTraceType : uint8
{
	Test, // reports only whether something blocks, by one hit without details
	Single,
	Multi,
};

/** Identifies an asynchronous query, whose result comes in a later frame. */
struct FTraceHandle
{
	uint64 _Handle = 0;

	bool IsValid() const { return _Handle != 0; }
	void Invalidate() { _Handle = 0; }
	bool operator==(const FTraceHandle&) const = default;
	friend uint32 GetTypeHash(const FTraceHandle& Handle) { return static_cast<uint32>(Handle._Handle); }
};

/** An asynchronous trace or sweep, and its result. */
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

/** An asynchronous overlap query, and its result. */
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
