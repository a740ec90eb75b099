/*
 * Leads the pawn of an AI controller along a navigation path, one request at a time. RequestMove
 * stores the request and its path and turns the tick on. Each tick then checks for a lost pawn,
 * arrival, blocking and an outdated path, in this order, before it steers towards NextPoint. Every
 * move that was started ends in OnPathFinished, which resets the state and tells the listeners.
 */
#include "Navigation/PathFollowingComponent.h"

#include "AIController.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PawnMovementComponent.h"
#include "Navigation/CrowdFollowingComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(CrowdFollowingComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(PathFollowingComponent)

UPathFollowingComponent::UPathFollowingComponent()
{
	PrimaryComponentTick.bCanEverTick = true;
	PrimaryComponentTick.bStartWithTickEnabled = false; // It ticks only while it moves the pawn.
	PrimaryComponentTick.TickGroup = TG_PrePhysics;
	bAutoActivate = true;
}

AAIController* UPathFollowingComponent::GetController() const { return Cast<AAIController>(GetOwner()); }

UNavMovementComponent* UPathFollowingComponent::GetMovement() const
{
	const AAIController* const Controller = GetController();
	return Controller && Controller->GetPawn() ? Controller->GetPawn()->GetMovementComponent() : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Requests

FAIRequestID UPathFollowingComponent::RequestMove(const FAIMoveRequest& RequestData, FNavPathSharedPtr InPath)
{
	// GetMovement returns null without a controller or pawn, so GetController can be dereferenced
	// below. bIsReplacing turns away requests that listeners make while the old move is being
	// aborted; they would be overwritten by this one.
	if (!InPath || !InPath->IsValid() || !GetMovement() || bIsReplacing)
	{
		return FAIRequestID::InvalidRequest;
	}
	if (Status != EPathFollowingStatus::Idle)
	{
		const TGuardValue<bool> Guard(bIsReplacing, true);
		OnPathFinished(EPathFollowingResult::Aborted);
	}
	Request = RequestData;
	Path = InPath;
	// Point 0 is where the path starts, so the pawn heads for point 1. A path with a single point
	// uses index 0.
	NextPoint = FMath::Min(1, Path->GetPathPoints().Num() - 1);
	CurrentRequestId = MakeRequestId();
	Status = EPathFollowingStatus::Moving;
	// Blocking is measured from here, so time lost in an earlier move does not count against this
	// one.
	PlaceOfProgress = GetController()->GetNavAgentLocation();
	TimeWithoutProgress = 0.f;
	SetComponentTickEnabled(true);
	return CurrentRequestId;
}

FAIRequestID UPathFollowingComponent::MakeRequestId()
{
	// Keeps the IDs positive and avoids an overflow: 7 is followed by 8, and MAX_int32 by 1.
	LastRequestId = LastRequestId % MAX_int32 + 1;
	return LastRequestId;
}

FAIRequestID UPathFollowingComponent::FinishAtOnce()
{
	// No move is started and a running one is left alone. Listeners hear of the new ID before the
	// caller receives it.
	const FAIRequestID Finished = MakeRequestId();
	OnRequestFinished.Broadcast(Finished, EPathFollowingResult::Success);
	return Finished;
}

void UPathFollowingComponent::AbortMove(const UObject& Instigator, FAIRequestID RequestID)
{
	// An ID from an earlier request is ignored, so that its owner cannot stop a newer move.
	if (Status != EPathFollowingStatus::Idle && (RequestID == FAIRequestID::CurrentRequest || RequestID == CurrentRequestId))
	{
		OnPathFinished(EPathFollowingResult::Aborted);
	}
}

void UPathFollowingComponent::OnPathFinished(const FPathFollowingResult& Result)
{
	// The ID is saved and everything is reset before the broadcast, because a listener may start
	// the next move at once. It has to find the component idle, and nothing after the broadcast
	// may touch the new state.
	const FAIRequestID Finished = CurrentRequestId;
	CurrentRequestId = FAIRequestID::InvalidRequest;
	Status = EPathFollowingStatus::Idle;
	Path = nullptr;
	SetComponentTickEnabled(false);
	OnRequestFinished.Broadcast(Finished, Result);
}

void UPathFollowingComponent::UpdateCachedComponents()
{
	if (Path)
	{
		// A path that is no longer up to date makes KeepPathUpToDate search for a new one in the
		// next tick.
		Path->Invalidate();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Following

bool UPathFollowingComponent::HasReachedDestination(const FVector& Destination, double Distance, double HalfHeight) const
{
	const FVector Offset = Destination - GetController()->GetNavAgentLocation();
	// Horizontal distance and height are compared separately, so the goal area is an upright
	// cylinder around the destination.
	return Offset.SizeSquared2D() <= FMath::Square(Distance) && FMath::Abs(Offset.Z) <= HalfHeight;
}

bool UPathFollowingComponent::HasReached(const FAIMoveRequest& MoveRequest) const
{
	const AAIController* const Controller = GetController();
	const APawn* const Pawn = Controller ? Controller->GetPawn() : nullptr;
	if (!Pawn || !MoveRequest.IsValid())
	{
		return false;
	}
	float AgentRadius = 0.f;
	float AgentHalfHeight = 0.f;
	Pawn->GetSimpleCollisionCylinder(AgentRadius, AgentHalfHeight);
	// With an acceptance radius of 50, an agent radius of 34 and a goal radius of 40, the limit is
	// 124 if both radii are included and 50 if neither is. The half heights are added regardless
	// of these options.
	double Distance = MoveRequest.GetAcceptanceRadius() + (MoveRequest.IsReachTestIncludingAgentRadius() ? AgentRadius : 0.f);
	double HalfHeight = AgentHalfHeight;
	if (const AActor* const Goal = MoveRequest.GetGoalActor())
	{
		float GoalRadius = 0.f;
		float GoalHalfHeight = 0.f;
		Goal->GetSimpleCollisionCylinder(GoalRadius, GoalHalfHeight);
		Distance += MoveRequest.IsReachTestIncludingGoalRadius() ? GoalRadius : 0.f;
		HalfHeight += GoalHalfHeight;
	}
	return HasReachedDestination(MoveRequest.GetDestination(), Distance, HalfHeight);
}

void UPathFollowingComponent::TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction)
{
	Super::TickComponent(DeltaTime, TickType, ThisTickFunction);
	if (Status != EPathFollowingStatus::Moving)
	{
		return;
	}
	// This check comes first because the later ones dereference the controller and its movement.
	// Arrival is tested before blocking, so a pawn that stands at its goal succeeds.
	if (!GetMovement() || !Request.IsValid())
	{
		OnPathFinished(EPathFollowingResult::Invalid);
	}
	else if (HasReached(Request))
	{
		OnPathFinished(EPathFollowingResult::Success);
	}
	else if (IsBlocked(DeltaTime))
	{
		OnPathFinished(EPathFollowingResult::Blocked);
	}
	else if (!KeepPathUpToDate())
	{
		OnPathFinished(EPathFollowingResult::Invalid);
	}
	else
	{
		FollowPathSegment(DeltaTime);
	}
}

bool UPathFollowingComponent::IsBlocked(float DeltaTime)
{
	const FVector Place = GetController()->GetNavAgentLocation();
	TimeWithoutProgress += DeltaTime;
	// Progress is measured from the last noted place, not from the previous frame, so slow
	// movement counts too. With a distance of 10 and steps of 4, the third step reaches 12 and
	// restarts the clock.
	if (FVector::DistSquared(Place, PlaceOfProgress) > FMath::Square(BlockDetectionDistance))
	{
		PlaceOfProgress = Place;
		TimeWithoutProgress = 0.f;
	}
	return TimeWithoutProgress >= BlockDetectionTime;
}

bool UPathFollowingComponent::KeepPathUpToDate()
{
	// A partial path does not reach its goal. A new path is only worthwhile if the goal has moved since then.
	constexpr double MaxGoalDrift = 100.0;
	const bool bGoalHasMoved = Request.IsMoveToActorRequest()
		&& FVector::DistSquared(Path->GetGoalLocation(), Request.GetDestination()) > FMath::Square(MaxGoalDrift);
	const bool bIsUpToDate = Path->IsUpToDate();
	if (bIsUpToDate && !bGoalHasMoved)
	{
		return true;
	}
	const FNavPathSharedPtr NewPath = GetController()->FindPathForMoveRequest(Request);
	if (!NewPath || !NewPath->IsValid())
	{
		// If the old path is outdated as well, this returns false and the move ends as invalid.
		return bIsUpToDate; // there may be no ground below a goal that jumps or flies, so the old path is kept
	}
	Path = NewPath;
	// The new path has its own points, so the old index means nothing in it.
	NextPoint = FMath::Min(1, Path->GetPathPoints().Num() - 1);
	return true;
}

void UPathFollowingComponent::FollowPathSegment(float DeltaTime)
{
	UNavMovementComponent* const Movement = GetMovement();
	const TArray<FNavPathPoint>& Points = Path->GetPathPoints();
	const FVector Place = GetController()->GetNavAgentLocation();

	// A corner counts as reached when the pawn is near it or has passed it.
	const double CornerRadius = FMath::Max(Movement->GetMaxSpeed() * DeltaTime, 10.f);
	const auto HasPassed = [&](int32 Point)
	{
		const FVector ToPoint = Points[Point].Location - Place;
		// A negative dot product with the segment means that the corner lies behind the pawn. This
		// counts only within 100 units, so a pawn that was pushed far away does not skip corners.
		// For point 0 the segment is zero, and only the radius decides.
		const FVector Segment = Points[Point].Location - Points[FMath::Max(Point - 1, 0)].Location;
		return ToPoint.SizeSquared2D() <= FMath::Square(CornerRadius)
			|| (ToPoint.X * Segment.X + ToPoint.Y * Segment.Y < 0.0 && ToPoint.SizeSquared2D() < FMath::Square(100.0));
	};
	// Several close corners can be passed in one tick.
	while (NextPoint < Points.Num() && HasPassed(NextPoint))
	{
		++NextPoint;
	}
	if (NextPoint >= Points.Num())
	{
		// A partial path leads as near to the goal as possible, so its end counts as success. Any other path that ends too far away has met the edge of the
		// ground.
		OnPathFinished(EPathFollowingResult::Success);
		return;
	}
	FVector Direction = Points[NextPoint].Location - Place;
	if (Movement->IsMovingOnGround() || Movement->IsFalling())
	{
		// Height is removed before normalising, so that a slope or step does not weaken the
		// horizontal part. Other movement modes keep it to climb or dive.
		Direction.Z = 0.0;
	}
	Movement->RequestPathMove(Direction.GetSafeNormal());
}
