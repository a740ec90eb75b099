/*
 * Writes and reads the RPC payloads in which a client asks for conveyor chains and the server
 * sends their segments or items. A response is written until it reaches the size limit; the server
 * remembers where it cut a chain and goes on from there when the next request begins with that
 * chain. The client collects the parts and gives a chain its data only once all have arrived. The
 * pending fields serve both ends, as the resume point on the server and as the collected parts on
 * the client. Each reader must take the fields in the order of its writer.
 */
#include "Conveyors/KRConveyorChainRemoteCallObject.h"

#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRConveyorChainSubsystem.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Engine/PackageMapClient.h"
#include "GameFramework/PlayerController.h"
#include "KRLogCategories.h"
#include "Resources/KRItemDescriptor.h"
#include "Save/KRArchiveCount.h"

namespace ChainPayload
{
	using FChainList = UKRConveyorChainRemoteCallObject::FChainList;

	/** The largest item ring that a client accepts. It is far more than any world holds. */
	constexpr int32 MaxRingSlots = 1 << 23;
	/** No further run is written once a response is larger than this. */
	constexpr int64 MaxBitsBeforeRange = UKRConveyorChainRemoteCallObject::MaxResponseBits - 129;

	/** A count that is written before it is known. */
	class FDeferredCount
	{
	public:
		// The bit position is taken before 32 zero bits are written there, which Set later
		// overwrites in place.
		explicit FDeferredCount( FBitWriter& writer )
			: mWriter( writer )
			, mPosition( static_cast<int32>( writer.GetNumBits() ) )
		{
			int32 Placeholder = 0;
			writer << Placeholder;
		}

		// GetData is called only now, because the buffer may have moved while the writer grew.
		void Set( int32 count ) { appBitsCpy( mWriter.GetData(), mPosition, reinterpret_cast<uint8*>( &count ), 0, 32 ); }

	private:
		FBitWriter& mWriter;
		int32 mPosition;
	};

	// Only the id is sent, so the other end must know the object already. Otherwise ReadObject
	// gives null there.
	static void WriteObject( FNetBitWriter& writer, const UObject* object )
	{
		FNetworkGUID Guid = writer.PackageMap->GetNetGUIDFromObject( object );
		writer << Guid;
	}

	/** Returns null for an object that is unknown, destroyed or of another class. */
	template<class T> static T* ReadObject( FArchive& ar, UPackageMap& map )
	{
		FNetworkGUID Guid;
		ar << Guid;
		UObject* const Object = ar.IsError() ? nullptr : map.GetObjectFromNetGUID( Guid, false );
		return IsValid( Object ) ? Cast<T>( Object ) : nullptr;
	}

	/** Reads whether a response follows. Only a client may read one, because reading it overwrites the chains. */
	static bool ReadIsResponse( FArchive& ar, UPackageMap& map )
	{
		bool IsResponse = false;
		ar << IsResponse;

		UPackageMapClient* const ConnectionMap = Cast<UPackageMapClient>( &map );
		const UNetConnection* const Connection = ConnectionMap ? ConnectionMap->GetConnection() : nullptr;
		// The error makes NetSerialize report failure, and the false result below keeps the caller
		// out of the response branch.
		if( IsResponse && ( !Connection || Connection->Driver->IsServer() ) )
		{
			ar.SetError();
		}
		return IsResponse && !ar.IsError();
	}

	static void RemoveInvalidChains( FChainList& chains )
	{
		// WriteChains dereferences the pointers without a test, so destroyed chains must be gone
		// by then.
		chains.RemoveAll( []( const AKRConveyorChainActor* chain ) { return !IsValid( chain ); } );
	}

	static void WriteRequest( FNetBitWriter& writer, const FChainList& chains )
	{
		int32 NumChains = chains.Num();
		writer << NumChains;
		for( const AKRConveyorChainActor* const Chain : chains )
		{
			WriteObject( writer, Chain );
		}
	}

	static FChainList ReadRequest( FArchive& ar, UPackageMap& map )
	{
		int32 NumChains = 0;
		ar << NumChains;
		FChainList Chains;
		// A zero or negative count reads nothing. Ids that do not resolve are dropped, so the list
		// can be shorter than the count.
		for( int32 NumLeft = NumChains; CheckArchiveCount( ar, NumLeft ) && NumLeft > 0; --NumLeft )
		{
			if( AKRConveyorChainActor* const Chain = ReadObject<AKRConveyorChainActor>( ar, map ) )
			{
				Chains.Add( Chain );
			}
		}
		return Chains;
	}

