/*
 * Reads and changes how buildings are customized: materials, swatches, colors and paint finishes.
 * Facts about a customization come from the default object of its class, so no instance is needed.
 * Available customizations come from the recipe manager, and a player's saved choices go through
 * the player state of the given controller. Without that state, the functions that read a saved
 * choice return null and those that store one do nothing.
 */
#include "KRBlueprintFunctionLibrary.h"

#include "Buildables/KRBuildable.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "Factory/KRCustomizationRecipe.h"
#include "KRGameState.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRRecipeProducerInterface.h"
#include "Resources/KRBuildingDescriptor.h"
#include "Resources/KRCategory.h"

namespace
{
	/** Returns the player state if both it and the controller are the game's own. */
	AKRPlayerState* GetStateOfGameController( const APlayerController* controller )
	{
		// The state can be null for a valid controller, for example on a client before it has
		// replicated, so callers have to test the result.
		return controller && controller->IsA<AKRPlayerController>() ? controller->GetPlayerState<AKRPlayerState>() : nullptr;
	}

	/** Returns the default object of the recipe's customization if that is a material. */
	const UKRFactoryCustomizationDescriptor_Material* GetMaterialOfRecipe( TSubclassOf<UKRCustomizationRecipe> recipe )
	{
		// A recipe without a customization has no default object here, and a swatch or other
		// customization fails the cast; both give null.
		return Cast<UKRFactoryCustomizationDescriptor_Material>( UKRCustomizationRecipe::GetCustomizationDescriptor( recipe ).GetDefaultObject() );
	}

	TArray<TSubclassOf<UKRCustomizationRecipe>> GetAvailableCustomizationRecipes( const UObject* worldContext )
	{
		TArray<TSubclassOf<UKRCustomizationRecipe>> Recipes;
		if( const AKRRecipeManager* const RecipeManager = AKRRecipeManager::Get( worldContext ) )
		{
			RecipeManager->GetAllAvailableCustomizationRecipes( Recipes );
		}
		return Recipes;
	}
}

void UKRBlueprintFunctionLibrary::GetAllAvailableCustomizations( UObject* worldContext,
	TArray<TSubclassOf<UKRFactoryCustomizationDescriptor>>& out_customizations, TSubclassOf<UKRFactoryCustomizationDescriptor> customizationClass )
{
	for( const TSubclassOf<UKRCustomizationRecipe>& Recipe : GetAvailableCustomizationRecipes( worldContext ) )
	{
		UClass* const Descriptor = UKRCustomizationRecipe::GetCustomizationDescriptor( Recipe );
		// A null customizationClass matches nothing, so callers that want every customization have
		// to pass the base class.
		if( Descriptor && customizationClass && Descriptor->IsChildOf( customizationClass ) )
		{
			out_customizations.AddUnique( Descriptor );
		}
	}
}

TSubclassOf<UKRFactoryCustomizationDescriptor_Material> UKRBlueprintFunctionLibrary::GetMaterialDescriptorForBuildableClass(
	UObject* worldContext, TSubclassOf<AKRBuildable> buildable )
{
	for( const TSubclassOf<UKRCustomizationRecipe>& Recipe : GetAvailableCustomizationRecipes( buildable ? worldContext : nullptr ) )
	{
		const UKRFactoryCustomizationDescriptor_Material* const Material = GetMaterialOfRecipe( Recipe );
		if( !Material )
		{
			continue;
		}
		// The match is on what the mapped recipe builds, not on the key. If a material maps wall A
		// to a recipe that builds wall B, a query for B finds this material, while one for A needs
		// another entry whose recipe builds A.
		for( const auto& Entry : Material->mBuildableMap )
		{
			if( Entry.Value && AKRBuildable::GetBuildableClassFromRecipe( Entry.Value ) == buildable )
			{
				// The first match ends the search, so if several materials lead to the same
				// buildable, the order of the manager's recipes decides.
				return Material->GetClass();
			}
		}
	}
	return nullptr;
}

TSubclassOf<UKRFactoryCustomizationDescriptor_Material> UKRBlueprintFunctionLibrary::GetMaterialDescriptorForBuildingDescriptor(
	UObject* worldContext, TSubclassOf<UKRBuildDescriptor> buildingDesc )
{
	// Narrows the type: a descriptor that is not a building reads as null here, and the function
	// returns null for it.
	const TSubclassOf<UKRBuildingDescriptor> Building = buildingDesc.Get();
	return Building ? GetMaterialDescriptorForBuildableClass( worldContext, UKRBuildingDescriptor::GetBuildableClass( Building ) ).Get() : nullptr;
}

