/*
 * Opens, powers, loots and reloads the crashed pods of the moor. Players act through the remote
 * call object of their own client, so the tests read the server for what has happened and the
 * client for what a player may see. LootOf collects the pickups that a pod owns. Several tests
 * change significance by hand in place of a player who comes or goes. Pods are looked up by name
 * again after a reload or a streamed level, as the earlier actors are gone.
 */
#include "FindsFixture.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Map/KRScannableSubsystem.h"
#include "Math/RandomStream.h"
#include "Player/KRPlayerState.h"
#include "PowerGrid.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "SetValue.h"
#include "WindowCalls.h"
#include "World/KRCrashSiteDebris.h"
#include "World/KRDropPod.h"
#include "SeedOf.h"

class Wrecks : public FFindsFixture
{
public:
	static AKRDropPod* PodOn(UWorld* World, const TCHAR* Name = TEXT("Wreck")) { return FindActor<AKRDropPod>(World, Name); }
	// The object belongs to the client's world, so its Server_ calls start there and are given the
	// client's own copies of pods and inventories.
	static UWindowCalls& CallsOf(const FPlayer& Player) { return *UKRRemoteCallObject::GetOfFirstPlayer<UWindowCalls>(Player.Client->Get()); }

	/** Lets a player who stands before the wreck open its window. */
	void Search(const FPlayer& Player, const TCHAR* Name = TEXT("Wreck"))
	{
		LookAt(Player, PodOn(*Server, Name)->GetActorLocation() + FVector(-260, 0, 85));
		CallsOf(Player).Server_BeginUse(PodOn(*Player.Client, Name));
		Advance(0.5);
	}

	// Pickups lie loose in the world and are told apart by their owner. The pod must not be null,
	// since it leads to the world.
	static TArray<FInventoryStack> LootOf(const AKRDropPod* Pod)
	{
		TArray<FInventoryStack> Loot;
		for (TActorIterator<AKRItemPickup_Spawnable> It(Pod->GetWorld()); It; ++It)
		{
			if (It->GetOwner() == Pod)
			{
				Loot.Add(It->GetPickupItems());
			}
		}
		return Loot;
	}
};

TEST_F(Wrecks, APodOpensForItsPriceAndShowsItsContentsOnlyToWhoeverSearchesIt)
{
	UClass* const Plates = LoadContentClass(TEXT("Items/Desc_TinPlate"));
	UClass* const Reel = LoadContentClass(TEXT("Research/Desc_MemoryReel"));
	const FPlayer Ada = Enter(TEXT("Ada"), FVector(2400, 0, 0));
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(2400, 300, 0));
	UKRInventoryComponent* const Bag = Ada.OnServer->GetInventory();
	const AKRDropPod* const Pod = PodOn(*Server);
	Bag->AddStack(FInventoryStack(4, Plates));
	Search(Ada);
	EXPECT_EQ(CallsOf(Ada).GetUsedActor(), PodOn(*Ada.Client));
	CallsOf(Ada).Server_OpenDropPod();
	Advance(0.3);
	EXPECT_FALSE(Pod->HasBeenOpened()) << "The price is five plates.";
	CallsOf(Ada).Server_MoveStack(Ada.Own->GetInventory(), 0, PodOn(*Ada.Client)->GetLootInventory(), 0);
	Advance(0.3);
	EXPECT_EQ(Bag->GetNumItems(Plates), 4) << "The place in the pod is for the reward.";

	// Ada now has 4 + 3 = 7 plates. Ben's call must fail, and of her two calls only one may be
	// charged: 7 - 5 = 2.
	Bag->AddStack(FInventoryStack(3, Plates));
	CallsOf(Ben).Server_OpenDropPod(); // He does not search it.
	CallsOf(Ada).Server_OpenDropPod();
	CallsOf(Ada).Server_OpenDropPod();
	Advance(0.5);
	EXPECT_EQ(Bag->GetNumItems(Plates), 2);
	EXPECT_TRUE(PodOn(*Ada.Client)->HasBeenOpened() && PodOn(*Ben.Client)->HasBeenOpened());
	EXPECT_EQ(PodOn(*Ada.Client)->GetLootInventory()->GetNumItems(Reel), 1);
	EXPECT_EQ(PodOn(*Ben.Client)->GetLootInventory()->GetNumItems(nullptr), 0);

	CallsOf(Ada).Server_MoveStack(PodOn(*Ada.Client)->GetLootInventory(), 0, Ada.Own->GetInventory(), INDEX_NONE);
	Advance(0.5);
	EXPECT_EQ(Bag->GetNumItems(Reel), 1);
	EXPECT_TRUE(AKRScannableSubsystem::Get(Server->Get())->HasDropPodBeenLooted(Pod->GetDropPodGuid()));
	EXPECT_EQ(AKRStatisticsSubsystem::Get(Server->Get())->Stat_GetNumItemsPickedUp(Reel, Ada.OnServer->GetPlayerState<AKRPlayerState>()), 1);
}

