/*
 * Supplies the rules by which TSet, and maps built on it, take the key out of an element, hash it
 * and compare it, all as static functions chosen at compile time.
 */
#pragma once

#include "Containers/ContainersFwd.h"
#include "Templates/TypeHash.h"
#include "Templates/UnrealTypeTraits.h"

/** Tells a set which part of an element is the key, and how to compare and hash keys. */
template<typename ElementType, typename InKeyType, bool bInAllowDuplicateKeys> struct BaseKeyFuncs
{
	using KeyType = InKeyType;
	using KeyInitType = typename TTypeTraits<InKeyType>::ConstPointerType;
	/* TSet::AddByHash skips its search if this is true, and RemoveByHash then looks for further
	   matches after the first. */
	static constexpr bool bAllowDuplicateKeys = bInAllowDuplicateKeys;
};

/* The whole element is the key. Elements that are equal by == must have the same GetTypeHash,
   because a set compares the hashes first and would otherwise miss the match. */
template<typename ElementType, bool bInAllowDuplicateKeys> struct DefaultKeyFuncs : BaseKeyFuncs<ElementType, ElementType, bInAllowDuplicateKeys>
{
	using KeyInitType = typename TTypeTraits<ElementType>::ConstPointerType;
	static FORCEINLINE const ElementType& GetSetKey(const ElementType& Element) { return Element; }
	static FORCEINLINE bool Matches(KeyInitType A, KeyInitType B) { return A == B; }
	static FORCEINLINE uint32 GetKeyHash(KeyInitType Key) { return GetTypeHash(Key); }
};

/** The same for the pairs of a map. */
template<typename KeyType, typename ValueType, bool bInAllowDuplicateKeys>
struct TDefaultMapKeyFuncs : BaseKeyFuncs<TPair<KeyType, ValueType>, KeyType, bInAllowDuplicateKeys>
{
	using KeyInitType = typename TTypeTraits<KeyType>::ConstPointerType;
	/* The value takes no part, so the pairs (3, 10) and (3, 20) count as the same element. */
	static FORCEINLINE const KeyType& GetSetKey(const TPair<KeyType, ValueType>& Element) { return Element.Key; }
	static FORCEINLINE bool Matches(KeyInitType A, KeyInitType B) { return A == B; }
	static FORCEINLINE uint32 GetKeyHash(KeyInitType Key) { return GetTypeHash(Key); }
};

template<typename KeyType, typename ValueType, bool bInAllowDuplicateKeys>
struct TDefaultMapHashableKeyFuncs : TDefaultMapKeyFuncs<KeyType, ValueType, bInAllowDuplicateKeys>
{};
