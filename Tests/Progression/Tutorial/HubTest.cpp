/*
 * Checks the hub with its child buildings, and a collectible hat, on servers and on the clients
 * connected to them. Hub tests change the trading post level or build, load and destroy the hub,
 * and then compare a string of letters that stands for the children being shown. The collectible
 * tests use the pickup or buy its schematic, and then look at use, visibility and collision
 * together. Because clients learn of changes by replication, time is advanced between a change on
 * the server and a check on a client.
 */
#include "Algo/Count.h"
#include "Builders.h"
#include "Components/SphereComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "KRGameState.h"
#include "Player/KRPlayerStartTradingPost.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRUnlockPickup.h"
#include "Representation/KRActorRepresentation.h"
#include "Representation/KRActorRepresentationManager.h"
#include "SetValue.h"
#include "TutorialFixture.h"

using FHub = FTutorialFixture;

TEST_F(FHub, GeneratorsBeyondTheListOfLevelsUseItsLastEntry)
{
	struct FCase
	{
		TArray<int32> Levels;
		int32 Level;
		const TCHAR* Shown;
	};
	// With levels 1 and 3 for three generators, level 2 shows the first one. Level 3 shows the
	// second by its own entry and the third by the last entry again. An empty list shows all three
	// even at level 0.
	const FCase Cases[] = { { { 1, 3 }, 0, TEXT("TB") }, { { 1, 3 }, 2, TEXT("TBSG") }, { { 1, 3 }, 3, TEXT("TBSLRGGG") }, { {}, 0, TEXT("TBGGG") } };
	FTestWorld& World = OpenNewGame();
	AKRBuildableTradingPost* const Hub = BuildHub(World, 3);
	for (const FCase& Case : Cases)
	{
		// The list is replaced before the level is set, so the new level is judged by the new
		// list. The last case goes from level 3 back to 0, so children must also be hidden again.
		Hub->mGeneratorVisibilityLevels = Case.Levels;
		TutorialOf(World).SetTradingPostLevel(Case.Level);
		EXPECT_EQ(ShownChildrenIn(World), Case.Shown);
	}
}

TEST_F(FHub, TheGunBuildsItWithoutAListOfLevelsAndDismantlesAllOfItThroughOnePart)
{
	// Changes the class defaults before anything is built, so that the hub placed by the build gun
	// starts with an empty list.
	ChangeDefaults<AKRBuildableTradingPost>(LoadContentClass(TEXT("Tutorial/Build_Hub")))->mGeneratorVisibilityLevels.Empty();
	FTestWorld& Server = OpenNewGame(TEXT("?skiponboarding"));
	const FTestBuilder Ada(*this, Server, OpenClient(Server, TEXT("?Name=Ada")), FVector(3000, 0, 0));
	Ada.Give(TEXT("Items/Desc_TinOre"), 5);
	Ada.Choose(TEXT("Tutorial/Recipe_Hub"));
	Ada.LookAt(FVector(2000, 0, 0));
	EXPECT_FALSE(FindActor<AKRPlayerStartTradingPost>(Server) || FindActor<AKRPlayerStartTradingPost>(Ada.World)) << "Nobody lands at a preview.";
	Ada.Click();
	Advance(6.0);
	ASSERT_EQ(ShownChildrenIn(Ada.World), TEXT("TBSLRGG"));
	EXPECT_EQ(Ada.Count(TEXT("Items/Desc_TinOre")), 0);

	Ada.Keys.Tap(EKeys::X);
	// Aims at the terminal, which is a child, to show that dismantling one part takes down the
	// whole hub.
	Ada.LookAt(FindActor<AKRBuildableHubTerminal>(Server)->GetActorLocation() + FVector(0, 0, 60));
	Ada.Keys.Press(EKeys::LeftMouseButton);
	Advance(3.0);
	EXPECT_FALSE(FindActor<AKRBuildable>(Server) || FindActor<AKRBuildable>(Ada.World));
	// All five ores come back, once for the hub and not again for its children.
	EXPECT_EQ(Ada.Count(TEXT("Items/Desc_TinOre")), 5);
}

TEST_F(FHub, KeepsItsChildrenOverALoadAndFreesItsPlaceWhenDestroyed)
{
	const auto NumOnMap = [](UWorld* World)
	{
		return Algo::CountIf(AKRActorRepresentationManager::Get(World)->GetAllRepresentations(),
			[](const UKRActorRepresentation* Representation) { return Representation->GetRepresentationType() == ERepresentationType::RT_Hub; });
	};
	FTestWorld* Server = &OpenNewGame(TEXT("?skiponboarding"));
	BuildHub(*Server);
	Server = &Restart(*Server, TEXT("?skiponboarding"));
	FTestWorld& Client = OpenClient(*Server, TEXT("?Name=Ada"));
	Advance(1.0);

	for (UWorld* const World : { Server->Get(), Client.Get() })
	{
		AKRBuildableTradingPost* const Hub = FindActor<AKRBuildableTradingPost>(World);
		int32 NumChildren = 0;
		for (TActorIterator<AKRBuildable> It(World); It; ++It)
		{
			// Adds 1 for every buildable but the hub itself. The expected 7 matches the seven
			// letters of the string below, so a child that was saved and also spawned again on
			// load would be noticed.
			NumChildren += *It != Hub;
			EXPECT_TRUE(*It == Hub || It->GetParentBuildableActor() == Hub) << TCHAR_TO_UTF8(*It->GetName());
		}
		EXPECT_EQ(NumChildren, 7);
		EXPECT_EQ(ShownChildrenIn(World), TEXT("TBSLRGG"));
		EXPECT_TRUE(AKRGameState::Get(World)->IsTradingPostBuilt());
		EXPECT_EQ(NumOnMap(World), 1);
	}

	FindActor<AKRBuildableTradingPost>(*Server)->Destroy();
	// The level changes while there is no hub, which the subsystem must bear without showing
	// anything again.
	TutorialOf(*Server).SetTradingPostLevel(2);
	Advance(1.0);
	EXPECT_FALSE(AKRGameState::Get(Client.Get())->IsTradingPostBuilt());
	EXPECT_EQ(NumOnMap(Client), 0);
}

