// What widget signs cost.
//
// JoiningClient is one tick of the sign subsystem of a client that has just joined among the signs, and "first_ms" is its first tick, which finds the queue
// unsorted. Ten times the signs may cost at most twenty times as much. IdleServer is a frame of a server whose signs nobody edits; it must not grow with them.

#include "Buildables/KRBuildableWidgetSign.h"
#include "Factory/KRBuildableSubsystem.h"
#include "GameTypes/BenchmarkGame.h"
#include "HAL/IConsoleManager.h"
#include "Logging/LogSuppressionInterface.h"
#include "Math/RandomStream.h"
#include "NetworkBots.h"
#include "Signs/KRSignSubsystem.h"

namespace
{
	constexpr float Frame = FNetworkBots::Frame;
	constexpr int32 SignsPerRequest = 10;

	/** A server with signs at random places, all of them near enough to reach a new player. */
	class FSignServer : public FGame
	{
	public:
		explicit FSignServer(int64 NumSigns)
			: FGame(TEXT("/Game/Maps/Start?listen"))
		{
			FLogSuppressionInterface::Get().ProcessCmdString(TEXT("global Error"));
			UClass* const Class = LoadClass<AKRBuildable>(nullptr, TEXT("/Game/Signs/Build_NoticeBoard.Build_NoticeBoard_C"));
			FRandomStream Random(1);
			for (int64 Index = 0; Index < NumSigns; ++Index)
			{
				const FTransform Place(FVector(Random.FRandRange(-8000., 8000.), Random.FRandRange(-8000., 8000.), Random.FRandRange(1000., 3000.)));
				AKRBuildableSubsystem::Get(GetWorld())->BeginSpawnBuildable(Class, Place)->FinishSpawning(Place);
			}
		}
	};

	void SetRequestLimit(float Limit) { IConsoleManager::Get().FindConsoleVariable(TEXT("KR.Signs.MaxRequestNum"))->Set(Limit); }

	void RunFrames(int32 Num)
	{
		for (int32 Index = 0; Index < Num; ++Index)
		{
			GEngineLoop.Tick(Frame);
		}
	}

	/** Returns the client's subsystem once all signs wait in its queue, or null if they never do. Its own tick is turned off. */
	AKRSignSubsystem* WaitForAllSigns(const FGame& Client, int64 NumSigns)
	{
		constexpr int32 MaxFrames = 10000;
		for (int32 Frames = 0; Frames < MaxFrames; ++Frames)
		{
			RunFrames(1);
			if (AKRSignSubsystem* const Subsystem = AKRSignSubsystem::Find(Client.GetWorld()))
			{
				Subsystem->SetActorTickEnabled(false);
				if (Subsystem->GetNumPendingSigns() == NumSigns)
				{
					return Subsystem;
				}
			}
		}
		return nullptr;
	}

	void JoiningClient(benchmark::State& State)
	{
		const FSignServer Server(State.range(0));
		SetRequestLimit(0);
		const FGame Client(Server, TEXT("?Name=Ada"));
		AKRSignSubsystem* const Subsystem = WaitForAllSigns(Client, State.range(0));
		SetRequestLimit(SignsPerRequest);
		if (!Subsystem)
		{
			State.SkipWithError("Not all signs reached the client.");
			return;
		}
		RunFrames(30);

		for (auto _ : State)
		{
			const double Start = FPlatformTime::Seconds();
			Subsystem->Tick(0.5f);
			const double Seconds = FPlatformTime::Seconds() - Start;
			State.SetIterationTime(Seconds);
			State.counters.try_emplace("first_ms", Seconds * 1000);
			RunFrames(15);
		}
		if (Subsystem->GetNumPendingSigns() != State.range(0) - State.iterations() * SignsPerRequest)
		{
			State.SkipWithError("A sign was asked for twice, or a request was not answered.");
		}
	}

	void IdleServer(benchmark::State& State)
	{
		const FSignServer Server(State.range(0));
		FNetworkBots Bots;
		Bots.Join(Server.GetWorld(), 1);
		Bots.TickUntilAllIsKnown(300);
		for (auto _ : State)
		{
			RunFrames(1);
			Bots.TickBots();
		}
	}
}

BENCHMARK(JoiningClient)->Arg(1000)->Arg(10000)->Iterations(20)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(IdleServer)->Arg(1000)->Arg(10000)->Iterations(300)->Unit(benchmark::kMillisecond);
