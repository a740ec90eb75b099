/*
 * Tests how scanners group resource nodes, pick the nearest target, show finds on the compass and
 * ring. Grouping, the choice of a target and the lists of pickups in the maps are checked directly
 * in one world. The tests of whistle and bell work through key presses of connected players, and
 * look at the worlds of the scanning player, of another player and of the server. Those two need
 * OpenSurveyed before a player enters, since it opens the server and unlocks the surveying
 * schematic.
 */
#include "AkComponent.h"
#include "Creature/KRCreature.h"
#include "Equipment/KRObjectScanner.h"
#include "Equipment/KRResourceScanner.h"
#include "FindActor.h"
#include "HandsFixture.h"
#include "LevelThings.h"
#include "Map/KRScannableSubsystem.h"
#include "Math/RandomStream.h"
#include "Progression/KRSchematicManager.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Representation/KRResourceNodeRepresentation.h"
#include "Resources/KRResourceDeposit.h"
#include "SeedOf.h"

#include <algorithm>

namespace
{
	class Scanners : public FHandsFixture
	{
	public:
		static UClass* Bell() { return LoadContentClass(TEXT("Map/Desc_SeekerBell")); }

		// Sets Server, which the beep counter reads for its clock.
		void OpenSurveyed()
		{
			Server = &Open();
			AKRSchematicManager::Get(Server->Get())->GiveAccessToSchematic(LoadContentClass(TEXT("Map/Milestone_Surveying")), nullptr, false, true);
		}

		/** Returns the finds of resource scanners that the compass of a world shows. */
		static TArray<UKRResourceNodeRepresentation*> GetFinds(UWorld* World)
		{
			TArray<UKRActorRepresentation*> All;
			AKRActorRepresentationManager::Get(World)->GetAllActorRepresentations(All);
			TArray<UKRResourceNodeRepresentation*> Finds;
			for (UKRActorRepresentation* const Each : All)
			{
				UKRResourceNodeRepresentation* const Find = Cast<UKRResourceNodeRepresentation>(Each);
				if (Find && Find->GetShouldShowInCompass()) // The map has another one for each node.
				{
					Finds.Add(Find);
				}
			}
			return Finds;
		}

		// Returns null if the character holds nothing or something other than an object scanner.
		static AKRObjectScanner* BellOf(const AKRCharacterPlayer* Character) { return Cast<AKRObjectScanner>(HeldBy(Character)); }

		/** Counts the beeps that a world hears in some seconds. */
		int32 CountBeeps(const AKRCharacterPlayer* Character, double Seconds)
		{
			int32 Num = 0;
			for (const double End = (*Server)->GetTimeSeconds() + Seconds; (*Server)->GetTimeSeconds() < End;)
			{
				Tick();
				// The component is looked up again on each tick, since it may not exist until the
				// bell rings.
				UAkComponent* const Sound = BellOf(Character)->FindComponentByClass<UAkComponent>();
				Num += Sound && Sound->HasActiveEvents();
				if (Sound)
				{
					// Without the stop, a beep that lasts several ticks would be counted once for
					// each of them.
					Sound->Stop();
				}
			}
			return Num;
		}
	};
}

