/*
 * Keeps the slots of an inventory, the rules of what each slot takes and how much, and the side
 * effects of a changed slot. The stacks, allowed kinds and slot sizes are parallel arrays with one
 * entry per slot, so a change of the slot count ends in ResizeSlotRules. Changed rules are marked
 * for replication one property at a time and then go through OnSlotRulesChanged. Changed contents
 * pass through OnItemsAdded or OnItemsRemoved, which tell the listeners and update the radiation,
 * while code that replaces whole stacks sends no item events and calls RefreshRadioactivity
 * itself. Loading a save repairs the stacks first and derives the flags and emitters from them
 * afterwards.
 */
#include "Inventory/KRInventoryComponent.h"

#include "Character/KRCharacterPlayer.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "HAL/PlatformAtomics.h"
#include "KRGameState.h"
#include "KRGameThread.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerState.h"
#include "Save/KRCustomVersions.h"
#include "UObject/StrongObjectPtr.h"
#include "World/KRRadioactivitySubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRInventoryComponent )

// The text has to follow the member when that is renamed, because the compiler does not compare
// the two.
const FName UKRInventoryComponent::mInventoryStacksPropertyName = TEXT( "mInventoryStacks" );

/** Items with less do not radiate. */
static constexpr float MinRadioactiveDecay = 0.0001f;

// A null class counts as not radioactive, so callers may pass the class of an empty slot. The
// limit itself does not radiate: the decay has to be greater than it.
static bool IsRadioactive( TSubclassOf<UKRItemDescriptor> itemClass )
{
	return itemClass && UKRItemDescriptor::GetRadioactiveDecay( itemClass ) > MinRadioactiveDecay;
}

/** Whether any slot has a rule: an allowed kind, or a size. */
template<class RuleType> static bool HasRule( const TArray<RuleType>& rules )
{
	return rules.ContainsByPredicate( []( const RuleType& rule ) { return rule ? true : false; } );
}

// This setter is meant for constructors; a component that already exists would have to use
// SetIsReplicated.
UKRInventoryComponent::UKRInventoryComponent() { SetIsReplicatedByDefault( true ); }

void UKRInventoryComponent::Serialize( FArchive& ar )
{
	// Registered before the properties are serialized, so that the archive knows the version by
	// the time nested types ask for it.
	ar.UsingCustomVersion( FTessellarisCustomVersion::GUID );
	Super::Serialize( ar );
}

void UKRInventoryComponent::PostLoad()
{
	Super::PostLoad();
	if( IsTemplate() )
	{
		// Listeners of a template would be those of every object that is made from it.
		ResizeInventoryDelegate.Clear();
		OnItemAddedDelegate.Clear();
		OnItemRemovedDelegate.Clear();
		OnSlotUpdatedDelegate.Clear();
	}
}

void UKRInventoryComponent::BeginPlay()
{
	Super::BeginPlay();
	// Slots that came from a save or an earlier resize stay as they are; the default size only
	// fills an inventory that has none. A negative default becomes 0, because SetNum does not take
	// negative numbers.
	if( mInventoryStacks.IsEmpty() )
	{
		mInventoryStacks.SetNum( FMath::Max( mDefaultInventorySize, 0 ) );
	}
	// Runs for loaded slots as well, since the rule arrays may be shorter or longer than the
	// stacks.
	ResizeSlotRules();
}

