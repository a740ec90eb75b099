// The traces, sweeps and overlap queries of a world.

#include "Components/PrimitiveComponent.h"
#include "Engine/CollisionProfile.h"
#include "Engine/World.h"
#include "FreePlaceSearch.h"
#include "GameFramework/Actor.h"
#include "Physics/PhysicsScene.h"

// The scene is made on the first call and kept, so PhysicsScene has to be a member that a const
// method may change. The immediate queries below test PhysicsScene directly instead of calling
// this: in a world without a scene they answer false and make none. The asynchronous queries do
// call it, because a question needs a scene to wait in.
FPhysicsScene* UWorld::GetPhysicsScene() const
{
	if (!PhysicsScene)
	{
		PhysicsScene = MakeShared<FPhysicsScene>();
	}
	return PhysicsScene.Get();
}

namespace
{
	/** The channel and the responses of a collision profile. With an unknown profile, a query finds nothing. */
	struct FProfileQuery
	{
		// ECC_MAX is the end mark of the channel enumeration and not a channel that an object has,
		// so it is the start value for a lookup that fills nothing in.
		ECollisionChannel Channel = ECC_MAX;
		FCollisionResponseParams Responses;

		// Both members are filled by reference, so they must be declared with their start values
		// and be complete before the lookup runs.
		explicit FProfileQuery(FName ProfileName) { UCollisionProfile::GetChannelAndResponseParams(ProfileName, Channel, Responses); }
	};

	// A default-constructed shape is a line without extent. Passing it to the sweeps lets a line
	// trace share their code, including the reset of the results and the test for a scene.
	const FCollisionShape Line;
}

// ---------------------------------------------------------------------------------------------------------------------
// By channel

bool UWorld::LineTraceTestByChannel(
	const FVector& Start, const FVector& End, ECollisionChannel Channel, const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses) const
{
	// A line has no extent to turn, so the identity rotation does for it.
	return SweepTestByChannel(Start, End, FQuat::Identity, Channel, Line, Params, Responses);
}
bool UWorld::LineTraceSingleByChannel(FHitResult& OutHit, const FVector& Start, const FVector& End, ECollisionChannel Channel,
	const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses) const
{
	return SweepSingleByChannel(OutHit, Start, End, FQuat::Identity, Channel, Line, Params, Responses);
}
bool UWorld::LineTraceMultiByChannel(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, ECollisionChannel Channel,
	const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses) const
{
	return SweepMultiByChannel(OutHits, Start, End, FQuat::Identity, Channel, Line, Params, Responses);
}
bool UWorld::SweepTestByChannel(const FVector& Start, const FVector& End, const FQuat& Rot, ECollisionChannel Channel, const FCollisionShape& Shape,
	const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses) const
{
	// The test for a scene comes first and cuts the expression short, so a world without one
	// reports no hit. This variant fills no hit result, and Params therefore matter only through
	// the filter.
	return PhysicsScene && PhysicsScene->TraceTest(Start, End, Rot, Shape, FPhysicsScene::MakeFilter(Channel, Params, Responses));
}
bool UWorld::SweepSingleByChannel(FHitResult& OutHit, const FVector& Start, const FVector& End, const FQuat& Rot, ECollisionChannel Channel,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses) const
{
	// The result is overwritten before the scene is tested. A caller that reuses one FHitResult
	// thus gets a fresh one for this Start and End, even when there is no scene, and not the hit
	// of an earlier trace.
	OutHit = FHitResult(Start, End);
	return PhysicsScene && PhysicsScene->TraceSingle(OutHit, Start, End, Rot, Shape, FPhysicsScene::MakeFilter(Channel, Params, Responses), Params);
}
bool UWorld::SweepMultiByChannel(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, const FQuat& Rot, ECollisionChannel Channel,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses) const
{
	// Hits from an earlier call would otherwise stay in the array, because the trace does not run
	// at all without a scene. Reset keeps the memory of the array for callers that trace
	// repeatedly.
	OutHits.Reset();
	return PhysicsScene && PhysicsScene->TraceMulti(OutHits, Start, End, Rot, Shape, FPhysicsScene::MakeFilter(Channel, Params, Responses), Params);
}
bool UWorld::OverlapBlockingTestByChannel(const FVector& Pos, const FQuat& Rot, ECollisionChannel Channel, const FCollisionShape& Shape,
	const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses) const
{
	// The last argument is what separates this test from OverlapAnyTestByChannel: true limits it
	// to blocking overlaps. The geometry is built for this one call; the temporary that Make
	// returns lives until the end of the full expression, so the reference is good while
	// OverlapAny runs, but must not be kept.
	return PhysicsScene
		&& PhysicsScene->Spatial.OverlapAny(
			*FCollisionGeometry::Make(Shape), FTransform(Rot, Pos), FPhysicsScene::MakeFilter(Channel, Params, Responses), true);
}
bool UWorld::OverlapAnyTestByChannel(const FVector& Pos, const FQuat& Rot, ECollisionChannel Channel, const FCollisionShape& Shape,
	const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses) const
{
	// With false as the last argument, an overlap that does not block counts as well.
	return PhysicsScene
		&& PhysicsScene->Spatial.OverlapAny(
			*FCollisionGeometry::Make(Shape), FTransform(Rot, Pos), FPhysicsScene::MakeFilter(Channel, Params, Responses), false);
}
bool UWorld::OverlapMultiByChannel(TArray<FOverlapResult>& OutOverlaps, const FVector& Pos, const FQuat& Rot, ECollisionChannel Channel,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses) const
{
	// Cleared before the scene is tested, so that the array is empty when the function returns
	// false for want of a scene.
	OutOverlaps.Reset();
	return PhysicsScene
		&& PhysicsScene->OverlapMulti(
			OutOverlaps, *FCollisionGeometry::Make(Shape), FTransform(Rot, Pos), FPhysicsScene::MakeFilter(Channel, Params, Responses));
}

