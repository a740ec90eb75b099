#pragma once

#include "Containers/ArrayView.h"
#include "Containers/Map.h"
#include "UObject/CoreNet.h"
#include "FastArraySerializer.generated.h"

struct FFastArraySerializer;

/** The base of the elements of a fast array. */
USTRUCT()
struct FFastArraySerializerItem
{
	GENERATED_USTRUCT_BODY()

	/** Identifies the element on the server and all clients while it is in the array. Its index may differ between them. */
	UPROPERTY(NotReplicated)
	int32 ReplicationID = INDEX_NONE;

	/** Is increased each time the element is marked as changed. */
	UPROPERTY(NotReplicated)
	int32 ReplicationKey = INDEX_NONE;

	UPROPERTY(NotReplicated)
	int32 MostRecentArrayReplicationKey = INDEX_NONE;

	FFastArraySerializerItem() = default;
	// A copy counts as a new element, so it does not take over the ID and the key.
	FFastArraySerializerItem(const FFastArraySerializerItem&) {}
	FFastArraySerializerItem(FFastArraySerializerItem&& Other) = default;
	FFastArraySerializerItem& operator=(const FFastArraySerializerItem& Other)
	{
		if (this != &Other)
		{
			ReplicationID = ReplicationKey = MostRecentArrayReplicationKey = INDEX_NONE;
		}
		return *this;
	}
	FFastArraySerializerItem& operator=(FFastArraySerializerItem&& Other) = default;

	// These functions are called on clients. The struct of the elements defines functions of the same names to be told of the changes.
	void PreReplicatedRemove(const FFastArraySerializer& InArraySerializer) {}
	void PostReplicatedAdd(const FFastArraySerializer& InArraySerializer) {}
	void PostReplicatedChange(const FFastArraySerializer& InArraySerializer) {}
	FString GetDebugString() { return FString(); }
};

/** Which elements of a fast array a connection has received, and in which version. */
class FNetFastTArrayBaseState : public INetDeltaBaseState
{
public:
	TMap<int32, int32> IDToCLMap; // from ReplicationID to ReplicationKey
	int32 ArrayReplicationKey = INDEX_NONE;

	virtual bool IsStateEqual(INetDeltaBaseState* OtherState) override
	{
		return ArrayReplicationKey == static_cast<FNetFastTArrayBaseState*>(OtherState)->ArrayReplicationKey;
	}
};

/**
 * The base of a struct with one array, of which only the changed elements are sent.
 *
 * The struct has a function NetDeltaSerialize that calls FastArrayDeltaSerialize, and the trait WithNetDeltaSerializer.
 * Code that changes an element must call MarkItemDirty, and code that removes one must call MarkArrayDirty.
 */
USTRUCT()
struct NETCORE_API FFastArraySerializer
{
	GENERATED_USTRUCT_BODY()

	/** From ReplicationID to the element's index in the array. It is rebuilt when it is needed. */
	TMap<int32, int32> ItemMap;
	int32 IDCounter = 0;

	UPROPERTY(NotReplicated)
	int32 ArrayReplicationKey = 0;

	template<typename ItemType> void MarkItemDirty(ItemType& Item)
	{
		if (Item.ReplicationID == INDEX_NONE)
		{
			Item.ReplicationID = ++IDCounter;
		}
		++Item.ReplicationKey;
		MarkArrayDirty();
	}
	void MarkArrayDirty()
	{
		ItemMap.Reset();
		++ArrayReplicationKey;
	}

	// These functions are called on clients, once for each message. The struct of the array defines functions of the same names to be told of the changes.
	void PreReplicatedRemove(const TArrayView<int32>& RemovedIndices, int32 FinalSize) {}
	void PostReplicatedAdd(const TArrayView<int32>& AddedIndices, int32 FinalSize) {}
	void PostReplicatedChange(const TArrayView<int32>& ChangedIndices, int32 FinalSize) {}

	template<typename Type, typename SerializerType>
	static bool FastArrayDeltaSerialize(TArray<Type>& Items, FNetDeltaSerializeInfo& Parms, SerializerType& ArraySerializer);

private:
	/** The received bytes of an element that refers to objects. It is read again when these objects become known. */
	struct FWaitingItem
	{
		TArray<uint8> Bits;
		int64 NumBits = 0;
		FNetReferences References;
	};
	TMap<int32, FWaitingItem> WaitingItems;

