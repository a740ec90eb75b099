/*
 * Translates between the engine's collision queries and the spatial structure, and runs the rigid
 * body simulation. Callers make a filter from their parameters, pass it to a trace, sweep or
 * overlap, and get the results as engine structs. Asynchronous queries are queued by Ask and
 * answered together by FinishQuestions, through the same functions. Simulate steps the bodies
 * first and moves their components afterwards.
 */
#include "Physics/PhysicsScene.h"

#include "Components/PrimitiveComponent.h"
#include "GameFramework/Actor.h"
#include "PhysicalMaterials/PhysicalMaterial.h"
#include "WorldBounds.h"

FSpatialFilter FPhysicsScene::MakeFilter(const FCollisionQueryParams& Params)
{
	FSpatialFilter Filter;
	Filter.bIgnoreBlocks = Params.bIgnoreBlocks;
	Filter.bIgnoreOverlaps = Params.bIgnoreTouches;
	Filter.bFindInitialOverlaps = Params.bFindInitialOverlaps;
	// Asking for static objects only means ignoring the movable ones, and the other way round. Any
	// other mobility type ignores neither.
	Filter.bIgnoreMovable = Params.MobilityType == EQueryMobilityType::Static;
	Filter.bIgnoreStatic = Params.MobilityType == EQueryMobilityType::Dynamic;
	// The filter only views these lists, so they must outlive it and stay unchanged while it is
	// used.
	Filter.IgnoredOwners = TArrayView<const uint32>(Params.GetIgnoredActors().GetData(), Params.GetIgnoredActors().Num());
	Filter.IgnoredComponents = TArrayView<const uint32>(Params.GetIgnoredComponents().GetData(), Params.GetIgnoredComponents().Num());
	return Filter;
}

FSpatialFilter FPhysicsScene::MakeFilter(ECollisionChannel Channel, const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses)
{
	FSpatialFilter Filter = MakeFilter(Params);
	// Keeps the channel within 0 to 31. A channel of 33 becomes 1, but then gets the default
	// responses instead of those of the caller.
	Filter.Channel = static_cast<uint8>(Channel) & 31;
	Filter.Responses = Channel < 32 ? UE::Space::ToSpatial(Responses.CollisionResponse) : FSpatialResponses();
	return Filter;
}

FSpatialFilter FPhysicsScene::MakeFilter(const FCollisionObjectQueryParams& Objects, const FCollisionQueryParams& Params)
{
	FSpatialFilter Filter = MakeFilter(Params);
	Filter.Kind = FSpatialFilter::ByObjectType;
	// Without valid object types, all bits are set, so no type is filtered out.
	Filter.ObjectTypes = Objects.IsValid() ? static_cast<uint32>(Objects.GetQueryBitfield()) : ~0u;
	return Filter;
}

FHitResult FPhysicsScene::MakeHit(const FSpatialHit& Hit, const FVector& Start, const FVector& End, bool bReturnPhysicalMaterial) const
{
	const FSpatialBodyInfo& Info = Spatial.GetInfo(Hit.Body);
	UPrimitiveComponent* Component = static_cast<UPrimitiveComponent*>(Info.UserData);
	FHitResult Result(Start, End);
	Result.Time = static_cast<float>(Hit.Time);
	// Hit.Time is the fraction of the way: a hit at 0.25 on a path of 1000 units has the distance
	// 250.
	Result.Distance = static_cast<float>((End - Start).Size() * Hit.Time);
	Result.Location = Hit.Location;
	Result.ImpactPoint = Hit.ImpactPoint;
	Result.Normal = Hit.Normal;
	Result.ImpactNormal = Hit.ImpactNormal;
	Result.PenetrationDepth = static_cast<float>(Hit.PenetrationDepth);
	Result.bBlockingHit = Hit.bBlocking;
	Result.bStartPenetrating = Hit.bStartPenetrating;
	Result.Item = Info.Item;
	// The field has only 8 bits, so element 300 is stored as 255. The bone below is looked up with
	// the full number.
	Result.ElementIndex = static_cast<uint8>(FMath::Min(Hit.Element, 255));
	if (Component)
	{
		Result.Component = Component;
		Result.HitObjectHandle = Component->GetOwner();
		Result.BoneName = Component->GetBoneOfElement(Hit.Element);
		if (bReturnPhysicalMaterial)
		{
			Result.PhysMaterial = Component->GetPhysicalMaterial();
		}
	}
	return Result;
}

// A shape without size is traced as a line, which needs no geometry. The same choice is made in
// TraceSingle and TraceMulti.
bool FPhysicsScene::TraceTest(const FVector& Start, const FVector& End, const FQuat& Rotation, const FCollisionShape& Shape, const FSpatialFilter& Filter) const
{
	FSpatialHit Hit;
	return Shape.IsNearlyZero() ? Spatial.LineTraceSingle(Hit, Start, End, Filter)
								: Spatial.SweepSingle(Hit, *FCollisionGeometry::Make(Shape), Start, End, Rotation, FVector::OneVector, Filter);
}

