/*
 * Ties the items of an equipment inventory to the actors that represent them and decides which one
 * the character uses. Each slot with an equipment item has its actor at the same index of
 * mSlottedInEquipments; the server spawns and destroys these actors, and clients learn of them
 * through replication. One slot can be active, with its actor in mEquipmentInSlot, and an override
 * such as the build gun can be shown in its place without changing the active slot. The order
 * matters throughout: an actor is spawned before its slot becomes active, and the slot is
 * deactivated before its actor is destroyed.
 */
#include "Inventory/KRInventoryComponentEquipment.h"

#include "Character/KREmptyHands.h"
#include "Character/KRCharacterPlayer.h"
#include "Equipment/KREquipment.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Resources/KREquipmentDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRInventoryComponentEquipment )

// Null is accepted and gives false, so the class of an empty slot can be passed.
static bool IsEquipmentItemClass( const UClass* itemClass ) { return itemClass && itemClass->IsChildOf( UKREquipmentDescriptor::StaticClass() ); }

/** Returns the actor class of an equipment item, and null for any other class. */
static TSubclassOf<AKREquipment> FindEquipmentClass( UClass* itemClass )
{
	return IsEquipmentItemClass( itemClass ) ? UKREquipmentDescriptor::GetEquipmentClass( itemClass ) : nullptr;
}

// The filter is asked by IsItemAllowed of the base class, which is how items that are no equipment
// are kept out.
UKRInventoryComponentEquipment::UKRInventoryComponentEquipment() { mClassFilter.BindUObject( this, &UKRInventoryComponentEquipment::FilterEquipmentClasses ); }

void UKRInventoryComponentEquipment::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRInventoryComponentEquipment, mSlottedInEquipments );
	DOREPLIFETIME( UKRInventoryComponentEquipment, mEquipmentInventorySlot );
	DOREPLIFETIME( UKRInventoryComponentEquipment, mEquipmentInSlot );
	DOREPLIFETIME( UKRInventoryComponentEquipment, mActiveEquipmentIndex );
	// The owner is not sent the override, so a value from the server cannot overwrite the one that
	// its own call of SetOverrideEquipment has set.
	DOREPLIFETIME_CONDITION( UKRInventoryComponentEquipment, mOverrideEquipmentInSlot, COND_SkipOwner );
}

void UKRInventoryComponentEquipment::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// Asked before the slots are repaired, because deactivating a slot below clears
	// mEquipmentInSlot.
	const bool HadActiveEquipment = IsValid( mEquipmentInSlot );
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	// Gives the list one entry per slot, so that the loop below reaches every slot, including
	// those the save had no entry for.
	AdjustSlottedInEquipmentsSize();

	AKRCharacterPlayer* const Character = GetOwningCharacter();
	for( int32 Index = 0; Index < mSlottedInEquipments.Num(); ++Index )
	{
		AKREquipment* const Equipment = mSlottedInEquipments[ Index ];
		if( !HasValidItemAt( Index ) )
		{
			// The item's class is gone, so its equipment has to go, too.
			if( Index == mActiveEquipmentIndex )
			{
				SetActiveIndex( INDEX_NONE );
			}
			AttemptRemoveEquipmentFromSlot( Index );
		}
		else if( !IsValid( Equipment ) )
		{
			// The item was saved but has no valid actor, so a new one is made from the item and
			// its state.
			AttemptSpawnEquipmentForSlot( Index );
		}
		else if( Character && Equipment->GetOwner() != Character )
		{
			Equipment->SetOwner( Character );
		}
	}

	if( !IsValid( mEquipmentInSlot ) )
	{
		// The active slot's actor takes the place of one that became invalid, but only if there
		// was one at the start. Otherwise the pointer is set to null, so that no invalid actor is
		// kept.
		const bool CanReplace = HadActiveEquipment && mSlottedInEquipments.IsValidIndex( mActiveEquipmentIndex );
		mEquipmentInSlot = CanReplace ? mSlottedInEquipments[ mActiveEquipmentIndex ].Get() : nullptr;
	}
}

AKRCharacterPlayer* UKRInventoryComponentEquipment::GetOwningCharacter() const { return GetOwner<AKRCharacterPlayer>(); }

bool UKRInventoryComponentEquipment::FilterEquipmentClasses( TSubclassOf<UObject> object, int32 idx ) const
{
	const TSubclassOf<AKREquipment> EquipmentClass = FindEquipmentClass( object );
	// The kind of slot is read from the class default object, because no actor exists yet when an
	// item is tested. The index plays no part: all slots of this inventory take the same kind.
	return EquipmentClass && EquipmentClass.GetDefaultObject()->mEquipmentSlot == mEquipmentInventorySlot;
}

