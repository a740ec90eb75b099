/*
 * Sends the items put on and taken off a conveyor chain from the server to its clients as small
 * deltas. Two rings, for removals and additions, share the index handling: the server claims a
 * slot for a change, and each connection has a base index up to which it was served.
 * NetDeltaSerialize writes the entries from that base to CurrentIndex, and the client appends them
 * only if they begin exactly at its own CurrentIndex. After a gap, a full ring or a wrap-around, a
 * whole item state is needed, and RestartAt then sets where the deltas go on.
 */
#include "Conveyors/KRConveyorChainDeltas.h"

#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRConveyorChainSubsystem.h"
#include "HAL/IConsoleManager.h"
#include "KRLogCategories.h"
#include "Resources/KRItemDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorChainDeltas )

static TAutoConsoleVariable<bool> CVarResetOnDeltaMismatch( TEXT( "KR.ConveyorChain.ResetOnDeltaMismatch" ), true,
	TEXT( "If true, when clients receive an addition or removal delta from the server and detect a dropped packet they will request a reset of that chain." ) );

// Values at or above WireBound are sent as WireBound - 1, because SerializeInt only carries values
// below its bound. A negative int arrives here as a huge unsigned value and is capped the same
// way.
void WriteConveyorWireInt( FArchive& ar, uint32 value )
{
	value = FMath::Min( value, FConveyorDeltaRing::WireBound - 1 );
	ar.SerializeInt( value, FConveyorDeltaRing::WireBound );
}

int32 ReadConveyorWireInt( FArchive& ar )
{
	uint32 Value = 0;
	ar.SerializeInt( Value, FConveyorDeltaRing::WireBound );
	return static_cast<int32>( Value );
}

// ---------------------------------------------------------------------------------------------------------------------
// The indices

void FConveyorDeltaRing::InitializeIndices( AKRConveyorChainActor& chain )
{
	// The ring holds as many entries as the slowest belt lets through in this time.
	constexpr float RecordedSeconds = 32.f;
	// A belt that moves ten spacings a second gets 320 slots. The cap keeps slot numbers and
	// counts below WireBound, so they travel unchanged. A stopped belt fails the comparison and
	// gets one slot.
	const float Wanted = chain.GetSpeedOfSlowestBelt() / FConveyorBeltItem::Spacing * RecordedSeconds;
	MaxItems = Wanted >= 1.f ? FMath::FloorToInt( FMath::Min( Wanted, static_cast<float>( WireBound ) ) ) : 1;

	ChainActor = &chain;
	// A client has no valid index until its first item state arrives. INDEX_NONE matches no base
	// from the wire, so earlier deltas are not stored.
	CurrentIndex = LastIndex = chain.HasAuthority() ? 0 : INDEX_NONE;
}

int32 FConveyorDeltaRing::ClaimSlot()
{
	const int32 Slot = CurrentIndex;
	CurrentIndex = GetNextSlot( Slot );
	for( TPair<UNetConnection*, int32>& Base : ConnectionToBaseIndex )
	{
		// A full lap would bring CurrentIndex back to a connection's base, and the connection
		// would look up to date. So the base is dropped one slot earlier and a reset is sent
		// instead. With 8 slots, moving CurrentIndex from 5 to 6 drops a base of 7, which is owed
		// 7 entries.
		if( Base.Value == GetNextSlot( CurrentIndex ) )
		{
			Base.Value = INDEX_NONE;
		}
	}
	ChainActor->MarkDeltasDirty();
	return Slot;
}

