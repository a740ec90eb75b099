/*
 * Checks what becomes of buildings that are placed from a blueprint. Most tests spawn buildings in
 * the open world, write them with Save, bring them back with Place and then look at the copies:
 * their links, contents, visibility on server and client, or the preview world. They count on the
 * copies coming back in the order in which the originals were saved. The last two tests save
 * nothing and give buildings to a placement directly, to see who belongs to it after splits and
 * merges.
 */
#include "BlueprintFixture.h"
#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableCheatFluidSpawner.h"
#include "Buildables/KRBuildableDecor.h"
#include "Engine/LevelStreaming.h"
#include "Engine/StaticMesh.h"
#include "EngineUtils.h"
#include "Factory/KRBuildEffectActor.h"
#include "Misc/ScopeExit.h"
#include "Pipes.h"
#include "Tests/KRBuildableSpawnStrategy.h"
#include "Tests/KRTestBlueprintFunctionLibrary.h"
#include "Tracks.h"
#include "UObject/UObjectHash.h"

namespace
{
	class BlueprintBuildings : public FBlueprintFixture
	{
	public:
		// The world opens while the fixture is built, so it is there before the body of a test
		// starts.
		FTestWorld& World = Open();
	};
}

TEST_F(BlueprintBuildings, ACopyRunsLikeTheOriginalAndIsLinkedOnlyWithItself)
{
	const FVector Site(3000, 3000, 0);
	UClass* const Ore = LoadContentClass(TEXT("Items/Desc_TinOre"));
	AKRBuildableStorage* const Source = SpawnBuilding<AKRBuildableStorage>(World, TEXT("Machines/Build_Granary"), Site);
	AKRBuildableStorage* const Target = SpawnBuilding<AKRBuildableStorage>(World, TEXT("Machines/Build_Granary"), Site + FVector(2000, 0, 0));
	Source->GetStorageInventory()->AddStack(FInventoryStack(30, Ore));
	AKRBuildableConveyorBelt* const Belt = SpawnBeltRun(World, FastBelt, Site + FVector(600, 0, 100), { 800.f }, GetOutput(Source), GetInput(Target))[0];
	// With the site as origin, positions are stored relative to it, so the source is at zero and
	// the target at (2000, 0, 0).
	ASSERT_TRUE(Save(World, TEXT("Line"), { Source, Belt, Target }, FTransform(Site)));

	const TArray<AKRBuildable*> Copy = Place(World, TEXT("Line"), FTransform(FRotator(0, 90, 0), FVector(-3000, 0, 0)));
	ASSERT_EQ(Copy.Num(), 3);
	// The quarter turn takes (2000, 0, 0) to (0, 2000, 0), and the new place adds -3000 on X.
	EXPECT_TRUE(Copy[2]->GetActorLocation().Equals(FVector(-3000, 2000, 0), 0.1)) << testing::PrintToString(Copy[2]->GetActorLocation().ToString());
	EXPECT_EQ(GetOutput(Copy[0])->GetConnection()->GetOwner(), Copy[1]);
	EXPECT_EQ(GetInput(Copy[2])->GetConnection()->GetOwner(), Copy[1]);
	// The original must keep its own belt and not be linked to the copy.
	EXPECT_EQ(GetOutput(Source)->GetConnection()->GetOwner(), Belt);
	const auto* const CopiedTarget = CastChecked<AKRBuildableStorage>(Copy[2]);
	// All 30 pieces have to arrive, so the copy must hold the stored ore and its belt must really
	// move it.
	EXPECT_TRUE(AdvanceUntil([&] { return CopiedTarget->GetStorageInventory()->GetNumItems(Ore) == 30; }, 60));
}

TEST_F(BlueprintBuildings, ACopyOfAClearedReferenceDoesNotGetTheDefaultOfItsClass)
{
	auto* const Urn = SpawnBuilding<AKRBuildableDecor>(World, TEXT("Architecture/Build_Urn"), FVector(3000, 0, 0));
	auto* const Default = Urn->GetClass()->GetDefaultObject<AKRBuildableDecor>();
	// The default changes after the urn was spawned, so the urn's empty mesh now differs from it.
	// A copy that leaves out empty references would show the mesh of the default.
	Default->SetDecorMesh(NewObject<UStaticMesh>());
	// The default object is shared by whatever uses the class later, so it is set back even if an
	// assertion ends the test early.
	ON_SCOPE_EXIT { Default->SetDecorMesh(nullptr); };

	ASSERT_TRUE(Save(World, TEXT("Urn"), { Urn }));
	EXPECT_FALSE(CastChecked<AKRBuildableDecor>(Place(World, TEXT("Urn"), FTransform::Identity)[0])->GetDecorMesh());
}

