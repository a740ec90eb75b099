/*
 * Exercises the terminal of a blueprint designer on the server: loading a saved blueprint, paying
 * and refunding, and saving under a category. The tests build something in the yard, save it to a
 * real file in the session's blueprint folder and then call the designer or the remote call object
 * directly. They watch three things that have to agree: the buildings in the yard, the items in
 * the player's bag and the yard's store, and the blueprint's record and file. Refused requests
 * must leave these as they were.
 */
#include "Blueprints/KRBlueprintCategory.h"
#include "Blueprints/KRBlueprintRemoteCallObject.h"
#include "DraftingFixture.h"
#include "HAL/FileManager.h"
#include "Inventory/KRCrate.h"
#include "LanternState.h"
#include "Misc/FileHelper.h"

namespace
{
	class Terminal : public FPreviewFixture
	{
	public:
		// The slash binds tighter than the plus, so the extension is added to the complete path:
		// folder, then name, then ".sbp".
		FString GetFile(const TCHAR* Name) { return Blueprints.GetSessionBlueprintPath() / Name + TEXT(".sbp"); }

		static int32 Count(const UKRInventoryComponent& Inventory, const TCHAR* Item) { return Inventory.GetNumItems(LoadContentClass(Item)); }
		static void Fill(UKRInventoryComponent& Inventory) { Inventory.AddStack(FInventoryStack(1000000, LoadContentClass(TEXT("Items/Desc_TinOre"))), true); }

		// These references are bound once the base fixture is built, because they need its server,
		// its yard and a drafter who already has a pawn.
		AKRBlueprintSubsystem& Blueprints = *AKRBlueprintSubsystem::Get(Server.Get());
		UKRInventoryComponent& Bag = *CastChecked<AKRCharacterPlayer>(Drafter->GetPawn())->GetInventory();
		UKRInventoryComponent& Store = *Yard->GetStorage()->GetStorageInventory();
		UKRBlueprintRemoteCallObject& Requests = *Drafter->GetRemoteCallObjectOfClass<UKRBlueprintRemoteCallObject>();
	};
}

TEST_F(Terminal, ABlueprintThatCannotBeLoadedChangesNothing)
{
	PutInside(Yard, TEXT("Machines/Build_Corncrib"), TEXT("Machines/Recipe_Corncrib"));
	UKRBlueprintDescriptor* const Crib = SaveYard(TEXT("Crib"));
	Yard->DismantleCurrentBuildables(Drafter);
	const AKRBuildable* const Smelter = PutInside(Yard, TEXT("Machines/Build_Smelter"), TEXT("Machines/Recipe_Smelter"));
	AKRBuildableBlueprintDesigner* const Hall = PutYard(Site + FVector(0, 12000, 0), 0, TEXT("DraftingHall"));
	TArray<uint8> File;
	ASSERT_TRUE(FFileHelper::LoadFileToArray(File, *GetFile(TEXT("Crib"))));

	using EResult = EBlueprintDesignerLoadResult;
	// Runs one load that must fail, then checks that no clay was taken from bag or store and that
	// the smelter still stands alone in the yard. It looks at the yard even when the load goes to
	// the hall. A failed ASSERT leaves this lambda, not the whole test.
	const auto Expect = [&](EResult Result, AKRBuildableBlueprintDesigner* Designer, UKRBlueprintDescriptor* Blueprint, AKRPlayerController* Player)
	{
		const int32 NumClay = Count(Bag, Clay) + Count(Store, Clay);
		EXPECT_EQ(Designer->LoadBlueprintIntoDesigner(Blueprint, Player), Result);
		EXPECT_EQ(Count(Bag, Clay) + Count(Store, Clay), NumClay);
		ASSERT_EQ(Yard->GetBuildablesInBlueprintDesigner().Num(), 1);
		EXPECT_EQ(Yard->GetBuildablesInBlueprintDesigner()[0], Smelter);
	};
	// Dismantling the Crib put its price into the store. The store is emptied so that the first
	// load finds nothing to pay with; from then on the bag holds plenty, and the later refusals
	// must have other causes.
	Store.Empty();
	Expect(EResult::BDLR_CannotAfford, Yard, Crib, Drafter);
	Bag.AddStack(FInventoryStack(1000, LoadContentClass(Clay)), true);
	Bag.AddStack(FInventoryStack(1000, LoadContentClass(TinPlate)), true);
	Expect(EResult::BDLR_Undefined, Yard, Crib, nullptr);
	Expect(EResult::BDLR_InvalidDescriptor, Yard, nullptr, Drafter);
	Expect(EResult::BDLR_IncorrectDimensions, Hall, Crib, Drafter);
	Crib->SetRecipeRequirementsAreMet(false);
	Expect(EResult::BDLR_MissingRecipes, Yard, Crib, Drafter);
	Crib->SetRecipeRequirementsAreMet(true);

	TArray<uint8> Damaged = File;
	// A file that lacks its last 20 bytes must give the same result as a file that is gone, and
	// before anything in the yard is dismantled.
	Damaged.SetNum(Damaged.Num() - 20);
	ASSERT_TRUE(FFileHelper::SaveArrayToFile(Damaged, *GetFile(TEXT("Crib"))));
	Expect(EResult::BDLR_MissingFile, Yard, Crib, Drafter);
	ASSERT_TRUE(IFileManager::Get().Delete(*GetFile(TEXT("Crib"))));
	Expect(EResult::BDLR_MissingFile, Yard, Crib, Drafter);

	// Restoring the untouched bytes makes the same call succeed, which shows that the two refusals
	// before it came from the file.
	ASSERT_TRUE(FFileHelper::SaveArrayToFile(File, *GetFile(TEXT("Crib"))));
	EXPECT_EQ(Yard->LoadBlueprintIntoDesigner(Crib, Drafter), EResult::BDLR_Success);
	EXPECT_TRUE(Smelter->GetIsDismantled());
}

