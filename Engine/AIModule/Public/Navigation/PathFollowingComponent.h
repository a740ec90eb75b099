#pragma once

#include "AITypes.h"
#include "Components/ActorComponent.h"
#include "NavigationData.h"
#include "PathFollowingComponent.generated.h"

class AAIController;
class UNavMovementComponent;

DECLARE_MULTICAST_DELEGATE_TwoParams(FRequestCompletedSignature, FAIRequestID /*RequestID*/, const FPathFollowingResult& /*Result*/);

/** Moves the pawn of its controller along a path. If the path becomes out of date or its goal moves away, finds a new one. */
UCLASS(config=Engine)
class AIMODULE_API UPathFollowingComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	UPathFollowingComponent();

	/** Called whenever a request ends. */
	FRequestCompletedSignature OnRequestFinished;

	/** The seconds without progress after which a move counts as blocked. */
	UPROPERTY(config)
	float BlockDetectionTime = 2.f;

	/** The distance that the pawn must cover in that time. */
	UPROPERTY(config)
	float BlockDetectionDistance = 10.f;

	/** Follows a path. The current move ends as aborted, and listeners cannot start another one while they are told of that. */
	virtual FAIRequestID RequestMove(const FAIMoveRequest& RequestData, FNavPathSharedPtr InPath);
	/** Completes a request whose goal is already reached. Returns the id of the request. */
	FAIRequestID FinishAtOnce();
	virtual void AbortMove(const UObject& Instigator, FAIRequestID RequestID = FAIRequestID::CurrentRequest);

	EPathFollowingStatus::Type GetStatus() const { return Status; }
	FNavPathSharedPtr GetPath() const { return Path; }
	/** Returns whether the pawn is as close to the goal as the request asks. */
	bool HasReached(const FAIMoveRequest& MoveRequest) const;

	/** Updates the agent's properties, which then count from the next path on. */
	virtual void UpdateCachedComponents();

	virtual void TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction) override;

protected:
	virtual void FollowPathSegment(float DeltaTime);
	virtual void OnPathFinished(const FPathFollowingResult& Result);

private:
	FAIRequestID MakeRequestId();
	AAIController* GetController() const;
	UNavMovementComponent* GetMovement() const;
	bool HasReachedDestination(const FVector& Destination, double Distance, double HalfHeight) const;
	bool IsBlocked(float DeltaTime);
	/** Finds a new path if the old one is out of date or the goal has moved away from its end. Returns false if there is none to follow. */
	bool KeepPathUpToDate();

	FAIMoveRequest Request;
	FNavPathSharedPtr Path;
	FAIRequestID CurrentRequestId;
	uint32 LastRequestId = 0;
	EPathFollowingStatus::Type Status = EPathFollowingStatus::Idle;
	int32 NextPoint = 0;
	FVector PlaceOfProgress = FVector::ZeroVector;
	float TimeWithoutProgress = 0.f;
	/** Whether RequestMove is telling the listeners that it replaces a move. */
	bool bIsReplacing = false;
};