bool FConveyorDeltaRing::WriteHeader( const FNetDeltaSerializeInfo& info, FHeader& out_header )
{
	int32* const BaseIndex = ConnectionToBaseIndex.Find( info.Connection );
	if( !BaseIndex || *BaseIndex == CurrentIndex || !ChainActor->SendsDeltasTo( info.Connection ) )
	{
		return false;
	}
	// A dropped base stays INDEX_NONE here, so the reset bit is written on each pass until the
	// connection is given a new base.
	const bool IsReset = *BaseIndex == INDEX_NONE;
	info.Writer->WriteBit( IsReset );
	if( !IsReset )
	{
		// The header keeps the old base, since the connection's own one moves on before the
		// entries are written. Nothing here waits for an acknowledgement: a lost packet shows on
		// the client as a base that does not match.
		out_header = { *BaseIndex, GetDistance( *BaseIndex, CurrentIndex ) };
		WriteConveyorWireInt( *info.Writer, out_header.BaseIndex );
		WriteConveyorWireInt( *info.Writer, out_header.Count );
		*BaseIndex = CurrentIndex;
	}
	return true;
}

bool FConveyorDeltaRing::ReadHeader( FBitReader& reader, const TCHAR* entryName, FHeader& out_header ) const
{
	if( reader.ReadBit() )
	{
		// A chain without segments asks for its items anyway, once they have arrived.
		if( ChainActor && !ChainActor->GetChainSegments().IsEmpty() )
		{
			UE_LOG( LogConveyorChain, Log, TEXT( "Server wrap around reset. Marking for update (%ss): %s" ), entryName, *GetChainName() );
			ChainActor->MarkChainForItemUpdate();
		}
		return false;
	}
	out_header.BaseIndex = ReadConveyorWireInt( reader );
	out_header.Count = ReadConveyorWireInt( reader );
	return !reader.IsError();
}

bool FConveyorDeltaRing::CanStore( const FHeader& header ) const
{
	// The entries from LastIndex to CurrentIndex still wait to be applied. The sum must stay below
	// MaxItems, since a completely full ring would have equal indices and look empty. With 320
	// slots and 300 waiting, 19 more fit and 20 do not.
	return header.BaseIndex == CurrentIndex && GetDistance( LastIndex, CurrentIndex ) + header.Count < MaxItems;
}

// A delta from before the last item state is told from a gap by its distance. With 320 slots and a
// state at 100, a delta from 90 is 10 behind and ignored, while one from 110 counts as 310 behind
// and is a mismatch.
void FConveyorDeltaRing::FinishReading( const FHeader& header, const TCHAR* entryName )
{
	if( CanStore( header ) )
	{
		CurrentIndex = ( CurrentIndex + header.Count ) % MaxItems;
		mMayReceiveOldDeltas = false;
		if( ChainActor->IsWaitingForItemUpdate() )
		{
			mNumReceivedWhileWaiting = FMath::Min( mNumReceivedWhileWaiting + header.Count, MaxItems );
		}
	}
	else if( header.BaseIndex == CurrentIndex )
	{
		// After a stall, the deltas of many seconds arrive before the factory tick can apply any of them.
		UE_LOG( LogConveyorChain, Log, TEXT( "%s has no room for further %ss. Marking for update." ), *GetChainName(), entryName );
		ChainActor->MarkChainForItemUpdate();
	}
	else if( mMayReceiveOldDeltas && GetDistance( header.BaseIndex, CurrentIndex ) < MaxItems / 2 )
	{
		// The item state has overtaken this delta, and has its changes already.
	}
	else if( !ChainActor->GetChainSegments().IsEmpty() && CVarResetOnDeltaMismatch.GetValueOnGameThread() )
	{
		UE_LOG( LogConveyorChain, Verbose, TEXT( "Client %i / Server %i Mismatch on expected %s index. Requesting Reset." ), CurrentIndex, header.BaseIndex,
			entryName );
		ChainActor->MarkChainForItemUpdate();
	}
}

