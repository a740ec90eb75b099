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
	bool OwnsStructMemory() const { return bOwnsMemory; }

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
