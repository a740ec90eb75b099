/*
 * Remembers the player's default materials in two lists, one by material category and one by
 * building sub-category, and switches hotbar shortcuts to match. Choosing a material for a
 * category also stores it for the sub-categories of the buildings it covers; a choice for a
 * building sub-category does not flow back. A client changes its own lists at once and sends the
 * choice to the server, which runs the same setter.
 */
#include "Player/KRPlayerState.h"

#include "Buildables/KRBuildable.h"
#include "Engine/World.h"
#include "Factory/KRCustomizationRecipe.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Progression/KRRecipeShortcut.h"
#include "Resources/KRBuildingDescriptor.h"
#include "Resources/KRCategory.h"

/** Gives every entry of the category the material, or appends an entry if there is none. */
static void StoreDefaultMaterial(
	TArray<FSubCategoryMaterialDefault>& defaults, TSubclassOf<UKRCategory> category, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc )
{
	bool IsStored = false;
	for( FSubCategoryMaterialDefault& Entry : defaults )
	{
		if( Entry.Category == category )
		{
			Entry.MaterialDesc = materialDesc;
			IsStored = true;
		}
	}
	if( !IsStored )
	{
		defaults.Add( { category, materialDesc } );
	}
}

/** Returns the recipe's first product, or null. */
static TSubclassOf<UKRItemDescriptor> GetFirstProductOfRecipe( TSubclassOf<UKRRecipe> recipe )
{
	// A recipe with several products is judged by the first alone. A null recipe or one without
	// products gives null, which callers treat as nothing to do.
	const TArray<FItemAmount> Products = recipe ? UKRRecipe::GetProducts( recipe ) : TArray<FItemAmount>();
	return Products.IsEmpty() ? nullptr : Products[ 0 ].ItemClass.Get();
}

/** Returns, for each building that the material covers, the recipe that builds it in this material. */
static TMap<TSubclassOf<AKRBuildable>, TSubclassOf<UKRRecipe>> GetRecipesOfMaterial( TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc )
{
	TMap<TSubclassOf<AKRBuildable>, TSubclassOf<UKRRecipe>> Recipes;
	UKRBlueprintFunctionLibrary::GetMaterialCustomizationBuildableMap( materialDesc.Get(), Recipes );
	return Recipes;
}

TSubclassOf<UKRFactoryCustomizationDescriptor_Material> AKRPlayerState::GetSavedMatDescForBuildableCategory(
	TSubclassOf<UKRCategory> category, TSubclassOf<UKRCategory> subCategory )
{
	for( const FSubCategoryMaterialDefault& Entry : mBuildableSubCategoryDefaultMatDesc )
	{
		// An entry ends the search even if its material is null; the category defaults are
		// consulted only when there is no entry.
		if( Entry.Category == subCategory )
		{
			return Entry.MaterialDesc;
		}
	}
	TArray<TSubclassOf<UKRCustomizationRecipe>> Recipes;
	UKRBlueprintFunctionLibrary::GetValidMaterialRecipesSubCategory( GetWorld(), category, subCategory, Recipes );
	for( const TSubclassOf<UKRCustomizationRecipe> Recipe : Recipes )
	{
		const TSubclassOf<UKRFactoryCustomizationDescriptor_Material> Material = UKRCustomizationRecipe::GetCustomizationDescriptor( Recipe ).Get();
		if( UKRBlueprintFunctionLibrary::GetIsCategoryDefaultForMaterialDesc( Material ) )
		{
			// This lookup also writes: the default it finds is stored, and a client sends it to
			// the server. Passing false leaves the hotbars alone, so that merely asking for a
			// material does not change the player's shortcuts.
			SetSavedMatDescForMaterialCategory( subCategory, Material, false );
			return Material;
		}
	}
	return nullptr;
}

void AKRPlayerState::SetSavedMatDescForBuildableCategory(
	TSubclassOf<UKRCategory> category, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc, bool skipRep )
{
	// skipRep is for callers whose own server call already leads to the same entry there.
	if( !HasAuthority() && !skipRep )
	{
		Server_SetSavedMatDescForBuildableCategory( category, materialDesc );
	}
	StoreDefaultMaterial( mBuildableSubCategoryDefaultMatDesc, category, materialDesc );
}

