// What a frame of the power grid costs when nothing changes, and when a large circuit is cut.

#include "BenchmarkGame.h"
#include "Buildables/KRBuildableWire.h"
#include "Factory/KRBuildableSubsystem.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/GameSession.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Logging/LogSuppressionInterface.h"
#include "NetworkBots.h"
#include "Power/KRCircuitSubsystem.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"

namespace
{
	constexpr float FrameTime = 1.f / 30.f;

	/** Circuits of equal size. Each is a chain of members that produce 2 MW and draw 1 MW. */
	struct FGrid
	{
		FGrid(int32 NumCircuits, int32 NumMembersEach)
		{
			for (int32 Index = 0; Index < NumCircuits * NumMembersEach; ++Index)
			{
				AActor* const Owner = Game.GetWorld()->SpawnActor<AActor>();
				UKRPowerInfoComponent* const Info = NewObject<UKRPowerInfoComponent>(Owner);
				Info->SetBaseProduction(2.f);
				Info->SetTargetConsumption(1.f);
				UKRPowerConnectionComponent* const Socket = NewObject<UKRPowerConnectionComponent>(Owner);
				Socket->RegisterComponent();
				Socket->SetPowerInfo(Info);
				// The first member of each circuit gets no link to its predecessor. With 100
				// members each, 99 joins 98, but 100 begins a new chain. The new socket is added
				// to the array only afterwards, so Last() is still the previous one.
				if (Index % NumMembersEach > 0)
				{
					Sockets.Last()->AddHiddenConnection(Socket);
				}
				Sockets.Add(Socket);
				Infos.Add(Info);
			}
			// Lets the subsystem process the new connections here, so that the first measured
			// frame does not pay for them.
			Circuits->Tick(FrameTime);
		}

		// Declared first because the initialiser of Circuits needs its world.
		FGame Game{ TEXT("/Game/Maps/Start") };
		AKRCircuitSubsystem* Circuits = AKRCircuitSubsystem::Get(Game.GetWorld());
		TArray<UKRPowerConnectionComponent*> Sockets;
		TArray<const UKRPowerInfoComponent*> Infos;
	};

	/** The yardstick: a quiet frame may cost five times as much. */
	void SumPowerInfos(benchmark::State& State)
	{
		// The argument counts circuits of 100 members: 10 make 1,000 members, 1,000 make 100,000.
		// QuietFrame builds the same grid, so equal arguments can be compared.
		const FGrid Grid(State.range(0), 100);
		for (auto _ : State)
		{
			float Balance = 0.f;
			for (const UKRPowerInfoComponent* Info : Grid.Infos)
			{
				Balance += Info->GetBaseProduction() + Info->GetDynamicProductionCapacity() - Info->GetTargetConsumption();
			}
			// Nobody else uses the sum; without this the compiler could remove the loop.
			benchmark::DoNotOptimize(Balance);
		}
	}

	void QuietFrame(benchmark::State& State)
	{
		const FGrid Grid(State.range(0), 100);
		for (auto _ : State)
		{
			Grid.Circuits->Tick(FrameTime);
		}
	}

	void CutInTheMiddle(benchmark::State& State)
	{
		const int32 NumMembers = State.range(0);
		const FGrid Grid(1, NumMembers);
		// The two neighbours at the middle: of 1,000 members, sockets 499 and 500. Removing their
		// link leaves two halves of equal size.
		UKRPowerConnectionComponent* const Left = Grid.Sockets[NumMembers / 2 - 1];
		UKRPowerConnectionComponent* const Right = Grid.Sockets[NumMembers / 2];
		for (auto _ : State)
		{
			Left->RemoveHiddenConnection(Right);
			Grid.Circuits->Tick(FrameTime);

			// Joins the halves again with the clock stopped. The tick belongs to it: otherwise the
			// next iteration would also pay for the merge, or find cut and repair pending
			// together.
			State.PauseTiming();
			Left->AddHiddenConnection(Right);
			Grid.Circuits->Tick(FrameTime);
			State.ResumeTiming();
		}
	}

	// Prepare runs after the building has been created but before it finishes spawning, which is
	// when a wire receives its two ends. The reference does not own the callable, so it is used
	// only during this call.
	AKRBuildable* Build(UWorld* World, const TCHAR* Path, const FVector& Place, TFunctionRef<void(AKRBuildable&)> Prepare = [](AKRBuildable&) {})
	{
		AKRBuildable* const Building = AKRBuildableSubsystem::Get(World)->BeginSpawnBuildable(LoadClass<AKRBuildable>(nullptr, Path), FTransform(Place));
		Prepare(*Building);
		Building->FinishSpawning(FTransform(Place));
		return Building;
	}