	/** Writes chains until the response is full. Returns how many it holds. Only one chain can be resumed, so none follows one that was cut. */
	static int32 WriteChains( const FBitWriter& writer, const FChainList& chains, TFunctionRef<bool( AKRConveyorChainActor& )> writeChain )
	{
		// The size is tested between chains, so a chain may begin just under the limit. A cut
		// chain is counted too: if the third of five is cut, the result is 3.
		int32 NumWritten = 0;
		bool IsComplete = true;
		while( IsComplete && NumWritten < chains.Num() && writer.GetNumBits() < UKRConveyorChainRemoteCallObject::MaxResponseBits )
		{
			IsComplete = writeChain( *chains[ NumWritten++ ] );
		}
		return NumWritten;
	}

	/** Returns whether a request goes on with the chain at which the last response was cut. */
	static bool Resumes( const FChainList& chains, const TWeakObjectPtr<AKRConveyorChainActor>& cutChain )
	{
		// A cut chain that has been destroyed gives null here, which matches no valid chain in the
		// list.
		return !chains.IsEmpty() && chains[ 0 ] == cutChain.Get();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Segments

bool FConveyorChainSegmentRPCData::NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success )
{
	out_success = true;
	if( ar.IsSaving() )
	{
		ChainPayload::RemoveInvalidChains( ChainActors );

		// The payload needs a writer of its own, to measure its size and to fill in its counts afterwards.
		FNetBitWriter Writer( map, 1024 );
		ChainPayload::WriteObject( Writer, ChainRCO );
		Writer << IsServerResponse;
		if( IsServerResponse && ChainRCO )
		{
			// Writing moves the resume point, so serializing a response that was cut a second time
			// would not give the same data.
			ChainRCO->WriteSegmentResponse( Writer, ChainActors );
		}
		else
		{
			ChainPayload::WriteRequest( Writer, ChainActors );
		}
		ar.SerializeBits( Writer.GetData(), Writer.GetNumBits() );
		return true;
	}

	ChainRCO = ChainPayload::ReadObject<UKRConveyorChainRemoteCallObject>( ar, *map );
	IsServerResponse = ChainPayload::ReadIsResponse( ar, *map );
	if( !IsServerResponse )
	{
		ChainActors = ChainPayload::ReadRequest( ar, *map );
	}
	else if( ChainRCO )
	{
		// The chains take their data here, while the RPC is still being read.
		ChainRCO->ReadSegmentResponse( ar, *map );
	}
	out_success = !ar.IsError();
	return out_success && ChainRCO;
}

void UKRConveyorChainRemoteCallObject::WriteSegmentResponse( FNetBitWriter& writer, const FChainList& chains )
{
	// A request that starts with another chain, or with none, gives up the rest of the cut one.
	// That chain's next answer begins at its first segment again.
	if( !ChainPayload::Resumes( chains, PendingSegmentChainActor ) )
	{
		ResetPendingSegments();
	}
	ChainPayload::FDeferredCount NumChains( writer );
	// The lambda appends to the same writer whose size WriteChains watches.
	NumChains.Set( ChainPayload::WriteChains( writer, chains, [ & ]( AKRConveyorChainActor& chain ) { return WriteSegmentsOfChain( writer, chain ); } ) );
}

bool UKRConveyorChainRemoteCallObject::WriteSegmentsOfChain( FNetBitWriter& writer, AKRConveyorChainActor& chain )
{
	int32 TotalSegments = chain.GetChainSegments().Num();
	ChainPayload::WriteObject( writer, &chain );
	writer << TotalSegments;
	ChainPayload::FDeferredCount SentSegments( writer );

	// With 100 segments of which 40 fit into a message, the messages start at 0, 40 and 80.
	const int32 StartSegment = PendingSegmentChainActor == &chain ? PendingSegmentIndex : 0;
	int32 NextSegment = StartSegment;
	while( NextSegment < TotalSegments )
	{
		bool Success = true;
		chain.mChainSplineSegments[ NextSegment++ ].NetSerialize( writer, writer.PackageMap, Success );
		// The size is tested after the segment, so each message brings at least one and the chain
		// gets further every time. In return, a message can pass the limit by part of a segment.
		if( writer.GetNumBits() >= MaxResponseBits )
		{
			UE_LOG( LogConveyorChain, Log, TEXT( "Breaking OUT num written %i" ), NextSegment - StartSegment );
			break;
		}
	}
	SentSegments.Set( NextSegment - StartSegment );

	// A chain without segments gets here at once and is complete with a total of 0.
	if( NextSegment == TotalSegments )
	{
		ResetPendingSegments();
		return true;
	}
	PendingSegmentChainActor = &chain;
	PendingSegmentIndex = NextSegment;
	return false;
}

void UKRConveyorChainRemoteCallObject::ReadSegmentResponse( FArchive& ar, UPackageMap& map )
{
	HasPendingSegmentClientRequest = false;
	int32 NumChains = 0;
	ar << NumChains;
	if( NumChains == 0 )
	{
		ResetPendingSegments(); // The server has forgotten the chain that it had cut.
	}
	for( int32 NumLeft = NumChains; CheckArchiveCount( ar, NumLeft ) && NumLeft > 0; --NumLeft )
	{
		ReadSegmentsOfChain( ar, map );
	}
}

void UKRConveyorChainRemoteCallObject::ReadSegmentsOfChain( FArchive& ar, UPackageMap& map )
{
	// This is 24 bytes, the least that a segment is taken to need when the count is checked.
	constexpr int32 LeastBytesPerSegment = 6 * sizeof( int32 );

	AKRConveyorChainActor* const Chain = ChainPayload::ReadObject<AKRConveyorChainActor>( ar, map );
	int32 TotalSegments = 0;
	int32 SentSegments = 0;
	ar << TotalSegments << SentSegments;
	// Parts only add up while they belong to the same chain. The segments of an unknown chain are
	// collected as well, since they must be read to reach the next chain, and are thrown away at
	// the end.
	if( !Chain || PendingSegmentChainActor != Chain )
	{
		ResetPendingSegments();
	}
	for( int32 NumLeft = SentSegments; CheckArchiveCount( ar, NumLeft, LeastBytesPerSegment ) && NumLeft > 0; --NumLeft )
	{
		bool Success = true;
		PendingSegments.AddDefaulted_GetRef().NetSerialize( ar, &map, Success );
	}

	// A chain that has left and come back since the request is a new actor. It may have missed the first message, and asks for itself.
	const bool IsOwed = Chain && !ar.IsError() && RequestedSegmentChainActors.Contains( Chain );
	// Parts of 40, 40 and 20 with a total of 100 return here twice, and the third one builds the
	// chain.
	if( IsOwed && PendingSegments.Num() < TotalSegments )
	{
		PendingSegmentChainActor = Chain;
		return;
	}
	if( IsOwed )
	{
		// Once off this list, the chain is not asked for again when the body of the RPC runs.
		RequestedSegmentChainActors.Remove( Chain );
		Chain->NetUpdateBuildSpline( MoveTemp( PendingSegments ) );
	}
	ResetPendingSegments();
}

void UKRConveyorChainRemoteCallObject::ResetPendingSegments()
{
	// Clears the state of either end: the index is the server's resume point, the array holds the
	// client's collected segments, and the actor is used by both.
	PendingSegmentChainActor = nullptr;
	PendingSegmentIndex = INDEX_NONE;
	PendingSegments.Empty();
}

// ---------------------------------------------------------------------------------------------------------------------
// Items

bool FConveyorChainItemRPCData::NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success )
{
	out_success = true;
	if( ar.IsSaving() )
	{
		ChainPayload::RemoveInvalidChains( ChainActors );

		FNetBitWriter Writer( map, 1024 );
		ChainPayload::WriteObject( Writer, PlayerController );
		ChainPayload::WriteObject( Writer, ChainRCO );
		ChainPayload::WriteObject( Writer, ChainSubsystem );
		Writer << IsServerResponse;
		if( IsServerResponse && ChainRCO && ChainSubsystem )
		{
			ChainRCO->WriteItemResponse( Writer, ChainActors, *ChainSubsystem );
		}
		else
		{
			ChainPayload::WriteRequest( Writer, ChainActors );
		}
		ar.SerializeBits( Writer.GetData(), Writer.GetNumBits() );
		return true;
	}

	PlayerController = ChainPayload::ReadObject<APlayerController>( ar, *map );
	ChainRCO = ChainPayload::ReadObject<UKRConveyorChainRemoteCallObject>( ar, *map );
	ChainSubsystem = ChainPayload::ReadObject<AKRConveyorChainSubsystem>( ar, *map );
	IsServerResponse = ChainPayload::ReadIsResponse( ar, *map );
	if( !IsServerResponse )
	{
		ChainActors = ChainPayload::ReadRequest( ar, *map );
	}
	else if( ChainRCO && ChainSubsystem )
	{
		ChainRCO->ReadItemResponse( ar, *map, *ChainSubsystem );
	}
	out_success = !ar.IsError();
	return out_success && ChainRCO && ChainSubsystem;
}

