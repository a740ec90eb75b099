/*
 * Keeps a store of item counts that is shared through the game state, changed on the server and
 * replicated to clients. Uploads move one item at a time out of an inventory slot until the class
 * reaches its limit, which is the stack size times a factor from the unlock subsystem. Removals
 * take as much as is there. Both announce the new amount, and a flag for each class makes sure
 * that reaching or leaving the limit is broadcast once.
 */
#include "Inventory/KRCentralStorageSubsystem.h"

#include "Buildables/KRCentralStorageContainer.h"
#include "DisplayDebugHelpers.h"
#include "Engine/Canvas.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRStackOrder.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRUnlockSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCentralStorageSubsystem )

AKRCentralStorageSubsystem* AKRCentralStorageSubsystem::Get( UWorld* world )
{
	return AKRGameState::FindSubsystem( world, &AKRGameState::mCentralStorageSubsystem );
}

AKRCentralStorageSubsystem* AKRCentralStorageSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mCentralStorageSubsystem );
}

void AKRCentralStorageSubsystem::BeginPlay()
{
	Super::BeginPlay();
	// Only the server follows the unlocks; clients receive mItemStackLimit by replication.
	AKRUnlockSubsystem* const Unlocks = HasAuthority() ? AKRUnlockSubsystem::Get( GetWorld() ) : nullptr;
	if( Unlocks )
	{
		Unlocks->mOnCentralStorageItemStackLimitUnlocked.AddUniqueDynamic( this, &AKRCentralStorageSubsystem::UpdateItemStackLimit );
		// Called directly as well, because unlocks made before the binding are not announced
		// again.
		UpdateItemStackLimit();
	}
}

void AKRCentralStorageSubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRCentralStorageSubsystem, mStoredItems );
	DOREPLIFETIME( AKRCentralStorageSubsystem, mItemStackLimit );
}

void AKRCentralStorageSubsystem::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// An entry loses its class if the item no longer exists. FindEntry never matches a null class,
	// so such an entry could not be reached any more.
	const int32 NumRemoved = mStoredItems.RemoveAll( []( const FItemAmount& entry ) { return !entry.ItemClass; } );
	UE_CLOG( NumRemoved > 0, LogSave, Warning, TEXT( "Warning, found %i nullpointers in mStoredItems during load" ), NumRemoved );
}

void AKRCentralStorageSubsystem::AddCentralStorage( AKRCentralStorageContainer* container )
{
	if( container )
	{
		mCentralStorages.AddUnique( container );
		// Sent even if the container was already listed, so listeners should read the list afresh
		// rather than count the calls.
		CentralStorageAddedOrRemoved.Broadcast();
	}
}

void AKRCentralStorageSubsystem::RemoveCentralStorage( AKRCentralStorageContainer* container )
{
	mCentralStorages.Remove( container );
	CentralStorageAddedOrRemoved.Broadcast();
}

int32 AKRCentralStorageSubsystem::FindEntry( TSubclassOf<UKRItemDescriptor> itemClass ) const
{
	const UClass* const ItemClass = itemClass;
	if( !ItemClass )
	{
		return INDEX_NONE;
	}
	// Compares the exact class; a subclass has an entry of its own.
	return mStoredItems.IndexOfByPredicate( [ ItemClass ]( const FItemAmount& entry ) { return entry.ItemClass.Get() == ItemClass; } );
}

// Moves a single item from the slot to the store and returns whether it did. It needs authority
// over both this actor and the inventory.
bool AKRCentralStorageSubsystem::UploadItemFromInventoryToCentralStorage(
	UKRInventoryComponent* inventory, int32 index, TSubclassOf<UKRItemDescriptor> itemClass )
{
	if( !HasAuthority() || !IsValid( inventory ) || !inventory->HasAuthority() || !inventory->IsValidIndex( index ) )
	{
		return false;
	}
	const FInventoryStack& Slot = inventory->GetStackFromIndex( index );
	// The slot may have changed since the caller chose it, so its content is checked against the
	// expected class.
	if( !Slot.HasItems() || !Slot.Item.IsOf( itemClass ) )
	{
		return false;
	}
	// The refused upload is what reports the limit, not the one that fills the last place. With a
	// limit of 500, the upload from 499 to 500 passes without a report and the next one sets the
	// flag.
	if( !CanUploadItemsToCentralStorage( itemClass ) )
	{
		OnCentralStorageItemLimitReachedUpdated( itemClass, true );
		return false;
	}

	const int32 Entry = FindEntry( itemClass );
	const bool IsNewClass = Entry == INDEX_NONE;
	// A new class starts at 0 and becomes 1. The amount is copied because listeners of the
	// broadcast may change the array.
	const int32 NewAmount = ++( IsNewClass ? mStoredItems.Emplace_GetRef( itemClass, 0 ) : mStoredItems[ Entry ] ).Amount;

	// The item leaves its slot before the broadcasts, so that no listener can take it a second time.
	inventory->RemoveFromIndex( index, 1 );
	mOnCentralStorageItemAmountUpdatedDelegate.Broadcast( itemClass, NewAmount );
	if( IsNewClass )
	{
		// Entries emptied later stay in the array with amount 0, so a class that runs out and
		// returns is not announced as new.
		Client_NewItemAddedToCentralStorage( itemClass );
	}
	return true;
}

bool AKRCentralStorageSubsystem::CanUploadItemsToCentralStorage( TSubclassOf<UKRItemDescriptor> inClass ) const
{
	const int32 Entry = FindEntry( inClass );
	return Entry == INDEX_NONE || mStoredItems[ Entry ].Amount < GetCentralStorageItemLimit( inClass );
}