	/** Cuts a line of masts in the middle, with all players among them. The time is that of the circuits and of the net driver in the frame of the cut. */
	void CutBesidePlayers(benchmark::State& State)
	{
		constexpr int32 MastsPerRow = 100;
		constexpr double Spacing = 300.0;
		constexpr int32 LineSpeed = 100'000; // What a player gets by default, in bytes per second.
		const int32 NumMasts = int32(State.range(0)), NumPlayers = int32(State.range(1));
		FLogSuppressionInterface::Get().ProcessCmdString(TEXT("global Error"));
		const FGame Game(TEXT("/Game/Maps/Start"));
		UWorld* const World = Game.GetWorld();
		TArray<AKRBuildable*> Masts;
		const auto GetSocket = [](const AKRBuildable* Mast) { return Mast->FindComponentByClass<UKRPowerConnectionComponent>(); };
		// Connects mast Index to the one before it, so Index must be at least 1 and both masts
		// must exist. Connect stands inside verify, which evaluates its argument even in builds
		// where check is compiled out.
		const auto Wire = [&](int32 Index)
		{
			return Build(World, TEXT("/Game/Power/Build_TinWire.Build_TinWire_C"), Masts[Index]->GetActorLocation(),
				[&](AKRBuildable& NewWire) { verify(CastChecked<AKRBuildableWire>(&NewWire)->Connect(GetSocket(Masts[Index - 1]), GetSocket(Masts[Index]))); });
		};
		for (int32 Index = 0; Index < NumMasts; ++Index)
		{
			// 100 masts in a row, 300 units apart: mast 250 stands at X = 15,000, Y = 600.
			Masts.Add(Build(World, TEXT("/Game/Power/Build_Mast.Build_Mast_C"), FVector(Index % MastsPerRow, Index / MastsPerRow, 0.0) * Spacing));
			// The wire at the middle is left out here, for 10,000 masts the one to mast 5,000. The
			// measured loop adds and destroys it in each iteration.
			if (Index > 0 && Index != NumMasts / 2)
			{
				Wire(Index);
			}
		}
		for (AKRBuildable* const End : { Masts[0], Masts.Last() })
		{
			GetSocket(End)->SetPowerInfo(NewObject<UKRPowerInfoComponent>(End)); // Without a machine, the masts would have no circuit.
		}
		// Must precede the joining, because the session turns players away beyond this number.
		World->GetAuthGameMode()->GameSession->MaxPlayers = NumPlayers;
		FNetworkBots Bots;
		Bots.Join(World, NumPlayers);
		// Puts all players at X = Y = 15,000, which is the middle of the field when there are
		// 10,000 masts, close to the cut.
		for (FConstPlayerControllerIterator It = World->GetPlayerControllerIterator(); It; ++It)
		{
			(*It)->SetViewTarget((*It)->GetPawn());
			(*It)->GetPawn()->SetActorLocation(FVector(MastsPerRow, MastsPerRow, 0.0) * Spacing / 2.0);
		}
		const auto Tick = [&]
		{
			const double Start = FPlatformTime::Seconds();
			AKRCircuitSubsystem::Get(World)->Tick(FrameTime);
			return FPlatformTime::Seconds() - Start + Bots.Tick();
		};
		// Runs 300 frames outside the measurement, so that the traffic from one change can drain
		// before the next one is timed.
		const auto Settle = [&]
		{
			for (int32 Frame = 0; Frame < 300; ++Frame)
			{
				Tick();
			}
		};
		Bots.TickUntilAllIsKnown(300);
		// The limit comes only after the initial transfer, which it would slow down. At 30 frames
		// a second it leaves about 3,300 bytes per frame for each player.
		for (UNetConnection* const Connection : World->GetNetDriver()->ClientConnections)
		{
			Connection->SetNetSpeed(LineSpeed);
		}
		for (auto _ : State)
		{
			AKRBuildable* const Middle = Wire(NumMasts / 2);
			Settle();
			// Destroying the wire is not timed itself; the frame right after it is, in which the
			// circuits split and the players are told.
			Middle->Destroy();
			State.SetIterationTime(Tick());
			// The ends of the line must now lie in different circuits. Otherwise the time would be
			// that of a frame without a cut.
			checkf(GetSocket(Masts[0])->GetCircuitID() != GetSocket(Masts.Last())->GetCircuitID(), TEXT("The line was not cut."));
			Settle();
		}
		State.counters["known"] = double(Bots.GetNumKnown()) / NumPlayers;
	}
}

BENCHMARK(SumPowerInfos)->Arg(10)->Arg(1000)->Iterations(200)->Unit(benchmark::kMicrosecond);
BENCHMARK(QuietFrame)->Arg(10)->Arg(1000)->Iterations(200)->Unit(benchmark::kMicrosecond);
BENCHMARK(CutInTheMiddle)->Arg(1000)->Arg(10'000)->Arg(100'000)->Iterations(10)->Unit(benchmark::kMillisecond);
BENCHMARK(CutBesidePlayers)
	->ArgNames({ "masts", "players" })
	->Args({ 10'000, 1 })
	->Args({ 10'000, 8 })
	->UseManualTime()
	->Iterations(10)
	->Unit(benchmark::kMillisecond);
