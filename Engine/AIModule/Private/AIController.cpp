/*
 * Moves and turns a pawn, and starts the logic that decides for it. MoveToActor and MoveToLocation
 * only fill in a request; MoveTo checks it, gets a path from FindPathForMoveRequest and hands both
 * to the path following component, whose end of move comes back through OnMoveCompleted.
 * RunBehaviorTree prepares the blackboard before it starts the tree, which reads it. Apart from
 * moves, a table with one focus per priority feeds UpdateControlRotation on every tick. Most of
 * this needs a pawn, and does nothing or returns an invalid value without one.
 */
#include "AIController.h"

#include "BehaviorTree/BehaviorTree.h"
#include "BehaviorTree/BehaviorTreeComponent.h"
#include "BehaviorTree/BlackboardComponent.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PawnMovementComponent.h"
#include "NavFilters/NavigationQueryFilter.h"
#include "Navigation/PathFollowingComponent.h"
#include "NavigationSystem.h"
#include "Perception/AIPerceptionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AIController)

AAIController::AAIController(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	// Optional, so a subclass may leave the component out. That is why the other methods test it
	// for null.
	PathFollowingComponent = CreateOptionalDefaultSubobject<UPathFollowingComponent>(TEXT("PathFollowingComponent"));
	if (PathFollowingComponent)
	{
		PathFollowingComponent->OnRequestFinished.AddUObject(this, &AAIController::OnMoveCompleted);
	}
}

void AAIController::Tick(float DeltaTime)
{
	Super::Tick(DeltaTime);
	UpdateControlRotation(DeltaTime);
}

// ---------------------------------------------------------------------------------------------------------------------
// Possession and logic

void AAIController::OnPossess(APawn* InPawn)
{
	Super::OnPossess(InPawn);
	// The base class sets the pawn, so the components can only be looked up after it.
	UpdateNavigationComponents();
}

void AAIController::OnUnPossess()
{
	// Move and logic end before the base class lets go of the pawn, so that their abort code can
	// still reach it.
	if (PathFollowingComponent)
	{
		PathFollowingComponent->AbortMove(*this);
	}
	if (BrainComponent && bStopAILogicOnUnposses)
	{
		BrainComponent->Cleanup();
	}
	Super::OnUnPossess();
}

bool AAIController::RunBehaviorTree(UBehaviorTree* BTAsset)
{
	if (!BTAsset)
	{
		return false;
	}
	// The blackboard comes first, because the tree component caches it below. A tree without a
	// blackboard asset gets the one already in use, which may be null.
	if (BTAsset->BlackboardAsset)
	{
		UBlackboardComponent* Used = nullptr;
		UseBlackboard(BTAsset->BlackboardAsset, Used);
	}
	// A tree component from an earlier call is used again; StartTree stops what it was running.
	UBehaviorTreeComponent* Tree = Cast<UBehaviorTreeComponent>(BrainComponent);
	if (!Tree)
	{
		Tree = NewObject<UBehaviorTreeComponent>(this, TEXT("BTComponent"));
		BrainComponent = Tree;
		Tree->RegisterComponent();
	}
	Tree->CacheBlackboardComponent(Blackboard);
	Tree->StartTree(*BTAsset);
	return true;
}

bool AAIController::UseBlackboard(UBlackboardData* BlackboardAsset, UBlackboardComponent*& BlackboardComponent)
{
	// Set before the test, so that the caller gets the current blackboard even when the call
	// returns false.
	BlackboardComponent = Blackboard;
	if (!BlackboardAsset)
	{
		return false;
	}
	if (!Blackboard)
	{
		Blackboard = NewObject<UBlackboardComponent>(this, TEXT("BlackboardComponent"));
		Blackboard->RegisterComponent();
	}
	BlackboardComponent = Blackboard;
	// Initializing again would lose the stored values. A second call with the same asset therefore
	// keeps them, and only SelfActor is written anew.
	if (Blackboard->GetBlackboardAsset() != BlackboardAsset)
	{
		Blackboard->InitializeBlackboard(*BlackboardAsset);
	}
	return InitializeBlackboard(*Blackboard, *BlackboardAsset);
}