TEST_F(Wrecks, ARewardCountsAsFoundWhetherItIsTakenOrExchanged)
{
	UClass* const Reel = LoadContentClass(TEXT("Research/Desc_MemoryReel"));
	const FPlayer Ada = Enter(TEXT("Ada"), FVector(0, 6000, 0));
	UKRInventoryComponent* const Bag = Ada.OnServer->GetInventory();
	// The clay lies in slot 1 for the second pod, where it is moved onto the place of the reward,
	// which has to come back into the bag in exchange.
	Bag->AddStackToIndex(1, FInventoryStack(3, LoadContentClass(TEXT("Items/Desc_Clay"))));
	int32 NumFound = 0;
	for (const TCHAR* const Name : { TEXT("FirstHungryWreck"), TEXT("SecondHungryWreck") })
	{
		AKRDropPod* const Pod = PodOn(*Server, Name);
		SetValue(Pod, TEXT("mUnlockCost"), FKRDropPodUnlockCost());
		ASSERT_TRUE(Pod->OpenDropPod(Ada.OnServer));
		if (NumFound++ == 0)
		{
			UKRInventoryLibrary::MoveInventoryItem(Pod->GetLootInventory(), 0, Bag, 0);
		}
		else
		{
			UKRInventoryLibrary::MoveInventoryItem(Bag, 1, Pod->GetLootInventory(), 0);
		}
		Advance(0.2);
		EXPECT_TRUE(Pod->HasBeenLooted());
		EXPECT_EQ(Bag->GetNumItems(Reel), NumFound);
		EXPECT_EQ(AKRStatisticsSubsystem::Get(Server->Get())->Stat_GetNumItemsPickedUp(Reel, Ada.OnServer->GetPlayerState<AKRPlayerState>()), NumFound);
	}
}

TEST_F(Wrecks, TheFirstPlayerWhoComesNearFindsLootThatNeverComesBack)
{
	EXPECT_TRUE(LootOf(PodOn(*Server)).IsEmpty());
	const FPlayer Ada = Enter(TEXT("Ada"), FVector(2400, 0, 0));
	ASSERT_TRUE(AdvanceUntil([&] { return !LootOf(PodOn(*Server)).IsEmpty(); }, 5.0));
	const int32 NumDrops = LootOf(PodOn(*Server)).Num();
	EXPECT_EQ(FindActor<AKRItemPickup_Spawnable>(*Server, TEXT("Crash_ItemPickup_0"))->GetActorLocation(), FVector(3700, 0, 0));

	// There are two ways of coming back: to walk away and return in the same world, then to save,
	// reopen and enter anew. Either way the number of drops must neither grow nor shrink.
	for (const bool bRestarts : { false, true })
	{
		MoveTo(Ada, FVector(-25000, 0, 0));
		Advance(2.0);
		if (bRestarts)
		{
			CloseWorld(*Ada.Client);
			Save(*Server);
			ReopenMoor();
			Enter(TEXT("Ada"), FVector(2400, 0, 0));
		}
		else
		{
			MoveTo(Ada, FVector(2400, 0, 0));
		}
		Advance(2.0);
		EXPECT_EQ(LootOf(PodOn(*Server)).Num(), NumDrops);
	}
}

