/*
 * Refers to objects by place and number instead of by address. A weak pointer stores an index into
 * GUObjectArray and a serial number, and resolves only while the item there still has that number.
 * A lazy pointer adds a GUID. A shared table, guarded by a lock, maps GUIDs to weak pointers and
 * back, so the object can be looked up again when the pointer's own weak pointer gives null.
 */
#include "UObject/WeakObjectPtr.h"

#include "Misc/Guid.h"
#include "UObject/LazyObjectPtr.h"
#include "UObject/Object.h"
#include "UObject/UObjectArray.h"

FWeakObjectPtr& FWeakObjectPtr::operator=(const UObject* Object)
{
	// The object may be marked as garbage. Get then returns null, but an object that is being destroyed can still identify itself by a weak pointer.
	if (Object)
	{
		ObjectIndex = GUObjectArray.ObjectToIndex(Object);
		ObjectSerialNumber = GUObjectArray.AllocateSerialNumber(ObjectIndex);
	}
	else
	{
		Reset();
	}
	return *this;
}

namespace
{
	UObject* Resolve(int32 Index, int32 SerialNumber, EInternalObjectFlags Unwanted)
	{
		// Number 0 has to fail before the comparison, since an item that was never given a number
		// holds 0 too and would match.
		const FUObjectItem* Item = SerialNumber != 0 ? GUObjectArray.IndexToObject(Index) : nullptr;
		return Item && Item->SerialNumber.load(std::memory_order_acquire) == SerialNumber && !Item->HasAnyFlags(Unwanted) ? static_cast<UObject*>(Item->Object)
																														  : nullptr;
	}
}

UObject* FWeakObjectPtr::Get(bool bEvenIfGarbage) const
{
	constexpr EInternalObjectFlags Gone = EInternalObjectFlags(int32(EInternalObjectFlags::Unreachable) | int32(EInternalObjectFlags::Garbage));
	return Resolve(ObjectIndex, ObjectSerialNumber, bEvenIfGarbage ? EInternalObjectFlags::Unreachable : Gone);
}

UObject* FWeakObjectPtr::GetEvenIfUnreachable() const { return Resolve(ObjectIndex, ObjectSerialNumber, EInternalObjectFlags::None); }

// ---------------------------------------------------------------------------------------------------------------------

namespace
{
	/** Keeps the GUIDs of objects that lazy pointers refer to. */
	struct FLazyObjects
	{
		std::mutex Lock;
		TMap<FGuid, FWeakObjectPtr> Objects;
		TMap<FWeakObjectPtr, FGuid> Ids;

		static FLazyObjects& Get()
		{
			// The table is never deleted, so it can still be used while static objects are being
			// destroyed.
			static FLazyObjects& Table = *new FLazyObjects;
			return Table;
		}
	};
}

FLazyObjectPtr& FLazyObjectPtr::operator=(const UObject* Object)
{
	Reset();
	if (Object)
	{
		WeakPtr = Object;
		FLazyObjects& Table = FLazyObjects::Get();
		std::lock_guard Guard(Table.Lock);
		FGuid& Id = Table.Ids.FindOrAdd(WeakPtr);
		if (!Id.IsValid())
		{
			Id = FGuid::NewGuid();
			Table.Objects.Add(Id, WeakPtr);
		}
		ObjectID = Id;
	}
	return *this;
}

UObject* FLazyObjectPtr::Get() const
{
	UObject* Object = WeakPtr.Get();
	if (!Object && ObjectID.IsValid())
	{
		FLazyObjects& Table = FLazyObjects::Get();
		std::lock_guard Guard(Table.Lock);
		// An unknown id leaves WeakPtr null, so the next call searches again and finds an object
		// that was entered in the meantime.
		WeakPtr = Table.Objects.FindRef(ObjectID);
		Object = WeakPtr.Get();
	}
	return Object;
}