bool FPhysicsScene::TraceSingle(FHitResult& OutHit, const FVector& Start, const FVector& End, const FQuat& Rotation, const FCollisionShape& Shape,
	const FSpatialFilter& Filter, const FCollisionQueryParams& Params) const
{
	FSpatialHit Hit;
	const bool bHit = Shape.IsNearlyZero() ? Spatial.LineTraceSingle(Hit, Start, End, Filter)
										   : Spatial.SweepSingle(Hit, *FCollisionGeometry::Make(Shape), Start, End, Rotation, FVector::OneVector, Filter);
	// On a miss, OutHit is overwritten too, with an empty result for the same path.
	OutHit = bHit ? MakeHit(Hit, Start, End, Params.bReturnPhysicalMaterial) : FHitResult(Start, End);
	return bHit;
}

// The result tells whether the trace was blocked, not whether OutHits has entries. Earlier
// contents of OutHits are dropped.
bool FPhysicsScene::TraceMulti(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, const FQuat& Rotation, const FCollisionShape& Shape,
	const FSpatialFilter& Filter, const FCollisionQueryParams& Params) const
{
	if (!Shape.IsNearlyZero())
	{
		return SweepMulti(OutHits, *FCollisionGeometry::Make(Shape), Start, End, Rotation, FVector::OneVector, Filter, Params);
	}
	TArray<FSpatialHit> Hits;
	const bool bBlocked = Spatial.LineTraceMulti(Hits, Start, End, Filter);
	OutHits.Reset(Hits.Num());
	for (const FSpatialHit& Hit : Hits)
	{
		OutHits.Add(MakeHit(Hit, Start, End, Params.bReturnPhysicalMaterial));
	}
	return bBlocked;
}

bool FPhysicsScene::SweepMulti(TArray<FHitResult>& OutHits, const FCollisionGeometry& Geometry, const FVector& Start, const FVector& End, const FQuat& Rotation,
	const FVector& Scale, const FSpatialFilter& Filter, const FCollisionQueryParams& Params) const
{
	TArray<FSpatialHit> Hits;
	const bool bBlocked = Spatial.SweepMulti(Hits, Geometry, Start, End, Rotation, Scale, Filter);
	OutHits.Reset(Hits.Num());
	for (const FSpatialHit& Hit : Hits)
	{
		OutHits.Add(MakeHit(Hit, Start, End, Params.bReturnPhysicalMaterial));
	}
	return bBlocked;
}

bool FPhysicsScene::OverlapMulti(
	TArray<FOverlapResult>& OutOverlaps, const FCollisionGeometry& Geometry, const FTransform& Transform, const FSpatialFilter& Filter) const
{
	TArray<FSpatialOverlap> Overlaps;
	const bool bBlocking = Spatial.OverlapMulti(Overlaps, Geometry, Transform, Filter);
	OutOverlaps.Reset(Overlaps.Num());
	for (const FSpatialOverlap& Overlap : Overlaps)
	{
		const FSpatialBodyInfo& Info = Spatial.GetInfo(Overlap.Body);
		UPrimitiveComponent* Component = static_cast<UPrimitiveComponent*>(Info.UserData);
		FOverlapResult& Result = OutOverlaps.AddDefaulted_GetRef();
		Result.ItemIndex = Info.Item;
		Result.bBlockingHit = Overlap.bBlocking;
		// A body without a component still yields an entry, with just its item and blocking flag.
		if (Component)
		{
			Result.Component = Component;
			Result.OverlapObjectHandle = Component->GetOwner();
		}
	}
	return bBlocking;
}

// ---------------------------------------------------------------------------------------------------------------------
// Simulation

FRigidBodySimulation& FPhysicsScene::GetSimulation()
{
	// Created on first use; until then, Simulate has no bodies to step. The callback captures this
	// scene, so the simulation must not outlive it.
	if (!Simulation)
	{
		Simulation = MakeUnique<FRigidBodySimulation>(Spatial,
			[this](int32 Obstacle, int32 Body)
			{
				// A train carries limp bodies and loose things along, but it must not shove a truck that it hits along the line.
				const UPrimitiveComponent* const Component = static_cast<UPrimitiveComponent*>(Spatial.GetInfo(Obstacle).UserData);
				// Only bodies of type ECC_PhysicsBody take over the velocity of the obstacle. For
				// others it counts as standing still.
				const bool bTakesAlong = Component && Spatial.GetInfo(Body).ObjectType == ECC_PhysicsBody;
				return bTakesAlong ? Component->GetComponentVelocity() : FVector::ZeroVector;
			});
	}
	return *Simulation;
}

int32 FPhysicsScene::GetBodyOf(const UPrimitiveComponent& Component) { return Component.Body; }

