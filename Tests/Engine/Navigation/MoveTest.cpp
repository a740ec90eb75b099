/*
 * Sends a walker to places and actors and checks how each move ends, as recorded by a UAIObserver
 * bound to the controller. OpenWithWalker comes first in each test, and Finish then takes the
 * results one move at a time. Positions are written relative to Site, so Site is added for the
 * controller and taken off again in Feet.
 */
#include "AIObserver.h"
#include "NavigationFixture.h"
#include "Navigation/PathFollowingComponent.h"

class Moves : public FNavigationFixture
{
public:
	// Binds the observer before any move is requested, so that no result is missed.
	void OpenWithWalker()
	{
		World = &Open();
		Invoke(*World);
		Walker = SpawnWalker(*World, FVector(-800, 0, 0));
		Observer = NewObject<UAIObserver>(Walker);
		Walker->ReceiveMoveCompleted.AddDynamic(Observer, &UAIObserver::OnMoveCompleted);
		Advance(0.5);
	}

	FVector Feet() const { return Walker->GetNavAgentLocation() - Site; }
	/** Waits for the end of the current move, and returns what it was. */
	EPathFollowingResult::Type Finish()
	{
		EXPECT_TRUE(AdvanceUntil([&] { return Observer->Moves.Num() > 0; }, 30.0));
		// After a timeout the array is empty, so Invalid stands in for the result instead of a
		// read past the end.
		const EPathFollowingResult::Type Result = Observer->Moves.Num() > 0 ? Observer->Moves[0] : EPathFollowingResult::Invalid;
		// Drops everything recorded so far, so a second result that arrived before this point
		// would be lost with the first.
		Observer->Moves.Reset();
		return Result;
	}

	FTestWorld* World = nullptr;
	AAIController* Walker = nullptr;
	UAIObserver* Observer = nullptr;
};

TEST_F(Moves, AWalkerFindsItsWayRoundAWallThatIsBuiltInItsPath)
{
	OpenWithWalker();
	FAIMoveRequest Request(Site + FVector(800, 0, 0));
	// Without the radius of the agent, the walker has to come within 20 units itself; the check
	// below allows one more.
	Request.SetAcceptanceRadius(20.f).SetReachTestIncludesAgentRadius(false);
	EXPECT_EQ(Walker->MoveTo(Request).Code, EPathFollowingRequestResult::RequestSuccessful);
	Advance(1.0);
	EXPECT_EQ(Walker->GetMoveStatus(), EPathFollowingStatus::Moving);
	EXPECT_NEAR(Feet().Y, 0, 5);
	// Stands across the line Y = 0, which the walker was just seen to follow.
	Block(*World, FVector(200, 0, 150), FVector(0.3, 12, 3));
	EXPECT_EQ(Finish(), EPathFollowingResult::Success);
	EXPECT_LE(FVector::Dist2D(Feet(), FVector(800, 0, 0)), 21);

	// Even a move that is over at once is reported to the observer, as a success.
	EXPECT_EQ(Walker->MoveTo(Request).Code, EPathFollowingRequestResult::AlreadyAtGoal);
	EXPECT_EQ(Finish(), EPathFollowingResult::Success);
}

TEST_F(Moves, EachRequestEndsExactlyOnceInItsOwnWay)
{
	OpenWithWalker();
	// A request that fails outright is answered by its return value alone; the observer hears
	// nothing.
	EXPECT_EQ(Walker->MoveToLocation(Site + FVector(9000, 0, 0)), EPathFollowingRequestResult::Failed);
	EXPECT_EQ(Observer->Moves.Num(), 0);

	Walker->MoveToLocation(Site + FVector(800, 0, 0));
	Walker->MoveToLocation(Site + FVector(0, 800, 0));
	EXPECT_EQ(Finish(), EPathFollowingResult::Aborted) << "The second request replaces the first one.";
	Walker->StopMovement();
	EXPECT_EQ(Finish(), EPathFollowingResult::Aborted);
	// There is no move left to stop, so even two seconds later nothing may have been reported.
	Walker->StopMovement();
	Advance(2.0);
	EXPECT_EQ(Observer->Moves.Num(), 0);
	EXPECT_EQ(Walker->GetMoveStatus(), EPathFollowingStatus::Idle);

	AActor* const Goal = Block(*World, FVector(800, 0, 240), FVector(0.1));
	Walker->MoveToActor(Goal);
	Advance(0.5);
	// Losing the goal ends the move as Invalid, which keeps it apart from one that was aborted.
	Goal->Destroy();
	EXPECT_EQ(Finish(), EPathFollowingResult::Invalid);

	// What can move is no part of the ground, so no path leads around it.
	AActor* const Truck = Block(*World, Feet() + FVector(300, 0, 100), FVector(1, 20, 2));
	Truck->FindComponentByClass<UBoxComponent>()->SetCollisionProfileName(TEXT("BlockAllDynamic"));
	Advance(0.2);
	Walker->MoveToLocation(Site + FVector(1500, 0, 0));
	EXPECT_EQ(Finish(), EPathFollowingResult::Blocked);
}