TArray<int32> UKRInventoryComponentEquipment::GetStackIndexesToTopUp( TSubclassOf<UKRItemDescriptor> itemClass ) const
{
	constexpr int32 MaxStacks = 10;
	// A null class gives an empty list without a search.
	return itemClass ? GetRelevantStackIndexes( { itemClass }, MaxStacks, true ) : TArray<int32>();
}

bool UKRInventoryComponentEquipment::ContainsItemTypeAndHasEnoughSpaceForItem( FInventoryItem item ) const
{
	// One stack with room is enough. With a slot size of 50, a stack of 49 counts and one of 50
	// does not.
	return GetStackIndexesToTopUp( item.ItemClass )
		.ContainsByPredicate( [ & ]( int32 index ) { return GetStackFromIndex( index ).NumItems < GetSlotSize( index, item.ItemClass ); } );
}

// ---------------------------------------------------------------------------------------------------------------------
// The slotted-in equipment

AKREquipment* UKRInventoryComponentEquipment::GetStackEquipmentActorAtIdx( int32 index ) const
{
	if( !IsValidIndex( index ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "GetStackEquipmentActorAtIdx failed cause invalid index (%i) passed, component '%s'" ), index, *GetFullName() );
		return nullptr;
	}
	// The list is only fitted to the slots by AdjustSlottedInEquipmentsSize, so a valid slot may
	// have no entry yet. That is no error and gives null without a warning.
	return mSlottedInEquipments.IsValidIndex( index ) ? mSlottedInEquipments[ index ].Get() : nullptr;
}

int32 UKRInventoryComponentEquipment::FindSlotForSlottedInEquipment( const AKREquipment* equipment ) const
{
	// Without the null check, a search for null would find the first slot that has no equipment.
	return equipment ? mSlottedInEquipments.IndexOfByPredicate( [ equipment ]( const AKREquipment* entry ) { return entry == equipment; } ) : INDEX_NONE;
}

// Destroys the actors of slots that no longer exist before the list is cut, since afterwards
// nothing here would refer to them. Slots that were added get an empty entry.
void UKRInventoryComponentEquipment::AdjustSlottedInEquipmentsSize()
{
	for( int32 Index = GetSizeLinear(); Index < mSlottedInEquipments.Num(); ++Index )
	{
		// The character must not go on holding an actor that is destroyed.
		if( Index == mActiveEquipmentIndex )
		{
			SetActiveIndex( INDEX_NONE );
		}
		AttemptRemoveEquipmentFromSlot( Index );
	}
	mSlottedInEquipments.SetNum( GetSizeLinear() );
}

// Returns true only if a new actor was made. A slot that already has a valid one is left alone, so
// adding more items to a stack does not spawn a second actor.
bool UKRInventoryComponentEquipment::AttemptSpawnEquipmentForSlot( int32 idx )
{
	if( !IsValidIndex( idx ) || !GetStackFromIndex( idx ).HasItems() || !IsEquipmentItemClass( GetStackFromIndex( idx ).Item.ItemClass ) )
	{
		return false;
	}
	const FInventoryItem Item = GetStackFromIndex( idx ).Item;
	const TSubclassOf<AKREquipment> EquipmentClass = FindEquipmentClass( Item.ItemClass );
	// Makes sure that the list has an entry for idx before it is read and written below.
	AdjustSlottedInEquipmentsSize();

	AKRCharacterPlayer* const Character = GetOwningCharacter();
	if( !Character || !EquipmentClass || IsValid( mSlottedInEquipments[ idx ] ) )
	{
		return false;
	}
	AKREquipment* const Equipment = Character->SpawnEquipment( EquipmentClass, Character );
	if( !ensureMsgf( Equipment, TEXT( "Failed to create KREquipment instance: '%s'" ), *EquipmentClass->GetName() ) )
	{
		return false;
	}

	// The entry and the saved state are in place before WasSlottedIn is called, so the equipment
	// can find its slot and starts with its own state instead of the defaults.
	mSlottedInEquipments[ idx ] = Equipment;
	if( Item.HasState() )
	{
		Equipment->LoadFromItemState( Item.ItemState );
	}
	Equipment->WasSlottedIn( Character );
	return true;
}

