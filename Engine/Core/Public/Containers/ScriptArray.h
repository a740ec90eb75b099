#pragma once

#include "HAL/UnrealMemory.h"

/** The memory of a TArray, for code that knows only the size of the elements. It neither constructs nor destroys them. */
class CORE_API FScriptArray
{
public:
	FScriptArray() = default;
	FScriptArray(const FScriptArray&) = delete;
	FScriptArray& operator=(const FScriptArray&) = delete;
	~FScriptArray() { FMemory::Free(Data); }

	void* GetData() { return Data; }
	const void* GetData() const { return Data; }
	int32 Num() const { return ArrayNum; }
	int32 Max() const { return ArrayMax; }
	int32 GetSlack() const { return ArrayMax - ArrayNum; }
	bool IsEmpty() const { return ArrayNum == 0; }
	bool IsValidIndex(int32 Index) const { return Index >= 0 && Index < ArrayNum; }
	SIZE_T GetAllocatedSize(int32 NumBytesPerElement) const { return SIZE_T(ArrayMax) * NumBytesPerElement; }

	/** Returns the index of the first new element. The new elements are not constructed. */
	int32 Add(int32 Count, int32 NumBytesPerElement, uint32 AlignmentOfElement);
	int32 AddZeroed(int32 Count, int32 NumBytesPerElement, uint32 AlignmentOfElement);
	void Insert(int32 Index, int32 Count, int32 NumBytesPerElement, uint32 AlignmentOfElement);
	void InsertZeroed(int32 Index, int32 Count, int32 NumBytesPerElement, uint32 AlignmentOfElement);
	void Remove(int32 Index, int32 Count, int32 NumBytesPerElement, uint32 AlignmentOfElement, bool bAllowShrinking = true);
	void Empty(int32 Slack, int32 NumBytesPerElement, uint32 AlignmentOfElement);
	void Reserve(int32 Number, int32 NumBytesPerElement, uint32 AlignmentOfElement);
	void Shrink(int32 NumBytesPerElement, uint32 AlignmentOfElement);
	void SetNumUninitialized(int32 NewNum, int32 NumBytesPerElement, uint32 AlignmentOfElement, bool bAllowShrinking = true);
	void SwapMemory(int32 A, int32 B, int32 NumBytesPerElement);
	/** Takes over the elements of Other, which is empty afterwards. */
	void MoveAssign(FScriptArray& Other, int32 NumBytesPerElement, uint32 AlignmentOfElement);

private:
	uint8* GetElement(int32 Index, int32 NumBytesPerElement) { return static_cast<uint8*>(Data) + SIZE_T(Index) * NumBytesPerElement; }
	void ResizeTo(int32 NewMax, int32 NumBytesPerElement, uint32 AlignmentOfElement);

	// The members lie in the same order as in TArray.
	void* Data = nullptr;
	int32 ArrayNum = 0;
	int32 ArrayMax = 0;
};
