#pragma once

#include "HAL/UnrealMemory.h"
#include "UObject/Class.h"

/** A value of a described type, made and ended with its scope. */
class FStructOnScope
{
public:
	FStructOnScope() = default;
	explicit FStructOnScope(const UStruct* InStruct) { Initialize(InStruct); }
	/** Looks at memory that somebody else owns. */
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
