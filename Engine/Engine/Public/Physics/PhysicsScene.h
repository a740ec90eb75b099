#pragma once

#include "RigidBodySimulation.h"
#include "SpatialScene.h"
#include "WorldCollision.h"

class FPhysicsScene;
class UPrimitiveComponent;

using FPhysScene = FPhysicsScene;
DECLARE_MULTICAST_DELEGATE_TwoParams(FOnPhysSceneStep, FPhysScene* /*Scene*/, float /*DeltaSeconds*/);

/** Holds the collision bodies of a world's components, and the asynchronous queries that wait for the next frame. */
class ENGINE_API FPhysicsScene
{
public:
	FSpatialScene Spatial; // the user data of a body is its component

	/** Builds the filter for a query with these parameters. The filter refers to the parameters, so they must outlive it. */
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

	// --- Simulation ---

	/** Returns the simulation of the world's rigid bodies, creating it on first use. */
	FRigidBodySimulation& GetSimulation();
	/** Returns the simulation if it moves this body, and null otherwise. */
	FRigidBodySimulation* FindSimulationOf(int32 Body) const { return Simulation && Simulation->IsSimulated(Body) ? Simulation.Get() : nullptr; }
	/** Advances the simulated bodies, and moves their components along. */
	void Simulate(float DeltaSeconds, float GravityZ);
	/** Returns the number of a component's body, or INDEX_NONE. */
	static int32 GetBodyOf(const UPrimitiveComponent& Component);

	/**
	 * Broadcast on the game thread before each step. While it has listeners, a frame is cut into steps of at most a sixtieth of a second.
	 * Components follow their bodies only after the frame's last step.
	 */
	FOnPhysSceneStep OnPhysSceneStep;

	// --- Asynchronous queries ---

	/** An asynchronous query with copies of all its inputs. Bodies that are removed before it runs are simply not found. */
	struct FPending
	{
		FTraceHandle Handle;
		FCollisionQueryParams Params;
		FCollisionResponseParams Responses;
		FCollisionObjectQueryParams Objects; // If valid, used instead of the channel.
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

	TUniquePtr<FRigidBodySimulation> Simulation;
	TArray<FPending> Questions; // The queries requested in this frame.
	TArray<FPending> Answers; // The results of the previous frame's queries.
	uint64 LastHandle = 0;
};
