/*
 * Checks the layout of the blueprint menu: that server and clients agree on it, that it outlasts a
 * restart, and that blueprints fall back to the unsorted category when a layout leaves them out.
 * The tests change the layout on a client or on the server, let time pass for the change to
 * spread, and then compare Describe of the worlds concerned, which turns the menu into one string.
 * MakeRecord builds raw records for the tests that go past the menu's own objects.
 */
#include "BlueprintFixture.h"
#include "Blueprints/KRBlueprintCategory.h"
#include "Blueprints/KRBlueprintRemoteCallObject.h"
#include "Containers/StringConv.h"

#include <limits>

namespace
{
	class BlueprintCategories : public FBlueprintFixture
	{
	public:
		/** Describes the menu, such as "Yards: Rows (Kiln, Store); Unsorted: Unsorted ();". */
		static std::string Describe(UWorld* World)
		{
			FString Text;
			TArray<UKRBlueprintCategory*> Categories;
			BlueprintsOf(World).GetAllBlueprintCategories(Categories);
			for (const UKRBlueprintCategory* const Category : Categories)
			{
				Text += Category->GetCategoryNameFromInstanceAsString() + TEXT(":");
				for (const UKRBlueprintSubCategory* const SubCategory : Category->GetSubCategories())
				{
					TArray<FString> Names;
					for (const UKRBlueprintDescriptor* const Descriptor : SubCategory->GetBlueprintDescriptors())
					{
						Names.Add(Descriptor->GetItemNameFromInstanceAsString());
					}
					// Sorting makes the text independent of the order in which blueprints were
					// added; the order of the categories still counts.
					Names.Sort();
					Text += FString::Printf(TEXT(" %s (%s)"), *SubCategory->GetCategoryNameFromInstanceAsString(), *FString::Join(Names, TEXT(", ")));
				}
				Text += TEXT(";");
			}
			return TCHAR_TO_UTF8(*Text);
		}

		static FBlueprintCategoryRecord MakeRecord(const TCHAR* Name, float Priority, const TArray<FString>& BlueprintNames)
		{
			FBlueprintCategoryRecord Record;
			Record.CategoryName = Name;
			Record.MenuPriority = Priority;
			// The reference points into the array of the record, so no further subcategory may be
			// added while it is in use.
			FBlueprintSubCategoryRecord& SubCategory = Record.SubCategoryRecords.AddDefaulted_GetRef();
			SubCategory.SubCategoryName = TEXT("Rows");
			SubCategory.BlueprintNames = BlueprintNames;
			return Record;
		}

		/** Saves a pole as a blueprint. */
		void SavePole(UWorld* World, const TCHAR* Name) { ASSERT_TRUE(Save(World, Name, { SpawnPole(World, FVector(3000, 0, 0)) })); }

		FTestWorld& Server = Open();
	};
}

