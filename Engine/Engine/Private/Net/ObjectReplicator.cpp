/*
 * Sends the changed properties of one object through its channel and applies received ones at the
 * other end. Write puts plain values first and custom deltas second, and Read walks the same two
 * parts in that order. Receiving is a cycle: BeginReceive opens it, KeepOldValue saves values
 * before they are overwritten, and CallNotifies closes it and compares them with the new ones.
 * Values with references stay in Waiting as raw bits, and unfinished custom deltas in
 * WaitingCustom as item indices, until ReadArrived tries them again.
 */
#include "Engine/ActorChannel.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Engine/PackageMapClient.h"
#include "Net/RepLayout.h"
#include "NetPrivate.h"
#include "UObject/UnrealType.h"

namespace
{
	/** Writes and reads structs inside of a custom delta. */
	struct FStructSerializer final : public INetSerializeCB
	{
		void NetSerializeStruct(FNetDeltaSerializeInfo& Params) override
		{
			FBitArchive& Ar = Params.Writer ? static_cast<FBitArchive&>(*Params.Writer) : *Params.Reader;
			const UScriptStruct* Struct = Cast<UScriptStruct>(Params.Struct);
			ICppStructOps* Ops = Struct ? Struct->GetCppStructOps() : nullptr;
			if (Ops && Ops->HasNetSerializer())
			{
				bool bSuccess = true;
				// A false return means that a reference could not be resolved yet. It is collected
				// with |= so that a later struct does not erase the report of an earlier one.
				// bSuccess is separate: it spoils the whole archive.
				Params.bOutHasMoreUnmapped |= !Ops->NetSerialize(Ar, Params.Map, bSuccess, Params.Data);
				if (!bSuccess)
				{
					Ar.SetError();
				}
				return;
			}
			FRepLayout().SerializePropertiesForStruct(Params.Struct, Ar, Params.Map, Params.Data, Params.bOutHasMoreUnmapped);
		}
	};

	FStructSerializer StructSerializer;
}

FObjectReplicator::FObjectReplicator(UObject* InObject, UActorChannel* InChannel)
	: Object(InObject)
	, Channel(InChannel)
	, Layout(InChannel->Connection->Driver->GetRepLayout(InObject->GetClass()))
{
	Guid = Channel->Connection->GetPackageMap()->GetNetGUIDFromObject(InObject);
}

FObjectReplicator::~FObjectReplicator()
{
	for (const FNotify& Notify : Notifies)
	{
		ForgetOldValue(Notify); // left over from a message that could not be read to its end
	}
}

void FObjectReplicator::MakeInfo(FNetDeltaSerializeInfo& Info, int32 Item) const
{
	UObject* Target = Object.Get(true);
	const FRepLayout::FItem& Entry = Layout->GetItems()[Item];
	Info.Map = Channel->Connection->PackageMap;
	Info.Connection = Channel->Connection;
	Info.Object = Target;
	Info.Data = reinterpret_cast<uint8*>(Target) + Entry.Offset;
	// The cast is not checked, so Item must be a struct property, as items with a custom delta
	// are.
	Info.Struct = CastField<FStructProperty>(Entry.Property)->Struct;
	Info.NetSerializeCB = &StructSerializer;
}

static ICppStructOps* GetOps(const FRepLayout::FItem& Item) { return CastField<FStructProperty>(Item.Property)->Struct->GetCppStructOps(); }

// ---------------------------------------------------------------------------------------------------------------------
// Server. A message is a list of handles with their values, a zero, and a list of handles with custom deltas and their sizes. A handle is the property's
// RepIndex plus one, so it depends only on the types, which both ends compare (UNetDriver::GetVersion).

bool FObjectReplicator::HasChanges() const { return Shared->GetVersion() > SentVersion; }

