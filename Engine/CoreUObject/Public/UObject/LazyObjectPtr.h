#pragma once

#include "Misc/Guid.h"
#include "UObject/Object.h"
#include "UObject/WeakObjectPtr.h"

/** Refers to an object by a unique id that stays the same when the object is renamed. */
struct COREUOBJECT_API FLazyObjectPtr
{
	FLazyObjectPtr() = default;
	explicit FLazyObjectPtr(const UObject* Object) { *this = Object; }
	FLazyObjectPtr& operator=(const UObject* Object);

	UObject* Get() const;
	const FGuid& GetUniqueID() const { return ObjectID; }
	bool IsValid() const { return Get() != nullptr; }
	bool IsNull() const { return !ObjectID.IsValid(); }
	void Reset()
	{
		WeakPtr.Reset();
		ObjectID.Invalidate();
	}

	bool operator==(const FLazyObjectPtr& Other) const { return ObjectID == Other.ObjectID; }
	friend uint32 GetTypeHash(const FLazyObjectPtr& Value) { return GetTypeHash(Value.ObjectID); }

private:
	mutable FWeakObjectPtr WeakPtr;
	FGuid ObjectID;
};
