/*
 * Checks the order and the number of times in which waiting actors are called. The test takes the
 * world event subsystem out of the game state, lets actors wait for it, ends some of them, and
 * then puts it back. Each actor that is called adds its number to the fixture's list, which is
 * compared after each step.
 */
#include "WhenReadyTypes.h"
#include "WorldFixture.h"

#include "KRGameState.h"
#include "KRWhenReady.h"
#include "Map/KRMapManager.h"
#include "World/KRWorldEventSubsystem.h"

class FWhenReady : public FWorldFixture
{
public:
	AWaitingActor& Spawn(UWorld* World)
	{
		AWaitingActor& Actor = *World->SpawnActor<AWaitingActor>();
		// Numbers start at 0 in the order of spawning, so they match the indices of the test's
		// array.
		Actor.Number = NumActors++;
		Actor.Served = &Served;
		return Actor;
	}

	/** Lets the actor wait for the objects that the types name. */
	template<class... NeedTypes> static void Wait(AWaitingActor& Actor)
	{
		UKRWhenReady::Call(&Actor, [Self = &Actor](NeedTypes...) { Self->OnReady(); });
	}

	/** The numbers of the actors that were called, in this order. */
	TArray<int32> Served;

private:
	int32 NumActors = 0;
};

TEST_F(FWhenReady, ListenersAreCalledOnceAndInTheirOrderUnlessTheyHaveEnded)
{
	FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Start"));
	TObjectPtr<AKRWorldEventSubsystem>& Events = World->GetGameState<AKRGameState>()->mWorldEventSubsystem;
	AKRWorldEventSubsystem* const Missing = Events;
	Events = nullptr;

	AWaitingActor* Actors[8];
	for (AWaitingActor*& Actor : Actors)
	{
		Actor = &Spawn(World);
	}
	Wait<AKRWorldEventSubsystem&>(*Actors[3]);
	Wait<UKRWhenReady::FAllSubsystems>(*Actors[1]);
	Wait<AKRWorldEventSubsystem&>(*Actors[4]);
	Wait<AKRWorldEventSubsystem&>(*Actors[5]);
	Wait<AKRWorldEventSubsystem&>(*Actors[6]);
	// Waits last although it was spawned first, so that the final order tells waiting from
	// spawning. Its map manager is there, but it still needs the other object.
	Wait<AKRMapManager&, AKRWorldEventSubsystem&>(*Actors[0]);
	Wait<AKRWorldEventSubsystem&>(*Actors[3]); // waits already
	Wait<AKRMapManager&>(*Actors[7]);
	EXPECT_EQ(Served, TArray<int32>({ 7 })) << "what is there is given at once";
	// Three ways to stop waiting: destruction, an end of play without destruction, and an explicit
	// request.
	Actors[4]->Destroy();
	Actors[5]->RouteEndPlay(EEndPlayReason::RemovedFromWorld);
	UKRWhenReady::Forget(Actors[6]);
	Advance(0.5);
	EXPECT_EQ(Served.Num(), 1);

	Events = Missing;
	Wait<AKRWorldEventSubsystem&>(*Actors[3]); // is served now, and no longer waits
	EXPECT_EQ(Served, TArray<int32>({ 7, 3 }));
	Tick();
	// Actors 1 and 0 follow in the order in which they began to wait; 4, 5 and 6 are left out.
	EXPECT_EQ(Served, TArray<int32>({ 7, 3, 1, 0 }));
	Advance(0.5);
	EXPECT_EQ(Served.Num(), 4);
}
