/*
 * Keeps the value in raw storage, so an unset optional contains no OptionalType object and needs
 * no default constructor for it. Construction and assignment of a value go through Emplace, and
 * removal goes through Reset; these two keep the flag in step with the lifetime of the value. The
 * checked accessors go through GetValue, which calls OnUnsetOptional when there is no value. The
 * archive operator at the end writes the flag and then the value.
 */
#pragma once

#include "Templates/TypeHash.h"
#include "Templates/UnrealTemplate.h"

class FArchive;

struct FNullOpt
{
	/* Needs an int so that empty braces cannot turn into an FNullOpt. */
	explicit constexpr FNullOpt(int) {}
};

namespace UE::Core::Private
{
	[[noreturn]] CORE_API void OnUnsetOptional();
}

/** A value that may be missing. In memory, the value comes first, and then the flag that tells whether it is set. */
template<typename OptionalType> struct TOptional
{
	using ElementType = OptionalType;

	TOptional() {}
	TOptional(FNullOpt) {}
	TOptional(const OptionalType& InValue) { Emplace(InValue); }
	TOptional(OptionalType&& InValue) { Emplace(MoveTempIfPossible(InValue)); }
	template<typename... ArgTypes> explicit TOptional(EInPlace, ArgTypes&&... Args) { Emplace(Forward<ArgTypes>(Args)...); }
	TOptional(const TOptional& Other)
	{
		if (Other.bIsSet)
			Emplace(*Other.Value.GetTypedPtr());
	}
	/* Other stays set and keeps its moved-from value. */
	TOptional(TOptional&& Other)
	{
		if (Other.bIsSet)
			Emplace(MoveTemp(*Other.Value.GetTypedPtr()));
	}
	~TOptional() { Reset(); }

	TOptional& operator=(const TOptional& Other)
	{
		if (this != &Other)
		{
			if (Other.bIsSet)
				*this = *Other.Value.GetTypedPtr();
			else
				Reset();
		}
		return *this;
	}
	TOptional& operator=(TOptional&& Other)
	{
		if (this != &Other)
		{
			if (Other.bIsSet)
				*this = MoveTemp(*Other.Value.GetTypedPtr());
			else
				Reset();
		}
		return *this;
	}
	TOptional& operator=(const OptionalType& InValue)
	{
		/* Emplace would destroy the held value before copying from it, so assigning an optional's
		   own value must do nothing. */
		if (&InValue != Value.GetTypedPtr())
			Emplace(InValue);
		return *this;
	}
	TOptional& operator=(OptionalType&& InValue)
	{
		if (&InValue != Value.GetTypedPtr())
			Emplace(MoveTempIfPossible(InValue));
		return *this;
	}
	TOptional& operator=(FNullOpt)
	{
		Reset();
		return *this;
	}

	/* The old value is destroyed before the constructor reads Args, so Args must not refer to it
	   or to parts of it. */
	template<typename... ArgsType> OptionalType& Emplace(ArgsType&&... Args)
	{
		Reset();
		OptionalType* Result = new (static_cast<void*>(&Value)) OptionalType(Forward<ArgsType>(Args)...);
		bIsSet = true;
		return *Result;
	}
	void Reset()
	{
		if (bIsSet)
		{
			/* Cleared first, so that a destructor that reaches this optional again finds it unset. */
			bIsSet = false;
			Value.GetTypedPtr()->~OptionalType();
		}
	}

	bool IsSet() const { return bIsSet; }
	explicit operator bool() const { return bIsSet; }
	OptionalType& GetValue()
	{
		CheckSet();
		return *Value.GetTypedPtr();
	}
	const OptionalType& GetValue() const
	{
		CheckSet();
		return *Value.GetTypedPtr();
	}
	OptionalType* operator->() { return &GetValue(); }
	const OptionalType* operator->() const { return &GetValue(); }
	OptionalType& operator*() { return GetValue(); }
	const OptionalType& operator*() const { return GetValue(); }
	/* Returns a reference, so a temporary passed as DefaultValue must not be used after the full
	   expression. */
	const OptionalType& Get(const OptionalType& DefaultValue) const { return bIsSet ? *Value.GetTypedPtr() : DefaultValue; }

	/* Two unset optionals are equal, and an unset one differs from a set one whatever its value. */
	bool operator==(const TOptional& Other) const { return bIsSet == Other.bIsSet && (!bIsSet || *Value.GetTypedPtr() == *Other.Value.GetTypedPtr()); }

	friend uint32 GetTypeHash(const TOptional& Optional) { return Optional.bIsSet ? GetTypeHashHelper(*Optional.Value.GetTypedPtr()) : 0; }

private:
	void CheckSet() const
	{
		if (UNLIKELY(!bIsSet))
			UE::Core::Private::OnUnsetOptional();
	}

	TTypeCompatibleBytes<OptionalType> Value;
	bool bIsSet = false;
};

namespace UE::Core::Private
{
	template<typename ArchiveType, typename T> void SerializeOptional(ArchiveType& Ar, TOptional<T>& Optional)
	{
		bool bIsSet = Optional.IsSet();
		Ar << bIsSet;
		if (Ar.IsLoading())
		{
			/* Emplace replaces an old value with a default one, which the archive then fills. If
			   reading the flag failed, the flag cannot be used and the optional ends up unset. */
			if (bIsSet && !Ar.IsError())
				Ar << Optional.Emplace();
			else
				Optional.Reset();
		}
		else if (bIsSet)
		{
			Ar << Optional.GetValue();
		}
	}
}

template<typename T> FArchive& operator<<(FArchive& Ar, TOptional<T>& Optional)
{
	UE::Core::Private::SerializeOptional(Ar, Optional);
	return Ar;
}
