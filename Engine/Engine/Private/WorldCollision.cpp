// A world's questions about space.

#include "Components/PrimitiveComponent.h"
#include "Engine/CollisionProfile.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "Physics/PhysicsScene.h"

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
	/** A profile as channel and responses; an unknown one finds nothing. */
	struct FProfileQuery
	{
		ECollisionChannel Channel = ECC_MAX;
		FCollisionResponseParams Responses;

		explicit FProfileQuery(FName ProfileName) { UCollisionProfile::GetChannelAndResponseParams(ProfileName, Channel, Responses); }
	};

	const FCollisionShape Line;
}

// ---------------------------------------------------------------------------------------------------------------------
// By channel

bool UWorld::LineTraceTestByChannel(
	const FVector& Start, const FVector& End, ECollisionChannel Channel, const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses) const
{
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
	return PhysicsScene && PhysicsScene->TraceTest(Start, End, Rot, Shape, FPhysicsScene::MakeFilter(Channel, Params, Responses));
}
bool UWorld::SweepSingleByChannel(FHitResult& OutHit, const FVector& Start, const FVector& End, const FQuat& Rot, ECollisionChannel Channel,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses) const
{
	OutHit = FHitResult(Start, End);
	return PhysicsScene && PhysicsScene->TraceSingle(OutHit, Start, End, Rot, Shape, FPhysicsScene::MakeFilter(Channel, Params, Responses), Params);
}
bool UWorld::SweepMultiByChannel(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, const FQuat& Rot, ECollisionChannel Channel,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses) const
{
	OutHits.Reset();
	return PhysicsScene && PhysicsScene->TraceMulti(OutHits, Start, End, Rot, Shape, FPhysicsScene::MakeFilter(Channel, Params, Responses), Params);
}
bool UWorld::OverlapBlockingTestByChannel(const FVector& Pos, const FQuat& Rot, ECollisionChannel Channel, const FCollisionShape& Shape,
	const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses) const
{
	return PhysicsScene
		&& PhysicsScene->Spatial.OverlapAny(
			*FCollisionGeometry::Make(Shape), FTransform(Rot, Pos), FPhysicsScene::MakeFilter(Channel, Params, Responses), true);
}
bool UWorld::OverlapAnyTestByChannel(const FVector& Pos, const FQuat& Rot, ECollisionChannel Channel, const FCollisionShape& Shape,
	const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses) const
{
	return PhysicsScene
		&& PhysicsScene->Spatial.OverlapAny(
			*FCollisionGeometry::Make(Shape), FTransform(Rot, Pos), FPhysicsScene::MakeFilter(Channel, Params, Responses), false);
}
bool UWorld::OverlapMultiByChannel(TArray<FOverlapResult>& OutOverlaps, const FVector& Pos, const FQuat& Rot, ECollisionChannel Channel,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses) const
{
	OutOverlaps.Reset();
	return PhysicsScene
		&& PhysicsScene->OverlapMulti(
			OutOverlaps, *FCollisionGeometry::Make(Shape), FTransform(Rot, Pos), FPhysicsScene::MakeFilter(Channel, Params, Responses));
}

// ---------------------------------------------------------------------------------------------------------------------
// By object type

