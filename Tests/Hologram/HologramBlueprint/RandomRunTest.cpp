/*
 * Plays random sequences of yard and building actions and checks after each one that the world
 * still holds the same items. Act draws one action from a seeded stream and carries it out for
 * Ada, and CountItems then adds up bags, crates, storages and the refund value of standing
 * buildings. The test compares that sum with the one taken before the first round. An action that
 * does nothing returns an empty string, and the round is skipped.
 */
#include "Buildables/KRBuildableGeneratorFuel.h"
#include "Buildables/KRDismantleRefund.h"
#include "DraftingFixture.h"
#include "Equipment/KRBuildGunDismantle.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRCrate.h"
#include "Lightweights.h"
#include "Math/RandomStream.h"
#include "SeedOf.h"

#include <map>

namespace
{
	/** One drafter builds in a yard and saves, clears, loads, places and dismantles in any order. */
	class RandomRun : public FDraftingFixture, public testing::WithParamInterface<int32>
	{
	protected:
		using FItems = std::map<std::string, int32>;

		static void AddStacks(FItems& Items, const UKRInventoryComponent* Inventory)
		{
			TArray<FInventoryStack> Stacks;
			Inventory->GetInventoryStacks(Stacks);
			AddStacks(Items, Stacks);
		}

		static void AddStacks(FItems& Items, const TArray<FInventoryStack>& Stacks)
		{
			for (const FInventoryStack& Stack : Stacks)
			{
				// An empty slot must not reach the map, because operator[] would create an entry
				// and two maps with different keys are unequal even if the extra count is 0.
				if (Stack.HasItems())
				{
					Items[TCHAR_TO_UTF8(*Stack.Item.ItemClass->GetName())] += Stack.NumItems;
				}
			}
		}

		/** Returns the buildings that a player could still dismantle outside the yard, or with bInYard those inside. */
		TArray<AKRBuildable*> FindStandingBuildings(bool bInYard) const
		{
			TArray<AKRBuildable*> Buildings;
			for (TActorIterator<AKRBuildable> It(Server); It; ++It)
			{
				// Temporary actors of lightweights are skipped because the loop below gets those
				// buildings from their data, and they would be counted twice. The yard and its
				// storage aren't part of the game played here.
				if (!It->GetIsDismantled() && !It->GetIsLightweightTemporary() && *It != Yard && *It != Yard->GetStorage()
					&& (It->GetBlueprintDesigner() == Yard) == bInYard)
				{
					Buildings.Add(*It);
				}
			}
			for (const auto& Entry : LightweightsOf(Server).GetAllRuntimeInstanceData())
			{
				// Lightweights are reported only as standing outside, so with bInYard this loop
				// ends at once.
				for (int32 Index = 0; !bInYard && Index < Entry.Value.Num(); ++Index)
				{
					if (Entry.Value[Index].IsValid())
					{
						FLightweightBuildableInstanceRef Lightweight;
						Lightweight.Initialize(&LightweightsOf(Server), Entry.Key, Index);
						// Callers need an actor to dismantle or to ask for a refund, so each valid
						// instance is given a temporary one.
						Buildings.Add(Lightweight.SpawnTemporaryBuildable());
					}
				}
			}
			return Buildings;
		}

		/** Counts all items of the world, with those that the standing buildings are made of. */
		FItems CountItems() const
		{
			FItems Items;
			AddStacks(Items, Ada.ServerCharacter->GetInventory());
			AddStacks(Items, Yard->GetStorage()->GetStorageInventory());
			for (TActorIterator<AKRCrate> It(Server); It; ++It)
			{
				AddStacks(Items, It->GetInventory());
			}
			TArray<FItemAmount> Stored;
			AKRCentralStorageSubsystem::Get(Server.Get())->GetAllItemsFromCentralStorage(Stored);
			for (const FItemAmount& Item : Stored)
			{
				Items[TCHAR_TO_UTF8(*Item.ItemClass->GetName())] += Item.Amount;
			}
			TArray<AKRBuildable*> Buildings = FindStandingBuildings(true);
			Buildings.Append(FindStandingBuildings(false));
			// A building counts as what it would refund, so paying for it moves items from one
			// part of the sum to another. Goods inside placed boxes aren't added separately and
			// have to come with this refund.
			AddStacks(Items, KRDismantleRefund::GetRefundOfGroup(Buildings, false));
			return Items;
		}

