/*
 * Keeps the list of unlocked recipes on the server and answers questions about recipes, buildings
 * and customizations from it. Recipes enter through AddAvailableRecipe and are checked again after
 * a load; both paths rebuild the lookup from building class to descriptor and then update the
 * count. The recipe lists themselves are not replicated properties. A client sees a changed count,
 * asks for the entries it lacks through UKRRecipeRCO and appends them to its own copy, so each
 * count has to match its list.
 */
#include "Progression/KRRecipeManager.h"

#include "Buildables/KRBuildable.h"
#include "Factory/KRCustomizationRecipe.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "KRGameState.h"
#include "KRWhenReady.h"
#include "Net/UnrealNetwork.h"
#include "Progression/ClassLists.h"
#include "Progression/ItemAmounts.h"
#include "Progression/KRSchematicManager.h"
#include "Resources/KRBuildingDescriptor.h"
#include "World/KREventSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRecipeManager )

AKRRecipeManager* AKRRecipeManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mRecipeManager ); }

AKRRecipeManager* AKRRecipeManager::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mRecipeManager ); }

void AKRRecipeManager::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The counts act as a signal: a client whose own list is shorter than the count requests the
	// rest in slices. The customization recipes replicate directly as an array.
	DOREPLIFETIME( AKRRecipeManager, mNumAvailableRecipes );
	DOREPLIFETIME( AKRRecipeManager, mNumAllRecipes );
	DOREPLIFETIME( AKRRecipeManager, mAvailableCustomizationRecipes );
}

void AKRRecipeManager::BeginPlay()
{
	Super::BeginPlay();
	OnSubsystemsValid();
}

void AKRRecipeManager::OnSubsystemsValid()
{
	if( HasAuthority() )
	{
		// The full list comes from the schematic manager, which PopulateAllRecipesList uses
		// without a null check, so the call waits until all subsystems are there.
		UKRWhenReady::Call( this, [ this ]( UKRWhenReady::FAllSubsystems ) { PopulateAllRecipesList(); } );
	}
}

void AKRRecipeManager::PopulateAllRecipesList()
{
	mAllRecipes = AKRSchematicManager::Get( GetWorld() )->Debug_GetAllRecipes();
	// Clients skip null classes when they append a slice. A null entry left in here would be
	// counted, and their list could not reach mNumAllRecipes.
	mAllRecipes.RemoveAll( []( TSubclassOf<UKRRecipe> recipe ) { return !IsValid( recipe.Get() ); } );
	mNumAllRecipes = mAllRecipes.Num();
	ForceNetUpdate();
}

void AKRRecipeManager::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// A recipe class that no longer exists loads as null. Such entries have to go first, because
	// the loop below may read the class's name and PopulateAvailableBuildings reads its default
	// object.
	const int32 NumMissing = mAvailableRecipes.RemoveAllSwap( []( TSubclassOf<UKRRecipe> recipe ) { return !recipe; } );
	KRClassLists::WarnOfMissing( NumMissing, TEXT( "mAvailableRecipes" ) );
	KRClassLists::RemoveMissing( mAvailableCustomizationRecipes );

	// Runs backwards because RemoveAtSwap fills the gap with the last entry, which has then been
	// checked already. With five entries, removing index 2 moves entry 4 there, and the loop goes
	// on with index 1.
	for( int32 Index = mAvailableRecipes.Num() - 1; Index >= 0; --Index )
	{
		if( !CanAddToAvailableRecipes( mAvailableRecipes[ Index ] ) )
		{
			UE_LOG( LogSchematics, Warning, TEXT( "AKRRecipeManager::PostLoadGame, Recipe '%s' can not be added to available recipes anymore." ),
				*mAvailableRecipes[ Index ]->GetName() );
			mAvailableRecipes.RemoveAtSwap( Index );
		}
	}
	// Lookup and count are derived from the list, so they are updated after the last removal.
	PopulateAvailableBuildings();
	mNumAvailableRecipes = mAvailableRecipes.Num();
}

bool AKRRecipeManager::ShouldAddRecipeByEvent( TSubclassOf<UKRRecipe> recipe ) const
{
	return AKREventSubsystem::IsInSeason( this, UKRRecipe::GetRelevantEvents( recipe ) );
}

// A recipe needs at least one producer and has to be in season. PostLoadGame applies the same
// test, so a recipe that was unlocked earlier can drop out of the list on a later load.
bool AKRRecipeManager::CanAddToAvailableRecipes( TSubclassOf<UKRRecipe> recipe ) const
{
	return UKRRecipe::HasAnyProducers( recipe ) && ShouldAddRecipeByEvent( recipe );
}

