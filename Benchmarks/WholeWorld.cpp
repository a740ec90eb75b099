// The sample factory, repeated until the world has the given number of buildings, with 16 players spread over it who walk, look and build.
//
// For each 1,000 buildings there are a train, two trucks and two drones. All trains share one ring of tracks.
//
// The mines lie far from their halls, so that the belts carry about ten items for each building. All times are in milliseconds:
//   the time      the median frame of a minute of play
//   worst ...     the longest frame in which a player has built one thing, has dismantled one, or has done neither
//   collection    the frame in which garbage is collected, which counts for none of those
//   worst track   the longest frame in which one track of the railroad was laid or removed
//   worst plan    the longest frame after a blueprint of 500 buildings was placed
//   transport     how much longer the mean frame is with trains, trucks and drones, without the factory's own passes
//   players       the same for the players
//   buildings ... the mean time of each part of that frame; "rest" is what no part claims
//   ... x         how many times as long a parallel pass takes on one core
//   save, load    the pause of the game thread for the first save, and the time to open the world from it
//   later save    the median pause of the next nine saves, and their longest
//   save after load   the pause of the first save in the world that was opened from the file
// "kB" is the heap memory for each building, and "actors" the number of buildings that are no foundations.

#include "BlueprintTown.h"
#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Buildables/KRBuildableResourceExtractor.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "EngineUtils.h"
#include "GameFramework/GameSession.h"
#include "GameFramework/PlayerController.h"
#include "GameTypes/BenchmarkGame.h"
#include "HAL/IConsoleManager.h"
#include "KRGameMode.h"
#include "Logging/LogSuppressionInterface.h"
#include "NetworkBots.h"
#include "ProfilingDebugging/CsvProfiler.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Resources/KRResourceNode.h"
#include "SampleFactory.h"
#include "SampleTransport.h"
#include "ScriptedPlayer.h"
#include "TransportPlans.h"
#include "UObject/GarbageCollection.h"

#include <algorithm>
#include <malloc.h>
#include <map>
#include <numeric>

namespace
{
	constexpr int32 NumClients = 16;
	constexpr int32 FramesPerSecond = 30;
	/** Each player is this far behind the one before him in his script, so that they hold different things and never act in the same frame. */
	constexpr int32 FramesBetweenPlayers = 113;
	/** How much further from its hall each mine lies than in the sample. */
	constexpr double ExtraMineDistance = 42000.0;
	constexpr int32 SitesPerRow = 9;
	const FVector SiteSpacing(56000.0, 7000.0, 0.0);
	const FVector FirstSite(100000.0, 0.0, 0.0);
	constexpr int32 BuildingsPerTrain = 1000;
	constexpr int32 BuildingsPerTruck = 500;
	constexpr int32 BuildingsPerDrone = 500;
	/** Where the transport begins. It spreads away from the sites. */
	const FVector FirstStation(100000.0, -30000.0, 0.0);
	constexpr int32 NumInBlueprint = 500;
	/** The middle of the floor on which a player builds. It lies above the hall of his site. */
	const FVector PlayerFloorCentre(2000.0, 0.0, 2000.0);

	using EDeed = FScriptedPlayer::EDeed;

	double GetHeapBytes()
	{
		const struct mallinfo2 Heap = mallinfo2();
		return double(Heap.uordblks + Heap.hblkhd);
	}

	template<class TFunction> double MeasureMilliseconds(TFunction Function)
	{
		const double Start = FPlatformTime::Seconds();
		Function();
		return (FPlatformTime::Seconds() - Start) * 1000.0;
	}

	template<class T> int32 CountActors(UWorld* World)
	{
		int32 Num = 0;
		for (TActorIterator<T> It(World); It; ++It)
		{
			++Num;
		}
		return Num;
	}

	/** The length of each frame that was played, and the mean time of each part of a frame. */
	struct FPlayedFrames
	{
		std::vector<double> Lengths;
		std::map<EDeed, double> Longest;
		double LongestCollection = 0.0;
		std::map<std::string, double> Parts = { { "Buildings", 0.0 }, { "Conveyors", 0.0 }, { "Fluids", 0.0 }, { "Power", 0.0 }, { "Replication", 0.0 } };

