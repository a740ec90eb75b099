#pragma once

#include "CoreTypes.h"

class UObject;

/** Refers to an object without keeping it alive: null once the object is marked as garbage or gone. */
struct COREUOBJECT_API FWeakObjectPtr
{
	FWeakObjectPtr() = default;
	FWeakObjectPtr(TYPE_OF_NULLPTR) {}
	FWeakObjectPtr(const UObject* Object) { *this = Object; }

	FWeakObjectPtr& operator=(const UObject* Object);
	FWeakObjectPtr& operator=(TYPE_OF_NULLPTR)
	{
		Reset();
		return *this;
	}

	void Reset()
	{
		ObjectIndex = -1;
		ObjectSerialNumber = 0;
	}

	UObject* Get() const { return Get(false); }
	/** Returns the object, or null. With bEvenIfGarbage, also returns an object that is marked as garbage but not destroyed yet. */
	UObject* Get(bool bEvenIfGarbage) const;
	UObject* GetEvenIfUnreachable() const;

	bool IsValid() const { return Get(false) != nullptr; }
	bool IsValid(bool bEvenIfGarbage, bool bThreadsafeTest = false) const { return Get(bEvenIfGarbage) != nullptr; }
	/** Returns whether the pointer once referred to an object that no longer exists. */
	bool IsStale(bool bIncludingGarbage = true, bool bThreadsafeTest = false) const { return ObjectSerialNumber != 0 && Get(!bIncludingGarbage) == nullptr; }
	bool IsExplicitlyNull() const { return ObjectSerialNumber == 0; }
	bool HasSameIndexAndSerialNumber(const FWeakObjectPtr& Other) const
	{
		return ObjectIndex == Other.ObjectIndex && ObjectSerialNumber == Other.ObjectSerialNumber;
	}

	bool operator==(const FWeakObjectPtr& Other) const { return HasSameIndexAndSerialNumber(Other) || (!IsValid() && !Other.IsValid()); }

	// Pointers to the same object have the same hash, even after the object is destroyed.
	friend uint32 GetTypeHash(const FWeakObjectPtr& Value) { return uint32(Value.ObjectIndex) ^ uint32(Value.ObjectSerialNumber); }

private:
	int32 ObjectIndex = -1;
	int32 ObjectSerialNumber = 0;

	friend struct FObjectKey;
};

#include "UObject/WeakObjectPtrTemplates.h"