TEST_F(BlueprintBuildings, ACopyIsLinkedWholeAlsoWhenALevelStreamsInMeanwhile)
{
	FTestWorld& Site = OpenWorld(TEXT("/Tests/Maps/Session"));
	AKRBuildablePowerPole* const First = SpawnPole(Site, FVector(3000, 0, 0));
	AKRBuildablePowerPole* const Second = SpawnPole(Site, FVector(3300, 0, 0));
	ASSERT_TRUE(Save(Site, TEXT("Pair"), { First, Second, Wire(First, Second) }));

	ULevelStreaming* const Later = Site->GetLevelStreamingForPackageName(TEXT("/Tests/Maps/SessionLater"));
	int32 NumSpawned = 0;
	const FDelegateHandle Handler = Site->AddOnActorSpawnedHandler(FOnActorSpawned::FDelegate::CreateLambda(
		[&](AActor*)
		{
			// The level comes in once, in the middle of the placement. The test for equality
			// matters, since the counter goes on with every later actor, including those spawned
			// while the level loads.
			if (++NumSpawned == 3)
			{
				Later->SetShouldBeLoaded(true);
				Later->SetShouldBeVisible(true);
				Site->BlockTillLevelStreamingCompleted();
			}
		}));
	const TArray<AKRBuildable*> Copy = FBlueprintFixture::Place(Site, TEXT("Pair"), FTransform(FVector(0, 3000, 0)));
	// The handler holds references to local variables, so it must not outlive this function.
	Site->RemoveOnActorSpawnedHandler(Handler);
	EXPECT_TRUE(Later->IsLevelVisible());
	ASSERT_EQ(Copy.Num(), 3);
	// Each pole must have exactly the one copied wire, neither lost nor linked twice.
	EXPECT_EQ(GetSocket(Copy[0])->GetNumConnections(), 1);
	EXPECT_EQ(GetSocket(Copy[1])->GetNumConnections(), 1);
}

TEST_F(BlueprintBuildings, APreviewNeverPlaysAndReplacesTheLastOne)
{
	TArray<AKRBuildable*> Poles;
	for (int32 Index = 0; Index < 20; ++Index)
	{
		Poles.Add(SpawnPole(World, FVector(3000 + 300 * Index, 0, 0)));
	}
	// The wire is not in the list that is saved, although it hangs on two of the poles. The
	// preview must still hold just the 20 poles.
	Wire(Poles[0], Poles[1]);
	ASSERT_TRUE(Save(World, TEXT("Row"), Poles));

	// Each of the four rounds shows the same preview again and counts the objects in its world. If
	// old previews stayed, the last count would be higher than the first.
	int32 NumObjects[4] = {};
	for (int32& Num : NumObjects)
	{
		const TArray<AKRBuildable*> Preview = Place(World, TEXT("Row"), FTransform(FVector(0, 0, 500)), true);
		ASSERT_EQ(Preview.Num(), 20);
		UWorld* const PreviewWorld = Preview[0]->GetWorld();
		EXPECT_NE(PreviewWorld, World.Get());
		EXPECT_EQ(BlueprintsOf(World).GetBlueprintWorldBuildables().Num(), 20);
		EXPECT_FALSE(Preview[0]->HasActorBegunPlay());
		EXPECT_FALSE(AKRBlueprintSubsystem::Get(PreviewWorld));
		// Objects of the last preview that nobody refers to any more must be gone before the
		// count.
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		ForEachObjectWithOuter(PreviewWorld, [&Num](UObject*) { ++Num; });
	}
	EXPECT_EQ(NumObjects[0], NumObjects[3]);
}

