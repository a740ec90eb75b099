#pragma once

#include "Templates/SubclassOf.h"
#include "UObject/CoreNet.h"
#include "UObject/StructOpsTypeTraits.h"
#include "KRConveyorChainDeltas.generated.h"

class AKRConveyorChainActor;
class UKRItemDescriptor;
class UNetConnection;

/** Records that an item has left a chain. A new entry is a lead grab: the front item has left through the output. */
struct FConveyorItemRemovalItem
{
	/** The ItemClassIndex that marks a lead grab. */
	static constexpr uint32 LeadGrabClassIndex = MAX_uint16;

	bool IsLeadGrab() const { return IndexDistanceFromFront == 0 && ItemClassIndex == LeadGrabClassIndex; }

	/** How many items were in front of the removed one. */
	uint32 IndexDistanceFromFront = 0;
	/** The index of the item's class in the item table of the chain subsystem. */
	uint32 ItemClassIndex = LeadGrabClassIndex;
	/** On a client, whether the item has been removed already. */
	bool WasHandled = false;
};

/** Records that an item has entered a chain. */
USTRUCT()
struct FConveyorItemAdditionItem
{
	GENERATED_BODY()

	/** The time on the server's factory clock at which the item entered. On a client it is an estimate. */
	float AddedAtTime = -1.f;

	UPROPERTY()
	TSubclassOf<UKRItemDescriptor> ItemClass;
};

/**
 * Keeps the indices of a ring in which a chain records its changes for the clients. The subclasses hold the entries and define their format.
 *
 * The server sends each connection the entries from that connection's base index to the current index. A client stores them in the same slots of its
 * own ring and applies them in its factory tick. Whenever a client cannot follow, it asks for the chain's complete item state.
 */
USTRUCT()
struct TESSELLARIS_API FConveyorDeltaRing
{
	GENERATED_BODY()

	/** Counts, indices and ages are written as integers below this bound. */
	static constexpr uint32 WireBound = MAX_uint16;

	int32 GetNextSlot( int32 slot ) const { return slot + 1 < MaxItems ? slot + 1 : 0; }

	// --- Server ---

	/** Returns whether any connection needs the changes. */
	bool IsRecording() const { return !ConnectionToBaseIndex.IsEmpty(); }

	// --- Client ---

	/** Returns whether there are received entries that have not been applied completely. */
	bool HasWaitingEntries() const { return LastIndex != CurrentIndex; }
	int32 GetNumWaiting() const { return HasWaitingEntries() ? GetDistance( LastIndex, CurrentIndex ) : 0; }
	/** Forgets the received entries, and expects the next delta at the index that came with a complete item state. */
	void RestartAt( int32 index );

	AKRConveyorChainActor* ChainActor = nullptr;

	/** The size of the ring. It is the same on both sides, and 0 until the chain begins play. */
	int32 MaxItems = 0;
	/** The slot of the next entry that is recorded or received. On a client it is INDEX_NONE until an item state has arrived. */
	int32 CurrentIndex = INDEX_NONE;
	/** On a client, the slot of the first entry that still waits. */
	int32 LastIndex = INDEX_NONE;

	/** On the server, the first slot that each connection still needs, or INDEX_NONE if the connection has fallen too far behind. */
	TMap<UNetConnection*, int32> ConnectionToBaseIndex;

protected:
	/** The start of a delta: which slots its entries are for. */
	struct FHeader
	{
		int32 BaseIndex = 0;
		int32 Count = 0;
	};

	void InitializeIndices( AKRConveyorChainActor& chain );
	/** Returns the number of steps from one slot forward to another. */
	int32 GetDistance( int32 from, int32 to ) const { return to - from + ( to < from ? MaxItems : 0 ); }

	/** Returns the slot for a new entry and moves on. A connection that is about to be overtaken loses its base index. */
	int32 ClaimSlot();
	/** Writes the header for the connection, and moves its base index on. Returns false if there is nothing to send. A reset has a count of 0. */
	bool WriteHeader( const FNetDeltaSerializeInfo& info, FHeader& out_header );

	/** Reads a header. Returns false if no entries follow because the server has sent a reset. */
	bool ReadHeader( FBitReader& reader, const TCHAR* entryName, FHeader& out_header ) const;
	/** Returns whether the entries of a delta continue the received ones and have room. */
	bool CanStore( const FHeader& header ) const;
	/** Moves the current index past the entries of a delta, or asks for the item state if they could not be stored. */
	void FinishReading( const FHeader& header, const TCHAR* entryName );
	FString GetChainName() const;

private:
	/** On a client, how many entries were received while an item state was on its way. */
	int32 mNumReceivedWhileWaiting = 0;
	/** On a client, whether an item state has arrived and no delta has continued it yet. */
	bool mMayReceiveOldDeltas = false;
};

/** The items that have left a chain. A delta that holds only lead grabs needs no bits for its entries. */
USTRUCT()
struct TESSELLARIS_API FConveyorItemRemovalItems : public FConveyorDeltaRing
{
	GENERATED_BODY()

	void Initialize( AKRConveyorChainActor& chain );
	void Record( const FConveyorItemRemovalItem& entry ) { RemovalItems[ ClaimSlot() ] = entry; }
	bool NetDeltaSerialize( FNetDeltaSerializeInfo& info );

	TArray<FConveyorItemRemovalItem> RemovalItems;

private:
	void WriteEntries( FBitWriter& writer, const FHeader& header ) const;
	void Read( FBitReader& reader );
};

template<> struct TStructOpsTypeTraits<FConveyorItemRemovalItems> : public TStructOpsTypeTraitsBase2<FConveyorItemRemovalItems>
{
	enum
	{
		WithNetDeltaSerializer = true
	};
};

/** The items that have entered a chain. An entry is sent as its age in milliseconds and its index in the item table. */
USTRUCT()
struct TESSELLARIS_API FConveyorItemAdditionItems : public FConveyorDeltaRing
{
	GENERATED_BODY()

	void Initialize( AKRConveyorChainActor& chain );
	void Record( TSubclassOf<UKRItemDescriptor> itemClass );
	bool NetDeltaSerialize( FNetDeltaSerializeInfo& info );

	UPROPERTY()
	TArray<FConveyorItemAdditionItem> AdditionItems;

	/** On the server, the factory clock at the chain's latest tick. */
	float CurrentSubsystemTime = 0.f;

private:
	void WriteEntries( FBitWriter& writer, const FHeader& header ) const;
	void Read( FBitReader& reader );
};

template<> struct TStructOpsTypeTraits<FConveyorItemAdditionItems> : public TStructOpsTypeTraitsBase2<FConveyorItemAdditionItems>
{
	enum
	{
		WithNetDeltaSerializer = true
	};
};

/** Writes an integer below FConveyorDeltaRing::WireBound. Any other value, such as INDEX_NONE, is written as the largest one. */
void WriteConveyorWireInt( FArchive& ar, uint32 value );
/** Reads what WriteConveyorWireInt has written. */
int32 ReadConveyorWireInt( FArchive& ar );