// Both end marks are written even if no property is, so the caller must go by the return value and
// not by the size. bOutReliable is only ever set to true here, so the caller has to initialize it.
bool FObjectReplicator::Write(FNetBitWriter& Writer, const FReplicationFlags& Flags, bool& bOutReliable)
{
	const uint32 Conditions = Flags.GetConditions();
	if (ConditionsDiffer(Flags))
	{
		SentVersion = 0; // this connection has never received some of the properties that it may receive now
	}
	SentConditions = Conditions;

	// Both parts must compare with the version from before this call. With SentVersion 5 and a
	// shared version of 8, custom deltas changed at 6 to 8 are written, and HasChanges is false
	// afterwards.
	const uint32 Since = SentVersion;
	SentVersion = Shared->GetVersion();
	bool bWrote = Shared->Write(Writer, Since, Conditions, Channel->Connection->Driver->GetSharedMap());
	uint32 End = 0;
	Writer.SerializeIntPacked(End);

	if (Shared->HasCustomDeltas())
	{
		for (int32 Index = 0; Index < Layout->GetItems().Num(); ++Index)
		{
			const FRepLayout::FItem& Item = Layout->GetItems()[Index];
			// Conditions has one bit per condition: with a value of 8, only an item with Condition
			// 3 passes, since 8 >> 3 & 1 is 1. WriteCustomDelta stands last because it writes and
			// replaces the saved state.
			if (Item.bIsCustomDelta && Shared->GetChange(Index) > Since && (Conditions >> Item.Condition & 1) && Shared->IsActive(Item)
				&& WriteCustomDelta(Writer, Index))
			{
				bWrote = bOutReliable = true; // the next delta builds on this one, so it must arrive
			}
		}
	}
	Writer.SerializeIntPacked(End);
	return bWrote;
}

