/*
 * Checks how a drafting yard behaves as a building: where it can be placed, which points count as
 * its inside or its perimeter, how it is dismantled with its contents, and which wires belong to
 * it. The first test places the yard through a player's gun; the others take it ready-made from
 * PutYard and so start without having paid for it. Input goes through a client, time is advanced
 * so that it reaches the server, and the result is then read mainly from the server's world. The
 * wire tests must unlock the wire recipe before the player can choose it.
 */
#include "Buildables/KRBuildableWire.h"
#include "DraftingFixture.h"
#include "Equipment/KRBuildGunDismantle.h"
#include "Hologram/KRBlueprintDesignerHologram.h"

namespace
{
	class Designer : public FDraftingFixture
	{};
}

TEST_F(Designer, IsPlacedWithItsStoreWhereItsWholeVolumeIsFree)
{
	const FTestBuilder& Ada = Hire();
	Ada.Choose(TEXT("Blueprints/Recipe_DraftingYard"));
	Ada.LookAt(Site);
	// The volume starts 100 above the site, so the smelter hangs 2900 above its floor, still below
	// the upper limit of about 3200 that the next test probes.
	AKRBuildable* const Above = SpawnBuilding(Server, TEXT("Machines/Build_Smelter"), Site + FVector(0, 0, 3000));
	Advance(0.5);
	Ada.Click();
	Advance(0.5);
	EXPECT_EQ(FindActor<AKRBuildableBlueprintDesigner>(Server), nullptr) << "A smelter hangs in the volume.";

	Above->Destroy();
	Advance(0.5);
	Ada.Click();
	Advance(1);
	// The plates are paid in two parts, 20 and 5, and the clay in one part of 30. The dismantling
	// test below expects the same sums back.
	EXPECT_EQ(Ada.Count(TinPlate), 1000 - 20 - 5);
	EXPECT_EQ(Ada.Count(Clay), 1000 - 30);
	// The link between yard and store has to arrive in the client's world as well, so both worlds
	// are checked.
	for (UWorld* const World : { Server.Get(), Ada.World.Get() })
	{
		auto* const Yard = FindActor<AKRBuildableBlueprintDesigner>(World);
		ASSERT_TRUE(Yard && Yard->GetStorage());
		EXPECT_EQ(Yard->GetStorage()->GetParentBuildableActor(), Yard);
		EXPECT_TRUE(IsNear(Yard->GetStorage()->GetActorLocation(), FindComponent<USceneComponent>(Yard, TEXT("StorageLocation"))->GetComponentLocation()));
		EXPECT_EQ(FindComponent<UInstancedStaticMeshComponent>(Yard, TEXT("FloorMesh"))->GetInstanceCount(), 16);
	}
}

TEST_F(Designer, KnowsWhatLiesInItsVolumeAndOnItsPerimeter)
{
	// The turn of 30 degrees makes a check along the world's axes fail; the volume has to be
	// tested in the yard's own space.
	const AKRBuildableBlueprintDesigner* const Yard = PutYard(Site, 30.0);
	const FTransform Origin = Yard->GetOffsetTransform();
	EXPECT_TRUE(IsNear(Origin.GetLocation(), Site + FVector(0, 0, 100)));
	// The points are relative to the floor's centre. The inside reaches 10 beyond the nominal box:
	// 1610 is in, 1610.1 is out, and the same holds for -9.9 and -10.1 below the floor. The
	// perimeter is a thinner layer: 0.9 above the floor is on it, 1.1 is not, and 1.1 outside the
	// wall at -1600 is not either. The point at height 9000 shows that a wall's perimeter goes on
	// above the volume, although the inside ends there.
	const std::tuple<FVector, bool, bool> Cases[] = {
		{ { 1610, 0, 1600 }, true, false },
		{ { 1610.1, 0, 1600 }, false, false },
		{ { 0, 0, -9.9 }, true, true },
		{ { 0, 0, -10.1 }, false, false },
		{ { 0, 0, 0.9 }, true, true },
		{ { 0, 0, 1.1 }, true, false },
		{ { -1600, 300, 3209.9 }, true, true },
		{ { -1600, 300, 9000 }, false, true },
		{ { -1601.1, 300, 500 }, true, false },
	};
	for (const auto& [Point, bIsInside, bIsOnPerimeter] : Cases)
	{
		const FTransform Place(Origin.TransformPosition(Point));
		EXPECT_EQ(Yard->IsLocationInsideDesigner(Place.GetLocation()), bIsInside) << TCHAR_TO_UTF8(*Point.ToString());
		EXPECT_EQ(Yard->IsTransformOnPerimeterOfDesigner(Place), bIsOnPerimeter) << TCHAR_TO_UTF8(*Point.ToString());
	}
}