void FPhysicsScene::Simulate(float DeltaSeconds, float GravityZ)
{
	constexpr float StepsPerSecond = 60.f;
	constexpr int32 MaxSteps = 64;
	// Small steps are only needed if somebody listens to them. A frame of 0.05 s gives 2.99, so 3
	// steps; the 0.01 keeps a rounding error from adding a step to an exact multiple. Beyond 64
	// steps, the steps get longer instead.
	const int32 NumSteps = OnPhysSceneStep.IsBound() ? FMath::Clamp(FMath::CeilToInt(DeltaSeconds * StepsPerSecond - 0.01f), 1, MaxSteps) : 1;

	// A set, so that a body that moved in several steps has its component moved just once, to its
	// final place.
	TSet<UPrimitiveComponent*> Components;
	for (int32 Step = 0; Step < NumSteps && DeltaSeconds > 0.f; ++Step)
	{
		OnPhysSceneStep.Broadcast(this, DeltaSeconds / NumSteps);
		// The time that remains after this step: with 3 steps in 0.06 s, it is 0.04, 0.02 and then
		// 0.
		const double SecondsLeft = DeltaSeconds * (NumSteps - 1 - Step) / NumSteps;
		for (const int32 Body : Simulation ? Simulation->Step(DeltaSeconds / NumSteps, GravityZ, SecondsLeft) : TArray<int32>())
		{
			Components.Add(static_cast<UPrimitiveComponent*>(Spatial.GetInfo(Body).UserData));
		}
	}
	for (UPrimitiveComponent* Component : Components)
	{
		// The overlap events of an earlier move may have destroyed this component, or ended its simulation.
		if (FindSimulationOf(Component->Body))
		{
			const FTransform Transform = Spatial.GetTransform(Component->Body);
			Component->SetWorldLocationAndRotation(Transform.GetLocation(), Transform.GetRotation());
			AActor* const Owner = Component->GetOwner();
			// Only the root component carries the actor along. The move above may have destroyed
			// the owner, hence the test.
			if (IsValid(Owner) && Owner->GetRootComponent() == Component)
			{
				WorldBounds::CheckStillInWorld(*Owner);
			}
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Asynchronous queries

FTraceHandle FPhysicsScene::Ask(FPending&& Question)
{
	Question.Handle._Handle = ++LastHandle;
	// Copied before the question is moved into the queue, as it must not be read from there
	// afterwards.
	const FTraceHandle Handle = Question.Handle;
	Questions.Add(MoveTemp(Question));
	return Handle;
}

void FPhysicsScene::Answer(FPending& Question) const
{
	// Valid object types take precedence over the channel and its responses.
	const bool bByType = Question.Objects.IsValid();
	if (Question.bOverlap)
	{
		const FSpatialFilter Filter = bByType ? MakeFilter(Question.Objects, Question.Params)
											  : MakeFilter(Question.Overlap.TraceChannel, Question.Params, Question.Responses);
		OverlapMulti(Question.Overlap.OutOverlaps, *FCollisionGeometry::Make(Question.Overlap.CollisionShape),
			FTransform(Question.Overlap.Rot, Question.Overlap.Pos), Filter);
		return;
	}
	FTraceDatum& Trace = Question.Trace;
	const FSpatialFilter Filter = bByType ? MakeFilter(Question.Objects, Question.Params) : MakeFilter(Trace.TraceChannel, Question.Params, Question.Responses);
	if (Trace.TraceType == EAsyncTraceType::Multi)
	{
		TraceMulti(Trace.OutHits, Trace.Start, Trace.End, Trace.Rot, Trace.CollisionShape, Filter, Question.Params);
		return;
	}
	FHitResult Hit;
	if (TraceSingle(Hit, Trace.Start, Trace.End, Trace.Rot, Trace.CollisionShape, Filter, Question.Params))
	{
		if (Trace.TraceType == EAsyncTraceType::Test)
		{
			// A test reports only that something blocks, so the details of the hit are dropped. A
			// miss adds no entry.
			Hit = FHitResult(Trace.Start, Trace.End);
			Hit.bBlockingHit = true;
		}
		Trace.OutHits.Add(Hit);
	}
}

void FPhysicsScene::FinishQuestions()
{
	// Delegates may request new queries, which belong to the next frame.
	Answers = MoveTemp(Questions);
	Questions.Reset();
	for (FPending& Question : Answers)
	{
		Answer(Question);
	}
	// Delegates run only after all questions are answered, so each of them can already find the
	// other answers of this frame.
	for (int32 Index = 0; Index < Answers.Num(); ++Index)
	{
		FPending& Question = Answers[Index];
		if (Question.bOverlap)
		{
			Question.OverlapDelegate.ExecuteIfBound(Question.Handle, Question.Overlap);
		}
		else
		{
			Question.TraceDelegate.ExecuteIfBound(Question.Handle, Question.Trace);
		}
	}
}

// Returns null while the question is still waiting, and again once the next FinishQuestions has
// replaced the answers.
const FPhysicsScene::FPending* FPhysicsScene::FindAnswer(const FTraceHandle& Handle) const
{
	return Answers.FindByPredicate([&Handle](const FPending& Question) { return Question.Handle == Handle; });
}

// Covers waiting and answered queries. A handle of a trace is not known as an overlap, or the
// reverse.
bool FPhysicsScene::IsKnown(const FTraceHandle& Handle, bool bOverlap) const
{
	const auto Matches = [&](const FPending& Question) { return Question.Handle == Handle && Question.bOverlap == bOverlap; };
	return Handle.IsValid() && (Questions.ContainsByPredicate(Matches) || Answers.ContainsByPredicate(Matches));
}