TEST_F(Wrecks, LootKeepsToItsTableWhateverIsDrawn)
{
	constexpr int32 PoolSize = 3;
	const TCHAR* const Items[] = { TEXT("Items/Desc_TinPlate"), TEXT("Items/Desc_TinOre"), TEXT("Items/Desc_Clay"), TEXT("Items/Desc_TorchReed"),
		TEXT("Items/Desc_SurveyStone"), TEXT("Equipment/Desc_Bogberries") };
	constexpr EKRDropPodDebrisRarity Rarities[] = { EKRDropPodDebrisRarity::Common, EKRDropPodDebrisRarity::Rare };
	FRandomStream Random(SeedOf(11));
	for (int32 Round = 0; Round < 60; ++Round)
	{
		SCOPED_TRACE(Round);
		FKRDropPodDebrisPackage Package;
		TMap<EKRDropPodDebrisRarity, int32> Overrides;
		for (int32 Index = 0; Index < 2; ++Index)
		{
			FKRDropPodDebrisGroup& Group = Package.ItemGroups.AddDefaulted_GetRef();
			Group.Rarity = Rarities[Index];
			// MinItems runs from 0 to 3 and MaxItems from 0 to 4, each drawn on its own, so a
			// minimum of 3 may meet a maximum of 1. The check further down then takes the larger,
			// 3, as the most.
			Group.MinItems = Random.RandHelper(4);
			Group.MaxItems = Random.RandHelper(5);
			for (int32 Entry = 0; Entry < PoolSize; ++Entry)
			{
				const float Smallest = 0.1f + Random.FRand() * 0.4f;
				// The groups take the items 0 to 2 and 3 to 5, with none in common, so the class
				// of a stack tells its group. Both sizes are shares of a full stack, and the
				// larger one does not exceed 1.
				Group.ItemPool.Add({ LoadContentClass(Items[Index * PoolSize + Entry]), Smallest, Smallest + Random.FRand() * 0.5f });
			}
			if (Random.RandHelper(3) == 0)
			{
				Overrides.Add(Group.Rarity, Random.RandHelper(6));
			}
		}
		// Tier 0 holds an empty package, so loot shows that the pod has picked tier 1.
		ChangeDefaults<UKRDropPodSettings>()->mDebrisPackageTiers = { FKRDropPodDebrisPackage(), Package };

		const FTransform Place(FRotator(0, 90, 0), FVector(-20000, Round * 300, 0));
		AKRCrashSiteDebris* const Site = Server->Get()->SpawnActor<AKRCrashSiteDebris>(AKRCrashSiteDebris::StaticClass(), Place);
		TArray<FTransform> Places;
		Places.SetNum(Random.RandHelper(8));
		SetValue(Site, TEXT("mSavedItemDropSpawnLocations"), Places);
		AKRDropPod* const Pod = Server->Get()->SpawnActorDeferred<AKRDropPod>(LoadContentClass(TEXT("Map/DropPod_CourierWreck")), Place);
		SetValue(Pod, TEXT("mDebrisTier"), 1);
		SetValue(Pod, TEXT("mDebrisRarityOverrides"), Overrides);
		Pod->FinishSpawning(Place);
		// No crash site is linked yet. This early call must leave the pod able to drop its loot
		// later.
		IKRSignificanceInterface::Execute_GainedSignificance(Pod);
		EXPECT_TRUE(LootOf(Pod).IsEmpty()) << "It waits for its crash site.";
		SetValue(Pod, TEXT("mLinkedCrashSiteDebris"), TSoftObjectPtr<AKRCrashSiteDebris>(Site));
		IKRSignificanceInterface::Execute_GainedSignificance(Pod);
		// The repeated call must add nothing. A class that dropped twice would make Found smaller
		// than Loot.
		IKRSignificanceInterface::Execute_GainedSignificance(Pod);

		const TArray<FInventoryStack> Loot = LootOf(Pod);
		int32 Fewest = 0, Most = 0;
		TSet<UClass*> Found;
		for (const FKRDropPodDebrisGroup& Group : Package.ItemGroups)
		{
			// An override replaces both bounds, and the size of the pool caps them: an override of
			// 5 gives 3 and 3, one of 0 gives 0 and 0.
			const int32* const Override = Overrides.Find(Group.Rarity);
			const int32 GroupMost = FMath::Min(Override ? *Override : FMath::Max(Group.MinItems, Group.MaxItems), PoolSize);
			Fewest += FMath::Min(Override ? *Override : Group.MinItems, PoolSize);
			Most += GroupMost;
			int32 NumOfGroup = 0;
			for (const FKRDropPodDebrisItemEntry& Entry : Group.ItemPool)
			{
				for (const FInventoryStack& Stack : Loot)
				{
					if (Stack.Item.ItemClass.Get() == Entry.ItemClass.Get())
					{
						const float StackSize = float(UKRItemDescriptor::GetStackSize(Stack.Item.ItemClass));
						// The limits are rounded outwards, so the pod may round either way. For a
						// full stack of 50 and a share of 0.25, the 12.5 items give a lower limit
						// of 12.
						EXPECT_GE(Stack.NumItems, FMath::FloorToInt(StackSize * Entry.MinStackSize));
						EXPECT_LE(Stack.NumItems, FMath::CeilToInt(StackSize * Entry.MaxStackSize));
						Found.Add(Entry.ItemClass.Get());
						++NumOfGroup;
					}
				}
			}
			EXPECT_LE(NumOfGroup, GroupMost);
		}
		EXPECT_EQ(Found.Num(), Loot.Num()) << "Each item is drawn once.";
		// The number of places caps the loot too: with bounds of 4 and 6 but only 2 places, both
		// limits become 2.
		EXPECT_GE(Loot.Num(), FMath::Min(Fewest, Places.Num()));
		EXPECT_LE(Loot.Num(), FMath::Min(Most, Places.Num()));
	}
}

