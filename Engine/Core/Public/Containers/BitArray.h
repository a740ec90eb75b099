/*
 * Packs bits into 32-bit words, lowest bit first, and tracks their number separately in NumBits.
 * Size changes go through SetNum, Reset or Empty, which keep Words at just enough words for
 * NumBits and the unused bits of the last word at zero. Comparison relies on that rule, and
 * growing relies on it too. Single bits are reached through FBitReference, while SetRange and
 * FindFrom work on whole words.
 */
#pragma once

#include "Containers/Array.h"

/** Refers to one bit of a bit array, for reading and writing. */
class FBitReference
{
public:
	// Holds a reference into the word storage, so it must not be used after the array has grown or
	// released its memory.
	FBitReference(uint32& InData, uint32 InMask)
		: Data(InData)
		, Mask(InMask)
	{}
	operator bool() const { return (Data & Mask) != 0; }
	void operator=(bool NewValue) { Data = NewValue ? Data | Mask : Data & ~Mask; }
	// Copies the value of the other bit instead of rebinding the reference, so A[1] = A[2] changes
	// bit 1 of A.
	void operator=(const FBitReference& Other) { *this = bool(Other); }
	void operator|=(bool NewValue)
	{
		if (NewValue)
			Data |= Mask;
	}
	void operator&=(bool NewValue)
	{
		if (!NewValue)
			Data &= ~Mask;
	}

private:
	uint32& Data;
	uint32 Mask;
};

