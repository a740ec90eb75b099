#pragma once

#include "Containers/HashedSlots.h"
#include "Templates/FunctionFwd.h"

using FScriptSetLayout = FHashedSlots::FLayout;

/** The memory of a TSet, for code that knows only the layout of the elements. Only the functions that are passed in construct or destroy them. */
class CORE_API FScriptSet
{
public:
	FScriptSet() = default;
	FScriptSet(const FScriptSet&) = delete;
	FScriptSet& operator=(const FScriptSet&) = delete;
	~FScriptSet() { Slots.ReleaseMemory(); }

	static constexpr FScriptSetLayout GetScriptLayout(int32 ElementSize, int32 ElementAlignment) { return FScriptSetLayout::Of(ElementSize, ElementAlignment); }

	bool IsValidIndex(int32 Index) const { return Slots.IsAllocated(Index); }
	int32 Num() const { return Slots.Num(); }
	bool IsEmpty() const { return Slots.Num() == 0; }
	int32 GetMaxIndex() const { return Slots.NumSlots; }
	void* GetData(int32 Index, const FScriptSetLayout& Layout) { return Slots.GetSlot(Index, Layout); }
	const void* GetData(int32 Index, const FScriptSetLayout& Layout) const { return Slots.GetSlot(Index, Layout); }
	SIZE_T GetAllocatedSize(const FScriptSetLayout& Layout) const { return Slots.GetAllocatedSize(Layout); }

	/** Forgets all elements. The caller has already destroyed them. */
	void Empty(int32 Slack, const FScriptSetLayout& Layout) { Slots.Empty(Slack, Layout); }
	void RemoveAt(int32 Index, const FScriptSetLayout& Layout);
	void Reserve(int32 Number, const FScriptSetLayout& Layout) { Slots.Reserve(Number, Layout); }

	/** Makes room for an element, which can be found only after the next Rehash. */
	int32 AddUninitialized(const FScriptSetLayout& Layout);
	void Rehash(const FScriptSetLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash);

	int32 FindIndex(const void* Element, const FScriptSetLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash,
		TFunctionRef<bool(const void*, const void*)> EqualityFn) const;
	int32 FindIndexByHash(const void* Element, const FScriptSetLayout& Layout, uint32 KeyHash, TFunctionRef<bool(const void*, const void*)> EqualityFn) const;
	int32 FindOrAdd(const void* Element, const FScriptSetLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash,
		TFunctionRef<bool(const void*, const void*)> EqualityFn, TFunctionRef<void(void*)> ConstructFn);
	/** Adds an element. Replaces an equal one if there is one. */
	void Add(const void* Element, const FScriptSetLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash,
		TFunctionRef<bool(const void*, const void*)> EqualityFn, TFunctionRef<void(void*)> ConstructFn, TFunctionRef<void(void*)> DestructFn);
	/** Takes over the elements of Other, which is empty afterwards. */
	void MoveAssign(FScriptSet& Other, const FScriptSetLayout& Layout)
	{
		if (this != &Other)
			Slots.MoveFrom(Other.Slots);
	}

private:
	FHashedSlots Slots;
};

struct FScriptMapLayout
{
	int32 ValueOffset;
	FScriptSetLayout SetLayout;
};

/** The memory of a TMap, for code that knows only the layout of the pairs. */
class CORE_API FScriptMap
{
public:
	static constexpr FScriptMapLayout GetScriptLayout(int32 KeySize, int32 KeyAlignment, int32 ValueSize, int32 ValueAlignment)
	{
		const int32 ValueOffset = Align(KeySize, ValueAlignment);
		const int32 PairAlignment = KeyAlignment > ValueAlignment ? KeyAlignment : ValueAlignment;
		return { ValueOffset, FScriptSetLayout::Of(Align(ValueOffset + ValueSize, PairAlignment), PairAlignment) };
	}

	bool IsValidIndex(int32 Index) const { return Pairs.IsValidIndex(Index); }
	int32 Num() const { return Pairs.Num(); }
	bool IsEmpty() const { return Pairs.IsEmpty(); }
	int32 GetMaxIndex() const { return Pairs.GetMaxIndex(); }
	/** Returns the key. The value lies behind it, at the offset that the layout gives. */
	void* GetData(int32 Index, const FScriptMapLayout& Layout) { return Pairs.GetData(Index, Layout.SetLayout); }
	const void* GetData(int32 Index, const FScriptMapLayout& Layout) const { return Pairs.GetData(Index, Layout.SetLayout); }
	SIZE_T GetAllocatedSize(const FScriptMapLayout& Layout) const { return Pairs.GetAllocatedSize(Layout.SetLayout); }

	void Empty(int32 Slack, const FScriptMapLayout& Layout) { Pairs.Empty(Slack, Layout.SetLayout); }
	void RemoveAt(int32 Index, const FScriptMapLayout& Layout) { Pairs.RemoveAt(Index, Layout.SetLayout); }
	void Reserve(int32 Number, const FScriptMapLayout& Layout) { Pairs.Reserve(Number, Layout.SetLayout); }
	int32 AddUninitialized(const FScriptMapLayout& Layout) { return Pairs.AddUninitialized(Layout.SetLayout); }
	void Rehash(const FScriptMapLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash);

	int32 FindPairIndex(const void* Key, const FScriptMapLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash,
		TFunctionRef<bool(const void*, const void*)> KeyEqualityFn) const;
	uint8* FindValue(const void* Key, const FScriptMapLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash,
		TFunctionRef<bool(const void*, const void*)> KeyEqualityFn);
	void Add(const void* Key, const void* Value, const FScriptMapLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash,
		TFunctionRef<bool(const void*, const void*)> KeyEqualityFn, TFunctionRef<void(void*)> KeyConstructAndAssignFn,
		TFunctionRef<void(void*)> ValueConstructAndAssignFn, TFunctionRef<void(void*)> ValueAssignFn, TFunctionRef<void(void*)> DestructKeyFn,
		TFunctionRef<void(void*)> DestructValueFn);
	/** Returns the value of the key. If the key is missing, ConstructPairFn constructs it and its value. */
	void* FindOrAdd(const void* Key, const FScriptMapLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash,
		TFunctionRef<bool(const void*, const void*)> KeyEqualityFn, TFunctionRef<void(void*, void*)> ConstructPairFn);
	void MoveAssign(FScriptMap& Other, const FScriptMapLayout& Layout) { Pairs.MoveAssign(Other.Pairs, Layout.SetLayout); }

private:
	FScriptSet Pairs;
};
