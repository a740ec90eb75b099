/*
 * Adds a static type to an untyped weak pointer. Objects go in as const UObject* and come out cast
 * back to T*, while the base does all the tracking. Because the base is a template parameter, a
 * forward declaration is enough here, and FWeakObjectPtr must be complete only where the template
 * is used.
 */
#pragma once

#include <type_traits>

#include "CoreTypes.h"

class UObject;
struct FWeakObjectPtr;

// Lets the delegates of Core use weak object pointers, although objects belong to CoreUObject. Other code includes UObject/WeakObjectPtr.h.

/** A weak pointer to an object of the class T. */
template<class T = UObject, class TWeakObjectPtrBase = FWeakObjectPtr> struct TWeakObjectPtr : private TWeakObjectPtrBase
{
	using ElementType = T;

	TWeakObjectPtr() = default;
	TWeakObjectPtr(TYPE_OF_NULLPTR) {}
	// Accepts a pointer to T or to a class derived from it; a pointer to a base of T is rejected
	// at compile time. That is what the casts in Get() rely on.
	template<class U, std::enable_if_t<std::is_convertible_v<U*, T*>, int> = 0>
	TWeakObjectPtr(U* Object)
		: TWeakObjectPtrBase((const UObject*)Object)
	{}
	template<class U, class B, std::enable_if_t<std::is_convertible_v<U*, T*>, int> = 0>
	TWeakObjectPtr(const TWeakObjectPtr<U, B>& Other)
		: TWeakObjectPtrBase(Other.GetBase())
	{}
	// Takes TObjectPtr and other types that behave like pointers.
	template<class P, std::enable_if_t<!std::is_pointer_v<P> && std::is_convertible_v<P, T*>, int> = 0, typename = typename P::ElementType>
	TWeakObjectPtr(const P& Object)
		: TWeakObjectPtrBase((const UObject*)static_cast<T*>(Object))
	{}

	template<class U, std::enable_if_t<std::is_convertible_v<U*, T*>, int> = 0> TWeakObjectPtr& operator=(U* Object)
	{
		TWeakObjectPtrBase::operator=((const UObject*)Object);
		return *this;
	}
	TWeakObjectPtr& operator=(TYPE_OF_NULLPTR)
	{
		Reset();
		return *this;
	}

	using TWeakObjectPtrBase::Reset;
	using TWeakObjectPtrBase::IsValid;
	using TWeakObjectPtrBase::IsStale;
	using TWeakObjectPtrBase::IsExplicitlyNull;

	T* Get() const { return (T*)TWeakObjectPtrBase::Get(); }
	T* Get(bool bEvenIfGarbage) const { return (T*)TWeakObjectPtrBase::Get(bEvenIfGarbage); }
	T* GetEvenIfUnreachable() const { return (T*)TWeakObjectPtrBase::GetEvenIfUnreachable(); }
	T* operator->() const { return Get(); }
	// The caller must know that the object still exists, because a null result of Get() is
	// dereferenced unchecked.
	T& operator*() const { return *Get(); }
	explicit operator bool() const { return IsValid(); }

	// The inheritance is private, so other instantiations reach the base through this.
	const TWeakObjectPtrBase& GetBase() const { return *this; }
	bool HasSameIndexAndSerialNumber(const TWeakObjectPtr& Other) const { return GetBase().HasSameIndexAndSerialNumber(Other.GetBase()); }

	template<class U, class B> bool operator==(const TWeakObjectPtr<U, B>& Other) const { return GetBase() == Other.GetBase(); }
	// Allows related classes in either direction, so a weak pointer to a derived class can be
	// compared with a pointer to its base.
	template<class U, std::enable_if_t<std::is_convertible_v<const U*, const UObject*> || std::is_base_of_v<T, U> || std::is_base_of_v<U, T>, int> = 0>
	bool operator==(U* Other) const
	{
		return (const void*)Get() == (const void*)Other;
	}
	// True also for a pointer that was set but whose object is gone.
	bool operator==(TYPE_OF_NULLPTR) const { return !IsValid(); }

	friend uint32 GetTypeHash(const TWeakObjectPtr& Value) { return GetTypeHash(Value.GetBase()); }
};

template<typename T> TWeakObjectPtr<T> MakeWeakObjectPtr(T* Object) { return TWeakObjectPtr<T>(Object); }

template<typename T> T* GetValid(const TWeakObjectPtr<T>& Ptr) { return Ptr.Get(); }
template<typename To, typename From> To* Cast(const TWeakObjectPtr<From>& Src) { return Cast<To>(Src.Get()); }