bool UWorld::LineTraceTestByObjectType(
	const FVector& Start, const FVector& End, const FCollisionObjectQueryParams& Objects, const FCollisionQueryParams& Params) const
{
	return SweepTestByObjectType(Start, End, FQuat::Identity, Objects, Line, Params);
}
bool UWorld::LineTraceSingleByObjectType(
	FHitResult& OutHit, const FVector& Start, const FVector& End, const FCollisionObjectQueryParams& Objects, const FCollisionQueryParams& Params) const
{
	return SweepSingleByObjectType(OutHit, Start, End, FQuat::Identity, Objects, Line, Params);
}
bool UWorld::LineTraceMultiByObjectType(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, const FCollisionObjectQueryParams& Objects,
	const FCollisionQueryParams& Params) const
{
	return SweepMultiByObjectType(OutHits, Start, End, FQuat::Identity, Objects, Line, Params);
}
bool UWorld::SweepTestByObjectType(const FVector& Start, const FVector& End, const FQuat& Rot, const FCollisionObjectQueryParams& Objects,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params) const
{
	return PhysicsScene && PhysicsScene->TraceTest(Start, End, Rot, Shape, FPhysicsScene::MakeFilter(Objects, Params));
}
bool UWorld::SweepSingleByObjectType(FHitResult& OutHit, const FVector& Start, const FVector& End, const FQuat& Rot, const FCollisionObjectQueryParams& Objects,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params) const
{
	OutHit = FHitResult(Start, End);
	return PhysicsScene && PhysicsScene->TraceSingle(OutHit, Start, End, Rot, Shape, FPhysicsScene::MakeFilter(Objects, Params), Params);
}
bool UWorld::SweepMultiByObjectType(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, const FQuat& Rot,
	const FCollisionObjectQueryParams& Objects, const FCollisionShape& Shape, const FCollisionQueryParams& Params) const
{
	OutHits.Reset();
	return PhysicsScene && PhysicsScene->TraceMulti(OutHits, Start, End, Rot, Shape, FPhysicsScene::MakeFilter(Objects, Params), Params);
}
bool UWorld::OverlapAnyTestByObjectType(
	const FVector& Pos, const FQuat& Rot, const FCollisionObjectQueryParams& Objects, const FCollisionShape& Shape, const FCollisionQueryParams& Params) const
{
	return PhysicsScene
		&& PhysicsScene->Spatial.OverlapAny(*FCollisionGeometry::Make(Shape), FTransform(Rot, Pos), FPhysicsScene::MakeFilter(Objects, Params), false);
}
bool UWorld::OverlapMultiByObjectType(TArray<FOverlapResult>& OutOverlaps, const FVector& Pos, const FQuat& Rot, const FCollisionObjectQueryParams& Objects,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params) const
{
	OutOverlaps.Reset();
	return PhysicsScene
		&& PhysicsScene->OverlapMulti(OutOverlaps, *FCollisionGeometry::Make(Shape), FTransform(Rot, Pos), FPhysicsScene::MakeFilter(Objects, Params));
}

// ---------------------------------------------------------------------------------------------------------------------
// By profile

bool UWorld::LineTraceTestByProfile(const FVector& Start, const FVector& End, FName ProfileName, const FCollisionQueryParams& Params) const
{
	const FProfileQuery Query(ProfileName);
	return LineTraceTestByChannel(Start, End, Query.Channel, Params, Query.Responses);
}
bool UWorld::LineTraceSingleByProfile(
	FHitResult& OutHit, const FVector& Start, const FVector& End, FName ProfileName, const FCollisionQueryParams& Params) const
{
	const FProfileQuery Query(ProfileName);
	return LineTraceSingleByChannel(OutHit, Start, End, Query.Channel, Params, Query.Responses);
}
bool UWorld::LineTraceMultiByProfile(
	TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, FName ProfileName, const FCollisionQueryParams& Params) const
{
	const FProfileQuery Query(ProfileName);
	return LineTraceMultiByChannel(OutHits, Start, End, Query.Channel, Params, Query.Responses);
}
bool UWorld::SweepTestByProfile(
	const FVector& Start, const FVector& End, const FQuat& Rot, FName ProfileName, const FCollisionShape& Shape, const FCollisionQueryParams& Params) const
{
	const FProfileQuery Query(ProfileName);
	return SweepTestByChannel(Start, End, Rot, Query.Channel, Shape, Params, Query.Responses);
}
bool UWorld::SweepSingleByProfile(FHitResult& OutHit, const FVector& Start, const FVector& End, const FQuat& Rot, FName ProfileName,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params) const
{
	const FProfileQuery Query(ProfileName);
	return SweepSingleByChannel(OutHit, Start, End, Rot, Query.Channel, Shape, Params, Query.Responses);
}
bool UWorld::SweepMultiByProfile(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, const FQuat& Rot, FName ProfileName,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params) const
{
	const FProfileQuery Query(ProfileName);
	return SweepMultiByChannel(OutHits, Start, End, Rot, Query.Channel, Shape, Params, Query.Responses);
}
bool UWorld::OverlapBlockingTestByProfile(
	const FVector& Pos, const FQuat& Rot, FName ProfileName, const FCollisionShape& Shape, const FCollisionQueryParams& Params) const
{
	const FProfileQuery Query(ProfileName);
	return OverlapBlockingTestByChannel(Pos, Rot, Query.Channel, Shape, Params, Query.Responses);
}
bool UWorld::OverlapAnyTestByProfile(
	const FVector& Pos, const FQuat& Rot, FName ProfileName, const FCollisionShape& Shape, const FCollisionQueryParams& Params) const
{
	const FProfileQuery Query(ProfileName);
	return OverlapAnyTestByChannel(Pos, Rot, Query.Channel, Shape, Params, Query.Responses);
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
	OutHits.Reset();
	const TSharedPtr<const FCollisionGeometry> Geometry = PrimComp ? PrimComp->GetCollisionGeometry() : nullptr;
	if (!PhysicsScene || !Geometry)
	{
		return false;
	}
	FComponentQueryParams Query = Params;
	Query.AddIgnoredComponent(PrimComp);
	const FSpatialFilter Filter = FPhysicsScene::MakeFilter(PrimComp->GetCollisionObjectType(), Query, PrimComp->GetCollisionResponseToChannels());
	return PhysicsScene->SweepMulti(OutHits, *Geometry, Start, End, Rot, PrimComp->GetBodyScale(), Filter, Query);
}

