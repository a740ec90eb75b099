/*
 * Declares the containers and their default template arguments, so that headers can name these
 * types without including the definitions. A default argument may be given only once, which is why
 * definitions such as those of TArrayView and TBitArray leave it out.
 */
#pragma once

#include "CoreTypes.h"

template<int IndexSize> class TSizedDefaultAllocator;
using FDefaultAllocator = TSizedDefaultAllocator<32>;
using FDefaultAllocator64 = TSizedDefaultAllocator<64>;
class FDefaultSetAllocator;
class FDefaultBitArrayAllocator;
class FDefaultSparseArrayAllocator;

class FString;
class FName;
class FText;

template<typename T, typename Allocator = FDefaultAllocator> class TArray;
/* The 64-bit allocator has int64 as its SizeType, for arrays whose counts exceed int32. */
template<typename T> using TArray64 = TArray<T, FDefaultAllocator64>;
template<typename T, typename SizeType = int32> class TArrayView;
template<typename T, typename SizeType = int32> using TConstArrayView = TArrayView<const T, SizeType>;
template<typename T, typename Allocator = FDefaultSparseArrayAllocator> class TSparseArray;
template<typename Allocator = FDefaultBitArrayAllocator> class TBitArray;

template<typename... Types> struct TTuple;
/* An alias, so a pair is the same type as a TTuple of two types. */
template<typename KeyType, typename ValueType> using TPair = TTuple<KeyType, ValueType>;

template<typename ElementType, typename KeyType, bool bAllowDuplicateKeys = false> struct BaseKeyFuncs;
template<typename ElementType, bool bAllowDuplicateKeys = false> struct DefaultKeyFuncs;
template<typename KeyType, typename ValueType, bool bAllowDuplicateKeys> struct TDefaultMapHashableKeyFuncs;
template<typename KeyType, typename ValueType, bool bAllowDuplicateKeys> struct TDefaultMapKeyFuncs;

template<typename T, typename KeyFuncs = DefaultKeyFuncs<T>, typename Allocator = FDefaultSetAllocator> class TSet;
template<typename K, typename V, typename SetAllocator = FDefaultSetAllocator, typename KeyFuncs = TDefaultMapHashableKeyFuncs<K, V, false>> class TMap;
/* Its defaults differ from those of TMap only in the flag that allows duplicate keys. */
template<typename K, typename V, typename SetAllocator = FDefaultSetAllocator, typename KeyFuncs = TDefaultMapHashableKeyFuncs<K, V, true>> class TMultiMap;
