/*
 * Tests painting from the stored customization to what the meshes show, over clients, saves and
 * the item lists that depend on unlocked recipes. Most tests spawn houses, paint them or change a
 * color slot in the game state, let some frames pass and compare the custom floats and the
 * material of the mesh. Changes of a slot reach buildings through a sweep over several frames, so
 * a test must tick before it looks. After Restart, the game state, subsystem and buildings have to
 * be fetched again from the new world.
 */
#include "CustomizationFixture.h"

#include "Buildables/KRBuildableLightSource.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRBlueprintFunctionLibrary.h"
#include "OldSaves.h"
#include "Ports.h"
#include "Power/KRBuildableLightSettings.h"
#include "Progression/KRSchematicManager.h"
#include "Rendering/KRColoredInstanceManager.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Resources/KRItemCategory.h"

#include "GameFramework/PlayerController.h"
#include "Materials/MaterialInterface.h"
#include "Math/RandomStream.h"
#include "Serialization/MemoryWriter.h"
#include "ValueOf.h"
#include "SeedOf.h"

namespace
{
	const FFactoryCustomizationColorSlot RedOnBlue{ FLinearColor::Red, FLinearColor::Blue };
	const FFactoryCustomizationColorSlot GreenOnBlue{ FLinearColor::Green, FLinearColor::Blue };

	// The skin shows in the name of the first material: Mat_Painted without one, Mat_Festive with
	// the festive one.
	FString ShownSkinOf(AKRBuildable* House) { return CabinOf(House).GetMaterial(0)->GetName(); }

	using Painting = FBuildingFixture;
}

