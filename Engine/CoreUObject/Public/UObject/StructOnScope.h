#pragma once

#include "HAL/UnrealMemory.h"
#include "UObject/Class.h"

/** A value of a reflected type that is constructed and destroyed with this object. */
class FStructOnScope
{
public:
	FStructOnScope() = default;
	explicit FStructOnScope(const UStruct* InStruct) { Initialize(InStruct); }
	/** Wraps an existing value without taking ownership of it. */
	FStructOnScope(const UStruct* InStruct, uint8* InData)
		: Struct(InStruct)
		, Memory(InData)
		, bOwnsMemory(false)
	{}
	FStructOnScope(FStructOnScope&& Other) { *this = MoveTemp(Other); }
	FStructOnScope(const FStructOnScope&) = delete;
	FStructOnScope& operator=(const FStructOnScope&) = delete;
	virtual ~FStructOnScope() { Destroy(); }

	FStructOnScope& operator=(FStructOnScope&& Other)
	{
		if (this != &Other)
		{
			Destroy();
			Struct = Other.Struct;
			Memory = Other.Memory;
			bOwnsMemory = Other.bOwnsMemory;
			Other.Struct = nullptr;
			Other.Memory = nullptr;
			Other.bOwnsMemory = false;
		}
		return *this;
	}

	void Initialize(const UStruct* InStruct)
	{
		Destroy();
		Struct = InStruct;
		if (Struct)
		{
			Memory = static_cast<uint8*>(FMemory::Malloc(Struct->GetStructureSize() + 1, Struct->GetMinAlignment()));
			bOwnsMemory = true;
			Struct->InitializeStruct(Memory);
		}
	}

	uint8* GetStructMemory() { return Memory; }
	const uint8* GetStructMemory() const { return Memory; }
	const UStruct* GetStruct() const { return Struct; }
	bool IsValid() const { return Struct != nullptr; }

	void Destroy()
	{
		if (bOwnsMemory)
		{
			Struct->DestroyStruct(Memory);
			FMemory::Free(Memory);
		}
		Struct = nullptr;
		Memory = nullptr;
		bOwnsMemory = false;
	}

private:
	const UStruct* Struct = nullptr;
	uint8* Memory = nullptr;
	bool bOwnsMemory = false;
};

/** A value of the reflected structure T or of one that derives from it, or no value. */
template<class T> class TStructOnScope final : public FStructOnScope
{
public:
	TStructOnScope() = default;
	TStructOnScope(TStructOnScope&&) = default;
	TStructOnScope& operator=(TStructOnScope&&) = default;

	/** Replaces the value with a U that is constructed from the arguments, which may refer to the old value. */
	template<class U, class... ArgTypes> U* InitializeAs(ArgTypes&&... Args)
	{
		static_assert(std::is_base_of_v<T, U>, "The value must be of the base structure.");
		U Value(Forward<ArgTypes>(Args)...);
		Initialize(U::StaticStruct());
		return &(*reinterpret_cast<U*>(GetStructMemory()) = MoveTemp(Value));
	}

	/** Copies another value, or its absence. Returns false, and changes nothing, if that value is no T. */
	bool InitializeFrom(const FStructOnScope& Other)
	{
		if (Other.IsValid() && !Other.GetStruct()->IsChildOf(T::StaticStruct()))
		{
			return false;
		}
		if (&Other != this)
		{
			Initialize(Other.GetStruct());
			if (IsValid())
			{
				static_cast<const UScriptStruct*>(GetStruct())->CopyScriptStruct(GetStructMemory(), Other.GetStructMemory());
			}
		}
		return true;
	}

	/** Return the value, or null if there is none. */
	T* Get() { return reinterpret_cast<T*>(GetStructMemory()); }
	const T* Get() const { return reinterpret_cast<const T*>(GetStructMemory()); }
	T* operator->() { return Get(); }
	const T* operator->() const { return Get(); }
	explicit operator bool() const { return IsValid(); }

	/** Return the value if it is a U, or null. */
	template<class U> U* Cast() { return IsValid() && GetStruct()->IsChildOf(U::StaticStruct()) ? static_cast<U*>(Get()) : nullptr; }
	template<class U> const U* Cast() const { return const_cast<TStructOnScope*>(this)->template Cast<U>(); }

	/** Return the value, which must be a U. */
	template<class U> U* CastChecked()
	{
		U* const Value = Cast<U>();
		checkf(Value, TEXT("The value is no %s."), *U::StaticStruct()->GetName());
		return Value;
	}
	template<class U> const U* CastChecked() const { return const_cast<TStructOnScope*>(this)->template CastChecked<U>(); }
};
