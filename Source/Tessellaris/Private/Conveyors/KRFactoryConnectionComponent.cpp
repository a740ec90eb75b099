/*
 * Links the port of one buildable to the port of another and lets items pass between them. A link
 * is stored on both ports, and SetPartner changes one side of it, together with the replicated
 * flag and the notice to the buildable subsystem. Items are pulled: an input asks the output it is
 * linked to, which asks its buildable or searches its inventory. An input that finds nothing may
 * request a call and then stops asking while mIsWaitingForCall is set.
 */
#include "Conveyors/KRFactoryConnectionComponent.h"

#include "Buildables/KRBuildable.h"
#include "Engine/Canvas.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Hologram/KRBuildableHologram.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Net/UnrealNetwork.h"
#include "Resources/KRItemDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFactoryConnectionComponent )

UKRFactoryConnectionComponent::UKRFactoryConnectionComponent()
{
	SetIsReplicatedByDefault( true );
	SetNetAddressable();
}

void UKRFactoryConnectionComponent::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	FDoRepLifetimeParams Pushed;
	// A push-based property is compared and sent only after it has been marked dirty, which
	// SetPartner does. Code that changes the flag elsewhere must mark it too.
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS_FAST( UKRFactoryConnectionComponent, mHasConnectedComponent, Pushed );
}

void UKRFactoryConnectionComponent::OnRegister()
{
	Super::OnRegister();
	// Stays null for a port of a hologram, which the check below allows.
	mOuterBuildable = GetTypedOuter<AKRBuildable>();
	check( mOuterBuildable || GetTypedOuter<AKRBuildableHologram>() );
}

void UKRFactoryConnectionComponent::OnUnregister()
{
	// The link goes first, while the port still knows its buildable, because the subsystem is told
	// about the change.
	ClearConnection();
	check( mOuterBuildable || GetTypedOuter<AKRBuildable>() || GetTypedOuter<AKRBuildableHologram>() );
	mOuterBuildable = nullptr;
	Super::OnUnregister();
}

void UKRFactoryConnectionComponent::OnComponentDestroyed( bool isDestroyingHierarchy )
{
	// If OnUnregister has cut the link already, the flag is false and this call returns at once.
	ClearConnection();
	Super::OnComponentDestroyed( isDestroyingHierarchy );
}

