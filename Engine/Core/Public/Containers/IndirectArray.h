#pragma once

#include "Containers/Array.h"
#include "Templates/UniquePtr.h"

/** An array of pointers that owns the elements. They do not move in memory when the array grows. */
template<typename T, typename Allocator = FDefaultAllocator> class TIndirectArray
{
public:
	int32 Num() const { return Elements.Num(); }
	bool IsEmpty() const { return Elements.Num() == 0; }
	bool IsValidIndex(int32 Index) const { return Elements.IsValidIndex(Index); }
	T& operator[](int32 Index) { return *Elements[Index]; }
	const T& operator[](int32 Index) const { return *Elements[Index]; }

	/** Adds an element and takes over its ownership. */
	int32 Add(T* Element) { return Elements.Add(TUniquePtr<T>(Element)); }
	void RemoveAt(int32 Index) { Elements.RemoveAt(Index); }
	void Empty() { Elements.Empty(); }

	template<typename ArrayType, typename ElementType> struct TIterator
	{
		ArrayType* Array;
		int32 Index;
		ElementType& operator*() const { return (*Array)[Index]; }
		TIterator& operator++()
		{
			++Index;
			return *this;
		}
		bool operator!=(const TIterator& Other) const { return Index != Other.Index; }
	};
	TIterator<TIndirectArray, T> begin() { return { this, 0 }; }
	TIterator<TIndirectArray, T> end() { return { this, Num() }; }
	TIterator<const TIndirectArray, const T> begin() const { return { this, 0 }; }
	TIterator<const TIndirectArray, const T> end() const { return { this, Num() }; }

private:
	TArray<TUniquePtr<T>, Allocator> Elements;
};