void UKRBlueprintFunctionLibrary::GetValidMaterialRecipesSubCategory( UObject* worldContext, TSubclassOf<UKRCategory> category,
	TSubclassOf<UKRCategory> subCategory, TArray<TSubclassOf<UKRCustomizationRecipe>>& out_matRecipes )
{
	TArray<TSubclassOf<UKRRecipe>> BuildingRecipes;
	GetAvailableRecipesInSubCategory( worldContext, category, subCategory, BuildingRecipes );
	// Fetched once, before the loops, because each building recipe is checked against the whole
	// list.
	const TArray<TSubclassOf<UKRCustomizationRecipe>> Customizations = GetAvailableCustomizationRecipes( worldContext );
	for( const TSubclassOf<UKRRecipe> BuildingRecipe : BuildingRecipes )
	{
		for( const TSubclassOf<UKRCustomizationRecipe> Customization : Customizations )
		{
			const UKRFactoryCustomizationDescriptor_Material* const Material = GetMaterialOfRecipe( Customization );
			if( Material && Material->BuildableRecipeIsMappedTo( BuildingRecipe ) )
			{
				// One material often serves several buildings of a subcategory, so the same recipe
				// can come up again for the next building.
				out_matRecipes.AddUnique( Customization );
			}
		}
	}
}

TSubclassOf<UKRFactoryCustomizationDescriptor_Material> UKRBlueprintFunctionLibrary::GetDefaultMatDescForBuildableCategory(
	APlayerController* playerController, TSubclassOf<UKRCategory> category, TSubclassOf<UKRCategory> subCategory )
{
	AKRPlayerState* const PlayerState = GetStateOfGameController( playerController );
	return PlayerState ? PlayerState->GetSavedMatDescForBuildableCategory( category, subCategory ).Get() : nullptr;
}

void UKRBlueprintFunctionLibrary::SetDefaultMatDescForBuildableCategory(
	APlayerController* playerController, TSubclassOf<UKRCategory> category, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc )
{
	if( AKRPlayerState* const PlayerState = GetStateOfGameController( playerController ) )
	{
		PlayerState->SetSavedMatDescForBuildableCategory( category, materialDesc, false );
	}
}

TSubclassOf<UKRFactoryCustomizationDescriptor_Material> UKRBlueprintFunctionLibrary::GetGlobalDefaultMatDescForMaterialCategory(
	APlayerController* playerController, TSubclassOf<UKRCategory> category )
{
	const AKRPlayerState* const PlayerState = GetStateOfGameController( playerController );
	// Looks up the choice by the category of the material, whereas
	// GetDefaultMatDescForBuildableCategory looks it up by the category and subcategory of the
	// buildable.
	return PlayerState ? PlayerState->GetSavedMatDescForMaterialCategory( category ).Get() : nullptr;
}

void UKRBlueprintFunctionLibrary::SetGlobalDefaultMaterialDescriptor(
	APlayerController* playerController, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc, bool updateHotbarShortcuts )
{
	AKRPlayerState* const PlayerState = GetStateOfGameController( playerController );
	if( !PlayerState || !materialDesc )
	{
		return;
	}
	TArray<TSubclassOf<UKRCategory>> SubCategories;
	UKRItemDescriptor::GetSubCategories( materialDesc, SubCategories );
	// The choice is stored under the material's first subcategory only.
	// GetGlobalDefaultMatDescForMaterialCategory has to be asked with that same class to find it.
	// A material with no subcategory, or with a null first one, is not stored.
	if( !SubCategories.IsEmpty() && SubCategories[ 0 ] )
	{
		PlayerState->SetSavedMatDescForMaterialCategory( SubCategories[ 0 ], materialDesc, updateHotbarShortcuts );
	}
}

void UKRBlueprintFunctionLibrary::UpdateHotbarShortcutsForSpecifiedMaterialDescriptor(
	APlayerController* playerController, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc )
{
	// Takes the state from any type of controller, unlike the other functions here, which require
	// the game's own controller class.
	if( AKRPlayerState* const PlayerState = playerController ? playerController->GetPlayerState<AKRPlayerState>() : nullptr )
	{
		PlayerState->UpdateHotbarShortcutsForMaterialDesc( materialDesc );
	}
}

void UKRBlueprintFunctionLibrary::BreakCustomizationColorSlot( const FFactoryCustomizationColorSlot& customData, FLinearColor& primaryColor,
	FLinearColor& secondaryColor, TSubclassOf<UKRFactoryCustomizationDescriptor_PaintFinish>& Finish )
{
	primaryColor = customData.PrimaryColor;
	secondaryColor = customData.SecondaryColor;
	Finish = customData.PaintFinish;
}

