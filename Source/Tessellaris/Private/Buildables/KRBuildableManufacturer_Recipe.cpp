/*
 * Switches a manufacturer to another recipe and fits its connections and inventory slots to it.
 * SetRecipe leads on the server: it first tries to give ingredients and products a belt or pipe
 * connection and a slot size, then drops the old recipe. Only if the fit succeeded does it store
 * the new one, filter the slots, refresh the cache and compute the production flags. Clients
 * receive the recipe by replication, rebuild the cache and tell listeners. The position of an item
 * in the recipe's list is its slot number throughout.
 */
#include "Buildables/KRBuildableManufacturer.h"

#include "Buildables/KRFactoryReadouts.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "KRTelemetryEvent.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Resources/KRBuildingDescriptor.h"

namespace
{
	template<class ConnectionType> void SetAccessIndices( const TArray<TObjectPtr<ConnectionType>>& connections, int32 slot )
	{
		for( ConnectionType* const Connection : connections )
		{
			Connection->SetInventoryAccessIndex( slot );
		}
	}

	/** Gives the slot to the first connection that is not used yet. Returns false if all are used. */
	template<class ConnectionType> bool AssignNextConnection( const TArray<TObjectPtr<ConnectionType>>& connections, int32& numUsed, int32 slot )
	{
		if( numUsed >= connections.Num() )
		{
			return false;
		}
		connections[ numUsed++ ]->SetInventoryAccessIndex( slot );
		return true;
	}

	bool NeedsPipe( EResourceForm form ) { return form == EResourceForm::RF_LIQUID || form == EResourceForm::RF_GAS; }
}

bool AKRBuildableManufacturer::IsConfigured() const { return mCurrentRecipe.Get() != nullptr; }

void AKRBuildableManufacturer::GetAvailableRecipes( TArray<TSubclassOf<UKRRecipe>>& out_recipes ) const
{
	if( const AKRRecipeManager* const Manager = AKRRecipeManager::Get( GetWorld() ) )
	{
		Manager->GetAvailableRecipesForProducer( GetClass(), out_recipes );
	}
}

TSubclassOf<UKRItemDescriptor> AKRBuildableManufacturer::GetRecipeProducerItemDescriptor_Implementation( UObject* worldContext ) const
{
	const AKRRecipeManager* const Manager = AKRRecipeManager::Get( worldContext );
	return Manager ? Manager->FindBuildingDescriptorByClass( GetClass() ).Get() : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Changing the recipe

void AKRBuildableManufacturer::SetRecipe( TSubclassOf<UKRRecipe> recipe )
{
	UClass* const NewRecipe = recipe.Get();
	if( !HasAuthority() || NewRecipe == mCurrentRecipe.Get() )
	{
		return;
	}
	// Clearing with null is allowed while input remains; only a switch to another recipe needs an
	// empty input inventory.
	if( NewRecipe && !mInputInventory->IsEmpty() )
	{
		UE_LOG( LogFactory, Warning, TEXT( "SetRecipe( %s ) failed because the input inventory has not been cleared." ), *GetNameSafe( mCurrentRecipe ) );
		return;
	}

	// Fitting overwrites the access indices, so the old recipe cannot simply go on after a failed
	// attempt. It is cleared either way, and a recipe that does not fit leaves the machine with
	// none.
	const bool Fits = NewRecipe && TryAssignConnections( NewRecipe );
	ClearRecipe();
	if( Fits )
	{
		mCurrentRecipe = NewRecipe;
		mCurrentManufacturingProgress = 0.f;
		mHasLoggedInvalidProgress = false;
		mPropertyReplicator.MarkPropertyDirty( FactoryReadout::ManufacturingProgress );
		// The filters read mCurrentRecipe and may remove leftover products. The notify is called
		// by hand because it does not run by itself on the server, and the flags come last, since
		// they depend on the cache and on the slot contents.
		SetUpInventoryFilters();
		OnRep_CurrentRecipe();
		UpdateCachedFlags();
	}

	// ClearRecipe marks nothing, so the change is reported here for success, failure and clearing
	// alike. The flush lets a dormant actor send it.
	MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildableManufacturer, mCurrentRecipe, this );
	FlushNetDormancy();
	if( Fits || !NewRecipe )
	{
		SubmitRecipeTelemetry();
	}
}

