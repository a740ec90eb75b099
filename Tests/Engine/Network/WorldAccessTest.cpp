// Workers and parallel loops must leave the world alone.

#include "NetFixture.h"

#include "Async/ParallelFor.h"
#include "Components/SceneComponent.h"
#include "KRGameThread.h"
#include "TimerManager.h"

#include <thread>

// Gives each test a server world with one actor in it. Server has to be declared before Actor,
// because members are initialised in that order and Actor is spawned through Server.
class FWorldAccess : public FNetFixture
{
protected:
	FTestWorld& Server = Open();
	ANetActor* Actor = Server->SpawnActor<ANetActor>();
};

#if DO_CHECK && !defined(__SANITIZE_ADDRESS__) // A process that is forked while a thread is in that sanitizer's allocator may wait for it for ever.
// Each call must end the process with its message. EXPECT_DEATH runs it in a child process, so the
// world here stays unchanged and the cases cannot disturb each other.
TEST_F(FWorldAccess, IsStoppedOnAWorkerAndInsideAnyParallelLoop)
{
	// The case that sends Client_Number needs a player at the server.
	Join(Server);
	USceneComponent* Registered = NewObject<USceneComponent>(Actor);
	Registered->RegisterComponent();
	FActorTickFunction TickFunction;
	TickFunction.RegisterTickFunction(Actor->GetLevel());
	FTimerManager& Timers = Server->GetTimerManager();
	FTimerHandle Timer;
	Timers.SetTimer(Timer, 1.f, true);

	const struct
	{
		// A regular expression that has to match somewhere in the child's error output, so a
		// fragment can serve several calls.
		const char* Message;
		TFunction<void()> Call;
	} Forbidden[] = {
		{ "Spawning an actor", [&] { Server->SpawnActor<ANetActor>(); } },
		{ "Destroying an actor", [&] { Actor->Destroy(); } },
		{ "Registering a component", [&] { NewObject<USceneComponent>(Actor)->RegisterComponent(); } },
		{ "Unregistering a component", [&] { Registered->UnregisterComponent(); } },
		{ "Moving a component", [&] { Registered->SetWorldLocation(FVector(1, 2, 3)); } },
		{ "Moving a component", [&] { Registered->SetRelativeScale3D(FVector(2)); } },
		{ "Changing a timer", [&] { Timers.SetTimerForNextTick([] {}); } },
		{ "Changing a timer", [&] { Timers.ClearTimer(Timer); } },
		{ "Changing a tick function", [&] { TickFunction.SetTickFunctionEnable(false); } },
		{ "Changing a tick function", [&] { TickFunction.UpdateTickIntervalAndCoolDown(1.f); } },
		{ "dormancy or forcing its update", [&] { Actor->FlushNetDormancy(); } },
		{ "dormancy or forcing its update", [&] { Actor->SetNetDormancy(DORM_DormantAll); } },
		{ "dormancy or forcing its update", [&] { Actor->ForceNetUpdate(); } },
		{ "Sending a remote call", [&] { PlayerAtServer(Server)->Client_Number(1); } },
		{ "Sending a remote call", [&] { Actor->Multicast_Hint(1); } },
	};
	for (const auto& [Message, Call] : Forbidden)
	{
#ifndef __SANITIZE_THREAD__ // The thread sanitizer lets no forked process start a thread.
		EXPECT_DEATH(std::thread([&Call] { Call(); }).join(), Message);
#endif
		// A loop of one item may run on the calling thread, so being inside the loop must be
		// enough for the refusal, whatever the thread.
		EXPECT_DEATH(ParallelFor(1, [&Call](int32) { Call(); }), Message);
	}
}
#endif

// The component is created but never registered, so it is not yet part of the world and the ban
// does not apply.
TEST_F(FWorldAccess, ObjectsOutsideOfTheWorldMayBeMadeAndSetUpAnywhere)
{
	USceneComponent* Component = nullptr;
	ParallelFor(1,
		[&](int32)
		{
			Component = NewObject<USceneComponent>(Actor);
			Component->SetRelativeLocation(FVector(1, 2, 3));
		});
	// ParallelFor returns only after its body has finished, so the pointer is set by now.
	EXPECT_EQ(Component->GetRelativeLocation(), FVector(1, 2, 3));
}

TEST_F(FWorldAccess, AParallelPassPostsEvenOnTheGameThreadAndSkipsDestroyedObjects)
{
	ANetActor* Destroyed = Server->SpawnActor<ANetActor>();
	Actor->Number = Destroyed->Number = 0;
	const auto Count = [](ANetActor& Self) { ++Self.Number; };
	// Outside a loop the function runs at once and Number becomes 1. Inside the loop below it is
	// only posted: Number stays 1 until Tick makes it 2.
	KRGameThread::RunOrPost(Actor, Count);
	EXPECT_EQ(Actor->Number, 1);

	ParallelFor(1,
		[&](int32)
		{
			KRGameThread::RunOrPost(Actor, Count);
			KRGameThread::RunOrPost(Destroyed, Count);
		});
	EXPECT_EQ(Actor->Number, 1);
	// Destroyed between posting and running, so the posted function has to be dropped and its
	// Number stays 0.
	Destroyed->Destroy();
	Tick();
	EXPECT_EQ(Actor->Number, 2);
	EXPECT_EQ(Destroyed->Number, 0);
}
