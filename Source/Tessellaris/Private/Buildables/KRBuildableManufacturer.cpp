/*
 * Prepares a producing machine: it sorts its belt and pipe connections, sizes the input and output
 * inventories to match and ties both to the current recipe. The server does this at the start of
 * play through CreateInventories, before the recipe is cached and before changes in the
 * inventories are watched. A recipe that no longer fits the building or its connections is cleared
 * on the way. The remaining functions list, empty or hand over the contents, including fluid held
 * in the output pipe connections.
 */
#include "Buildables/KRBuildableManufacturer.h"

#include "Buildables/KRFactoryReadouts.h"
#include "Character/KRCharacterPlayer.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRFluidIntegrantInterface.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Progression/KRRecipe.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableManufacturer )

static void MergeManufacturerStacks( const UKRInventoryComponent& inventory, TArray<FInventoryStack>& out_items )
{
	// The slots are walked until the first invalid index. The list is not emptied beforehand, so a
	// caller can gather several inventories into one.
	for( int32 Slot = 0; inventory.IsValidIndex( Slot ); ++Slot )
	{
		if( const FInventoryStack& Stack = inventory.GetStackFromIndex( Slot ); Stack.HasItems() )
		{
			UKRInventoryLibrary::MergeInventoryItem( out_items, Stack );
		}
	}
}

AKRBuildableManufacturer::AKRBuildableManufacturer( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mCanEverMonitorProductivity = true;
	mCanChangePotential = true;
	mCanChangeProductionBoost = true;
	NetDormancy = DORM_Initial;
	mInputInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "InputInventory" ) );
	mOutputInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "OutputInventory" ) );
}

void AKRBuildableManufacturer::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );

	FDoRepLifetimeParams Pushed;
	// A push-based property is not compared for changes, so code that sets mCurrentRecipe must
	// also mark it dirty or clients may keep the old recipe.
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildableManufacturer, mCurrentRecipe, Pushed );
}

void AKRBuildableManufacturer::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
	outProps.Emplace( StaticClass(), FactoryReadout::ManufacturingProgress );
}

void AKRBuildableManufacturer::BeginPlay()
{
	// Both flags are set before the base class starts, so that it already finds them.
	mForceNetUpdateOnRegisterPlayer = true;
	mToggleDormancyOnInteraction = true;
	Super::BeginPlay();

	mInputInventory->SetReplicationRelevancyOwner( this );
	mOutputInventory->SetReplicationRelevancyOwner( this );
	if( HasAuthority() )
	{
		CreateInventories();
	}
	// This follows CreateInventories because that may still clear a recipe whose connections
	// cannot be assigned.
	CacheRecipe();
	if( HasAuthority() )
	{
		// The delegates are bound only after the inventories have been sized and filtered, so the
		// set-up does not trigger them. From here on each added or removed item invalidates the
		// cached answer to whether the machine can produce, and UpdateCachedFlags provides the
		// first one.
		mInputInventory->OnItemAddedNativeDelegate.AddUObject( this, &AKRBuildableManufacturer::InvalidateCacheCanProduce_InputItemAdded );
		mInputInventory->OnItemRemovedNativeDelegate.AddUObject( this, &AKRBuildableManufacturer::InvalidateCacheCanProduce_InputItemRemoved );
		mOutputInventory->OnItemAddedNativeDelegate.AddUObject( this, &AKRBuildableManufacturer::InvalidateCacheCanProduce_OutputItemAdded );
		mOutputInventory->OnItemRemovedNativeDelegate.AddUObject( this, &AKRBuildableManufacturer::InvalidateCacheCanProduce_OutputItemRemoved );
		UpdateCachedFlags();
	}

	// These flags rest on the lists that GatherConnections fills, so they cannot be set any
	// earlier.
	mCollectInputEnabled = !mFactoryInputConnections.IsEmpty();
	mPullPipeInputEnabled = !mPipeInputConnections.IsEmpty();
	mPushPipeOutputEnabled = !mPipeOutputConnections.IsEmpty();
}