void UKRInventoryComponent::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	for( FInventoryStack& Stack : mInventoryStacks )
	{
		// The conversion comes before the validity check and before the old actor reference is
		// dropped, so that the state is taken over while the reference is still there.
		Stack.Item.Internal_ConvertLegacyItemState();
		Stack.Item.LegacyItemStateActor = nullptr;
		if( !Stack.Item.IsValid() )
		{
			Stack = FInventoryStack(); // a kind of item that is not there any more
		}
	}
	// An owner relies on the slots that it gives its inventory when it begins play. Only a wagon with a tank has fewer, and then removes the others itself.
	// The slots that Resize has added are saved with the others, so only a damaged save tells of more of them.
	mAdjustedSizeDiff = FMath::Clamp( mAdjustedSizeDiff, 0, mInventoryStacks.Num() );
	// The rule arrays must have their final length before HasRule looks at them, or a rule of a
	// slot that is gone would still set the flag.
	ResizeSlotRules();
	mHasAllowedItemDescriptors = HasRule( mAllowedItemDescriptors );
	mHasArbitrarySlotSizes = HasRule( mArbitrarySlotSizes );
	OnSlotRulesChanged();
	for( int32 Index = 0; Index < mInventoryStacks.Num(); ++Index )
	{
		if( mInventoryStacks[ Index ].HasItems() )
		{
			// Emitters are not taken from the save here but queued anew from the contents. Stacks
			// with an invalid item have been reset above and therefore add none.
			UpdateRadioactivity( Index, mInventoryStacks[ Index ].Item.ItemClass );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Size

void UKRInventoryComponent::SetDefaultSize( int32 newSize )
{
	if( newSize < 0 )
	{
		UE_LOG( LogInventory, Warning, TEXT( "SetDefaultSize failed cause invalid size (%i) passed, component '%s'" ), newSize, *GetName() );
		return;
	}
	mDefaultInventorySize = newSize;
	// Slots added by Resize come on top of the new default: with a default of 10 and a difference
	// of 2, 12 slots are wanted.
	const int32 NumWanted = FMath::Max( newSize + mAdjustedSizeDiff, 0 );
	// The inventory of a save may have more slots than its class gives it today. Those with items stay until the next load that finds them empty.
	int32 NumNeeded = mInventoryStacks.Num();
	// Only empty slots at the end are given up. With 15 slots, 12 wanted and items at index 13,
	// slot 14 goes, the loop stops at 13, and 14 slots remain, including the empty one at index
	// 12.
	while( NumNeeded > NumWanted && !mInventoryStacks[ NumNeeded - 1 ].HasItems() )
	{
		--NumNeeded;
	}
	UE_CLOG( NumNeeded > NumWanted, LogInventory, Log, TEXT( "%s keeps %d slots instead of %d, because there are items in the last ones" ), *GetPathName(),
		NumNeeded, NumWanted );
	// The larger number wins, so an inventory that is too short grows: 8 slots with 12 wanted skip
	// the loop and become 12.
	SetNumSlots( FMath::Max( NumNeeded, NumWanted ) );
}

// Unlike SetDefaultSize, this cuts off slots even when they hold items, and those items are lost.
// Callers that want to keep them must move them out first.
void UKRInventoryComponent::Resize( int32 newSize )
{
	if( newSize <= 0 )
	{
		UE_LOG( LogInventory, Warning, TEXT( "Resize failed cause invalid size (%i) passed, component '%s'" ), newSize, *GetName() );
		return;
	}
	const int32 OldSize = mInventoryStacks.Num();
	// The difference to the default is stored, not the size, so that a later SetDefaultSize keeps
	// it. With a default of 20, Resize( 25 ) stores 5, and a new default of 22 then leads to 27
	// slots.
	mAdjustedSizeDiff = newSize - mDefaultInventorySize;
	SetNumSlots( newSize );
	// A client that only hears of the number of slots would keep the rules of those that have gone and come back meanwhile.
	mPropertyReplicator.MarkPropertyDirty( TEXT( "mAllowedItemDescriptors" ) );
	mPropertyReplicator.MarkPropertyDirty( TEXT( "mArbitrarySlotSizes" ) );
	// Comes after the arrays have their new length, so listeners can already read the new slots.
	ResizeInventoryDelegate.Broadcast( OldSize, newSize );
	MarkInventoryContentsDirty();
}

void UKRInventoryComponent::SetNumSlots( int32 numSlots )
{
	for( int32 Index = numSlots; Index < mInventoryStacks.Num(); ++Index )
	{
		// The class is read before the slot is emptied, because RefreshRadioactivity needs it to
		// know whether there was an emitter. All this happens before the array shrinks, since the
		// refresh reads the stack at this index.
		const TSubclassOf<UKRItemDescriptor> Lost = mInventoryStacks[ Index ].Item.ItemClass;
		EmptySlot( Index );
		RefreshRadioactivity( Index, Lost );
	}
	mInventoryStacks.SetNum( numSlots );
	ResizeSlotRules();
}

void UKRInventoryComponent::ResizeSlotRules()
{
	// New entries mean that there is no rule: size 0 leaves the stack size to the item, and a null
	// class allows any kind. Entries of slots that remain keep their values.
	mArbitrarySlotSizes.SetNumZeroed( mInventoryStacks.Num() );
	mAllowedItemDescriptors.SetNum( mInventoryStacks.Num() );
}

// Clears the data only. Events and radiation are left to the caller, and idx has to be valid.
void UKRInventoryComponent::EmptySlot( int32 idx )
{
	mInventoryStacks[ idx ].Item = FInventoryItem::NullInventoryItem;
	mInventoryStacks[ idx ].NumItems = 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// What slots take

bool UKRInventoryComponent::IsItemAllowed( TSubclassOf<UKRItemDescriptor> itemClass, int32 idx ) const
{
	// The lock outranks every other rule. After it come the null check, the two filters, which
	// accept anything while they are unbound, and finally the rule of the slot.
	if( mIsLocked )
	{
		UE_LOG( LogInventory, Warning, TEXT( "Item not allowed because IsLocked was true, component '%s'" ), *GetName() );
		return false;
	}
	if( !itemClass )
	{
		return false;
	}
	if( mClassFilter.IsBound() && !mClassFilter.Execute( itemClass, idx ) )
	{
		return false;
	}
	if( mFormFilter.IsBound() && !mFormFilter.Execute( itemClass, idx ) )
	{
		return false;
	}
	if( !mAllowedItemDescriptors.IsValidIndex( idx ) )
	{
		// INDEX_NONE asks about the inventory as a whole, so only the lock and the filters decide.
		// Another index without a rule entry passes if it is a slot at all.
		return idx == INDEX_NONE || mInventoryStacks.IsValidIndex( idx );
	}
	const UClass* const Allowed = mAllowedItemDescriptors[ idx ];
	// The class must match exactly; a subclass of the allowed kind is refused.
	return !Allowed || Allowed == itemClass;
}

TSubclassOf<UKRItemDescriptor> UKRInventoryComponent::GetAllowedItemOnIndex( int32 idx ) const
{
	if( !mAllowedItemDescriptors.IsValidIndex( idx ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "GetAllowedItemOnIndex failed cause invalid index (%i) passed, component '%s'" ), idx, *GetName() );
		return nullptr;
	}
	return mAllowedItemDescriptors[ idx ];
}

void UKRInventoryComponent::SetAllowedItemOnIndex( int32 idx, TSubclassOf<UKRItemDescriptor> allowedItemClass )
{
	if( !mAllowedItemDescriptors.IsValidIndex( idx ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "SetAllowedItemOnIndex failed cause invalid index (%i) passed, component '%s'" ), idx, *GetName() );
		return;
	}
	// Null lifts the rule. Items that already lie in the slot stay there even if the new rule
	// would refuse them.
	mAllowedItemDescriptors[ idx ] = allowedItemClass;
	mPropertyReplicator.MarkPropertyDirty( TEXT( "mAllowedItemDescriptors" ) );
	// All slots are searched again, because lifting one rule may leave others: with rules in slots
	// 1 and 3, clearing slot 1 keeps the flag set.
	mHasAllowedItemDescriptors = HasRule( mAllowedItemDescriptors );
	OnSlotRulesChanged();
	OnSlotUpdatedDelegate.Broadcast( idx );
}

void UKRInventoryComponent::AddArbitrarySlotSize( int32 index, int32 arbitrarySlotSize )
{
	if( !mArbitrarySlotSizes.IsValidIndex( index ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "AddArbitrarySlotSize failed cause invalid index (%i) in component '%s'" ), index, *GetName() );
		return;
	}
	if( arbitrarySlotSize < 0 )
	{
		UE_LOG( LogInventory, Warning, TEXT( "AddArbitrarySlotSize failed cause invalid invalid slot size %d in slot (%i) in component '%s'" ),
			arbitrarySlotSize, index, *GetName() );
		return;
	}
	mArbitrarySlotSizes[ index ] = arbitrarySlotSize;
	mPropertyReplicator.MarkPropertyDirty( TEXT( "mArbitrarySlotSizes" ) );
	mHasArbitrarySlotSizes = true;
	OnSlotRulesChanged();
}