TEST_F(Moves, AWalkerFollowsAGoalThatRuns)
{
	OpenWithWalker();
	AAIController* const Runner = SpawnWalker(*World, FVector(0, 0, 0));
	Advance(0.2);
	Walker->MoveToActor(Runner->GetPawn(), 50.f);
	Runner->MoveToLocation(Site + FVector(0, 1500, 0), 10.f);
	EXPECT_EQ(Finish(), EPathFollowingResult::Success);
	// The runner stood at Y = 0 when the move was requested, so only a walker that kept following
	// can get this far.
	EXPECT_GT(Feet().Y, 1000);
}

TEST_F(Moves, AWalkerGoesOnWhileItsGoalIsInTheAir)
{
	OpenWithWalker();
	AActor* const Goal = Block(*World, FVector(800, 0, 20), FVector(0.1));
	// Without collision, the box cannot stop the walker on its way to it.
	Goal->FindComponentByClass<UBoxComponent>()->SetCollisionProfileName(TEXT("NoCollision"));
	Walker->MoveToActor(Goal, 50.f);
	Advance(0.3);
	Goal->SetActorLocation(Site + FVector(800, 0, 2000));
	Advance(0.3);
	EXPECT_EQ(Walker->GetMoveStatus(), EPathFollowingStatus::Moving);
	Goal->SetActorLocation(Site + FVector(800, 800, 20));
	EXPECT_EQ(Finish(), EPathFollowingResult::Success);
	// The goal was at Y = 0 at first, so this shows that the walker took up the new place after
	// the goal came down.
	EXPECT_GT(Feet().Y, 600);
}

TEST_F(Moves, WhoeverHearsOfAReplacedMoveCannotReplaceTheNewOne)
{
	OpenWithWalker();
	TArray<FAIRequestID> Finished;
	// Starts as an ID that counts as valid, so the check below passes only if the lambda has run
	// and its request was refused.
	FAIRequestID Nested = FAIRequestID::CurrentRequest;
	Walker->GetPathFollowingComponent()->OnRequestFinished.AddLambda(
		[&](FAIRequestID Request, const FPathFollowingResult&)
		{
			Finished.Add(Request);
			if (Finished.Num() == 1)
			{
				Nested = Walker->MoveTo(FAIMoveRequest(Site + FVector(-800, -800, 0))).MoveId;
			}
		});
	const FAIRequestID First = Walker->MoveTo(FAIMoveRequest(Site + FVector(800, 0, 0))).MoveId;
	// This call ends the first move, which runs the lambda, which calls MoveTo again while this
	// call is still at work. The inner request must lose.
	const FAIRequestID Second = Walker->MoveTo(FAIMoveRequest(Site + FVector(-800, 500, 0))).MoveId;
	EXPECT_FALSE(Nested.IsValid());
	// Takes the aborted first move; the next call waits for the second one.
	Finish();
	EXPECT_EQ(Finish(), EPathFollowingResult::Success);
	EXPECT_EQ(Finished, (TArray<FAIRequestID>{ First, Second }));
	EXPECT_GT(Feet().Y, 400);
}

TEST_F(Moves, TheHighestFocusTurnsTheControlRotation)
{
	OpenWithWalker();
	Walker->SetFocalPoint(Walker->GetPawn()->GetActorLocation() + FVector(0, 500, 0), EAIFocusPriority::Default);
	Tick();
	EXPECT_NEAR(Walker->GetControlRotation().Yaw, 90, 1);
	AActor* const Target = Block(*World, FVector(-1800, 0, 90), FVector(0.1));
	Walker->SetFocus(Target);
	Tick();
	// The target lies in the direction of -X, where the yaw may come out as 180 or -180, so the
	// sign is dropped.
	EXPECT_NEAR(FMath::Abs(FRotator::NormalizeAxis(Walker->GetControlRotation().Yaw)), 180, 1);
	Target->Destroy();
	Tick();
	// With the target gone, the focal point of the lower priority applies again.
	EXPECT_NEAR(Walker->GetControlRotation().Yaw, 90, 1);
}