void AKRBuildableManufacturer::ClearRecipe()
{
	mCurrentRecipe = nullptr;
	// Remnants are stored by product slot, so those of the old recipe would otherwise count
	// towards the products of the next one.
	mCurrentRecipeRemnants.Empty();
	CacheRecipe();
}

void AKRBuildableManufacturer::OnRep_CurrentRecipe()
{
	CacheRecipe();
	mCurrentRecipeChanged.Broadcast( mCurrentRecipe );
}

void AKRBuildableManufacturer::CacheRecipe()
{
	mCachedRecipe = mCurrentRecipe.GetDefaultObject();
	mCachedIngredientInfo.Reset();
	if( mCachedRecipe )
	{
		for( const FItemAmount& Ingredient : mCachedRecipe->GetOwnIngredients() )
		{
			const int32 StackSize = UKRItemDescriptor::GetStackSize( Ingredient.ItemClass );
			// The capacity covers at least one cycle: with stacks of 100 and a need of 200 it
			// becomes 200, as a limit of 100 would end collection before a cycle could start.
			mCachedIngredientInfo.Add( { FMath::Max( StackSize, Ingredient.Amount ), UKRItemDescriptor::GetForm( Ingredient.ItemClass ) } );
		}
	}
}

void AKRBuildableManufacturer::SubmitRecipeTelemetry() const
{
	const auto NameOf = []( const UClass* inClass ) { return inClass ? inClass->GetName() : FString( KRNullText ); };
	const FItemAmount* const Product = mCachedRecipe && !mCachedRecipe->GetProducts().IsEmpty() ? &mCachedRecipe->GetProducts()[ 0 ] : nullptr;
	const float Duration = mCachedRecipe ? mCachedRecipe->GetManufacturingDuration() : 0.f;

	SubmitTelemetryEvent( GetWorld(), TEXT( "recipe_changed" ),
		[ & ]( UDJSONObject& event )
		{
			event.AddStringField( TEXT( "recipe_id" ), NameOf( mCurrentRecipe ) );
			event.AddStringField( TEXT( "ar_type" ), NameOf( Product ? Product->ItemClass.Get() : nullptr ) );
			event.AddStringField( TEXT( "structure_id" ), GetClass()->GetName() );
			// The rate is per minute and comes from the recipe alone: 2 items in 4 s give 30,
			// whatever the speed or boost of this machine. Without a product or a positive
			// duration, -1 is sent.
			event.AddNumberField( TEXT( "output_amount" ), Product && Duration > 0.f ? Product->Amount / Duration * 60.f : -1.f );
		} );
}

// ---------------------------------------------------------------------------------------------------------------------
// Fitting the connections and slots to a recipe

bool AKRBuildableManufacturer::TryAssignConnections( TSubclassOf<UKRRecipe> recipe )
{
	// Both sides are tried, so that the log names everything that is missing.
	const bool InputsFit = AssignInputAccessIndices( recipe );
	const bool OutputsFit = AssignOutputAccessIndices( recipe );
	if( InputsFit && OutputsFit )
	{
		return true;
	}
	// One side may have been assigned before the other failed, so both are reset and no connection
	// keeps a slot of the refused recipe.
	SetAccessIndices( mFactoryInputConnections, INDEX_NONE );
	SetAccessIndices( mPipeInputConnections, INDEX_NONE );
	SetAccessIndices( mPipeOutputConnections, INDEX_NONE );
	SetAccessIndices( mFactoryOutputConnections, GetSpareOutputSlot() );
	return false;
}