TEST_F(Painting, TheCustomizationAndTheMeshHaveTheirOwnLayouts)
{
	FTestWorld& World = Open();
	FLogLines Log;
	// Set before the house exists, so the color of slot 3 is known when the house is painted with
	// it.
	AKRGameState::Get(World.Get())->Server_SetBuildingColorDataForSlot(3, RedOnBlue);
	AKRBuildable* const House = SpawnHouse(World);
	EXPECT_EQ(House->GetCustomizationData_Native().SwatchDesc.Get(), Swatch(0));

	FFactoryCustomizationData Data = Looks({ TEXT("Swatch_Slot3"), TEXT("Pattern_Chevrons"), TEXT("Material_Adobe") });
	Data.PatternRotation = 3;
	Data.ExtraData = { 7.f };
	Paint(House, Data);
	House->ApplyHasPowerCustomData();
	// The rotation 3 is the fraction of 4.3. The stored data has 13 floats and the mesh 12: the
	// pair 4.3, 2 changes places on the way, and the last 0 is not passed on.
	EXPECT_EQ(House->GetCustomizationData_Native().Data, TArray<float>({ 1, 0, 0, 0, 0, 1, 1, 4.3f, 2, 0, 1, 7, 0 }));
	EXPECT_EQ(ShownFloatsOf(House), std::vector<float>({ 1, 0, 0, 0, 0, 1, 1, 2, 4.3f, 0, 1, 7 }));

	Data = Looks({ TEXT("Swatch_Custom"), TEXT("Pattern_None"), TEXT("Material_Plain") });
	// The override color counts here because the swatch is the custom one; the slots are not
	// asked.
	Data.OverrideColorData = GreenOnBlue;
	Paint(House, Data);
	// This customization has no ExtraData, yet the 7 of the one before stays on the mesh.
	EXPECT_EQ(ShownFloatsOf(House), std::vector<float>({ 0, 1, 0, 0, 0, 1, 1, 0, 0, 0, 1, 7 }));

	Data.OverrideColorData.PaintFinish = Look(TEXT("Finish_Tinned"));
	Paint(House, Data);
	// The finish replaces both colors with its own and changes the floats 9 and 10 from 0, 1 to 1,
	// .3.
	EXPECT_EQ(ShownFloatsOf(House), std::vector<float>({ .75f, .76f, .8f, .75f, .76f, .8f, 1, 0, 0, 1, .3f, 7 }));
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(Painting, CombiningKeepsClearsAndIgnores)
{
	const FFactoryCustomizationData Full = Looks({ TEXT("Swatch_Slot3"), TEXT("Pattern_Chevrons"), TEXT("Material_Adobe"), TEXT("Skin_Festive") });
	// TSubclassOf takes a plain UClass at run time without a check, so a field can hold a class of
	// another kind. Such a field must change nothing.
	FFactoryCustomizationData WrongKinds;
	WrongKinds.SwatchDesc = Look(TEXT("Pattern_None"));
	WrongKinds.PatternDesc = Look(TEXT("Material_Plain"));
	WrongKinds.SkinDesc = Swatch(1);

	// An empty field keeps what was there. Pattern_None, Material_Plain and Skin_Default are not
	// kept as values but clear their field, so the expected results leave them out.
	const struct
	{
		FFactoryCustomizationData Before, Applied, After;
	} Cases[] = {
		{ {}, Full, Full }, // The skin has the ID 0, and applies.
		{ Full, {}, Full },
		{ Full, WrongKinds, Full },
		{ Full, Looks({ TEXT("Pattern_None"), TEXT("Material_Plain") }), Looks({ TEXT("Swatch_Slot3"), TEXT("Skin_Festive") }) },
		{ Full, Looks({ TEXT("Swatch_Slot5"), TEXT("Skin_Default") }), Looks({ TEXT("Swatch_Slot5"), TEXT("Pattern_Chevrons"), TEXT("Material_Adobe") }) },
	};
	for (const auto& Case : Cases)
	{
		FFactoryCustomizationData Data = Case.Before;
		Data.InlineCombine(Case.Applied);
		EXPECT_TRUE(Data.SwatchDesc == Case.After.SwatchDesc && Data.PatternDesc == Case.After.PatternDesc && Data.MaterialDesc == Case.After.MaterialDesc
			&& Data.SkinDesc == Case.After.SkinDesc)
			<< "case " << &Case - Cases;
	}
}

TEST_F(Painting, AllMachinesAgreeAfterRandomPaintsAndAfterALoad)
{
	FTestWorld& Server = Open();
	FTestWorld& Early = OpenClient(Server, TEXT("?Name=Early"));
	TArray<AKRBuildable*> Houses;
	const auto PlaceOf = [](int32 Index) { return FVector(2000 + Index * 1000, 0, 0); };
	for (int32 Index = 0; Index < 8; ++Index)
	{
		Houses.Add(SpawnHouse(Server, PlaceOf(Index)));
	}
	// Lets the early client receive the houses first, so that it gets the paints as changes and
	// not as part of the first state.
	Advance(1);

	const TCHAR* const Choices[] = { TEXT("Swatch_Slot1"), TEXT("Swatch_Slot2"), TEXT("Swatch_Custom"), TEXT("Finish_Tinned"), TEXT("Pattern_None"),
		TEXT("Pattern_Chevrons"), TEXT("Material_Plain"), TEXT("Material_Adobe"), TEXT("Skin_Default"), TEXT("Skin_Festive") };
	FRandomStream Random(SeedOf(7));
	for (int32 Step = 0; Step < 120; ++Step)
	{
		const FFactoryCustomizationColorSlot Color{ FLinearColor(Random.FRand(), Random.FRand(), Random.FRand()), FLinearColor(Random.FRand(), 0, 0) };
		// Each paint names one descriptor, so a house's look is built up from many paints, and a
		// machine that lost one of them would differ.
		FFactoryCustomizationData Data = Looks({ Choices[Random.RandHelper(UE_ARRAY_COUNT(Choices))] });
		Data.OverrideColorData = Color;
		Data.PatternRotation = Random.RandHelper(4);
		Paint(Houses[Random.RandHelper(Houses.Num())], Data);
		// Happens in 18 of the 120 steps. Slots 0 to 2 cover the default swatch and the two slot
		// swatches among the choices, so slot changes overlap with paints.
		if (Step % 7 == 0)
		{
			AKRGameState::Get(Server.Get())->Server_SetBuildingColorDataForSlot(Random.RandHelper(3), Color);
		}
		Tick();
	}
	Paint(Houses[0], Looks({ TEXT("Skin_Festive") }));
	Paint(Houses[1], Looks({ TEXT("Skin_Festive") }));
	// The festive skin must reach the early client before it is taken off again. The late client
	// joins afterwards and sees only the result.
	Advance(1);
	Paint(Houses[1], Looks({ TEXT("Skin_Default") }));
	FTestWorld& Late = OpenClient(Server, TEXT("?Name=Late"));
	// Also gives the sweep time to finish, since the expected values are read from the server
	// next.
	Advance(2);

	std::vector<std::pair<std::vector<float>, FString>> Expected;
	for (AKRBuildable* House : Houses)
	{
		Expected.emplace_back(ShownFloatsOf(House), ShownSkinOf(House));
	}
	// These two make sure that the comparison covers one house with a skin and one that has lost
	// it.
	EXPECT_EQ(Expected[0].second, TEXT("Mat_Festive"));
	EXPECT_EQ(Expected[1].second, TEXT("Mat_Painted"));
	const auto ExpectSame = [&](UWorld* World, const char* Name)
	{
		for (int32 Index = 0; Index < int32(Expected.size()); ++Index)
		{
			AKRBuildable* const House = FindBuildingAt(World, PlaceOf(Index));
			// Leaves only the lambda when it fails; the other machines are still compared.
			ASSERT_TRUE(House) << Name;
			EXPECT_EQ(std::pair(ShownFloatsOf(House), ShownSkinOf(House)), Expected[Index]) << Name << " " << Index;
		}
	};
	ExpectSame(Early, "early client");
	ExpectSame(Late, "late client");
	CloseWorld(Early);
	CloseWorld(Late);
	ExpectSame(Restart(Server), "loaded");
}

TEST_F(Painting, TheSweepTakesItsShareEachFrameSkipsTheGoneAndStartsAgain)
{
	FTestWorld& World = Open();
	AKRGameState* const GameState = AKRGameState::Get(World.Get());
	TArray<AKRBuildable*> Houses;
	for (int32 Index = 0; Index < 400; ++Index)
	{
		// A grid of 20 by 20: house 45 stands at X 5000, Y 2000.
		Houses.Add(SpawnHouse(World, FVector(Index % 20 * 1000, Index / 20 * 1000, 0)));
	}
	// Looks only at the houses still in the array, so destroyed ones must be taken out of it
	// first.
	const auto NumShowing = [&](FLinearColor Color)
	{ return Houses.FilterByPredicate([&](AKRBuildable* House) { return ShownColorOf(House) == Color; }).Num(); };

	GameState->Server_SetBuildingColorDataForSlot(0, RedOnBlue);
	Tick();
	// New houses use slot 0, so all 400 are affected, and one frame repaints 150 of them.
	EXPECT_EQ(NumShowing(FLinearColor::Red), 150);

	GameState->Server_SetBuildingColorDataForSlot(0, GreenOnBlue);
	Tick();
	// The new color starts the sweep from the front. Had it gone on from house 150, the first 150
	// would still be red.
	EXPECT_EQ(NumShowing(FLinearColor::Red), 0);
	EXPECT_EQ(NumShowing(FLinearColor::Green), 150);

	// Takes the last two houses, which the sweep has not reached yet, once by destroying and once
	// by dismantling.
	Houses.Pop()->Destroy();
	IKRDismantleInterface::Execute_Dismantle(Houses.Pop());
	// Makes sure the two are really gone, and not just marked, when the sweep comes to their
	// places.
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	Tick();
	Tick();
	// 150 were done and 248 are left, which two frames of up to 150 can cover.
	EXPECT_EQ(NumShowing(FLinearColor::Green), 398);
}

TEST_F(Painting, BadInputKeepsTheLook)
{
	FTestWorld& World = Open();
	AKRBuildable* const House = SpawnHouse(World);
	Paint(House, Looks({ TEXT("Skin_Festive") }));
	const std::vector<float> Before = ShownFloatsOf(House);
	// Starts after the valid paint, so it holds only what the bad calls below write.
	FLogLines Log;

	FFactoryCustomizationData Data = Looks({ TEXT("Swatch_Slot4") });
	House->ApplyCustomizationData_Native(Data);
	// Now the data is initialized, but with 5 floats, fewer than the house needs, so it is refused
	// for another reason.
	Data.Initialize(AKRGameState::Get(World.Get()), 5);
	House->ApplyCustomizationData_Native(Data);
	House->ApplySkinData(Look(TEXT("Skin_Default")));
	AKRGameState::Get(World.Get())->Server_SetBuildingColorDataForSlot(200, RedOnBlue);
	// The last slot is 19, so 20 is the first index that does not exist.
	AKRBuildableSubsystem::Get(World.Get())->SetColorSlot_Data(20, RedOnBlue);
	Tick();

	EXPECT_EQ(ShownFloatsOf(House), Before);
	EXPECT_EQ(ShownSkinOf(House), TEXT("Mat_Festive"));
	for (const TCHAR* Text : { TEXT("uninitialized customization data"), TEXT("has 5 floats"), TEXT("NOT FOUND in buildable"), TEXT("Invalid index: [20]") })
	{
		// Once each: a message that repeats would mean that a bad call was tried again.
		EXPECT_EQ(Log.Count(Text), 1) << TCHAR_TO_UTF8(Text);
	}
	// The default object belongs to no world, and has to answer with black instead of failing.
	EXPECT_EQ(GetDefault<AKRGameState>()->GetBuildingColorPrimary_Linear(3), FLinearColor::Black);
	// Reading past the end gives the last slot.
	EXPECT_EQ(AKRGameState::Get(World.Get())->GetBuildingColorPrimary_Linear(200), AKRGameState::Get(World.Get())->GetBuildingColorPrimary_Linear(19));
}

TEST_F(Painting, APreviewIsShownButNotStored)
{
	FTestWorld& World = Open();
	AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get(World.Get());
	AKRBuildable* const House = SpawnHouse(World);
	const std::vector<float> Own = ShownFloatsOf(House);
	FFactoryCustomizationData Preview = Looks({ TEXT("Swatch_Slot4"), TEXT("Skin_Festive") });
	// Data that goes to a building directly must be initialized first, or it is refused. Paint
	// needs no such step.
	Preview.Initialize(AKRGameState::Get(World.Get()));
	// Asks for the skin to be applied together with the colors.
	Preview.NeedsSkinUpdate = true;

	// The second round also shows that a cleared house can be previewed again.
	for (const bool bClearAll : { false, true })
	{
		Subsystem->ApplyCustomizationPreview(House, Preview);
		EXPECT_NE(ShownFloatsOf(House), Own);
		EXPECT_EQ(ShownSkinOf(House), TEXT("Mat_Festive"));
		bClearAll ? Subsystem->ClearAllCustomizationPreviews() : Subsystem->ClearCustomizationPreview(House);
		// The house goes back to its stored look, which the preview must not have changed.
		EXPECT_EQ(ShownFloatsOf(House), Own);
		EXPECT_EQ(ShownSkinOf(House), TEXT("Mat_Painted"));
	}
}

TEST_F(Painting, OldSavesGiveTheRightSlotsAndSwatches)
{
	// The bytes are only divided by 255, which gives .2, .4, 1. A conversion from sRGB would give
	// darker values.
	const FLinearColor FromBytes(51 / 255.f, 102 / 255.f, 1.f), FromLinear(.1f, .2f, .3f);
	// Version 22 takes slot 3 from the bytes, 23 and 25 from the linear array, and from 26 on the
	// slot data counts. Slot 19 survives only in version 44; in the others it returns to its
	// default.
	const struct
	{
		int32 Version;
		FLinearColor Slot3;
		bool bKeepsSlot19;
	} Cases[] = { { 22, FromBytes, false }, { 23, FromLinear, false }, { 25, FromLinear, false }, { 26, FLinearColor::Red, false },
		{ 43, FLinearColor::Red, false }, { 44, FLinearColor::Red, true } };

	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(Case.Version);
		FTestWorld& Old = Open();
		AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get(Old.Get());
		// Copied before slot 19 is overwritten below.
		const FFactoryCustomizationColorSlot Default19 = Subsystem->GetColorSlot_Data(19);
		Subsystem->SetColorSlot_Data(3, RedOnBlue);
		Subsystem->SetColorSlot_Data(19, RedOnBlue);
		// The three places that can hold slot 3 get different colors, so the loaded color tells
		// which one was read.
		ValueOf<FColor>(Subsystem, TEXT("mColorSlotsPrimary"), 3) = FColor(51, 102, 255);
		ValueOf<TArray<FLinearColor>>(Subsystem, TEXT("mColorSlotsPrimary_Linear")).Init(FromLinear, 18);
		if (Case.Version < 26)
		{
			// A save from before version 26 gets its slot color from the older arrays, so this one
			// is left empty.
			ValueOf<TArray<FFactoryCustomizationColorSlot>>(Subsystem, TEXT("mColorSlots_Data")).Empty();
		}

		AKRBuildable* const House = SpawnHouse(Old);
		// With no swatch, the house has only the old slot number, from which the load must find
		// Swatch_Slot3.
		House->GetCustomizationData_Native().SwatchDesc = nullptr;
		ValueOf<uint8>(House, TEXT("mColorSlot")) = 3;
		Paint(SpawnBuilding(Old, TEXT("Buildables/Build_Pillar"), FVector(2000, 0, 0)), Looks({ TEXT("Swatch_Slot17") }));

		FTestWorld& World = RestartAsVersion(*this, Old, Case.Version);
		AKRBuildable* const Loaded = FindBuildingAt(World, FVector::ZeroVector);
		ASSERT_TRUE(Loaded);
		EXPECT_EQ(Loaded->GetCustomizationData_Native().SwatchDesc.Get(), Swatch(3));
		EXPECT_TRUE(ShownColorOf(Loaded).Equals(Case.Slot3));
		EXPECT_TRUE(AKRGameState::Get(World.Get())->GetBuildingColorDataForSlot(19) == (Case.bKeepsSlot19 ? RedOnBlue : Default19));
		// Versions 22 to 26 of the table load slot 17 as slot 0, while 43 and 44 keep it.
		EXPECT_EQ(FindBuildingAt(World, FVector(2000, 0, 0))->GetCustomizationData_Native().SwatchDesc.Get(), Swatch(Case.Version <= 30 ? 0 : 17));
		CloseWorld(World);
	}
}

