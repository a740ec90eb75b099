/*
 * Both key types wrap a weak pointer and compare by its object index and serial number, so holding
 * a key does not keep the object alive. The typed form forwards its work to the untyped one and
 * adds only a cast on the way out.
 */
#pragma once

#include "UObject/WeakObjectPtr.h"

/** Identifies an object in a map or set. It never equals the key of another object, even after its own object is destroyed. */
struct FObjectKey
{
	FObjectKey() = default;
	FObjectKey(const UObject* Object)
		: Weak(Object)
	{}
	template<typename U>
	FObjectKey(const TWeakObjectPtr<U>& Object)
		: Weak(Object.GetBase())
	{}

	bool operator==(const FObjectKey& Other) const { return Weak.HasSameIndexAndSerialNumber(Other.Weak); }
	bool operator<(const FObjectKey& Other) const
	{
		/* The index decides and the serial number breaks ties: (5, 9) sorts before (7, 1), and (5,
		   2) before (5, 9). */
		return Weak.ObjectIndex != Other.Weak.ObjectIndex ? Weak.ObjectIndex < Other.Weak.ObjectIndex : Weak.ObjectSerialNumber < Other.Weak.ObjectSerialNumber;
	}
	UObject* ResolveObjectPtr() const { return Weak.Get(); }

	friend uint32 GetTypeHash(const FObjectKey& Key) { return GetTypeHash(Key.Weak); }

private:
	FWeakObjectPtr Weak;
};

template<typename T> struct TObjectKey
{
	using ElementType = T;

	TObjectKey() = default;
	TObjectKey(const T* Object)
		: Key(Object)
	{}
	template<typename U>
	TObjectKey(const TWeakObjectPtr<U>& Object)
		: Key(Object)
	{}

	bool operator==(const TObjectKey& Other) const { return Key == Other.Key; }
	bool operator<(const TObjectKey& Other) const { return Key < Other.Key; }
	/* The cast makes no runtime check, so the type rests on what the key was built from. */
	T* ResolveObjectPtr() const { return (T*)Key.ResolveObjectPtr(); }

	friend uint32 GetTypeHash(const TObjectKey& Value) { return GetTypeHash(Value.Key); }

private:
	FObjectKey Key;
};