bool UKRInventoryComponentEquipment::AttemptRemoveEquipmentFromSlot( int32 idx )
{
	if( !mSlottedInEquipments.IsValidIndex( idx ) )
	{
		return false;
	}
	AKREquipment* const Equipment = mSlottedInEquipments[ idx ];
	// The entry is cleared first, even for an actor that is already invalid, so that code called
	// from here on no longer finds the actor through its slot. False therefore means that nothing
	// was destroyed, not that the list is unchanged.
	mSlottedInEquipments[ idx ] = nullptr;
	if( !IsValid( Equipment ) )
	{
		return false;
	}

	// Equipment of an inactive slot may be in use too. The character must not keep an actor that is destroyed, as its override or in its list.
	if( AKRCharacterPlayer* const Character = GetOwningCharacter() )
	{
		if( Equipment == mOverrideEquipmentInSlot )
		{
			Character->ClearOverrideEquipment( Equipment );
		}
		else if( Equipment->IsEquipped() )
		{
			Character->UnequipEquipment( Equipment );
		}
	}
	// The equipment is told while it still exists, after the character has let go of it.
	Equipment->WasRemovedFromSlot();
	Equipment->Destroy();
	return true;
}

void UKRInventoryComponentEquipment::OnItemsAdded( int32 idx, int32 num, UKRInventoryComponent* sourceInventory )
{
	Super::OnItemsAdded( idx, num, sourceInventory );
	if( HasAuthority() )
	{
		// Has to come before the slot is made active, because ActivateEquipment takes the actor
		// from the list and gives up if there is none.
		AttemptSpawnEquipmentForSlot( idx );
	}
	// The first item becomes active by itself. If slot 2 is filled while nothing is active, it is
	// chosen; an item that later goes into slot 3 does not take over.
	if( mActiveEquipmentIndex == INDEX_NONE && IsSomethingOnIndex( idx ) )
	{
		SetActiveIndex( idx );
	}
}

void UKRInventoryComponentEquipment::OnItemsRemoved( int32 idx, int32 num, const FInventoryItem& item, UKRInventoryComponent* targetInventory )
{
	Super::OnItemsRemoved( idx, num, item, targetInventory );
	// The actor stands for the whole stack, so it stays until the last item is gone: going from 5
	// items to 4 changes nothing here.
	if( !IsIndexEmpty( idx ) || !IsValidIndex( idx ) || !IsEquipmentItemClass( item.ItemClass ) )
	{
		return;
	}
	// Deactivating comes first, so that the character unequips an actor that still exists. The
	// removal below then destroys it.
	if( idx == mActiveEquipmentIndex )
	{
		SetActiveIndex( INDEX_NONE, item );
	}
	if( HasAuthority() )
	{
		AttemptRemoveEquipmentFromSlot( idx );
	}
}

void UKRInventoryComponentEquipment::OnSlotsReordered( const TArray<int32>& sources )
{
	Super::OnSlotsReordered( sources );
	AdjustSlottedInEquipmentsSize();

	// Every equipment, and with it the active slot, follows its item.
	const TArray<TObjectPtr<AKREquipment>> OldEquipments = mSlottedInEquipments;
	// The entry at a new index names the old one. With sources 2, 0, 1, slot 0 gets the equipment
	// of old slot 2. The list is read from a copy, because writing in place would overwrite
	// entries that are still needed. There must be as many sources as slots.
	for( int32 Index = 0; Index < sources.Num(); ++Index )
	{
		mSlottedInEquipments[ Index ] = OldEquipments[ sources[ Index ] ];
	}
	if( AKRCharacterPlayer* const Character = mEquipmentInventorySlot == EEquipmentSlot::ES_ARMS ? GetOwningCharacter() : nullptr )
	{
		Character->OnHandSlotsReordered( sources );
	}
	// Finds where the active slot went: with sources 2, 0, 1, active slot 2 becomes 0. INDEX_NONE
	// is not among the sources, so an inventory without an active slot stays that way.
	const int32 NewActiveIndex = sources.IndexOfByKey( mActiveEquipmentIndex );
	if( NewActiveIndex != mActiveEquipmentIndex )
	{
		// Set directly and not through SetActiveIndex, because the same actor stays in use and
		// must not be unequipped and equipped again.
		mActiveEquipmentIndex = NewActiveIndex;
		mOnActiveEquipmentChanged.Broadcast( mEquipmentInventorySlot );
	}
}