bool FObjectReplicator::WriteCustomDelta(FNetBitWriter& Writer, int32 Item)
{
	// The delta goes into a writer of its own first, because its size in bits has to be sent ahead
	// of it.
	FNetBitWriter Delta(Writer.PackageMap, 1024);
	FNetDeltaSerializeInfo Info;
	MakeInfo(Info, Item);
	Info.Writer = &Delta;
	TSharedPtr<INetDeltaBaseState>& State = CustomStates.FindOrAdd(Item);
	TSharedPtr<INetDeltaBaseState> NewState;
	Info.OldState = State.Get();
	Info.NewState = &NewState;
	void* const Data = Info.Data;
	const bool bWrote = GetOps(Layout->GetItems()[Item])->NetDeltaSerialize(Info, Data);
	// If no new state is produced, the old one remains the base of the next delta.
	if (NewState)
	{
		State = NewState;
	}
	if (!bWrote)
	{
		return false;
	}
	uint32 Handle = Layout->GetItems()[Item].RepIndex + 1u;
	uint32 NumBits = uint32(Delta.GetNumBits());
	Writer.SerializeIntPacked(Handle);
	Writer.SerializeIntPacked(NumBits);
	Writer.SerializeBits(Delta.GetData(), NumBits);
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Client

void FObjectReplicator::BeginReceive()
{
	if (!bIsReceiving)
	{
		bIsReceiving = true;
		Object->PreNetReceive();
	}
}

// Must run before the value is overwritten. The first copy in a cycle wins: if 10 becomes 20 and
// then 10 again before CallNotifies, the saved 10 equals the current value, and only
// REPNOTIFY_Always leads to a call. The entry in Notifies owns the memory until ForgetOldValue.
void FObjectReplicator::KeepOldValue(int32 Item)
{
	const FRepLayout::FItem& Entry = Layout->GetItems()[Item];
	if (Entry.Property->RepNotifyFunc.IsNone() || Notifies.ContainsByPredicate([Item](const FNotify& Each) { return Each.Item == Item; }))
	{
		return;
	}
	// A notify takes the bit of a bit field as a bool, and reads the whole byte.
	uint8* OldValue = static_cast<uint8*>(FMemory::MallocZeroed(Entry.Property->ElementSize, FMath::Max(Entry.Property->GetMinAlignment(), 8)));
	Entry.Property->InitializeElement(OldValue);
	Entry.Property->CopySingleValue(OldValue, reinterpret_cast<uint8*>(Object.Get()) + Entry.Offset);
	Notifies.Add({ Item, OldValue });
}

void FObjectReplicator::ForgetOldValue(const FNotify& Notify) const
{
	Layout->GetItems()[Notify.Item].Property->DestroyElement(Notify.OldValue);
	FMemory::Free(Notify.OldValue);
}

void FObjectReplicator::Read(FNetBitReader& Reader)
{
	BeginReceive();
	// An error leaves only the inner loop. The second part then finds the reader in error at its
	// first handle and ends too.
	for (int32 Part = 0; Part < 2; ++Part)
	{
		for (;;)
		{
			uint32 Handle = 0;
			Reader.SerializeIntPacked(Handle);
			if (Reader.IsError() || Handle == 0)
			{
				break;
			}
			const int32 Item = Layout->FindItem(int32(Handle - 1));
			// A plain value carries no size, so an unknown handle cannot be skipped and makes the
			// rest of the message unreadable.
			if (Item == INDEX_NONE || Layout->GetItems()[Item].bIsCustomDelta != (Part == 1))
			{
				Reader.SetError();
				break;
			}
			KeepOldValue(Item);
			if (Part == 0)
			{
				ReadItem(Reader, Item);
				continue;
			}
			uint32 NumBits = 0;
			Reader.SerializeIntPacked(NumBits);
			if (Reader.IsError() || NumBits > Reader.GetBitsLeft())
			{
				Reader.SetError();
				break;
			}
			// A separate reader holds just the bits of this delta, so reading too far cannot run
			// into the next handle.
			FNetBitReader Delta(Reader.PackageMap);
			Delta.SetData(Reader, NumBits);
			ReadCustomDelta(&Delta, Item);
			if (Delta.IsError())
			{
				Reader.SetError();
				break;
			}
		}
	}
}

void FObjectReplicator::ReadItem(FNetBitReader& Reader, int32 Item)
{
	const FRepLayout::FItem& Entry = Layout->GetItems()[Item];
	UPackageMap* Map = Reader.PackageMap;
	const FBitReaderMark Start(Reader);
	Map->ResetTrackedGuids(true);
	Entry.Property->NetSerializeItem(Reader, Map, reinterpret_cast<uint8*>(Object.Get()) + Entry.Offset);
	// References that were found may be tracked too, if the object belongs to a world. Waiting can
	// therefore hold values with nothing missing, which is why IsWaiting asks for HasMissing.
	if (!Map->GetTrackedReferences().IsEmpty() && !Reader.IsError())
	{
		FWaitingValue Value;
		Start.Copy(Reader, Value.Bits);
		Value.NumBits = Reader.GetPosBits() - Start.GetPos();
		Value.References = Map->GetTrackedReferences();
		Waiting.Add(Item, MoveTemp(Value));
	}
	else
	{
		// Bits of an older value must go, or ReadArrived could later overwrite the newer value
		// with them.
		Waiting.Remove(Item);
	}
	Map->ResetTrackedGuids(false);
}

// Without a reader, this asks the struct to resolve the references it still lacks. The result
// tells whether some were found.
bool FObjectReplicator::ReadCustomDelta(FNetBitReader* Reader, int32 Item)
{
	FNetDeltaSerializeInfo Info;
	MakeInfo(Info, Item);
	Info.Reader = Reader;
	Info.bUpdateUnmappedObjects = Reader == nullptr;
	void* const Data = Info.Data;
	Info.Map->ResetTrackedGuids(true);
	const bool bRead = GetOps(Layout->GetItems()[Item])->NetDeltaSerialize(Info, Data);
	Info.Map->ResetTrackedGuids(false);
	if (Reader && !bRead)
	{
		Reader->SetError();
	}
	if (Info.bOutHasMoreUnmapped)
	{
		WaitingCustom.Add(Item);
	}
	else
	{
		WaitingCustom.Remove(Item);
	}
	return Info.bOutSomeObjectsWereMapped;
}

bool FObjectReplicator::IsWaiting() const
{
	for (const TPair<int32, FWaitingValue>& Pair : Waiting)
	{
		if (Pair.Value.References.HasMissing())
		{
			return true;
		}
	}
	return WaitingCustom.Num() > 0;
}

bool FObjectReplicator::ReadArrived()
{
	if (!Object.IsValid())
	{
		Waiting.Reset();
		WaitingCustom.Reset();
		return false;
	}
	UPackageMap* Map = Channel->Connection->PackageMap;
	TArray<int32> Items;
	// ReadItem adds to and removes from Waiting, so the loop runs over a copy of the keys. The
	// value is copied for the same reason, as its bits are read while its entry is replaced.
	Waiting.GetKeys(Items);
	for (const int32 Item : Items)
	{
		if (Waiting[Item].References.HasArrivals(*Map))
		{
			const FWaitingValue Value = Waiting[Item];
			BeginReceive();
			KeepOldValue(Item);
			FNetBitReader Reader(Map, Value.Bits.GetData(), Value.NumBits);
			ReadItem(Reader, Item);
		}
	}
	for (const int32 Item : WaitingCustom.Array())
	{
		const int32 NumNotifies = Notifies.Num();
		// Whether the value will change is known only after the attempt, so the old value is saved
		// first and taken back if nothing was mapped. The count makes sure that an entry from
		// earlier in the cycle is not taken instead.
		KeepOldValue(Item);
		if (ReadCustomDelta(nullptr, Item))
		{
			BeginReceive();
		}
		else if (Notifies.Num() > NumNotifies)
		{
			ForgetOldValue(Notifies.Pop()); // the object that the value refers to is still missing
		}
	}
	return bIsReceiving;
}

void FObjectReplicator::CallNotifies()
{
	const bool bTell = bIsReceiving && Object.IsValid();
	// Cleared before the callbacks, so that a message received during one of them opens a new
	// cycle.
	bIsReceiving = false;
	if (bTell)
	{
		Object->PostNetReceive();
	}
	// A notify may lead to further messages for this object.
	const TArray<FNotify> Calls = MoveTemp(Notifies);
	for (const FNotify& Call : Calls)
	{
		const FRepLayout::FItem& Item = Layout->GetItems()[Call.Item];
		// Fetched anew for each call, because an earlier notify may have destroyed the object. The
		// remaining old values are still released below.
		UObject* Target = Object.Get();
		const bool bChanged = Item.bIsCustomDelta || Item.NotifyCondition == REPNOTIFY_Always
			|| (Target && !Item.Property->Identical(reinterpret_cast<uint8*>(Target) + Item.Offset, Call.OldValue));
		if (UFunction* Function = bTell && Target && bChanged ? Target->FindFunction(Item.Property->RepNotifyFunc) : nullptr)
		{
			// A notify with a parameter receives the old value.
			const FProperty* Parameter = static_cast<const FProperty*>(Function->ChildProperties);
			uint8* Parms = static_cast<uint8*>(__builtin_alloca_with_align(Function->ParmsSize + 1, 16 * 8));
			Function->InitializeStruct(Parms);
			// Only the first parameter is looked at. If its type differs from the property's, it
			// keeps its initial value.
			if (Parameter && Parameter->SameType(Item.Property))
			{
				Parameter->CopySingleValue(Parameter->ContainerPtrToValuePtr<void>(Parms), Call.OldValue);
			}
			Target->ProcessEvent(Function, Parms);
			Function->DestroyStruct(Parms);
		}
		ForgetOldValue(Call);
	}
	if (bTell && Object.IsValid())
	{
		Object->PostRepNotifies();
	}
}
