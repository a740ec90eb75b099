#include "Player/KRPlayerState.h"

#include "Engine/World.h"
#include "Factory/KRCustomizationRecipe.h"
#include "KRBlueprintFunctionLibrary.h"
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

TSubclassOf<UKRFactoryCustomizationDescriptor_Material> AKRPlayerState::GetSavedMatDescForBuildableCategory(
	TSubclassOf<UKRCategory> category, TSubclassOf<UKRCategory> subCategory )
{
	for( const FSubCategoryMaterialDefault& Entry : mBuildableSubCategoryDefaultMatDesc )
	{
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
			SetSavedMatDescForMaterialCategory( subCategory, Material, false );
			return Material;
		}
	}
	return nullptr;
}

void AKRPlayerState::SetSavedMatDescForBuildableCategory(
	TSubclassOf<UKRCategory> category, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc, bool skipRep )
{
	// TODO(Player): unless skipRep is set, a client sends the change to the server.
	StoreDefaultMaterial( mBuildableSubCategoryDefaultMatDesc, category, materialDesc );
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
	// TODO(Player): a client sends the change to the server, and the material becomes the default of every sub-category that it builds.
	StoreDefaultMaterial( mMaterialSubCategoryDefaultMatDesc, category, materialDesc );
	if( updateHotbarShortcuts )
	{
		UpdateHotbarShortcutsForMaterialDesc( materialDesc );
	}
}

void AKRPlayerState::UpdateHotbarShortcutsForMaterialDesc( TSubclassOf<UKRFactoryCustomizationDescriptor_Material> newDefaultMaterialDesc )
{
	// TODO(Player): swap the recipes in the hotbars for those that build in this material.
}