TEST_F(Terminal, TheStorePaysFirstAndWhatFitsNowhereLiesInACrateAsItWas)
{
	PutInside(Yard, TEXT("Machines/Build_Corncrib"), TEXT("Machines/Recipe_Corncrib"));
	UKRBlueprintDescriptor* const Crib = SaveYard(TEXT("Crib"));
	Yard->DismantleCurrentBuildables(Drafter);
	// The refund of the dismantled building lies in the store, so its amount is the price of
	// loading the blueprint again.
	const int32 Price = Count(Store, Clay);
	ASSERT_GT(Price, 5);
	EXPECT_EQ(Count(Bag, Clay), 0);
	EXPECT_TRUE(Yard->GetItemCost().IsEmpty());

	// The store is now 5 short of the price. If it pays first, it ends at 0 and the bag gives the
	// missing 5: 20 - 5 = 15.
	Store.Remove(LoadContentClass(Clay), 5);
	Bag.AddStack(FInventoryStack(20, LoadContentClass(Clay)));
	ASSERT_EQ(Yard->LoadBlueprintIntoDesigner(Crib, Drafter), EBlueprintDesignerLoadResult::BDLR_Success);
	EXPECT_EQ(Count(Store, Clay), 0);
	EXPECT_EQ(Count(Bag, Clay), 15);

	FInventoryStack Lantern(1, LoadContentClass(TEXT("Items/Desc_Lantern")));
	Lantern.Item.ItemState = FLanternState{ 0.4f };
	CastChecked<AKRBuildableStorage>(Yard->GetBuildablesInBlueprintDesigner()[0])->GetStorageInventory()->AddStack(Lantern);
	// Both inventories are filled after the load has been paid. The refund and the lantern then
	// find no room in either and must go to a crate.
	Fill(Store);
	Fill(Bag);
	Yard->DismantleCurrentBuildables(Drafter);
	TActorIterator<AKRCrate> Crate(Server);
	ASSERT_TRUE(Crate);
	TArray<FInventoryStack> Stacks;
	Crate->GetInventory()->GetInventoryStacks(Stacks);
	const FInventoryStack* const Found = Stacks.FindByPredicate([&](const FInventoryStack& Stack) { return Stack.Item.ItemClass == Lantern.Item.ItemClass; });
	ASSERT_TRUE(Found && Found->Item.HasState());
	EXPECT_EQ(Found->Item.ItemState.GetValueAs<FLanternState>()->Charge, 0.4f);
	EXPECT_LT(FVector::Dist2D(Crate->GetActorLocation(), FindComponent<USceneComponent>(Yard, TEXT("RefundLocation"))->GetComponentLocation()), 500);
}