TEST_F(Designer, GoesOnlyTogetherWithItsContents)
{
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	// The wall stands at -1600, so she is 900 in front of it and builds into the yard from
	// outside.
	const FTestBuilder& Ada = Hire(FVector(-2500, 800, 0));
	Ada.Choose(TEXT("Machines/Recipe_Smelter"));
	Ada.LookAt(Site + FVector(-800, 800, 100));
	Ada.Click();
	Advance(3);
	ASSERT_EQ(Yard->GetBuildablesInBlueprintDesigner().Num(), 1) << TCHAR_TO_UTF8(*ReasonsOf(Ada.ServerHologram()));
	AKRBuildable* const Smelter = Yard->GetBuildablesInBlueprintDesigner()[0];
	EXPECT_EQ(Smelter->GetBlueprintDesigner(), Yard);

	TArray<TSubclassOf<UKRConstructDisqualifier>> Reasons;
	// Asked about the yard alone, it objects because the smelter would be left behind. When both
	// are in the selection, the objection goes.
	IKRDismantleInterface::Execute_GetDismantleDisqualifiers(Yard, Reasons, { Yard });
	EXPECT_EQ(Reasons.Num(), 1);
	// The assignment empties the array and passes it on in one go; otherwise the reason from the
	// first call would still be counted.
	IKRDismantleInterface::Execute_GetDismantleDisqualifiers(Yard, Reasons = {}, { Yard, Smelter });
	EXPECT_EQ(Reasons.Num(), 0);

	auto* const Dismantler = CastChecked<UKRBuildGunStateDismantle>(Ada.ServerGun().GetBuildGunStateFor(EBuildGunState::BGS_DISMANTLE));
	// This runs on the server's own gun state, so the result can be read in the next line without
	// advancing time.
	Dismantler->Server_DismantleActors({ Yard }, {});
	EXPECT_FALSE(Yard->GetIsDismantled());
	// The ore shows that the contents of the store are handed over too and do not vanish with it.
	Yard->GetStorage()->GetStorageInventory()->AddStack(FInventoryStack(7, LoadContentClass(TEXT("Items/Desc_TinOre"))));
	Dismantler->Server_DismantleActors({ Yard, Smelter }, {});
	EXPECT_TRUE(Yard->GetIsDismantled() && Yard->GetStorage()->GetIsDismantled() && Smelter->GetIsDismantled());
	// What she paid for the smelter comes back and cancels out. The yard and its store came from
	// PutYard for nothing, so their 30 clay and 25 plates lie on top of the initial 1000.
	EXPECT_EQ(Ada.Count(Clay), 1000 + 30);
	EXPECT_EQ(Ada.Count(TinPlate), 1000 + 20 + 5);
	EXPECT_EQ(Ada.Count(TEXT("Items/Desc_TinOre")), 7);
}

