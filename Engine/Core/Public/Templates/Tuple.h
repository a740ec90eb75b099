/*
 * Stores a fixed list of values of different types, and compares, hashes and serializes them. The
 * general tuple inherits one TElement for each value, and Get picks the right base by its index.
 * Tuples of two values use a specialization with plain members instead, which also adds an order
 * and conversions between pair types. Hashing goes through GetTypeHashHelper, because a call to
 * GetTypeHash needs an overload for the type of each value.
 */
#pragma once

#include "Templates/TypeHash.h"
#include "Templates/UnrealTemplate.h"

template<typename... Types> struct TTuple;

namespace UE::Core::Private::Tuple
{
	// The index makes each base class different even if a type occurs twice: TTuple<int32, int32,
	// int32> has the bases TElement<int32, 0>, TElement<int32, 1> and TElement<int32, 2>.
	template<typename T, uint32 Index> struct TElement
	{
		TElement()
			: Value()
		{}
		// The requirement leaves copies of a TElement to the copy constructor, which this template
		// would otherwise beat for a source that is not const.
		template<typename Arg>
			requires(!std::is_same_v<std::remove_cvref_t<Arg>, TElement>)
		explicit TElement(Arg&& InValue)
			: Value(Forward<Arg>(InValue))
		{}
		T Value;
	};

	template<uint32 Index, typename T> T& Get(TElement<T, Index>& Element) { return Element.Value; }
	template<uint32 Index, typename T> const T& Get(const TElement<T, Index>& Element) { return Element.Value; }

	template<typename Indices, typename... Types> struct TStorage;
	template<uint32... Indices, typename... Types> struct TStorage<std::integer_sequence<uint32, Indices...>, Types...> : TElement<Types, Indices>...
	{
		TStorage() = default;
		// The unused int keeps this constructor apart from copying when there is a single
		// argument.
		template<typename... Args>
			requires(sizeof...(Args) == sizeof...(Types) && sizeof...(Args) > 0)
		explicit TStorage(int, Args&&... InArgs)
			: TElement<Types, Indices>(Forward<Args>(InArgs))...
		{}

		bool Equals(const TStorage& Other) const { return (true && ... && (Tuple::Get<Indices>(*this) == Tuple::Get<Indices>(Other))); }
		uint32 Hash() const
		{
			// The values are added from left to right, so their order affects the result. An empty
			// tuple hashes to 0.
			uint32 Result = 0;
			((Result = HashCombine(Result, GetTypeHashHelper(Tuple::Get<Indices>(*this)))), ...);
			return Result;
		}
	};
}

/** A fixed number of values of different types. A tuple of two values has the members Key and Value. */
template<typename... Types> struct TTuple : UE::Core::Private::Tuple::TStorage<std::make_integer_sequence<uint32, sizeof...(Types)>, Types...>
{
	using Super = UE::Core::Private::Tuple::TStorage<std::make_integer_sequence<uint32, sizeof...(Types)>, Types...>;

	TTuple() = default;
	template<typename... Args>
		requires(sizeof...(Args) == sizeof...(Types) && sizeof...(Args) > 0 && (... && std::is_constructible_v<Types, Args>))
	TTuple(Args&&... InArgs)
		: Super(0, Forward<Args>(InArgs)...)
	{}

	template<uint32 Index> auto& Get() { return UE::Core::Private::Tuple::Get<Index>(*this); }
	template<uint32 Index> const auto& Get() const { return UE::Core::Private::Tuple::Get<Index>(*this); }

	bool operator==(const TTuple& Other) const { return this->Equals(Other); }
	friend uint32 GetTypeHash(const TTuple& Tuple) { return Tuple.Hash(); }
};

template<typename KeyType, typename ValueType> struct TTuple<KeyType, ValueType>
{
	KeyType Key;
	ValueType Value;

	TTuple()
		: Key()
		, Value()
	{}
	// The default types let a caller pass a braced list such as {} for either value, from which no
	// type could be deduced.
	template<typename K = KeyType, typename V = ValueType>
		requires(std::is_constructible_v<KeyType, K &&> && std::is_constructible_v<ValueType, V &&>)
	TTuple(K&& InKey, V&& InValue)
		: Key(Forward<K>(InKey))
		, Value(Forward<V>(InValue))
	{}
	template<typename K, typename V>
		requires(!(std::is_same_v<K, KeyType> && std::is_same_v<V, ValueType>)
					&& std::is_constructible_v<KeyType, const K&> && std::is_constructible_v<ValueType, const V&>)
	TTuple(const TTuple<K, V>& Other)
		: Key(Other.Key)
		, Value(Other.Value)
	{}

	template<uint32 Index> auto& Get()
	{
		// Only the chosen branch is compiled, because Key and Value may differ in type and the
		// function can return only one.
		if constexpr (Index == 0)
			return (Key);
		else
			return (Value);
	}
	template<uint32 Index> const auto& Get() const
	{
		if constexpr (Index == 0)
			return (Key);
		else
			return (Value);
	}

	bool operator==(const TTuple& Other) const { return Key == Other.Key && Value == Other.Value; }
	// Compares Key first and Value only for equal keys, using nothing but the operator < of both
	// types. (1, 3) is less than (1, 5), because neither key is less and 3 < 5. (2, 0) is not less
	// than (1, 5), because 1 < 2 makes the second part false.
	bool operator<(const TTuple& Other) const { return Key < Other.Key || (!(Other.Key < Key) && Value < Other.Value); }
	friend uint32 GetTypeHash(const TTuple& Tuple) { return HashCombine(GetTypeHashHelper(Tuple.Key), GetTypeHashHelper(Tuple.Value)); }
};

template<typename KeyType, typename ValueType> using TPair = TTuple<KeyType, ValueType>;

template<uint32 Index, typename... Types> auto& get(TTuple<Types...>& Tuple) { return Tuple.template Get<Index>(); }
template<uint32 Index, typename... Types> auto&& get(TTuple<Types...>&& Tuple) { return MoveTemp(Tuple.template Get<Index>()); }
template<uint32 Index, typename... Types> const auto& get(const TTuple<Types...>& Tuple) { return Tuple.template Get<Index>(); }

// The need for IsLoading keeps this operator away from other uses of <<. Loading and saving share
// this code, so the order of Key and Value is part of the stored format.
template<typename K, typename V, typename ArchiveType>
	requires requires(ArchiveType& Ar) { Ar.IsLoading(); }
ArchiveType& operator<<(ArchiveType& Ar, TTuple<K, V>& Pair)
{
	Ar << Pair.Key;
	Ar << Pair.Value;
	return Ar;
}

// These allow structured bindings for tuples with more than two values.
template<typename A, typename B, typename C, typename... Types>
struct std::tuple_size<TTuple<A, B, C, Types...>> : std::integral_constant<std::size_t, sizeof...(Types) + 3>
{};
// Removes the reference that Get returns but keeps a const of the element type. Pairs need none of
// this, because structured bindings can use their public members directly.
template<std::size_t Index, typename A, typename B, typename C, typename... Types> struct std::tuple_element<Index, TTuple<A, B, C, Types...>>
{
	using type = std::remove_reference_t<decltype(std::declval<TTuple<A, B, C, Types...>&>().template Get<Index>())>;
};