TEST_F(Scanners, JoinTheNodesOfOneKindThatShortGapsConnect)
{
	FTestWorld& World = Open();
	FRandomStream Random(SeedOf(6));
	const TCHAR* const Kinds[] = { TEXT("TinOre"), TEXT("Clay"), TEXT("Geyser") };
	for (int32 Index = 0; Index < 300; ++Index)
	{
		const FVector Place(Random.RandRange(-8000, 8000), Random.RandRange(-8000, 8000), Random.RandRange(0, 500));
		World->SpawnActor<AActor>(LoadContentClass(FString(TEXT("Resources/Node_")) + Kinds[Index % 3]), FTransform(Place));
	}
	TArray<AKRResourceNodeBase*> Nodes;
	for (TActorIterator<AKRResourceNodeBase> It(World.Get()); It; ++It)
	{
		// Nodes that the level already had are included, because the scanner groups them as well.
		// Deposits are left out.
		if (!It->IsA<AKRResourceDeposit>())
		{
			Nodes.Add(*It);
		}
	}
	// Every node begins as a group of its own, and each short gap joins two groups.
	TArray<int32> Groups;
	for (int32 Index = 0; Index < Nodes.Num(); ++Index)
	{
		Groups.Add(Index);
	}
	for (int32 First = 0; First < Nodes.Num(); ++First)
	{
		// Visits each pair once, which is enough because the distance is the same both ways.
		for (int32 Second = 0; Second < First; ++Second)
		{
			if (Nodes[First]->GetClass() == Nodes[Second]->GetClass()
				&& FVector::Distance(Nodes[First]->GetActorLocation(), Nodes[Second]->GetActorLocation()) <= 1000.0)
			{
				// Both numbers are copied first, as the replacement overwrites the elements they
				// come from. With nodes 0, 1 and 2 in a row, the groups go from 0 1 2 to 0 0 2 and
				// then to 0 0 0, although 0 and 2 may be too far apart for a direct link.
				const int32 Old = Groups[First], New = Groups[Second];
				std::ranges::replace(Groups, Old, New);
			}
		}
	}

	// Spawned after the nodes, so that they exist when the scanner groups them.
	const AKRResourceScanner* const Whistle = World->SpawnActor<AKRResourceScanner>(LoadContentClass(TEXT("Map/Equip_OreWhistle")));
	int32 NumNodes = 0, NumLarge = 0;
	for (const FNodeClusterData& Cluster : Whistle->GetNodeClusters())
	{
		const int32 Group = Groups[Nodes.Find(Cluster.Nodes[0])];
		// Equal size here and the same group for each member below show that a cluster is neither
		// split nor merged with another.
		EXPECT_EQ(Cluster.Nodes.Num(), Groups.FilterByPredicate([&](int32 Each) { return Each == Group; }).Num());
		for (const AKRResourceNodeBase* Node : Cluster.Nodes)
		{
			EXPECT_EQ(Groups[Nodes.Find(const_cast<AKRResourceNodeBase*>(Node))], Group);
		}
		NumNodes += Cluster.Nodes.Num();
		NumLarge += Cluster.Nodes.Num() > 2;
	}
	// The sum shows that no node was left out of the clusters.
	EXPECT_EQ(NumNodes, Nodes.Num());
	// At least one cluster must have three nodes or more, so that chains of gaps are really
	// tested.
	EXPECT_GT(NumLarge, 0);
}

TEST_F(Scanners, FindTheNearestThingThatStillMatters)
{
	FTestWorld& World = Open();
	const FVector Here(40000, 40000, 0);
	const auto Spawn = [&](const TCHAR* Class, double Distance)
	{ return World->SpawnActor<AActor>(LoadContentClass(Class), FTransform(Here + FVector(Distance, 0, 0))); };
	const TCHAR* const Boar = TEXT("Map/Char_MarshBoar");
	// Nearer boars that are dead or passive must be passed over. The one at 400 is spawned before
	// the one at 300, so taking the first match would fail.
	CastChecked<AKRCreature>(Spawn(Boar, 100))->GetHealthComponent()->Kill();
	SetValue(Spawn(Boar, 200), TEXT("mIsPassiveCreature"), true);
	Spawn(Boar, 400);
	Spawn(Boar, 300);
	CastChecked<AKRItemPickup>(Spawn(TEXT("Inventory/Pickup_TorchReed"), 100))->SetNumItems(0);
	Spawn(TEXT("Inventory/Pickup_TorchReed"), 200);
	// Unlike the empty reed above, an empty keepsake still counts, so 100 is the expected distance
	// for it.
	CastChecked<AKRItemPickup>(Spawn(TEXT("Inventory/Pickup_Keepsake"), 100))->SetNumItems(0);
	TArray<FLevelThing> Pods;
	// The nearest pod is neither first nor last in the list. Once the one at 100 is taken, the one
	// at 200 has to win over the one at 500.
	for (const double Distance : { 500.0, 100.0, 200.0 })
	{
		FWorldScannableData& Data = Pods.AddDefaulted_GetRef().Data;
		Data.Actor = FSoftObjectPath(TEXT("/Game/Maps/Start.Start:PersistentLevel.CourierWreck"));
		// The pods share one path, so the GUID tells them apart.
		Data.ActorGuid = FGuid(1, 2, 3, int32(Distance));
		Data.ActorClass = LoadContentClass(TEXT("Map/DropPod_CourierWreck"));
		Data.ActorLocation = Here + FVector(Distance, 0, 0);
	}
	AssignThings(World, Pods);
	TakeThing(World, Pods[1]);

	const struct
	{
		const TCHAR* Kind;
		double Distance;
	} Cases[] = {
		{ TEXT("Map/Desc_BoarTusk"), 300 },
		{ TEXT("Items/Desc_TorchReed"), 200 },
		{ TEXT("Items/Desc_Keepsake"), 100 },
		{ TEXT("Research/Desc_MemoryReel"), 200 },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(testing::PrintToString(FString(Case.Kind)));
		UClass* const Kind = LoadContentClass(Case.Kind);
		const TSubclassOf<UKRScannableDetails> Custom = UKRItemDescriptor::GetCustomScannableDetails(Kind);
		// A kind without details of its own is searched with the defaults of the base class.
		const auto* const Details = Custom ? Custom.GetDefaultObject() : GetDefault<UKRScannableDetails>();
		const FScannableActorDetails Found = Details->FindClosestRelevantActor(World, Here, 0.f, UKRItemDescriptor::GetClassToScanFor(Kind));
		// A soft pointer is null only without a path, so a pod that is not loaded passes too.
		EXPECT_FALSE(Found.Actor.IsNull());
		EXPECT_NEAR(FVector::Dist2D(Found.ActorLocation, Here), Case.Distance, 1.0);
	}
}