void AKRBuildableManufacturer::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	// Having no recipe is a valid state and needs no repair.
	if( !mCurrentRecipe || UKRRecipe::IsProducedIn( mCurrentRecipe, GetClass() ) )
	{
		return;
	}
	UE_LOG( LogGame, Warning, TEXT( "[%s] Found a Recipe '%s' set in Producer '%s', but it cannot be produced by this building anymore. Clearing the recipe." ),
		*GetName(), *GetPathNameSafe( mCurrentRecipe ), *GetClass()->GetPathName() );
	ClearRecipe();
	if( IsValid( mInputInventory ) && IsValid( mOutputInventory ) )
	{
		// The contents belonged to the recipe just cleared, so they go with it.
		mOutputInventory->Empty();
		mInputInventory->Empty();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The inventories

void AKRBuildableManufacturer::CreateInventories() { CreateInventoriesWithInputSlots( 0 ); }

void AKRBuildableManufacturer::CreateInventoriesWithInputSlots( int32 minInputSlots )
{
	GatherConnections();
	// There is one input slot per connection, or more if the caller asks: two belts and one pipe
	// give 3 slots, and a minimum of 4 raises that to 4.
	mInputInventory->SetDefaultSize( FMath::Max( mFactoryInputConnections.Num() + mPipeInputConnections.Num(), minInputSlots ) );
	// The extra slot is the spare one at the end. One belt and one pipe output give 3 slots, with
	// the spare at index 2.
	mOutputInventory->SetDefaultSize( mFactoryOutputConnections.Num() + mPipeOutputConnections.Num() + 1 );

	if( mCurrentRecipe )
	{
		if( TryAssignConnections( mCurrentRecipe ) )
		{
			SetUpInventoryFilters();
		}
		else
		{
			ClearRecipe();
		}
	}

	// This comes after SetUpInventoryFilters, so it has the last word on the spare slot.
	mOutputInventory->SetAllowedItemOnIndex( GetSpareOutputSlot(), UKRItemDescriptor::StaticClass() );
	for( UKRFactoryConnectionComponent* const Output : mFactoryOutputConnections )
	{
		// Outputs that already have a slot keep it; those left without one are pointed at the
		// spare slot, so none stays unassigned.
		if( Output->GetInventoryAccessIndex() == INDEX_NONE )
		{
			Output->SetInventoryAccessIndex( GetSpareOutputSlot() );
		}
	}
}

void AKRBuildableManufacturer::GatherConnections()
{
	// The lists are rebuilt from nothing, so a second call does not enter a connection twice.
	mFactoryInputConnections.Reset();
	mFactoryOutputConnections.Reset();
	for( UKRFactoryConnectionComponent* const Connection : GetConnectionComponents() )
	{
		if( Connection->GetDirection() == EFactoryConnectionDirection::FCD_INPUT )
		{
			mFactoryInputConnections.Add( Connection );
		}
		else if( Connection->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT )
		{
			mFactoryOutputConnections.Add( Connection );
			// Only outputs are given their inventory here. Connections that are neither input nor
			// output end up in no list and add no slot.
			Connection->SetInventory( mOutputInventory );
		}
	}

	mPipeInputConnections.Reset();
	mPipeOutputConnections.Reset();
	for( UKRPipeConnectionComponent* const Connection : TInlineComponentArray<UKRPipeConnectionComponent*>( this ) )
	{
		if( Connection->GetPipeConnectionType() == EPipeConnectionType::PCT_CONSUMER )
		{
			mPipeInputConnections.Add( Connection );
		}
		else if( Connection->GetPipeConnectionType() == EPipeConnectionType::PCT_PRODUCER )
		{
			mPipeOutputConnections.Add( Connection );
		}
		else
		{
			// Such a pipe connection is left out of both lists, so it adds no inventory slot.
			UE_LOG( LogFactory, Warning,
				TEXT( "%s::CreateInventory, PipeConnectionComponent without PRODUCER or CONSUMER type defined. Is that intentional? " ),
				*Connection->GetName() );
		}
	}
}

// Valid only once the output inventory has its size, since an empty inventory would give -1.
int32 AKRBuildableManufacturer::GetSpareOutputSlot() const { return mOutputInventory->GetSizeLinear() - 1; }

void AKRBuildableManufacturer::GetInputInventoryItems( TArray<FInventoryStack>& out_items ) const { MergeManufacturerStacks( *mInputInventory, out_items ); }

void AKRBuildableManufacturer::GetOutputInventoryItems( TArray<FInventoryStack>& out_items ) const { MergeManufacturerStacks( *mOutputInventory, out_items ); }

void AKRBuildableManufacturer::ClearInputInventoryItems() { mInputInventory->Empty(); }

void AKRBuildableManufacturer::ClearOutputInventoryItems()
{
	// Emptying the slots does not reach fluid that waits in the pipe connections, so their boxes
	// are flushed as well.
	mOutputInventory->Empty();
	for( UKRPipeConnectionComponent* const Output : mPipeOutputConnections )
	{
		IKRFluidIntegrantInterface* const Integrant = Cast<IKRFluidIntegrantInterface>( Output );
		if( FFluidBox* const Box = Integrant ? Integrant->GetFluidBox() : nullptr )
		{
			Box->Flush();
		}
	}
}

bool AKRBuildableManufacturer::MoveOrDropInputInventory( AKRCharacterPlayer* player )
{
	// False means that nothing was touched, because there is no player or no inventory to move the
	// items to.
	if( !player || !player->GetInventory() )
	{
		return false;
	}
	MoveOrDropInventory( mInputInventory, player );
	return true;
}

bool AKRBuildableManufacturer::MoveOrDropOutputInventory( AKRCharacterPlayer* player )
{
	if( !player || !player->GetInventory() )
	{
		return false;
	}
	MoveOrDropInventory( mOutputInventory, player );
	// Whatever the move left behind is deleted, including fluid in the output pipes. The input
	// counterpart has no such step.
	ClearOutputInventoryItems();
	return true;
}
