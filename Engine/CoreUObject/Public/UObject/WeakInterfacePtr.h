/*
 * Pairs a raw interface pointer with a weak pointer to the object behind it, and hands out the
 * interface only while that object is valid.
 */
#pragma once

#include "UObject/WeakObjectPtr.h"

/** A weak reference to an object by its native interface. */
template<typename T> struct TWeakInterfacePtr
{
	TWeakInterfacePtr() = default;
	TWeakInterfacePtr(const T* InInterface) { *this = InInterface; }
	/* An object that does not implement T leaves Interface null: IsValid() is false, yet
	   GetObject() still returns the object. */
	TWeakInterfacePtr(UObject* Object)
		: Object(Object)
		, Interface(Cast<T>(Object))
	{}

	TWeakInterfacePtr& operator=(const T* InInterface)
	{
		Interface = const_cast<T*>(InInterface);
		Object = Interface ? Interface->_getUObject() : nullptr;
		return *this;
	}

	T* Get() const { return Object.IsValid() ? Interface : nullptr; }
	T* operator->() const { return Get(); }
	T& operator*() const { return *Get(); }
	UObject* GetObject() const { return Object.Get(); }
	bool IsValid() const { return Interface && Object.IsValid(); }
	explicit operator bool() const { return IsValid(); }
	void Reset()
	{
		Object.Reset();
		Interface = nullptr;
	}

	/* Two pointers whose objects are both gone compare equal. */
	bool operator==(const TWeakInterfacePtr& Other) const { return Object == Other.Object; }
	bool operator==(const T* Other) const { return Get() == Other; }

private:
	FWeakObjectPtr Object;
	T* Interface = nullptr;
};