	/** Reads an element, and keeps its bytes if one of its references may still change its target. */
	void ReadItem(FNetDeltaSerializeInfo& Parms, UScriptStruct* Struct, void* Item, int32 ReplicationID);
	void ReadWaitingItem(FNetDeltaSerializeInfo& Parms, UScriptStruct* Struct, void* Item, int32 ReplicationID);

	template<typename Type, typename SerializerType> static bool Write(TArray<Type>& Items, FNetDeltaSerializeInfo& Parms, SerializerType& Array);
	template<typename Type, typename SerializerType> static bool Read(TArray<Type>& Items, FNetDeltaSerializeInfo& Parms, SerializerType& Array);
	/** Calls the functions that tell the elements and the array of their changes. Then removes the elements that the server no longer has. */
	template<typename Type, typename SerializerType>
	static void FinishRead(TArray<Type>& Items, SerializerType& Array, TArray<int32>& Removed, TArray<int32>& Added, TArray<int32>& Changed);
	template<typename Type, typename SerializerType> static bool UpdateWaiting(TArray<Type>& Items, FNetDeltaSerializeInfo& Parms, SerializerType& Array);
	template<typename Type> void MapItems(const TArray<Type>& Items)
	{
		if (ItemMap.Num() != Items.Num())
		{
			ItemMap.Reset();
			for (int32 Index = 0; Index < Items.Num(); ++Index)
			{
				ItemMap.Add(Items[Index].ReplicationID, Index);
			}
		}
	}
};

template<typename Type, typename SerializerType>
bool FFastArraySerializer::FastArrayDeltaSerialize(TArray<Type>& Items, FNetDeltaSerializeInfo& Parms, SerializerType& ArraySerializer)
{
	if (Parms.Writer)
	{
		return Write(Items, Parms, ArraySerializer);
	}
	return Parms.bUpdateUnmappedObjects ? UpdateWaiting(Items, Parms, ArraySerializer) : Read(Items, Parms, ArraySerializer);
}

template<typename Type, typename SerializerType> bool FFastArraySerializer::Write(TArray<Type>& Items, FNetDeltaSerializeInfo& Parms, SerializerType& Array)
{
	const FNetFastTArrayBaseState* Old = static_cast<const FNetFastTArrayBaseState*>(Parms.OldState);
	if (Old && Old->ArrayReplicationKey == Array.ArrayReplicationKey)
	{
		return false;
	}

	TSharedRef<FNetFastTArrayBaseState> New = MakeShared<FNetFastTArrayBaseState>();
	New->ArrayReplicationKey = Array.ArrayReplicationKey;
	New->IDToCLMap.Reserve(Items.Num());
	TArray<int32, TInlineAllocator<32>> Changed;
	int32 NumKept = 0;
	for (int32 Index = 0; Index < Items.Num(); ++Index)
	{
		Type& Item = Items[Index];
		if (Item.ReplicationID == INDEX_NONE)
		{
			Item.ReplicationID = ++Array.IDCounter; // the element was added without a call of MarkItemDirty
			Item.ReplicationKey = 0;
		}
		New->IDToCLMap.Add(Item.ReplicationID, Item.ReplicationKey);
		const int32* OldKey = Old ? Old->IDToCLMap.Find(Item.ReplicationID) : nullptr;
		NumKept += OldKey != nullptr;
		if (!OldKey || *OldKey != Item.ReplicationKey)
		{
			Changed.Add(Index);
		}
	}
	TArray<uint32, TInlineAllocator<32>> Removed;
	if (Old && NumKept < Old->IDToCLMap.Num())
	{
		for (const TPair<int32, int32>& Pair : Old->IDToCLMap)
		{
			if (!New->IDToCLMap.Contains(Pair.Key))
			{
				Removed.Add(Pair.Key);
			}
		}
	}
	*Parms.NewState = New;
	if (Old && Changed.IsEmpty() && Removed.IsEmpty())
	{
		return false;
	}

	FBitWriter& Writer = *Parms.Writer;
	uint32 NumRemoved = Removed.Num();
	uint32 NumChanged = Changed.Num();
	Writer.SerializeIntPacked(NumRemoved);
	Writer.SerializeIntPacked(NumChanged);
	for (uint32& ID : Removed)
	{
		Writer.SerializeIntPacked(ID);
	}
	for (const int32 Index : Changed)
	{
		uint32 ID = Items[Index].ReplicationID;
		Writer.SerializeIntPacked(ID);
		Parms.Struct = Type::StaticStruct();
		Parms.Data = &Items[Index];
		Parms.NetSerializeCB->NetSerializeStruct(Parms);
	}
	return true;
}

