/*
 * Builds TMap and TMultiMap on a hash set of key-value pairs, where KeyFuncs supplies the hash of
 * a key. TMapBase passes calls on to its one member, Pairs, and turns a found pair into a pointer
 * or reference to its value. TMap adds checked lookup, merging and filtering; TMultiMap handles
 * several pairs with the same key by walking a key iterator. References and pointers to values
 * lead into the set's storage, so adding pairs may leave them stale.
 */
#pragma once

#include "Containers/Set.h"
#include "Templates/Tuple.h"

/** The common base of maps and multi maps: a set of pairs that are found by their key. */
template<typename InKeyType, typename InValueType, typename SetAllocator, typename KeyFuncs> class TMapBase
{
public:
	using KeyType = InKeyType;
	using ValueType = InValueType;
	using ElementType = TPair<KeyType, ValueType>;
	using ElementSetType = TSet<ElementType, KeyFuncs, SetAllocator>;
	using KeyInitType = typename KeyFuncs::KeyInitType;
	using KeyConstPointerType = KeyInitType;

	/* Puts key and value access on top of a set iterator. bConst makes the value and the pair
	   read-only. */
	template<typename SetIterator, bool bConst> class TPairIterator : public SetIterator
	{
	public:
		using SetIterator::SetIterator;
		TPairIterator(const SetIterator& It)
			: SetIterator(It)
		{}
		TPairIterator& operator++()
		{
			SetIterator::operator++();
			return *this;
		}
		/* Const in both variants, because the pair is filed under the hash of its key; a changed
		   key would no longer be found. */
		const KeyType& Key() const { return (**this).Key; }
		std::conditional_t<bConst, const ValueType, ValueType>& Value() const { return (**this).Value; }
		std::conditional_t<bConst, const ElementType, ElementType>& Pair() const { return **this; }
	};
	using TIterator = TPairIterator<typename ElementSetType::TIterator, false>;
	using TConstIterator = TPairIterator<typename ElementSetType::TConstIterator, true>;
	using TKeyIterator = TPairIterator<typename ElementSetType::TKeyIterator, false>;
	using TConstKeyIterator = TPairIterator<typename ElementSetType::TConstKeyIterator, true>;

	int32 Num() const { return Pairs.Num(); }
	bool IsEmpty() const { return Pairs.IsEmpty(); }
	int32 GetMaxIndex() const { return Pairs.GetMaxIndex(); }
	SIZE_T GetAllocatedSize() const { return Pairs.GetAllocatedSize(); }
	void Empty(int32 ExpectedNumElements = 0) { Pairs.Empty(ExpectedNumElements); }
	void Reset() { Pairs.Reset(); }
	void Shrink() { Pairs.Shrink(); }
	void Compact() { Pairs.Compact(); }
	void Reserve(int32 Number) { Pairs.Reserve(Number); }

	/** Adds a pair, or replaces the value if the key exists. */
	ValueType& Add(const KeyType& InKey, const ValueType& InValue) { return Emplace(InKey, InValue); }
	ValueType& Add(const KeyType& InKey, ValueType&& InValue) { return Emplace(InKey, MoveTempIfPossible(InValue)); }
	ValueType& Add(KeyType&& InKey, const ValueType& InValue) { return Emplace(MoveTempIfPossible(InKey), InValue); }
	ValueType& Add(KeyType&& InKey, ValueType&& InValue) { return Emplace(MoveTempIfPossible(InKey), MoveTempIfPossible(InValue)); }
	ValueType& Add(const KeyType& InKey) { return Emplace(InKey); }
	ValueType& Add(KeyType&& InKey) { return Emplace(MoveTempIfPossible(InKey)); }
	ValueType& Add(const ElementType& Pair) { return Emplace(Pair.Key, Pair.Value); }
	ValueType& Add(ElementType&& Pair) { return Emplace(MoveTemp(Pair.Key), MoveTemp(Pair.Value)); }
	/* The pair is built before the set is searched, so movable arguments are consumed even if the
	   key exists. FindOrAdd avoids this. */
	template<typename InitKeyType, typename InitValueType> ValueType& Emplace(InitKeyType&& InKey, InitValueType&& InValue)
	{
		return Pairs[Pairs.Add(ElementType(Forward<InitKeyType>(InKey), Forward<InitValueType>(InValue)))].Value;
	}
	template<typename InitKeyType> ValueType& Emplace(InitKeyType&& InKey) { return Emplace(Forward<InitKeyType>(InKey), ValueType()); }
	/* KeyHash must be what KeyFuncs::GetKeyHash gives for InKey, because lookups by key go by that
	   hash. */
	ValueType& AddByHash(uint32 KeyHash, const KeyType& InKey, const ValueType& InValue)
	{
		return Pairs[Pairs.AddByHash(KeyHash, ElementType(InKey, InValue))].Value;
	}

	int32 Remove(KeyConstPointerType InKey) { return Pairs.Remove(InKey); }
	template<typename ComparableKey> int32 RemoveByHash(uint32 KeyHash, const ComparableKey& Key) { return Pairs.RemoveByHash(KeyHash, Key); }

	ValueType* Find(KeyConstPointerType Key)
	{
		ElementType* Pair = Pairs.Find(Key);
		return Pair ? &Pair->Value : nullptr;
	}
	const ValueType* Find(KeyConstPointerType Key) const
	{
		const ElementType* Pair = Pairs.Find(Key);
		return Pair ? &Pair->Value : nullptr;
	}
	/* Key may have another type than KeyType, provided that KeyHash equals the hash of the
	   matching stored key and the two can be compared. */
	template<typename ComparableKey> ValueType* FindByHash(uint32 KeyHash, const ComparableKey& Key)
	{
		ElementType* Pair = Pairs.FindByHash(KeyHash, Key);
		return Pair ? &Pair->Value : nullptr;
	}
	template<typename ComparableKey> const ValueType* FindByHash(uint32 KeyHash, const ComparableKey& Key) const
	{
		const ElementType* Pair = Pairs.FindByHash(KeyHash, Key);
		return Pair ? &Pair->Value : nullptr;
	}
	bool Contains(KeyConstPointerType Key) const { return Pairs.Contains(Key); }
	/** Returns a copy of the key's value, or a default value if there is none. */
	ValueType FindRef(KeyConstPointerType Key) const
	{
		const ValueType* Value = Find(Key);
		return Value ? *Value : ValueType();
	}
	ValueType FindRef(KeyConstPointerType Key, ValueType DefaultValue) const
	{
		const ValueType* Value = Find(Key);
		return Value ? *Value : DefaultValue;
	}
	/** Returns the first key with this value, or null. Looks at all pairs. */
	const KeyType* FindKey(const ValueType& Value) const
	{
		for (const ElementType& Pair : Pairs)
		{
			if (Pair.Value == Value)
				return &Pair.Key;
		}
		return nullptr;
	}

	/* Keeps an existing value, where Add replaces it: if key A holds 1 in a TMap, FindOrAdd(A, 5)
	   returns the 1 and Add(A, 5) returns 5. */
	ValueType& FindOrAdd(const KeyType& Key) { return FindOrAddImpl(Key); }
	ValueType& FindOrAdd(KeyType&& Key) { return FindOrAddImpl(MoveTempIfPossible(Key)); }
	ValueType& FindOrAdd(const KeyType& Key, const ValueType& Value) { return FindOrAddImpl(Key, Value); }
	ValueType& FindOrAdd(const KeyType& Key, ValueType&& Value) { return FindOrAddImpl(Key, MoveTempIfPossible(Value)); }
	ValueType& FindOrAdd(KeyType&& Key, const ValueType& Value) { return FindOrAddImpl(MoveTempIfPossible(Key), Value); }
	ValueType& FindOrAdd(KeyType&& Key, ValueType&& Value) { return FindOrAddImpl(MoveTempIfPossible(Key), MoveTempIfPossible(Value)); }

	/* Lists one key for each pair, so a multi map repeats a key that has several values; GetKeys
	   does not. */
	template<typename OtherAllocator> void GenerateKeyArray(TArray<KeyType, OtherAllocator>& OutArray) const
	{
		OutArray.Empty(Num());
		for (const ElementType& Pair : Pairs)
			OutArray.Add(Pair.Key);
	}
	/* Walks the pairs in the same order as GenerateKeyArray, so the two arrays match index by
	   index if the map is not changed in between. */
	template<typename OtherAllocator> void GenerateValueArray(TArray<ValueType, OtherAllocator>& OutArray) const
	{
		OutArray.Empty(Num());
		for (const ElementType& Pair : Pairs)
			OutArray.Add(Pair.Value);
	}
	/** Each key is listed once. */
	template<typename OtherAllocator> int32 GetKeys(TArray<KeyType, OtherAllocator>& OutKeys) const
	{
		/* The set filters out repeated keys with the default key functions of TSet, not with the
		   KeyFuncs of this map. */
		TSet<KeyType> Seen;
		GetKeys(Seen);
		OutKeys.Reset();
		for (const KeyType& Key : Seen)
			OutKeys.Add(Key);
		return OutKeys.Num();
	}
	template<typename OtherKeyFuncs, typename OtherAllocator> int32 GetKeys(TSet<KeyType, OtherKeyFuncs, OtherAllocator>& OutKeys) const
	{
		OutKeys.Reset();
		for (const ElementType& Pair : Pairs)
		{
			if (!OutKeys.Contains(Pair.Key))
				OutKeys.Add(Pair.Key);
		}
		return OutKeys.Num();
	}

	/* With one value for each key, a search in one direction is enough: the counts are equal, so
	   if each pair here has a partner in Other, no pair of Other is left over. */
	bool OrderIndependentCompareEqual(const TMapBase& Other) const
	{
		if (Num() != Other.Num())
		{
			return false;
		}
		for (const ElementType& Pair : Pairs)
		{
			const ValueType* OtherValue = Other.Find(Pair.Key);
			if (!OtherValue || !(*OtherValue == Pair.Value))
				return false;
		}
		return true;
	}

	/* Sorts the pairs themselves, which changes the order of iteration. The predicate gets keys,
	   not pairs; TKeyPredicate takes them out. */
	template<typename Predicate> void KeySort(const Predicate& Pred) { Pairs.Sort(TKeyPredicate<Predicate>{ { Pred } }); }
	template<typename Predicate> void ValueSort(const Predicate& Pred) { Pairs.Sort(TValuePredicate<Predicate>{ { Pred } }); }
	template<typename Predicate> void ValueStableSort(const Predicate& Pred) { Pairs.StableSort(TValuePredicate<Predicate>{ { Pred } }); }

	bool IsValidId(FSetElementId Id) const { return Pairs.IsValidId(Id); }
	ElementType& Get(FSetElementId Id) { return Pairs[Id]; }
	const ElementType& Get(FSetElementId Id) const { return Pairs[Id]; }

	TIterator CreateIterator() { return TIterator(Pairs); }
	TConstIterator CreateConstIterator() const { return TConstIterator(Pairs); }
	TKeyIterator CreateKeyIterator(KeyInitType Key) { return TKeyIterator(Pairs, Key); }
	TConstKeyIterator CreateConstKeyIterator(KeyInitType Key) const { return TConstKeyIterator(Pairs, Key); }
	TIterator begin() { return Pairs.begin(); }
	TConstIterator begin() const { return Pairs.begin(); }
	TIterator end() { return Pairs.end(); }
	TConstIterator end() const { return Pairs.end(); }

protected:
	TMapBase() = default;

	/* Serves all FindOrAdd overloads. Key and Args are forwarded only if the key is missing, so a
	   caller's movable value stays untouched when the key exists. */
	template<typename InitKeyType, typename... ArgsType> ValueType& FindOrAddImpl(InitKeyType&& Key, ArgsType&&... Args)
	{
		/* The hash is computed once and used for both the search and the insertion. */
		const uint32 Hash = KeyFuncs::GetKeyHash(Key);
		if (ElementType* Pair = Pairs.FindByHash(Hash, Key))
		{
			return Pair->Value;
		}
		int32 Index;
		/* Without a value argument a default value is built, and only on this path, so that
		   finding an existing key costs no construction. */
		if constexpr (sizeof...(Args) == 0)
			Index = Pairs.InsertNew(Hash, Forward<InitKeyType>(Key), ValueType());
		else
			Index = Pairs.InsertNew(Hash, Forward<InitKeyType>(Key), Forward<ArgsType>(Args)...);
		/* The first Value is the pair in the slot, the second the value of that pair. */
		return Pairs.GetSlots()[Index].Value.Value;
	}

	template<typename Predicate> struct TKeyPredicate
	{
		UE::Core::Private::TSortPredicate<KeyType, Predicate> IsLess;
		bool operator()(const ElementType& A, const ElementType& B) const { return IsLess(A.Key, B.Key); }
	};
	template<typename Predicate> struct TValuePredicate
	{
		UE::Core::Private::TSortPredicate<ValueType, Predicate> IsLess;
		bool operator()(const ElementType& A, const ElementType& B) const { return IsLess(A.Value, B.Value); }
	};

	ElementSetType Pairs;
};

