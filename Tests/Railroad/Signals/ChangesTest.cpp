/*
 * Changes a railroad at random and checks that its signals, blocks and colours keep up. A random
 * stream picks buildings from a list sorted by name and decides what happens to them; the result
 * is then compared with a full rebuild, with the same world after a load, or with what a client
 * sees. Two further tests use a fixed line of signals, to check that a change touches only the
 * blocks and signals it concerns. The helpers work on the current world, so its pointer has to
 * follow each restart.
 */
#include "Algo/Sort.h"
#include "Buildings.h"
#include "Engine/NetDriver.h"
#include "EngineUtils.h"
#include "Math/RandomStream.h"
#include "NetworkAudit.h"
#include "RailroadDrawing.h"
#include "ReplicationGraph.h"
#include "Tracks.h"
#include "Trains.h"
#include "SeedOf.h"

namespace
{
	struct FRandomChanges : FBuildingFixture
	{
		// A pointer rather than a reference, because opening or restarting a world within a test
		// replaces it.
		FTestWorld* World = &Open();
		// Tests that do not initialize the stream start from its default seed, and so make the
		// same draws on each run.
		FRandomStream Random;

		// Leaves out buildings that are already dismantled but still exist as actors. Sorting by
		// name makes picks and descriptions independent of the order in which the world lists its
		// actors, which may differ after a load.
		template<class T> TArray<T*> FindStanding() const
		{
			TArray<T*> Buildings;
			for (T* const Building : TActorRange<T>(World->Get()))
			{
				if (!Building->GetIsDismantled())
					Buildings.Add(Building);
			}
			Algo::Sort(Buildings, [](const T* A, const T* B) { return A->GetName() < B->GetName(); });
			return Buildings;
		}

		template<class T> T* PickStanding()
		{
			const TArray<T*> Buildings = FindStanding<T>();
			return Buildings.IsEmpty() ? nullptr : Buildings[Random.RandHelper(Buildings.Num())];
		}

		/** Lays a track from a point of a grid to one of the next column. The tracks outside the first and the last column turn back. */
		void LaySomewhere()
		{
			constexpr int32 LastColumn = 5, LastRow = 3;
			const auto GetLocation = [](int32 Column, int32 Row) { return FVector(Column * 6000.0, Row * 2000.0, 0.0); };
			// Column -1 stands for a bend at the western edge and column 5 for one at the eastern
			// edge. With -1, both ends fall on column 0: from row 1 to row 2, the track leaves (0,
			// 2000) westwards and comes back to (0, 4000) eastwards.
			const int32 Column = Random.RandRange(-1, LastColumn);
			const int32 Row = Random.RandRange(0, LastRow), NextRow = FMath::Clamp(Row + Random.RandRange(-1, 1), 0, LastRow);
			const FVector From = GetLocation(FMath::Max(Column, 0), Row), To = GetLocation(FMath::Min(Column + 1, LastColumn), NextRow);
			// A track may have been laid in either direction, so both orders of its ends count as
			// the same place.
			const auto LiesThere = [&](const AKRBuildableRailroadTrack* Track)
			{
				const FVector Start = Track->GetConnection(0)->GetComponentLocation(), End = Track->GetConnection(1)->GetComponentLocation();
				return (Start.Equals(From, 1.0) && End.Equals(To, 1.0)) || (Start.Equals(To, 1.0) && End.Equals(From, 1.0));
			};
			const FVector East = FVector::ForwardVector;
			// At the edges, an unchanged row would give a track without length, so that draw lays
			// nothing.
			if (From != To && !FindStanding<AKRBuildableRailroadTrack>().ContainsByPredicate(LiesThere))
				LayCurve(World->Get(), From, Column < 0 ? -East : East, To, Column == LastColumn ? -East : East);
		}