// Returns how many items were really taken, which may be fewer than asked for: with 30 stored and
// 50 requested, it removes and returns 30.
int32 AKRCentralStorageSubsystem::TryRemoveItemsFromCentralStorage( TSubclassOf<UKRItemDescriptor> itemClass, int32 amount )
{
	const int32 Entry = FindEntry( itemClass );
	if( !HasAuthority() || amount < 1 || Entry == INDEX_NONE )
	{
		return 0;
	}

	// A negative stored amount is treated as 0, so the count removed cannot be negative.
	const int32 OldAmount = FMath::Max( mStoredItems[ Entry ].Amount, 0 );
	const int32 NumRemoved = FMath::Min( OldAmount, amount );
	mStoredItems[ Entry ].Amount = OldAmount - NumRemoved;
	mOnCentralStorageItemAmountUpdatedDelegate.Broadcast( itemClass, OldAmount - NumRemoved );

	// Tests the amount before the removal, so the flag is cleared just when the class leaves its
	// limit. With a limit of 500, going from 500 to 490 clears it, and going from 490 to 480 does
	// not call this.
	if( NumRemoved > 0 && OldAmount >= GetCentralStorageItemLimit( itemClass ) )
	{
		OnCentralStorageItemLimitReachedUpdated( itemClass, false );
	}
	return NumRemoved;
}

int32 AKRCentralStorageSubsystem::GetNumItemsFromCentralStorage( TSubclassOf<UKRItemDescriptor> itemClass ) const
{
	const int32 Entry = FindEntry( itemClass );
	return Entry == INDEX_NONE ? 0 : mStoredItems[ Entry ].Amount;
}

// Turns the entries into stacks because FKRStackOrder sorts those, then rebuilds the array from
// class and count. Entry indices found earlier are invalid afterwards.
void AKRCentralStorageSubsystem::SortItemsInStorage()
{
	TArray<FInventoryStack> Stacks;
	Stacks.Reserve( mStoredItems.Num() );
	for( const FItemAmount& Entry : mStoredItems )
	{
		Stacks.Emplace( Entry.Amount, Entry.ItemClass );
	}
	FKRStackOrder::Sort( Stacks );

	mStoredItems.Reset();
	for( const FInventoryStack& Stack : Stacks )
	{
		mStoredItems.Emplace( Stack.Item.ItemClass, Stack.NumItems );
	}
}

int32 AKRCentralStorageSubsystem::GetCentralStorageItemLimit( TSubclassOf<UKRItemDescriptor> inClass ) const
{
	// Multiplied in 64 bits, as the product can exceed int32. A stack size of 500 and a factor of
	// 5000000 give 2500000000, which is clamped to 2147483647; a negative product becomes 0.
	const int64 Limit = int64( UKRItemDescriptor::GetStackSize( inClass ) ) * mItemStackLimit;
	return int32( FMath::Clamp<int64>( Limit, 0, MAX_int32 ) );
}

float AKRCentralStorageSubsystem::GetCentralStorageTimeToUpload() const
{
	const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() );
	return Unlocks ? Unlocks->GetCentralStorageTimeToUpload() : 0.f;
}

void AKRCentralStorageSubsystem::UpdateItemStackLimit()
{
	if( const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() ) )
	{
		// Without an unlock subsystem the last known limit stays in force.
		mItemStackLimit = Unlocks->GetCentralStorageItemStackLimit();
	}
}

void AKRCentralStorageSubsystem::OnCentralStorageItemLimitReachedUpdated( TSubclassOf<UKRItemDescriptor> itemClass, bool reached )
{
	if( !itemClass )
	{
		return;
	}
	// A class seen for the first time starts as false, so a first report of false broadcasts
	// nothing.
	bool& IsReached = mIsItemLimitReached.FindOrAdd( itemClass );
	if( IsReached != reached )
	{
		// Stored before the broadcast, and the reference is not used after it: a listener that
		// reports another class may make the map move its elements.
		IsReached = reached;
		mOnCentralStorageItemLimitReachedUpdated.Broadcast( itemClass, reached );
	}
}

void AKRCentralStorageSubsystem::Client_NewItemAddedToCentralStorage_Implementation( TSubclassOf<UKRItemDescriptor> inClass )
{
	mOnCentralStorageNewItemAddedDelegate.Broadcast( inClass );
}

// Replication does not tell which entries changed, so a null class with amount 0 means that the
// store as a whole should be read again.
void AKRCentralStorageSubsystem::OnRep_StorageUpdated() { mOnCentralStorageItemAmountUpdatedDelegate.Broadcast( nullptr, 0 ); }

void AKRCentralStorageSubsystem::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& lineHeight, float& linePosition )
{
	if( !debugDisplay.IsDisplayOn( TEXT( "CentralStorage" ) ) )
	{
		return;
	}
	FDisplayDebugManager& Display = canvas->DisplayDebugManager;
	Display.SetDrawColor( FColor::White );

	Display.DrawString( GetName() );
	if( const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() ) )
	{
		// Shows the unlock subsystem's value, which can differ from the replicated
		// mItemStackLimit.
		Display.DrawString( FString::Printf( TEXT( "Item stack limit %d" ), Unlocks->GetCentralStorageItemStackLimit() ) );
		Display.DrawString( FString::Printf( TEXT( "Time to upload %f" ), Unlocks->GetCentralStorageTimeToUpload() ) );
		Display.DrawString( FString::Printf( TEXT( "Upload slots %d" ), Unlocks->GetCentralStorageNumUploadSlots() ) );
	}
	Display.DrawString( TEXT( "Stored Items" ) );
	for( const FItemAmount& Entry : mStoredItems )
	{
		Display.DrawString( FString::Printf( TEXT( "%s: %d" ), *UKRItemDescriptor::GetItemName( Entry.ItemClass ).ToString(), Entry.Amount ) );
	}
}