void UKRConveyorChainRemoteCallObject::WriteItemResponse( FNetBitWriter& writer, const FChainList& chains, const AKRConveyorChainSubsystem& subsystem )
{
	if( !ChainPayload::Resumes( chains, PendingItemChainActor ) )
	{
		ResetPendingItems();
	}
	ChainPayload::FDeferredCount NumChains( writer );
	// The time stands between the number of chains and the first chain, where ReadItemResponse
	// expects it.
	float ServerTime = subsystem.GetServerFactoryTickTime();
	writer << ServerTime;
	NumChains.Set(
		ChainPayload::WriteChains( writer, chains, [ & ]( AKRConveyorChainActor& chain ) { return WriteItemsOfChain( writer, chain, subsystem ); } ) );
}

bool UKRConveyorChainRemoteCallObject::WriteItemsOfChain( FNetBitWriter& writer, AKRConveyorChainActor& chain, const AKRConveyorChainSubsystem& subsystem )
{
	// The first message takes a snapshot, in which the ring indices and the item runs belong to
	// the same moment. Later messages send what is left of it, even if the chain has changed
	// since.
	const bool IsFirstMessage = PendingItemChainActor != &chain;
	if( IsFirstMessage )
	{
		PendingItemChainActor = &chain;
		PendingRemovalIndex = chain.GetItemRemovals().CurrentIndex;
		PendingAdditionIndex = chain.GetItemAdditions().CurrentIndex;
		chain.BuildItemRanges( PendingDescRanges, PendingSpacingRanges );
	}
	int32 NumSlots = chain.GetNumSlots();
	// The indices are repeated in each message, because the client uses those that come with the
	// last one.
	ChainPayload::WriteObject( writer, &chain );
	writer << PendingRemovalIndex << PendingAdditionIndex << NumSlots;
	WriteItemRanges( writer, subsystem );

	// The deltas must continue from the state of the first message, but the client can only take them once it has the last one.
	const bool IsComplete = PendingDescSendIndex == PendingDescRanges.Num() && PendingSpacingSendIndex == PendingSpacingRanges.Num();
	if( IsFirstMessage && IsComplete )
	{
		chain.AddConnectionEntryForItemStateIndices( GetOwnerConnection() );
	}
	else if( IsFirstMessage )
	{
		chain.HoldDeltasForConnection( GetOwnerConnection() );
	}
	else if( IsComplete )
	{
		chain.ReleaseDeltasForConnection( GetOwnerConnection() );
	}

	if( IsComplete )
	{
		// The next chain in this response needs a snapshot of its own.
		ResetPendingItems();
	}
	return IsComplete;
}