TEST_F(Terminal, ABlueprintIsListedWhereTheClientSaysAndOnlyItsOwnPlayerDecides)
{
	FBlueprintCategoryRecord Yards;
	Yards.CategoryName = TEXT("Yards");
	Yards.MenuPriority = 3.f;
	// Rows refers to an element inside Yards. Adding another subcategory could move the array and
	// leave the reference dangling.
	FBlueprintSubCategoryRecord& Rows = Yards.SubCategoryRecords.AddDefaulted_GetRef();
	Rows.SubCategoryName = TEXT("Rows");
	Blueprints.SetCategoryRecordsFromClient({ Yards });
	Advance(0.1);
	AKRBuildable* const Crib = PutInside(Yard, TEXT("Machines/Build_Corncrib"), TEXT("Machines/Recipe_Corncrib"));

	FBlueprintRecord Record;
	Record.BlueprintName = TEXT("Crib");
	const auto Save = [&](AKRPlayerController* Player, float Priority)
	{
		Yards.MenuPriority = Priority;
		// The implementation is called directly on the drafter's own object, so Player is merely
		// what the message claims. A request that names Bob must therefore be refused.
		Requests.Server_SaveBlueprintInDesigner_Implementation(Yard, Player, Record, Yards, Rows);
		UKRBlueprintCategory* Category = nullptr;
		UKRBlueprintSubCategory* SubCategory = nullptr;
		Blueprints.GetBlueprintCategoryAndSubCategoryForDescriptor(Blueprints.FindBlueprintDescriptor(TEXT("Crib")), Category, SubCategory);
		return SubCategory ? SubCategory->GetCategoryNameFromInstanceAsString() : FString();
	};
	auto* const Other = CastChecked<AKRPlayerController>(Server.Join(TEXT("?Name=Bob")));
	EXPECT_EQ(Save(Other, 3.f), TEXT(""));
	EXPECT_EQ(Save(Drafter, 3.f), TEXT("Rows"));
	EXPECT_EQ(Yard->GetCurrentBlueprintRecord().SubCategory->GetCategoryNameFromInstanceAsString(), TEXT("Rows"));
	// The known category has priority 3. A record that says 4 does not match it, and the blueprint
	// falls back to the undefined subcategory.
	EXPECT_EQ(Save(Drafter, 4.f), Blueprints.GetSubCategoryForUndefined()->GetCategoryNameFromInstanceAsString());
	EXPECT_EQ(Save(Drafter, 3.f), TEXT("Rows"));
	EXPECT_EQ(Blueprints.GetAllBlueprintDescriptors().Num(), 1);

	Record.BlueprintDescription = FString::ChrN(100'000, TEXT('x'));
	Save(Drafter, 3.f);
	EXPECT_EQ(Yard->GetCurrentBlueprintRecord().BlueprintDescription, TEXT("")) << "A client cannot make everyone store a text of any length.";
	Record.BlueprintDescription.Empty();

	// Nothing changes when the file cannot be written.
	IFileManager::Get().MakeDirectory(*(GetFile(TEXT("Crib")) + TEXT(".new")));
	const auto CountCost = [&]
	{
		TArray<FItemAmount> Cost;
		Blueprints.FindBlueprintDescriptor(TEXT("Crib"))->GetBlueprintCost(Cost);
		int32 Num = 0;
		for (const FItemAmount& Item : Cost)
		{
			Num += Item.Amount;
		}
		return Num;
	};
	const int32 OldCost = CountCost();
	// The mast would raise the cost and priority 4 would change the subcategory, so a save that
	// went through in part would show in one of the checks below.
	PutInside(Yard, TEXT("Power/Build_Mast"), TEXT("Power/Recipe_Mast"));
	Record.BlueprintDescription = TEXT("with a mast");
	EXPECT_EQ(Save(Drafter, 4.f), TEXT("Rows"));
	EXPECT_EQ(Yard->GetCurrentBlueprintRecord().BlueprintDescription, TEXT(""));
	EXPECT_EQ(CountCost(), OldCost);
	IFileManager::Get().DeleteDirectory(*(GetFile(TEXT("Crib")) + TEXT(".new")));

	Requests.Server_ClearBlueprintDesigner_Implementation(Yard, Other);
	EXPECT_FALSE(Crib->GetIsDismantled());
	Requests.Server_ClearBlueprintDesigner_Implementation(Yard, Drafter);
	EXPECT_TRUE(Crib->GetIsDismantled());
}