void UKRInventoryComponent::RemoveArbitrarySlotSize( int32 index )
{
	if( !mArbitrarySlotSizes.IsValidIndex( index ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "RemoveArbitrarySlotSize failed cause invalid index (%i) in component '%s'" ), index, *GetName() );
		return;
	}
	mArbitrarySlotSizes[ index ] = 0;
	mPropertyReplicator.MarkPropertyDirty( TEXT( "mArbitrarySlotSizes" ) );
	// Another slot may still have a size of its own, so the flag is derived from the whole array
	// and not just cleared.
	mHasArbitrarySlotSizes = HasRule( mArbitrarySlotSizes );
	OnSlotRulesChanged();
}

void UKRInventoryComponent::OnSlotRulesChanged()
{
	// The mHad flags are only ever raised here, so they still tell of a rule after the last one
	// has been lifted. The cache is dropped after that, so that relevance is worked out from the
	// new flags.
	mHadAllowedItemDescriptors |= mHasAllowedItemDescriptors;
	mHadArbitrarySlotSizes |= mHasArbitrarySlotSizes;
	mPropertyReplicator.InvalidateRelevantPropertiesCache();
}

int32 UKRInventoryComponent::GetSlotSize( int32 index, TSubclassOf<UKRItemDescriptor> itemDesc ) const
{
	if( !mInventoryStacks.IsValidIndex( index ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "GetSlotSize failed cause invalid index (%i) in component '%s'" ), index, *GetName() );
		return 0;
	}
	// A size of the slot's own beats the stack size of any item, whether smaller or larger. With
	// 50 set here and items that stack to 100, the answer is 50; with 0 it is 100.
	if( mArbitrarySlotSizes.IsValidIndex( index ) && mArbitrarySlotSizes[ index ] != 0 )
	{
		return mArbitrarySlotSizes[ index ];
	}
	// The class that is passed comes before the item in the slot, so a caller can ask about an
	// item that is not there yet.
	if( itemDesc )
	{
		return UKRItemDescriptor::GetStackSize( itemDesc );
	}
	if( mInventoryStacks[ index ].Item.IsValid() )
	{
		return UKRItemDescriptor::GetStackSize( mInventoryStacks[ index ].Item.ItemClass );
	}
	UE_LOG( LogInventory, Warning, TEXT( "Can't find a slot size! No arbitrary, no item in the slot and no itemDescriptor passed for %s!" ), *GetName() );
	return 0;
}