		void ChangeSomething()
		{
			AKRBuildableRailroadTrack* const Track = PickStanding<AKRBuildableRailroadTrack>();
			AKRBuildableRailroadSignal* const Signal = PickStanding<AKRBuildableRailroadSignal>();
			// Of 20 numbers, 0 to 7 lay a track, 8 to 13 place a signal, 14 places a train, 15
			// splits a track, 16 and 17 dismantle a track, and 18 and 19 a signal. A case whose
			// condition fails falls through: 15 on a short, empty track dismantles it, and 15 to
			// 17 on an occupied one can remove a signal instead, if there is one.
			const int32 Choice = Random.RandHelper(20);
			if (Choice < 8 || !Track)
				LaySomewhere();
			else if (Choice < 14)
			{
				UKRRailroadTrackConnectionComponent* const End = Track->GetConnection(Random.RandHelper(2));
				if (End->IsConnected() && !End->GetFacingSignal())
					PlaceSignal(End, Random.RandHelper(4) == 0 ? TEXT("Railroad/Build_RouteLamp") : TEXT("Railroad/Build_GuardLamp"));
			}
			else if (Choice == 14)
				PlaceTrain(Track, Track->GetLength() / 2.f, TEXT("D"));
			else if (Choice == 15 && Track->GetLength() > 2500.f)
				AKRBuildableRailroadTrack::Split(Track, 1000.f, true);
			else if (Choice < 18 && Track->GetVehicles().IsEmpty())
				IKRDismantleInterface::Execute_Dismantle(Track);
			else if (Signal)
				IKRDismantleInterface::Execute_Dismantle(Signal);
		}

		/** Lists which tracks share a block, and what each signal shows. */
		TArray<FString> Describe() const
		{
			TArray<FString> Lines;
			TMap<const FKRRailroadSignalBlock*, FString> Blocks; // Each is known by its first track.
			for (const AKRBuildableRailroadTrack* const Track : FindStanding<AKRBuildableRailroadTrack>())
			{
				// The pointer serves only as a key and is never dereferenced, so it need not keep
				// the block alive.
				const FKRRailroadSignalBlock* const Block = Track->GetSignalBlock().Pin().Get();
				// The first track by name lends its name to the block. So the text stays the same
				// when a rebuild or a load replaces the block objects.
				Lines.Add(FString::Printf(TEXT("%s: %s"), *Track->GetName(), Block ? *Blocks.FindOrAdd(Block, Track->GetName()) : TEXT("no block")));
			}
			for (const AKRBuildableRailroadSignal* const Signal : FindStanding<AKRBuildableRailroadSignal>())
				Lines.Add(FString::Printf(TEXT("%s: %s, %s, %i"), *Signal->GetName(), *UEnum::GetValueAsString(Signal->GetAspect()),
					*UEnum::GetValueAsString(Signal->GetBlockValidation()), Signal->GetVisualState()));
			return Lines;
		}
	};

	TEST_F(FRandomChanges, SignalsAreRightAtOnceAndStaySoAfterALoad)
	{
		for (int32 Seed = 0; Seed < 4; ++Seed)
		{
			Random.Initialize(SeedOf(Seed));
			World = &Open();
			for (int32 Step = 1; Step <= 120; ++Step)
			{
				SCOPED_TRACE(testing::Message() << "seed " << Seed << ", step " << Step);
				ChangeSomething();
				Advance(2.5, 0.25f);
				// Taken before the rebuild or load below, so that it holds what the gradual
				// updates have led to.
				const TArray<FString> Shown = Describe();
				// Steps 40, 80 and 120 go through a save and a load. The others force all graphs
				// to be built anew, which must not change anything.
				if (Step % 40 == 0)
				{
					World = &Restart(*World);
					Advance(0.5, 0.1f);
				}
				else
				{
					AKRRailroadSubsystem::Get(World->Get())->Debug_MarkAllGraphsAsChanged();
					Tick();
				}
				ASSERT_EQ(Describe(), Shown);
				ASSERT_TRUE(NetworksMatchConnections(World->Get()));
			}
			CloseWorld(*World);
		}
	}

	TEST_F(FRandomChanges, AClientSeesEachOfThem)
	{
		FTestWorld& Client = OpenClient(*World, "?Name=Ada");
		for (int32 Step = 1; Step <= 100; ++Step)
		{
			ChangeSomething();
			Advance(1.25, 0.25f);
			ASSERT_EQ(DescribeRailroad(Client), DescribeRailroad(*World)) << "step " << Step;
		}
		// The first client has followed each change, while this one gets the finished railroad in
		// one go.
		FTestWorld& Latecomer = OpenClient(*World, "?Name=Bo");
		Advance(2.0, 0.25f);
		EXPECT_EQ(DescribeRailroad(Latecomer), DescribeRailroad(*World));
	}