TEST_F(Wrecks, AWiredPodKeepsItsPowerWhoeverLeavesOrSaves)
{
	const TCHAR* const Names[] = { TEXT("FirstHungryWreck"), TEXT("SecondHungryWreck") };
	const FVector PlaceOfPole(1500, 9000, 0);
	const AActor* const Source = SpawnPowerSource(*Server, PlaceOfPole, 100.f);
	// One wire runs from pod to source and the other from source to pod, so that the pod is tested
	// at either end of a wire.
	AKRBuildableWire* const Wires[] = { Wire(PodOn(*Server, Names[0]), Source), Wire(Source, PodOn(*Server, Names[1])) };
	Advance(0.5);
	EXPECT_TRUE(GetSocket(PodOn(*Server))->IsHidden()) << "That one needs no power.";
	for (const TCHAR* const Name : Names)
	{
		AKRDropPod* const Pod = PodOn(*Server, Name);
		EXPECT_EQ(Pod->GetPowerInfo()->GetActualConsumption(), 20.f);
		// Power has to hold while the pod is insignificant, also through a save at that moment.
		// The quick change back and forth afterwards must not drop the wire.
		IKRSignificanceInterface::Execute_LostSignificance(Pod);
		Advance(0.5);
		Save(*Server);
		EXPECT_TRUE(Pod->GetHasPower());
		IKRSignificanceInterface::Execute_GainedSignificance(Pod);
		IKRSignificanceInterface::Execute_LostSignificance(Pod);
	}
	EXPECT_EQ(Wires[0]->GetConnection(1), GetSocket(Source));
	EXPECT_EQ(Wires[1]->GetConnection(0), GetSocket(Source));

	Save(*Server);
	ReopenMoor();
	EXPECT_FALSE(PodOn(*Server, Names[0])->GetHasPower()) << "The source is a plain pole now.";
	// The pole and its wires come from the save, but its output does not. The new source is joined
	// to the pole alone, so the pods get power only through the saved wires.
	Wire(SpawnPowerSource(*Server, PlaceOfPole + FVector(0, 1000, 0), 100.f), FindBuildableAt(*Server, PlaceOfPole));
	Advance(0.5);
	const FPlayer Ada = Enter(TEXT("Ada"), FVector(1500, 7000, 0));
	for (const TCHAR* const Name : Names)
	{
		EXPECT_TRUE(PodOn(*Server, Name)->OpenDropPod(Ada.OnServer)) << testing::PrintToString(FString(Name));
	}
}

