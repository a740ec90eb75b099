/*
 * Reads single array elements and keeps the raw bits of those with tracked object references, so
 * that they can be read again later without being resent.
 */
#include "Net/Serialization/FastArraySerializer.h"

#include "UObject/Class.h"

void FFastArraySerializer::ReadItem(FNetDeltaSerializeInfo& Parms, UScriptStruct* Struct, void* Item, int32 ReplicationID)
{
	const FBitReaderMark Start(*Parms.Reader);
	Parms.Map->ResetTrackedGuids(true);
	Parms.Struct = Struct;
	Parms.Data = Item;
	Parms.NetSerializeCB->NetSerializeStruct(Parms);

	// Bits kept from an older version would otherwise overwrite this newer one when they are read
	// again.
	WaitingItems.Remove(ReplicationID);
	if (!Parms.Map->GetTrackedReferences().IsEmpty() && !Parms.Reader->IsError())
	{
		FWaitingItem& Waiting = WaitingItems.Add(ReplicationID);
		Waiting.References = Parms.Map->GetTrackedReferences();
		Start.Copy(*Parms.Reader, Waiting.Bits);
		Waiting.NumBits = Parms.Reader->GetPosBits() - Start.GetPos();
	}
	Parms.Map->ResetTrackedGuids(true);
}

void FFastArraySerializer::ReadWaitingItem(FNetDeltaSerializeInfo& Parms, UScriptStruct* Struct, void* Item, int32 ReplicationID)
{
	// Taken as a copy, because ReadItem removes this entry from the map and may add a new one.
	const FWaitingItem Waiting = WaitingItems[ReplicationID];
	FNetBitReader Reader(Parms.Map, Waiting.Bits.GetData(), Waiting.NumBits);
	Parms.Reader = &Reader;
	ReadItem(Parms, Struct, Item, ReplicationID);
	Parms.Reader = nullptr;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(FastArraySerializer)