// ---------------------------------------------------------------------------------------------------------------------
// By object type

bool UWorld::LineTraceSingleByObjectType(
	FHitResult& OutHit, const FVector& Start, const FVector& End, const FCollisionObjectQueryParams& Objects, const FCollisionQueryParams& Params) const
{
	// As with the channels, a line trace is a sweep of the shape Line, and SweepSingleByObjectType
	// resets OutHit.
	return SweepSingleByObjectType(OutHit, Start, End, FQuat::Identity, Objects, Line, Params);
}
bool UWorld::LineTraceMultiByObjectType(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, const FCollisionObjectQueryParams& Objects,
	const FCollisionQueryParams& Params) const
{
	return SweepMultiByObjectType(OutHits, Start, End, FQuat::Identity, Objects, Line, Params);
}
bool UWorld::SweepSingleByObjectType(FHitResult& OutHit, const FVector& Start, const FVector& End, const FQuat& Rot, const FCollisionObjectQueryParams& Objects,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params) const
{
	OutHit = FHitResult(Start, End);
	// The filter is made from the object types and Params alone. No response container takes part,
	// unlike in the queries by channel.
	return PhysicsScene && PhysicsScene->TraceSingle(OutHit, Start, End, Rot, Shape, FPhysicsScene::MakeFilter(Objects, Params), Params);
}
bool UWorld::SweepMultiByObjectType(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, const FQuat& Rot,
	const FCollisionObjectQueryParams& Objects, const FCollisionShape& Shape, const FCollisionQueryParams& Params) const
{
	OutHits.Reset();
	return PhysicsScene && PhysicsScene->TraceMulti(OutHits, Start, End, Rot, Shape, FPhysicsScene::MakeFilter(Objects, Params), Params);
}
bool UWorld::OverlapMultiByObjectType(TArray<FOverlapResult>& OutOverlaps, const FVector& Pos, const FQuat& Rot, const FCollisionObjectQueryParams& Objects,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params) const
{
	OutOverlaps.Reset();
	// The shape becomes geometry for this call only, and its rotation and position go into the
	// transform without a scale.
	return PhysicsScene
		&& PhysicsScene->OverlapMulti(OutOverlaps, *FCollisionGeometry::Make(Shape), FTransform(Rot, Pos), FPhysicsScene::MakeFilter(Objects, Params));
}