		double GetRest() const
		{
			const double Mean = std::reduce(Lengths.begin(), Lengths.end()) / double(Lengths.size());
			return std::accumulate(Parts.begin(), Parts.end(), Mean, [](double Rest, const auto& Part) { return Rest - Part.second; });
		}

		double GetTimeOutsideFactory() const { return GetRest() + Parts.at("Replication"); }
	};

	class FWholeWorld
	{
	public:
		explicit FWholeWorld(int32 WantedBuildings)
		{
			FLogSuppressionInterface::Get().ProcessCmdString(TEXT("global Warning"));
			FLogSuppressionInterface::Get().ProcessCmdString(TEXT("LogSpawn Error")); // Bots cannot spawn the actors that they get.
			GEngineLoop.Tick(FNetworkBots::Frame);
			const double HeapBefore = GetHeapBytes();
			const ASampleFactory& Sample = **TActorIterator<ASampleFactory>(World);
			BuildSite(Sample);
			const int32 NumPerSite = CountActors<AKRBuildable>(World) + CountFoundations();
			while (Sites.Num() * NumPerSite < WantedBuildings)
			{
				BuildSite(Sample);
			}
			NumBuildings = Sites.Num() * NumPerSite;
			FillMineBelts();
			Play(1);
			CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
			BytesPerBuilding = (GetHeapBytes() - HeapBefore) / NumBuildings;
		}

		FPlayedFrames Play(int32 Seconds)
		{
			FPlayedFrames Played;
			const int32 NumFrames = Seconds * FramesPerSecond;
			const auto AddTotals = [&Played, NumFrames](double Sign)
			{
				for (auto& [Name, Mean] : Played.Parts)
				{
					Mean += Sign * FCsvTimingStat::GetTotalSeconds(Name.c_str()) * 1000.0 / NumFrames;
				}
			};
			for (int32 Frame = 0; Frame < NumFrames; ++Frame)
			{
				AddTotals(-1.0);
				const uint32 NumCollections = GetNumGarbageCollections();
				EDeed Deed = EDeed::None;
				Played.Lengths.push_back(MeasureMilliseconds([this, &Deed] { Deed = PlayFrame(); }));
				double& Longest = NumCollections == GetNumGarbageCollections() ? Played.Longest[Deed] : Played.LongestCollection;
				Longest = std::max(Longest, Played.Lengths.back());
				AddTotals(1.0);
				Bots.TickBots();
			}
			return Played;
		}

		/** Builds the trains, trucks and drones, and plays until all are under way. */
		void AddTransport()
		{
			constexpr int32 NumPerRow = 20;
			constexpr double Spacing = 20000.0;
			TransportPlans::BuildRailroad(World, FirstStation, FMath::Max(NumBuildings / BuildingsPerTrain, 2));
			const int32 NumTrucks = NumBuildings / BuildingsPerTruck;
			for (int32 Index = 0; Index < NumTrucks + NumBuildings / BuildingsPerDrone; ++Index)
			{
				const FVector Place = FirstStation + FVector(Index % NumPerRow, -1 - Index / NumPerRow, 0.0) * Spacing;
				Index < NumTrucks ? TransportPlans::BuildRoad(World, Place) : TransportPlans::BuildAirway(World, Place);
			}
			Play(20);
		}