bool UWorld::ComponentOverlapMulti(TArray<FOverlapResult>& OutOverlaps, const UPrimitiveComponent* PrimComp, const FVector& Pos, const FQuat& Rot,
	const FComponentQueryParams& Params, const FCollisionObjectQueryParams& ObjectQueryParams) const
{
	return PrimComp && ComponentOverlapMultiByChannel(OutOverlaps, PrimComp, Pos, Rot, PrimComp->GetCollisionObjectType(), Params, ObjectQueryParams);
}

bool UWorld::ComponentOverlapMultiByChannel(TArray<FOverlapResult>& OutOverlaps, const UPrimitiveComponent* PrimComp, const FVector& Pos, const FQuat& Rot,
	ECollisionChannel TraceChannel, const FComponentQueryParams& Params, const FCollisionObjectQueryParams& ObjectQueryParams) const
{
	OutOverlaps.Reset();
	const TSharedPtr<const FCollisionGeometry> Geometry = PrimComp ? PrimComp->GetCollisionGeometry() : nullptr;
	if (!PhysicsScene || !Geometry)
	{
		return false;
	}
	FComponentQueryParams Query = Params;
	Query.AddIgnoredComponent(PrimComp);
	const FSpatialFilter Filter = ObjectQueryParams.IsValid() ? FPhysicsScene::MakeFilter(ObjectQueryParams, Query)
															  : FPhysicsScene::MakeFilter(TraceChannel, Query, PrimComp->GetCollisionResponseToChannels());
	return PhysicsScene->OverlapMulti(OutOverlaps, *Geometry, FTransform(Rot, Pos, PrimComp->GetBodyScale()), Filter);
}

// ---------------------------------------------------------------------------------------------------------------------
// Later answers

