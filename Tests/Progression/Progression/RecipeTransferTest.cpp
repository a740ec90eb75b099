/*
 * Checks that a client ends up with the server's list of available recipes, both when the list is
 * too long for two slices and grows during the transfer, and when the client joins after a reset.
 * The recipes are one-line text packages in a temporary folder that is mounted as a content root.
 */
#include "HAL/FileManager.h"
#include "Misc/FileHelper.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "ProgressionFixture.h"

/** Has content of its own with more recipes than two slices hold. */
class FRecipeTransferTest : public FProgressionFixture
{
public:
	// Two full slices and 20 more, so the transfer needs a third.
	static constexpr int32 NumRecipes = 2 * AKRRecipeManager::MaxRecipesPerSlice + 20;

	FRecipeTransferTest() { FPackageName::RegisterMountPoint(Root, Folder); }
	~FRecipeTransferTest() override
	{
		// The root is unmounted before the folder behind it goes away.
		FPackageName::UnRegisterMountPoint(Root, Folder);
		IFileManager::Get().DeleteDirectory(*Folder, false, true);
	}

	// The number names the package, so a test must use a new one for a new recipe.
	void AddNewRecipe(UWorld* World, int32 Number)
	{
		const FString Name = FString::Printf(TEXT("Recipe%d"), Number);
		FFileHelper::SaveStringToFile(TEXT("[Class /Game/Inventory/Recipe_HammeredPlate.Recipe_HammeredPlate_C]\n"), *(Folder / Name + TEXT(".txt")));
		RecipesOf(World).AddAvailableRecipe(Keep(Root + Name));
	}

private:
	const FString Root = TEXT("/ManyRecipes/");
	const FString Folder = FPaths::ConvertRelativePathToFull(FPaths::CreateTempFilename(*FPaths::ProjectIntermediateDir(), TEXT("Recipes"), TEXT("")));
};

TEST_F(FRecipeTransferTest, ClientFetchesALongListThatGrowsMeanwhile)
{
	FTestWorld& Server = OpenGame();
	for (int32 Number = 0; Number < NumRecipes; ++Number)
	{
		AddNewRecipe(Server, Number);
	}
	FTestWorld& Client = OpenClient(Server);
	ASSERT_TRUE(AdvanceUntil([&] { return AKRRecipeManager::Get(Client.Get()) && !AvailableRecipes(Client).IsEmpty(); }));
	AddNewRecipe(Server, NumRecipes);
	EXPECT_TRUE(AdvanceUntil([&] { return AvailableRecipes(Client) == AvailableRecipes(Server); }));
	// Two short lists could be equal too, so this proves that a long one was compared.
	EXPECT_GT(AvailableRecipes(Client).Num(), NumRecipes);
	EXPECT_TRUE(RecipesOf(Client).GetAllRecipes() == RecipesOf(Server).GetAllRecipes());
}

TEST_F(FRecipeTransferTest, ClientThatJoinsAfterAResetFollowsTheNextChange)
{
	FTestWorld& Server = OpenGame();
	RecipesOf(Server).ResetAllRecipes();
	FTestWorld& Client = OpenClient(Server);
	Advance(2.0);
	EXPECT_TRUE(AvailableRecipes(Client).IsEmpty());

	AddNewRecipe(Server, -1);
	EXPECT_TRUE(AdvanceUntil([&] { return AvailableRecipes(Client).Num() == 1; }));
}