		/** Removes tracks of the railroad and lays them again. Returns the longest frame that does so. */
		double MeasureTracks()
		{
			TArray<AKRBuildableRailroadTrack*> Tracks;
			for (AKRBuildableRailroadTrack* const Track : TActorRange<AKRBuildableRailroadTrack>(World))
			{
				Tracks.Add(Track);
			}
			double Longest = 0.0;
			for (int32 Change = 1; Change <= NumMeasuredChanges; ++Change)
			{
				int32 Index = Tracks.Num() * Change / (NumMeasuredChanges + 1);
				while (!IKRDismantleInterface::Execute_CanDismantle(Tracks[Index]) || Tracks[Index]->IsOwnedByPlatform())
				{
					++Index;
				}
				AKRBuildableRailroadTrack* const Track = Tracks[Index];
				Tracks.RemoveAt(Index);
				const TSubclassOf<UKRRecipe> Recipe = Track->GetBuiltWithRecipe();
				UKRRailroadTrackConnectionComponent* const From = Track->GetConnection(0)->GetConnections()[0];
				UKRRailroadTrackConnectionComponent* const To = Track->GetConnection(1)->GetConnections()[0];
				// A dismantled track would dissolve first, and leave the railroad some frames later.
				Longest = std::max(Longest, MeasureChange([&] { Track->Destroy(); }));
				Play(1);
				Longest = std::max(Longest, MeasureChange([&] { SampleTransport::BuildTracks(Recipe, *From, {}, To); }));
				Play(1);
			}
			return Longest;
		}

		/** Places a large blueprint some times. Returns the longest frame of the second that follows. */
		double MeasureBlueprint()
		{
			const FVector Ground = FirstStation + FVector(0.0, 12000.0, 0.0);
			const FBlueprintTown Town(World, NumInBlueprint, Ground);
			Play(1);
			double Longest = 0.0;
			for (int32 Change = 1; Change <= NumMeasuredChanges; ++Change)
			{
				AKRBlueprintHologram* const Hologram = Town.Hold(Ground + FVector(20000.0 * Change, 0.0, 0.0));
				Longest = std::max(Longest,
					MeasureChange(
						[Hologram]
						{
							TArray<AActor*> Children;
							verify(Hologram->Construct(Children, FNetConstructionID()));
						}));
				for (const FPlayedFrames Second = Play(1); const auto& [Deed, Length] : Second.Longest)
				{
					Longest = std::max(Longest, Length);
				}
				Hologram->Destroy();
			}
			return Longest;
		}

		/** Lets the players join, and plays until all have begun their scripts. */
		void LetClientsJoin()
		{
			World->GetAuthGameMode()->GameSession->MaxPlayers = NumClients;
			Bots.Join(World, NumClients);
			int32 Index = 0;
			for (FConstPlayerControllerIterator It = World->GetPlayerControllerIterator(); It; ++It, ++Index)
			{
				const FVector Floor = LayPlayerFloor(Sites[(2 * Index + 1) * Sites.Num() / (2 * NumClients)]);
				Players.Emplace(**It, Floor, Index * FramesBetweenPlayers);
			}
			Play(20);

			// A bot asks for nothing. A real client asks for the items of each chain that it gets, and is sent their changes from then on.
			for (UNetConnection* const Connection : World->GetNetDriver()->ClientConnections)
			{
				for (TActorIterator<AKRConveyorChainActor> Chain(World); Chain; ++Chain)
				{
					if (Connection->FindActorChannelRef(*Chain))
					{
						Chain->AddConnectionEntryForItemStateIndices(Connection);
					}
				}
			}
			Play(40);
		}

		int32 CountItemsOnBelts() const
		{
			int32 Num = 0;
			for (TActorIterator<AKRConveyorChainActor> It(World); It; ++It)
			{
				Num += It->GetNumActualItems();
			}
			return Num;
		}

		FGame Game{ TEXT("/Game/Maps/Start") };
		UWorld* World = Game.GetWorld();
		int32 NumBuildings = 0;
		double BytesPerBuilding = 0.0;

	private:
		static constexpr int32 NumMeasuredChanges = 5;

		/** Returns the length of a frame that begins with a change. The players do nothing in it. */
		template<class TFunction> double MeasureChange(TFunction Change)
		{
			return MeasureMilliseconds(
				[&]
				{
					Change();
					GEngineLoop.Tick(FNetworkBots::Frame);
				});
		}

