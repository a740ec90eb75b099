/*
 * Checks that a saved row of two storages and a belt can be placed elsewhere as a working copy.
 * The originals are built and saved, the copy is placed with a quarter turn, and the links are
 * then checked on both.
 */
#include "BlueprintFixture.h"

namespace
{
	class BlueprintBuildings : public FBlueprintFixture
	{
	public:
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
	ASSERT_TRUE(Save(World, TEXT("Line"), { Source, Belt, Target }, FTransform(Site)));

	// The copies come back in the order they were saved in. The target stood 2000 along X from the
	// blueprint's origin, which the turn makes 2000 along Y, so it lands at (-3000, 2000, 0).
	const TArray<AKRBuildable*> Copy = Place(World, TEXT("Line"), FTransform(FRotator(0, 90, 0), FVector(-3000, 0, 0)));
	ASSERT_EQ(Copy.Num(), 3);
	EXPECT_TRUE(Copy[2]->GetActorLocation().Equals(FVector(-3000, 2000, 0), 0.1)) << testing::PrintToString(Copy[2]->GetActorLocation().ToString());
	EXPECT_EQ(GetOutput(Copy[0])->GetConnection()->GetOwner(), Copy[1]);
	EXPECT_EQ(GetInput(Copy[2])->GetConnection()->GetOwner(), Copy[1]);
	EXPECT_EQ(GetOutput(Source)->GetConnection()->GetOwner(), Belt);
	const auto* const CopiedTarget = CastChecked<AKRBuildableStorage>(Copy[2]);
	EXPECT_TRUE(AdvanceUntil([&] { return CopiedTarget->GetStorageInventory()->GetNumItems(Ore) == 30; }, 60));
}