FFactoryCustomizationColorSlot UKRBlueprintFunctionLibrary::MakeCustomizationColorSlot(
	FLinearColor primaryColor, FLinearColor secondaryColor, TSubclassOf<UKRFactoryCustomizationDescriptor_PaintFinish> Finish )
{
	// The values are matched by position, in the order in which BreakCustomizationColorSlot hands
	// them out.
	return { primaryColor, secondaryColor, Finish };
}

UTexture2D* UKRBlueprintFunctionLibrary::GetIconForCustomizationDesc( TSubclassOf<UKRFactoryCustomizationDescriptor> customizationDesc )
{
	return customizationDesc ? customizationDesc.GetDefaultObject()->mIcon.Get() : nullptr;
}

void UKRBlueprintFunctionLibrary::GetDescriptionForCustomizationDesc( TSubclassOf<UKRFactoryCustomizationDescriptor> customizationDesc, FText& out_description )
{
	if( customizationDesc )
	{
		// For a null class the text is not cleared, so the caller keeps what it passed in.
		out_description = customizationDesc.GetDefaultObject()->GetItemDescriptionFromInstance();
	}
}

void UKRBlueprintFunctionLibrary::GetValidBuildablsForCustomization(
	TSubclassOf<UKRFactoryCustomizationDescriptor> customizationDesc, TArray<TSubclassOf<AKRBuildable>>& out_buildables )
{
	if( customizationDesc )
	{
		// Adds to the caller's array, whereas GetCustomizationsFromCollectionClass replaces the
		// content of its array.
		out_buildables.Append( customizationDesc.GetDefaultObject()->mValidBuildables );
	}
}

void UKRBlueprintFunctionLibrary::GetCustomizationsFromCollectionClass(
	TSubclassOf<UKRFactoryCustomizationCollection> collectionClass, TArray<TSubclassOf<UKRFactoryCustomizationDescriptor>>& out_customizaitons )
{
	if( collectionClass )
	{
		out_customizaitons = collectionClass.GetDefaultObject()->mCustomizations;
	}
}

void UKRBlueprintFunctionLibrary::GetSlotDataForSwatchDesc(
	TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> swatchDesc, AActor* worldContext, FFactoryCustomizationColorSlot& out_SlotData )
{
	const UWorld* const World = worldContext ? worldContext->GetWorld() : nullptr;
	const int32 Slot = GetIDForCustomizationDesc( swatchDesc );
	// CustomColorID is the highest slot accepted. One above it, or a negative number, leaves
	// out_SlotData as it was, as does a missing world.
	if( !World || Slot < 0 || Slot > UKRFactoryCustomizationDescriptor_Swatch::CustomColorID )
	{
		return;
	}

	// The custom slot belongs to a player, so its colors come from the state of the world's first
	// player controller. The slots from 0 to CustomColorID - 1 are read from the game state, which
	// all players share.
	if( Slot == UKRFactoryCustomizationDescriptor_Swatch::CustomColorID )
	{
		if( const AKRPlayerState* const PlayerState = GetStateOfGameController( World->GetFirstPlayerController() ) )
		{
			out_SlotData = PlayerState->GetCustomColorData();
		}
	}
	else if( const AKRGameState* const GameState = AKRGameState::Get( World ) )
	{
		out_SlotData = GameState->GetBuildingColorDataForSlot( uint8( Slot ) );
	}
}

bool UKRBlueprintFunctionLibrary::GetIsCategoryDefaultForMaterialDesc( TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc )
{
	return materialDesc && materialDesc.GetDefaultObject()->IsCategoryDefault;
}

void UKRBlueprintFunctionLibrary::SortCustomizationRecipes( TArray<TSubclassOf<UKRCustomizationRecipe>>& recipes )
{
	// Lower priorities come first. Recipes with equal priority may change places, since the sort
	// is not stable.
	recipes.Sort( []( const TSubclassOf<UKRCustomizationRecipe>& a, const TSubclassOf<UKRCustomizationRecipe>& b )
		{ return UKRCustomizationRecipe::GetCustomizationDescMenuPriority( a ) < UKRCustomizationRecipe::GetCustomizationDescMenuPriority( b ); } );
}

TSubclassOf<UKRItemDescriptor> UKRBlueprintFunctionLibrary::GetRecipeProducerItemDescriptor( TSubclassOf<UObject> recipeProducer, UObject* worldContext )
{
	// The interface test is needed because Execute_ asserts on an object whose class does not
	// implement the interface.
	const bool CanAsk = recipeProducer && worldContext && recipeProducer->ImplementsInterface( UKRRecipeProducerInterface::StaticClass() );
	// The call runs on the default object, so an implementation sees default property values and
	// has only worldContext to reach the running game.
	return CanAsk ? IKRRecipeProducerInterface::Execute_GetRecipeProducerItemDescriptor( recipeProducer.GetDefaultObject(), worldContext ).Get() : nullptr;
}