TEST_F(Painting, SwatchGroupsAndLightSlotsAreRepairedAfterALoad)
{
	FTestWorld& World = Open();
	AKRGameState* GameState = AKRGameState::Get(World.Get());
	GameState->SetDefaultSwatchForBuildableGroup(UKRSwatchGroup_Standard::StaticClass(), Swatch(5));
	// The custom swatch is refused as a default for a group, so slot 5 stays and the next house
	// gets it.
	GameState->SetDefaultSwatchForBuildableGroup(UKRSwatchGroup_Standard::StaticClass(), Look(TEXT("Swatch_Custom")));
	EXPECT_EQ(SpawnHouse(World)->GetCustomizationData_Native().SwatchDesc.Get(), Swatch(5));

	TArray<FSwatchGroupData>& Groups = ValueOf<TArray<FSwatchGroupData>>(GameState, TEXT("mSwatchGroupDatum"));
	// Writes to the array directly, past the check in the setter, to get a save with bad entries.
	Groups[1].Swatch = Look(TEXT("Swatch_Custom"));
	Groups[2].Swatch = nullptr; // as it loads when its class has left the content
	// An entry without a group. It has to stay in the list, and gets slot 0 on load.
	const int32 Blank = Groups.AddDefaulted();
	GameState->Server_SetBuildableLightColorSlot(1, FLinearColor::Green);
	// Must be refused, so that slot 1 is still green after the load.
	GameState->Server_SetBuildableLightColorSlot(1, FLinearColor(NAN, 0.f, 0.f));
	// The save now has one light slot fewer than the defaults. The load keeps the saved ones and
	// adds the missing yellow at the end.
	ChangeDefaults<UKRBuildableLightSettings>()->mDefaultColorSlots.Add(FLinearColor::Yellow);

	FTestWorld& Loaded = Restart(World);
	// The old pointer belongs to the world before the restart.
	GameState = AKRGameState::Get(Loaded.Get());
	ASSERT_EQ(GameState->GetSwatchGroupData().Num(), Blank + 1);
	EXPECT_EQ(GameState->GetCurrentSwatchForSwatchGroup(UKRSwatchGroup_Standard::StaticClass()).Get(), Swatch(5));
	EXPECT_EQ(GameState->GetCurrentSwatchForSwatchGroup(UKRSwatchGroup_KorvalFoundation::StaticClass()).Get(), Swatch(16));
	EXPECT_EQ(GameState->GetCurrentSwatchForSwatchGroup(UKRSwatchGroup_Pipeline::StaticClass()).Get(), Swatch(17));
	EXPECT_EQ(GameState->GetSwatchGroupData()[Blank].Swatch.Get(), Swatch(0));

	const TArray<FLinearColor>& Lights = AKRBuildableSubsystem::Get(Loaded.Get())->GetBuildableLightColorSlots();
	EXPECT_EQ(Lights[1], FLinearColor::Green);
	EXPECT_EQ(Lights.Last(), FLinearColor::Yellow);
}