void UKRInventoryComponentEquipment::OnRep_SlottedInEquipments()
{
	// The longer length is used, so that equipment from slots that are gone is compared too. From
	// A, B to just B, A is told that it was removed, while B has only moved and hears nothing. The
	// last line then cuts the list to its real length.
	mPreviousSlottedInEquipments.SetNum( FMath::Max( mPreviousSlottedInEquipments.Num(), mSlottedInEquipments.Num() ) );
	// A copy, because the loop overwrites the previous entries while it still searches all of
	// them.
	const TArray<TWeakObjectPtr<AKREquipment>> OldEquipments = mPreviousSlottedInEquipments;
	for( int32 Index = 0; Index < OldEquipments.Num(); ++Index )
	{
		AKREquipment* const Old = OldEquipments[ Index ].Get();
		AKREquipment* const New = mSlottedInEquipments.IsValidIndex( Index ) ? mSlottedInEquipments[ Index ].Get() : nullptr;
		mPreviousSlottedInEquipments[ Index ] = New;

		// An equipment that was only sorted into another slot has neither left nor entered.
		if( Old && !mSlottedInEquipments.Contains( Old ) )
		{
			Old->WasRemovedFromSlot();
		}
		if( New && !OldEquipments.Contains( New ) )
		{
			New->WasSlottedIn( GetOwningCharacter() );
		}
	}
	mPreviousSlottedInEquipments.SetNum( mSlottedInEquipments.Num() );
}

// ---------------------------------------------------------------------------------------------------------------------
// The active slot

void UKRInventoryComponentEquipment::SetActiveIndex( int32 index, TOptional<FInventoryItem> item )
{
	const int32 OldIndex = mActiveEquipmentIndex;
	// A slot without a valid item cannot become active; the old one then stays. Only INDEX_NONE is
	// exempt and leaves nothing active.
	if( index == OldIndex || ( index != INDEX_NONE && !HasValidItemAt( index ) ) )
	{
		return;
	}

	if( OldIndex != INDEX_NONE )
	{
		RemoveActiveEquipment();
	}
	// Must stand between the two calls: RemoveActiveEquipment resets the index, and
	// ActivateEquipment reads it. On a client both calls return early, so only the index changes
	// and the listeners are told.
	mActiveEquipmentIndex = index;
	if( index != INDEX_NONE )
	{
		ActivateEquipment();
	}
	mOnActiveEquipmentChanged.Broadcast( mEquipmentInventorySlot );
}

void UKRInventoryComponentEquipment::CycleEquipment( int32 direction )
{
	const int32 NumSlots = GetSizeLinear();
	int32 Slot = mActiveEquipmentIndex;
	// Each slot is tried at most once, so the search ends even if no other slot has an item.
	// Without any slots the loop does not run, which also keeps the modulo from dividing by zero.
	for( int32 NumTried = 0; NumTried < NumSlots; ++NumTried )
	{
		// Added in 64 bits so that a large direction cannot overflow. With 4 slots, going on from
		// 3 gives 4 % 4 = 0, and going back from 0 gives -1 and thus slot 3. With nothing active
		// the count starts at -1, so a step forward begins at slot 0.
		const int64 Next = int64( Slot ) + direction;
		Slot = Next < 0 ? NumSlots - 1 : int32( Next % NumSlots );
		if( HasValidItemAt( Slot ) )
		{
			SetActiveIndex( Slot );
			return;
		}
	}
}

void UKRInventoryComponentEquipment::ActivateEquipment()
{
	AKRCharacterPlayer* const Character = HasAuthority() ? GetOwningCharacter() : nullptr;
	// Equipment that is still in the slot blocks the new one, so RemoveActiveEquipment has to run
	// before a switch.
	if( !Character || IsValid( mEquipmentInSlot ) || !mSlottedInEquipments.IsValidIndex( mActiveEquipmentIndex ) )
	{
		return;
	}
	AKREquipment* const Equipment = mSlottedInEquipments[ mActiveEquipmentIndex ];
	if( !Equipment )
	{
		UE_LOG( LogEquipment, Warning, TEXT( "%s::OnEquipmentAddedToSlot, slot %d does not have a slotted in equipment" ), *GetName(), mActiveEquipmentIndex );
		return;
	}

	// Recorded even while an override is shown. The character then equips nothing now, and
	// SetOverrideEquipment brings this actor out when the override ends.
	mEquipmentInSlot = Equipment;
	if( !mOverrideEquipmentInSlot )
	{
		Character->EquipEquipment( Equipment );
		if( mEquipmentInventorySlot == EEquipmentSlot::ES_ARMS )
		{
			Character->UpdateHandEquipment(); // A swimmer holds nothing.
		}
	}
}

