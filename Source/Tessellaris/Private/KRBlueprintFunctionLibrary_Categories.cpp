/*
 * Answers menu queries about items, recipes and categories. Each query gets recipes or schematics
 * from a manager, resolves them to item descriptors and filters on the category, type or group of
 * those items. The helpers at the top fix the shared rules: which item stands for a recipe, how
 * recipes are ordered and how names are sorted. No function here empties a caller's output array,
 * so results join what is already in it. Without a manager, a query finds nothing.
 */
#include "KRBlueprintFunctionLibrary.h"

#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterPlayer.h"
#include "Factory/KRCustomizationRecipe.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "GameFramework/PlayerController.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRUnlockTypes.h"
#include "Resources/KRBuildingDescriptor.h"
#include "Resources/KRDecorDescriptor.h"
#include "Resources/KRItemCategory.h"
#include "Resources/KRItemDescriptorNuclearFuel.h"
#include "Resources/KRQuickSwitchGroup.h"
#include "Resources/KRVehicleDescriptor.h"
#include "UObject/UObjectIterator.h"

namespace
{
	// A missing manager gives an empty list, so callers can loop over the result without a test of
	// their own.
	TArray<TSubclassOf<UKRRecipe>> ListAvailableRecipes( const UObject* worldContext )
	{
		TArray<TSubclassOf<UKRRecipe>> Recipes;
		if( const AKRRecipeManager* const Manager = AKRRecipeManager::Get( worldContext ) )
		{
			Manager->GetAllAvailableRecipes( Recipes );
		}
		return Recipes;
	}

	bool IsCustomizationRecipe( TSubclassOf<UKRRecipe> recipe ) { return recipe && recipe->IsChildOf( UKRCustomizationRecipe::StaticClass() ); }

	/** Returns what menus list for a recipe: the customization of a customization recipe, and otherwise the products. Entries may be null. */
	TArray<TSubclassOf<UKRItemDescriptor>> GetListedItems( TSubclassOf<UKRRecipe> recipe )
	{
		if( IsCustomizationRecipe( recipe ) )
		{
			// This list has one entry even if the recipe has no customization, in which case the
			// entry is null. Callers therefore have to test the entry and not just the length.
			return { UKRCustomizationRecipe::GetCustomizationDescriptor( recipe.Get() ).Get() };
		}
		TArray<TSubclassOf<UKRItemDescriptor>> Items;
		for( const FItemAmount& Product : UKRRecipe::GetProducts( recipe ) )
		{
			Items.Add( Product.ItemClass );
		}
		return Items;
	}

	/** Returns the item by which a recipe is filed and sorted, or null. */
	TSubclassOf<UKRItemDescriptor> GetFirstListedItem( TSubclassOf<UKRRecipe> recipe )
	{
		const TArray<TSubclassOf<UKRItemDescriptor>> Items = GetListedItems( recipe );
		// Null has two causes: there is no product at all, or the first entry itself is null. A
		// later valid product is not used as a substitute.
		return Items.IsEmpty() ? nullptr : Items[ 0 ];
	}

	/** Returns the item whose quick-switch group is the recipe's: the first product or, without products, the customization. */
	TSubclassOf<UKRItemDescriptor> GetQuickSwitchItem( TSubclassOf<UKRRecipe> recipe )
	{
		// Products are looked at first even for a customization recipe, whereas GetListedItems
		// would ignore them. The two helpers can thus name different items for the same recipe.
		const TArray<FItemAmount> Products = UKRRecipe::GetProducts( recipe );
		return Products.IsEmpty() ? GetFirstListedItem( recipe ) : Products[ 0 ].ItemClass;
	}

