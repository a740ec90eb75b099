/*
 * Checks what recipe classes answer about themselves and how the material flow analysis computes
 * and prints its results. The graph tests pass in their own list of recipes, while the printed
 * reports take recipes from the recipe manager, so those tests unlock them there first. FLogLines
 * collects log lines while it lives, so it is created after the preparations and before the call
 * under test.
 */
#include "Debug/KRMaterialFlowAnalysis.h"
#include "MachineFixture.h"
#include "Progression/KRRecipeManager.h"
#include "Resources/KRItemCategory.h"

using Recipes = FMachineFixture;
using FAnalysis = UKRMaterialFlowAnalysisFunctionLibrary;
using FRecipeList = TArray<TSubclassOf<UKRRecipe>>;

TEST_F(Recipes, AnswerNeutrallyWithoutAClassOrProducts)
{
	// The cast gives both entries the type UClass*; with a bare nullptr the loop could not deduce
	// one. The base class stands for a recipe without products.
	for (UClass* const Recipe : { static_cast<UClass*>(nullptr), UKRRecipe::StaticClass() })
	{
		EXPECT_EQ(UKRRecipe::GetRecipeName(Recipe).ToString(), TEXT("N/A"));
		EXPECT_FALSE(UKRRecipe::GetDescriptorForRecipe(Recipe));
		EXPECT_FALSE(UKRRecipe::GetCategory(Recipe));
		EXPECT_FALSE(UKRRecipe::IsProducedIn(Recipe, LoadMachineClass(TEXT("Build_Roller"))));
	}
}

TEST_F(Recipes, KnowTheirProducersAndWhoCanAffordThem)
{
	AKRCharacterPlayer* const Ada = GetBody(Open().Join());
	UClass* const Tiles = LoadMachineClass(TEXT("Recipe_GlazedTile"));
	EXPECT_TRUE(UKRRecipe::IsProducedIn(Tiles, LoadMachineClass(TEXT("Build_Joiner"))));
	EXPECT_FALSE(UKRRecipe::IsProducedIn(Tiles, LoadMachineClass(TEXT("Build_Roller"))));

	Add(Ada->GetInventory(), Plate, 1);
	Add(Ada->GetInventory(), Clay, 3);
	EXPECT_FALSE(UKRRecipe::IsRecipeAffordable(Ada, Tiles));
	// Three clay were one too few. The plate added above still counts, as asking for affordability
	// takes nothing away.
	Add(Ada->GetInventory(), Clay, 1);
	EXPECT_TRUE(UKRRecipe::IsRecipeAffordable(Ada, Tiles));
}

TEST_F(Recipes, AnalysisSizesSuppliersInWholeMachines)
{
	// Cans take 60 plates a minute, and one roller makes 30 of 45 ore.
	const FRecipeList Available = { LoadMachineClass(TEXT("Recipe_TinCan")), LoadMachineClass(TEXT("Recipe_RolledTinPlate")) };
	const TArray<FMaterialFlowNode> Nodes = FAnalysis::GetGraphNodes(FAnalysis::PerformMaterialFlowAnalysis({ Available[0] }, Available), -1);
	ASSERT_EQ(Nodes.Num(), 3);
	// Two rollers at 30 plates a minute cover the 60 that the cans take. Inputs are summed over
	// both, so 3 ore per cycle become 6.
	EXPECT_EQ(Nodes[1].ProducerCount, 2);
	EXPECT_EQ(Nodes[1].Inputs[0].TotalCount, 6);
	EXPECT_EQ(Nodes[2].Depth, 2);
	// Flow is kept per second, hence the factor 60: two rollers at 45 ore each need 90 a minute.
	EXPECT_FLOAT_EQ(Nodes[2].Outputs[0].TotalFlow * 60.f, 90.f);
}

TEST_F(Recipes, AnalysisFailsForRecipesThatNeedEachOther)
{
	const FRecipeList Pair = { LoadMachineClass(TEXT("Recipe_Yeast")), LoadMachineClass(TEXT("Recipe_Mash")) };
	const FLogLines Log;
	EXPECT_EQ(FAnalysis::GetGraphDepth(FAnalysis::PerformMaterialFlowAnalysis({ Pair[0] }, Pair)), 0);
	EXPECT_EQ(Log.Count(TEXT("possibly contain cycles")), 1);
}