void FConveyorDeltaRing::RestartAt( int32 index )
{
	const bool IsInRing = index >= 0 && index < MaxItems;

	// Deltas and item states travel on different channels, so a delta can overtake the state that it continues. Its entries are forgotten here,
	// and if the chain then comes to rest, no later delta would show the gap.
	if( IsInRing && index != CurrentIndex && mNumReceivedWhileWaiting > 0 && GetDistance( index, CurrentIndex ) <= mNumReceivedWhileWaiting )
	{
		// For a state at 100, with CurrentIndex at 103 and five entries received while waiting,
		// the distance of 3 is within 5. The state is then older than the deltas and is asked for
		// again.
		ChainActor->MarkChainForItemUpdate();
	}
	mNumReceivedWhileWaiting = 0;
	mMayReceiveOldDeltas = IsInRing;
	CurrentIndex = LastIndex = IsInRing ? index : INDEX_NONE;
}

FString FConveyorDeltaRing::GetChainName() const { return ChainActor ? ChainActor->GetName() : FString( TEXT( "Nullptr" ) ); }

// ---------------------------------------------------------------------------------------------------------------------
// Removals

void FConveyorItemRemovalItems::Initialize( AKRConveyorChainActor& chain )
{
	InitializeIndices( chain );
	RemovalItems.SetNum( MaxItems );
}

bool FConveyorItemRemovalItems::NetDeltaSerialize( FNetDeltaSerializeInfo& info )
{
	if( info.Reader )
	{
		Read( *info.Reader );
		return true;
	}
	FHeader Header;
	if( !info.Writer || !WriteHeader( info, Header ) )
	{
		return false;
	}
	// The reader stops after a reset bit, so no entry data may follow it.
	if( Header.Count > 0 )
	{
		WriteEntries( *info.Writer, Header );
	}
	return true;
}

void FConveyorItemRemovalItems::WriteEntries( FBitWriter& writer, const FHeader& header ) const
{
	// If every owed removal is a lead grab, one clear bit stands for them all, and the header says
	// how many there are. A single other entry among twelve costs a flag bit for each of the
	// twelve, plus its own data.
	bool HasFull = false;
	for( int32 Slot = header.BaseIndex; Slot != CurrentIndex && !HasFull; Slot = GetNextSlot( Slot ) )
	{
		HasFull = !RemovalItems[ Slot ].IsLeadGrab();
	}
	writer.WriteBit( HasFull );

	for( int32 Slot = header.BaseIndex; Slot != CurrentIndex && HasFull; Slot = GetNextSlot( Slot ) )
	{
		FConveyorItemRemovalItem Entry = RemovalItems[ Slot ];
		writer.WriteBit( !Entry.IsLeadGrab() );
		if( !Entry.IsLeadGrab() )
		{
			writer.SerializeInt( Entry.IndexDistanceFromFront, MAX_uint32 );
			WriteConveyorWireInt( writer, Entry.ItemClassIndex );
		}
	}
}