	/** Inserts the available recipes whose item passes the filter by menu priority, and appends the customization recipes among them in the same order. */
	void AddRecipesByMenuPriority(
		const UObject* worldContext, TFunctionRef<bool( TSubclassOf<UKRItemDescriptor> )> filter, TArray<TSubclassOf<UKRRecipe>>& out_recipes )
	{
		// Collected apart so that customization recipes end up behind the others whatever their
		// priority. Each list is sorted on its own.
		TArray<TSubclassOf<UKRRecipe>> Customizations;
		for( const TSubclassOf<UKRRecipe> Recipe : ListAvailableRecipes( worldContext ) )
		{
			const TSubclassOf<UKRItemDescriptor> Item = GetFirstListedItem( Recipe );
			// The null test comes first, so filters can rely on getting a valid item.
			if( !Item || !filter( Item ) )
			{
				continue;
			}
			TArray<TSubclassOf<UKRRecipe>>& List = IsCustomizationRecipe( Recipe ) ? Customizations : out_recipes;
			const float Priority = UKRItemDescriptor::GetMenuPriority( Item );
			// Looks for the first entry with a strictly greater priority, so recipes of equal
			// priority keep the order in which the manager gave them. With 1, 3, 5 listed, a new 3
			// stops at the 5 and goes in at index 2; a new 6 finds nothing and goes to the end.
			// The search assumes that the list is sorted already, which also applies to entries
			// the caller passed in.
			const int32 Index = List.IndexOfByPredicate(
				[ Priority ]( TSubclassOf<UKRRecipe> listed ) { return UKRItemDescriptor::GetMenuPriority( GetFirstListedItem( listed ) ) > Priority; } );
			List.Insert( Recipe, Index == INDEX_NONE ? List.Num() : Index );
		}
		out_recipes.Append( Customizations );
	}

	// Compares display names, so the order can change with the language. The sort is not stable:
	// descriptors with the same name may come out in either order.
	void SortDescriptorsByName( TArray<TSubclassOf<UKRItemDescriptor>>& descriptors )
	{
		descriptors.Sort( []( TSubclassOf<UKRItemDescriptor> a, TSubclassOf<UKRItemDescriptor> b )
			{ return UKRItemDescriptor::GetItemName( a ).CompareToCaseIgnored( UKRItemDescriptor::GetItemName( b ) ) < 0; } );
	}

	void AddSubCategoriesOfSchematics( const TArray<TSubclassOf<UKRSchematic>>& schematics, TSubclassOf<UKRSchematicCategory> category,
		TArray<TSubclassOf<UKRSchematicCategory>>& out_subCategories )
	{
		TArray<TSubclassOf<UKRSchematicCategory>> SubCategories;
		for( const TSubclassOf<UKRSchematic> Schematic : schematics )
		{
			// The category has to be the same class; a schematic filed under a derived category
			// does not count. A null category matches schematics that have none.
			if( UKRSchematic::GetSchematicCategory( Schematic ).Get() == category.Get() )
			{
				UKRSchematic::GetSubCategories( Schematic, SubCategories );
			}
		}
		for( const TSubclassOf<UKRSchematicCategory> SubCategory : SubCategories )
		{
			// Also skips entries that the caller's array held before the call.
			out_subCategories.AddUnique( SubCategory );
		}
	}

