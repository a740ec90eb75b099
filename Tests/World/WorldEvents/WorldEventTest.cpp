/*
 * Checks how world events move between inactive, active and finished, and how their content, their
 * time limit and the automatic start follow these states. Changes are made on the server, and
 * clients mirror them. Event_Windfall serves as the example, and the helpers look it up anew on
 * each call because a restart replaces the world and its actors.
 */
#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "FallenTrunk.h"
#include "FindActor.h"
#include "GameFramework/PlayerController.h"
#include "KRWorldSettings.h"
#include "SetValue.h"
#include "Walkers.h"
#include "World/KRWorldEventBehavior.h"
#include "World/KRWorldEventSubsystem.h"
#include "WorldEventRecorder.h"
#include "WorldPartition/DataLayer/DataLayerAsset.h"

class WorldEvents : public FBuildingFixture
{
public:
	static AKRWorldEventSubsystem& SubsystemOf(UWorld* World) { return *AKRWorldEventSubsystem::Get(World); }
	static AKRWorldEventActor& Windfall(UWorld* World) { return *FindActor<AKRWorldEventActor>(World, TEXT("Event_Windfall")); }

	/** Counts the trunks of the event, which lie around its place. */
	static int32 CountTrunks(UWorld* World)
	{
		int32 NumTrunks = 0;
		for (TActorIterator<AFallenTrunk> It(World); It; ++It)
		{
			NumTrunks += FVector::Dist(It->GetActorLocation(), Windfall(World).GetActorLocation()) < 5000;
		}
		return NumTrunks;
	}

	/** Lets a player join at a place. */
	AKRCharacterPlayer* Join(FTestWorld& World, const FVector& Feet)
	{
		AKRCharacterPlayer* const Body = CastChecked<AKRCharacterPlayer>(World.Join()->GetPawn());
		FWalkerFixture::Place(Body, Feet);
		return Body;
	}

	static int32 CountEvents(UWorld* World, EWorldEventState State)
	{
		return SubsystemOf(World)
			.GetAllWorldEventActors()
			.FilterByPredicate([State](const AKRWorldEventActor* Event) { return Event->GetState() == State; })
			.Num();
	}
};

TEST_F(WorldEvents, BringTheirContentToServerAndClientsUntilNobodyIsNear)
{
	FTestWorld* Server = &Open();
	FTestWorld* Client = &OpenClient(*Server);
	// Captures both world pointers by reference, so it still works after the restart below
	// reassigns them. The half second gives a change time to reach the client.
	const auto ExpectTrunks = [&](int32 Num)
	{
		Advance(0.5);
		EXPECT_EQ(CountTrunks(*Server), Num);
		EXPECT_EQ(CountTrunks(*Client), Num);
		EXPECT_EQ(Windfall(*Client).GetState(), Windfall(*Server).GetState());
	};
	ExpectTrunks(0);

	UWorldEventRecorder* const Seen = NewObject<UWorldEventRecorder>(Client->Get());
	Seen->Record(Windfall(*Client));
	EXPECT_TRUE(Windfall(*Server).TriggerWorldEvent());
	ExpectTrunks(3);
	// A client cannot change the event: its trigger returns false and its reset has no effect,
	// which the single word in the story confirms.
	EXPECT_FALSE(Windfall(*Client).TriggerWorldEvent());
	Windfall(*Client).ResetWorldEvent();
	ExpectTrunks(3);

	EXPECT_EQ(Seen->Story, TEXT("triggered "));

	CloseWorld(*Client);
	Server = &Restart(*Server);
	Client = &OpenClient(*Server);
	EXPECT_EQ(Windfall(*Server).GetState(), EWorldEventState::Active);
	ExpectTrunks(3);

	// With a player 5000 units away the finished event keeps its trunks. Once she is moved off, it
	// becomes inactive within half a second.
	AKRCharacterPlayer* const Ada = Join(*Server, Windfall(*Server).GetActorLocation() + FVector(5000, 0, 0));
	Windfall(*Server).FinishWorldEvent();
	ExpectTrunks(3);
	EXPECT_EQ(Windfall(*Server).GetState(), EWorldEventState::Finished);
	FWalkerFixture::Place(Ada, FVector(0, 0, 0));
	ExpectTrunks(0);
	EXPECT_EQ(Windfall(*Server).GetState(), EWorldEventState::Inactive);
	EXPECT_TRUE(Windfall(*Server).TriggerWorldEvent());
	ExpectTrunks(3);
}

