// What a frame of the power grid costs when nothing changes, and when a large circuit is cut.

#include "BenchmarkGame.h"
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
				if (Index % NumMembersEach > 0)
				{
					Sockets.Last()->AddHiddenConnection(Socket);
				}
				Sockets.Add(Socket);
				Infos.Add(Info);
			}
			Circuits->Tick(FrameTime);
		}

		FGame Game{ TEXT("/Game/Maps/Start") };
		AKRCircuitSubsystem* Circuits = AKRCircuitSubsystem::Get(Game.GetWorld());
		TArray<UKRPowerConnectionComponent*> Sockets;
		TArray<const UKRPowerInfoComponent*> Infos;
	};

	/** The yardstick: a quiet frame may cost five times as much. */
	void SumPowerInfos(benchmark::State& State)
	{
		const FGrid Grid(State.range(0), 100);
		for (auto _ : State)
		{
			float Balance = 0.f;
			for (const UKRPowerInfoComponent* Info : Grid.Infos)
			{
				Balance += Info->GetBaseProduction() + Info->GetDynamicProductionCapacity() - Info->GetTargetConsumption();
			}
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
		UKRPowerConnectionComponent* const Left = Grid.Sockets[NumMembers / 2 - 1];
		UKRPowerConnectionComponent* const Right = Grid.Sockets[NumMembers / 2];
		for (auto _ : State)
		{
			Left->RemoveHiddenConnection(Right);
			Grid.Circuits->Tick(FrameTime);

			State.PauseTiming();
			Left->AddHiddenConnection(Right);
			Grid.Circuits->Tick(FrameTime);
			State.ResumeTiming();
		}
	}
}

BENCHMARK(SumPowerInfos)->Arg(10)->Arg(1000)->Iterations(200)->Unit(benchmark::kMicrosecond);
BENCHMARK(QuietFrame)->Arg(10)->Arg(1000)->Iterations(200)->Unit(benchmark::kMicrosecond);
BENCHMARK(CutInTheMiddle)->Arg(1000)->Arg(10'000)->Arg(100'000)->Iterations(10)->Unit(benchmark::kMillisecond);
