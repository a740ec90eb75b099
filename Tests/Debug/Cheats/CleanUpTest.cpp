/*
 * Applies cheats that act on a whole world and compares counts from before and after, so that
 * lost, doubled or forgotten things show up as a wrong number. The tests run in a standalone
 * world, where the player and the authority share one machine, and call the cheats directly
 * instead of typing them. OpenForHost must come first, because it sets the host that the other
 * helpers rely on. Where objects are removed, some tests go on to let time pass, collect garbage
 * or restart the world, as broken references may show only then.
 */
#include "CheatFixture.h"

#include "Belts.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "CountItems.h"
#include "FoliageType.h"
#include "InstancedFoliageActor.h"
#include "Inventory/KRCrate.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "LocalPlayer.h"
#include "LogLines.h"
#include "Machines.h"
#include "Pipes.h"
#include "Resources/KRItemDescriptor.h"
#include "Stations.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

// Cheats that change much at once must neither lose items nor leave anything broken behind.

namespace
{
	class CheatsCleanUp : public FCheatFixture
	{
	public:
		/** Opens a world with one player at its own machine, who has cheats. */
		FTestWorld& OpenForHost(const FString& URL = StartMap)
		{
			FTestWorld& World = OpenWorld(URL, { NM_Standalone });
			Host = CastChecked<AKRPlayerController>(AddLocalPlayer(World));
			// Gives the host time to get his body, which GetHostBody expects to find.
			Advance(1.0);
			Host->AddCheats(true);
			return World;
		}

		UKRCheatManager& GetHostCheats() const { return *Host->GetReplicatedCheatManager(); }
		AKRCharacterPlayer* GetHostBody() const { return CastChecked<AKRCharacterPlayer>(Host->GetPawn()); }

		/** Counts the items of a class, also those on the ground. */
		static int32 CountWithDrops(UWorld* World, UClass* ItemClass)
		{
			int32 Num = CountItems(World, ItemClass);
			for (TActorIterator<AKRItemPickup_Spawnable> It(World); It; ++It)
			{
				// A pickup holds items of one class, so it adds its full number or nothing.
				Num += It->GetPickupItems().Item.IsOf(ItemClass) ? It->GetNumItems() : 0;
			}
			return Num;
		}

		static int32 CountBelts(UWorld* World)
		{
			int32 Num = 0;
			for (TActorIterator<AKRBuildableConveyorBelt> It(World); It; ++It)
			{
				// Adds 1 or 0. A dismantled belt can still turn up in the iteration, and counting
				// it would spoil the comparison after a split or merge.
				Num += !It->GetIsDismantled();
			}
			return Num;
		}

		// Null until OpenForHost has run. GetHostCheats and GetHostBody use it without a check.
		AKRPlayerController* Host = nullptr;
	};
}

// Fills the pockets first, so that the contents of two crates find no free slot and the inventory
// has to grow. Two crates with 250 ore and 30 clay each must add exactly 500 ore and 60 clay.
TEST_F(CheatsCleanUp, AllItemsOfTheCratesArrive)
{
	FTestWorld& World = OpenForHost();
	UClass* const Ore = LoadContentClass(TEXT("Items/Desc_TinOre"));
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	UKRInventoryComponent& Inventory = *GetHostBody()->GetInventory();
	const int32 OldSize = Inventory.GetSizeLinear();
	// As many full stacks as there are slots leave no room, not even in a stack that was begun.
	for (int32 Slot = 0; Slot < OldSize; ++Slot)
	{
		Inventory.AddStack(FInventoryStack(UKRItemDescriptor::GetStackSize(Ore), Ore));
	}
	for (const double X : { 500.0, 1000.0 })
	{
		AKRCrate* Crate = nullptr;
		AKRItemPickup_Spawnable::SpawnInventoryCrate(World, { FInventoryStack(30, Clay), FInventoryStack(250, Ore) }, FVector(X, 0.0, 100.0), {}, Crate);
		ASSERT_NE(Crate, nullptr);
	}
	const int32 NumOre = Inventory.GetNumItems(Ore);
	GetHostCheats().CollectAllCrates();
	Advance(0.5);
	EXPECT_EQ(CountActors<AKRCrate>(World), 0) << "an empty crate goes";
	EXPECT_EQ(Inventory.GetNumItems(Ore), NumOre + 500);
	EXPECT_EQ(Inventory.GetNumItems(Clay), 60);
	EXPECT_GT(Inventory.GetSizeLinear(), OldSize);
}