/** An array of bits that grows. */
template<typename Allocator> class TBitArray
{
public:
	TBitArray() = default;
	explicit TBitArray(bool bValue, int32 InNumBits) { Init(bValue, InNumBits); }
	TBitArray(std::initializer_list<bool> List)
	{
		for (bool bValue : List)
			Add(bValue);
	}

	int32 Num() const { return NumBits; }
	bool IsEmpty() const { return NumBits == 0; }
	bool IsValidIndex(int32 Index) const { return Index >= 0 && Index < NumBits; }
	uint32* GetData() { return Words.GetData(); }
	const uint32* GetData() const { return Words.GetData(); }
	SIZE_T GetAllocatedSize() const { return Words.GetAllocatedSize(); }

	FBitReference operator[](int32 Index)
	{
		Check(Index);
		// Index 37 lies in word 1 at bit 5, as 37 / 32 is 1 and 37 & 31 is 5.
		return FBitReference(Words[Index / 32], 1u << (Index & 31));
	}
	bool operator[](int32 Index) const
	{
		Check(Index);
		return (Words[Index / 32] >> (Index & 31)) & 1;
	}

	int32 Add(bool bValue) { return Add(bValue, 1); }
	int32 Add(bool bValue, int32 NumToAdd)
	{
		const int32 First = NumBits;
		SetNum(NumBits + NumToAdd, bValue);
		return First;
	}
	void Init(bool bValue, int32 InNumBits)
	{
		Reset();
		SetNum(InNumBits, bValue);
	}
	void SetNum(int32 InNumBits, bool bValue)
	{
		const int32 OldNum = NumBits;
		// Rounds up to whole words: 33 bits need (33 + 31) / 32 = 2. New words start at zero, so
		// bits behind the new end are clear even when bValue is true.
		Words.SetNumZeroed((InNumBits + 31) / 32, false);
		NumBits = InNumBits;
		if (InNumBits > OldNum)
			SetRange(OldNum, InNumBits - OldNum, bValue);
		else
			ClearBehindEnd();
	}
	void SetNumUninitialized(int32 InNumBits) { SetNum(InNumBits, false); }
	void SetRange(int32 Index, int32 NumBitsToSet, bool bValue)
	{
		if (Index < 0 || NumBitsToSet < 0 || NumBitsToSet > NumBits - Index)
			UE::Core::Private::OnInvalidIndex(int64(Index) + NumBitsToSet, NumBits);
		for (; NumBitsToSet > 0;)
		{
			const int32 Bit = Index & 31;
			const int32 Count = NumBitsToSet < 32 - Bit ? NumBitsToSet : 32 - Bit;
			// A shift by 32 is undefined, so a full word gets its own case. Setting 40 bits from
			// index 30 takes three steps: 2 bits, then a full 32, then 6 with the mask 0x3f.
			const uint32 Mask = (Count == 32 ? ~0u : (1u << Count) - 1) << Bit;
			uint32& Word = Words[Index / 32];
			Word = bValue ? Word | Mask : Word & ~Mask;
			Index += Count;
			NumBitsToSet -= Count;
		}
	}
	void Insert(bool bValue, int32 Index) { Insert(bValue, Index, 1); }
	void Insert(bool bValue, int32 Index, int32 NumToInsert)
	{
		const int32 OldNum = Add(false, NumToInsert);
		// Runs from the last bit down so that no bit is overwritten before it has moved. Inserting
		// 2 bits at index 1 of 4 moves 3 to 5, 2 to 4 and 1 to 3.
		for (int32 Bit = OldNum - 1; Bit >= Index; --Bit)
			(*this)[Bit + NumToInsert] = bool((*this)[Bit]);
		SetRange(Index, NumToInsert, bValue);
	}
	void RemoveAt(int32 Index, int32 NumToRemove = 1)
	{
		// Runs upwards for the opposite reason: each target lies below the bits still to be read.
		for (int32 Bit = Index + NumToRemove; Bit < NumBits; ++Bit)
			(*this)[Bit - NumToRemove] = bool((*this)[Bit]);
		SetNum(NumBits - NumToRemove, false);
	}
	void RemoveAtSwap(int32 Index, int32 NumToRemove = 1)
	{
		// Fills the gap from the end, which loses the order but moves at most NumToRemove bits.
		// Removing 2 at index 1 of 6 leaves the old bits 0, 5, 4, 3.
		for (int32 Bit = 0; Bit < NumToRemove && Index + NumToRemove + Bit < NumBits; ++Bit)
			(*this)[Index + Bit] = bool((*this)[NumBits - 1 - Bit]);
		SetNum(NumBits - NumToRemove, false);
	}
	void Empty(int32 ExpectedNumBits = 0)
	{
		Words.Empty((ExpectedNumBits + 31) / 32);
		NumBits = 0;
	}
	void Reserve(int32 Number) { Words.Reserve((Number + 31) / 32); }
	void Reset()
	{
		Words.Reset();
		NumBits = 0;
	}

	/** Returns the index of the first bit with this value, from StartIndex on, or INDEX_NONE. */
	int32 FindFrom(bool bValue, int32 StartIndex) const
	{
		// Inverting the words turns a search for false into a search for a set bit.
		const uint32 Flip = bValue ? 0 : ~0u;
		for (int32 Word = StartIndex / 32; Word < Words.Num(); ++Word)
		{
			uint32 Bits = Words[Word] ^ Flip;
			if (Word == StartIndex / 32)
				Bits &= ~0u << (StartIndex & 31);
			if (Bits)
			{
				const int32 Index = Word * 32 + __builtin_ctz(Bits);
				// The inverted unused bits look like matches. With 5 bits that are all true, a
				// search for false finds bit 5, which this test rejects.
				return Index < NumBits ? Index : INDEX_NONE;
			}
		}
		return INDEX_NONE;
	}
	int32 Find(bool bValue) const { return FindFrom(bValue, 0); }
	int32 FindLast(bool bValue) const
	{
		for (int32 Index = NumBits - 1; Index >= 0; --Index)
		{
			if ((*this)[Index] == bValue)
				return Index;
		}
		return INDEX_NONE;
	}
	bool Contains(bool bValue) const { return Find(bValue) != INDEX_NONE; }

	bool operator==(const TBitArray& Other) const { return NumBits == Other.NumBits && Words == Other.Words; }

	class FConstIterator
	{
	public:
		FConstIterator(const TBitArray& InArray, int32 InIndex)
			: Array(InArray)
			, Index(InIndex)
		{}
		bool operator*() const { return Array[Index]; }
		FConstIterator& operator++()
		{
			++Index;
			return *this;
		}
		bool operator!=(const FConstIterator& Other) const { return Index != Other.Index; }
		explicit operator bool() const { return Index < Array.Num(); }
		int32 GetIndex() const { return Index; }

	private:
		const TBitArray& Array;
		int32 Index;
	};
	FConstIterator begin() const { return FConstIterator(*this, 0); }
	FConstIterator end() const { return FConstIterator(*this, NumBits); }

	template<typename ArchiveType> void SerializeBits(ArchiveType& Ar)
	{
		int32 Bits = NumBits;
		Ar << Bits;
		if (Ar.IsLoading())
		{
			// Emptied before the count is checked, so a rejected count leaves an empty array.
			Reset();
			// The archive has four bytes for each word of 32 bits.
			if (Ar.IsError() || !Ar.CheckCount(Bits < 0 ? -1 : int32((int64(Bits) + 31) / 32), 4))
				return;
			SetNum(Bits, false);
		}
		for (uint32& Word : Words)
			Ar << Word;
		// Loaded words may have bits set behind the end, which would break operator==.
		ClearBehindEnd();
	}

private:
	void Check(int32 Index) const
	{
		if (UNLIKELY(!IsValidIndex(Index)))
			UE::Core::Private::OnInvalidIndex(Index, NumBits);
	}
	/** Clears the unused bits of the last word, so that whole words can be compared and searched. */
	void ClearBehindEnd()
	{
		if (NumBits & 31)
			Words[NumBits / 32] &= (1u << (NumBits & 31)) - 1;
	}

	TArray<uint32> Words;
	int32 NumBits = 0;
};

template<typename Allocator> FArchive& operator<<(FArchive& Ar, TBitArray<Allocator>& Array)
{
	Array.SerializeBits(Ar);
	return Ar;
}
