/*
 * Answers questions about recipes given as classes, by reading the class default object, so no
 * recipe is ever instantiated. Most accessors warn about a missing class and return an empty or
 * zero value. The first product stands for the whole recipe: it supplies the name, the descriptor
 * and the category unless the recipe overrides them. The affordability check and the sorts at the
 * end build on these accessors.
 */
#include "Progression/KRRecipe.h"

#include "Character/KRCharacterPlayer.h"
#include "Factory/KRCustomizationRecipe.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"
#include "Resources/DescriptorAccess.h"
#include "Resources/KRItemCategory.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRecipe )

namespace
{
	/** Returns the default object of a recipe class. For any other class, logs a warning in the name of the accessor and returns null. */
	const UKRRecipe* FindRecipeDefaults( TSubclassOf<UKRRecipe> inClass, const TCHAR* accessor )
	{
		return FindDescriptor<UKRRecipe, EMissingClass::Warns>( inClass, accessor );
	}

	FText GetUnnamedRecipeText() { return FText::FromString( TEXT( "N/A" ) ); }
}

FText UKRRecipe::GetRecipeName( TSubclassOf<UKRRecipe> inClass )
{
	const UKRRecipe* const Recipe = FindRecipeDefaults( inClass, TEXT( "KRRecipe::GetRecipeName" ) );
	return Recipe ? Recipe->GetDisplayName() : GetUnnamedRecipeText();
}

FText UKRRecipe::GetDisplayName() const
{
	// The override wins even if its text is empty. Otherwise the recipe takes the name of its
	// first product, or N/A when it makes nothing.
	if( mDisplayNameOverride )
	{
		return mDisplayName;
	}
	return mProduct.IsEmpty() ? GetUnnamedRecipeText() : UKRItemDescriptor::GetItemName( mProduct[ 0 ].ItemClass );
}

TArray<FItemAmount> UKRRecipe::GetIngredients( TSubclassOf<UKRRecipe> inClass )
{
	const UKRRecipe* const Recipe = FindRecipeDefaults( inClass, TEXT( "KRRecipe::GetIngredients" ) );
	if( !Recipe )
	{
		return {};
	}
	TArray<FItemAmount> Ingredients = Recipe->mIngredients;
	// The ingredients of the material recipe are part of the price. An unset material class has no
	// default object, so nothing is added then.
	if( const UKRRecipe* const Material = Recipe->mMaterialCustomizationRecipe.GetDefaultObject() )
	{
		Ingredients.Append( Material->mIngredients );
	}
	return Ingredients;
}

TArray<FItemAmount> UKRRecipe::GetProducts( TSubclassOf<UKRRecipe> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRRecipe::mProduct, {}, TEXT( "KRRecipe::GetProducts" ) );
}

TSubclassOf<UKRItemDescriptor> UKRRecipe::GetDescriptorForRecipe( TSubclassOf<UKRRecipe> inClass )
{
	const UKRRecipe* const Recipe = inClass.GetDefaultObject();
	if( !Recipe )
	{
		UE_LOG( LogGame, Warning, TEXT( "GetDescriptorForRecipe could not get the descriptor nullptr." ) );
		return nullptr;
	}
	// A recipe without products gives null with no warning, unlike a missing class.
	return Recipe->mProduct.IsEmpty() ? nullptr : Recipe->mProduct[ 0 ].ItemClass;
}

TSubclassOf<UKRItemCategory> UKRRecipe::GetCategory( TSubclassOf<UKRRecipe> inClass )
{
	const UKRRecipe* const Recipe = inClass.GetDefaultObject();
	// The recipe's own category is checked first, so it applies even to a recipe without products.
	if( Recipe && Recipe->mOverriddenCategory )
	{
		return Recipe->mOverriddenCategory;
	}
	if( !Recipe || Recipe->mProduct.IsEmpty() )
	{
		UE_LOG( LogGame, VeryVerbose, TEXT( "KRRecipe::GetCategory: class was nullptr." ) );
		return nullptr;
	}
	UClass* const Category = UKRItemDescriptor::GetCategory( Recipe->mProduct[ 0 ].ItemClass );
	// The result is handed out as an item category class, so a class of another kind is turned
	// into null here.
	if( !Category || !Category->IsChildOf( UKRItemCategory::StaticClass() ) )
	{
		UE_LOG( LogGame, VeryVerbose, TEXT( "KRRecipe::GetCategory: couldn't get item category for %s" ), *inClass->GetName() );
		return nullptr;
	}
	return Category;
}

float UKRRecipe::GetManufacturingMenuPriority( TSubclassOf<UKRRecipe> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRRecipe::mManufacturingMenuPriority, 0.f, TEXT( "KRRecipe::GetManufacturingMenuPriority" ) );
}

float UKRRecipe::GetManufacturingDuration( TSubclassOf<UKRRecipe> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRRecipe::mManufactoringDuration, 0.f, TEXT( "KRRecipe::GetManufacturingDuration" ) );
}

