/*
 * Places a blueprint too large for one frame and interferes while it is being built. Each run
 * writes the blueprint, sends a train down a line that crosses its place, starts the placement,
 * waits the given number of frames and then lets one event happen. Unless the map was changed, it
 * then checks that the networks fit the connections, that the watching client sees the same
 * railroad as the server, and that the train still reaches its halt. The order matters, since
 * StartPlacement needs the descriptor that WriteBlueprint leaves in Blueprint.
 */
#include "BlueprintFixture.h"
#include "Blueprints/KRBlueprintProxy.h"
#include "EngineUtils.h"
#include "NetworkAudit.h"
#include "Stations.h"

namespace
{
	enum class EMeanwhile
	{
		Nothing,
		AClientJoins,
		TracksAreDismantled,
		TheServerRestarts,
		AnotherMapIsOpened,
	};

	/** Places a blueprint of parallel tracks, which does not fit into one frame, across a line on which a train runs. */
	class LargeRailroad : public FBlueprintFixture, public testing::WithParamInterface<std::pair<EMeanwhile, int32>>
	{
	protected:
		static constexpr int32 NumRows = 10, NumColumns = 10;
		static constexpr double TrackLength = 1500.0, RowDistance = 1000.0;
		// 5.5 * 1500 = 8250, the middle of the sixth track of each row (7500 to 9000), so the line
		// crosses the tracks between their joints.
		static constexpr double LineX = 5.5 * TrackLength;

		/** Lays the tracks with their signals and halts, saves them as a blueprint, and removes them. */
		void WriteBlueprint()
		{
			const FVector Origin(-20000, 0, 0);
			TArray<AKRBuildable*> Buildings;
			for (int32 Row = 0; Row < NumRows; ++Row)
			{
				TArray<FVector> Points;
				for (int32 Column = 0; Column <= NumColumns; ++Column)
				{
					Points.Add(Origin + FVector(Column * TrackLength, Row * RowDistance, 0));
				}
				const TArray<AKRBuildableRailroadTrack*> Tracks = LayLine(*World, Points);
				Buildings.Append(TArray<AKRBuildable*>(Tracks));
				for (const int32 Column : { 1, 4, 7 })
				{
					Buildings.Add(PlaceSignal(Tracks[Column]->GetConnection(1)));
				}
				if (Row % 3 == 0)
				{
					Buildings.Add(PlaceStation(Tracks[8]));
				}
			}
			Tick();
			// Saved relative to Origin, so a copy placed at the identity starts its first row at
			// the origin of the world.
			Blueprint = Save(*World, TEXT("Yard"), Buildings, FTransform(Origin));
			ASSERT_TRUE(Blueprint);
			for (AKRBuildable* const Building : Buildings)
			{
				Building->Destroy();
			}
			Advance(0.2);
			// Only a blueprint that has been read before is built over several frames.
			EXPECT_EQ(Place(*World, TEXT("Yard"), FTransform::Identity, true).Num(), Buildings.Num());
		}

		/** Lets a train set off for a halt behind the place of the blueprint. */
		void StartTrain()
		{
			// The second track, from y = -2000 to 12000, spans all rows of the copy, which lie at
			// y = 0 to 9000. The halt is on the third, beyond them.
			const TArray<AKRBuildableRailroadTrack*> Line = LayLine(
				*World, { FVector(LineX, -8000, 0), FVector(LineX, -2000, 0), FVector(LineX, 12000, 0), FVector(LineX, 18000, 0), FVector(LineX, 20000, 0) });
			PowerTracks(Line[0]);
			PlaceSignal(Line[0]->GetConnection(1));
			Train = PlaceTrain(Line[0], 3000.f, TEXT("DH"));
			Schedule(Train, { PlaceStation(Line[2], TEXT("South")) });
			Advance(3.0);
		}