void AKRRecipeManager::AddAvailableRecipe( TSubclassOf<UKRRecipe> recipe )
{
	if( !HasAuthority() || !CanAddToAvailableRecipes( recipe ) )
	{
		return;
	}
	// New recipes go to the end, which the transfer to clients relies on: a client that holds 40
	// recipes asks for the entries from index 40 on.
	mAvailableRecipes.AddUnique( recipe );

	// Reads as null if the recipe is not a customization recipe itself. In that case the material
	// customization that belongs to the recipe, if there is one, is unlocked along with it.
	const TSubclassOf<UKRCustomizationRecipe> AsCustomization = recipe.Get();
	if( const TSubclassOf<UKRCustomizationRecipe> Customization = AsCustomization ? AsCustomization : UKRRecipe::GetMaterialCustomizationRecipe( recipe ) )
	{
		// Goes into both lists, so one call can raise the count by two. The customization is not
		// put through CanAddToAvailableRecipes itself.
		mAvailableRecipes.AddUnique( Customization );
		mAvailableCustomizationRecipes.AddUnique( Customization );
	}
	// Rebuilt before the broadcast, so that a listener asking IsBuildingAvailable already finds
	// the new building.
	PopulateAvailableBuildings();
	mOnRecipeAvailable.Broadcast( recipe );

	mNumAvailableRecipes = mAvailableRecipes.Num();
	ForceNetUpdate();
}

void AKRRecipeManager::ResetAllRecipes()
{
	mAvailableRecipes.Empty();
	mAvailableCustomizationRecipes.Empty();
}