// Finds the same sizes as GetSlotSize, but keeps the stack size in the item to spare the lookup.
// The item must not be null unless the slot has a size of its own, and itemClass should be the
// item's class, because a cached number is returned without looking at it.
int32 UKRInventoryComponent::GetSlotSizeForItem( int32 index, TSubclassOf<UKRItemDescriptor> itemClass, const FInventoryItem* item ) const
{
	if( !mInventoryStacks.IsValidIndex( index ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "GetSlotSizeForItem failed cause invalid index (%i) in component '%s'" ), index, *GetName() );
		return 0;
	}
	if( mArbitrarySlotSizes.IsValidIndex( index ) && mArbitrarySlotSizes[ index ] != 0 )
	{
		return mArbitrarySlotSizes[ index ];
	}
	// Several threads may ask at once: all find the same number.
	int32 StackSize = FPlatformAtomics::AtomicRead_Relaxed( &item->CachedStackSize );
	// Both 0 and INDEX_NONE mean that nothing is cached yet. If there is no class either, that
	// value is returned unchanged, so callers may get a number that is not positive.
	if( StackSize == 0 || StackSize == INDEX_NONE )
	{
		const TSubclassOf<UKRItemDescriptor> Class = itemClass ? itemClass : mInventoryStacks[ index ].Item.ItemClass;
		if( Class )
		{
			StackSize = UKRItemDescriptor::GetStackSize( Class );
			FPlatformAtomics::AtomicStore_Relaxed( &item->CachedStackSize, StackSize );
		}
	}
	return StackSize;
}

// ---------------------------------------------------------------------------------------------------------------------
// Events

/** Posts the broadcast of an added or removed item, and of the update of its slot, to the game thread. */
template<class EventType>
static void PostItemEvent(
	UKRInventoryComponent* inventory, EventType UKRInventoryComponent::* event, int32 idx, int32 num, UClass* itemClass, UKRInventoryComponent* otherInventory )
{
	// Decided when the slot changes, not when the task runs: a listener that binds in between does
	// not cause a task to be posted.
	if( !( inventory->*event ).IsBound() && !inventory->OnSlotUpdatedDelegate.IsBound() )
	{
		return;
	}
	// The task keeps the class alive, because the slot may hold no item of it any more when the task runs.
	KRGameThread::Post( inventory,
		[ Other = TWeakObjectPtr<UKRInventoryComponent>( otherInventory ), event, idx, num, ItemClass = TStrongObjectPtr<UClass>( itemClass ) ](
			UKRInventoryComponent& self )
		{
			( self.*event ).Broadcast( ItemClass.Get(), num, Other.Get() );
			self.OnSlotUpdatedDelegate.Broadcast( idx );
		} );
}