bool AKRBuildableManufacturer::AssignInputAccessIndices( TSubclassOf<UKRRecipe> recipe )
{
	SetAccessIndices( mFactoryInputConnections, INDEX_NONE );
	SetAccessIndices( mPipeInputConnections, INDEX_NONE );

	const TArray<FItemAmount>& Ingredients = recipe.GetDefaultObject()->GetOwnIngredients();
	int32 NumBelts = 0;
	int32 NumPipes = 0;
	// Belts and pipes are counted apart while the slot number runs through both. For solid,
	// liquid, solid, the first belt gets slot 0, the first pipe slot 1 and the second belt slot 2.
	for( int32 Slot = 0; Slot < Ingredients.Num(); ++Slot )
	{
		const EResourceForm Form = UKRItemDescriptor::GetForm( Ingredients[ Slot ].ItemClass );
		if( Form != EResourceForm::RF_SOLID && !NeedsPipe( Form ) )
		{
			// Other forms are passed over here and show up in the count below: 3 ingredients with
			// 1 such form give 2 connections, and the recipe is refused.
			continue;
		}
		if( !( NeedsPipe( Form ) ? AssignNextConnection( mPipeInputConnections, NumPipes, Slot )
								 : AssignNextConnection( mFactoryInputConnections, NumBelts, Slot ) ) )
		{
			UE_LOG( LogFactory, Warning, TEXT( "Assign Input Indexes for ( %s ) failed becuase there is not enough factory inputs to emplace ingredients." ),
				*recipe->GetName() );
			return false;
		}
		SizeSlot( *mInputInventory, Slot, Ingredients[ Slot ].ItemClass, Ingredients[ Slot ].Amount );
	}

	if( NumBelts + NumPipes != Ingredients.Num() )
	{
		UE_LOG( LogFactory, Warning,
			TEXT( "Assign Input Indexes for ( %s ) failed! Mismatch between assigned ingredient counts. Could be result of unsupported resource FORM." ),
			*recipe->GetName() );
		return false;
	}
	if( Ingredients.Num() > mInputInventory->GetSizeLinear() )
	{
		UE_LOG( LogFactory, Warning,
			TEXT( "Assign Input Indexes for ( %s ) failed becuase there is not enough factory or pipe inputs to emplace incredients." ), *recipe->GetName() );
		return false;
	}
	return true;
}

bool AKRBuildableManufacturer::AssignOutputAccessIndices( TSubclassOf<UKRRecipe> recipe )
{
	SetAccessIndices( mFactoryOutputConnections, GetSpareOutputSlot() );
	SetAccessIndices( mPipeOutputConnections, INDEX_NONE );

	const TArray<FItemAmount>& Products = recipe.GetDefaultObject()->GetProducts();
	int32 NumBelts = 0;
	int32 NumPipes = 0;
	for( int32 Slot = 0; Slot < Products.Num(); ++Slot )
	{
		const EResourceForm Form = UKRItemDescriptor::GetForm( Products[ Slot ].ItemClass );
		if( Form != EResourceForm::RF_SOLID && !NeedsPipe( Form ) )
		{
			UE_LOG( LogFactory, Warning, TEXT( "AssignOutputAccessIndices( %s ) product contains invalid resource form definition." ), *recipe->GetName() );
			return false;
		}
		if( Form == EResourceForm::RF_SOLID && !AssignNextConnection( mFactoryOutputConnections, NumBelts, Slot ) )
		{
			UE_LOG( LogFactory, Warning, TEXT( "Assign Output Indexes for ( %s ) failed becuase there is not enough factory outputs to emplace products." ),
				*recipe->GetName() );
			return false;
		}
		if( NeedsPipe( Form ) && !AssignNextConnection( mPipeOutputConnections, NumPipes, Slot ) )
		{
			UE_LOG( LogFactory, Warning, TEXT( "Assign Output Indexes for ( %s ) failed becuase there is not enough pipe outputs to emplace products." ),
				*recipe->GetName() );
			return false;
		}
	}
	// Sizes change only once the products have their connections, so a failure above leaves the
	// output slot sizes as they were.
	SizeOutputSlots( Products );
	return true;
}