void UKRConveyorChainRemoteCallObject::WriteItemRanges( FNetBitWriter& writer, const AKRConveyorChainSubsystem& subsystem )
{
	// Both totals go into every message, and the client compares them with what it has collected
	// so far.
	int32 TotalDesc = PendingDescRanges.Num();
	writer << TotalDesc;
	ChainPayload::FDeferredCount DescInMessage( writer );
	int32 TotalSpacing = PendingSpacingRanges.Num();
	writer << TotalSpacing;
	ChainPayload::FDeferredCount SpacingInMessage( writer );

	const int32 DescStart = PendingDescSendIndex;
	// The size is tested before each run, with some room kept back. When this loop stops for size,
	// the one below cannot start either, so spacing runs only follow the last class run. Of 300
	// class runs and 50 spacing runs, a message that takes 200 class runs can be followed by one
	// with 100 and 50.
	while( PendingDescSendIndex < TotalDesc && writer.GetNumBits() <= ChainPayload::MaxBitsBeforeRange )
	{
		FConveyorItemDescRange& Range = PendingDescRanges[ PendingDescSendIndex++ ];
		writer << Range.StartIndex << Range.EndIndex;
		WriteConveyorWireInt( writer, subsystem.GetItemDescriptorIndex( Range.ItemClass ) );
	}
	DescInMessage.Set( PendingDescSendIndex - DescStart );

	const int32 SpacingStart = PendingSpacingSendIndex;
	while( PendingSpacingSendIndex < TotalSpacing && writer.GetNumBits() <= ChainPayload::MaxBitsBeforeRange )
	{
		writer << PendingSpacingRanges[ PendingSpacingSendIndex++ ];
	}
	SpacingInMessage.Set( PendingSpacingSendIndex - SpacingStart );
}

