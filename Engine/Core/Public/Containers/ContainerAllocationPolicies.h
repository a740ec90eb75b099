#pragma once

#include "Containers/ContainersFwd.h"
#include "HAL/UnrealMemory.h"
#include "Templates/UnrealTypeTraits.h"

namespace UE::Core::Private
{
	[[noreturn]] CORE_API void OnInvalidIndex(int64 Index, int64 Num);
	[[noreturn]] CORE_API void OnInvalidNum(int64 Num);
	[[noreturn]] CORE_API void OnMissingKey();

	/** A growing array gets half as much again as it has, so that the heap can reuse the blocks that it gave back. */
	template<typename SizeType> constexpr SizeType SlackForGrow(SizeType NumElements, SizeType NumAllocated)
	{
		const uint64 Grown = uint64(NumAllocated) + uint64(NumAllocated) / 2 + 4;
		constexpr uint64 Limit = sizeof(SizeType) == 4 ? 0x7fffffffu : 0x7fffffffffffffffull;
		return SizeType(Grown < uint64(NumElements) ? uint64(NumElements) : Grown > Limit ? Limit : Grown);
	}

	/** A shrinking array keeps some memory, because it is likely to grow again. */
	template<typename SizeType> constexpr SizeType SlackForShrink(SizeType NumElements, SizeType NumAllocated, SIZE_T BytesPerElement)
	{
		const uint64 Unused = uint64(NumAllocated - NumElements);
		const bool bTooMuch = (Unused * BytesPerElement >= 16384 || 3 * uint64(NumElements) < 2 * uint64(NumAllocated)) && (Unused > 64 || NumElements == 0);
		return bTooMuch ? NumElements : NumAllocated;
	}
}

/** Keeps the elements on the heap. The memory of an array is then a pointer and two counts, which FScriptArray relies on. */
template<int IndexSize> class TSizedDefaultAllocator
{
public:
	using SizeType = std::conditional_t<IndexSize == 64, int64, int32>;
	static constexpr bool IsHeap = true;

	template<typename ElementType> class ForElementType
	{
	public:
		ForElementType() = default;
		ForElementType(const ForElementType&) = delete;
		ForElementType& operator=(const ForElementType&) = delete;
		~ForElementType()
		{
			if (Data)
			{
				FMemory::Free(Data);
			}
		}

		FORCEINLINE ElementType* GetAllocation() const { return Data; }
		static constexpr SizeType GetInitialCapacity() { return 0; }

		void MoveToEmpty(ForElementType& Other)
		{
			FMemory::Free(Data);
			Data = Other.Data;
			Other.Data = nullptr;
		}

		/** Changes the memory to hold NewMax elements, and keeps the bytes of the first NumToKeep. */
		void Resize(SizeType NumToKeep, SizeType NewMax)
		{
			if (UNLIKELY(uint64(NewMax) > 0x7fffffffffffffffull / sizeof(ElementType)))
			{
				UE::Core::Private::OnInvalidNum(NewMax);
			}
			Data = static_cast<ElementType*>(FMemory::Realloc(Data, SIZE_T(NewMax) * sizeof(ElementType), alignof(ElementType)));
		}

		static SizeType FitMax(SizeType Max) { return Max; }
		static SIZE_T AllocatedSize(SizeType Max) { return SIZE_T(Max) * sizeof(ElementType); }

	private:
		ElementType* Data = nullptr;
	};
};

/** Keeps a fixed number of elements inside of the array itself. If there are more, all lie on the heap. */
template<uint32 NumInlineElements, typename SecondaryAllocator = FDefaultAllocator> class TInlineAllocator
{
public:
	using SizeType = typename SecondaryAllocator::SizeType;
	static constexpr bool IsHeap = false;

	template<typename ElementType> class ForElementType
	{
	public:
		ForElementType() = default;
		ForElementType(const ForElementType&) = delete;
		ForElementType& operator=(const ForElementType&) = delete;

		FORCEINLINE ElementType* GetAllocation() const
		{
			ElementType* Heap = Secondary.GetAllocation();
			return Heap ? Heap : reinterpret_cast<ElementType*>(const_cast<uint8*>(Inline));
		}
		static constexpr SizeType GetInitialCapacity() { return NumInlineElements; }

		void MoveToEmpty(ForElementType& Other)
		{
			if (!Other.Secondary.GetAllocation())
			{
				FMemory::Memcpy(Inline, Other.Inline, sizeof(Inline));
			}
			Secondary.MoveToEmpty(Other.Secondary);
		}

		void Resize(SizeType NumToKeep, SizeType NewMax)
		{
			ElementType* Heap = Secondary.GetAllocation();
			if (NewMax <= SizeType(NumInlineElements))
			{
				if (Heap)
				{
					FMemory::Memcpy(Inline, Heap, SIZE_T(NumToKeep) * sizeof(ElementType));
					Secondary.Resize(0, 0);
				}
			}
			else
			{
				Secondary.Resize(NumToKeep, NewMax);
				if (!Heap)
				{
					FMemory::Memcpy(Secondary.GetAllocation(), Inline, SIZE_T(NumToKeep) * sizeof(ElementType));
				}
			}
		}

		static SizeType FitMax(SizeType Max) { return Max < SizeType(NumInlineElements) ? SizeType(NumInlineElements) : Max; }
		static SIZE_T AllocatedSize(SizeType Max) { return Max > SizeType(NumInlineElements) ? SIZE_T(Max) * sizeof(ElementType) : 0; }

	private:
		alignas(ElementType) uint8 Inline[sizeof(ElementType) * NumInlineElements];
		typename SecondaryAllocator::template ForElementType<ElementType> Secondary;
	};
};

/** Keeps all elements inside of the array. More elements than fit end the process. */
template<uint32 NumInlineElements> class TFixedAllocator
{
public:
	using SizeType = int32;
	static constexpr bool IsHeap = false;

	template<typename ElementType> class ForElementType
	{
	public:
		ForElementType() = default;
		ForElementType(const ForElementType&) = delete;
		ForElementType& operator=(const ForElementType&) = delete;

		FORCEINLINE ElementType* GetAllocation() const { return reinterpret_cast<ElementType*>(const_cast<uint8*>(Inline)); }
		static constexpr SizeType GetInitialCapacity() { return NumInlineElements; }
		void MoveToEmpty(ForElementType& Other) { FMemory::Memcpy(Inline, Other.Inline, sizeof(Inline)); }
		void Resize(SizeType NumToKeep, SizeType NewMax)
		{
			if (NewMax > SizeType(NumInlineElements))
			{
				UE::Core::Private::OnInvalidNum(NewMax);
			}
		}
		static SizeType FitMax(SizeType) { return NumInlineElements; }
		static SIZE_T AllocatedSize(SizeType) { return 0; }

	private:
		alignas(ElementType) uint8 Inline[sizeof(ElementType) * NumInlineElements];
	};
};

/** Sets, maps, bit arrays and sparse arrays always keep their elements on the heap. The allocators below exist only so that their names can be used. */
class FDefaultSetAllocator
{};
class FDefaultSparseArrayAllocator
{};
class FDefaultBitArrayAllocator
{};
template<uint32 NumInlineElements, typename SecondaryAllocator = FDefaultSetAllocator> class TInlineSetAllocator
{};