TEST_F(Painting, ALightSlotReachesItsLampsOnEveryMachineAndAfterALoad)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	const FVector Place(3000, 0, 0);
	SpawnBuilding<AKRBuildableLightSource>(Server, TEXT("Power/Build_YardLamp"), Place)->SetLightControlData({ 2, 1.f, false });
	const auto IsBlueIn = [&](FTestWorld& World)
	{
		const AKRBuildableLightSource* const Lamp = FindBuildingAt<AKRBuildableLightSource>(World, Place);
		return Lamp && Lamp->GetCurrentLightColor() == FLinearColor::Blue;
	};
	// The lamp has to be on the client before the slot changes, or the color might come with the
	// lamp and the update would go untested.
	ASSERT_TRUE(AdvanceUntil([&] { return FindBuildingAt(Client, Place) != nullptr; }));

	AKRGameState::Get(Server.Get())->Server_SetBuildableLightColorSlot(2, FLinearColor::Blue);
	// On the server the lamp follows at once, without a tick; the clients have to wait for it.
	EXPECT_TRUE(IsBlueIn(Server));
	EXPECT_TRUE(AdvanceUntil([&] { return IsBlueIn(Client); }));
	FTestWorld& LateClient = OpenClient(Server);
	EXPECT_TRUE(AdvanceUntil([&] { return IsBlueIn(LateClient); }));

	CloseWorld(LateClient);
	CloseWorld(Client);
	EXPECT_TRUE(IsBlueIn(Restart(Server)));
}