TEST_F(BlueprintBuildings, AppearOnEveryMachineWithAndWithoutAnEffect)
{
	UClass* const Slab = ArchitectureClass(TEXT("Slab"));
	AKRBuildableBlueprintDesigner* const Designer = SpawnBuilding<AKRBuildableBlueprintDesigner>(
		World, TEXT("Blueprints/Build_DraftingYard"), FVector(30000, 0, 0));
	AKRBuildable* const Floor = SpawnBuildable(World, Slab, FTransform(FVector(0, 0, 50)),
		[Designer](AKRBuildable& New)
		{
			New.SetInsideBlueprintDesigner(Designer); // Elsewhere it would become a lightweight.
			New.SetBuiltWithRecipe(ArchitectureRecipe(TEXT("Slab")));
		});
	AKRBuildable* const Granary = SpawnBuilding(World, TEXT("Machines/Build_Granary"), FVector(0, 0, 100));
	ASSERT_TRUE(Save(World, TEXT("Hut"), { Floor, Granary }));
	// The client joins before anything is placed, so it has to learn of the copies while it is
	// playing.
	FTestWorld& Client = OpenClient(World, TEXT("?Name=Ada"));

	UClass* const Effect = BlueprintsOf(World).mDefaultBuildEffectActor;
	ASSERT_TRUE(Effect);
	int32 NumPlaced = 0;
	for (UClass* const Class : { Effect, static_cast<UClass*>(nullptr) })
	{
		// Server and client have their own subsystem, and both need the same setting.
		BlueprintsOf(World).mDefaultBuildEffectActor = BlueprintsOf(Client).mDefaultBuildEffectActor = Class;
		// The two copies stand at X = -2000 and X = -4000, so the second cannot be mistaken for
		// the first.
		const FVector Site(-2000 * ++NumPlaced, 2000, 0);
		Place(World, TEXT("Hut"), FTransform(Site));
		Tick();
		for (FTestWorld* const Each : { &World, &Client })
		{
			const auto IsShown = [&]
			{
				const AKRBuildable* const Copy = FindBuildableAt(*Each, Site + FVector(0, 0, 100));
				const auto Lightweights = FindLightweights(*Each, Slab);
				// The slab in the designer is no lightweight, so the copies are the only ones: the
				// first has index 0, the second index 1.
				const FRuntimeBuildableInstanceData* const Lightweight = Lightweights.IsValidIndex(NumPlaced - 1) ? &Lightweights[NumPlaced - 1] : nullptr;
				return Copy && !Copy->IsHidden() && Lightweight && Lightweight->IsValid() && !Lightweight->InstanceHandles[0]->IsHidden();
			};
			// After a single tick only the server without an effect shows the copy. An effect
			// delays it, and the client has to wait for the network as well.
			EXPECT_EQ(IsShown(), !Class && Each == &World);
			EXPECT_TRUE(AdvanceUntil(IsShown, 60));
		}
	}
}

TEST_F(BlueprintBuildings, ArePreparedByTheFirstCompatibleStrategyOfAGameplayTest)
{
	ASSERT_TRUE(Save(World, TEXT("Pole"), { SpawnPole(World, FVector(3000, 0, 0)) }));
	UClass* const Recipes[] = { LoadContentClass(TEXT("Machines/Recipe_Granary")), LoadContentClass(TEXT("Machines/Recipe_Smelter")) };
	// The list starts with an empty entry, which must be passed over.
	TArray<UKRBuildableSpawnStrategy*> Strategies{ nullptr };
	for (UClass* const Recipe : Recipes)
	{
		Strategies.Add_GetRef(NewObject<UKRBuildableSpawnStrategy>())->mBuiltWithRecipe = Recipe;
	}
	TArray<AKRBuildable*> Buildings;
	EXPECT_TRUE(UKRTestBlueprintFunctionLibrary::SpawnBlueprintFromDescriptor(
		BlueprintsOf(World).FindBlueprintDescriptor(TEXT("Pole")), FTransform::Identity, World.Get(), Strategies, Buildings));
	ASSERT_EQ(Buildings.Num(), 1);
	// Both strategies could set their recipe, but the first one wins.
	EXPECT_EQ(Buildings[0]->GetBuiltWithRecipe().Get(), Recipes[0]);

	const FVector Extent = UKRTestBlueprintFunctionLibrary::EstimateBuildableBounds(FTransform::Identity, LoadContentClass(TEXT("Machines/Build_Smelter")));
	const AKRBuildable* const Smelter = SpawnBuilding(World, TEXT("Machines/Build_Smelter"), FVector(5000, 0, 0));
	// The estimate knows only the class, so it is compared with the half size of a smelter that
	// really stands in the world.
	EXPECT_TRUE(Extent.Equals(Smelter->GetComponentsBoundingBox().GetExtent(), 1.0));
	EXPECT_EQ(UKRTestBlueprintFunctionLibrary::EstimateBuildableBounds(FTransform::Identity, nullptr), FVector::ZeroVector);
}

