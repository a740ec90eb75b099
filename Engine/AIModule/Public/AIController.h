#pragma once

#include "AITypes.h"
#include "GameFramework/Controller.h"
#include "NavigationData.h"
#include "AIController.generated.h"

class UAIPerceptionComponent;
class UBehaviorTree;
class UBlackboardComponent;
class UBlackboardData;
class UBrainComponent;
class UPathFollowingComponent;
struct FAIStimulus;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams(FAIMoveCompletedSignature, FAIRequestID, RequestID, EPathFollowingResult::Type, Result);

/** Controls a pawn that no player drives. It exists on the server only. */
UCLASS(ClassGroup=AI, BlueprintType, Blueprintable)
class AIMODULE_API AAIController : public AController
{
	GENERATED_BODY()

public:
	AAIController(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	virtual bool IsLocalController() const override { return true; }

	/** Whether the brain stops when the controller loses its pawn. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=AI)
	bool bStopAILogicOnUnposses = true;

	/** Whether the control rotation follows the pawn while there is no focus. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=AI)
	bool bSetControlRotationFromPawnOrientation = true;

	UPROPERTY(BlueprintReadWrite, Category=AI)
	TObjectPtr<UBrainComponent> BrainComponent;

	UPROPERTY(VisibleDefaultsOnly, Category=AI)
	TObjectPtr<UAIPerceptionComponent> PerceptionComponent;

	UPROPERTY(BlueprintReadOnly, Category=AI)
	TObjectPtr<UBlackboardComponent> Blackboard;

	// --- Moving ---

	/** Called when a move ends, in whatever way. */
	UPROPERTY(BlueprintAssignable, meta=(DisplayName="MoveCompleted"))
	FAIMoveCompletedSignature ReceiveMoveCompleted;

	/** Moves the pawn. A move that is under way ends as aborted, unless the new one fails. */
	virtual FPathFollowingRequestResult MoveTo(const FAIMoveRequest& MoveRequest, FNavPathSharedPtr* OutPath = nullptr);
	UFUNCTION(BlueprintCallable, Category="AI|Navigation")
	EPathFollowingRequestResult::Type MoveToActor(AActor* Goal, float AcceptanceRadius = -1.f, bool bStopOnOverlap = true, bool bUsePathfinding = true,
		bool bCanStrafe = true, TSubclassOf<UNavigationQueryFilter> FilterClass = nullptr, bool bAllowPartialPath = true);
	UFUNCTION(BlueprintCallable, Category="AI|Navigation")
	EPathFollowingRequestResult::Type MoveToLocation(const FVector& Dest, float AcceptanceRadius = -1.f, bool bStopOnOverlap = true,
		bool bUsePathfinding = true, bool bProjectDestinationToNavigation = false, bool bCanStrafe = true,
		TSubclassOf<UNavigationQueryFilter> FilterClass = nullptr, bool bAllowPartialPath = true);
	/** Finds the path of a request. Returns null if there is none. */
	FNavPathSharedPtr FindPathForMoveRequest(const FAIMoveRequest& MoveRequest) const;
	virtual void StopMovement() override;
	virtual bool IsFollowingAPath() const override;
	EPathFollowingStatus::Type GetMoveStatus() const;
	virtual void OnMoveCompleted(FAIRequestID RequestID, const FPathFollowingResult& Result);
	/** Updates what paths take into account about the pawn, such as its size. */
	virtual void UpdateNavigationComponents() override;

	UPathFollowingComponent* GetPathFollowingComponent() const { return PathFollowingComponent; }
	TSubclassOf<UNavigationQueryFilter> GetDefaultNavigationFilterClass() const { return DefaultNavigationFilterClass; }
	/** Returns the size and the abilities of the pawn that navigation needs. */
	const FNavAgentProperties& GetNavAgentPropertiesRef() const;
	/** Returns the bottom of the pawn. */
	FVector GetNavAgentLocation() const;

	// --- Logic ---

	/** Runs a behaviour tree, with the blackboard that it names. */
	UFUNCTION(BlueprintCallable, Category=AI)
	virtual bool RunBehaviorTree(UBehaviorTree* BTAsset);
	UFUNCTION(BlueprintCallable, Category=AI)
	bool UseBlackboard(UBlackboardData* BlackboardAsset, UBlackboardComponent*& BlackboardComponent);
	UBrainComponent* GetBrainComponent() const { return BrainComponent; }
	UBlackboardComponent* GetBlackboardComponent() const { return Blackboard; }
	UAIPerceptionComponent* GetPerceptionComponent() const { return PerceptionComponent; }
	void SetPerceptionComponent(UAIPerceptionComponent& InPerceptionComponent) { PerceptionComponent = &InPerceptionComponent; }

	// --- Focus ---

	/** Looks at an actor for as long as nothing of a higher priority is set. */
	virtual void SetFocus(AActor* NewFocus, EAIFocusPriority::Type InPriority = EAIFocusPriority::Gameplay);
	virtual void SetFocalPoint(FVector NewFocus, EAIFocusPriority::Type InPriority = EAIFocusPriority::Gameplay);
	virtual void ClearFocus(EAIFocusPriority::Type InPriority);
	/** Returns where the controller looks, or FAISystem::InvalidLocation without a focus. */
	FVector GetFocalPoint() const;
	AActor* GetFocusActor() const;
	virtual FVector GetFocalPointOnActor(const AActor* Actor) const;
	/** Turns the control rotation towards the focus, and with bUpdatePawn the pawn after it. */
	virtual void UpdateControlRotation(float DeltaTime, bool bUpdatePawn = true);

	virtual void Tick(float DeltaTime) override;

protected:
	virtual void OnPossess(APawn* InPawn) override;
	virtual void OnUnPossess() override;
	/** Sets the first values of a blackboard that has just got its keys. */
	virtual bool InitializeBlackboard(UBlackboardComponent& BlackboardComp, UBlackboardData& BlackboardAsset);

	/** The filter of moves that name none. */
	UPROPERTY(EditDefaultsOnly, BlueprintReadOnly, Category=AI)
	TSubclassOf<UNavigationQueryFilter> DefaultNavigationFilterClass;

private:
	struct FFocusItem
	{
		TWeakObjectPtr<AActor> Actor;
		FVector Position = FAISystem::InvalidLocation;

		bool IsSet() const { return Actor.IsValid() || FAISystem::IsValidLocation(Position); }
	};

	const FFocusItem* FindFocus() const;

	UPROPERTY(VisibleDefaultsOnly, Category=AI)
	TObjectPtr<UPathFollowingComponent> PathFollowingComponent;

	FFocusItem Focus[EAIFocusPriority::LastFocusPriority + 1];
};