void UKRInventoryComponent::OnItemsAdded( int32 idx, int32 num, UKRInventoryComponent* sourceInventory )
{
	// The slot must already hold the new items, because the class is read from it.
	const TSubclassOf<UKRItemDescriptor> ItemClass = mInventoryStacks[ idx ].Item.ItemClass;
	check( ItemClass );
	if( !mSuppressItemAddedEvents )
	{
		PostItemEvent( this, &UKRInventoryComponent::OnItemAddedDelegate, idx, num, ItemClass, sourceInventory );
	}
	// Native listeners are called at once on the calling thread, and also while the events above
	// are suppressed.
	OnItemAddedNativeDelegate.Broadcast( ItemClass, num, sourceInventory );
	UpdateRadioactivity( idx, ItemClass );
	MarkInventoryContentsDirty();
}

void UKRInventoryComponent::OnItemsRemoved( int32 idx, int32 num, const FInventoryItem& item, UKRInventoryComponent* targetInventory )
{
	// The class comes from the item that was passed, since the slot may be empty by now.
	const TSubclassOf<UKRItemDescriptor> ItemClass = item.ItemClass;
	check( ItemClass );
	if( !mSuppressItemRemovedEvents )
	{
		PostItemEvent( this, &UKRInventoryComponent::OnItemRemovedDelegate, idx, num, ItemClass, targetInventory );
	}
	OnItemRemovedNativeDelegate.Broadcast( ItemClass, num, targetInventory );
	UpdateRadioactivity( idx, ItemClass );
	MarkInventoryContentsDirty();
}

void UKRInventoryComponent::CallWaitingInputs()
{
	if( !mHasWaitingInputs.load( std::memory_order_relaxed ) )
	{
		return;
	}
	// Cleared before the calls, so that an input that has to wait again during them can raise the
	// flag without having it wiped afterwards.
	mHasWaitingInputs.store( false, std::memory_order_relaxed );
	for( const UKRFactoryConnectionComponent* const Port : TInlineComponentArray<UKRFactoryConnectionComponent*>( GetOwner() ) )
	{
		// An owner can have several inventories; ports that belong to another one are passed over.
		if( Port->GetInventory() == this )
		{
			Port->Factory_CallLinkedInput();
		}
	}
}

void UKRInventoryComponent::UpdateRadioactivity( int32 idx, TSubclassOf<UKRItemDescriptor> itemClass ) const
{
	if( !IsRadioactive( itemClass ) )
	{
		return;
	}
	AKRRadioactivitySubsystem* const Subsystem = AKRRadioactivitySubsystem::Get( GetWorld() );
	if( !Subsystem )
	{
		return;
	}
	UObject* const Source = const_cast<UKRInventoryComponent*>( this );
	// The slot must have its new contents by now. If 3 of 5 radioactive items are left, the
	// emitter is set again with 3; if none are left, it is removed. The component and the slot
	// index together identify the emitter.
	if( mInventoryStacks.IsValidIndex( idx ) && mInventoryStacks[ idx ].HasItems() )
	{
		Subsystem->QueueSetEmitter(
			Source, GetOwner() ? GetOwner()->GetRootComponent() : nullptr, FVector::ZeroVector, itemClass, mInventoryStacks[ idx ].NumItems, idx );
	}
	else
	{
		Subsystem->QueueRemoveEmitter( Source, idx );
	}
}