float UKRRecipe::GetManualManufacturingDuration( TSubclassOf<UKRRecipe> inClass )
{
	const UKRRecipe* const Recipe = FindRecipeDefaults( inClass, TEXT( "KRRecipe::GetManualManufacturingDuration" ) );
	// Crafting by hand scales the normal duration: 4 with a multiplier of 0.5 gives 2.
	return Recipe ? Recipe->mManufactoringDuration * Recipe->mManualManufacturingMultiplier : 0.f;
}

TArray<TSubclassOf<UObject>> UKRRecipe::GetProducedIn( TSubclassOf<UKRRecipe> inClass )
{
	TArray<TSubclassOf<UObject>> Producers;
	if( const UKRRecipe* const Recipe = FindRecipeDefaults( inClass, TEXT( "KRRecipe::GetProducedIn" ) ) )
	{
		Recipe->GetProducedIn( Producers );
	}
	return Producers;
}

void UKRRecipe::GetProducedIn( TArray<TSubclassOf<UObject>>& out_producedIn ) const
{
	for( const TSoftClassPtr<UObject>& Entry : mProducedIn )
	{
		// Get returns a class only if it is already loaded and does not load it. Producers that
		// are not in memory are therefore left out of the result.
		if( UClass* const Producer = Entry.Get(); IsValid( Producer ) )
		{
			out_producedIn.Add( Producer );
		}
	}
}

bool UKRRecipe::HasAnyProducers( TSubclassOf<UKRRecipe> inClass )
{
	const UKRRecipe* const Recipe = FindRecipeDefaults( inClass, TEXT( "KRRecipe::HasAnyProducers" ) );
	// Counts the listed entries whether or not they are loaded, so this can be true while
	// GetProducedIn returns an empty list.
	return Recipe && !Recipe->mProducedIn.IsEmpty();
}

bool UKRRecipe::IsProducedIn( TSubclassOf<UKRRecipe> inClass, TSubclassOf<UObject> producer )
{
	const UKRRecipe* const Recipe = FindRecipeDefaults( inClass, TEXT( "KRRecipe::IsProducedIn" ) );
	if( !Recipe || !producer )
	{
		return false;
	}
	return Recipe->mProducedIn.ContainsByPredicate(
		[ producer ]( const TSoftClassPtr<UObject>& entry )
		{
			const UClass* const Listed = entry.Get();
			// A listed class also covers its subclasses: an entry for a base class accepts each
			// producer derived from it, but an entry for a subclass does not accept the base.
			// Entries that are not loaded never match.
			return IsValid( Listed ) && producer->IsChildOf( Listed );
		} );
}

TSubclassOf<UKRCustomizationRecipe> UKRRecipe::GetMaterialCustomizationRecipe( TSubclassOf<UKRRecipe> inClass )
{
	const UKRRecipe* const Recipe = inClass.GetDefaultObject();
	// A missing class gives null without a warning here, the same result as a recipe with no
	// material.
	return Recipe ? Recipe->mMaterialCustomizationRecipe : nullptr;
}

TArray<EEvents> UKRRecipe::GetRelevantEvents( TSubclassOf<UKRRecipe> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRRecipe::mRelevantEvents, {}, TEXT( "KRRecipe::GetRelevantEvents" ) );
}

// Adds up what the player carries and what central storage holds for each ingredient, and fails at
// the first shortage. Without a player both counts are 0, so only a recipe that needs nothing
// passes.
bool UKRRecipe::IsRecipeAffordable( AKRCharacterPlayer* player, TSubclassOf<UKRRecipe> inClass )
{
	const UKRInventoryComponent* const Inventory = player ? player->GetInventory() : nullptr;
	const AKRCentralStorageSubsystem* const Storage = player ? AKRCentralStorageSubsystem::Get( player->GetWorld() ) : nullptr;
	for( const FItemAmount& Ingredient : GetIngredients( inClass ) )
	{
		// The counts are 64 bits wide so that the sum cannot overflow: two stocks of 2,000,000,000
		// would not fit in 32 bits. With 4 carried and 6 stored, a need of 10 is just met.
		const int64 NumCarried = Inventory ? Inventory->GetNumItems( Ingredient.ItemClass ) : 0;
		const int64 NumStored = Storage ? Storage->GetNumItemsFromCentralStorage( Ingredient.ItemClass ) : 0;
		if( NumCarried + NumStored < Ingredient.Amount )
		{
			return false;
		}
	}
	return true;
}

void UKRRecipe::SortByName( TArray<TSubclassOf<UKRRecipe>>& recipes )
{
	// Compares the displayed names without regard to case, so recipes without a name are sorted
	// under N/A. Sort is not stable, so recipes with equal names may change places.
	recipes.Sort( []( TSubclassOf<UKRRecipe> a, TSubclassOf<UKRRecipe> b ) { return GetRecipeName( a ).CompareToCaseIgnored( GetRecipeName( b ) ) < 0; } );
}

void UKRRecipe::SortByManufacturingMenuPriority( TArray<TSubclassOf<UKRRecipe>>& recipes )
{
	// Lower priority values come first, and recipes with equal values end up in no set order.
	recipes.Sort( []( TSubclassOf<UKRRecipe> a, TSubclassOf<UKRRecipe> b ) { return GetManufacturingMenuPriority( a ) < GetManufacturingMenuPriority( b ); } );
}
