/*
 * Holds the settings of a move request and works out where it leads. The setters return the
 * request, so that calls can be chained. A goal is either an actor or a fixed location, and the
 * setter called last decides which.
 */
#include "AITypes.h"

#include "GameFramework/Pawn.h"
#include "NavFilters/NavigationQueryFilter.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AITypes)

// The lowest and the highest 32-bit value, 0 and 4,294,967,295, are reserved and must not be given
// to a real request.
const FAIRequestID FAIRequestID::InvalidRequest(0);
const FAIRequestID FAIRequestID::CurrentRequest(uint32(-1));

FAIMoveRequest& FAIMoveRequest::SetNavigationFilter(TSubclassOf<UNavigationQueryFilter> Filter)
{
	FilterClass = Filter;
	return *this;
}

FAIMoveRequest& FAIMoveRequest::SetUsePathfinding(bool bPathfinding)
{
	bUsePathfinding = bPathfinding;
	return *this;
}

FAIMoveRequest& FAIMoveRequest::SetAllowPartialPath(bool bAllowPartial)
{
	bAllowPartialPath = bAllowPartial;
	return *this;
}

FAIMoveRequest& FAIMoveRequest::SetProjectGoalLocation(bool bProject)
{
	bProjectGoalOnNavigation = bProject;
	return *this;
}

FAIMoveRequest& FAIMoveRequest::SetCanStrafe(bool bStrafe)
{
	bCanStrafe = bStrafe;
	return *this;
}

FAIMoveRequest& FAIMoveRequest::SetReachTestIncludesAgentRadius(bool bIncludeRadius)
{
	bReachTestIncludesAgentRadius = bIncludeRadius;
	return *this;
}

FAIMoveRequest& FAIMoveRequest::SetReachTestIncludesGoalRadius(bool bIncludeRadius)
{
	bReachTestIncludesGoalRadius = bIncludeRadius;
	return *this;
}

FAIMoveRequest& FAIMoveRequest::SetAcceptanceRadius(float Radius)
{
	AcceptanceRadius = Radius;
	return *this;
}

void FAIMoveRequest::SetGoalActor(const AActor* InGoalActor)
{
	GoalActor = const_cast<AActor*>(InGoalActor);
	bMoveToActor = true;
}

void FAIMoveRequest::SetGoalLocation(const FVector& InGoalLocation)
{
	GoalLocation = InGoalLocation;
	bMoveToActor = false;
}

FVector FAIMoveRequest::GetDestination() const
{
	const AActor* const Goal = GetGoalActor();
	if (const APawn* const Pawn = Cast<APawn>(Goal))
	{
		// A pawn is aimed at by its navigation location, which can differ from its actor location.
		return Pawn->GetNavAgentLocation();
	}
	return Goal ? Goal->GetActorLocation() : GoalLocation;
}

// The flag, not the pointer, chooses the test. If a goal actor is destroyed, the request becomes
// invalid instead of turning to the stored location.
bool FAIMoveRequest::IsValid() const { return bMoveToActor ? GoalActor.IsValid() : FAISystem::IsValidLocation(GoalLocation); }