// ---------------------------------------------------------------------------------------------------------------------
// By profile

bool UWorld::LineTraceSingleByProfile(
	FHitResult& OutHit, const FVector& Start, const FVector& End, FName ProfileName, const FCollisionQueryParams& Params) const
{
	// The profile is turned into a channel and responses, and the rest is left to the query by
	// channel. Query must stay alive through that call, because its responses are passed on from
	// it.
	const FProfileQuery Query(ProfileName);
	return LineTraceSingleByChannel(OutHit, Start, End, Query.Channel, Params, Query.Responses);
}
bool UWorld::LineTraceMultiByProfile(
	TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, FName ProfileName, const FCollisionQueryParams& Params) const
{
	const FProfileQuery Query(ProfileName);
	return LineTraceMultiByChannel(OutHits, Start, End, Query.Channel, Params, Query.Responses);
}
bool UWorld::SweepMultiByProfile(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, const FQuat& Rot, FName ProfileName,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params) const
{
	const FProfileQuery Query(ProfileName);
	// Rot and Shape come from the caller; the profile decides only what the sweep reacts to.
	return SweepMultiByChannel(OutHits, Start, End, Rot, Query.Channel, Shape, Params, Query.Responses);
}
bool UWorld::OverlapMultiByProfile(TArray<FOverlapResult>& OutOverlaps, const FVector& Pos, const FQuat& Rot, FName ProfileName, const FCollisionShape& Shape,
	const FCollisionQueryParams& Params) const
{
	const FProfileQuery Query(ProfileName);
	return OverlapMultiByChannel(OutOverlaps, Pos, Rot, Query.Channel, Shape, Params, Query.Responses);
}

// ---------------------------------------------------------------------------------------------------------------------
// With a component's own shape

bool UWorld::ComponentSweepMulti(TArray<FHitResult>& OutHits, UPrimitiveComponent* PrimComp, const FVector& Start, const FVector& End, const FQuat& Rot,
	const FComponentQueryParams& Params) const
{
	// Cleared before the early return, so a missing component, geometry or scene gives an empty
	// array together with false.
	OutHits.Reset();
	// The shared pointer keeps the geometry alive for the length of the sweep. It is null both for
	// a null component and for a component that has no geometry, so the one test below covers the
	// two cases and PrimComp can be used freely after it.
	const TSharedPtr<const FCollisionGeometry> Geometry = PrimComp ? PrimComp->GetCollisionGeometry() : nullptr;
	if (!PhysicsScene || !Geometry)
	{
		return false;
	}
	// Params is const and belongs to the caller, so the ignored component is added to a copy.
	FComponentQueryParams Query = Params;
	// The component's own body would otherwise be found by its own sweep. This has to happen
	// before MakeFilter, which reads Query.
	Query.AddIgnoredComponent(PrimComp);
	// The sweep behaves as the component itself would: it uses the component's object type as the
	// channel, and the component's own responses.
	const FSpatialFilter Filter = FPhysicsScene::MakeFilter(PrimComp->GetCollisionObjectType(), Query, PrimComp->GetCollisionResponseToChannels());
	// The transform is given in parts here, so the scale of the body is an argument of its own.
	return PhysicsScene->SweepMulti(OutHits, *Geometry, Start, End, Rot, PrimComp->GetBodyScale(), Filter, Query);
}

bool UWorld::ComponentOverlapMulti(TArray<FOverlapResult>& OutOverlaps, const UPrimitiveComponent* PrimComp, const FVector& Pos, const FQuat& Rot,
	const FComponentQueryParams& Params, const FCollisionObjectQueryParams& ObjectQueryParams) const
{
	// The null test guards the call of GetCollisionObjectType in the argument list, which would
	// run before the other function could test PrimComp. The component's object type serves as the
	// channel when ObjectQueryParams names no types.
	return PrimComp && ComponentOverlapMultiByChannel(OutOverlaps, PrimComp, Pos, Rot, PrimComp->GetCollisionObjectType(), Params, ObjectQueryParams);
}