// ---------------------------------------------------------------------------------------------------------------------

class FCollectible : public FTutorialFixture
{
public:
	static AKRUnlockPickup_Customization* HatIn(UWorld* World) { return FindActor<AKRUnlockPickup_Customization>(World, TEXT("ReedHat")); }
	static UStaticMeshComponent* MeshIn(UWorld* World) { return HatIn(World)->FindComponentByClass<UStaticMeshComponent>(); }

	// Tests the pickup in three independent ways, as a hidden mesh could still block traces or
	// offer itself for use. The trace runs along X, 25 units above the pickup's origin, and must
	// hit exactly when the pickup is available.
	static void ExpectAvailable(UWorld* World, bool bAvailable)
	{
		EXPECT_EQ(IKRUseableInterface::Execute_IsUseable(HatIn(World)), bAvailable);
		EXPECT_EQ(MeshIn(World)->IsVisible(), bAvailable);
		FHitResult Hit;
		const FVector Location = HatIn(World)->GetActorLocation();
		EXPECT_EQ(World->LineTraceSingleByChannel(Hit, Location + FVector(2000, 0, 25), Location + FVector(0, 0, 25), ECC_Visibility), bAvailable);
	}
};

TEST_F(FCollectible, IsCollectedByUseOrByAnyOtherPurchaseOfItsSchematic)
{
	for (const bool bByUse : { true, false })
	{
		SCOPED_TRACE(bByUse);
		FTestWorld& Server = OpenNewGame(TEXT("?skiponboarding"));
		FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
		UClass* const Find = LoadContentClass(TEXT("Tutorial/Find_ReedHat"));
		BodyIn(Server).TeleportTo(HatIn(Server)->GetActorLocation() + FVector(0, 800, 50), FRotator::ZeroRotator);
		Advance(2.0);
		// Using it on the client's copy must change nothing on either machine; the server decides
		// who collects it.
		IKRUseableInterface::Execute_OnUse(HatIn(Client), &BodyIn(Client), FUseState());
		ExpectAvailable(Server, true);
		ExpectAvailable(Client, true);

		if (bByUse)
		{
			IKRUseableInterface::Execute_OnUse(HatIn(Server), &BodyIn(Server), FUseState());
		}
		else
		{
			// Grants the schematic without touching the pickup, which has to notice the purchase
			// by itself.
			AKRSchematicManager::Get(Server.Get())->GiveAccessToSchematic(Find, nullptr);
		}
		Advance(1.0);
		EXPECT_TRUE(AKRSchematicManager::Get(Client.Get())->IsSchematicPurchased(Find));
		ExpectAvailable(Client, false);
		CloseWorld(Client);
		// The loaded game must remember the collection, although the hat is placed in the map.
		FTestWorld& Restarted = Restart(Server);
		ExpectAvailable(Restarted, false);
		CloseWorld(Restarted); // Otherwise it would keep the save that the next round needs.
	}
}

TEST_F(FCollectible, ScalesItsMeshUnlessThatHasNoHeight)
{
	FTestWorld& World = OpenNewGame();
	const auto Show = [&](const FVector& Extent)
	{
		UStaticMesh* const Mesh = NewObject<UStaticMesh>();
		// The box reaches from minus to plus the extent, so the first mesh is 100 by 50 by 200
		// units in size.
		SetValue(Mesh, TEXT("LocalBox"), FBox(-Extent, Extent));
		SetValue(HatIn(World), TEXT("mPickupMesh"), TObjectPtr<UStaticMesh>(Mesh));
		SetValue(HatIn(World), TEXT("mPickupMeshSize"), 200.f);
		HatIn(World)->UpdateMesh();
	};
	EXPECT_EQ(GetNameSafe(MeshIn(World)->GetStaticMesh()), TEXT("Mesh_ReedHat"));

	Show(FVector(50, 25, 100));
	EXPECT_TRUE(MeshIn(World)->GetRelativeScale3D().Equals(FVector(1, 0.5, 2)));
	EXPECT_FLOAT_EQ(HatIn(World)->FindComponentByClass<USphereComponent>()->GetUnscaledSphereRadius(), 200.f);
	// A flat mesh offers no height to divide by, so the scale from the previous call has to stay.
	Show(FVector(50, 25, 0));
	EXPECT_TRUE(MeshIn(World)->GetRelativeScale3D().Equals(FVector(1, 0.5, 2)));
}