// Sets up two kinds of bodies without a controller: Ada and Bob have left, while Cleo is present
// but drives. The cheats must move and purge the first two and leave Cleo's body alone.
TEST_F(CheatsCleanUp, AbsentPlayersLoseTheirBodiesButNotTheirItems)
{
	FTestWorld& World = OpenForHost();
	UClass* const Plate = LoadContentClass(TEXT("Items/Desc_TinPlate"));
	UClass* const Lantern = LoadContentClass(TEXT("Items/Desc_Lantern"));
	GetHostCheats().SetCentralStorageUploadSpeed(1000.f); // Nothing leaves the bodies that way during the test.
	TArray<AKRCharacterPlayer*> Bodies;
	for (const TCHAR* const Name : { TEXT("Ada"), TEXT("Bob"), TEXT("Cleo") })
	{
		APlayerController* const Guest = World.Join(FString(TEXT("?Name=")) + Name);
		ASSERT_TRUE(AdvanceUntil([&] { return Guest->GetPawn() != nullptr; }));
		AKRCharacterPlayer* const Body = CastChecked<AKRCharacterPlayer>(Guest->GetPawn());
		Body->GetInventory()->AddStack(FInventoryStack(70, Plate));
		// The items are spread over pockets, upload slot and arms, so a purge that forgets one of
		// these places changes the totals below.
		Body->GetUploadInventory()->AddStack(FInventoryStack(5, Plate));
		Body->GetEquipmentSlot(EEquipmentSlot::ES_ARMS)->AddStack(FInventoryStack(1, Lantern));
		Bodies.Add(Body);
	}
	// Cleo drives, so a vehicle is her pawn.
	AKRWheeledVehicle* const Truck = World->SpawnActor<AKRWheeledVehicle>(
		LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(FVector(2000, 0, 200)));
	Advance(1.0);
	ASSERT_TRUE(Truck->DriverEnter(Bodies[2]));
	Advance(0.5);
	// Makes sure that her body looks abandoned, though its player is still there. Without this the
	// test would not cover the case it is meant for.
	ASSERT_FALSE(Bodies[2]->IsPawnControlled());
	for (int32 Index = 0; Index < 2; ++Index)
	{
		World.Leave(CastChecked<APlayerController>(Bodies[Index]->GetController()));
	}
	Advance(0.5);

	// Noted before the call, since her body has to stay where it is while the others are brought.
	const FVector SeatOfCleo = Bodies[2]->GetActorLocation();
	GetHostCheats().BringAllUnpossessedPawnsHere();
	EXPECT_LT(FVector::Dist2D(Bodies[0]->GetActorLocation(), GetHostBody()->GetActorLocation()), 1.0);
	// The second body is put above the first, not into it.
	EXPECT_GT(Bodies[1]->GetActorLocation().Z, Bodies[0]->GetActorLocation().Z + 100.0);
	EXPECT_LT(FVector::Dist(Bodies[2]->GetActorLocation(), SeatOfCleo), 1.0);

	// Only a part of it finds room in his pockets.
	UKRInventoryComponent& Inventory = *GetHostBody()->GetInventory();
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	// Each pass fills one free slot with a full stack, and the loop ends when no index is left.
	// What the purged bodies carried then cannot all fit.
	while (Inventory.FindEmptyIndex() != INDEX_NONE)
	{
		Inventory.AddStackToIndex(Inventory.FindEmptyIndex(), FInventoryStack(UKRItemDescriptor::GetStackSize(Clay), Clay));
	}
	const int32 NumBodies = CountActors<AKRCharacterPlayer>(World);
	GetHostCheats().PurgeInactiveClientsFromSave(true);
	Advance(0.5);
	EXPECT_EQ(CountActors<AKRCharacterPlayer>(World), NumBodies - 2);
	EXPECT_TRUE(IsValid(Bodies[2]));
	// Each of the three had 70 + 5 = 75 plates, which makes 225 with those that Cleo still
	// carries. Her lantern is likewise part of the 3 below.
	EXPECT_EQ(CountWithDrops(World, Plate), 3 * 75);
	EXPECT_EQ(CountWithDrops(World, Lantern), 3);
	// Shows that the overflow really lay on the ground, so the totals above did test that way out.
	EXPECT_GT(CountActors<AKRItemPickup_Spawnable>(World), 0);
}