	void AddPickupableItems( const TArray<FItemAmount>& amounts, TArray<TSubclassOf<UKRItemDescriptor>>& out_items )
	{
		for( const FItemAmount& Entry : amounts )
		{
			// The class is tested first so that an amount without an item is skipped before its
			// descriptor is asked anything.
			if( Entry.ItemClass && UKRItemDescriptor::CanItemBePickedup( Entry.ItemClass ) )
			{
				out_items.AddUnique( Entry.ItemClass );
			}
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Items

void UKRBlueprintFunctionLibrary::Cheat_GetAllDescriptors( TArray<TSubclassOf<UKRItemDescriptor>>& out_descriptors )
{
	// The iterator sees only classes that are in memory, so a content descriptor that has not been
	// loaded yet is missing from the result.
	for( TObjectIterator<UClass> Class; Class; ++Class )
	{
		if( Class->IsChildOf( UKRItemDescriptor::StaticClass() ) && !Class->HasAnyClassFlags( CLASS_Abstract ) )
		{
			out_descriptors.Add( *Class );
		}
	}
	SortDescriptorsByName( out_descriptors );
}

// Accepts null and returns false for it, which lets callers pass the class of an amount unchecked.
// The null test has to stay in front, since the later conditions dereference the class. Heat is
// ruled out by its form; buildings, decor and vehicles are ruled out by their descriptor type.
bool UKRBlueprintFunctionLibrary::CanBeOnConveyor( TSubclassOf<UKRItemDescriptor> inClass )
{
	return inClass && UKRItemDescriptor::GetForm( inClass ) != EResourceForm::RF_HEAT && !inClass->IsChildOf( UKRBuildingDescriptor::StaticClass() )
		&& !inClass->IsChildOf( UKRDecorDescriptor::StaticClass() ) && !inClass->IsChildOf( UKRVehicleDescriptor::StaticClass() );
}

void UKRBlueprintFunctionLibrary::GetAllDescriptorsSorted( UObject* worldContext, TArray<TSubclassOf<UKRItemDescriptor>>& out_descriptors )
{
	// Leaves before the sort, so without a manager the caller's array keeps its order as well as
	// its content.
	if( !AKRRecipeManager::Get( worldContext ) )
	{
		return;
	}
	for( const TSubclassOf<UKRRecipe> Recipe : ListAvailableRecipes( worldContext ) )
	{
		for( const FItemAmount& Ingredient : UKRRecipe::GetIngredients( Recipe ) )
		{
			if( CanBeOnConveyor( Ingredient.ItemClass ) )
			{
				out_descriptors.AddUnique( Ingredient.ItemClass );
			}
		}
		for( const FItemAmount& Product : UKRRecipe::GetProducts( Recipe ) )
		{
			if( !CanBeOnConveyor( Product.ItemClass ) )
			{
				continue;
			}
			// A TSubclassOf reads as null when its class is not of the given type, so this acts as
			// a cast: Fuel is set only for nuclear fuel.
			const TSubclassOf<UKRItemDescriptorNuclearFuel> Fuel = Product.ItemClass.Get();
			if( const TSubclassOf<UKRItemDescriptor> SpentFuel = Fuel ? UKRItemDescriptorNuclearFuel::GetSpentFuelClass( Fuel ) : nullptr )
			{
				// The spent fuel is listed on account of the fuel that yields it, even if no
				// available recipe names it as an ingredient or product.
				out_descriptors.AddUnique( SpentFuel );
			}
			out_descriptors.AddUnique( Product.ItemClass );
		}
	}
	SortDescriptorsByName( out_descriptors );
}

TArray<TSubclassOf<UKRItemDescriptor>> UKRBlueprintFunctionLibrary::GetAllItemsInCategory( UObject* worldContext, TSubclassOf<UKRItemCategory> itemCategory )
{
	TArray<TSubclassOf<UKRItemDescriptor>> Items;
	GetAllDescriptorsSorted( worldContext, Items );
	// The inner TSubclassOf turns a category that is not an item category into null. Passing null
	// as itemCategory therefore selects the items with no category or one of another type.
	// RemoveAll keeps the order of what remains, so the result is still sorted by name.
	Items.RemoveAll( [ itemCategory ]( TSubclassOf<UKRItemDescriptor> item )
		{ return TSubclassOf<UKRItemCategory>( UKRItemDescriptor::GetCategory( item ).Get() ).Get() != itemCategory.Get(); } );
	return Items;
}

void UKRBlueprintFunctionLibrary::GetAllPickupableItemDescriptors( UObject* WorldContextObject, TArray<TSubclassOf<UKRItemDescriptor>>& out_itemDescriptors )
{
	TArray<TSubclassOf<UKRSchematic>> Schematics;
	if( const AKRSchematicManager* const Manager = AKRSchematicManager::Get( WorldContextObject ) )
	{
		Manager->GetAllSchematics( Schematics );
	}
	// Works from what schematics can unlock and does not ask whether a recipe is available, so
	// items the player has yet to unlock are included. Unlike GetAllDescriptorsSorted, it leaves
	// the items in the order in which they were first met.
	for( const TSubclassOf<UKRSchematic> Schematic : Schematics )
	{
		for( const UKRUnlock* const Unlock : UKRSchematic::GetUnlocks( Schematic ) )
		{
			// A null unlock fails both casts and is passed over; so are unlocks of other types.
			if( const UKRUnlockRecipe* const RecipeUnlock = Cast<UKRUnlockRecipe>( Unlock ) )
			{
				for( const TSubclassOf<UKRRecipe> Recipe : RecipeUnlock->mRecipes )
				{
					AddPickupableItems( UKRRecipe::GetIngredients( Recipe ), out_itemDescriptors );
					AddPickupableItems( UKRRecipe::GetProducts( Recipe ), out_itemDescriptors );
				}
			}
			else if( const UKRUnlockGiveItem* const ItemUnlock = Cast<UKRUnlockGiveItem>( Unlock ) )
			{
				AddPickupableItems( ItemUnlock->mItemsToGive, out_itemDescriptors );
			}
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Recipes

void UKRBlueprintFunctionLibrary::GetAvailableRecipesInCategory(
	UObject* worldContext, TSubclassOf<UKRCategory> category, TArray<TSubclassOf<UKRRecipe>>& out_recipes )
{
	// The match is on the exact category of the first listed item. Further products of a recipe do
	// not bring it into their own categories.
	AddRecipesByMenuPriority(
		worldContext, [ category ]( TSubclassOf<UKRItemDescriptor> item ) { return UKRItemDescriptor::GetCategory( item ).Get() == category.Get(); },
		out_recipes );
}

void UKRBlueprintFunctionLibrary::GetAvailableRecipesInSubCategory(
	UObject* worldContext, TSubclassOf<UKRCategory> category, TSubclassOf<UKRCategory> subCategory, TArray<TSubclassOf<UKRRecipe>>& out_recipes )
{
	const auto IsFiledThere = [ & ]( TSubclassOf<UKRItemDescriptor> item )
	{
		// Has to be a new array for each item; otherwise the subcategories of an earlier item
		// could let this one through.
		TArray<TSubclassOf<UKRCategory>> SubCategories;
		UKRItemDescriptor::GetSubCategories( item, SubCategories );
		return UKRItemDescriptor::GetCategory( item ).Get() == category.Get() && SubCategories.Contains( subCategory );
	};
	// The filter captures by reference and TFunctionRef does not own it. That works because the
	// filter is used only during this call.
	AddRecipesByMenuPriority( worldContext, IsFiledThere, out_recipes );
}

void UKRBlueprintFunctionLibrary::GetAvailableRecipesWithDefaultMaterialInSubCategory(
	APlayerController* playerController, TSubclassOf<UKRCategory> category, TSubclassOf<UKRCategory> subCategory, TArray<TSubclassOf<UKRRecipe>>& out_recipes )
{
	// If the player has no saved material for this pair, Material is null and the call below lists
	// the recipes of the subcategory without a material filter.
	const auto Material = GetDefaultMatDescForBuildableCategory( playerController, category, subCategory );
	GetAvailableRecipesForMaterialDescriptorInSubCategory( playerController, category, subCategory, Material, out_recipes );
}

void UKRBlueprintFunctionLibrary::GetAvailableRecipesForMaterialDescriptorInSubCategory( APlayerController* playerController, TSubclassOf<UKRCategory> category,
	TSubclassOf<UKRCategory> subCategory, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc, TArray<TSubclassOf<UKRRecipe>>& out_recipes )
{
	// Both are required here. Passed on, a null category would match items that have none.
	if( !category || !subCategory )
	{
		return;
	}
	TArray<TSubclassOf<UKRRecipe>> Candidates;
	GetAvailableRecipesInSubCategory( playerController, category, subCategory, Candidates );
	// With a material, a recipe stays if the material maps to it or if it has no material
	// customization recipe, and so no material to choose. A wall recipe mapped by material A but
	// not by B is listed for A; for B it is dropped if it has a material customization recipe. The
	// menu priority order of the candidates carries over.
	for( const TSubclassOf<UKRRecipe> Candidate : Candidates )
	{
		if( !materialDesc )
		{
			out_recipes.Add( Candidate );
		}
		else if( materialDesc.GetDefaultObject()->BuildableRecipeIsMappedTo( Candidate ) || !UKRRecipe::GetMaterialCustomizationRecipe( Candidate ) )
		{
			out_recipes.AddUnique( Candidate );
		}
	}
}

void UKRBlueprintFunctionLibrary::GetMaterialCustomizationBuildableMap(
	TSubclassOf<UKRFactoryCustomizationDescriptor> materialCustomization, TMap<TSubclassOf<AKRBuildable>, TSubclassOf<UKRRecipe>>& out_buildableMap )
{
	// Covers two cases at once: a null class has no default object, and a customization that is
	// not a material fails the cast. Either way the map is left alone.
	if( const auto* const Material = Cast<UKRFactoryCustomizationDescriptor_Material>( materialCustomization.GetDefaultObject() ) )
	{
		// On a key that the caller's map already holds, Append replaces the value.
		out_buildableMap.Append( Material->mBuildableMap );
	}
}

TSubclassOf<UKRQuickSwitchGroup> UKRBlueprintFunctionLibrary::GetQuickSwitchGroupFromRecipe( TSubclassOf<UKRRecipe> recipe )
{
	const TSubclassOf<UKRItemDescriptor> Item = GetQuickSwitchItem( recipe );
	return Item ? UKRItemDescriptor::GetQuickSwitchGroup( Item ) : nullptr;
}

void UKRBlueprintFunctionLibrary::GetMatchingQuickSwitchGroupRecipes(
	TSubclassOf<UKRRecipe> recipe, const TArray<TSubclassOf<UKRRecipe>>& recipesToMatchAgainst, TArray<TSubclassOf<UKRRecipe>>& out_recipes )
{
	const UClass* const Group = GetQuickSwitchGroupFromRecipe( recipe );
	// If the recipe has no group, Group is null and candidates without a group match it. The item
	// test keeps out candidates that have no item to take a group from. The recipe itself is
	// returned too if it is in the list.
	out_recipes.Append( recipesToMatchAgainst.FilterByPredicate( [ Group ]( TSubclassOf<UKRRecipe> candidate )
		{ return GetQuickSwitchItem( candidate ) && GetQuickSwitchGroupFromRecipe( candidate ).Get() == Group; } ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Categories

TArray<TSubclassOf<UKRCategory>> UKRBlueprintFunctionLibrary::GetAvailableSubCategoriesForCategory(
	UObject* worldContext, TSubclassOf<UKRCategory> category, TSubclassOf<UKRCategory> outputSubCategoryClass )
{
	TArray<TSubclassOf<UKRRecipe>> Recipes;
	GetAvailableRecipesInCategory( worldContext, category, Recipes );
	TArray<TSubclassOf<UKRCategory>> Collected;
	for( const TSubclassOf<UKRRecipe> Recipe : Recipes )
	{
		// A recipe gets here by its first item, but the subcategories come from everything it
		// lists. A second product can thus add a subcategory even if it belongs to another
		// category itself.
		for( const TSubclassOf<UKRItemDescriptor> Item : GetListedItems( Recipe ) )
		{
			UKRItemDescriptor::GetSubCategories( Item, Collected );
		}
	}

	TArray<TSubclassOf<UKRCategory>> SubCategories;
	for( const TSubclassOf<UKRCategory> SubCategory : Collected )
	{
		// The class argument is required: null leaves the result empty and does not mean that any
		// type will do.
		if( SubCategory && outputSubCategoryClass && SubCategory->IsChildOf( outputSubCategoryClass ) )
		{
			SubCategories.AddUnique( SubCategory );
		}
	}
	SubCategories.Sort( []( TSubclassOf<UKRCategory> a, TSubclassOf<UKRCategory> b )
		{ return UKRCategory::GetCategoryName( a ).CompareToCaseIgnored( UKRCategory::GetCategoryName( b ) ) < 0; } );
	return SubCategories;
}

TArray<TSubclassOf<UKRCategory>> UKRBlueprintFunctionLibrary::GetAllCategoriesFromRecipes(
	const TArray<TSubclassOf<UKRRecipe>>& recipes, TSubclassOf<UKRCategory> outputCategoryClass )
{
	TArray<TSubclassOf<UKRCategory>> Categories;
	for( const TSubclassOf<UKRRecipe> Recipe : recipes )
	{
		for( const TSubclassOf<UKRItemDescriptor> Item : GetListedItems( Recipe ) )
		{
			// Looks at every listed item, not just the one by which the recipe is filed, so one
			// recipe can contribute several categories. They stay in the order in which they were
			// first met, and a null outputCategoryClass gives none.
			const TSubclassOf<UKRCategory> Category = UKRItemDescriptor::GetCategory( Item );
			if( Category && outputCategoryClass && Category->IsChildOf( outputCategoryClass ) )
			{
				Categories.AddUnique( Category );
			}
		}
	}
	return Categories;
}

TArray<TSubclassOf<UKRItemCategory>> UKRBlueprintFunctionLibrary::GetCategoriesWithAffordableRecipes(
	AKRCharacterPlayer* playerPawn, TSubclassOf<UObject> forProducer )
{
	TArray<TSubclassOf<UKRRecipe>> Recipes;
	if( const AKRRecipeManager* const Manager = AKRRecipeManager::Get( playerPawn ) )
	{
		// The manager decides what this pawn can afford at the given producer; the rest only maps
		// those recipes to categories.
		Manager->GetAffordableRecipesForProducer( playerPawn, forProducer, Recipes );
	}
	TArray<TSubclassOf<UKRItemCategory>> Categories;
	for( const TSubclassOf<UKRRecipe> Recipe : Recipes )
	{
		for( const FItemAmount& Product : UKRRecipe::GetProducts( Recipe ) )
		{
			// Null if the product has no category or one that is not an item category, so such
			// products are skipped. Only products count here; the customization of a customization
			// recipe is not looked at.
			if( const TSubclassOf<UKRItemCategory> Category = UKRItemDescriptor::GetCategory( Product.ItemClass ).Get() )
			{
				Categories.AddUnique( Category );
			}
		}
	}
	return Categories;
}

void UKRBlueprintFunctionLibrary::GetSubCategoriesForSchematicCategory(
	UObject* worldContext, TSubclassOf<UKRSchematicCategory> category, TArray<TSubclassOf<UKRSchematicCategory>>& out_subCategories )
{
	if( const AKRSchematicManager* const Manager = AKRSchematicManager::Get( worldContext ) )
	{
		TArray<TSubclassOf<UKRSchematic>> Schematics;
		// Considers only available schematics of the resource sink type, whereas
		// GetVisibleSubCategoriesForSchematicCategory lets the caller choose the type and asks for
		// visible ones.
		Manager->GetAvailableSchematicsOfTypes( { ESchematicType::EST_ResourceSink }, Schematics );
		AddSubCategoriesOfSchematics( Schematics, category, out_subCategories );
	}
}

void UKRBlueprintFunctionLibrary::GetVisibleSubCategoriesForSchematicCategory( UObject* worldContext, TSubclassOf<UKRSchematicCategory> category,
	ESchematicType schematicType, TArray<TSubclassOf<UKRSchematicCategory>>& out_subCategories )
{
	if( const AKRSchematicManager* const Manager = AKRSchematicManager::Get( worldContext ) )
	{
		TArray<TSubclassOf<UKRSchematic>> Schematics;
		Manager->GetAllVisibleSchematicsOfType( schematicType, Schematics );
		AddSubCategoriesOfSchematics( Schematics, category, out_subCategories );
	}
}