/** A map with one value for each key. Iteration follows the order of insertion, as long as nothing was removed. */
template<typename KeyType, typename ValueType, typename SetAllocator, typename KeyFuncs>
class TMap : public TMapBase<KeyType, ValueType, SetAllocator, KeyFuncs>
{
	using Super = TMapBase<KeyType, ValueType, SetAllocator, KeyFuncs>;

public:
	using typename Super::KeyConstPointerType;
	using ElementType = TPair<KeyType, ValueType>;

	TMap() = default;
	/* If a key occurs twice in the list, the later value wins: { A, 1 }, { A, 2 } leaves A with 2. */
	TMap(std::initializer_list<ElementType> InitList) { Append(InitList); }
	TMap& operator=(std::initializer_list<ElementType> InitList)
	{
		this->Reset();
		Append(InitList);
		return *this;
	}
	/* Only for maps with another allocator or other key functions; the same type is left to the
	   implicit copy constructor. Pairs are added one by one, because the other map may hash keys
	   differently. */
	template<typename OtherAllocator, typename OtherKeyFuncs>
		requires(!std::is_same_v<TMap<KeyType, ValueType, OtherAllocator, OtherKeyFuncs>, TMap>)
	TMap(const TMap<KeyType, ValueType, OtherAllocator, OtherKeyFuncs>& Other)
	{
		Append(Other);
	}

