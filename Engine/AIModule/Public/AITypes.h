#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/ObjectMacros.h"
#include "UObject/WeakObjectPtr.h"
#include "AITypes.generated.h"

class AActor;
class UNavigationQueryFilter;

namespace FAISystem
{
	inline const FVector InvalidLocation = FVector(MAX_flt);

	inline bool IsValidLocation(const FVector& TestLocation) { return TestLocation != InvalidLocation && !TestLocation.ContainsNaN(); }
}

/** The source of a lock or an action. A later value has priority over an earlier one. */
namespace EAIRequestPriority
{
	enum Type : int
	{
		SoftScript,
		Logic,
		HardScript,
		Reaction,
		Ultimate,
		MAX,
	};
}

namespace EAIFocusPriority
{
	using Type = uint8;

	constexpr Type Default = 0;
	constexpr Type Move = 1;
	constexpr Type Gameplay = 2;
	constexpr Type LastFocusPriority = Gameplay;
}

namespace EPathFollowingStatus
{
	enum Type : int
	{
		Idle, // There is no request.
		Waiting, // The request waits for its path.
		Paused,
		Moving,
	};
}

/** How a move has ended. */
UENUM(BlueprintType)
namespace EPathFollowingResult
{
	enum Type : int
	{
		Success,
		Blocked, // The agent has made no progress for too long.
		OffPath,
		Aborted, // The move was stopped or replaced.
		Invalid, // The path was lost, or the goal actor was destroyed.
	};
}

/** What has become of a request to move. */
UENUM(BlueprintType)
namespace EPathFollowingRequestResult
{
	enum Type : int
	{
		Failed,
		AlreadyAtGoal,
		RequestSuccessful,
	};
}

/** Identifies one request of a controller. */
USTRUCT(BlueprintType)
struct FAIRequestID
{
	GENERATED_BODY()

	static const FAIRequestID CurrentRequest;
	static const FAIRequestID InvalidRequest;

	FAIRequestID(uint32 InRequestID = 0)
		: RequestID(int32(InRequestID))
	{}

	bool IsValid() const { return RequestID != 0; }
	uint32 GetID() const { return uint32(RequestID); }
	bool operator==(const FAIRequestID& Other) const { return RequestID == Other.RequestID; }

private:
	UPROPERTY()
	int32 RequestID;
};

struct FPathFollowingRequestResult
{
	FAIRequestID MoveId;
	EPathFollowingRequestResult::Type Code = EPathFollowingRequestResult::Failed;

	operator EPathFollowingRequestResult::Type() const { return Code; }
};

struct FPathFollowingResult
{
	EPathFollowingResult::Type Code = EPathFollowingResult::Invalid;

	FPathFollowingResult(EPathFollowingResult::Type InCode)
		: Code(InCode)
	{}
	bool IsSuccess() const { return Code == EPathFollowingResult::Success; }
};

/** Requests that a controller moves its pawn to an actor or to a location. */
struct AIMODULE_API FAIMoveRequest
{
	FAIMoveRequest() = default;
	explicit FAIMoveRequest(const AActor* InGoalActor) { SetGoalActor(InGoalActor); }
	explicit FAIMoveRequest(const FVector& InGoalLocation) { SetGoalLocation(InGoalLocation); }

	/** Without a filter, the controller's default one is used. */
	FAIMoveRequest& SetNavigationFilter(TSubclassOf<UNavigationQueryFilter> Filter);
	/** Without pathfinding, the pawn moves in a straight line. */
	FAIMoveRequest& SetUsePathfinding(bool bPathfinding);
	/** Whether to go to the closest point if the goal cannot be reached. */
	FAIMoveRequest& SetAllowPartialPath(bool bAllowPartial);
	FAIMoveRequest& SetProjectGoalLocation(bool bProject);
	FAIMoveRequest& SetCanStrafe(bool bStrafe);
	FAIMoveRequest& SetReachTestIncludesAgentRadius(bool bIncludeRadius);
	FAIMoveRequest& SetReachTestIncludesGoalRadius(bool bIncludeRadius);
	/** The goal counts as reached within this distance. */
	FAIMoveRequest& SetAcceptanceRadius(float Radius);
	void SetGoalActor(const AActor* InGoalActor);
	void SetGoalLocation(const FVector& InGoalLocation);

	bool IsMoveToActorRequest() const { return bMoveToActor; }
	AActor* GetGoalActor() const { return bMoveToActor ? GoalActor.Get() : nullptr; }
	FVector GetGoalLocation() const { return GoalLocation; }
	/** Returns where the goal is now. */
	FVector GetDestination() const;
	bool IsUsingPathfinding() const { return bUsePathfinding; }
	bool IsUsingPartialPaths() const { return bAllowPartialPath; }
	bool IsReachTestIncludingAgentRadius() const { return bReachTestIncludesAgentRadius; }
	bool IsReachTestIncludingGoalRadius() const { return bReachTestIncludesGoalRadius; }
	TSubclassOf<UNavigationQueryFilter> GetNavigationFilter() const { return FilterClass; }
	float GetAcceptanceRadius() const { return AcceptanceRadius; }
	/** Returns false if the goal actor was destroyed, or if the goal location is not set. */
	bool IsValid() const;

private:
	TWeakObjectPtr<AActor> GoalActor;
	FVector GoalLocation = FAISystem::InvalidLocation;
	TSubclassOf<UNavigationQueryFilter> FilterClass;
	float AcceptanceRadius = 5.f;
	bool bMoveToActor = false;
	bool bUsePathfinding = true;
	bool bAllowPartialPath = true;
	bool bProjectGoalOnNavigation = true;
	bool bReachTestIncludesAgentRadius = true;
	bool bReachTestIncludesGoalRadius = true;
	bool bCanStrafe = false;
};
