/*
 * Compares what radar towers report with a plain recount made by the test. One test spreads listed
 * things around three towers, takes them away one by one and restarts between rounds, another
 * switches the power of towers and counts how often nodes are revealed, and the last uses a real
 * pickup of the level. Towers belong to a world, so after a restart they are looked up again by
 * their site, while the list of things lives on in the test and is assigned to the new world.
 */
#include "Buildables/KRBuildableRadarTower.h"
#include "FindActor.h"
#include "LevelThings.h"
#include "MapFixture.h"
#include "Math/RandomStream.h"
#include "PowerGrid.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Representation/KRRadarTowerRepresentation.h"
#include "Resources/KRResourceDeposit.h"
#include "ValueOf.h"
#include "SeedOf.h"

namespace
{
	using FCounts = TMap<TSubclassOf<UKRItemDescriptor>, int32>;

	class Spires : public FMapFixture
	{
	public:
		// Measured flat, without height, by the recounts below.
		static constexpr double Reach = 30000.0;

		/** Places of towers whose ranges overlap. */
		inline static const FVector Sites[] = { FVector(-30000, 2000, 0), FVector(-5000, -4000, 0), FVector(30000, 10000, 0) };

		static void Unlock(FTestWorld& Server)
		{
			AKRSchematicManager::Get(Server.Get())->GiveAccessToSchematic(LoadContentClass(TEXT("Map/Milestone_Surveying")), nullptr, false, true);
		}

		/** Returns a level's worth of pickups, wrecks and wallows. None of them is loaded. */
		static TArray<FLevelThing> ScatterThings(FRandomStream& Random, int32 Num)
		{
			const TCHAR* const Kinds[] = { TEXT("Inventory/Pickup_TorchReed"), TEXT("Inventory/Pickup_Keepsake"), TEXT("Tutorial/Pickup_OreHeap"),
				TEXT("Map/DropPod_CourierWreck"), TEXT("Map/Char_MarshBoar") };
			TArray<FLevelThing> Things;
			for (int32 Index = 0; Index < Num; ++Index)
			{
				FWorldScannableData& Data = Things.AddDefaulted_GetRef().Data;
				Data.ActorClass = LoadContentClass(Kinds[Random.RandHelper(UE_ARRAY_COUNT(Kinds))]);
				// The last part counts from 1, so things have distinct GUIDs, and the same ones
				// whenever the list is assigned again.
				Data.ActorGuid = FGuid(1, 2, 3, Index + 1);
				// Heights go up to 50000 in both directions, more than the reach of 30000. A thing
				// 50000 above a tower still counts, so a tower that measured in three dimensions
				// would be caught.
				Data.ActorLocation = FVector(Random.RandRange(-60000, 60000), Random.RandRange(-40000, 40000), Random.RandRange(-50000, 50000));
			}
			return Things;
		}

		/** Counts what a tower should know, one thing after the other. */
		static FCounts Count(const AKRBuildableRadarTower& Tower, const TArray<FLevelThing>& Things)
		{
			FCounts Counts;
			// The kinds come from the tower itself, so the recount follows what is unlocked at the
			// moment.
			for (const TSubclassOf<UKRItemDescriptor> Kind : Tower.GetAvailableScannableDescriptors())
			{
				const int32 Num = Things
									  .FilterByPredicate(
										  [&](const FLevelThing& Thing)
										  {
											  return !Thing.bIsGone && FVector::Dist2D(Thing.Data.ActorLocation, Tower.GetActorLocation()) < Reach
												  && Thing.Data.ActorClass->IsChildOf(UKRItemDescriptor::GetClassToScanFor(Kind));
										  })
									  .Num();
				// A kind without finds gets no entry. Otherwise the text would contain a line such
				// as "X 0" that the tower's counts do not have.
				if (Num > 0)
				{
					Counts.Add(Kind, Num);
				}
			}
			return Counts;
		}

		static FString Describe(const FCounts& Counts)
		{
			TArray<FString> Lines;
			for (const auto& [Kind, Num] : Counts)
			{
				Lines.Add(FString::Printf(TEXT("%s %d"), *Kind->GetName(), Num));
			}
			// The order of a map depends on how it was filled, so the lines are sorted before they
			// are joined.
			Lines.Sort();
			return FString::Join(Lines, TEXT(", "));
		}

		static int32 CountReveals(AKRResourceNodeBase* Node) { return ValueOf<int32>(Node, TEXT("mServerMapReveals")); }
	};
}

TEST_F(Spires, CountWhatIsLeftAroundThemThroughLossesUnlocksAndRestarts)
{
	FRandomStream Random(SeedOf(3));
	FTestWorld* Server = &Open();
	for (const FVector& Site : Sites)
	{
		SpawnBuilding(*Server, TEXT("Map/Build_WatchSpire"), Site);
	}
	TArray<FLevelThing> Things = ScatterThings(Random, 300);
	for (int32 Round = 0; Round < 3; ++Round)
	{
		AssignThings(*Server, Things);
		for (int32 Step = 0; Step < 30; ++Step)
		{
			if (Round == 1 && Step == 10)
			{
				// The unlock comes in the middle of the second round, when the towers have already
				// counted. They have to count again, and the third round shows that the unlock
				// survives a restart.
				Unlock(*Server);
			}
			for (const FVector& Site : Sites)
			{
				const AKRBuildableRadarTower* const Tower = FindBuildingAt<AKRBuildableRadarTower>(*Server, Site);
				ASSERT_EQ(Describe(Tower->GetScannedDescriptorCounts()), Describe(Count(*Tower, Things))) << Round << ": " << Step;
			}
			// The same thing may be reported again.
			TakeThing(*Server, Things[Random.RandHelper(Things.Num())]);
		}
		Server = &Restart(*Server);
	}
	const AKRBuildableRadarTower* const Tower = FindBuildingAt<AKRBuildableRadarTower>(*Server, Sites[1]);
	AssignThings(*Server, Things);
	// Ensures that the comparisons above were not between empty texts.
	EXPECT_EQ(Tower->GetScannedDescriptorCounts().Num(), 4) << "The spire has found something of every kind.";
}