template<typename Type, typename SerializerType> bool FFastArraySerializer::Read(TArray<Type>& Items, FNetDeltaSerializeInfo& Parms, SerializerType& Array)
{
	FBitReader& Reader = *Parms.Reader;
	uint32 NumRemoved = 0;
	uint32 NumChanged = 0;
	Reader.SerializeIntPacked(NumRemoved);
	Reader.SerializeIntPacked(NumChanged);
	if (Reader.IsError() || (int64(NumRemoved) + NumChanged) * 8 > Reader.GetBitsLeft())
	{
		Reader.SetError();
		return false;
	}

	Array.MapItems(Items);
	TArray<int32> RemovedIndices;
	for (uint32 Count = 0; Count < NumRemoved; ++Count)
	{
		uint32 ID = 0;
		Reader.SerializeIntPacked(ID);
		if (const int32* Index = Array.ItemMap.Find(int32(ID)))
		{
			RemovedIndices.AddUnique(*Index);
			Array.WaitingItems.Remove(int32(ID));
		}
	}

	TArray<int32> AddedIndices;
	TArray<int32> ChangedIndices;
	for (uint32 Count = 0; Count < NumChanged && !Reader.IsError(); ++Count)
	{
		uint32 ID = 0;
		Reader.SerializeIntPacked(ID);
		const int32* Known = Array.ItemMap.Find(int32(ID));
		const int32 Index = Known ? *Known : Items.AddDefaulted();
		(Known ? ChangedIndices : AddedIndices).Add(Index);
		Items[Index].ReplicationID = int32(ID);
		++Items[Index].ReplicationKey;
		Array.ItemMap.Add(int32(ID), Index);
		Array.ReadItem(Parms, Type::StaticStruct(), &Items[Index], int32(ID));
	}
	if (Reader.IsError())
	{
		return false;
	}
	Parms.bOutHasMoreUnmapped = Array.WaitingItems.Num() > 0;
	FinishRead(Items, Array, RemovedIndices, AddedIndices, ChangedIndices);
	return true;
}

template<typename Type, typename SerializerType>
void FFastArraySerializer::FinishRead(TArray<Type>& Items, SerializerType& Array, TArray<int32>& Removed, TArray<int32>& Added, TArray<int32>& Changed)
{
	const int32 FinalSize = Items.Num() - Removed.Num();
	if (Removed.Num() > 0)
	{
		for (const int32 Index : Removed)
		{
			Items[Index].PreReplicatedRemove(Array);
		}
		Array.PreReplicatedRemove(Removed, FinalSize);
	}
	for (const int32 Index : Added)
	{
		Items[Index].PostReplicatedAdd(Array);
	}
	if (Added.Num() > 0)
	{
		Array.PostReplicatedAdd(Added, FinalSize);
	}
	for (const int32 Index : Changed)
	{
		Items[Index].PostReplicatedChange(Array);
	}
	if (Changed.Num() > 0)
	{
		Array.PostReplicatedChange(Changed, FinalSize);
	}
	if (Removed.Num() > 0)
	{
		Removed.Sort();
		for (int32 Place = Removed.Num() - 1; Place >= 0; --Place)
		{
			Items.RemoveAtSwap(Removed[Place]);
		}
		Array.ItemMap.Reset();
	}
}

template<typename Type, typename SerializerType>
bool FFastArraySerializer::UpdateWaiting(TArray<Type>& Items, FNetDeltaSerializeInfo& Parms, SerializerType& Array)
{
	Array.MapItems(Items);
	TArray<int32> ChangedIndices;
	TArray<int32> WaitingIDs;
	Array.WaitingItems.GetKeys(WaitingIDs);
	for (const int32 ID : WaitingIDs)
	{
		const int32* Index = Array.ItemMap.Find(ID);
		if (Index && Array.WaitingItems[ID].References.HasArrivals(*Parms.Map))
		{
			Array.ReadWaitingItem(Parms, Type::StaticStruct(), &Items[*Index], ID);
			ChangedIndices.Add(*Index);
		}
	}
	for (const int32 Index : ChangedIndices)
	{
		Items[Index].PostReplicatedChange(Array);
	}
	if (ChangedIndices.Num() > 0)
	{
		Array.PostReplicatedChange(ChangedIndices, Items.Num());
		Parms.bOutSomeObjectsWereMapped = true;
	}
	Parms.bOutHasMoreUnmapped = Array.WaitingItems.Num() > 0;
	return true;
}
