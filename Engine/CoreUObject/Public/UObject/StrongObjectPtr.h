/*
 * Holds a counted strong reference to an object for as long as the pointer lives. Copies add a
 * reference of their own, while moves hand over the existing one and leave the source null. Apart
 * from moves, changes go through Reset, which keeps the count in step with the stored pointer.
 */
#pragma once

#include "UObject/Object.h"

namespace StrongObjectPtrDetail
{
	// These count the strong references to each object. Null is allowed.
	COREUOBJECT_API void AddReference(const UObject* Object);
	COREUOBJECT_API void RemoveReference(const UObject* Object);
}

/** Keeps an object from being garbage collected, for code that cannot use a reflected property. */
template<typename T> class TStrongObjectPtr
{
public:
	using ElementType = T;

	TStrongObjectPtr() = default;
	TStrongObjectPtr(TYPE_OF_NULLPTR) {}
	explicit TStrongObjectPtr(T* InObject) { Reset(InObject); }
	TStrongObjectPtr(const TStrongObjectPtr& Other) { Reset(Other.Object); }
	TStrongObjectPtr(TStrongObjectPtr&& Other)
		: Object(Other.Object)
	{
		Other.Object = nullptr;
	}
	template<typename U, std::enable_if_t<std::is_convertible_v<U*, T*>, int> = 0> TStrongObjectPtr(const TStrongObjectPtr<U>& Other) { Reset(Other.Get()); }
	~TStrongObjectPtr() { Reset(); }

	TStrongObjectPtr& operator=(const TStrongObjectPtr& Other)
	{
		Reset(Other.Object);
		return *this;
	}
	TStrongObjectPtr& operator=(TStrongObjectPtr&& Other)
	{
		// Without this test, moving a pointer onto itself would release its reference and end up
		// null.
		if (this != &Other)
		{
			Reset();
			Object = Other.Object;
			Other.Object = nullptr;
		}
		return *this;
	}

	T* Get() const { return Object; }
	T* operator->() const { return Object; }
	T& operator*() const { return *Object; }
	bool IsValid() const { return Object != nullptr; }
	explicit operator bool() const { return IsValid(); }

	void Reset(T* NewObject = nullptr)
	{
		// Adding comes before removing, so that resetting to the object already held does not drop
		// its last reference in between: a count of 1 goes to 2 and back to 1, not through 0.
		StrongObjectPtrDetail::AddReference((const UObject*)NewObject);
		StrongObjectPtrDetail::RemoveReference((const UObject*)Object);
		Object = NewObject;
	}

	template<typename U> bool operator==(const TStrongObjectPtr<U>& Other) const { return Object == Other.Get(); }
	bool operator==(const T* Other) const { return Object == Other; }
	friend uint32 GetTypeHash(const TStrongObjectPtr& Value) { return PointerHash(Value.Object); }

private:
	T* Object = nullptr;
};
