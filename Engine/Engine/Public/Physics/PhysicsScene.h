#pragma once

#include "SpatialScene.h"
#include "WorldCollision.h"

class UPrimitiveComponent;

/** The bodies of a world's components, and the questions that wait for the next frame. */
class ENGINE_API FPhysicsScene
{
public:
	FSpatialScene Spatial; // the user data of a body is its component

	/** What a query with these parameters looks for. The filter refers to the parameters: they must outlive it. */
	static FSpatialFilter MakeFilter(const FCollisionQueryParams& Params);
	static FSpatialFilter MakeFilter(ECollisionChannel Channel, const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses);
	static FSpatialFilter MakeFilter(const FCollisionObjectQueryParams& Objects, const FCollisionQueryParams& Params);

	bool TraceTest(const FVector& Start, const FVector& End, const FQuat& Rotation, const FCollisionShape& Shape, const FSpatialFilter& Filter) const;
	bool TraceSingle(FHitResult& OutHit, const FVector& Start, const FVector& End, const FQuat& Rotation, const FCollisionShape& Shape,
		const FSpatialFilter& Filter, const FCollisionQueryParams& Params) const;
	bool TraceMulti(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, const FQuat& Rotation, const FCollisionShape& Shape,
		const FSpatialFilter& Filter, const FCollisionQueryParams& Params) const;
	bool SweepMulti(TArray<FHitResult>& OutHits, const FCollisionGeometry& Geometry, const FVector& Start, const FVector& End, const FQuat& Rotation,
		const FVector& Scale, const FSpatialFilter& Filter, const FCollisionQueryParams& Params) const;
	bool OverlapMulti(TArray<FOverlapResult>& OutOverlaps, const FCollisionGeometry& Geometry, const FTransform& Transform, const FSpatialFilter& Filter) const;

	FHitResult MakeHit(const FSpatialHit& Hit, const FVector& Start, const FVector& End, bool bReturnPhysicalMaterial) const;

	// --- Later answers ---

	/** A question with everything that it needs later; who is gone by then is simply not found. */
	struct FPending
	{
		FTraceHandle Handle;
		FCollisionQueryParams Params;
		FCollisionResponseParams Responses;
		FCollisionObjectQueryParams Objects; // instead of the channel, if valid
		FTraceDatum Trace;
		FOverlapDatum Overlap;
		FTraceDelegate TraceDelegate;
		FOverlapDelegate OverlapDelegate;
		bool bOverlap = false;
	};

	FTraceHandle Ask(FPending&& Question);
	void FinishQuestions();
	const FPending* FindAnswer(const FTraceHandle& Handle) const;
	bool IsKnown(const FTraceHandle& Handle, bool bOverlap) const;

private:
	void Answer(FPending& Question) const;

	TArray<FPending> Questions; // asked in this frame
	TArray<FPending> Answers; // of the frame before
	uint64 LastHandle = 0;
};
