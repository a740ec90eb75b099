/*
 * Sends the inventory to clients and turns what arrives into events. The engine is given
 * mPropertyReplicator, while the slots and their rules are listed for it by name in
 * GetConditionalReplicatedProps, and IsPropertyRelevantForConnection decides who gets them. Slots
 * travel in a format of their own, so WriteSlots and ReadSlots must keep the same order and
 * widths. On the client, the OnRep methods compare old and new values and tell listeners about the
 * differences.
 */
#include "Inventory/KRInventoryComponent.h"

#include "Engine/NetConnection.h"
#include "Net/UnrealNetwork.h"
#include "Replication/KRRelevancyOwner.h"

void UKRInventoryComponent::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );

	FDoRepLifetimeParams Pushed;
	// With push-based replication the engine looks at the property only after it was marked dirty,
	// so a change that is not marked may not be sent.
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS( UKRInventoryComponent, mPropertyReplicator, Pushed );
}

void UKRInventoryComponent::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	UClass* const Class = StaticClass();
	// The names are plain text, so the compiler does not notice when a property or its OnRep
	// function is renamed. The stacks also bring their own serializer.
	outProps.Emplace( Class, TEXT( "mInventoryStacks" ), TEXT( "OnRep_InventoryStacks" ), &UKRInventoryComponent::NetDeltaSerializeInventoryStacksFast );
	outProps.Emplace( Class, TEXT( "mAllowedItemDescriptors" ), TEXT( "OnRep_AllowedItemDescriptors" ) );
	outProps.Emplace( Class, TEXT( "mArbitrarySlotSizes" ), TEXT( "OnRep_ArbitrarySlotSizes" ) );
	outProps.Emplace( Class, TEXT( "mCanBeRearrange" ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Whom it concerns

bool UKRInventoryComponent::IsPropertyRelevantForConnection( UNetConnection* connection, const FProperty* property ) const
{
	// The owner is asked about the connection as a whole, with a null property, and its refusal
	// withholds everything. The object is checked first because it may have been destroyed.
	if( mReplicationRelevancyOwner && ::IsValid( mReplicationRelevancyOwner.GetObject() )
		&& !mReplicationRelevancyOwner->IsPropertyRelevantForConnection( connection, nullptr ) )
	{
		return false;
	}
	static const FName AllowedItemDescriptors = TEXT( "mAllowedItemDescriptors" );
	static const FName ArbitrarySlotSizes = TEXT( "mArbitrarySlotSizes" );
	const FName Name = property ? property->GetFName() : FName();
	// The two rule arrays go out only when their flag says they were in use. A null property gives
	// an empty name and counts as relevant.
	return Name == AllowedItemDescriptors ? mHadAllowedItemDescriptors : Name == ArbitrarySlotSizes ? mHadArbitrarySlotSizes : true;
}

void UKRInventoryComponent::SetReplicationRelevancyOwner( UObject* owner )
{
	// The flag is set while the object is still being constructed, so a call from a constructor
	// stops here.
	checkf( !HasAnyFlags( RF_NeedInitialization ),
		TEXT( "UKRInventoryComponent::SetReplicationRelevancyOwner should not be called in the Object Constructor. Call it in BeginPlay instead." ) );
	// The callback lets the owner report that its answers have changed, so that the cached ones
	// are dropped.
	ChangeRelevancyOwner( *this, mReplicationRelevancyOwner, owner, &UKRInventoryComponent::OnRelevancyOwnerInvalidatedRelevantPropertiesCache );
}

void UKRInventoryComponent::OnRelevancyOwnerInvalidatedRelevantPropertiesCache() { mPropertyReplicator.InvalidateRelevantPropertiesCache(); }

// ---------------------------------------------------------------------------------------------------------------------
// Slots on the wire: their number, the number of kinds, the kinds; then for each slot 0, or the place of its kind from 1, the
// number of items, a bit, and the state if the bit is set.

static void WriteSlots( FBitWriter& writer, UPackageMap* map, TArray<FInventoryStack>& stacks )
{
	// Places start at 1 because 0 stands for an empty slot. Slots with A, B, A and nothing give
	// the kinds A, B and the places 1, 2, 1, 0.
	TMap<UClass*, uint32, TInlineSetAllocator<16>> Places;
	TArray<UClass*, TInlineAllocator<16>> Classes;
	for( const FInventoryStack& Stack : stacks )
	{
		if( Stack.HasItems() && !Places.Contains( Stack.Item.ItemClass ) )
		{
			Classes.Add( Stack.Item.ItemClass );
			Places.Add( Stack.Item.ItemClass, uint32( Classes.Num() ) );
		}
	}

	// The stream operator takes its operand by reference, so the numbers need variables.
	int32 NumSlots = stacks.Num();
	int32 NumClasses = Classes.Num();
	writer << NumSlots << NumClasses;
	for( UClass* Class : Classes )
	{
		// Goes through a UObject pointer, since the reader also receives a UObject and casts it
		// back.
		UObject* Object = Class;
		writer << Object;
	}
	for( FInventoryStack& Stack : stacks )
	{
		uint32 Place = Stack.HasItems() ? Places[ Stack.Item.ItemClass ] : 0;
		writer.SerializeIntPacked( Place );
		if( Place != 0 )
		{
			uint32 NumItems = uint32( Stack.NumItems );
			// Packed numbers take one byte up to 127 and more beyond, so small stacks stay short.
			writer.SerializeIntPacked( NumItems );
			// The reader learns only from this bit whether a state follows.
			writer.WriteBit( Stack.Item.HasState() );
			if( Stack.Item.HasState() )
			{
				bool IsWritten = true;
				Stack.Item.ItemState.NetSerialize( writer, map, IsWritten );
			}
		}
	}
}

static bool ReadSlots( FBitReader& reader, UPackageMap* map, TArray<FInventoryStack>& stacks )
{
	int32 NumSlots = 0;
	int32 NumClasses = 0;
	reader << NumSlots << NumClasses;
	// Each slot takes a byte at least, and each kind belongs to a slot.
	if( reader.IsError() || NumSlots < 0 || NumClasses < 0 || NumClasses > NumSlots || NumSlots > reader.GetBytesLeft() )
	{
		// Refused before the slots are allocated: 1000 slots cannot come out of 20 remaining
		// bytes.
		return false;
	}
	TArray<UClass*, TInlineAllocator<16>> Classes;
	for( int32 Index = 0; Index < NumClasses && !reader.IsError(); ++Index )
	{
		UObject* Object = nullptr;
		reader << Object;
		// An object that is no class, or could not be found, is entered as null, so the places of
		// the following kinds still match.
		Classes.Add( Cast<UClass>( Object ) );
	}

	// Slots that remain keep their old values, which is why every field has to be set or cleared
	// below.
	stacks.SetNum( NumSlots );
	for( FInventoryStack& Stack : stacks )
	{
		uint32 Place = 0;
		reader.SerializeIntPacked( Place );
		if( Place == 0 || reader.IsError() )
		{
			Stack = FInventoryStack();
			continue;
		}
		uint32 NumItems = 0;
		reader.SerializeIntPacked( NumItems );
		// Places run from 1 to the number of kinds, and a count above the int32 range would turn
		// negative in the cast.
		if( Place > uint32( Classes.Num() ) || NumItems > uint32( MAX_int32 ) )
		{
			return false;
		}
		if( Stack.Item.ItemClass.Get() != Classes[ Place - 1 ] )
		{
			Stack.Item.ItemClass = Classes[ Place - 1 ];
			// The cached size goes with the class, so it is dropped only when the class changes.
			Stack.Item.CachedStackSize = INDEX_NONE;
		}
		Stack.NumItems = int32( NumItems );
		if( reader.ReadBit() )
		{
			bool IsRead = true;
			Stack.Item.ItemState.NetSerialize( reader, map, IsRead );
			if( !IsRead )
			{
				return false;
			}
		}
		else
		{
			// The slot may still have a state from the previous update.
			Stack.Item.ItemState.Destroy();
		}
	}
	return !reader.IsError();
}

bool UKRInventoryComponent::NetDeltaSerializeInventoryStacksFast( FProperty* property, void* data, FNetDeltaSerializeInfo& info )
{
	// The caller has to pass the slot array as data, since the cast is not checked.
	TArray<FInventoryStack>& Stacks = *static_cast<TArray<FInventoryStack>*>( data );
	if( info.Writer )
	{
		// All slots are written each time, not just the changed ones.
		WriteSlots( *info.Writer, info.Map, Stacks );
		return true;
	}
	return info.Reader && ReadSlots( *info.Reader, info.Map, Stacks );
}

// ---------------------------------------------------------------------------------------------------------------------
// A client tells its listeners what is different

void UKRInventoryComponent::OnRep_InventoryStacks( const TArray<FInventoryStack>& oldStacks )
{
	// Done before any listener is told, since listeners may ask about the new slots.
	ResizeSlotRules();
	const int32 OldNum = oldStacks.Num();
	const int32 NewNum = mInventoryStacks.Num();
	if( OldNum != NewNum )
	{
		ResizeInventoryDelegate.Broadcast( OldNum, NewNum );
	}
	if( !OnItemAddedDelegate.IsBound() && !OnItemRemovedDelegate.IsBound() && !OnSlotUpdatedDelegate.IsBound() )
	{
		return;
	}

	const auto TellAdded = [ this ]( UClass* itemClass, int32 num )
	{
		// The slots do not tell where items came from, so the other inventory is null.
		OnItemAddedDelegate.Broadcast( itemClass, num, nullptr );
		OnItemAddedNativeDelegate.Broadcast( itemClass, num, nullptr );
	};
	const auto TellRemoved = [ this ]( UClass* itemClass, int32 num )
	{
		OnItemRemovedDelegate.Broadcast( itemClass, num, nullptr );
		OnItemRemovedNativeDelegate.Broadcast( itemClass, num, nullptr );
	};

	// Runs to the larger number so that lost slots are reported too: going from 10 slots to 8, the
	// classes in slots 8 and 9 are told as removed.
	for( int32 Index = 0; Index < FMath::Max( OldNum, NewNum ); ++Index )
	{
		const bool WasThere = Index < OldNum;
		// The array is checked again because a listener may have changed it during the loop.
		const bool IsThere = Index < NewNum && mInventoryStacks.IsValidIndex( Index );
		UClass* const OldClass = WasThere ? oldStacks[ Index ].Item.ItemClass.Get() : nullptr;
		UClass* const NewClass = IsThere ? mInventoryStacks[ Index ].Item.ItemClass.Get() : nullptr;
		const int32 OldItems = WasThere ? oldStacks[ Index ].NumItems : 0;
		const int32 NewItems = IsThere ? mInventoryStacks[ Index ].NumItems : 0;
		// Another class counts as a removal and an addition: 5 of A becoming 3 of B tells of 5
		// removed and 3 added, with a slot update after each.
		if( OldClass != NewClass )
		{
			if( OldClass )
			{
				TellRemoved( OldClass, OldItems );
				OnSlotUpdatedDelegate.Broadcast( Index );
			}
			if( NewClass )
			{
				TellAdded( NewClass, NewItems );
				OnSlotUpdatedDelegate.Broadcast( Index );
			}
			continue;
		}
		// For the same class only the difference is told: from 10 to 7, 3 are removed.
		if( NewClass && NewItems > OldItems )
		{
			TellAdded( NewClass, NewItems - OldItems );
		}
		else if( NewClass && NewItems < OldItems )
		{
			TellRemoved( NewClass, OldItems - NewItems );
		}
		// The second condition reports new slots that are empty. New slots with a class were
		// handled above.
		if( ( NewClass && NewItems != OldItems ) || !WasThere )
		{
			OnSlotUpdatedDelegate.Broadcast( Index );
		}
	}
}

/** Tells of each slot whose rule is another one than before. A listener may be the last one: then nobody is told of the rest. */
template<class RuleType> static void TellChangedRules( const FSlotUpdated& event, const TArray<RuleType>& previous, const TArray<RuleType>& rules )
{
	for( int32 Index = 0; event.IsBound() && Index < rules.Num(); ++Index )
	{
		// A slot without a previous rule counts as changed. Rules that fell away at the end are
		// not told.
		if( !previous.IsValidIndex( Index ) || previous[ Index ] != rules[ Index ] )
		{
			event.Broadcast( Index );
		}
	}
}

void UKRInventoryComponent::OnRep_AllowedItemDescriptors( TArray<TSubclassOf<UKRItemDescriptor>> previousAllowedItems )
{
	TellChangedRules( OnSlotUpdatedDelegate, previousAllowedItems, mAllowedItemDescriptors );
}

void UKRInventoryComponent::OnRep_ArbitrarySlotSizes( TArray<int32> previousArbitrarySlotSizes )
{
	TellChangedRules( OnSlotUpdatedDelegate, previousArbitrarySlotSizes, mArbitrarySlotSizes );
}