TEST_F(CheatsCleanUp, DeathMarkersAreKnownByTheirClassOrTheirName)
{
	FTestWorld& World = OpenForHost();
	const int32 NumActors = CountActors<AActor>(World);
	World->SpawnActor<AActor>(LoadContentClass(TEXT("/Tests/Character/DeathMarker")));
	FActorSpawnParameters Parameters;
	// This actor is of the plain engine class, so only its name can give it away. The other marker
	// is the reverse case, known by its class.
	Parameters.Name = TEXT("BP_DeathMarker_C_7");
	World->SpawnActor<AActor>(AActor::StaticClass(), FTransform::Identity, Parameters);
	ASSERT_EQ(CountActors<AActor>(World), NumActors + 2);
	GetHostCheats().PurgeDeathMarkersFromSave();
	// Back to the exact number from before: both markers are gone and nothing else went with them.
	EXPECT_EQ(CountActors<AActor>(World), NumActors);
}

TEST_F(CheatsCleanUp, AnAbsentDriverLeavesHisSeat)
{
	FTestWorld& World = OpenForHost();
	AKRWheeledVehicle* const Truck = World->SpawnActor<AKRWheeledVehicle>(
		LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(FVector(2000, 0, 200)));
	// The truck is used twice, first with the cheat that brings bodies and then with the one that
	// purges them. Either must free the seat, but only the purge may destroy the body.
	for (const bool bPurge : { false, true })
	{
		APlayerController* const Guest = World.Join(TEXT("?Name=Ada"));
		ASSERT_TRUE(AdvanceUntil([&] { return Guest->GetPawn() != nullptr; }));
		AKRCharacterPlayer* const Body = CastChecked<AKRCharacterPlayer>(Guest->GetPawn());
		ASSERT_TRUE(Truck->DriverEnter(Body));
		World.Leave(Guest);
		Advance(0.5);
		// Leaving the game does not empty the seat. If it did, the cheats would have nothing to do
		// here.
		ASSERT_EQ(Truck->GetDriver(), Body);
		bPurge ? GetHostCheats().PurgeInactiveClientsFromSave(false) : GetHostCheats().BringAllUnpossessedPawnsHere();
		EXPECT_EQ(Truck->GetDriver(), nullptr);
		EXPECT_EQ(IsValid(Body), !bPurge);
	}
}

// Splits and merges a run of two belts while items lie on it. The number of belts goes from 2 to 4
// to 1, and the number of ore must be the same at each stage.
TEST_F(CheatsCleanUp, ALoadedBeltKeepsItsItemsWhenItIsSplitAndMerged)
{
	FTestWorld& World = OpenForHost();
	UClass* const Ore = LoadContentClass(TEXT("Items/Desc_TinOre"));
	AKRBuildableStorage* const Storage = SpawnStorage(World, FVector(0, 5000, 0), Ore, 20);
	const TArray<AKRBuildableConveyorBelt*> Belts = SpawnBeltRun(World, SlowBelt, FVector(1000, 5000, 0), { 800.f, 800.f }, GetOutput(Storage));
	Advance(12.0);
	// Cuts the run off from the storage, so that no more ore flows onto it while belts are
	// replaced.
	Belts[0]->GetConnection0()->ClearConnection();
	const int32 Before = CountItems(World, Ore);
	// With empty belts the equal counts below would prove nothing.
	ASSERT_GT(Belts[0]->GetItems().Num() + Belts[1]->GetItems().Num(), 5);

	GetHostCheats().SplitAllConveyors();
	Advance(0.5);
	EXPECT_EQ(CountBelts(World), 4);
	EXPECT_EQ(CountItems(World, Ore), Before);
	GetHostCheats().MergeAllConveyors();
	Advance(0.5);
	EXPECT_EQ(CountBelts(World), 1);
	EXPECT_EQ(CountItems(World, Ore), Before);

	SpawnBeltRun(World, SlowBelt, FVector(1000, 8000, 0), { 800.f, 800.f });
	GetHostCheats().MergeAllConveyors();
	Advance(0.5);
	// One merged belt and the two of the new run make 3. Had the new run been merged on its own,
	// there would be 2.
	EXPECT_EQ(CountBelts(World), 3) << "two chains are not merged";
}