		int32 CountFoundations() const
		{
			int32 Num = 0;
			for (const FSampleFloor& Floor : CastChecked<ASampleFactory>(Tinworks->GetDefaultObject())->mFloors)
			{
				Num += Floor.NumFoundations.X * Floor.NumFoundations.Y;
			}
			return Num;
		}

		/** Builds the sample's plan at the next free site, with copies of its nodes. All pumps draw from the sample's pond. */
		void BuildSite(const ASampleFactory& Sample)
		{
			const FVector Location = FirstSite + SiteSpacing * FVector(Sites.Num() % SitesPerRow, Sites.Num() / SitesPerRow, 0.0);
			ASampleFactory* const Site = World->SpawnActor<ASampleFactory>(Tinworks, FTransform(Location));
			Site->mResources = Sample.mResources;
			for (auto& [Name, Resource] : Site->mResources)
			{
				if (const AKRResourceNode* const Node = Cast<AKRResourceNode>(Resource))
				{
					const FVector Offset = Node->GetActorLocation() - Sample.GetActorLocation() - FVector(ExtraMineDistance, 0.0, 0.0);
					AKRResourceNode* const Copy = World->SpawnActor<AKRResourceNode>(Node->GetClass(), FTransform(Location + Offset));
					Copy->InitResource(Node->GetResourceClass(), EResourceAmount::RA_Infinite, Node->GetResoucePurity());
					Resource = Copy;
				}
			}
			verify(Site->Build());
			Site->Destroy();
			Sites.Add(Location);
		}

		/** Saves the minutes that the mines would take to fill their long belts. */
		void FillMineBelts() const
		{
			for (TActorIterator<AKRBuildableResourceExtractor> Mine(World); Mine; ++Mine)
			{
				const FInventoryItem Item(Mine->GetExtractableResource()->GetResourceClass());
				const UKRFactoryConnectionComponent* Output = Mine->FindComponentByClass<UKRFactoryConnectionComponent>();
				while (AKRBuildableConveyorBase* const Belt = Output ? Cast<AKRBuildableConveyorBase>(Output->GetConnectedBuildable()) : nullptr)
				{
					TArray<FConveyorBeltItem> Items;
					for (float Offset = Belt->GetLength(); Offset >= FConveyorBeltItem::Spacing; Offset -= FConveyorBeltItem::Spacing)
					{
						Items.Emplace(Item, Offset);
					}
					Belt->AddItems(MoveTemp(Items));
					Output = Belt->GetConnection1();
				}
			}
		}

		/** Lays the floor of a player at a site, and returns its centre. */
		FVector LayPlayerFloor(const FVector& Site) const
		{
			const ASampleFactory& Sample = **TActorIterator<ASampleFactory>(World);
			ASampleFactory* const Plan = World->SpawnActor<ASampleFactory>(Tinworks, FTransform(Site + PlayerFloorCentre));
			Plan->mFloors = { { .Recipe = Sample.mFloors[0].Recipe, .Location = FVector(-1600.0, -1600.0, -50.0), .NumFoundations = FIntPoint(5, 5) } };
			Plan->mBuildings.Empty();
			Plan->mLinks.Empty();
			verify(Plan->Build());
			Plan->Destroy();
			return Site + PlayerFloorCentre;
		}

		/** Runs the players' calls and the server's frame. Returns what has been done in it; the players never act in the same frame. */
		EDeed PlayFrame()
		{
			EDeed Deed = EDeed::None;
			for (FScriptedPlayer& Player : Players)
			{
				Deed = std::max(Deed, Player.Tick(FNetworkBots::Frame));
			}
			GEngineLoop.Tick(FNetworkBots::Frame);
			return Deed;
		}

		UClass* const Tinworks = LoadClass<ASampleFactory>(nullptr, TEXT("/Game/Sample/Tinworks.Tinworks_C"));
		TArray<FVector> Sites;
		FNetworkBots Bots;
		TArray<FScriptedPlayer> Players;
	};