bool AAIController::InitializeBlackboard(UBlackboardComponent& BlackboardComp, UBlackboardData& BlackboardAsset)
{
	// This is the pawn at the time of the call, null if there is none yet.
	BlackboardComp.SetValueAsObject(TEXT("SelfActor"), GetPawn());
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Moving

const FNavAgentProperties& AAIController::GetNavAgentPropertiesRef() const
{
	const UPawnMovementComponent* const Movement = GetPawn() ? GetPawn()->GetMovementComponent() : nullptr;
	return Movement ? Movement->GetNavAgentPropertiesRef() : FNavAgentProperties::DefaultProperties;
}

FVector AAIController::GetNavAgentLocation() const { return GetPawn() ? GetPawn()->GetNavAgentLocation() : FAISystem::InvalidLocation; }

FNavPathSharedPtr AAIController::FindPathForMoveRequest(const FAIMoveRequest& MoveRequest) const
{
	const UNavigationSystemV1* const Navigation = UNavigationSystemV1::GetCurrent(this);
	const ANavigationData* const NavData = Navigation ? Navigation->GetNavDataForProps(GetNavAgentPropertiesRef()) : nullptr;
	if (!GetPawn() || !MoveRequest.IsValid())
	{
		return nullptr;
	}
	// A straight path has two points, from the agent to the goal, and needs no navigation data. So
	// this case comes before the test of NavData and also works in a world without any.
	if (!MoveRequest.IsUsingPathfinding())
	{
		FNavPathSharedPtr Straight = MakeShared<FNavigationPath>();
		Straight->GetPathPoints() = { FNavPathPoint(GetNavAgentLocation()), FNavPathPoint(MoveRequest.GetDestination()) };
		Straight->SetGoalLocation(MoveRequest.GetDestination());
		// A path counts as valid only once it is ready, and MoveTo turns down an invalid one.
		Straight->MarkReady();
		return Straight;
	}
	if (!NavData)
	{
		return nullptr;
	}
	// The filter of the request wins over the default of the controller.
	const TSubclassOf<UNavigationQueryFilter> FilterClass = MoveRequest.GetNavigationFilter() ? MoveRequest.GetNavigationFilter()
																							  : DefaultNavigationFilterClass;
	FPathFindingQuery Query(
		this, *NavData, GetNavAgentLocation(), MoveRequest.GetDestination(), UNavigationQueryFilter::GetQueryFilter(*NavData, this, FilterClass));
	// With partial paths allowed, a goal out of reach can still give a path that ends short of it.
	Query.SetAllowPartialPaths(MoveRequest.IsUsingPartialPaths());
	const FPathFindingResult Result = Navigation->FindPathSync(GetNavAgentPropertiesRef(), Query);
	return Result.IsSuccessful() ? Result.Path : nullptr;
}

FPathFollowingRequestResult AAIController::MoveTo(const FAIMoveRequest& MoveRequest, FNavPathSharedPtr* OutPath)
{
	FPathFollowingRequestResult Result;
	if (!GetPawn() || !PathFollowingComponent || !MoveRequest.IsValid())
	{
		return Result;
	}
	// Tested before the search, so that no path is computed for a goal already reached. The old
	// move is aborted first, or it would go on; the finished request still gets an ID of its own.
	if (PathFollowingComponent->HasReached(MoveRequest))
	{
		PathFollowingComponent->AbortMove(*this);
		Result.MoveId = PathFollowingComponent->FinishAtOnce();
		Result.Code = EPathFollowingRequestResult::AlreadyAtGoal;
		return Result;
	}
	// If no path is found, the result is returned as constructed, OutPath is not written, and this
	// method does not abort an earlier move.
	const FNavPathSharedPtr Path = FindPathForMoveRequest(MoveRequest);
	if (Path && Path->IsValid())
	{
		Result.MoveId = PathFollowingComponent->RequestMove(MoveRequest, Path);
		// The path following component can refuse the request, which shows as an invalid ID.
		// OutPath is filled even then.
		Result.Code = Result.MoveId.IsValid() ? EPathFollowingRequestResult::RequestSuccessful : EPathFollowingRequestResult::Failed;
		if (OutPath)
		{
			*OutPath = Path;
		}
	}
	return Result;
}

EPathFollowingRequestResult::Type AAIController::MoveToActor(AActor* Goal, float AcceptanceRadius, bool bStopOnOverlap, bool bUsePathfinding, bool bCanStrafe,
	TSubclassOf<UNavigationQueryFilter> FilterClass, bool bAllowPartialPath)
{
	FAIMoveRequest MoveRequest(Goal);
	MoveRequest.SetUsePathfinding(bUsePathfinding).SetAllowPartialPath(bAllowPartialPath).SetNavigationFilter(FilterClass).SetCanStrafe(bCanStrafe);
	// One flag sets both radii: overlap means that the edges of agent and goal count, not their
	// centers.
	MoveRequest.SetReachTestIncludesAgentRadius(bStopOnOverlap).SetReachTestIncludesGoalRadius(bStopOnOverlap);
	// A negative radius, such as -1, keeps the default of the request; 0 is a real value and is
	// passed on.
	if (AcceptanceRadius >= 0.f)
	{
		MoveRequest.SetAcceptanceRadius(AcceptanceRadius);
	}
	return MoveTo(MoveRequest);
}

EPathFollowingRequestResult::Type AAIController::MoveToLocation(const FVector& Dest, float AcceptanceRadius, bool bStopOnOverlap, bool bUsePathfinding,
	bool bProjectDestinationToNavigation, bool bCanStrafe, TSubclassOf<UNavigationQueryFilter> FilterClass, bool bAllowPartialPath)
{
	FAIMoveRequest MoveRequest(Dest);
	MoveRequest.SetUsePathfinding(bUsePathfinding).SetAllowPartialPath(bAllowPartialPath).SetNavigationFilter(FilterClass).SetCanStrafe(bCanStrafe);
	// A location has no radius, so only that of the agent is included.
	MoveRequest.SetProjectGoalLocation(bProjectDestinationToNavigation).SetReachTestIncludesAgentRadius(bStopOnOverlap);
	if (AcceptanceRadius >= 0.f)
	{
		MoveRequest.SetAcceptanceRadius(AcceptanceRadius);
	}
	return MoveTo(MoveRequest);
}

void AAIController::StopMovement()
{
	if (PathFollowingComponent)
	{
		PathFollowingComponent->AbortMove(*this);
	}
}

// A paused or waiting move counts as following too, since only Idle is excluded.
bool AAIController::IsFollowingAPath() const { return GetMoveStatus() != EPathFollowingStatus::Idle; }

EPathFollowingStatus::Type AAIController::GetMoveStatus() const
{
	return PathFollowingComponent ? PathFollowingComponent->GetStatus() : EPathFollowingStatus::Idle;
}

void AAIController::OnMoveCompleted(FAIRequestID RequestID, const FPathFollowingResult& Result) { ReceiveMoveCompleted.Broadcast(RequestID, Result.Code); }

void AAIController::UpdateNavigationComponents()
{
	if (PathFollowingComponent)
	{
		PathFollowingComponent->UpdateCachedComponents();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Focus

void AAIController::SetFocus(AActor* NewFocus, EAIFocusPriority::Type InPriority)
{
	// The priority is used as an index into the table, so it must not exceed the last one.
	check(InPriority <= EAIFocusPriority::LastFocusPriority);
	// The whole item is replaced: an actor clears the position, and SetFocalPoint clears the
	// actor. Other priorities keep theirs.
	Focus[InPriority] = { NewFocus, FAISystem::InvalidLocation };
}

void AAIController::SetFocalPoint(FVector NewFocus, EAIFocusPriority::Type InPriority)
{
	check(InPriority <= EAIFocusPriority::LastFocusPriority);
	Focus[InPriority] = { nullptr, NewFocus };
}

void AAIController::ClearFocus(EAIFocusPriority::Type InPriority)
{
	check(InPriority <= EAIFocusPriority::LastFocusPriority);
	Focus[InPriority] = FFocusItem();
}

const AAIController::FFocusItem* AAIController::FindFocus() const
{
	// Goes from the highest priority down, so the first item set wins. If 0 and 1 are set and
	// nothing above them, 1 is returned; clearing it brings 0 back.
	for (int32 Priority = EAIFocusPriority::LastFocusPriority; Priority >= 0; --Priority)
	{
		if (Focus[Priority].IsSet())
		{
			return &Focus[Priority];
		}
	}
	return nullptr;
}

FVector AAIController::GetFocalPoint() const
{
	const FFocusItem* const Item = FindFocus();
	if (!Item)
	{
		return FAISystem::InvalidLocation;
	}
	// SetFocus stored an invalid position beside the actor. If the actor is destroyed, that
	// position is returned, and the rotation code treats it as no focal point.
	return Item->Actor.IsValid() ? GetFocalPointOnActor(Item->Actor.Get()) : Item->Position;
}

AActor* AAIController::GetFocusActor() const
{
	const FFocusItem* const Item = FindFocus();
	return Item ? Item->Actor.Get() : nullptr;
}

FVector AAIController::GetFocalPointOnActor(const AActor* Actor) const { return Actor ? Actor->GetActorLocation() : FAISystem::InvalidLocation; }

void AAIController::UpdateControlRotation(float DeltaTime, bool bUpdatePawn)
{
	APawn* const MyPawn = GetPawn();
	if (!MyPawn)
	{
		return;
	}
	// Starting from the current rotation keeps the yaw when the focal point lies on the eyes and
	// gives no direction.
	FRotator NewRotation = GetControlRotation();
	const FVector FocalPoint = GetFocalPoint();
	if (FAISystem::IsValidLocation(FocalPoint))
	{
		const FVector Direction = FocalPoint - MyPawn->GetPawnViewLocation();
		if (!Direction.IsNearlyZero())
		{
			NewRotation = Direction.Rotation();
		}
		// The pitch only changes if the focus is a pawn.
		if (!Cast<APawn>(GetFocusActor()))
		{
			NewRotation.Pitch = 0.0;
		}
		// Brings the yaw into 0 to 360. A focus straight along negative Y gives -90, which becomes
		// 270.
		NewRotation.Yaw = FRotator::ClampAxis(NewRotation.Yaw);
	}
	else if (bSetControlRotationFromPawnOrientation)
	{
		NewRotation = MyPawn->GetActorRotation();
	}
	SetControlRotation(NewRotation);
	// Angles are compared around the circle, so 270 and -90 are equal, and the pawn is not turned
	// for differences below a thousandth of a degree.
	if (bUpdatePawn && !MyPawn->GetActorRotation().Equals(NewRotation, 1e-3))
	{
		MyPawn->FaceRotation(NewRotation, DeltaTime);
	}
}