TEST_F(BlueprintCategories, AreTheSameForAllPlayersAndOutlastARestart)
{
	SavePole(Server, TEXT("Kiln"));
	SavePole(Server, TEXT("Store"));
	FTestWorld& Ada = OpenClient(Server, TEXT("?Name=Ada"));
	FTestWorld& Ben = OpenClient(Server, TEXT("?Name=Ben"));
	ASSERT_TRUE(AdvanceUntil([&] { return Describe(Ada) == "Unsorted: Unsorted (Kiln, Store);"; }));

	// Ada sorts the menu while Ben saves. Her layout knows nothing of his blueprint.
	AKRBlueprintSubsystem& Blueprints = BlueprintsOf(Ada);
	UKRBlueprintCategory* const Yards = Blueprints.CreateBlueprintCategory(FText::FromString(TEXT("Yards")), INDEX_NONE, 0.f);
	FBlueprintSubCategoryRecord Rows;
	Rows.SubCategoryName = TEXT("Rows");
	Yards->AddSubCategory(Blueprints.CreateBlueprintSubCategory(Rows));
	// The lookup ignores case, so "kiln" finds the blueprint "Kiln".
	UKRBlueprintDescriptor* const Kiln = Blueprints.FindBlueprintDescriptor(TEXT("kiln"));
	Blueprints.RemoveBlueprintDescriptorFromSubCategory(Kiln);
	Yards->GetSubCategories()[0]->AddBlueprintDescriptor(Kiln);
	Blueprints.SetBlueprintCategories({ Yards, Blueprints.GetCategoryForUndefined() });
	// Saved before another frame has passed, so the layout that Ada sends cannot name Mill. It has
	// to turn up under Unsorted and not vanish.
	SavePole(Server, TEXT("Mill"));

	const std::string Sorted = "Yards: Rows (Kiln);Unsorted: Unsorted (Mill, Store);";
	for (FTestWorld* const World : { &Server, &Ada, &Ben })
	{
		EXPECT_TRUE(AdvanceUntil([&] { return Describe(*World) == Sorted; })) << Describe(*World);
	}
	EXPECT_EQ(Describe(Restart(Server)), Sorted);
}

TEST_F(BlueprintCategories, OfAHostileClientLoseNoBlueprint)
{
	SavePole(Server, TEXT("Kiln"));
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	auto* const Calls = UKRRemoteCallObject::GetOfFirstPlayer<UKRBlueprintRemoteCallObject>(Client.Get());
	FBlueprintCategoryRecord UndefinedWithoutSubCategory = MakeRecord(TEXT("Odd"), 0.f, {});
	UndefinedWithoutSubCategory.IsUndefined = true;
	UndefinedWithoutSubCategory.SubCategoryRecords.Empty();
	// What the layouts try: no category at all; a priority that cannot be ordered; Kiln claimed
	// twice, once in other case, next to a blueprint that does not exist; an undefined category
	// with no subcategory to take the leftovers.
	const TArray<FBlueprintCategoryRecord> Cases[] = {
		{},
		{ MakeRecord(TEXT("A"), std::numeric_limits<float>::quiet_NaN(), { TEXT("Kiln") }) },
		{ MakeRecord(TEXT("A"), -1.f, { TEXT("Kiln") }), MakeRecord(TEXT("B"), 1e30f, { TEXT("KILN"), TEXT("Nothing") }) },
		{ UndefinedWithoutSubCategory },
	};
	for (const TArray<FBlueprintCategoryRecord>& Case : Cases)
	{
		Calls->Server_SetCategoryRecordData(Case);
		Advance(0.5);
		for (UWorld* const World : { Server.Get(), Client.Get() })
		{
			const std::string Menu = Describe(World);
			// Both searches agree when Kiln occurs once or not at all; the next check rules out
			// the second case.
			EXPECT_EQ(Menu.find("Kiln"), Menu.rfind("Kiln")) << Menu;
			EXPECT_NE(Menu.find("Kiln"), std::string::npos) << Menu;
			EXPECT_EQ(Menu.find("Nothing"), std::string::npos) << Menu;
		}
	}
}

TEST_F(BlueprintCategories, ThatTheHostRemovesLeaveTheirBlueprintsInTheMenu)
{
	SavePole(Server, TEXT("Kiln"));
	AKRBlueprintSubsystem& Blueprints = BlueprintsOf(Server);
	Blueprints.SetCategoryRecordsFromClient({ MakeRecord(TEXT("Yards"), 0.f, { TEXT("Kiln") }) });
	ASSERT_EQ(Describe(Server), "Yards: Rows (Kiln);Unsorted: Unsorted ();");
	// The new layout leaves Yards out, so Kiln loses its place and must move to Unsorted.
	Blueprints.SetBlueprintCategories({ Blueprints.GetCategoryForUndefined() });
	Tick();
	EXPECT_EQ(Describe(Server), "Unsorted: Unsorted (Kiln);");
}