bool UWorld::ComponentOverlapMultiByChannel(TArray<FOverlapResult>& OutOverlaps, const UPrimitiveComponent* PrimComp, const FVector& Pos, const FQuat& Rot,
	ECollisionChannel TraceChannel, const FComponentQueryParams& Params, const FCollisionObjectQueryParams& ObjectQueryParams) const
{
	// Emptied before the checks, so that a failed call does not leave the overlaps of an earlier
	// one.
	OutOverlaps.Reset();
	const TSharedPtr<const FCollisionGeometry> Geometry = PrimComp ? PrimComp->GetCollisionGeometry() : nullptr;
	if (!PhysicsScene || !Geometry)
	{
		return false;
	}
	FComponentQueryParams Query = Params;
	// Without this the component would overlap itself at or near its present place.
	Query.AddIgnoredComponent(PrimComp);
	// Valid object parameters take precedence: TraceChannel and the component's responses then
	// play no part. Otherwise the filter is built as in ComponentSweepMulti, but with the caller's
	// channel.
	const FSpatialFilter Filter = ObjectQueryParams.IsValid() ? FPhysicsScene::MakeFilter(ObjectQueryParams, Query)
															  : FPhysicsScene::MakeFilter(TraceChannel, Query, PrimComp->GetCollisionResponseToChannels());
	// Unlike the overlaps of a plain shape, this one puts the scale of the body into the
	// transform, because the component's geometry is passed on as it is.
	return PhysicsScene->OverlapMulti(OutOverlaps, *Geometry, FTransform(Rot, Pos, PrimComp->GetBodyScale()), Filter);
}

// ---------------------------------------------------------------------------------------------------------------------
// Asynchronous queries

static FPhysicsScene::FPending TraceQuestion(EAsyncTraceType Type, const FVector& Start, const FVector& End, const FQuat& Rot, const FCollisionShape& Shape,
	const FCollisionQueryParams& Params, const FTraceDelegate* Delegate, uint32 UserData)
{
	// Fills in what does not depend on the kind of filter. The caller has to add the channel and
	// the responses before it hands the question to Ask.
	FPhysicsScene::FPending Question;
	Question.Params = Params;
	Question.Trace.TraceType = Type;
	Question.Trace.Start = Start;
	Question.Trace.End = End;
	Question.Trace.Rot = Rot;
	Question.Trace.CollisionShape = Shape;
	Question.Trace.UserData = UserData;
	// The delegate is optional. Without one, the answer can still be fetched with QueryTraceData
	// by the handle.
	if (Delegate)
	{
		Question.TraceDelegate = *Delegate;
	}
	return Question;
}

static FPhysicsScene::FPending OverlapQuestion(
	const FVector& Pos, const FQuat& Rot, const FCollisionShape& Shape, const FCollisionQueryParams& Params, const FOverlapDelegate* Delegate, uint32 UserData)
{
	FPhysicsScene::FPending Question;
	// One pending type serves traces and overlaps. This flag tells which half of it is in use, and
	// QueryTraceData relies on it to refuse an overlap.
	Question.bOverlap = true;
	Question.Params = Params;
	Question.Overlap.Pos = Pos;
	Question.Overlap.Rot = Rot;
	Question.Overlap.CollisionShape = Shape;
	Question.Overlap.UserData = UserData;
	if (Delegate)
	{
		Question.OverlapDelegate = *Delegate;
	}
	return Question;
}