TEST_F(Designer, ContainsTheWiresOfBracketsOnItsOuterWall)
{
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	const FTestBuilder& Ada = Hire();
	const AKRBuildable* const Smelter = PutInside(Yard, TEXT("Machines/Build_Smelter"), TEXT("Machines/Recipe_Smelter"));
	const auto PutBracket = [&](double Y)
	{
		// The bracket sits exactly on the wall at -1600 and faces away from the yard, so its wires
		// hang outside although it belongs to the yard.
		const FTransform EdgeOfYard(FRotator(0, 180, 0), Site + FVector(-1600, Y, 300));
		return SpawnBuilding(
			Server, LoadContentClass(TEXT("Power/Build_WallBracket")), EdgeOfYard, [Yard](AKRBuildable& New) { New.SetInsideBlueprintDesigner(Yard); });
	};
	const AKRBuildable* const Brackets[] = { PutBracket(0), PutBracket(400) };
	AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(LoadContentClass(TEXT("Power/Recipe_TinWire")));
	Advance(1);
	Ada.Choose(TEXT("Power/Recipe_TinWire"));
	// Two clicks make one wire, so the four ends give smelter to first bracket and first to second
	// bracket. The first bracket is listed twice because it ends one wire and starts the next.
	for (const AKRBuildable* const End : { Smelter, Brackets[0], Brackets[0], Brackets[1] })
	{
		Ada.LookAt(End->GetActorLocation() + FVector(0, 0, End == Smelter ? 250 : 0));
		Ada.Click();
		Advance(0.5);
	}
	const auto CountWires = [Yard]
	{ return Yard->GetBuildablesInBlueprintDesigner().FilterByPredicate([](const AKRBuildable* Each) { return Each->IsA<AKRBuildableWire>(); }).Num(); };
	EXPECT_EQ(CountWires(), 2) << TCHAR_TO_UTF8(*ReasonsOf(Ada.Hologram()));

	UKRBlueprintDescriptor* const Blueprint = Save(Ada, Yard, TEXT("Mill"));
	auto* const Controller = CastChecked<AKRPlayerController>(Ada.ServerCharacter->GetController());
	// Loading replaces what stands in the yard. Two wires afterwards mean that both were saved and
	// that the old ones are gone; if the old ones stayed, there would be four.
	EXPECT_EQ(Yard->LoadBlueprintIntoDesigner(Blueprint, Controller), EBlueprintDesignerLoadResult::BDLR_Success);
	EXPECT_EQ(CountWires(), 2);
}

TEST_F(Designer, TakesNoWireFromAnotherDesignerOrFromTheWorld)
{
	// The yards are centred at 0 and 4500 and reach 1600 to either side, so she stands in the gap
	// between 1600 and 2900.
	const FTestBuilder& Ada = Hire(FVector(-400, 2200, 0));
	AKRBuildable* Smelters[2];
	for (int32 Index = 0; Index < 2; ++Index)
	{
		Smelters[Index] = PutInside(PutYard(Site + FVector(0, 4500 * Index, 0)), TEXT("Machines/Build_Smelter"), TEXT("Machines/Recipe_Smelter"));
	}
	// This is 20 outside the wall and thus beyond the tolerance of 10, and the bracket is not
	// assigned to a yard: it belongs to the world.
	const FTransform BesideYard(FRotator(0, -90, 0), Site + FVector(0, 1620, 300));
	const AKRBuildable* const Bracket = SpawnBuilding(Server, LoadContentClass(TEXT("Power/Build_WallBracket")), BesideYard);
	AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(LoadContentClass(TEXT("Power/Recipe_TinWire")));
	Advance(1);
	Ada.Choose(TEXT("Power/Recipe_TinWire"));
	Ada.LookAt(Smelters[0]->GetActorLocation() + FVector(0, 0, 250));
	Ada.Click();
	// The wire keeps its start in the first yard after a refused click, so both ends are tried
	// from the same smelter.
	for (const FVector& End : { Smelters[1]->GetActorLocation() + FVector(0, 0, 250), Bracket->GetActorLocation() })
	{
		Ada.LookAt(End);
		Ada.Click();
		Advance(0.5);
		EXPECT_EQ(ReasonsOf(Ada.Hologram()), TEXT("DesignerWorldCommingling")) << TCHAR_TO_UTF8(*End.ToString());
	}
	EXPECT_FALSE(FindActor<AKRBuildableWire>(Server));
}