void AKRBuildableManufacturer::SetPendingProductionBoost( float newPendingProductionBoost )
{
	Super::SetPendingProductionBoost( newPendingProductionBoost );
	if( HasAuthority() && mCachedRecipe )
	{
		// The slots are resized when the boost becomes pending, not when it takes effect, so that
		// the larger output already has room. New sizes can change the answer of HasOutputSpace,
		// hence the refresh.
		SizeOutputSlots( mCachedRecipe->GetProducts() );
		mCachedHasOutputSpace = HasOutputSpace();
	}
}

void AKRBuildableManufacturer::SizeOutputSlots( const TArray<FItemAmount>& products ) const
{
	// The boost of the running cycle counts until the next one begins.
	const float Boost = FMath::Max( mCurrentProductionBoost, mPendingProductionBoost );
	for( int32 Slot = 0; Slot < products.Num(); ++Slot )
	{
		// Rounded up like the test in HasSpaceForProduct: 60 items with boosts of 1 and 2 ask for
		// 120.
		SizeSlot( *mOutputInventory, Slot, products[ Slot ].ItemClass, FMath::CeilToInt( products[ Slot ].Amount * Boost ) );
	}
}

void AKRBuildableManufacturer::SizeSlot( UKRInventoryComponent& inventory, int32 slot, TSubclassOf<UKRItemDescriptor> itemClass, int32 numPerCycle ) const
{
	const bool IsFluid = NeedsPipe( UKRItemDescriptor::GetForm( itemClass ) );
	const int32 UsualSize = IsFluid ? GetScaledFluidStackSize() : UKRItemDescriptor::GetStackSize( itemClass );
	// Fluids get an explicit size in any case, solids only when a cycle exceeds their stack. At a
	// stack size of 100, a need of 120 sets 120, while 60 removes an override that an earlier
	// recipe may have left.
	if( IsFluid || numPerCycle > UsualSize )
	{
		inventory.AddArbitrarySlotSize( slot, FMath::Max( UsualSize, numPerCycle ) );
	}
	else
	{
		inventory.RemoveArbitrarySlotSize( slot );
	}
}

void AKRBuildableManufacturer::SetUpInventoryFilters()
{
	if( const UKRRecipe* const Recipe = mCurrentRecipe.GetDefaultObject() )
	{
		FilterSlots( *mInputInventory, Recipe->GetOwnIngredients(), TEXT( "input" ) );
		FilterSlots( *mOutputInventory, Recipe->GetProducts(), TEXT( "output" ) );
	}
}

void AKRBuildableManufacturer::FilterSlots( UKRInventoryComponent& inventory, const TArray<FItemAmount>& items, const TCHAR* side ) const
{
	// The loop covers the whole inventory, not just the slots of the recipe. Slots past the list
	// get the base descriptor class as their filter but are still emptied; a matching stack in a
	// used slot stays.
	for( int32 Slot = 0; Slot < inventory.GetSizeLinear(); ++Slot )
	{
		const bool IsUsed = Slot < items.Num();
		UClass* const Allowed = IsUsed ? items[ Slot ].ItemClass.Get() : UKRItemDescriptor::StaticClass();
		inventory.SetAllowedItemOnIndex( Slot, Allowed );

		const FInventoryStack& Stack = inventory.GetStackFromIndex( Slot );
		if( !Stack.HasItems() || ( IsUsed && Stack.Item.IsOf( Allowed ) ) )
		{
			continue;
		}
		const FString Reason = IsUsed ? FString::Printf( TEXT( "has input '%s' at that index" ), *GetPathNameSafe( Allowed ) )
									  : FString( TEXT( "does not have an item at that index" ) );
		UE_LOG( LogGame, Warning, TEXT( "[%s] Removing Item '%s' from Manufacturer %s slot %d because Recipe '%s' %s" ), *GetName(),
			*GetPathNameSafe( Stack.Item.ItemClass ), side, Slot, *GetPathNameSafe( mCurrentRecipe ), *Reason );
		inventory.RemoveAllFromIndex( Slot );
	}
}