void AKRPlayerState::Server_SetSavedMatDescForBuildableCategory_Implementation(
	TSubclassOf<UKRCategory> category, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc )
{
	SetSavedMatDescForBuildableCategory( category, materialDesc, false );
}

TSubclassOf<UKRFactoryCustomizationDescriptor_Material> AKRPlayerState::GetSavedMatDescForMaterialCategory( TSubclassOf<UKRCategory> category ) const
{
	const FSubCategoryMaterialDefault* const Entry = mMaterialSubCategoryDefaultMatDesc.FindByPredicate(
		[ category ]( const FSubCategoryMaterialDefault& entry ) { return entry.Category == category; } );
	return Entry ? Entry->MaterialDesc.Get() : nullptr;
}

void AKRPlayerState::SetSavedMatDescForMaterialCategory(
	TSubclassOf<UKRCategory> category, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc, bool updateHotbarShortcuts )
{
	if( !HasAuthority() )
	{
		Server_SetSavedMatDescForMaterialCategory( category, materialDesc );
	}
	StoreDefaultMaterial( mMaterialSubCategoryDefaultMatDesc, category, materialDesc );
	if( updateHotbarShortcuts )
	{
		// Each affected slot is sent to the server by its own call. That is why the server's
		// handler for this setter passes false: the client has already asked for those changes.
		UpdateHotbarShortcutsForMaterialDesc( materialDesc );
	}
	for( const auto& Variant : GetRecipesOfMaterial( materialDesc ) )
	{
		TArray<TSubclassOf<UKRCategory>> SubCategories;
		if( const TSubclassOf<UKRItemDescriptor> Product = GetFirstProductOfRecipe( Variant.Value ) )
		{
			UKRItemDescriptor::GetSubCategories( Product, SubCategories );
		}
		if( !SubCategories.IsEmpty() )
		{
			// Just the first sub-category of a product gets the material, so a product in [X, Y]
			// changes X. The server runs this same loop, and passing true saves a call per
			// building: for a material covering 20 buildings, a client sends one call for the
			// lists instead of 21.
			SetSavedMatDescForBuildableCategory( SubCategories[ 0 ], materialDesc, true );
		}
	}
}

void AKRPlayerState::Server_SetSavedMatDescForMaterialCategory_Implementation(
	TSubclassOf<UKRCategory> category, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc )
{
	SetSavedMatDescForMaterialCategory( category, materialDesc, false );
}

void AKRPlayerState::UpdateHotbarShortcutsForMaterialDesc( TSubclassOf<UKRFactoryCustomizationDescriptor_Material> newDefaultMaterialDesc )
{
	const TMap<TSubclassOf<AKRBuildable>, TSubclassOf<UKRRecipe>> Variants = GetRecipesOfMaterial( newDefaultMaterialDesc );
	for( UKRPlayerHotbar* const Hotbar : mPlayerHotbars )
	{
		for( int32 Index = 0; Hotbar && Index < Hotbar->GetNumShortcuts(); ++Index )
		{
			const UKRRecipeShortcut* const Shortcut = Cast<UKRRecipeShortcut>( Hotbar->GetShortcutAtIndex( Index ) );
			// A product that is not a building reads as null through this class type, so such
			// recipes are skipped, as are emotes and empty slots.
			const TSubclassOf<UKRBuildingDescriptor> Building = Shortcut ? GetFirstProductOfRecipe( Shortcut->GetRecipe() ).Get() : nullptr;
			// The building class links the two recipes: the shortcut's recipe leads to the
			// building, and the building to the recipe that makes it in the new material. A
			// building that the material does not cover keeps its shortcut.
			if( const TSubclassOf<UKRRecipe>* const Variant = Building ? Variants.Find( UKRBuildingDescriptor::GetBuildableClass( Building ) ) : nullptr )
			{
				Server_UpdateRecipeShortcut( Hotbar, Index, *Variant );
			}
		}
	}
	// Sent even if no slot matched. On a client, the server's changes to the shortcuts have not
	// come back yet at this point.
	mOnHotbarUpdatedForMaterialDescriptor.Broadcast( newDefaultMaterialDesc );
}