		void StartPlacement()
		{
			auto* const Proxy = (*World)->SpawnActorDeferred<AKRBlueprintProxy>(AKRBlueprintProxy::StaticClass(), FTransform::Identity);
			Proxy->SetBlueprint(Blueprint, FBox(FVector(-1), FVector(1)));
			// Runs in a later frame, after StartPlacement has returned, so Proxy has to be
			// captured by value.
			const auto OnPlaced = [this, Proxy](const TArray<AKRBuildable*>& Buildings)
			{
				Copies = Buildings;
				Proxy->FinishSpawning(FTransform::Identity);
			};
			EXPECT_TRUE(BlueprintsOf(*World).PlaceBlueprint(Blueprint, FTransform::Identity, nullptr, nullptr, nullptr, *Proxy, OnPlaced));
			EXPECT_TRUE(Copies.IsEmpty()) << "All are built in one frame.";
		}

		FTestWorld* World = &Open();
		UKRBlueprintDescriptor* Blueprint = nullptr;
		AKRTrain* Train = nullptr;
		TArray<AKRBuildable*> Copies;
	};
}

TEST_P(LargeRailroad, IsTheSameForAllPlayersAndStopsNoTrainWhateverHappensWhileItIsBuilt)
{
	WriteBlueprint();
	StartTrain();
	FTestWorld* Watcher = &OpenClient(*World, "?Name=Ada");
	StartPlacement();
	const auto [Meanwhile, NumFrames] = GetParam();
	for (int32 Frame = 0; Frame < NumFrames; ++Frame)
	{
		Tick();
	}
	switch (Meanwhile)
	{
	case EMeanwhile::Nothing: break;
	case EMeanwhile::AClientJoins: Watcher = &OpenClient(*World, "?Name=Bo"); break;
	case EMeanwhile::TracksAreDismantled:
		ASSERT_FALSE(Copies.IsEmpty());
		for (AKRBuildable* const Building : Copies)
		{
			// 8250 - 3000 = 5250: only buildings left of that go, so the tracks that cross the
			// line of the train stay.
			if (Building->GetActorLocation().X < LineX - 2.0 * TrackLength)
			{
				IKRDismantleInterface::Execute_Dismantle(Building);
			}
		}
		break;
	case EMeanwhile::TheServerRestarts:
		CloseWorld(*Watcher);
		World = &Restart(*World);
		Watcher = &OpenClient(*World, "?Name=Ada");
		// The restart made new objects, so the old pointer is dead and the train is looked up
		// again.
		Train = CastChecked<AKRTrain>(*TActorIterator<AKRTrain>(*World));
		PowerTracks(Train->GetFirstVehicle()->GetTrackPosition().GetTrack());
		break;
	case EMeanwhile::AnotherMapIsOpened:
		EXPECT_TRUE((*World)->ServerTravel(StartMap, true));
		Advance(3.0);
		EXPECT_FALSE(TActorIterator<AKRBuildableRailroadTrack>(*World));
		// The checks below need the train of the old map. What counts here is that the unfinished
		// build put no tracks into the new one.
		return;
	}
	Advance(3.0);
	EXPECT_TRUE(NetworksMatchConnections(*World));
	EXPECT_EQ(DescribeRailroad(*Watcher), DescribeRailroad(*World));
	EXPECT_TRUE(AdvanceUntil([this] { return GetStationAhead(Train) == TEXT("South") && GetVelocity(Train) == 0.f; }));
	EXPECT_TRUE(NetworksMatchConnections(*World));
	EXPECT_EQ(DescribeRailroad(*Watcher), DescribeRailroad(*World));
}

// The number is the count of frames between the start of the placement and the event; 0 lets it
// happen before the first of them.
INSTANTIATE_TEST_SUITE_P(Events, LargeRailroad,
	testing::Values(std::pair(EMeanwhile::Nothing, 0), std::pair(EMeanwhile::AClientJoins, 0), std::pair(EMeanwhile::AClientJoins, 3),
		std::pair(EMeanwhile::TracksAreDismantled, 3), std::pair(EMeanwhile::TheServerRestarts, 1), std::pair(EMeanwhile::AnotherMapIsOpened, 1)));