TEST_F(WorldEvents, StartAwayFromPlayersAndNeverMoreThanTheLimit)
{
	FTestWorld& World = Open();
	AKRWorldEventSubsystem& Subsystem = SubsystemOf(World);
	ASSERT_EQ(Subsystem.GetAllWorldEventActors().Num(), 3);
	SetValue(&Subsystem, TEXT("mWorldEventInterval"), FFloatInterval(1, 1));
	SetValue(&Subsystem, TEXT("mAutomaticWorldEventActiveLimit"), 1);
	Subsystem.SetAutomaticWorldEventsEnabled(false);
	Advance(3.0, 0.1f);
	EXPECT_EQ(CountEvents(World, EWorldEventState::Active), 0);
	Subsystem.SetAutomaticWorldEventsEnabled(true);
	Advance(5.0, 0.1f);
	EXPECT_EQ(CountEvents(World, EWorldEventState::Active), 1);

	// A finished event that waits for its reset makes room for another one. The player keeps the last one away.
	for (AKRWorldEventActor* const Event : Subsystem.GetAllWorldEventActors())
	{
		// Keeps the finished event from turning inactive by itself, which would let it be started
		// again.
		SetValue(Event, TEXT("mCanBeAutomaticallyReset"), false);
		if (Event->GetState() == EWorldEventState::Active)
		{
			Event->FinishWorldEvent();
		}
	}
	AKRWorldEventActor* Near = nullptr;
	for (AKRWorldEventActor* const Event : Subsystem.GetAllWorldEventActors())
	{
		Near = Event->GetState() == EWorldEventState::Inactive ? Event : Near;
	}
	Join(World, Near->GetActorLocation());
	// Zero does not mean that no event may start: one more does, and only the player keeps Near
	// inactive. With one event finished, one active and one too close to a player, the random
	// trigger has nothing to pick.
	SetValue(&Subsystem, TEXT("mAutomaticWorldEventActiveLimit"), 0);
	Advance(5.0, 0.1f);
	EXPECT_EQ(CountEvents(World, EWorldEventState::Active), 1);
	EXPECT_EQ(Near->GetState(), EWorldEventState::Inactive);
	EXPECT_EQ(Subsystem.TriggerRandomWorldEvent(true), nullptr);
}

TEST_F(WorldEvents, FinishAfterTheirTimeWhichALoadRestarts)
{
	FTestWorld* World = &Open();
	const auto SetDuration = [](AKRWorldEventActor& Event)
	{
		SetValue(&Event, TEXT("mCanBeAutomaticallyReset"), false);
		for (UKRWorldEventBehavior* const Behavior : ValueOf<TArray<TObjectPtr<UKRWorldEventBehavior>>>(&Event, TEXT("mWorldEventBehaviors")))
		{
			SetValue(Behavior, TEXT("mDuration"), 10.f);
			// Comes after the change to mDuration, so that the behavior is initialized with the
			// new value.
			Behavior->Initialize();
		}
	};
	SetDuration(Windfall(*World));
	Windfall(*World).TriggerWorldEvent();
	Advance(6.0, 0.1f);
	World = &Restart(*World);
	// The new world's actor needs its duration set again. The 6 seconds before the load and 9.5
	// after it make 15.5, more than the 10 allowed, yet the event is still active because the load
	// restarted its time.
	SetDuration(Windfall(*World));
	Advance(9.5, 0.1f);
	EXPECT_EQ(Windfall(*World).GetState(), EWorldEventState::Active);
	Advance(1.0, 0.1f);
	EXPECT_EQ(Windfall(*World).GetState(), EWorldEventState::Finished);
	EXPECT_GT(Windfall(*World).GetLastFinishTimestamp(), 0.f);

	// A reset ends the time of an event.
	Windfall(*World).ResetWorldEvent();
	Windfall(*World).TriggerWorldEvent();
	Advance(5.0, 0.1f);
	Windfall(*World).ResetWorldEvent();
	// The time cut short by the reset would have run out 5 seconds into this wait, and finishing
	// an event that is not active leaves a line in this log.
	FLogLines Log(TEXT("LogWorldEvent"));
	Advance(10.0, 0.1f);
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(WorldEvents, RefuseAChangeInTheMiddleOfAnother)
{
	FTestWorld& World = Open();
	AKRWorldEventActor& Event = Windfall(World);
	UWorldEventRecorder* const Recorder = NewObject<UWorldEventRecorder>(World.Get());
	Recorder->Record(Event);
	// The recorder now asks for a reset during the trigger. That call is refused and logged, and
	// the event still ends up active.
	Recorder->bResetsAtOnce = true;
	FLogLines Log(TEXT("LogWorldEvent"));
	EXPECT_TRUE(Event.TriggerWorldEvent());
	EXPECT_EQ(Event.GetState(), EWorldEventState::Active);
	EXPECT_EQ(Log.Count(TEXT("in the middle of another state change")), 1);
	Recorder->bResetsAtOnce = false;
	Event.ResetWorldEvent();
	Event.FinishWorldEvent();
	EXPECT_EQ(Log.Count(TEXT("World Event is not active")), 1);
	// Neither the refused reset nor the finish of an inactive event is broadcast, so the story
	// holds just the trigger and the later reset.
	EXPECT_EQ(Recorder->Story, TEXT("triggered reset "));

	// A layer that is always there does not follow the event, but the event goes on.
	UDataLayerAsset* const Always = NewObject<UDataLayerAsset>();
	SetValue(&Event, TEXT("mDataLayer"), TObjectPtr<UDataLayerAsset>(Always));
	EXPECT_TRUE(Event.TriggerWorldEvent());
	EXPECT_EQ(Log.Count(TEXT("is not runtime")), 1);
}