		// RandRange includes both ends, hence the -1. The array must not be empty, which callers
		// check where it can happen.
		template<class T> T Pick(const TArray<T>& Choices) { return Choices[Random.RandRange(0, Choices.Num() - 1)]; }

		void Dismantle(const TArray<AActor*>& Actors) const
		{
			CastChecked<UKRBuildGunStateDismantle>(Ada.ServerGun().GetBuildGunStateFor(EBuildGunState::BGS_DISMANTLE))->Server_DismantleActors(Actors, {});
		}

		/** Does one thing, and returns what. */
		FString Act()
		{
			auto* const Controller = CastChecked<AKRPlayerController>(Ada.World.GetPlayer());
			AKRBuildableBlueprintDesigner* const Terminal = OnClient(Ada, Yard);
			// Name and Spot are drawn on each call, even if the chosen action ignores them.
			// Adding, removing or moving a draw changes the whole run that a seed produces.
			const TCHAR* const Name = Pick<const TCHAR*>({ TEXT("One"), TEXT("Two"), TEXT("Line") });
			UKRBlueprintDescriptor* const Blueprint = AKRBlueprintSubsystem::Get(Ada.World.Get())->FindBlueprintDescriptor(Name);
			const FVector Spot(Random.FRandRange(-1400.f, 1400.f), Random.FRandRange(-1400.f, 1400.f), 100);
			// Ten equally likely values: loading and placing own two each, and default stands for
			// 9.
			switch (Random.RandRange(0, 9))
			{
			case 0:
			{
				FBlueprintRecord Record;
				// "Line" is never overwritten here, so the blueprint saved before the first round
				// stays available.
				Record.BlueprintName = Pick<const TCHAR*>({ TEXT("One"), TEXT("Two") });
				Terminal->SaveBlueprint(Record, Controller);
				return TEXT("save ") + Record.BlueprintName;
			}
			case 1:
				// Three of four draws do nothing. The yard is thus cleared in about one round of
				// 40 and has time to fill.
				if (Random.RandRange(0, 3) > 0)
				{
					return FString();
				}
				Terminal->DismantleCurrentBuildables(Controller);
				return TEXT("clear");
			case 2:
			case 3: return Blueprint ? FString::Printf(TEXT("load %s: %d"), Name, Terminal->LoadBlueprintIntoDesigner(Blueprint, Controller)) : FString();
			case 4:
			case 5:
				if (Blueprint && Blueprint->GetRecipeRequirementsAreMet())
				{
					Choose(Ada, Name);
					// X lies 5500 to 8500 below that of Site, far from the builds of case 8, which
					// stay within 1400 of it.
					Ada.LookAt(Site + FVector(-7000 + Random.FRandRange(-1500.f, 1500.f), Random.FRandRange(-4000.f, 4000.f), 0));
					Ada.Click();
					return FString(TEXT("place ")) + Name;
				}
				return FString();
			case 6:
			{
				TArray<AActor*> Placed;
				for (TActorIterator<AKRBlueprintProxy> It(Server); It; ++It)
				{
					Placed.Add(*It);
				}
				if (!Placed.IsEmpty())
				{
					Dismantle({ Pick(Placed) });
					return TEXT("dismantle placement");
				}
				return FString();
			}
			case 7:
			{
				const TArray<AKRBuildable*> Buildings = FindStandingBuildings(Random.RandRange(0, 1) == 0);
				if (!Buildings.IsEmpty())
				{
					AKRBuildable* const Building = Pick(Buildings);
					Dismantle({ Building });
					return TEXT("dismantle ") + Building->GetName();
				}
				return FString();
			}
			case 8:
			{
				const TCHAR* const Recipe = Pick(Recipes);
				Ada.Choose(Recipe);
				Ada.LookAt(Site + Spot);
				// The click isn't checked for success, as a refused build must leave the sum
				// unchanged too.
				Ada.Click();
				return FString(TEXT("build ")) + Recipe + TEXT(" at ") + Spot.ToString();
			}
			default:
			{
				// Goods in a box of the yard belong to the blueprint.
				for (AKRBuildable* const Building : FindStandingBuildings(true))
				{
					// At least 20 must be in the bag, so that the stack added below matches what
					// was removed.
					if (auto* const Store = Cast<AKRBuildableStorage>(Building); Store && Ada.Count(TEXT("Items/Desc_TinOre")) >= 20)
					{
						Ada.ServerCharacter->GetInventory()->Remove(LoadContentClass(TEXT("Items/Desc_TinOre")), 20);
						Store->GetStorageInventory()->AddStack(FInventoryStack(20, LoadContentClass(TEXT("Items/Desc_TinOre"))));
						return TEXT("store");
					}
				}
				return FString();
			}
			}
		}