// For slots whose contents were replaced as a whole, where the old and the new class may differ.
// If a radioactive item gives way to a harmless one, UpdateRadioactivity would return early for
// the new class and set the emitter again for the old one, so the removal is queued here.
void UKRInventoryComponent::RefreshRadioactivity( int32 idx, TSubclassOf<UKRItemDescriptor> oldItemClass ) const
{
	const FInventoryStack& Stack = mInventoryStacks[ idx ];
	if( Stack.HasItems() && IsRadioactive( Stack.Item.ItemClass ) )
	{
		UpdateRadioactivity( idx, Stack.Item.ItemClass );
	}
	else if( IsRadioactive( oldItemClass ) )
	{
		if( AKRRadioactivitySubsystem* const Subsystem = AKRRadioactivitySubsystem::Get( GetWorld() ) )
		{
			Subsystem->QueueRemoveEmitter( const_cast<UKRInventoryComponent*>( this ), idx );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The owner

bool UKRInventoryComponent::HasAuthority() const
{
	if( !GetOwner() )
	{
		UE_LOG( LogInventory, Warning, TEXT( "%s::HasAuthority failed cause no owner found." ), *GetName() );
		return false;
	}
	return GetOwner()->HasAuthority();
}

AKRPlayerState* UKRInventoryComponent::GetOwningPlayerState() const
{
	// Looks at the outer object, not at the owning actor. An inventory that was not created inside
	// a player character has no player state.
	const AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( GetOuter() );
	return Character ? Character->GetPlayerState<AKRPlayerState>() : nullptr;
}

bool UKRInventoryComponent::GetNoBuildCost() const
{
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	// The cheat for the whole game comes first; the rule of the single player counts only where
	// there is a player state.
	if( GameState && GameState->GetCheatNoCost() )
	{
		return true;
	}
	const AKRPlayerState* const PlayerState = GetOwningPlayerState();
	return PlayerState && PlayerState->GetPlayerRules().NoBuildCost;
}

void UKRInventoryComponent::CopyFromOtherComponent( UKRInventoryComponent* other )
{
	if( !::IsValid( other ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "CopyFromOtherComponent failed cause other inventory was null, component '%s'" ), *GetName() );
		return;
	}
	// Copying onto itself would lose everything, because the stacks are moved away below before
	// they are read from the other inventory.
	if( other == this )
	{
		return;
	}

	mAdjustedSizeDiff = other->mAdjustedSizeDiff;
	// The old stacks are kept until the end, since their classes tell which emitters have to go.
	const TArray<FInventoryStack> OldStacks = MoveTemp( mInventoryStacks );
	mInventoryStacks = other->mInventoryStacks;
	mArbitrarySlotSizes = other->mArbitrarySlotSizes;
	mAllowedItemDescriptors = other->mAllowedItemDescriptors;
	mCanBeRearrange = other->mCanBeRearrange;
	mHasAllowedItemDescriptors = other->mHasAllowedItemDescriptors;
	mHasArbitrarySlotSizes = other->mHasArbitrarySlotSizes;

	mClassFilter = other->mClassFilter;
	mFormFilter = other->mFormFilter;
	// Replaces the listeners instead of adding to them: whoever was bound to this inventory before
	// is no longer called.
	ResizeInventoryDelegate = other->ResizeInventoryDelegate;
	OnItemAddedDelegate = other->OnItemAddedDelegate;
	OnItemRemovedDelegate = other->OnItemRemovedDelegate;
	OnSlotUpdatedDelegate = other->OnSlotUpdatedDelegate;
	OnItemAddedNativeDelegate = other->OnItemAddedNativeDelegate;
	OnItemRemovedNativeDelegate = other->OnItemRemovedNativeDelegate;

	mPropertyReplicator.MarkPropertyDirty( TEXT( "mArbitrarySlotSizes" ) );
	mPropertyReplicator.MarkPropertyDirty( TEXT( "mAllowedItemDescriptors" ) );
	mPropertyReplicator.MarkPropertyDirty( TEXT( "mCanBeRearrange" ) );
	OnSlotRulesChanged();

	for( int32 Index = 0; Index < mInventoryStacks.Num(); ++Index )
	{
		RefreshRadioactivity( Index, OldStacks.IsValidIndex( Index ) ? OldStacks[ Index ].Item.ItemClass : nullptr );
	}
	CallWaitingInputs();
}

void UKRInventoryComponent::CopyInTheseItemStacks( const TArray<FInventoryStack>& stacks )
{
	// Too few stacks are refused before anything changes; surplus ones are ignored. With 10 slots,
	// 8 stacks do nothing, and of 12 the first 10 are used. Neither filters nor slot rules are
	// checked.
	if( stacks.Num() < mInventoryStacks.Num() )
	{
		UE_LOG( LogInventory, Warning, TEXT( "CopyInTheseItemStacks failed cause there are only %i stacks for %i slots, component '%s'" ), stacks.Num(),
			mInventoryStacks.Num(), *GetName() );
		return;
	}
	for( int32 Index = 0; Index < mInventoryStacks.Num(); ++Index )
	{
		const TSubclassOf<UKRItemDescriptor> OldClass = mInventoryStacks[ Index ].Item.ItemClass;
		mInventoryStacks[ Index ] = stacks[ Index ];
		RefreshRadioactivity( Index, OldClass );
	}
	CallWaitingInputs();
}

void UKRInventoryComponent::SetCanBeRearranged( bool canBeRearranged )
{
	mCanBeRearrange = canBeRearranged;
	mPropertyReplicator.MarkPropertyDirty( TEXT( "mCanBeRearrange" ) );
}