void UKRInventoryComponentEquipment::RemoveActiveEquipment()
{
	AKRCharacterPlayer* const Character = HasAuthority() ? GetOwningCharacter() : nullptr;
	if( !Character || !mEquipmentInSlot )
	{
		return;
	}
	// Water and tubes empty the hands before the slot changes.
	if( !mOverrideEquipmentInSlot && mEquipmentInSlot->IsEquipped() )
	{
		Character->UnequipEquipment( mEquipmentInSlot );
	}
	mEquipmentInSlot = nullptr;
	mActiveEquipmentIndex = INDEX_NONE;
}

// Shows the given equipment instead of the active one; null ends the override. It does not ask for
// authority, so it can act on a client as well as on the server.
void UKRInventoryComponentEquipment::SetOverrideEquipment( AKREquipment* equipment )
{
	AKRCharacterPlayer* const Character = GetOwningCharacter();
	if( !IsValid( Character ) )
	{
		UE_LOG( LogEquipment, Error, TEXT( "%s::SetOverrideEquipment, inventory component must have an owning character." ), *GetName() );
		return;
	}
	if( equipment == mOverrideEquipmentInSlot )
	{
		// Two keys for the build gun can be pressed before the server has answered the first one.
		UE_LOG( LogEquipment, Log, TEXT( "%s::SetOverrideEquipment, called twice with same equipment '%s'." ), *GetName(), *GetFullNameSafe( equipment ) );
		return;
	}
	UE_LOG( LogEquipment, Log, TEXT( "%s::SetOverrideEquipment, overriding '%s' with '%s'." ), *GetName(), *GetFullNameSafe( mOverrideEquipmentInSlot ),
		*GetFullNameSafe( equipment ) );

	// Water, a vehicle or, on a client, the list of active equipment may already have put away what was shown.
	if( AKREquipment* const Shown = GetEquipmentInInventory(); Shown && Shown->IsEquipped() )
	{
		Character->UnequipEquipment( Shown );
	}
	// A swimmer who puts the build gun away gets his own tool back only when he leaves the water.
	const bool MustBeAway = mEquipmentInventorySlot == EEquipmentSlot::ES_ARMS && MustKeepHandsEmpty( *Character );
	// A new override is shown in any case. Null brings back the active equipment, unless the hands
	// must stay empty; then nothing is equipped, although mEquipmentInSlot still remembers the
	// tool.
	AKREquipment* const ToShow = equipment || MustBeAway ? equipment : mEquipmentInSlot.Get();
	if( IsValid( ToShow ) ) // After a lost packet, a client may hear first that the tool is gone, and then that its slot is empty.
	{
		Character->EquipEquipment( ToShow );
	}
	mOverrideEquipmentInSlot = equipment;
}

void UKRInventoryComponentEquipment::SetActiveEquipment( AKREquipment* equipment )
{
	if( !IsValid( equipment ) )
	{
		return;
	}
	const int32 Slot = mSlottedInEquipments.FindLastByPredicate( [ equipment ]( const AKREquipment* entry ) { return entry == equipment; } );
	if( Slot != INDEX_NONE )
	{
		// While an override is set, this only records the new tool. Ending the override afterwards
		// puts the override away and equips that tool, so the character switches once.
		SetActiveIndex( Slot );
		if( mOverrideEquipmentInSlot )
		{
			SetOverrideEquipment( nullptr );
		}
	}
	else if( equipment->mEquipmentSlot == mEquipmentInventorySlot )
	{
		// Equipment that lies in no slot but is of the right kind is shown as an override, and the
		// active slot is kept for later.
		SetOverrideEquipment( equipment );
	}
	else
	{
		UE_LOG( LogEquipment, Warning, TEXT( "%s::SetActiveEquipment, '%s' belongs to another kind of slot." ), *GetName(), *equipment->GetFullName() );
	}
}

FDelegateHandle UKRInventoryComponentEquipment::BindOnActiveEquipmentChanged( const TDelegate<void( EEquipmentSlot )>& delegate )
{
	// An unbound delegate gives an invalid handle and is not added.
	return delegate.IsBound() ? mOnActiveEquipmentChanged.Add( delegate ) : FDelegateHandle();
}

// Gives listeners on a client the same event that SetActiveIndex sends. There is one such function
// for the index as well, so a single switch may be reported more than once.
void UKRInventoryComponentEquipment::OnRep_ActiveEquipment() { mOnActiveEquipmentChanged.Broadcast( mEquipmentInventorySlot ); }

void UKRInventoryComponentEquipment::OnRep_ActiveEquipmentIndex() { mOnActiveEquipmentChanged.Broadcast( mEquipmentInventorySlot ); }