	/* For keys that must exist: a missing one is reported through OnMissingKey. Use Find if the
	   key may be absent. */
	ValueType& FindChecked(KeyConstPointerType Key)
	{
		ValueType* Value = this->Find(Key);
		CheckFound(Value);
		return *Value;
	}
	const ValueType& FindChecked(KeyConstPointerType Key) const
	{
		const ValueType* Value = this->Find(Key);
		CheckFound(Value);
		return *Value;
	}
	/* Does not add a missing key, unlike the operator of std::map. */
	ValueType& operator[](KeyConstPointerType Key) { return FindChecked(Key); }
	const ValueType& operator[](KeyConstPointerType Key) const { return FindChecked(Key); }

	bool RemoveAndCopyValue(KeyConstPointerType Key, ValueType& OutRemovedValue)
	{
		const FSetElementId Id = this->Pairs.FindId(Key);
		if (!Id.IsValidId())
		{
			return false;
		}
		/* The value must be moved out before Remove destroys the pair; the Id saves a second
		   search. */
		OutRemovedValue = MoveTemp(this->Pairs[Id].Value);
		this->Pairs.Remove(Id);
		return true;
	}

	template<typename Predicate> TMap FilterByPredicate(Predicate Pred) const
	{
		TMap Result;
		for (const ElementType& Pair : *this)
		{
			if (Pred(Pair))
				Result.Add(Pair);
		}
		return Result;
	}

