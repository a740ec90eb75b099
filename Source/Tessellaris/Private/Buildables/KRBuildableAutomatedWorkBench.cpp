/*
 * Gates and feeds the production of a work bench: it can produce only with a recipe, room for the
 * first product and all ingredients in stock, and it takes those ingredients from the input
 * inventory.
 */
#include "Buildables/KRBuildableAutomatedWorkBench.h"

#include "Inventory/KRInventoryComponent.h"
#include "Progression/KRRecipe.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableAutomatedWorkBench )

bool AKRBuildableAutomatedWorkBench::CanProduce_Implementation() const
{
	if( !mCachedRecipe || mCachedRecipe->GetProducts().IsEmpty() || !HasSpaceForProduct( 0 ) )
	{
		return false;
	}
	const auto IsMissing = [ this ]( const FItemAmount& ingredient ) { return !mInputInventory->HasItems( ingredient.ItemClass, ingredient.Amount ); };
	return !mCachedRecipe->GetOwnIngredients().ContainsByPredicate( IsMissing );
}

void AKRBuildableAutomatedWorkBench::SetUpInventoryFilters()
{
	mOutputInventory->SetAllowedItemOnIndex( 0, UKRRecipe::GetDescriptorForRecipe( mCurrentRecipe ) );
}

// Checks neither the recipe nor the stock itself, so CanProduce must have held just before.
void AKRBuildableAutomatedWorkBench::Factory_ConsumeIngredients()
{
	for( const FItemAmount& Ingredient : mCachedRecipe->GetOwnIngredients() )
	{
		mInputInventory->Remove( Ingredient.ItemClass, Ingredient.Amount );
	}
}