void UKRConveyorChainRemoteCallObject::ReadItemResponse( FArchive& ar, UPackageMap& map, AKRConveyorChainSubsystem& subsystem )
{
	HasPendingItemClientRequest = false;
	int32 NumChains = 0;
	float ServerTime = 0.f;
	ar << NumChains << ServerTime;
	if( NumChains == 0 )
	{
		ResetPendingItems(); // The server has forgotten the chain that it had cut.
	}
	for( int32 NumLeft = NumChains; CheckArchiveCount( ar, NumLeft ) && NumLeft > 0; --NumLeft )
	{
		ReadItemsOfChain( ar, map, subsystem );
	}
	if( !ar.IsError() )
	{
		// The clock is only started once the whole response was read without error, but also if it
		// held no chain.
		subsystem.StartClientClock( ServerTime );
	}
}

void UKRConveyorChainRemoteCallObject::ReadItemsOfChain( FArchive& ar, UPackageMap& map, const AKRConveyorChainSubsystem& subsystem )
{
	AKRConveyorChainActor* const Chain = ChainPayload::ReadObject<AKRConveyorChainActor>( ar, map );
	int32 RemovalIndex = 0;
	int32 AdditionIndex = 0;
	int32 NumSlots = 0;
	ar << RemovalIndex << AdditionIndex << NumSlots;
	if( !Chain || PendingItemChainActor != Chain )
	{
		ResetPendingItems();
	}
	// The runs are read even if the chain is unknown or not owed, so that the next chain starts at
	// the right place.
	const bool IsComplete = ReadItemRanges( ar, NumSlots, subsystem );

	// A chain that has left and come back since the request is a new actor. It may have missed the first message, and asks for itself.
	const bool IsOwed = Chain && !ar.IsError() && RequestedItemChainActors.Contains( Chain );
	if( IsOwed && !IsComplete )
	{
		UE_LOG( LogConveyorChain, Verbose, TEXT( " ******* Recieved PARTIAL Item Update" ) );
		PendingItemChainActor = Chain;
		return;
	}
	if( IsOwed )
	{
		RequestedItemChainActors.Remove( Chain );
		Chain->NetUpdateBuildItemsFromRanges( NumSlots, PendingDescRanges, PendingSpacingRanges, RemovalIndex, AdditionIndex );
	}
	UE_CLOG( !Chain && !ar.IsError(), LogConveyorChain, Log, TEXT( "INVALID CHAIN ACTOR in Item Net Update" ) );
	ResetPendingItems();
}

bool UKRConveyorChainRemoteCallObject::ReadItemRanges( FArchive& ar, int32 numSlots, const AKRConveyorChainSubsystem& subsystem )
{
	constexpr int32 LeastBytesPerRange = 2 * sizeof( int32 );

	int32 TotalDesc = 0;
	int32 DescInMessage = 0;
	int32 TotalSpacing = 0;
	int32 SpacingInMessage = 0;
	ar << TotalDesc << DescInMessage << TotalSpacing << SpacingInMessage;
	// A chain cannot have more runs than slots, so larger totals are refused. The upper limit is
	// 8388608 slots, which bounds the number handed on to the chain.
	if( numSlots < 0 || numSlots > ChainPayload::MaxRingSlots || TotalDesc > numSlots || TotalSpacing > numSlots )
	{
		ar.SetError();
	}

	for( int32 NumLeft = DescInMessage; CheckArchiveCount( ar, NumLeft, LeastBytesPerRange ) && NumLeft > 0; --NumLeft )
	{
		FConveyorItemDescRange& Range = PendingDescRanges.AddDefaulted_GetRef();
		ar << Range.StartIndex << Range.EndIndex;
		Range.ItemClass = subsystem.GetItemDescriptor( ReadConveyorWireInt( ar ) );
	}
	for( int32 NumLeft = SpacingInMessage; CheckArchiveCount( ar, NumLeft, LeastBytesPerRange ) && NumLeft > 0; --NumLeft )
	{
		ar << PendingSpacingRanges.AddDefaulted_GetRef();
	}
	// A chain without items has two totals of 0 and is complete at once. After a read error this
	// result has no effect, since the caller then treats the chain as not owed.
	return PendingDescRanges.Num() >= TotalDesc && PendingSpacingRanges.Num() >= TotalSpacing;
}

// The send positions must go back to 0 together with the arrays they index. An old position would
// skip the first runs of the next chain.
void UKRConveyorChainRemoteCallObject::ResetPendingItems()
{
	PendingItemChainActor = nullptr;
	PendingDescRanges.Empty();
	PendingSpacingRanges.Empty();
	PendingDescSendIndex = PendingSpacingSendIndex = 0;
	PendingRemovalIndex = PendingAdditionIndex = INDEX_NONE;
}