// Purges the train, its time table and the station's identifier while track, station and vehicles
// stay. It then removes a vehicle and restarts, to see that what is left can still form a train.
TEST_F(CheatsCleanUp, TheRailroadOutlivesThePurgeOfItsTrains)
{
	FTestWorld& World = OpenForHost();
	AKRBuildableRailroadTrack* const Track = LayTrack(World, FVector(-8000, 9000, 0), FVector(8000, 9000, 0));
	AKRBuildableRailroadStation* const Station = PlaceStation(Track, TEXT("Reedmouth"));
	PowerTracks(Track);
	AKRTrain* const Train = PlaceTrain(Track, 5000.f, TEXT("DHH"));
	// A copy, because the list belongs to the train, which the purge removes.
	const TArray<AKRRailroadVehicle*> Vehicles(Train->GetConsist().Vehicles);
	Schedule(Train, { Station });
	Advance(3.0);
	const FLogLines Log(TEXT("LogCheatManager"));
	GetHostCheats().PurgeAllTrainState();
	EXPECT_TRUE(Log.Contains(TEXT("PurgeAllTrainState, 1, 1, 1")));
	Advance(1.0);
	// Frees what was destroyed, so a reference that was left behind can show itself in the second
	// that follows.
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	Advance(1.0);
	// Counts cannot be negative, so a sum of 0 means that none of the three kinds is left.
	EXPECT_EQ(CountActors<AKRTrain>(World) + CountActors<AKRRailroadTimeTable>(World) + CountActors<AKRTrainStationIdentifier>(World), 0);
	Vehicles[2]->Destroy();
	EXPECT_EQ(Vehicles[1]->GetNextVehicle(), nullptr) << "nothing stays coupled to a vehicle that is gone";
	Advance(0.5);

	FTestWorld& Loaded = Restart(World);
	Advance(2.0);
	ASSERT_EQ(CountActors<AKRTrain>(Loaded), 1);
	// Of the three vehicles in DHH the last was destroyed, so the two that remain make up the new
	// train.
	EXPECT_EQ(DrawTrain(FindActor<AKRTrain>(Loaded)), TEXT("DH"));
	EXPECT_NE(FindActor<AKRBuildableRailroadStation>(Loaded)->GetStationIdentifier(), nullptr);
}

// Asking for 1 removes 1 + 2 = 3 plants of each type: 5 alders become 2, and 4 bushes become 1.
// Asking for 0 in bulk still takes up to 2, which clears both, even the type with a single plant
// left.
TEST_F(CheatsCleanUp, TheFoliageCheatsTakeTwoMorePlantsThanAsked)
{
	FTestWorld& World = OpenForHost(TEXT("/Tests/Maps/Garden"));
	const auto CountPlants = [&](const TCHAR* Type)
	{
		UFoliageType* const FoliageType = LoadObject<UFoliageType>(nullptr, *FString::Printf(TEXT("/Game/World/Plants.Foliage_%s"), Type));
		const FFoliageInfo* const Info = FindActor<AInstancedFoliageActor>(World)->FindInfo(FoliageType);
		// A type without an entry or component counts as 0, so the helper also works once its last
		// plant is gone.
		return Info && Info->GetComponent() ? Info->GetComponent()->GetInstanceCount() : 0;
	};
	ASSERT_EQ(CountPlants(TEXT("Alder")), 5);
	ASSERT_EQ(CountPlants(TEXT("BogberryBush")), 4);
	GetHostCheats().Foliage_RemoveOneByOne(1);
	EXPECT_EQ(CountPlants(TEXT("Alder")), 2);
	EXPECT_EQ(CountPlants(TEXT("BogberryBush")), 1);
	GetHostCheats().Foliage_RemoveInBulk(0);
	EXPECT_EQ(CountPlants(TEXT("Alder")) + CountPlants(TEXT("BogberryBush")), 0);
}