TEST_F(BlueprintBuildings, ACopiedCaskGivesTheFluidThatWasChosenInTheDesigner)
{
	auto* const Designer = SpawnBuilding<AKRBuildableBlueprintDesigner>(World, TEXT("Blueprints/Build_DraftingYard"), FVector(3000, 0, 0));
	// The cask has to know its designer while it is being spawned, so this is set in the callback
	// and not afterwards.
	auto* const Cask = SpawnBuilding<AKRBuildableCheatFluidSpawner>(World, TEXT("Creative/Build_FluidSpawner"), Designer->GetOffsetTransform().GetLocation(),
		[Designer](AKRBuildableCheatFluidSpawner& New) { New.SetInsideBlueprintDesigner(Designer); });
	Cask->SetResourceType(LoadContentClass(TEXT("Items/Desc_Water")));
	ASSERT_TRUE(Save(World, TEXT("Cask"), { Cask }));
	const TArray<AKRBuildable*> Copy = Place(World, TEXT("Cask"), FTransform(FVector(0, 9000, 0)));
	Advance(0.5);
	// The copy has never been told a fluid itself, so anything in its box comes from the choice
	// that was saved.
	EXPECT_GT(CastChecked<AKRBuildableCheatFluidSpawner>(Copy[0])->GetFluidBox()->Content, 1.f);
}

TEST_F(BlueprintBuildings, WhatReplacesAPartOfAPlacementBelongsToIt)
{
	AKRBuildableConveyorBelt* const Belt = SpawnBeltRun(World, FastBelt, FVector(3000, 0, 100), { 800.f })[0];
	AKRBuildablePipeline* const Pipe = SpawnPipe(World, FVector(3000, 1000, 100), FVector(4000, 1000, 100));
	AKRBuildableRailroadTrack* const Track = LayTrack(World, FVector(3000, 2000, 0), FVector(6000, 2000, 0));
	AKRBlueprintProxy* const Placement = World->SpawnActor<AKRBlueprintProxy>();
	Placement->AssignBuildables({ Belt, Pipe, Track });

	// Each line is cut in half, so the 3 members become 6. Joining the two belts again leaves 5.
	const auto Belts = AKRBuildableConveyorBelt::Split(Belt, 400.f, true);
	AKRBuildablePipeline::Split(Pipe, 500.f, true, nullptr);
	AKRBuildableRailroadTrack::Split(Track, 1500.f, true);
	// The placement gets time to take in the new parts before they are counted.
	Advance(2);
	EXPECT_EQ(Placement->GetBuildables().Num(), 6);
	const AKRBuildable* const Merged = AKRBuildableConveyorBelt::Merge(Belts);
	Advance(2);
	EXPECT_EQ(Placement->GetBuildables().Num(), 5);
	EXPECT_EQ(Merged->GetBlueprintProxy(), Placement);
}

TEST_F(BlueprintBuildings, WhatMergesWithABeltOrPipeOutsideAPlacementDoesNotFallWithIt)
{
	const TArray<AKRBuildableConveyorBelt*> Belts = SpawnBeltRun(World, FastBelt, FVector(3000, 0, 100), { 800.f, 800.f });
	AKRBuildablePipeline* const Pipe = SpawnPipe(World, FVector(3000, 1000, 100), FVector(4000, 1000, 100));
	const TArray<AKRBuildablePipeline*> Pipes = AKRBuildablePipeline::Split(Pipe, 500.f, true, nullptr);
	// Only one half of each line belongs to the placement. The merged line also covers the half
	// outside, so it must belong to no placement, or it would be removed together with one.
	World->SpawnActor<AKRBlueprintProxy>()->AssignBuildables({ Belts[0], Pipes[0] });
	EXPECT_FALSE(AKRBuildableConveyorBelt::Merge(Belts)->GetBlueprintProxy());
	EXPECT_FALSE(AKRBuildablePipeline::Merge(Pipes, nullptr)->GetBlueprintProxy());
}
