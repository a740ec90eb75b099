/*
 * Pairs an object with a typed pointer to an interface it implements, so callers reach either
 * without casting again. The untyped base holds both pointers; the template adds no data, only
 * conversions and typed access. Raw and object pointers go through Set, which works out both
 * halves and stores the object before the interface. Validity follows the interface, not the
 * object.
 */
#pragma once

#include "Templates/Casts.h"
#include "UObject/ObjectPtr.h"

/** An object together with its native interface pointer. The latter is null if only content implements the interface. */
class FScriptInterface
{
public:
	FScriptInterface(UObject* InObject = nullptr, void* InInterface = nullptr)
		: ObjectPointer(InObject)
		, InterfacePointer(InInterface)
	{}

	UObject* GetObject() const { return ObjectPointer; }
	/* Reports an interface only while an object is set, so a leftover interface pointer is not
	   handed out alone. */
	void* GetInterface() const { return ObjectPointer ? InterfacePointer : nullptr; }
	void SetObject(UObject* InObject)
	{
		ObjectPointer = InObject;
		/* Only null clears the interface here. After a new object is set, the old interface
		   pointer stays until SetInterface is called, so the two calls belong together. */
		if (!InObject)
		{
			InterfacePointer = nullptr;
		}
	}
	void SetInterface(void* InInterface) { InterfacePointer = InInterface; }

	explicit operator bool() const { return GetInterface() != nullptr; }
	bool operator==(const FScriptInterface& Other) const { return GetInterface() == Other.GetInterface() && ObjectPointer == Other.ObjectPointer; }
	friend uint32 GetTypeHash(const FScriptInterface& Value) { return PointerHash(Value.ObjectPointer); }

private:
	UObject* ObjectPointer;
	void* InterfacePointer;
};

/** A strong reference to an object that implements the interface. */
template<typename InterfaceType> class TScriptInterface : public FScriptInterface
{
public:
	TScriptInterface() = default;
	TScriptInterface(TYPE_OF_NULLPTR) {}
	template<typename U, std::enable_if_t<std::is_convertible_v<U*, InterfaceType*> || std::is_base_of_v<UObject, U>, int> = 0> TScriptInterface(U* Source)
	{
		Set(Source);
	}
	template<typename U> TScriptInterface(const TObjectPtr<U>& Source) { Set(Source.Get()); }
	template<typename U, std::enable_if_t<std::is_convertible_v<U*, InterfaceType*>, int> = 0> TScriptInterface(const TScriptInterface<U>& Other)
	{
		SetObject(Other.GetObject());
		/* Converting to a base interface may shift the address, so it is done on the typed pointer
		   before that is stored as void*. */
		SetInterface(static_cast<InterfaceType*>(Other.GetInterface()));
	}

	TScriptInterface& operator=(TYPE_OF_NULLPTR)
	{
		SetObject(nullptr);
		return *this;
	}
	template<typename U, std::enable_if_t<std::is_convertible_v<U*, InterfaceType*> || std::is_base_of_v<UObject, U>, int> = 0>
	TScriptInterface& operator=(U* Source)
	{
		Set(Source);
		return *this;
	}

	InterfaceType* GetInterface() const { return static_cast<InterfaceType*>(FScriptInterface::GetInterface()); }
	void SetInterface(InterfaceType* InInterface) { FScriptInterface::SetInterface(InInterface); }
	InterfaceType* operator->() const { return GetInterface(); }
	InterfaceType& operator*() const { return *GetInterface(); }
	explicit operator bool() const { return GetInterface() != nullptr; }

	template<typename U> bool operator==(const TScriptInterface<U>& Other) const { return FScriptInterface::operator==(Other); }
	bool operator==(const InterfaceType* Other) const { return GetInterface() == Other; }
	bool operator==(const UObject* Other) const { return GetObject() == Other; }
	/* True also for an object whose interface exists only in content, although GetObject is then
	   not null. */
	bool operator==(TYPE_OF_NULLPTR) const { return GetInterface() == nullptr; }

private:
	template<typename U> void Set(U* Source)
	{
		UObject* Object = nullptr;
		InterfaceType* Interface = nullptr;
		if (Source)
		{
			if constexpr (std::is_convertible_v<U*, UObject*>)
			{
				Object = Source;
			}
			else
			{
				Object = Source->_getUObject();
			}
			if constexpr (std::is_convertible_v<U*, InterfaceType*>)
			{
				Interface = Source;
			}
			else
			{
				/* U is not known at compile time to implement the interface, so this is decided at
				   run time. On failure the object is still stored, with a null interface. */
				Interface = Cast<InterfaceType>(Source);
			}
		}
		SetObject(Object);
		SetInterface(Interface);
	}
};

template<typename To, typename From> To* Cast(const TScriptInterface<From>& Src) { return Cast<To>(Src.GetObject()); }
