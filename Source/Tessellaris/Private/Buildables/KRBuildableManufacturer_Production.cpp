/*
 * Runs the production of a machine: items come in by belt or pipe, a progress value rises with the
 * ticks, and a finished cycle turns ingredients into products. Slot numbers tie the steps
 * together, because the first ingredient of the recipe lies in input slot 0, the first product in
 * output slot 0, and so on. Whether a cycle may run is read from two cached flags, which the
 * inventory handlers keep up to date as items come and go. Producing, consuming and collecting
 * work from mCachedRecipe, which has to be set beforehand.
 */
#include "Buildables/KRBuildableManufacturer.h"

#include "Buildables/KRFactoryReadouts.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Progression/KRRecipe.h"

/** Returns how many more items of the class a slot of this capacity takes; 0 if it holds something that they cannot be stacked on. */
static int32 GetRoomInManufacturerSlot( const FInventoryStack& slot, const UClass* itemClass, int32 capacity )
{
	if( slot.NumItems <= 0 )
	{
		return capacity;
	}
	// This can be negative when the slot holds more than the capacity: 120 items at a capacity of
	// 100 give -20. Callers test or compare the result before they use it.
	return slot.Item.IsOf( itemClass ) && !slot.Item.HasState() ? capacity - slot.NumItems : 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// The cycle

float AKRBuildableManufacturer::GetProductionCycleTimeForRecipe( TSubclassOf<UKRRecipe> recipe ) const
{
	const UKRRecipe* const Recipe = recipe.GetDefaultObject();
	return Recipe ? Recipe->GetManufacturingDuration() / mManufacturingSpeed : 0.f;
}

float AKRBuildableManufacturer::GetProductionCycleTime() const
{
	// The recipe class's default object is used while the cache is empty. The duration is divided
	// by speed and potential, so 12 s at speed 2 and potential 1.5 take 4 s.
	const UKRRecipe* const Recipe = mCachedRecipe ? mCachedRecipe.Get() : mCurrentRecipe.GetDefaultObject();
	return Recipe ? Recipe->GetManufacturingDuration() / mManufacturingSpeed / mCurrentPotential : 0.f;
}

float AKRBuildableManufacturer::CalcProductionCycleTimeForPotential( float potential ) const
{
	return mCurrentRecipe ? GetDefaultProductionCycleTime() / RoundPotential( potential ) : 0.f;
}

void AKRBuildableManufacturer::Factory_TickProducing( float dt )
{
	Super::Factory_TickProducing( dt );
	if( !mCachedRecipe || dt <= 0.f )
	{
		return;
	}

	// The share of a cycle that passes in dt is added: 0.5 s of a 4 s cycle adds 0.125. A cycle
	// time of 0 makes the division infinite, which the next test catches before the value is
	// stored.
	const float Progress = mCurrentManufacturingProgress + dt / GetProductionCycleTime();
	if( !FMath::IsFinite( Progress ) )
	{
		UE_CLOG( !mHasLoggedInvalidProgress, LogFactory, Warning, TEXT( "%s cannot produce '%s': its progress is not finite, with a cycle time of %f s." ),
			*GetName(), *GetNameSafe( mCurrentRecipe ), GetProductionCycleTime() );
		mHasLoggedInvalidProgress = true;
		return;
	}
	mCurrentManufacturingProgress = Progress;
	mPropertyReplicator.MarkPropertyDirty( FactoryReadout::ManufacturingProgress );

	// At most one cycle is completed per call and the surplus is carried over: a progress of 1.15
	// passes 0.15 to the completion call and keeps 0.15 afterwards. Resetting to 0 instead would
	// lose that time.
	if( mCurrentManufacturingProgress >= 1.f )
	{
		Factory_AddProducts();
		Factory_ProductionCycleCompleted( mCurrentManufacturingProgress - 1.f );
		Factory_ConsumeIngredients();
		mCurrentManufacturingProgress -= 1.f;
	}
}

void AKRBuildableManufacturer::Factory_AddProducts()
{
	const TArray<FItemAmount>& Products = mCachedRecipe->GetProducts();
	for( int32 Slot = 0; Slot < Products.Num(); ++Slot )
	{
		// A boost can yield parts of items, which are saved per slot until they make a whole one.
		// With 1 item at a boost of 1.5, the first cycle adds 1 and keeps 0.5; the second adds 2
		// and the remnant drops back to 0.
		const float Amount = Products[ Slot ].Amount * mCurrentProductionBoost;
		int32 NumWhole = FMath::TruncToInt( Amount );
		if( const float Fraction = Amount - NumWhole; Fraction > 0.f )
		{
			mCurrentRecipeRemnants.SetNumZeroed( Products.Num() );
			float& Remnant = mCurrentRecipeRemnants[ Slot ];
			Remnant += Fraction;
			const int32 NumFromRemnant = FMath::TruncToInt( Remnant );
			NumWhole += NumFromRemnant;
			Remnant -= NumFromRemnant;
		}
		if( NumWhole > 0 )
		{
			mOutputInventory->AddStackToIndex( Slot, FInventoryStack( NumWhole, Products[ Slot ].ItemClass ) );
		}
	}
}

void AKRBuildableManufacturer::Factory_ConsumeIngredients()
{
	const TArray<FItemAmount>& Ingredients = mCachedRecipe->GetOwnIngredients();
	for( int32 Slot = 0; Slot < Ingredients.Num(); ++Slot )
	{
		// The boost does not raise consumption: the plain amount of the recipe is taken.
		mInputInventory->RemoveFromIndex( Slot, Ingredients[ Slot ].Amount );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Whether the machine can produce

bool AKRBuildableManufacturer::CanProduce_Implementation() const
{
	return mCachedHasIngredients && mCachedHasOutputSpace && !mIsProductionPaused && mCachedRecipe && mOutputInventory;
}

bool AKRBuildableManufacturer::HasRequiredIngredients() const
{
	if( !mCachedRecipe )
	{
		return false;
	}
	const TArray<FItemAmount>& Ingredients = mCachedRecipe->GetOwnIngredients();
	// A recipe without ingredients passes. Slots beyond the inventory are not checked;
	// AssignInputAccessIndices turns down recipes with more ingredients than slots.
	for( int32 Slot = 0; Slot < Ingredients.Num() && mInputInventory->IsValidIndex( Slot ); ++Slot )
	{
		const FInventoryStack& Stack = mInputInventory->GetStackFromIndex( Slot );
		if( !Stack.HasItems() || Stack.NumItems < Ingredients[ Slot ].Amount )
		{
			return false;
		}
	}
	return true;
}

bool AKRBuildableManufacturer::HasSpaceForProduct( int32 productIndex ) const
{
	if( !mOutputInventory->IsValidIndex( productIndex ) || mOutputInventory->IsLocked() )
	{
		return false;
	}
	const FItemAmount& Product = mCachedRecipe->GetProducts()[ productIndex ];
	const int32 Capacity = mOutputInventory->GetSlotSize( productIndex, Product.ItemClass );
	const int32 Room = GetRoomInManufacturerSlot( mOutputInventory->GetStackFromIndex( productIndex ), Product.ItemClass, Capacity );
	// Rounding up reserves room for the extra item that a remnant may add in Factory_AddProducts.
	// One item at a boost of 1.5 needs 2 places: a slot of 100 passes with 98 items and fails with
	// 99.
	return FMath::CeilToInt( Product.Amount * mCurrentProductionBoost ) <= Room;
}

bool AKRBuildableManufacturer::HasOutputSpace() const
{
	const int32 NumProducts = mCachedRecipe ? mCachedRecipe->GetProducts().Num() : 0;
	for( int32 Index = 0; Index < NumProducts; ++Index )
	{
		if( !HasSpaceForProduct( Index ) )
		{
			return false;
		}
	}
	return true;
}

void AKRBuildableManufacturer::UpdateCachedFlags()
{
	mCachedHasIngredients = mCachedRecipe && HasRequiredIngredients();
	mCachedHasOutputSpace = HasOutputSpace();
}

void AKRBuildableManufacturer::SetCurrentProductionBoost( float newProductionBoost )
{
	Super::SetCurrentProductionBoost( newProductionBoost );
	if( HasAuthority() )
	{
		// The boost decides how many products must fit, so the old answer may no longer hold
		// although no item has moved.
		mCachedHasOutputSpace = HasOutputSpace();
	}
}

// More input can only turn the flag from false to true, so the slots are scanned only while it is
// false. The three handlers below use the same shortcut in the direction that fits their event.
void AKRBuildableManufacturer::InvalidateCacheCanProduce_InputItemAdded( TSubclassOf<UKRItemDescriptor>, int32, UKRInventoryComponent* )
{
	mCachedHasIngredients = mCachedHasIngredients || HasRequiredIngredients();
}

void AKRBuildableManufacturer::InvalidateCacheCanProduce_InputItemRemoved( TSubclassOf<UKRItemDescriptor>, int32, UKRInventoryComponent* )
{
	mCachedHasIngredients = mCachedHasIngredients && HasRequiredIngredients();
}

void AKRBuildableManufacturer::InvalidateCacheCanProduce_OutputItemAdded( TSubclassOf<UKRItemDescriptor>, int32, UKRInventoryComponent* )
{
	mCachedHasOutputSpace = mCachedHasOutputSpace && HasOutputSpace();
}

void AKRBuildableManufacturer::InvalidateCacheCanProduce_OutputItemRemoved( TSubclassOf<UKRItemDescriptor>, int32, UKRInventoryComponent* )
{
	mCachedHasOutputSpace = mCachedHasOutputSpace || HasOutputSpace();
}

// ---------------------------------------------------------------------------------------------------------------------
// Belts and pipes

void AKRBuildableManufacturer::Factory_CollectInput_Implementation()
{
	if( !mCachedRecipe )
	{
		UE_CLOG( IsConfigured(), LogTemp, Error, TEXT( "mCachedRecipe is null, should never happen" ) );
		return;
	}
	for( int32 Slot = 0; Slot < mCachedIngredientInfo.Num(); ++Slot )
	{
		const FIngredientInfo& Info = mCachedIngredientInfo[ Slot ];
		const TSubclassOf<UKRItemDescriptor>& ItemClass = mCachedRecipe->GetOwnIngredients()[ Slot ].ItemClass;
		const auto HasRoom = [ & ] { return GetRoomInManufacturerSlot( mInputInventory->GetStackFromIndex( Slot ), ItemClass, Info.Capacity ) > 0; };
		if( Info.Form != EResourceForm::RF_SOLID || !HasRoom() )
		{
			continue;
		}

		// An item with a state cannot join a stack without losing that state.
		const auto Accepts = [ & ]( const FInventoryItem& item ) { return item.HasState() ? mInputInventory->IsIndexEmpty( Slot ) : HasRoom(); };
		const auto Store = [ & ]( const FInventoryStack& stack ) { mInputInventory->AddStackToIndex_Unsafe( Slot, stack ); };
		// Belts are not tied to one ingredient here: the inputs are tried in turn for this slot,
		// and the first that delivers ends the search.
		for( UKRFactoryConnectionComponent* const Input : mFactoryInputConnections )
		{
			if( Factory_GrabOfferedItems( *Input, ItemClass, Accepts, Store ) )
			{
				break;
			}
		}
	}
}

void AKRBuildableManufacturer::Factory_PullPipeInput_Implementation( float dt )
{
	// No test of mCachedRecipe is needed, as CacheRecipe leaves this array empty when there is no
	// recipe and the loop body is not reached.
	for( int32 Slot = 0; Slot < mCachedIngredientInfo.Num(); ++Slot )
	{
		if( mCachedIngredientInfo[ Slot ].Form == EResourceForm::RF_SOLID )
		{
			continue;
		}
		const TSubclassOf<UKRItemDescriptor>& Fluid = mCachedRecipe->GetOwnIngredients()[ Slot ].ItemClass;
		for( UKRPipeConnectionComponent* const Input : mPipeInputConnections )
		{
			if( !Input->IsConnected() )
			{
				continue;
			}
			const int32 SizedSlot = Input->GetInventoryAccessIndex() == INDEX_NONE ? Slot : Input->GetInventoryAccessIndex();
			const int32 Room = GetRoomInManufacturerSlot( mInputInventory->GetStackFromIndex( Slot ), Fluid, mInputInventory->GetSlotSize( SizedSlot, Fluid ) );
			FInventoryStack Pulled;
			if( Room > 0 && Input->Factory_PullPipeInput( dt, Pulled, Fluid, Room ) )
			{
				mInputInventory->AddStackToIndex_Unsafe( Slot, Pulled );
				break;
			}
		}
	}
}

void AKRBuildableManufacturer::Factory_PushPipeOutput_Implementation( float dt )
{
	for( UKRPipeConnectionComponent* const Output : mPipeOutputConnections )
	{
		const int32 Slot = Output->GetInventoryAccessIndex();
		if( !mOutputInventory->IsValidIndex( Slot ) || mOutputInventory->IsIndexEmpty( Slot ) )
		{
			continue;
		}
		// Only what the pipe took is removed; the rest stays in the slot for a later call.
		if( const int32 NumPushed = Output->Factory_PushPipeOutput( dt, mOutputInventory->GetStackFromIndex( Slot ) ); NumPushed > 0 )
		{
			mOutputInventory->RemoveFromIndex( Slot, NumPushed );
		}
	}
}
