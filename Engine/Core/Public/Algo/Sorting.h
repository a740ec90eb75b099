#pragma once

#include "Templates/Less.h"

/**
 * Sorting that stays inside of its range even if the comparator is faulty. One that returns true for
 * equal elements, or a different result on each call, leads to an arbitrary order and nothing worse.
 */
namespace UE::Core::Private
{
	template<typename T, typename Less> void InsertionSort(T* Data, int64 Num, Less& IsLess)
	{
		for (int64 Index = 1; Index < Num; ++Index)
		{
			if (!IsLess(Data[Index], Data[Index - 1]))
			{
				continue;
			}
			T Value = MoveTemp(Data[Index]);
			int64 Hole = Index;
			do
			{
				Data[Hole] = MoveTemp(Data[Hole - 1]);
				--Hole;
			} while (Hole > 0 && IsLess(Value, Data[Hole - 1]));
			Data[Hole] = MoveTemp(Value);
		}
	}

	/** Moves the element at Index down to its place in a heap whose first element is the least. */
	template<typename T, typename Less> void HeapSiftDown(T* Heap, int64 Index, int64 Num, Less& IsLess)
	{
		for (int64 Child = Index * 2 + 1; Child < Num; Child = Index * 2 + 1)
		{
			if (Child + 1 < Num && IsLess(Heap[Child + 1], Heap[Child]))
			{
				++Child;
			}
			if (!IsLess(Heap[Child], Heap[Index]))
			{
				break;
			}
			Swap(Heap[Index], Heap[Child]);
			Index = Child;
		}
	}

	template<typename T, typename Less> int64 HeapSiftUp(T* Heap, int64 Root, int64 Index, Less& IsLess)
	{
		while (Index > Root)
		{
			const int64 Parent = (Index - 1) / 2;
			if (!IsLess(Heap[Index], Heap[Parent]))
			{
				break;
			}
			Swap(Heap[Index], Heap[Parent]);
			Index = Parent;
		}
		return Index;
	}

	template<typename T, typename Less> void HeapifyRange(T* Heap, int64 Num, Less& IsLess)
	{
		for (int64 Index = Num / 2 - 1; Index >= 0; --Index)
		{
			HeapSiftDown(Heap, Index, Num, IsLess);
		}
	}

	template<typename T, typename Less> void HeapSortRange(T* Data, int64 Num, Less& IsLess)
	{
		auto IsGreater = [&IsLess](const T& A, const T& B) { return IsLess(B, A); };
		HeapifyRange(Data, Num, IsGreater);
		for (int64 Last = Num - 1; Last > 0; --Last)
		{
			Swap(Data[0], Data[Last]);
			HeapSiftDown(Data, 0, Last, IsGreater);
		}
	}

	template<typename T, typename Less> void IntroSort(T* Data, int64 Num, Less& IsLess, int32 Depth)
	{
		while (Num > 24)
		{
			if (Depth-- == 0)
			{
				HeapSortRange(Data, Num, IsLess);
				return;
			}

			// Moves the median of three elements to the front, as the pivot.
			T* Middle = Data + Num / 2;
			T* Last = Data + Num - 1;
			if (IsLess(*Middle, *Data))
				Swap(*Middle, *Data);
			if (IsLess(*Last, *Middle))
			{
				Swap(*Last, *Middle);
				if (IsLess(*Middle, *Data))
					Swap(*Middle, *Data);
			}
			Swap(*Data, *Middle);

			T* Left = Data + 1;
			T* Right = Last;
			for (;;)
			{
				while (Left <= Right && IsLess(*Left, *Data))
					++Left;
				while (Left <= Right && IsLess(*Data, *Right))
					--Right;
				if (Left >= Right)
				{
					break;
				}
				Swap(*Left++, *Right--);
			}
			T* Pivot = Left - 1;
			Swap(*Data, *Pivot);

			const int64 NumLeft = Pivot - Data;
			const int64 NumRight = Num - NumLeft - 1;
			if (NumLeft < NumRight)
			{
				IntroSort(Data, NumLeft, IsLess, Depth);
				Data = Pivot + 1;
				Num = NumRight;
			}
			else
			{
				IntroSort(Pivot + 1, NumRight, IsLess, Depth);
				Num = NumLeft;
			}
		}
		InsertionSort(Data, Num, IsLess);
	}

	template<typename T, typename Less> void UnstableSort(T* Data, int64 Num, Less&& IsLess)
	{
		if (Num > 1)
		{
			IntroSort(Data, Num, IsLess, 2 * (64 - __builtin_clzll(uint64(Num))));
		}
	}

	/** Merges two sorted halves. Scratch holds the bytes of the left half meanwhile. Elements are moved as bytes, so no constructor or destructor runs. */
	template<typename T, typename Less> void MergeSort(T* Data, int64 Num, Less& IsLess, uint8* Scratch)
	{
		if (Num <= 12)
		{
			InsertionSort(Data, Num, IsLess);
			return;
		}
		const int64 NumLeft = Num / 2;
		MergeSort(Data, NumLeft, IsLess, Scratch);
		MergeSort(Data + NumLeft, Num - NumLeft, IsLess, Scratch);
		if (!IsLess(Data[NumLeft], Data[NumLeft - 1]))
		{
			return;
		}

		FMemory::Memcpy(Scratch, Data, NumLeft * sizeof(T));
		T* Left = reinterpret_cast<T*>(Scratch);
		T* const LeftEnd = Left + NumLeft;
		T* Right = Data + NumLeft;
		T* const RightEnd = Data + Num;
		T* Out = Data;
		while (Left != LeftEnd && Right != RightEnd)
		{
			// There is no branch here, because the processor could not predict which half is next.
			const bool bRight = IsLess(*Right, *Left);
			FMemory::Memcpy(static_cast<void*>(Out++), bRight ? Right : Left, sizeof(T));
			Right += bRight;
			Left += !bRight;
		}
		FMemory::Memcpy(static_cast<void*>(Out), Left, (LeftEnd - Left) * sizeof(T));
	}

	template<typename T, typename Less> void StableSort(T* Data, int64 Num, Less&& IsLess)
	{
		if (Num > 1)
		{
			uint8* Scratch = Num > 12 ? static_cast<uint8*>(FMemory::Malloc(Num / 2 * sizeof(T) + sizeof(T), alignof(T))) : nullptr;
			MergeSort(Data, Num, IsLess, Scratch);
			FMemory::Free(Scratch);
		}
	}

	/** Lets containers of pointers be sorted by what the pointers point to, unless the comparator takes pointers. */
	template<typename T, typename Predicate> struct TSortPredicate
	{
		const Predicate& IsLess;
		bool operator()(const T& A, const T& B) const
		{
			if constexpr (TIsSortedByTarget<T>)
			{
				if constexpr (std::is_invocable_v<const Predicate&, decltype(*A), decltype(*B)>)
					return IsLess(*A, *B);
				else
					return const_cast<Predicate&>(IsLess)(A, B);
			}
			else
				return const_cast<Predicate&>(IsLess)(A, B);
		}
	};
}