static FPhysicsScene::FPending TraceQuestion(EAsyncTraceType Type, const FVector& Start, const FVector& End, const FQuat& Rot, const FCollisionShape& Shape,
	const FCollisionQueryParams& Params, const FTraceDelegate* Delegate, uint32 UserData)
{
	FPhysicsScene::FPending Question;
	Question.Params = Params;
	Question.Trace.TraceType = Type;
	Question.Trace.Start = Start;
	Question.Trace.End = End;
	Question.Trace.Rot = Rot;
	Question.Trace.CollisionShape = Shape;
	Question.Trace.UserData = UserData;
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
FTraceHandle UWorld::AsyncLineTraceByObjectType(EAsyncTraceType Type, const FVector& Start, const FVector& End, const FCollisionObjectQueryParams& Objects,
	const FCollisionQueryParams& Params, const FTraceDelegate* Delegate, uint32 UserData)
{
	return AsyncSweepByObjectType(Type, Start, End, FQuat::Identity, Objects, Line, Params, Delegate, UserData);
}
FTraceHandle UWorld::AsyncLineTraceByProfile(EAsyncTraceType Type, const FVector& Start, const FVector& End, FName ProfileName,
	const FCollisionQueryParams& Params, const FTraceDelegate* Delegate, uint32 UserData)
{
	return AsyncSweepByProfile(Type, Start, End, FQuat::Identity, ProfileName, Line, Params, Delegate, UserData);
}
FTraceHandle UWorld::AsyncSweepByChannel(EAsyncTraceType Type, const FVector& Start, const FVector& End, const FQuat& Rot, ECollisionChannel Channel,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses, const FTraceDelegate* Delegate,
	uint32 UserData)
{
	FPhysicsScene::FPending Question = TraceQuestion(Type, Start, End, Rot, Shape, Params, Delegate, UserData);
	Question.Trace.TraceChannel = Channel;
	Question.Responses = Responses;
	return GetPhysicsScene()->Ask(MoveTemp(Question));
}
FTraceHandle UWorld::AsyncSweepByObjectType(EAsyncTraceType Type, const FVector& Start, const FVector& End, const FQuat& Rot,
	const FCollisionObjectQueryParams& Objects, const FCollisionShape& Shape, const FCollisionQueryParams& Params, const FTraceDelegate* Delegate,
	uint32 UserData)
{
	FPhysicsScene::FPending Question = TraceQuestion(Type, Start, End, Rot, Shape, Params, Delegate, UserData);
	Question.Objects = Objects;
	return GetPhysicsScene()->Ask(MoveTemp(Question));
}
FTraceHandle UWorld::AsyncSweepByProfile(EAsyncTraceType Type, const FVector& Start, const FVector& End, const FQuat& Rot, FName ProfileName,
	const FCollisionShape& Shape, const FCollisionQueryParams& Params, const FTraceDelegate* Delegate, uint32 UserData)
{
	const FProfileQuery Query(ProfileName);
	return AsyncSweepByChannel(Type, Start, End, Rot, Query.Channel, Shape, Params, Query.Responses, Delegate, UserData);
}
FTraceHandle UWorld::AsyncOverlapByChannel(const FVector& Pos, const FQuat& Rot, ECollisionChannel Channel, const FCollisionShape& Shape,
	const FCollisionQueryParams& Params, const FCollisionResponseParams& Responses, const FOverlapDelegate* Delegate, uint32 UserData)
{
	FPhysicsScene::FPending Question = OverlapQuestion(Pos, Rot, Shape, Params, Delegate, UserData);
	Question.Overlap.TraceChannel = Channel;
	Question.Responses = Responses;
	return GetPhysicsScene()->Ask(MoveTemp(Question));
}
FTraceHandle UWorld::AsyncOverlapByObjectType(const FVector& Pos, const FQuat& Rot, const FCollisionObjectQueryParams& Objects, const FCollisionShape& Shape,
	const FCollisionQueryParams& Params, const FOverlapDelegate* Delegate, uint32 UserData)
{
	FPhysicsScene::FPending Question = OverlapQuestion(Pos, Rot, Shape, Params, Delegate, UserData);
	Question.Objects = Objects;
	return GetPhysicsScene()->Ask(MoveTemp(Question));
}
FTraceHandle UWorld::AsyncOverlapByProfile(const FVector& Pos, const FQuat& Rot, FName ProfileName, const FCollisionShape& Shape,
	const FCollisionQueryParams& Params, const FOverlapDelegate* Delegate, uint32 UserData)
{
	const FProfileQuery Query(ProfileName);
	return AsyncOverlapByChannel(Pos, Rot, Query.Channel, Shape, Params, Query.Responses, Delegate, UserData);
}

bool UWorld::IsTraceHandleValid(const FTraceHandle& Handle, bool bOverlapTrace) const { return PhysicsScene && PhysicsScene->IsKnown(Handle, bOverlapTrace); }

bool UWorld::QueryTraceData(const FTraceHandle& Handle, FTraceDatum& OutData) const
{
	const FPhysicsScene::FPending* Answer = PhysicsScene ? PhysicsScene->FindAnswer(Handle) : nullptr;
	if (!Answer || Answer->bOverlap)
	{
		return false;
	}
	OutData = Answer->Trace;
	return true;
}

bool UWorld::QueryOverlapData(const FTraceHandle& Handle, FOverlapDatum& OutData) const
{
	const FPhysicsScene::FPending* Answer = PhysicsScene ? PhysicsScene->FindAnswer(Handle) : nullptr;
	if (!Answer || !Answer->bOverlap)
	{
		return false;
	}
	OutData = Answer->Overlap;
	return true;
}

void UWorld::FinishAsyncTrace()
{
	if (PhysicsScene)
	{
		PhysicsScene->FinishQuestions();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Room for an actor

bool UWorld::EncroachingBlockingGeometry(const AActor* TestActor, FVector TestLocation, FRotator TestRotation, FVector* ProposedAdjustment)
{
	const UPrimitiveComponent* Root = TestActor ? Cast<UPrimitiveComponent>(TestActor->GetRootComponent()) : nullptr;
	if (ProposedAdjustment)
	{
		*ProposedAdjustment = FVector::ZeroVector;
	}
	const TSharedPtr<const FCollisionGeometry> Geometry = Root && Root->IsQueryCollisionEnabled() ? Root->GetCollisionGeometry() : nullptr;
	if (!PhysicsScene || !Geometry)
	{
		return false;
	}
	const FCollisionQueryParams Params(SCENE_QUERY_STAT(EncroachingBlockingGeometry), false, TestActor);
	FSpatialFilter Filter = FPhysicsScene::MakeFilter(Root->GetCollisionObjectType(), Params, Root->GetCollisionResponseToChannels());
	Filter.bIgnoreOverlaps = true;

	TArray<FSpatialOverlap> Overlaps;
	bool bStuck = false;
	const FQuat Rotation = TestRotation.Quaternion();
	PhysicsScene->Spatial.OverlapMulti(Overlaps, *Geometry, FTransform(Rotation, TestLocation, Root->GetBodyScale()), Filter);
	for (const FSpatialOverlap& Overlap : Overlaps)
	{
		FSpatialHit Hit;
		if (PhysicsScene->Spatial.SweepBody(Overlap.Body, Hit, *Geometry, TestLocation, TestLocation, Rotation, Root->GetBodyScale()) && Hit.bStartPenetrating)
		{
			bStuck = true;
			if (ProposedAdjustment)
			{
				// Only as far as the earlier pushes did not go already.
				const double Done = FMath::Max(*ProposedAdjustment | Hit.Normal, 0.0);
				*ProposedAdjustment += Hit.Normal * FMath::Max(Hit.PenetrationDepth + 0.125 - Done, 0.0);
			}
		}
	}
	return bStuck;
}

/**
 * Looks for room on circles around a crowded location, where the pushes out of one actor lead into the next one.
 *
 * Only what a straight line reaches counts, so that nobody gets behind a wall.
 */
static bool FindSpotAround(UWorld& World, const AActor& TestActor, FVector& PlaceLocation, const FRotator& PlaceRotation)
{
	constexpr int32 NumCircles = 4, NumDirections = 8;
	// The actor may be a default object, which has no registered components.
	const FVector Extent = TestActor.GetRootComponent()->CalcBounds(FTransform::Identity).BoxExtent;
	const double Distance = 2.0 * FMath::Max(Extent.X, Extent.Y) + 1.0;
	for (int32 Spot = 0; Spot < NumCircles * NumDirections; ++Spot)
	{
		const FVector Direction = FRotator(0.0, 360.0 * Spot / NumDirections, 0.0).Vector();
		const FVector Place = PlaceLocation + Direction * Distance * (1 + Spot / NumDirections);
		FHitResult Hit;
		if (!World.EncroachingBlockingGeometry(&TestActor, Place, PlaceRotation)
			&& !World.LineTraceSingleByObjectType(Hit, PlaceLocation, Place, FCollisionObjectQueryParams(ECC_WorldStatic)))
		{
			PlaceLocation = Place;
			return true;
		}
	}
	return false;
}

bool UWorld::FindTeleportSpot(const AActor* TestActor, FVector& PlaceLocation, FRotator PlaceRotation)
{
	constexpr int32 MaxPushes = 8;
	FVector Place = PlaceLocation, Push;
	for (int32 Try = 0; Try < MaxPushes; ++Try)
	{
		if (!EncroachingBlockingGeometry(TestActor, Place, PlaceRotation, &Push))
		{
			PlaceLocation = Place;
			return true;
		}
		Place += Push;
	}
	return FindSpotAround(*this, *TestActor, PlaceLocation, PlaceRotation);
}
