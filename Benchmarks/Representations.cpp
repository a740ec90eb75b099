// What the representations on the map cost the server for one connection: the first full transfer, which must grow no faster than their number, and an idle
// update.

#include "BenchmarkGame.h"
#include "Engine/NetDriver.h"
#include "Engine/PackageMapClient.h"
#include "Inventory/KRItemPickupMarker.h"
#include "Net/RepLayout.h"
#include "Representation/KRActorRepresentationManager.h"

#include <benchmark/benchmark.h>

namespace
{
	/** A server with representations, and the writing end of one connection. */
	class FMapServer final : public INetSerializeCB
	{
	public:
		explicit FMapServer(int64 NumRepresentations)
		{
			for (int64 Index = 0; Index < NumRepresentations; ++Index)
			{
				Game.GetWorld()->SpawnActor<AKRItemPickupMarker>();
			}
		}

		/** Writes updates until nothing is left to say, and returns how many there were. */
		int32 WriteAll(TSharedPtr<INetDeltaBaseState>& Connection)
		{
			for (int32 NumUpdates = 0;; ++NumUpdates)
			{
				FNetDeltaSerializeInfo Info;
				Info.Map = &Game.GetWorld()->GetNetDriver()->GetSharedMap();
				FNetBitWriter Writer(Info.Map, 1024);
				Info.Writer = &Writer;
				Info.Object = AKRActorRepresentationManager::Get(Game.GetWorld());
				Info.NetSerializeCB = this;
				Info.OldState = Connection.Get();
				Info.NewState = &Connection;
				if (!FKRActorRepresentationReplicator().NetDeltaSerialize(Info))
				{
					return NumUpdates;
				}
			}
		}

		virtual void NetSerializeStruct(FNetDeltaSerializeInfo& Params) override
		{
			FRepLayout().SerializePropertiesForStruct(Params.Struct, *Params.Writer, Params.Map, Params.Data, Params.bOutHasMoreUnmapped);
		}

	private:
		FGame Game{ TEXT("/Game/Maps/Start?listen") };
	};

	void FirstTransfer(benchmark::State& State)
	{
		FMapServer Server(State.range(0));
		for (auto _ : State)
		{
			TSharedPtr<INetDeltaBaseState> Connection;
			State.counters["updates"] = Server.WriteAll(Connection);
		}
		State.SetItemsProcessed(State.iterations() * State.range(0));
	}

	void IdleUpdate(benchmark::State& State)
	{
		FMapServer Server(State.range(0));
		TSharedPtr<INetDeltaBaseState> Connection;
		Server.WriteAll(Connection);
		for (auto _ : State)
		{
			benchmark::DoNotOptimize(Server.WriteAll(Connection));
		}
	}
}

BENCHMARK(FirstTransfer)->Arg(2000)->Arg(20000)->Unit(benchmark::kMillisecond);
BENCHMARK(IdleUpdate)->Arg(2000)->Arg(20000);