	TEST_F(FRandomChanges, ASignalRecoloursOnlyTheBlockThatItDividesAndSetsItsHalvesApart)
	{
		// There are more blocks than colours.
		const FRailroadDrawing Drawing(*World, { "+->-+->-+->-+->-+->-+->-+->-+->-+->-+" });
		constexpr int32 LastColumn = 36;
		Tick();
		const auto GetID = [&Drawing](int32 Column) { return Drawing.GetTrack(0, Column)->GetSignalBlockID(); };
		const auto GetColor = [&](int32 Column) { return AKRRailroadSubsystem::Get(World->Get())->GetBlockVisualizationColor(GetID(Column)); };
		for (int32 Joint = 4; Joint < LastColumn; Joint += 4)
		{
			TArray<int32> OldIDs;
			for (int32 Column = 1; Column < LastColumn; Column += 2)
				OldIDs.Add(GetID(Column));
			PlaceSignal(Drawing.FindEnd(0, Joint, true));
			Tick();
			int32 NumChanged = 0;
			// A signal at joint 4 divides the block of columns 3 and 5: one of the two keeps its
			// ID and the other gets a new one. Column / 2 turns the odd columns 1, 3, 5 into the
			// indices 0, 1, 2.
			for (int32 Column = 1; Column < LastColumn; Column += 2)
				NumChanged += GetID(Column) != OldIDs[Column / 2];
			EXPECT_EQ(NumChanged, 1) << Joint;
		}
		for (int32 Change = 0; Change < 100; ++Change)
		{
			// RandHelper(16) gives 0 to 15, hence the joints 4 to 34. Joint 2 is left alone, since
			// no signal leads into the track before it and it has no block to compare.
			const int32 Changed = 4 + 2 * Random.RandHelper(LastColumn / 2 - 2);
			if (AKRBuildableRailroadSignal* const Signal = Drawing.GetSignal(0, Changed))
				Signal->Destroy();
			else
				PlaceSignal(Drawing.FindEnd(0, Changed, true));
			Tick();
			for (int32 Joint = 4; Joint < LastColumn; Joint += 2)
				EXPECT_EQ(GetColor(Joint - 1) != GetColor(Joint + 1), Drawing.GetSignal(0, Joint) != nullptr) << "change " << Change << ", joint " << Joint;
		}
	}

	TEST_F(FRandomChanges, SignalsThatShowTheSameAsBeforeAreNotSentAgain)
	{
		const FRailroadDrawing Drawing(*World, { "+->->->-+" });
		OpenClient(*World, "?Name=Ada");
		Advance(10.0, 0.1f);
		UNetDriver& Driver = *(*World)->GetNetDriver();
		const UNetReplicationGraphConnection* const Client =
			CastChecked<UReplicationGraph>(Driver.GetReplicationDriver())->FindOrAddConnectionManager(Driver.ClientConnections[0]);
		// The entry must exist, so this may only be asked about actors that the connection already
		// knows.
		const auto IsAsleep = [Client](AActor* Actor) { return Client->ActorInfoMap.Find(Actor)->bDormantOnConnection; };
		AKRBuildableRailroadSignal* const Signal = Drawing.GetSignal(0, 6);
		AKRBuildableRailroadTrack* const Track = Drawing.GetTrack(0, 7);
		// A weak pointer, since a shared one would keep the old block alive and spoil the last
		// check.
		const TWeakPtr<FKRRailroadSignalBlock> OldBlock = Track->GetSignalBlock();
		Drawing.GetSignal(0, 2)->Destroy();
		for (int32 Frame = 0; Frame < 10; ++Frame)
		{
			// Looks after each frame, so that a short awakening is not missed.
			Tick();
			EXPECT_TRUE(IsAsleep(Signal) && IsAsleep(Track)) << Frame;
		}
		EXPECT_FALSE(OldBlock.IsValid()) << "The blocks have not been built anew.";
	}
}