TEST_F(Scanners, AWhistleShowsItsPlayerTheNearestNodesForAWhile)
{
	OpenSurveyed();
	const FPlayer Ada = Enter(TEXT("Ada")), Ben = Enter(TEXT("Ben"));
	Tap(Ada, EKeys::N);
	const TArray<UKRResourceNodeRepresentation*> Finds = GetFinds(*Ada.Client);
	ASSERT_FALSE(Finds.IsEmpty());
	for (const UKRResourceNodeRepresentation* Find : Finds)
	{
		ASSERT_TRUE(Find->GetResourceNode()) << "Near nodes are shown one by one.";
		EXPECT_EQ(Find->GetResourceNode()->GetResourceClass(), LoadContentClass(TEXT("Items/Desc_TinOre")));
	}
	// The finds belong to the player who scanned and must not appear for others or on the server.
	EXPECT_TRUE(GetFinds(*Ben.Client).IsEmpty() && GetFinds(*Server).IsEmpty());
	Advance(24);
	// Finds are still there after 24 seconds and gone after 26, so their time ends in between.
	EXPECT_EQ(GetFinds(*Ada.Client).Num(), Finds.Num());
	Advance(2);
	EXPECT_TRUE(GetFinds(*Ada.Client).IsEmpty());

	// Each long press selects once, and its end scans for what was selected.
	TSet<const UClass*> Seen;
	for (int32 Press = 0; Press < 3; ++Press)
	{
		KeysOf(Ada).Press(EKeys::N);
		Advance(1);
		KeysOf(Ada).Release(EKeys::N);
		Advance(0.3);
		ASSERT_FALSE(GetFinds(*Ada.Client).IsEmpty());
		Seen.Add(GetFinds(*Ada.Client)[0]->GetResourceNode()->GetResourceClass());
		// Lets these finds run out, so the first find after the next press belongs to the new
		// scan.
		Advance(26);
	}
	// Three presses must give three different resources, which shows that a press moves the
	// selection on by one and does not skip back.
	EXPECT_EQ(Seen.Num(), 3);
}

