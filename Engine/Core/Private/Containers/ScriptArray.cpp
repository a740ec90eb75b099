/*
 * Does the work of a dynamic array whose element type is known only by size and alignment. Methods
 * that add elements go through Add, which checks the count and grows the memory, and every change
 * of capacity ends in ResizeTo. Elements are moved as bytes and never constructed or destroyed, so
 * the caller does that before removing and after adding them.
 */
#include "Containers/Array.h"

// Both types must agree in size and alignment so that one can be used on the memory of the other.
static_assert(sizeof(FScriptArray) == sizeof(TArray<uint8>) && alignof(FScriptArray) == alignof(TArray<uint8>));

void FScriptArray::ResizeTo(int32 NewMax, int32 NumBytesPerElement, uint32 AlignmentOfElement)
{
	if (NewMax != ArrayMax)
	{
		Data = FMemory::Realloc(Data, SIZE_T(NewMax) * NumBytesPerElement, AlignmentOfElement);
		ArrayMax = NewMax;
	}
}

int32 FScriptArray::Add(int32 Count, int32 NumBytesPerElement, uint32 AlignmentOfElement)
{
	const int32 OldNum = ArrayNum;
	// Subtracting from the limit avoids an overflow in the check itself. Count is tested first
	// because a negative one would overflow the subtraction.
	if (Count < 0 || OldNum > 0x7fffffff - Count)
	{
		UE::Core::Private::OnInvalidNum(int64(OldNum) + Count);
	}
	if (OldNum + Count > ArrayMax)
	{
		ResizeTo(UE::Core::Private::SlackForGrow(OldNum + Count, ArrayMax), NumBytesPerElement, AlignmentOfElement);
	}
	ArrayNum = OldNum + Count;
	return OldNum;
}

int32 FScriptArray::AddZeroed(int32 Count, int32 NumBytesPerElement, uint32 AlignmentOfElement)
{
	const int32 Index = Add(Count, NumBytesPerElement, AlignmentOfElement);
	FMemory::Memzero(GetElement(Index, NumBytesPerElement), SIZE_T(Count) * NumBytesPerElement);
	return Index;
}

void FScriptArray::Insert(int32 Index, int32 Count, int32 NumBytesPerElement, uint32 AlignmentOfElement)
{
	if (Index < 0 || Index > ArrayNum)
	{
		UE::Core::Private::OnInvalidIndex(Index, ArrayNum);
	}
	const int32 OldNum = Add(Count, NumBytesPerElement, AlignmentOfElement);
	// With 5 elements, inserting 3 at index 2 moves the elements 2 to 4 to 5 to 7. The gap keeps
	// its old bytes until the caller fills it. Add may have moved the memory, so the addresses are
	// taken after it.
	FMemory::Memmove(GetElement(Index + Count, NumBytesPerElement), GetElement(Index, NumBytesPerElement), SIZE_T(OldNum - Index) * NumBytesPerElement);
}

void FScriptArray::InsertZeroed(int32 Index, int32 Count, int32 NumBytesPerElement, uint32 AlignmentOfElement)
{
	Insert(Index, Count, NumBytesPerElement, AlignmentOfElement);
	FMemory::Memzero(GetElement(Index, NumBytesPerElement), SIZE_T(Count) * NumBytesPerElement);
}

void FScriptArray::Remove(int32 Index, int32 Count, int32 NumBytesPerElement, uint32 AlignmentOfElement, bool bAllowShrinking)
{
	if (Count <= 0)
	{
		return;
	}
	// An Index beyond the end makes the right side negative, so this also catches it.
	if (Index < 0 || Count > ArrayNum - Index)
	{
		UE::Core::Private::OnInvalidIndex(int64(Index) + Count - 1, ArrayNum);
	}
	FMemory::Memmove(
		GetElement(Index, NumBytesPerElement), GetElement(Index + Count, NumBytesPerElement), SIZE_T(ArrayNum - Index - Count) * NumBytesPerElement);
	ArrayNum -= Count;
	if (bAllowShrinking)
	{
		ResizeTo(UE::Core::Private::SlackForShrink(ArrayNum, ArrayMax, NumBytesPerElement), NumBytesPerElement, AlignmentOfElement);
	}
}

// Sets the capacity to exactly Slack, whether that is more or less than before.
void FScriptArray::Empty(int32 Slack, int32 NumBytesPerElement, uint32 AlignmentOfElement)
{
	ArrayNum = 0;
	ResizeTo(Slack, NumBytesPerElement, AlignmentOfElement);
}

void FScriptArray::Reserve(int32 Number, int32 NumBytesPerElement, uint32 AlignmentOfElement)
{
	if (Number > ArrayMax)
	{
		ResizeTo(Number, NumBytesPerElement, AlignmentOfElement);
	}
}

void FScriptArray::Shrink(int32 NumBytesPerElement, uint32 AlignmentOfElement) { ResizeTo(ArrayNum, NumBytesPerElement, AlignmentOfElement); }

void FScriptArray::SetNumUninitialized(int32 NewNum, int32 NumBytesPerElement, uint32 AlignmentOfElement, bool bAllowShrinking)
{
	if (NewNum > ArrayNum)
	{
		Add(NewNum - ArrayNum, NumBytesPerElement, AlignmentOfElement);
	}
	else
	{
		// A negative NewNum ends up here as a negative index and fails there. An unchanged number
		// removes nothing and leaves the capacity alone.
		Remove(NewNum, ArrayNum - NewNum, NumBytesPerElement, AlignmentOfElement, bAllowShrinking);
	}
}

void FScriptArray::SwapMemory(int32 A, int32 B, int32 NumBytesPerElement)
{
	FMemory::Memswap(GetElement(A, NumBytesPerElement), GetElement(B, NumBytesPerElement), NumBytesPerElement);
}

void FScriptArray::MoveAssign(FScriptArray& Other, int32 NumBytesPerElement, uint32 AlignmentOfElement)
{
	if (this != &Other)
	{
		// This array gives up its memory first, so after the swaps Other is left with no elements
		// and no capacity.
		Empty(0, NumBytesPerElement, AlignmentOfElement);
		Swap(Data, Other.Data);
		Swap(ArrayNum, Other.ArrayNum);
		Swap(ArrayMax, Other.ArrayMax);
	}
}