	void Append(std::initializer_list<ElementType> InitList)
	{
		/* An upper bound, since keys may occur on both sides: 3 pairs here and 4 in the list
		   reserve 7, though one shared key leaves 6. */
		this->Reserve(this->Num() + int32(InitList.size()));
		for (const ElementType& Pair : InitList)
			this->Add(Pair);
	}
	template<typename OtherAllocator, typename OtherKeyFuncs> void Append(const TMap<KeyType, ValueType, OtherAllocator, OtherKeyFuncs>& Other)
	{
		this->Reserve(this->Num() + Other.Num());
		for (const ElementType& Pair : Other)
			this->Add(Pair);
	}
	template<typename OtherAllocator, typename OtherKeyFuncs> void Append(TMap<KeyType, ValueType, OtherAllocator, OtherKeyFuncs>&& Other)
	{
		this->Reserve(this->Num() + Other.Num());
		for (ElementType& Pair : Other)
			this->Add(MoveTemp(Pair));
		/* The pairs of Other have been moved from, so their keys may no longer fit the hashes they
		   are filed under; Other is emptied before it can be used again. */
		Other.Reset();
	}

private:
	static void CheckFound(const void* Found)
	{
		if (UNLIKELY(!Found))
		{
			UE::Core::Private::OnMissingKey();
		}
	}
};

/** A map with any number of values for each key. */
template<typename KeyType, typename ValueType, typename SetAllocator, typename KeyFuncs>
class TMultiMap : public TMapBase<KeyType, ValueType, SetAllocator, KeyFuncs>
{
	using Super = TMapBase<KeyType, ValueType, SetAllocator, KeyFuncs>;

public:
	using typename Super::KeyConstPointerType;
	using ElementType = TPair<KeyType, ValueType>;