TEST_F(Wrecks, WhoeverSearchesAPodSeesItsPowerComeAndGo)
{
	const TCHAR* const Name = TEXT("FirstHungryWreck");
	const FPlayer Ada = Enter(TEXT("Ada"), FVector(-600, 8000, 0));
	Search(Ada, Name);
	ASSERT_EQ(CallsOf(Ada).GetUsedActor(), PodOn(*Ada.Client, Name));
	const AActor* const Source = SpawnPowerSource(*Server, FVector(1500, 9000, 0), 100.f);
	for (int32 Time = 0; Time < 2; ++Time)
	{
		AKRBuildableWire* const Supply = Wire(PodOn(*Server, Name), Source);
		Advance(1.0);
		EXPECT_TRUE(PodOn(*Ada.Client, Name)->GetHasPower());
		Supply->Destroy();
		Advance(1.0);
		EXPECT_FALSE(PodOn(*Ada.Client, Name)->GetHasPower());
	}
}

TEST_F(Wrecks, APodWhoseLevelComesBackHasItsWireAndItsLootAgain)
{
	// The pod is looked up on each use, since it goes with its level and comes back as a new
	// actor.
	const auto Pod = [&] { return PodOn(*Server, TEXT("FarWreck")); };
	const FVector PlaceOfPole(1500, 12000, 0);
	ShowBeyond(true);
	IKRSignificanceInterface::Execute_GainedSignificance(Pod());
	const int32 NumDrops = LootOf(Pod()).Num();
	ASSERT_GT(NumDrops, 0);
	Wire(SpawnPowerSource(*Server, PlaceOfPole, 100.f), Pod());
	Advance(0.5);
	ASSERT_TRUE(Pod()->GetHasPower());

	for (const bool bRestarts : { false, true })
	{
		SCOPED_TRACE(bRestarts);
		IKRSignificanceInterface::Execute_LostSignificance(Pod());
		ShowBeyond(false);
		ASSERT_FALSE(Pod());
		// The save is made while the level is away, so the wire and the loot have to be remembered
		// without the pod itself.
		Save(*Server);
		if (bRestarts)
		{
			ReopenMoor();
			Wire(SpawnPowerSource(*Server, PlaceOfPole + FVector(0, 1000, 0), 100.f), FindBuildableAt(*Server, PlaceOfPole));
		}
		ShowBeyond(true);
		IKRSignificanceInterface::Execute_GainedSignificance(Pod());
		Advance(0.5);
		EXPECT_TRUE(Pod()->GetHasPower());
		// Exactly one wire means that it has been joined again and not doubled.
		EXPECT_EQ(GetSocket(Pod())->GetWires().Num(), 1);
		EXPECT_EQ(LootOf(Pod()).Num(), NumDrops);
	}
}
