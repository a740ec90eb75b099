/*
 * Works out which kinds of item can be had on a map and checks that milestones, phases and
 * buildings cost nothing else. FReach starts from the pickups that respawn; each purchase adds
 * recipes, whose products add items and producers, until nothing new turns up. The test buys the
 * tutorial schematics first, then goes through the phases in order and buys what each one allows.
 * Amounts play no part: once an item is reachable, it counts as available without limit.
 */
#include "Algo/AllOf.h"
#include "Algo/AnyOf.h"
#include "Buildables/KRBuildableResourceExtractor.h"
#include "Buildings.h"
#include "Containers/StringConv.h"
#include "EngineUtils.h"
#include "Inventory/KRItemPickup.h"
#include "Progression/KRGamePhase.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRUnlockTypes.h"
#include "Resources/KRBuildingDescriptor.h"
#include "Resources/KRResourceDescriptor.h"
#include "Resources/KRResourceNode.h"

namespace
{
	/** What players can come by on a map, with the recipes that they have unlocked so far. */
	class FReach
	{
	public:
		explicit FReach(UWorld* InWorld)
			: World(InWorld)
		{
			// A pickup that never grows back cannot be relied on for a cost of any size.
			for (TActorIterator<AKRItemPickup> It(World); It; ++It)
			{
				if (It->CanEverRespawn())
				{
					Items.Add(It->GetPickupItems().Item.ItemClass);
				}
			}
		}

		bool CanPay(const TArray<FItemAmount>& Cost) const
		{
			return Algo::AllOf(Cost, [this](const FItemAmount& Each) { return Items.Contains(Each.ItemClass); });
		}

		// Does not look at the cost, so the caller has to ask CanPay first where it matters.
		void Buy(TSubclassOf<UKRSchematic> Schematic)
		{
			for (const UKRUnlockRecipe* const Unlock : UKRSchematic::GetUnlocksOfClass<UKRUnlockRecipe>(Schematic))
			{
				Recipes.Append(Unlock->GetRecipesToUnlock());
			}
			// A recipe may stand before the one that makes its ingredient, so passes repeat until
			// one adds no item. The -1 forces a first pass even while Items is empty.
			for (int32 NumBefore = -1; NumBefore != Items.Num();)
			{
				NumBefore = Items.Num();
				UseRecipes();
			}
		}

		TArray<TSubclassOf<UKRRecipe>> Recipes;

	private:
		void UseRecipes()
		{
			const auto IsAtHand = [this](TSubclassOf<UObject> Producer) { return Producers.Contains(Producer); };
			for (const TSubclassOf<UKRRecipe>& Recipe : Recipes)
			{
				for (const FItemAmount& Product : CanPay(UKRRecipe::GetIngredients(Recipe)) ? UKRRecipe::GetProducts(Recipe) : TArray<FItemAmount>())
				{
					// A building needs no producer, but any other product needs one of its
					// recipe's producers to be at hand.
					if (Product.ItemClass->IsChildOf<UKRBuildingDescriptor>())
					{
						Items.Add(Product.ItemClass);
						Build(UKRBuildingDescriptor::GetBuildableClass(Product.ItemClass.Get()));
					}
					else if (Algo::AnyOf(UKRRecipe::GetProducedIn(Recipe), IsAtHand))
					{
						Items.Add(Product.ItemClass);
					}
				}
			}
		}

		void Build(UClass* Building)
		{
			Producers.Add(Building);
			const AKRBuildableResourceExtractor* const Extractor = Cast<AKRBuildableResourceExtractor>(Building->GetDefaultObject());
			for (TActorIterator<AKRResourceNode> It(World); Extractor && It; ++It)
			{
				if (Extractor->IsAllowedOnResource(*It))
				{
					Items.Add(It->GetResourceClass());
				}
			}
		}

		UWorld* World;
		TSet<UClass*> Items;
		/** The bench comes with the HUB. */
		TSet<UClass*> Producers = { LoadContentClass(TEXT("Inventory/HandBench")) };
	};

	using SampleCosts = FBuildingFixture;
}

TEST_F(SampleCosts, EveryMilestonePhaseAndBuildingCanBePaidFromTheMapAndTheEarlierRecipes)
{
	FTestWorld& World = Open();
	FReach Reach(World);
	TArray<TSubclassOf<UKRSchematic>> Schematics;
	AKRSchematicManager::Get(World.Get())->GetAllSchematicsOfType(ESchematicType::EST_Tutorial, Schematics);
	for (const TSubclassOf<UKRSchematic>& Upgrade : Schematics)
	{
		Reach.Buy(Upgrade); // The play shows that these can be paid in their order.
	}

	Schematics.Reset();
	AKRSchematicManager::Get(World.Get())->GetAllSchematicsOfType(ESchematicType::EST_Milestone, Schematics);
	for (const UKRGamePhase* const Phase : UKRGamePhase::GetAllGamePhaseAssetsSorted())
	{
		// Checked before the milestones of this phase are bought, so the phase has to be payable
		// from what was bought earlier.
		EXPECT_TRUE(Reach.CanPay(Phase->mCosts)) << TCHAR_TO_UTF8(*Phase->GetName());
		const auto CanBuy = [&](TSubclassOf<UKRSchematic> Milestone)
		{ return UKRSchematic::GetTechTier(Milestone) <= Phase->mLastTierOfPhase && Reach.CanPay(UKRSchematic::GetCost(Milestone)); };
		// Each purchase can make a milestone payable that was passed over, so the search starts
		// afresh. If the first needs an item from the second's recipe, index 1 is bought and
		// removed, then index 0.
		for (int32 Index; (Index = Schematics.IndexOfByPredicate(CanBuy)) != INDEX_NONE; Schematics.RemoveAt(Index))
		{
			Reach.Buy(Schematics[Index]);
		}
	}
	for (const TSubclassOf<UKRSchematic>& Milestone : Schematics)
	{
		ADD_FAILURE() << TCHAR_TO_UTF8(*Milestone->GetName()) << " can never be paid";
	}

	// With too few recipes the loop below would pass having checked next to nothing.
	ASSERT_GT(Reach.Recipes.Num(), 100);
	for (const TSubclassOf<UKRRecipe>& Recipe : Reach.Recipes)
	{
		const TArray<FItemAmount> Products = UKRRecipe::GetProducts(Recipe);
		// IsEmpty comes first because Products[0] needs an element.
		const bool bIsForTheBuildGun = Products.IsEmpty() || Products[0].ItemClass->IsChildOf<UKRBuildingDescriptor>();
		EXPECT_TRUE(!bIsForTheBuildGun || Reach.CanPay(UKRRecipe::GetIngredients(Recipe))) << TCHAR_TO_UTF8(*Recipe->GetName());
	}
}