// Overlaps two hiding modes and ends them one after the other. Ending one may reveal only what it
// has hidden itself.
TEST_F(CheatsCleanUp, HidingEndsWithWhatItHasHidden)
{
	FTestWorld& World = OpenForHost();
	AKRBuildable* const Depot = SpawnBuilding(World, TEXT("Buildables/Build_Depot"), FVector(0, 5000, 0));
	// Hidden by neither cheat, so it must still be hidden after a mode has ended.
	AActor* const HiddenBefore = World->SpawnActor<AActor>();
	HiddenBefore->SetActorHiddenInGame(true);
	UKRCheatManager& Cheats = GetHostCheats();
	EXPECT_FALSE(Cheats.ShowFactoryOnly_Get() || Cheats.HideFactoryOnly_Get());
	Cheats.ShowFactoryOnly(true);
	EXPECT_TRUE(GetHostBody()->IsHidden() && !Depot->IsHidden() && Cheats.ShowFactoryOnly_Get());
	Cheats.HideFactoryOnly(true);
	EXPECT_TRUE(Depot->IsHidden() && Cheats.HideFactoryOnly_Get());
	Cheats.ShowFactoryOnly(false);
	// The body returns with the end of the first mode, while the depot stays hidden because the
	// second is still on.
	EXPECT_TRUE(!GetHostBody()->IsHidden() && Depot->IsHidden() && HiddenBefore->IsHidden());
	Cheats.HideFactoryOnly(false);
	EXPECT_FALSE(Depot->IsHidden());
}

TEST_F(CheatsCleanUp, PipesAreTunedAndReported)
{
	FTestWorld& World = OpenForHost();
	AKRBuildablePipeline* const Pipe = SpawnPipe(World, FVector(0, 5000, 100), FVector(1500, 5000, 100));
	Advance(0.5);
	// A reference into the pipe, so later reads see what the cheats have changed.
	FFluidBox& Box = *Pipe->GetFluidBox();
	UKRCheatManager& Cheats = GetHostCheats();
	Cheats.Pipe_FillFirstInEachNetwork();
	// The box is filled beyond its nominal content: a maximum of 2 with an overfill of 0.25 gives
	// 2.5.
	EXPECT_FLOAT_EQ(Box.Content, Box.MaxContent * (1.f + Box.MaxOverfillPct));

	const float OldMax = Box.MaxContent, OldFill = Box.GetFill();
	// The new minimum is twice the present maximum, so the box has to grow, while its fill must
	// stay the same.
	Cheats.Pipe_TweakMinimumMaxContent(OldMax * 2.f, true);
	EXPECT_FLOAT_EQ(Box.MaxContent, OldMax * 2.f);
	EXPECT_FLOAT_EQ(Box.GetFill(), OldFill);

	Cheats.Pipe_TweakOverfill(0.f, 0.5f);
	// A request for 0 ends at 0.1001, so there is a lower bound just above a tenth.
	EXPECT_FLOAT_EQ(Box.MaxOverfillPct, 0.1001f);
	Box.MaxOverfillPct = 0.05f;
	Cheats.Pipe_TweakOverfill(0.5f, 0.5f);
	EXPECT_FLOAT_EQ(Box.MaxOverfillPct, 0.05f) << "a box that was built with little overfill keeps it";

	// The flow of one factory step must fit between the full box and its pressure.
	Box.MaxContent = 0.1f;
	Box.MaxOverfillPct = 0.5f;
	Cheats.Pipe_TweakMaximumFlow(10.f);
	const FLogLines Log(TEXT("LogCheatManager"));
	Cheats.Pipe_PrintMinSizes();
	// The overfill is 0.1 * 0.5 = 0.05. The second figure lies close to 0.025, where rounding to
	// two decimals can go either way, so both results are accepted.
	EXPECT_TRUE(
		Log.Contains(TEXT("Overfill: 0.05 m3, Overfill (Non Pressurized): 0.03 m3, Flow: 10.00 m3/s")) || Log.Contains(TEXT("(Non Pressurized): 0.02 m3")));
	EXPECT_TRUE(Log.Contains(TEXT("may not support maximum flow rate")));
	Cheats.Pipe_ResetAll();
	EXPECT_EQ(Box.Content, 0.f);
	Advance(0.5);
}