		AKRBuildableBlueprintDesigner* Yard = PutYard();
		const FTestBuilder& Ada = Hire();
		FRandomStream Random{ SeedOf(GetParam()) };
		const TArray<const TCHAR*> Recipes = { TEXT("Machines/Recipe_Granary"), TEXT("Machines/Recipe_Smelter"), TEXT("Power/Recipe_Mast"),
			TEXT("Architecture/Recipe_Slab") };
	};
}

TEST_P(RandomRun, NoItemIsGainedOrLost)
{
	Draft(Yard, TEXT("WashLine"));
	for (const TCHAR* const Recipe : Recipes)
	{
		AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(LoadContentClass(Recipe));
	}
	for (AKRBuildable* const Building : FindStandingBuildings(true))
	{
		if (auto* const Furnace = Cast<AKRBuildableGeneratorFuel>(Building))
		{
			Furnace->GetFuelInventory()->Empty(); // A copy would burn it.
		}
	}
	// Saved before the first round, so that there is a blueprint to load or place from the start.
	ASSERT_TRUE(Save(Ada, Yard, TEXT("Line")));
	IKRUseableInterface::Execute_RegisterInteractingPlayer(Yard, Ada.ServerCharacter);
	// With odd seeds her bags are full, so that refunds end in crates.
	Ada.Give(TEXT("Items/Desc_TinOre"), GetParam() % 2 == 0 ? 500 : 1000000);
	SetValue(AKRCentralStorageSubsystem::Get(Server.Get()), TEXT("mStoredItems"), TArray<FItemAmount>{ FItemAmount(LoadContentClass(Clay), 300) });
	Advance(2);
	// Counted after all gifts and the stored clay, which makes them part of the balance.
	const FItems Start = CountItems();
	FString History;
	bool bHasPlaced = false;
	for (int32 Round = 0; Round < 100; ++Round)
	{
		const FString Deed = Act();
		if (!Deed.IsEmpty())
		{
			History += Deed + TEXT("\n");
			Advance(1.5);
			// Stops at the first difference. The history names each deed so far, and the last line
			// is the one that broke the balance.
			ASSERT_EQ(CountItems(), Start) << TCHAR_TO_UTF8(*History);
			// Remembered across rounds, since a later deed may dismantle the only placement.
			bHasPlaced |= bool(TActorIterator<AKRBlueprintProxy>(Server));
		}
	}
	EXPECT_TRUE(bHasPlaced) << "The run had no placement.";
}

// Seeds 1 and 3 play with 1000000 ore given, seed 2 with 500.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomRun, testing::Values(1, 2, 3));