TEST_F(Recipes, ReportDrawsARecipeWithAByProduct)
{
	AKRRecipeManager* const Manager = AKRRecipeManager::Get(Open().Get());
	UnlockMachineRecipe(Manager->GetWorld(), TEXT("Recipe_WashedTin"));
	const FLogLines Log(TEXT("LogGame"));
	// Names are matched without regard to case. The unknown name is reported ahead of the results
	// and does not stop the analysis.
	FAnalysis::MaterialFlowAnalysisToLog({ TEXT("washed tin"), TEXT("Moonshine") }, Manager);

	const auto Signs = [](int32 Num) { return FString::ChrN(Num, TEXT('=')); };
	// Rates follow from amount and cycle time: 4 pieces in 8 s are 30 a minute, 6 ore are 45, and
	// 2 m3 of water are 15.
	const TArray<FString> Expected = {
		Signs(56) + TEXT(" MFA RESULT ") + Signs(56),
		TEXT("No recipe named 'Moonshine' could be found."),
		TEXT("RECIPE:   'Washed Tin'"),
		Signs(57) + TEXT(" DEPTH  0 ") + Signs(57),
		TEXT("+------------+------------+   "),
		TEXT("|   4        |   1 m3     |   "),
		TEXT("|  8.0s      |  8.0s      |   "),
		TEXT("|  30.0/m    |   7.5 m3/m |   "),
		TEXT("| Washed Tin | Slurry     |   "),
		TEXT("|   1X       |            |   "),
		TEXT("+------------+------------+   "),
		TEXT("|   6        |   2 m3     |   "),
		TEXT("|  45.0/m    |  15.0 m3/m |   "),
		TEXT("| Tin Ore    | Water      |   "),
		TEXT("+------------+------------+   "),
		Signs(57) + TEXT(" DEPTH  1 ") + Signs(57),
		TEXT("+------------+   +------------+   "),
		TEXT("|  45.0/m    |   |  15.0 m3/m |   "),
		TEXT("| Tin Ore    |   | Water      |   "),
		TEXT("|            |   |            |   "),
		TEXT("|            |   |            |   "),
		TEXT("|            |   |            |   "),
		TEXT("+------------+   +------------+   "),
		TEXT("|            |   |            |   "),
		TEXT("|            |   |            |   "),
		TEXT("|            |   |            |   "),
		TEXT("+------------+   +------------+   "),
		Signs(110),
	};
	const TArray<FLogLines::FLine> Lines = Log.Get();
	// This must stop the test on a mismatch, since the loop uses one index for both arrays.
	ASSERT_EQ(Lines.Num(), Expected.Num());
	for (int32 Index = 0; Index < Lines.Num(); ++Index)
	{
		EXPECT_EQ(Lines[Index].Text, Expected[Index]);
	}
}

TEST_F(Recipes, LookupListsWhatUsesAndWhatMakesAMaterial)
{
	AKRRecipeManager* const Manager = AKRRecipeManager::Get(Open().Get());
	UnlockMachineRecipe(Manager->GetWorld(), TEXT("Recipe_TinCan"));
	UnlockMachineRecipe(Manager->GetWorld(), TEXT("Recipe_RolledTinPlate"));
	const FLogLines Log(TEXT("LogGame"));
	FAnalysis::MaterialLookupToLog(TEXT("tin can"), Manager);

	const TArray<FLogLines::FLine> Lines = Log.Get();
	// The two headings follow each other directly because neither unlocked recipe uses cans; the
	// one producer is listed below the second.
	ASSERT_EQ(Lines.Num(), 5);
	EXPECT_TRUE(Lines[1].Text.Contains(TEXT(" USED BY ")));
	EXPECT_TRUE(Lines[2].Text.Contains(TEXT(" PRODUCED BY ")));
	EXPECT_EQ(Lines[3].Text, TEXT("Tin Can"));

	FAnalysis::MaterialLookupToLog(TEXT("Moonshine"), Manager);
	EXPECT_EQ(Log.Count(TEXT("No item named 'Moonshine'")), 1);
}