	TMultiMap() = default;
	TMultiMap(std::initializer_list<ElementType> InitList)
	{
		for (const ElementType& Pair : InitList)
			this->Add(Pair);
	}

	/** The newest value comes first, unless the caller asks for the order of insertion. */
	template<typename OtherAllocator> void MultiFind(KeyConstPointerType Key, TArray<ValueType, OtherAllocator>& OutValues, bool bMaintainOrder = false) const
	{
		/* Values already in OutValues stay in front and are not reversed. With one old value and
		   three found, First is 1: entries 1 and 3 are swapped and entry 2 stays. */
		const int32 First = OutValues.Num();
		for (auto It = this->CreateConstKeyIterator(Key); It; ++It)
			OutValues.Add(It.Value());
		if (bMaintainOrder)
		{
			for (int32 A = First, B = OutValues.Num() - 1; A < B; ++A, --B)
				OutValues.Swap(A, B);
		}
	}
	/* Unique means the combination of key and value: with A holding 1, adding A and 1 returns the
	   existing value, while A and 2 adds a second pair. */
	ValueType& AddUnique(const KeyType& InKey, const ValueType& InValue)
	{
		ValueType* Found = FindPair(InKey, InValue);
		return Found ? *Found : this->Add(InKey, InValue);
	}
	ValueType* FindPair(KeyConstPointerType InKey, const ValueType& InValue)
	{
		for (auto It = this->CreateKeyIterator(InKey); It; ++It)
		{
			if (It.Value() == InValue)
				return &It.Value();
		}
		return nullptr;
	}
	const ValueType* FindPair(KeyConstPointerType InKey, const ValueType& InValue) const { return const_cast<TMultiMap*>(this)->FindPair(InKey, InValue); }

	using Super::Remove;
	int32 Remove(KeyConstPointerType InKey, const ValueType& InValue) { return RemovePairs(InKey, InValue, false); }
	int32 RemoveSingle(KeyConstPointerType InKey, const ValueType& InValue) { return RemovePairs(InKey, InValue, true); }

	using Super::Num;
	int32 Num(KeyConstPointerType Key) const
	{
		int32 Count = 0;
		for (auto It = this->CreateConstKeyIterator(Key); It; ++It)
			++Count;
		return Count;
	}

	/* Does not look for pairs that are already here: appending { A, 1 } to a map with the same
	   pair leaves it twice. */
	template<typename OtherAllocator, typename OtherKeyFuncs> void Append(const TMultiMap<KeyType, ValueType, OtherAllocator, OtherKeyFuncs>& Other)
	{
		for (const ElementType& Pair : Other)
			this->Add(Pair);
	}

private:
	int32 RemovePairs(KeyConstPointerType InKey, const ValueType& InValue, bool bOne)
	{
		int32 NumRemoved = 0;
		for (auto It = this->CreateKeyIterator(InKey); It; ++It)
		{
			if (It.Value() == InValue)
			{
				It.RemoveCurrent();
				++NumRemoved;
				/* Stops before the iterator is advanced, so at most one pair goes even if equal
				   ones follow. */
				if (bOne)
					break;
			}
		}
		return NumRemoved;
	}
};

template<typename K, typename V, typename A, typename F> FArchive& operator<<(FArchive& Ar, TMap<K, V, A, F>& Map)
{
	/* The lambda passes each pair it gets to Add, so it is hashed and placed like a pair added by
	   hand. */
	UE::Core::Private::SerializeHashed<TPair<K, V>>(Ar, Map, [&Map](TPair<K, V>&& Pair) { Map.Add(MoveTemp(Pair)); });
	return Ar;
}
template<typename K, typename V, typename A, typename F> FArchive& operator<<(FArchive& Ar, TMultiMap<K, V, A, F>& Map)
{
	UE::Core::Private::SerializeHashed<TPair<K, V>>(Ar, Map, [&Map](TPair<K, V>&& Pair) { Map.Add(MoveTemp(Pair)); });
	return Ar;
}

template<typename K, typename V, typename A, typename F> struct TIsZeroConstructType<TMap<K, V, A, F>>
{
	/* Pairs is the only data of a map, and an empty set consists of zeros, so cleared memory is a
	   valid empty map. */
	static constexpr bool Value = true;
};