FTraceHandle UWorld::AsyncLineTraceByChannel(EAsyncTraceType Type, const FVector& Start, const FVector& End, ECollisionChannel Channel,
	const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses, const FTraceDelegate* Delegate, uint32 UserData)
{
	return AsyncSweepByChannel(Type, Start, End, FQuat::Identity, Channel, Line, Params, Responses, Delegate, UserData);
}
FTraceHandle UWorld::AsyncSweepByChannel(EAsyncTraceType Type, const FVector& Start, const FVector& End, const FQuat& Rot, ECollisionChannel Channel,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses, const FTraceDelegate* Delegate,
	uint32 UserData)
{
	// The question carries its own shape, parameters and responses, since it is answered apart
	// from this call.
	FPhysicsScene::FPending Question = TraceQuestion(Type, Start, End, Rot, Shape, Params, Delegate, UserData);
	Question.Trace.TraceChannel = Channel;
	Question.Responses = Responses;
	// GetPhysicsScene makes the scene if need be, so there is no null test here. The question is
	// moved and must not be used after this line.
	return GetPhysicsScene()->Ask(MoveTemp(Question));
}
FTraceHandle UWorld::AsyncOverlapByChannel(const FVector& Pos, const FQuat& Rot, ECollisionChannel Channel, const FCollisionShape& Shape,
	const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses, const FOverlapDelegate* Delegate, uint32 UserData)
{
	FPhysicsScene::FPending Question = OverlapQuestion(Pos, Rot, Shape, Params, Delegate, UserData);
	Question.Overlap.TraceChannel = Channel;
	Question.Responses = Responses;
	return GetPhysicsScene()->Ask(MoveTemp(Question));
}

// The caller says whether the handle belongs to an overlap or a trace, and the scene looks it up
// accordingly.
bool UWorld::IsTraceHandleValid(const FTraceHandle& Handle, bool bOverlapTrace) const { return PhysicsScene && PhysicsScene->IsKnown(Handle, bOverlapTrace); }

bool UWorld::QueryTraceData(const FTraceHandle& Handle, FTraceDatum& OutData) const
{
	// The pointer leads into the scene's own storage, so the datum is copied out below and the
	// pointer is not kept.
	const FPhysicsScene::FPending* Answer = PhysicsScene ? PhysicsScene->FindAnswer(Handle) : nullptr;
	// An overlap has no trace datum to give, so its handle fails here just as one without an
	// answer does. OutData is left as it was in both cases.
	if (!Answer || Answer->bOverlap)
	{
		return false;
	}
	OutData = Answer->Trace;
	return true;
}

void UWorld::FinishAsyncTrace()
{
	// A world without a scene has been asked nothing, so none is made just to finish.
	if (PhysicsScene)
	{
		PhysicsScene->FinishQuestions();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Free locations for actors

bool UWorld::EncroachingBlockingGeometry(const AActor* TestActor, FVector TestLocation, FRotator TestRotation, FVector* ProposedAdjustment)
{
	// Null for a missing actor, and also for one whose root is not a primitive component. Neither
	// has a shape that could be stuck.
	const UPrimitiveComponent* const Root = TestActor ? Cast<UPrimitiveComponent>(TestActor->GetRootComponent()) : nullptr;
	// Stays zero when there is no root to search with, so the caller never reads an unset
	// adjustment.
	FVector Push = FVector::ZeroVector;
	// The search works with the root's shape at the given rotation, not at the actor's present
	// one.
	const bool bIsStuck = Root && FFreePlaceSearch(*this, *Root, TestRotation.Quaternion()).FindPush(TestLocation, Push);
	// The pointer may be null if only the answer is wanted. Otherwise it is written even when
	// nothing blocks.
	if (ProposedAdjustment)
	{
		*ProposedAdjustment = Push;
	}
	return bIsStuck;
}

// PlaceLocation goes in as the wish and comes out as the spot that the search found. The actor
// itself is const and is not moved.
bool UWorld::FindTeleportSpot(const AActor* TestActor, FVector& PlaceLocation, FRotator PlaceRotation)
{
	const UPrimitiveComponent* const Root = TestActor ? Cast<UPrimitiveComponent>(TestActor->GetRootComponent()) : nullptr;
	if (!Root)
	{
		// Without a primitive root nothing can be in the way, so the wished location stands
		// unchanged.
		return true;
	}
	const FFreePlaceSearch Search(*this, *Root, PlaceRotation.Quaternion());
	// The order matters: FindGround is tried only after PushFree has failed, so a push out of the
	// obstacle is preferred to a search for ground.
	return Search.PushFree(PlaceLocation) || Search.FindGround(PlaceLocation);
}