TEST_F(Painting, TheMilestoneUnlocksTheCustomizerAndItsRecipes)
{
	FTestWorld& World = Open();
	const AKRGameState* const GameState = AKRGameState::Get(World.Get());
	EXPECT_FALSE(GameState->IsCustomizerRecipeUnlocked());

	AKRSchematicManager::Get(World.Get())->GiveAccessToSchematic(LoadContentClass(TEXT("Progression/Milestone_Paintwork")), nullptr, false, true);
	EXPECT_TRUE(GameState->IsCustomizerRecipeUnlocked());
	// Adobe costs one kind of item, so the refund has one entry.
	EXPECT_EQ(FFactoryCustomizationData::GetCustomizationRefunds(World, Looks({ TEXT("Material_Adobe") })).Num(), 1);
}

TEST_F(Painting, ItemListsFollowTheAvailableRecipes)
{
	using FLibrary = UKRBlueprintFunctionLibrary;
	FTestWorld& World = Open();
	AKRCharacterPlayer* const Ada = CastChecked<AKRCharacterPlayer>(World.Join()->GetPawn());
	UClass *const Can = LoadContentClass(TEXT("Machines/Desc_TinCan")), *const Plate = LoadContentClass(TEXT("Items/Desc_TinPlate"));
	UClass *const Parts = LoadContentClass(TEXT("Items/Category_Parts")), *const Roller = LoadContentClass(TEXT("Machines/Build_Roller"));
	EXPECT_FALSE(FLibrary::GetAllItemsInCategory(World, Parts).Contains(Can));

	// The can is not listed in its category until a recipe for it is available.
	AKRRecipeManager::Get(World.Get())->AddAvailableRecipe(LoadContentClass(TEXT("Machines/Recipe_TinCan")));
	EXPECT_TRUE(FLibrary::GetAllItemsInCategory(World, Parts).Contains(Can));
	EXPECT_FALSE(FLibrary::GetAllItemsInCategory(World, LoadContentClass(TEXT("Items/Category_Raw"))).Contains(Can));

	EXPECT_TRUE(FLibrary::GetCategoriesWithAffordableRecipes(Ada, Roller).IsEmpty());
	// Two plates are enough for a recipe of the roller, so its category appears.
	Ada->GetInventory()->AddStack(FInventoryStack(2, Plate));
	EXPECT_TRUE(FLibrary::GetCategoriesWithAffordableRecipes(Ada, Roller) == TArray<TSubclassOf<UKRItemCategory>>({ Parts }));

	// Many schematics use plates, and the list has them already.
	TArray<TSubclassOf<UKRItemDescriptor>> Pickupable = { Plate };
	FLibrary::GetAllPickupableItemDescriptors(World, Pickupable);
	EXPECT_TRUE(Pickupable.Contains(LoadContentClass(TEXT("Items/Desc_Clay"))));
	// Remove returns how many entries it took out, so 1 shows that the plate was not added a
	// second time.
	EXPECT_EQ(Pickupable.Remove(Plate), 1);
}