void FConveyorItemRemovalItems::Read( FBitReader& reader )
{
	FHeader Header;
	if( !ReadHeader( reader, TEXT( "removal" ), Header ) )
	{
		return;
	}
	const bool HasFull = reader.ReadBit() != 0;
	const bool Stores = CanStore( Header );
	// Entries with data must be read even if they cannot be stored, or their bits would be taken
	// for whatever follows in the stream. Without data there is nothing to skip, but storing must
	// still overwrite the ring's old entries with default ones.
	const int32 NumToVisit = HasFull || Stores ? Header.Count : 0;
	for( int32 Index = 0, Slot = CurrentIndex; Index < NumToVisit && !reader.IsError(); ++Index, Slot = GetNextSlot( Slot ) )
	{
		FConveyorItemRemovalItem Entry;
		if( HasFull && reader.ReadBit() )
		{
			Entry.IndexDistanceFromFront = reader.ReadInt( MAX_uint32 );
			Entry.ItemClassIndex = ReadConveyorWireInt( reader );
		}
		if( Stores )
		{
			UE_CLOG( HasFull, LogConveyorChain, Verbose, TEXT( "REMOVAL REP: %s -> RemovalIndex %i : IndexFromFront %i" ),
				Entry.IsLeadGrab() ? TEXT( "SLIM" ) : TEXT( "FULL" ), Slot, static_cast<int32>( Entry.IndexDistanceFromFront ) );
			RemovalItems[ Slot ] = Entry;
		}
	}

	if( !ChainActor )
	{
		const FString Message = FString::Printf( TEXT( "SKIPPING REMOVAL: NumRemovalItems %i -- ChainActor %s" ), MaxItems, *GetChainName() );
		UE_CLOG( HasFull, LogConveyorChain, Log, TEXT( "%s" ), *Message );
		UE_CLOG( !HasFull, LogConveyorChain, Verbose, TEXT( "%s" ), *Message );
	}
	else if( !reader.IsError() )
	{
		// After a read error the indices stay where they were, so slots already overwritten do not
		// count as received.
		FinishReading( Header, TEXT( "removal" ) );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Additions

void FConveyorItemAdditionItems::Initialize( AKRConveyorChainActor& chain )
{
	InitializeIndices( chain );
	AdditionItems.SetNum( MaxItems );
}

void FConveyorItemAdditionItems::Record( TSubclassOf<UKRItemDescriptor> itemClass )
{
	FConveyorItemAdditionItem& Entry = AdditionItems[ ClaimSlot() ];
	Entry.AddedAtTime = CurrentSubsystemTime;
	Entry.ItemClass = itemClass;
}

bool FConveyorItemAdditionItems::NetDeltaSerialize( FNetDeltaSerializeInfo& info )
{
	if( info.Reader )
	{
		Read( *info.Reader );
		return true;
	}
	FHeader Header;
	if( !info.Writer || !WriteHeader( info, Header ) )
	{
		return false;
	}
	WriteEntries( *info.Writer, Header );
	return true;
}

void FConveyorItemAdditionItems::WriteEntries( FBitWriter& writer, const FHeader& header ) const
{
	for( int32 Index = 0, Slot = header.BaseIndex; Index < header.Count; ++Index, Slot = GetNextSlot( Slot ) )
	{
		const FConveyorItemAdditionItem& Entry = AdditionItems[ Slot ];
		// The age is sent instead of the time, and the client subtracts it from its own view of
		// the server's time. An item added 0.25 s ago travels as 250.
		const float AgeMs = ( CurrentSubsystemTime - Entry.AddedAtTime ) * 1000.f;
		WriteConveyorWireInt( writer, static_cast<uint32>( FMath::Clamp( AgeMs, 0.f, static_cast<float>( WireBound ) ) ) );
		WriteConveyorWireInt( writer, ChainActor->GetChainSubsystem()->GetItemDescriptorIndex( Entry.ItemClass ) );
	}
}

void FConveyorItemAdditionItems::Read( FBitReader& reader )
{
	FHeader Header;
	if( !ReadHeader( reader, TEXT( "addition" ), Header ) )
	{
		return;
	}
	// Entries can only be stored after an item state has arrived, and that was asked for by the subsystem.
	const AKRConveyorChainSubsystem* const Subsystem = CanStore( Header ) ? ChainActor->GetChainSubsystem() : nullptr;
	for( int32 Index = 0, Slot = CurrentIndex; Index < Header.Count && !reader.IsError(); ++Index, Slot = GetNextSlot( Slot ) )
	{
		const float Age = ReadConveyorWireInt( reader ) / 1000.f;
		const int32 ClassIndex = ReadConveyorWireInt( reader );
		if( Subsystem )
		{
			AdditionItems[ Slot ].ItemClass = Subsystem->GetItemDescriptor( ClassIndex );
			AdditionItems[ Slot ].AddedAtTime = Subsystem->GetServerFactoryTickTime() - Age - Subsystem->GetAverageServerTickDeltaTime();
		}
	}

	if( !ChainActor )
	{
		UE_LOG( LogConveyorChain, Log, TEXT( "SKIPPING ADDITION: NUM AdditionItems %i -- ChainActor %s" ), MaxItems, *GetChainName() );
	}
	else if( !reader.IsError() )
	{
		FinishReading( Header, TEXT( "addition" ) );
	}
}
