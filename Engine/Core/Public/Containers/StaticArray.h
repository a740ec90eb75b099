/*
 * Wraps a plain C array in a class, so that a fixed number of elements can be copied, compared,
 * hashed and archived as one value. The elements lie inside the object itself. Indexing goes
 * through a bounds check, while GetData and the iterators hand out plain pointers.
 */
#pragma once

#include "Containers/ContainerAllocationPolicies.h"
#include "Templates/TypeHash.h"
#include "Templates/UnrealTemplate.h"

class FArchive;

/** An array of a fixed size that can be copied and compared. */
template<typename InElementType, uint32 NumElements, uint32 Alignment = alignof(InElementType)> class alignas(Alignment) TStaticArray
{
public:
	using ElementType = InElementType;

	TStaticArray()
		: Elements()
	{}
	/* Arguments fill the elements in order. Missing ones are value-initialized, and too many do
	   not compile. */
	template<typename... ArgTypes>
	explicit TStaticArray(EInPlace, ArgTypes&&... Args)
		: Elements{ InElementType(Forward<ArgTypes>(Args))... }
	{}
	explicit TStaticArray(const InElementType& DefaultElement)
	{
		for (InElementType& Element : Elements)
			Element = DefaultElement;
	}

	static constexpr int32 Num() { return NumElements; }
	static constexpr bool IsEmpty() { return NumElements == 0; }
	/* The cast turns -1 into 4294967295, so one comparison rejects negative indices too. */
	static constexpr bool IsValidIndex(int32 Index) { return uint32(Index) < NumElements; }
	InElementType* GetData() { return Elements; }
	const InElementType* GetData() const { return Elements; }
	InElementType& operator[](uint32 Index)
	{
		Check(Index);
		return Elements[Index];
	}
	const InElementType& operator[](uint32 Index) const
	{
		Check(Index);
		return Elements[Index];
	}

	bool operator==(const TStaticArray& Other) const
	{
		for (uint32 Index = 0; Index < NumElements; ++Index)
		{
			if (!(Elements[Index] == Other.Elements[Index]))
				return false;
		}
		return true;
	}
	friend uint32 GetTypeHash(const TStaticArray& Array)
	{
		uint32 Result = 0;
		for (const InElementType& Element : Array)
			Result = HashCombineFast(Result, GetTypeHashHelper(Element));
		return Result;
	}
	friend FArchive& operator<<(FArchive& Ar, TStaticArray& Array)
	{
		/* No count goes into the archive, so reading needs the same NumElements as writing. */
		for (InElementType& Element : Array)
			Ar << Element;
		return Ar;
	}

	InElementType* begin() { return Elements; }
	const InElementType* begin() const { return Elements; }
	InElementType* end() { return Elements + NumElements; }
	const InElementType* end() const { return Elements + NumElements; }

private:
	static void Check(uint32 Index)
	{
		if (UNLIKELY(Index >= NumElements))
			UE::Core::Private::OnInvalidIndex(Index, NumElements);
	}
	/* Alignment applies to the whole object, not to each element: three floats with Alignment 16
	   take 16 bytes. */
	InElementType Elements[NumElements];
};