TEST_F(Painting, ABuildingFindsItsMaterialOnceThatIsUnlocked)
{
	FTestWorld& World = Open();
	UClass* const Pillar = LoadContentClass(TEXT("Buildables/Build_Pillar"));
	EXPECT_EQ(UKRBlueprintFunctionLibrary::GetMaterialDescriptorForBuildableClass(World, Pillar).Get(), nullptr);
	UnlockLooks(World, { TEXT("Pattern_Chevrons"), TEXT("Material_Plain"), TEXT("Material_Adobe") });
	// The plain material is unlocked too, so the answer depends on the building and not on what
	// was unlocked first.
	EXPECT_EQ(UKRBlueprintFunctionLibrary::GetMaterialDescriptorForBuildableClass(World, Pillar).Get(), Look(TEXT("Material_Adobe")));

	TArray<TSubclassOf<UKRFactoryCustomizationDescriptor>> Materials;
	UKRBlueprintFunctionLibrary::GetAllAvailableCustomizations(World, Materials, UKRFactoryCustomizationDescriptor_Material::StaticClass());
	// The pattern is left out because the list is asked for materials only.
	EXPECT_EQ(Materials.Num(), 2);
}

TEST_F(Painting, RecipesSortByPriorityAndANullEntryCountsAsZero)
{
	UClass *const First = Look(TEXT("Recipe_Pattern_Chevrons")), *const Second = Look(TEXT("Recipe_Material_Adobe")),
				  *const Third = Look(TEXT("Recipe_Skin_Festive"));
	TArray<TSubclassOf<UKRCustomizationRecipe>> Recipes = { Third, nullptr, First, Second };
	UKRBlueprintFunctionLibrary::SortCustomizationRecipes(Recipes);
	// The null entry comes first, so the other three must have priorities above zero. They start
	// in another order, so an unsorted list would fail.
	EXPECT_TRUE(Recipes == TArray<TSubclassOf<UKRCustomizationRecipe>>({ nullptr, First, Second, Third }));
}