TEST_F(Spires, RevealNodesAndTellTheirFindsWhileTheyHavePower)
{
	FRandomStream Random(SeedOf(4));
	FTestWorld& Server = Open();
	FTestWorld& Client = Connect(Server, TEXT("Ada"));
	Unlock(Server);
	AssignThings(Server, ScatterThings(Random, 100));
	AKRBuildablePowerPole* const Source = SpawnPowerSource(Server, FVector(0, 0, 5000), 1000.f);
	// A wire that is not null means that the tower at the same index has power. All three start
	// without.
	AKRBuildableWire* Wires[UE_ARRAY_COUNT(Sites)] = {};
	for (const FVector& Site : Sites)
	{
		SpawnBuilding(Server, TEXT("Map/Build_WatchSpire"), Site);
	}

	const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get(Server.Get());
	int32 MostReveals = 0;
	// The expected number of reveals is the number of towers with power in reach: a node within
	// two such ranges has 2, and drops to 1 when one wire goes.
	const auto ExpectNodes = [&]
	{
		for (TActorIterator<AKRResourceNodeBase> It(Server.Get()); It; ++It)
		{
			const bool bIsScannable = !It->IsA<AKRResourceDeposit>() && Unlocks->IsNodeScannable({ It->GetResourceClass(), It->GetResourceNodeType() });
			int32 Num = 0;
			// For nodes that cannot be scanned the loop does not run, so they must have no reveals
			// at all.
			for (int32 Index = 0; bIsScannable && Index < int32(UE_ARRAY_COUNT(Sites)); ++Index)
			{
				Num += Wires[Index] && FVector::Dist2D(It->GetActorLocation(), Sites[Index]) < Reach;
			}
			EXPECT_EQ(CountReveals(*It), Num) << testing::PrintToString(It->GetName());
			MostReveals = FMath::Max(MostReveals, Num);
		}
	};
	for (int32 Step = 0; Step < 20; ++Step)
	{
		SCOPED_TRACE(Step);
		const int32 Index = Random.RandHelper(UE_ARRAY_COUNT(Sites));
		AKRBuildableRadarTower* const Tower = FindBuildingAt<AKRBuildableRadarTower>(Server, Sites[Index]);
		// Each step flips the power of one tower, so gaining and losing it are both tested, in
		// changing combinations.
		if (Wires[Index])
		{
			Wires[Index]->Destroy();
			Wires[Index] = nullptr;
		}
		else
		{
			Wires[Index] = Wire(Source, Tower);
		}
		Advance(8);
		ExpectNodes();

		AKRBuildableRadarTower* const Seen = FindBuildingAt<AKRBuildableRadarTower>(Client, Sites[Index]);
		ASSERT_TRUE(Seen && Seen->FindRadarTowerRepresentation());
		TArray<FScanObjectPair> Signals;
		TArray<TSubclassOf<UKRItemDescriptor>> Fauna;
		Seen->FindRadarTowerRepresentation()->GetFoundWeakSignals(Signals);
		Seen->FindRadarTowerRepresentation()->GetFoundFauna(Fauna);
		// Finds may be signals or fauna, so one of the two lists is enough. Without power both
		// must be empty.
		EXPECT_EQ(Signals.Num() + Fauna.Num() > 0, Wires[Index] != nullptr) << "The representation at the client tells the finds of a tower with power.";
	}
	// Guards against a run in which no node was ever in reach, where zeros would match zeros.
	EXPECT_GT(MostReveals, 0);
}

TEST_F(Spires, SeeTheLastPickupOfTheLevelGo)
{
	// The real way of a loss: the level's own lists, a pickup that a player takes, and a save without it.
	FTestWorld* Server = &Open();
	Unlock(*Server);
	AKRItemPickup* Keepsake = nullptr;
	for (TActorIterator<AKRItemPickup> It(Server->Get(), LoadContentClass(TEXT("Inventory/Pickup_Keepsake"))); It; ++It)
	{
		Keepsake = *It;
	}
	ASSERT_TRUE(Keepsake);
	const FVector Site = Keepsake->GetActorLocation() + FVector(0, 2000, 0);
	SpawnBuilding(*Server, TEXT("Map/Build_WatchSpire"), Site);
	// Captures the pointer by reference, so after the restart the same lambda asks the tower in
	// the new world.
	const auto CountKeepsakes = [&]
	{
		const int32* const Num = FindBuildingAt<AKRBuildableRadarTower>(*Server, Site)
									 ->GetScannedDescriptorCounts()
									 .Find(TSubclassOf<UKRItemDescriptor>(LoadContentClass(TEXT("Items/Desc_Keepsake"))));
		// A kind with no finds left has no entry. If this was the last keepsake, the count goes
		// from 1 to a missing entry, which reads as 0.
		return Num ? *Num : 0;
	};
	const int32 Before = CountKeepsakes();
	EXPECT_GT(Before, 0);
	Keepsake->Destroy();
	Advance(1);
	EXPECT_EQ(CountKeepsakes(), Before - 1);
	Server = &Restart(*Server);
	EXPECT_EQ(CountKeepsakes(), Before - 1);
}
