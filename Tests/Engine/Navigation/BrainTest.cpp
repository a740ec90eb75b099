/*
 * Runs a behavior tree built in code, whose task counts its own starts and aborts, and checks how
 * the brain component responds to locks, stopping and loss of the pawn. A second test checks which
 * values the blackboard of that tree accepts. OpenWithTree has to come first in each test, as it
 * sets the pointers the rest relies on.
 */
#include "BehaviorTree/BehaviorTree.h"
#include "BehaviorTree/BlackboardComponent.h"
#include "BrainComponent.h"
#include "CountingTask.h"
#include "NavigationFixture.h"

class Brain : public FNavigationFixture
{
public:
	void OpenWithTree()
	{
		World = &Open();
		Controller = SpawnWalker(*World, FVector::ZeroVector);
		UBehaviorTree* const Tree = NewObject<UBehaviorTree>(Controller);
		Tree->BodyClass = UCountingTask::StaticClass();
		Tree->BlackboardAsset = NewObject<UBlackboardData>(Tree);
		for (const auto& [Name, Type] :
			{ std::pair(TEXT("Enemy"), UBlackboardKeyType_Object::StaticClass()), { TEXT("Range"), UBlackboardKeyType_Float::StaticClass() } })
		{
			Tree->BlackboardAsset->Keys.Add({ Name, NewObject<UBlackboardKeyType>(Tree, Type) });
		}
		// The counters are static and would carry over from an earlier test, so they are cleared
		// before the tree can start.
		UCountingTask::NumStarts = UCountingTask::NumAborts = 0;
		EXPECT_TRUE(Controller->RunBehaviorTree(Tree));
	}

	FTestWorld* World = nullptr;
	AAIController* Controller = nullptr;
};

TEST_F(Brain, ATreeRunsAgainAndAgainUntilItIsStoppedOrLocked)
{
	OpenWithTree();
	const auto Run = [this](int32 NumFrames)
	{
		const int32 Before = UCountingTask::NumStarts;
		for (int32 Frame = 0; Frame < NumFrames; ++Frame)
		{
			Tick();
		}
		return UCountingTask::NumStarts - Before;
	};
	UBrainComponent& Logic = *Controller->GetBrainComponent();
	// The task needs three ticks and each round takes one frame more, so 12 frames hold 12 / 4 = 3
	// starts.
	EXPECT_EQ(Run(12), 3);
	EXPECT_TRUE(Logic.IsRunning());

	Logic.LockResource(EAIRequestPriority::Ultimate);
	Logic.LockResource(EAIRequestPriority::Logic);
	// The two locks count separately: with Ultimate cleared, the one for Logic still holds the
	// tree back.
	Logic.ClearResourceLock(EAIRequestPriority::Ultimate);
	EXPECT_EQ(Run(12), 0);
	Logic.ClearResourceLock(EAIRequestPriority::Logic);
	EXPECT_EQ(Run(12), 3);
	EXPECT_EQ(UCountingTask::NumAborts, 0);

	// The twelve frames before ended with a full round. One frame more starts a task, so that
	// StopLogic has something to abort.
	Run(1);
	Logic.StopLogic(TEXT("Test"));
	EXPECT_EQ(UCountingTask::NumAborts, 1);
	EXPECT_EQ(Run(12), 0);
	Logic.StartLogic();
	EXPECT_EQ(Run(1), 1);

	// Run(1) has left a task running again, hence the second abort.
	Controller->UnPossess();
	EXPECT_EQ(UCountingTask::NumAborts, 2);
	EXPECT_EQ(Run(12), 0);
}

TEST_F(Brain, ABlackboardTakesOnlyValuesThatFitItsKeys)
{
	OpenWithTree();
	UBlackboardComponent& Blackboard = *Controller->GetBlackboardComponent();
	AActor* const Enemy = Block(*World, FVector(500, 0, 50), FVector(1));
	Blackboard.SetValueAsObject(TEXT("Enemy"), Enemy);
	Blackboard.SetValueAsFloat(TEXT("Range"), 3.5f);
	// No key is called Friend, and Enemy holds an object, so neither this write nor the next may
	// leave a trace.
	Blackboard.SetValueAsObject(TEXT("Friend"), Enemy);
	Blackboard.SetValueAsFloat(TEXT("Enemy"), 1.f);
	EXPECT_EQ(Blackboard.GetValueAsObject(TEXT("Enemy")), Enemy);
	EXPECT_EQ(Blackboard.GetValueAsFloat(TEXT("Range")), 3.5f);
	EXPECT_FALSE(Blackboard.GetValueAsObject(TEXT("Friend")));
	EXPECT_EQ(Blackboard.GetValueAsFloat(TEXT("Enemy")), 0.f);

	// The key is not cleared by hand: a destroyed actor has to read as null by itself.
	Enemy->Destroy();
	Blackboard.ClearValue(TEXT("Range"));
	EXPECT_FALSE(Blackboard.GetValueAsObject(TEXT("Enemy")));
	EXPECT_EQ(Blackboard.GetValueAsFloat(TEXT("Range")), 0.f);
}