// Builds the lookup from scratch, so buildings of recipes that have left the list disappear from
// it. On a client this runs when a transfer of available recipes ends, not after each slice.
void AKRRecipeManager::PopulateAvailableBuildings()
{
	mBuildingToDescriptorLookup.Reset();
	for( const TSubclassOf<UKRRecipe> Recipe : mAvailableRecipes )
	{
		for( const FItemAmount& Product : Recipe.GetDefaultObject()->GetProducts() )
		{
			// Null for a product that is not a building descriptor, which leaves ordinary items
			// out of the lookup.
			const TSubclassOf<UKRBuildingDescriptor> Descriptor = Product.ItemClass.Get();
			if( const TSubclassOf<AKRBuildable> Building = Descriptor ? UKRBuildingDescriptor::GetBuildableClass( Descriptor ) : nullptr )
			{
				// Add replaces an existing value: if two recipes produce the same building, the
				// descriptor of the later one is kept.
				mBuildingToDescriptorLookup.Add( Building, Descriptor );
			}
		}
	}
	mBuildingToDescriptorLookup.GenerateKeyArray( mAvailableBuildings );
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries

bool AKRRecipeManager::IsCustomizationRecipeAvailable( TSubclassOf<UKRCustomizationRecipe> recipeClass ) const
{
	return mAvailableCustomizationRecipes.Contains( recipeClass );
}

bool AKRRecipeManager::IsBuildingAvailable( TSubclassOf<AKRBuildable> buildableClass ) const { return mBuildingToDescriptorLookup.Contains( buildableClass ); }

void AKRRecipeManager::GetAllAvailableCustomizationRecipes( TArray<TSubclassOf<UKRCustomizationRecipe>>& out_recipes ) const
{
	out_recipes.Append( mAvailableCustomizationRecipes );
}

TSubclassOf<UKRBuildingDescriptor> AKRRecipeManager::FindBuildingDescriptorByClass( TSubclassOf<AKRBuildable> buildable ) const
{
	// Gives a null class for a building that no available recipe produces.
	return mBuildingToDescriptorLookup.FindRef( buildable );
}

TSubclassOf<UKRCustomizationRecipe> AKRRecipeManager::GetCustomizationRecipeFromDesc( TSubclassOf<UKRFactoryCustomizationDescriptor> desc ) const
{
	const TSubclassOf<UKRCustomizationRecipe>* const Found = mAvailableCustomizationRecipes.FindByPredicate(
		[ desc ]( TSubclassOf<UKRCustomizationRecipe> recipe ) { return UKRCustomizationRecipe::GetCustomizationDescriptor( recipe ) == desc; } );
	return Found ? *Found : nullptr;
}

void AKRRecipeManager::FilterRecipesByProducer(
	const TArray<TSubclassOf<UKRRecipe>>& recipes, TSubclassOf<UObject> producer, TArray<TSubclassOf<UKRRecipe>>& out_recipes )
{
	// Matches are appended in the order of the input, and out_recipes is not emptied first.
	for( const TSubclassOf<UKRRecipe> Recipe : recipes )
	{
		if( !Recipe )
		{
			UE_LOG( LogGame, Warning, TEXT( "GetAvailableRecipesFor found a nullptr in mAvailableRecipes." ) );
			continue;
		}
		if( UKRRecipe::IsProducedIn( Recipe, producer ) )
		{
			out_recipes.Add( Recipe );
		}
	}
}

void AKRRecipeManager::GetAvailableRecipesForProducer( TSubclassOf<UObject> forProducer, TArray<TSubclassOf<UKRRecipe>>& out_recipes ) const
{
	if( !forProducer )
	{
		UE_LOG( LogGame, Warning, TEXT( "GetAvailableRecipesFor failed cause producer was null." ) );
		return;
	}
	FilterRecipesByProducer( mAvailableRecipes, forProducer, out_recipes );
}

void AKRRecipeManager::GetAffordableRecipesForProducer(
	AKRCharacterPlayer* player, TSubclassOf<UObject> forProducer, TArray<TSubclassOf<UKRRecipe>>& out_recipes ) const
{
	GetAvailableRecipesForProducer( forProducer, out_recipes );
	// Works on the whole array, so entries that the caller passed in are dropped too if the player
	// cannot afford them.
	out_recipes.RemoveAll( [ player ]( TSubclassOf<UKRRecipe> recipe ) { return !UKRRecipe::IsRecipeAffordable( player, recipe ); } );
}

TArray<TSubclassOf<UKRRecipe>> AKRRecipeManager::FindRecipes(
	TFunctionRef<bool( TSubclassOf<UKRRecipe> )> matches, bool onlyAvailableRecipes, bool availableFirst ) const
{
	// The flags decide order as well as content. With all recipes A, B, C, D, of which B and D are
	// available, and every one matching, availableFirst gives B, D, A, C; without it the result is
	// A, B, C, D. With onlyAvailableRecipes it is B, D, and availableFirst makes no difference.
	TArray<TSubclassOf<UKRRecipe>> Found;
	if( onlyAvailableRecipes || availableFirst )
	{
		Found = mAvailableRecipes.FilterByPredicate( matches );
	}
	if( !onlyAvailableRecipes )
	{
		for( const TSubclassOf<UKRRecipe> Recipe : mAllRecipes.FilterByPredicate( matches ) )
		{
			// AddUnique keeps the available recipes that were put in front from appearing a second
			// time.
			Found.AddUnique( Recipe );
		}
	}
	return Found;
}

TArray<TSubclassOf<UKRRecipe>> AKRRecipeManager::FindRecipesByIngredient(
	TSubclassOf<UKRItemDescriptor> ingredient, bool onlyAvailableRecipes, bool availableFirst ) const
{
	const auto Consumes = [ ingredient ]( TSubclassOf<UKRRecipe> recipe )
	{
		const TArray<FItemAmount> Ingredients = UKRRecipe::GetIngredients( recipe );
		return KRItemAmounts::Find( Ingredients, ingredient ) != nullptr;
	};
	return FindRecipes( Consumes, onlyAvailableRecipes, availableFirst );
}

TArray<TSubclassOf<UKRRecipe>> AKRRecipeManager::FindRecipesByProduct(
	TSubclassOf<UKRItemDescriptor> product, bool onlyAvailableRecipes, bool availableFirst ) const
{
	const auto Produces = [ product ]( TSubclassOf<UKRRecipe> recipe )
	{ return KRItemAmounts::Find( recipe.GetDefaultObject()->GetProducts(), product ) != nullptr; };
	return FindRecipes( Produces, onlyAvailableRecipes, availableFirst );
}

void AKRRecipeManager::Debug_DumpStateToLog() const
{
	UE_LOG( LogGame, Log, TEXT( "============================ Recipe Manager Dump ============================" ) );
	KRClassLists::LogPathNames( mAvailableRecipes );
	UE_LOG( LogGame, Log, TEXT( "=============================================================================" ) );
	KRClassLists::LogPathNames( mAvailableBuildings );
	UE_LOG( LogGame, Log, TEXT( "============================ End Recipe Manager Dump ============================" ) );
}