	void SetParallel(bool bParallel)
	{
		for (const TCHAR* const Name : { TEXT("t.UseParallelTick"), TEXT("t.UseParallelPipeSimulation") })
		{
			IConsoleManager::Get().FindConsoleVariable(Name)->Set(bParallel ? 1 : 0);
		}
	}

	/** Returns how long the game stands still for a save, and waits for its file. */
	double MeasureSave(UWorld* World)
	{
		const double Time = MeasureMilliseconds([World] { UKRSaveSession::Get(World)->SaveWorldImplementation(TEXT("WholeWorld")); });
		UKRSaveSession::WaitForBackgroundSave();
		return Time;
	}

	/** Measures all but the load, and leaves a save behind. */
	void MeasurePlay(benchmark::State& State)
	{
		FWholeWorld Scene(int32(State.range(0)));
		const FPlayedFrames WithoutTransport = Scene.Play(10);
		Scene.AddTransport();
		const FPlayedFrames WithoutPlayers = Scene.Play(10);
		Scene.LetClientsJoin();
		FPlayedFrames Minute = Scene.Play(60);
		SetParallel(false);
		FPlayedFrames OnOneCore = Scene.Play(5);
		SetParallel(true);

		std::ranges::sort(Minute.Lengths);
		State.SetIterationTime(Minute.Lengths[Minute.Lengths.size() / 2] / 1000.0);
		State.counters["worst build"] = Minute.Longest[EDeed::Built];
		State.counters["worst dismantle"] = Minute.Longest[EDeed::Dismantled];
		State.counters["worst other"] = Minute.Longest[EDeed::None];
		State.counters["collection"] = Minute.LongestCollection;
		State.counters["transport"] = WithoutPlayers.GetTimeOutsideFactory() - WithoutTransport.GetTimeOutsideFactory();
		State.counters["players"] = Minute.GetTimeOutsideFactory() - WithoutPlayers.GetTimeOutsideFactory();
		State.counters.insert(Minute.Parts.begin(), Minute.Parts.end());
		State.counters["Rest"] = Minute.GetRest();
		for (const std::string Pass : { "Buildings", "Conveyors", "Fluids" })
		{
			State.counters[Pass + " x"] = OnOneCore.Parts[Pass] / Minute.Parts[Pass];
		}
		State.counters["actors"] = CountActors<AKRBuildable>(Scene.World);
		State.counters["items"] = Scene.CountItemsOnBelts();
		State.counters["kB"] = Scene.BytesPerBuilding / 1000.0;
		State.counters["worst track"] = Scene.MeasureTracks();
		State.counters["worst plan"] = Scene.MeasureBlueprint();
		State.counters["save"] = MeasureSave(Scene.World);
		std::vector<double> LaterSaves;
		for (int32 Save = 0; Save < 9; ++Save)
		{
			Scene.Play(1);
			LaterSaves.push_back(MeasureSave(Scene.World));
		}
		std::ranges::sort(LaterSaves);
		State.counters["later save"] = LaterSaves[LaterSaves.size() / 2];
		State.counters["worst later save"] = LaterSaves.back();
	}

	void WholeWorld(benchmark::State& State)
	{
		for (auto _ : State)
		{
			MeasurePlay(State);
		}
		std::unique_ptr<FGame> Loaded;
		State.counters["load"] = MeasureMilliseconds([&Loaded] { Loaded = std::make_unique<FGame>(TEXT("/Game/Maps/Start?loadgame=WholeWorld")); });
		if (!Loaded->GetWorld()->GetAuthGameMode<AKRGameMode>()->ShouldLoadSave())
		{
			State.SkipWithError("the save was not loaded");
		}
		GEngineLoop.Tick(FNetworkBots::Frame);
		UKRSaveSession::WaitForBackgroundSave(); // It has provided the memory by the time of the first autosave.
		State.counters["save after load"] = MeasureSave(Loaded->GetWorld());
	}
}

BENCHMARK(WholeWorld)->ArgName("buildings")->Arg(10'000)->Arg(50'000)->Arg(100'000)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