void UKRFactoryConnectionComponent::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );

	// A saved link to an invalid port or to the port itself counts as no link.
	UKRFactoryConnectionComponent* const Partner = ::IsValid( mConnectedComponent ) && mConnectedComponent != this ? mConnectedComponent.Get() : nullptr;
	// Brings the flag in line with the loaded pointer.
	SetPartner( Partner );
	if( Partner && Partner->mConnectedComponent != this )
	{
		// The link is one-sided, and cutting it takes the partner's own link too. A third port must not be left pointing at the partner.
		UKRFactoryConnectionComponent* const Third = Partner->mConnectedComponent;
		// Say A points at B while B and C point at each other. C is cleared here, and
		// ClearConnection then clears B and A, so all three end up free. If C does not point back
		// at B, its link is left alone.
		if( Third && Third->mConnectedComponent == Partner )
		{
			Third->SetPartner( nullptr );
		}
		ClearConnection();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The link

void UKRFactoryConnectionComponent::SetConnection( UKRFactoryConnectionComponent* toComponent )
{
	// Links are made by the authority; clients learn of them through the replicated flag.
	if( !OwnerHasAuthority() )
	{
		return;
	}
	// A refused request leaves both ports as they were. A port that is already linked is not
	// relinked; its old link has to be cleared first.
	if( !toComponent )
	{
		UE_LOG( LogGame, Error, TEXT( "Attempt to connection conveyor component '%s' to None!" ), *GetFullName() );
	}
	else if( toComponent == this )
	{
		UE_LOG( LogGame, Error, TEXT( "Attempt to connection conveyor component '%s' to itself!" ), *GetFullName() );
	}
	else if( IsConnected() || toComponent->IsConnected() )
	{
		UE_LOG( LogGame, Error, TEXT( "Failed to connect conveyor components '%s' and '%s' as one of them is already connected!" ), *GetFullName(),
			*toComponent->GetFullName() );
	}
	else if( !IsInputOrOutput() || !toComponent->IsInputOrOutput() )
	{
		UE_LOG( LogGame, Error, TEXT( "Failed to connect conveyor components '%s' and '%s' because one of them is a snap only (or any) connection!" ),
			*GetFullName(), *toComponent->GetFullName() );
	}
	else if( CheckSameBlueprintDesigner( *toComponent ) )
	{
		// Both sides are set, since each port looks only at its own pointer when it asks for
		// items.
		SetPartner( toComponent );
		toComponent->SetPartner( this );
	}
}

void UKRFactoryConnectionComponent::ClearConnection()
{
	if( !OwnerHasAuthority() || !mHasConnectedComponent )
	{
		return;
	}
	if( mConnectedComponent )
	{
		// The partner goes first, because clearing this side would lose the pointer to it.
		mConnectedComponent->SetPartner( nullptr );
	}
	else
	{
		UE_LOG( LogGame, Error, TEXT( "Clearing connection on %s with mHasConnectedComponent == true but did not have a valid ConnectedComponent." ),
			*GetFullName() );
	}
	// This also runs when the partner was missing, so that the flag does not stay set without a
	// link.
	SetPartner( nullptr );
}

void UKRFactoryConnectionComponent::SetPartner( UKRFactoryConnectionComponent* partner )
{
	// Nothing would change, so nothing is sent or reported. A flag that is set without a pointer
	// still has to be cleared and goes on.
	if( !partner && !mConnectedComponent && !mHasConnectedComponent )
	{
		return;
	}
	mConnectedComponent = partner;
	mHasConnectedComponent = partner != nullptr;
	// The awaited call belonged to the old link. If the wait outlived it, the input would never
	// ask its new partner.
	mIsWaitingForCall = false;
	MARK_PROPERTY_DIRTY_FROM_NAME( UKRFactoryConnectionComponent, mHasConnectedComponent, this );
	// A dormant actor does not replicate, so marking the flag dirty would not be enough to send
	// it.
	FlushOwnerNetDormancy();
	if( AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		// Comes last, so that the subsystem sees the new state of the port.
		Subsystem->OnPortLinkChanged( *this );
	}
}

AKRBuildable* UKRFactoryConnectionComponent::GetConnectedBuildable() const
{
	return mConnectedComponent ? Cast<AKRBuildable>( mConnectedComponent->GetOwner() ) : nullptr;
}

UKRFactoryConnectionComponent* UKRFactoryConnectionComponent::GetLinkedOutput() const
{
	// A link to another input gives null, because there is nothing to pull from it.
	const bool IsLinkedToOutput = mHasConnectedComponent && mConnectedComponent && mConnectedComponent->mDirection == EFactoryConnectionDirection::FCD_OUTPUT;
	return IsLinkedToOutput ? mConnectedComponent.Get() : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Items

bool UKRFactoryConnectionComponent::RequestCall() const
{
	if( mForwardPeekAndGrabToBuildable )
	{
		return mOuterBuildable && mOuterBuildable->DispatchRequestCall( *this );
	}
	// The input may have asked for one type only. It must not wait while there is anything else, because it may want that later.
	const UKRInventoryComponent* const Inventory = mConnectionInventory;
	// FindOutputSlot also returns INDEX_NONE for a missing inventory or an invalid slot. These
	// cases are ruled out first, or they would pass for an empty inventory and log a warning.
	const bool IsSound = Inventory && Inventory->GetOwner() == mOuterBuildable
		&& ( mInventoryAccessIndex == INDEX_NONE || Inventory->IsValidIndex( mInventoryAccessIndex ) );
	// Without a type any item counts, so the call is requested only if the accessible slots are
	// empty. If the inventory declines it, the input keeps asking.
	return IsSound && FindOutputSlot( nullptr, false, TEXT( "RequestCall" ), TEXT( "request a call" ) ) == INDEX_NONE && Inventory->Factory_RequestCall();
}

bool UKRFactoryConnectionComponent::Factory_PeekOutput( TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type ) const
{
	check( mDirection == EFactoryConnectionDirection::FCD_OUTPUT || mDirection == EFactoryConnectionDirection::FCD_INPUT );
	if( mDirection == EFactoryConnectionDirection::FCD_INPUT )
	{
		// A waiting input has no output to ask, so it returns false without touching the
		// neighbour.
		const UKRFactoryConnectionComponent* const Output = mIsWaitingForCall ? nullptr : GetLinkedOutput();
		const bool HasItem = Output && Output->Factory_PeekOutput( out_items, type );
		// An output with nothing to offer is asked for a call. If it agrees, this input stops
		// polling; if not, it asks again next time. The flag is only ever raised here, not
		// lowered.
		mIsWaitingForCall |= Output && !HasItem && Output->RequestCall();
		return HasItem;
	}
	if( mForwardPeekAndGrabToBuildable )
	{
		check( mOuterBuildable );
		return mOuterBuildable->DispatchPeekOutput( this, out_items, type );
	}
	return Factory_Internal_PeekOutputInventory( out_items, type );
}

bool UKRFactoryConnectionComponent::Factory_GrabOutput( FInventoryItem& out_item, float& out_OffsetBeyond, TSubclassOf<UKRItemDescriptor> type )
{
	check( mDirection == EFactoryConnectionDirection::FCD_OUTPUT || mDirection == EFactoryConnectionDirection::FCD_INPUT );
	if( mDirection == EFactoryConnectionDirection::FCD_INPUT )
	{
		UKRFactoryConnectionComponent* const Output = mIsWaitingForCall ? nullptr : GetLinkedOutput();
		const bool HasItem = Output && Output->Factory_GrabOutput( out_item, out_OffsetBeyond, type );
		// Grabbing follows the same rule as peeking, so a caller may grab without peeking first.
		mIsWaitingForCall |= Output && !HasItem && Output->RequestCall();
		return HasItem;
	}
	if( mForwardPeekAndGrabToBuildable )
	{
		check( mOuterBuildable );
		return mOuterBuildable->DispatchGrabOutput( this, out_item, out_OffsetBeyond, type );
	}
	// An inventory has no position to report, so out_OffsetBeyond keeps the value that the caller
	// gave it.
	return Factory_Internal_GrabOutputInventory( out_item, type );
}

bool UKRFactoryConnectionComponent::Factory_Internal_PeekOutputInventory( TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type ) const
{
	const int32 Slot = FindOutputSlot( type, true, TEXT( "PeekOutput" ), TEXT( "peek" ) );
	if( Slot == INDEX_NONE )
	{
		return false;
	}
	// Appends one item and neither empties the array nor removes anything from the inventory.
	out_items.Add( mConnectionInventory->GetStackFromIndex( Slot ).Item );
	return true;
}

bool UKRFactoryConnectionComponent::Factory_Internal_GrabOutputInventory( FInventoryItem& out_item, TSubclassOf<UKRItemDescriptor> type )
{
	const int32 Slot = FindOutputSlot( type, false, TEXT( "GrabOutput" ), TEXT( "grab output" ) );
	if( Slot == INDEX_NONE )
	{
		return false;
	}
	// The item is copied before the removal, which may empty the slot.
	out_item = mConnectionInventory->GetStackFromIndex( Slot ).Item;
	mConnectionInventory->RemoveFromIndex( Slot, 1 );
	return true;
}

int32 UKRFactoryConnectionComponent::FindOutputSlot(
	TSubclassOf<UKRItemDescriptor> type, bool needsItemClass, const TCHAR* operation, const TCHAR* action ) const
{
	const UKRInventoryComponent* const Inventory = mConnectionInventory;
	if( !Inventory )
	{
		UE_LOG( LogFactory, Warning, TEXT( "%s %s::%s failed to %s, has no inventory, override %s or create an inventory." ),
			*GetFullNameSafe( mOuterBuildable ), *GetName(), operation, action, operation );
		return INDEX_NONE;
	}
	// INDEX_NONE opens the whole inventory to the port; any other index limits it to that one
	// slot.
	const bool UsesAllSlots = mInventoryAccessIndex == INDEX_NONE;
	if( !UsesAllSlots && !Inventory->IsValidIndex( mInventoryAccessIndex ) )
	{
		UE_LOG( LogFactory, Warning, TEXT( "%s %s::%s failed to %s, specified mInventoryAccessIndex [ %d ] is invalid." ), *GetFullNameSafe( mOuterBuildable ),
			*GetName(), operation, action, mInventoryAccessIndex );
		return INDEX_NONE;
	}

	const UClass* const WantedClass = type.Get();
	const int32 LowestSlot = UsesAllSlots ? 0 : mInventoryAccessIndex;
	// Searches from the last slot to the first: five slots give 4 down to 0. With a fixed slot
	// both bounds are equal and the loop runs once; an inventory without slots starts at -1 and is
	// not searched.
	for( int32 Slot = UsesAllSlots ? Inventory->GetSizeLinear() - 1 : mInventoryAccessIndex; Slot >= LowestSlot; --Slot )
	{
		const FInventoryStack& Stack = Inventory->GetStackFromIndex( Slot );
		// A wanted class must match exactly, so derived classes do not count. Without one,
		// needsItemClass decides whether a stack that has no item class is accepted.
		if( Stack.NumItems > 0 && ( WantedClass ? Stack.Item.ItemClass.Get() == WantedClass : !needsItemClass || Stack.Item.ItemClass.Get() ) )
		{
			return Slot;
		}
	}
	return INDEX_NONE;
}

int32 UKRFactoryConnectionComponent::MaxNumGrab( float dt ) const
{
	const AKRBuildable* const Neighbour = mHasConnectedComponent && mConnectedComponent ? mConnectedComponent->GetOuterBuildable() : nullptr;
	// The limit comes from the buildable at the other end; without one nothing can be grabbed.
	return Neighbour ? Neighbour->MaxNumGrab( dt ) : 0;
}

void UKRFactoryConnectionComponent::DisplayDebug( int32 index, UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) const
{
	FString Text = FString::Printf( TEXT( "%s (%i)\n" ), *GetName(), index );
	Text += FString::Printf( TEXT( "%d %d\n" ), static_cast<int32>( mConnector ), static_cast<int32>( mDirection ) );
	if( mConnectedComponent )
	{
		Text += FString::Printf( TEXT( "Connected to %s@%s\n" ), *GetNameSafe( mConnectedComponent->GetOwner() ), *mConnectedComponent->GetName() );
	}
	else
	{
		Text += IsConnected() ? TEXT( "Connected\n" ) : TEXT( "Not connected\n" ); // A client does not know the other port.
	}
	if( mDirection == EFactoryConnectionDirection::FCD_OUTPUT && GetOwner()->HasAuthority() )
	{
		// Only the server knows what a building has to offer.
		TArray<FInventoryItem> Items;
		// Only outputs are peeked at. Peeking through an input could set its waiting flag, and the
		// debug display would then change the flow of items.
		Text += Factory_PeekOutput( Items ) ? TEXT( "Output:\n" ) : TEXT( "Output No Item\n" );
		for( const FInventoryItem& Item : Items )
		{
			Text += FString::Printf( TEXT( "%s\n" ), *GetNameSafe( Item.ItemClass.Get() ) );
		}
	}
	if( mDirection != EFactoryConnectionDirection::FCD_SNAP_ONLY )
	{
		Text += FString::Printf( TEXT( "Facing %s\n" ), *GetForwardVector().ToString() );
	}
	canvas->DisplayDebugManager.DrawString( Text );
}