TEST_F(Painting, ALampIsLitForAPlayerWhoComesNearWhileItIsBuilt)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	APawn* const Ada = Server->GetFirstPlayerController()->GetPawn();
	// The arrival is tried at several moments between power and the end of the build effect, as
	// the lamp changes from its own mesh to an instance meanwhile.
	for (const double Delay : { 0.0, 0.3, 0.6, 0.9, 1.2, 1.5 })
	{
		SCOPED_TRACE(Delay);
		// Gives each round its own place, 1200 apart, because the lamps of earlier rounds stay.
		const FVector Place(3000, 4000 * Delay, 0);
		// Far enough away that the lamp is not sent to the client yet.
		Ada->SetActorLocation(FVector(200000, 0, 0));
		Advance(0.5);
		AActor* const Lamp = SpawnBuilding<AKRBuildableLightSource>(Server, LoadContentClass(TEXT("Power/Build_YardLamp")), FTransform(Place),
			[Ada](AKRBuildableLightSource& New) { ValueOf<TObjectPtr<AActor>>(&New, TEXT("mBuildEffectInstignator")) = Ada; });
		Advance(0.1);
		GivePower(Lamp);
		Advance(Delay);
		Ada->SetActorLocation(Place + FVector(500, 0, 100));
		Advance(4.0);

		const AKRBuildable* const Seen = FindBuildableAt(Client, Place);
		ASSERT_TRUE(Seen);
		const auto* const Mesh = Seen->FindComponentByClass<UKRColoredInstanceMeshProxy>();
		// The manager and the handle used below are of use only once the mesh is an instance.
		ASSERT_TRUE(Mesh->IsInstanced());
		const TArray<float>& Data = Mesh->mInstanceManager->GetInstanceComponent()->PerInstanceSMCustomData;
		// The floats of all instances lie in one array. With 12 floats each, those of handle 2
		// would begin at 24, and HasPower is the offset from there.
		EXPECT_EQ(Data[Mesh->mInstanceHandle.HandleID * Mesh->GetNumCustomDataFloats() + KRCustomDataIndex::HasPower], 1.f);
	}
}