TEST_F(Scanners, ABellRingsTheFasterTheNearerAndKeepsItsKind)
{
	OpenSurveyed();
	const FVector Reed = FindActor<AKRItemPickup>(*Server, TEXT("TorchReed"))->GetActorLocation();
	FPlayer Ada = Enter(TEXT("Ada"), Reed + FVector(4500, 0, 0));
	const FPlayer Ben = Enter(TEXT("Ben"), Reed + FVector(4500, 500, 0));
	Slot(Ada.OnServer, FInventoryStack(1, Bell()));
	Advance(3);
	// Clicks go through the kinds until the reed comes up. The limit on the server's clock ends
	// the loop if it never does.
	while (BellOf(Ada.Own)->GetCurrentScannableDescriptor() != LoadContentClass(TEXT("Items/Desc_TorchReed")))
	{
		Tap(Ada, EKeys::LeftMouseButton);
		ASSERT_LT((*Server)->GetTimeSeconds(), 60.0);
	}
	Advance(3);
	EXPECT_EQ(BellOf(Ada.Own)->GetClosestObjectLocation(), Reed);
	// This is Ada's body in Ben's world, so the beeps are counted where another player would hear
	// them.
	const AKRCharacterPlayer* const Heard = FindBody(*Ben.Client, TEXT("Ada"));
	const int32 NumFar = CountBeeps(Heard, 10);
	EXPECT_GT(NumFar, 3);
	MoveTo(Ada, Reed + FVector(300, 0, 0));
	Advance(3);
	// At 300 units the bell must ring more than twice as often as at 4500. At 6000 it is silent,
	// so its range ends between the last two.
	EXPECT_GT(CountBeeps(Heard, 10), 2 * NumFar);
	MoveTo(Ada, Reed + FVector(6000, 0, 0));
	Advance(3);
	EXPECT_EQ(CountBeeps(Heard, 10), 0);

	// The next kind stays with the item, in the inventory and in a save.
	Tap(Ada, EKeys::LeftMouseButton);
	const TSubclassOf<UKRItemDescriptor> Kind = BellOf(Ada.Own)->GetCurrentScannableDescriptor();
	EXPECT_NE(Kind, LoadContentClass(TEXT("Items/Desc_TorchReed")));
	// The stack is copied before the slot is emptied, because the selected kind travels with it.
	const FInventoryStack Stack = HandsOf(Ada.OnServer).GetStackFromIndex(0);
	HandsOf(Ada.OnServer).RemoveAllFromIndex(0);
	Ada.OnServer->GetInventory()->AddStack(Stack);
	CloseWorld(*Ada.Client);
	CloseWorld(*Ben.Client);
	Advance(1);
	Server = &Restart(*Server);
	// The old handles point into worlds that are closed, so Ada enters again under the same name
	// to get her inventory back.
	Ada = Enter(TEXT("Ada"));
	UKRInventoryComponent* const Pocket = Ada.OnServer->GetInventory();
	const int32 Index = Pocket->FindFirstIndexWithItemType(Bell());
	ASSERT_NE(Index, INDEX_NONE);
	// The bell has to be in her hand again before its kind can be read.
	Slot(Ada.OnServer, Pocket->GetStackFromIndex(Index));
	Advance(1);
	ASSERT_TRUE(BellOf(Ada.Own));
	EXPECT_EQ(BellOf(Ada.Own)->GetCurrentScannableDescriptor(), Kind);
}

TEST_F(Scanners, KnowEveryPickupOfTheMaps)
{
	for (const TCHAR* Map : { TEXT("/Game/Maps/Start"), TEXT("/Game/Maps/Reedmarsh") })
	{
		FTestWorld& World = OpenWorld(Map);
		const TArray<FWorldScannableData>& Listed = AKRScannableSubsystem::Get(World.Get())->GetAvailableItemPickups();
		TSet<FGuid> Guids;
		for (TActorIterator<AKRItemPickup> It(World.Get()); It; ++It)
		{
			const auto* const Entry = Listed.FindByPredicate([&](const FWorldScannableData& Data) { return Data.ActorGuid == It->GetItemPickupGuid(); });
			// Class and location have to match exactly, so a pickup that is moved or replaced in a
			// map needs its entry updated as well.
			EXPECT_TRUE(Entry && Entry->Actor.Get() == *It && Entry->ActorClass == It->GetClass() && Entry->ActorLocation == It->GetActorLocation())
				<< testing::PrintToString(It->GetName()) << " needs a mItemPickupGuid of its own, and an entry in the map's ScannableData.";
		}
		CloseWorld(World);
	}
}
