/*
 * Stores the value in raw bytes together with the index of its type in the template list.
 * VisitValue turns this run-time index back into a static type, and copying, moving, comparing and
 * destroying rely on it. Set and Emplace build a new variant and move it into this one. The index
 * and the stored object must therefore change together.
 */
#pragma once

#include "Containers/ContainerAllocationPolicies.h"
#include "Templates/Invoke.h"

/* Tells the constructor which type to build, since template arguments of a constructor cannot be
   written out. */
template<typename T> struct TInPlaceType
{};

/** The type for a variant without a value. */
struct FEmptyVariantState
{
	bool operator==(const FEmptyVariantState&) const = default;
};

/** Holds one value of one of several types. A new variant holds a default value of the first type. */
template<typename T, typename... Ts> class TVariant
{
	static constexpr SIZE_T MaxSize()
	{
		/* Sizes of 4, 16 and 8 give 16. */
		SIZE_T Max = sizeof(T);
		((Max = Max < sizeof(Ts) ? sizeof(Ts) : Max), ...);
		return Max;
	}
	template<typename U> static constexpr SIZE_T FindIndex()
	{
		constexpr bool Matches[] = { std::is_same_v<U, T>, std::is_same_v<U, Ts>... };
		/* sizeof counts the entries because a bool takes one byte. If a type is listed twice, the
		   first position is found. */
		for (SIZE_T Index = 0; Index < sizeof(Matches); ++Index)
		{
			if (Matches[Index])
				return Index;
		}
		return SIZE_T(-1);
	}

public:
	template<typename U> static constexpr SIZE_T IndexOfType()
	{
		static_assert(FindIndex<U>() != SIZE_T(-1), "the variant does not know this type");
		return FindIndex<U>();
	}

	TVariant() { new (static_cast<void*>(Storage)) T(); }
	template<typename U, typename... ArgTypes>
	explicit TVariant(TInPlaceType<U>, ArgTypes&&... Args)
		: TypeIndex(uint8(IndexOfType<U>()))
	{
		new (static_cast<void*>(Storage)) U(Forward<ArgTypes>(Args)...);
	}
	TVariant(const TVariant& Other)
		: TypeIndex(Other.TypeIndex)
	{
		Other.VisitValue([this]<typename U>(const U& Value) { new (static_cast<void*>(Storage)) U(Value); });
	}
	/* Other keeps its index and a moved-from value, which its own destructor still destroys. */
	TVariant(TVariant&& Other)
		: TypeIndex(Other.TypeIndex)
	{
		Other.VisitValue([this]<typename U>(U& Value) { new (static_cast<void*>(Storage)) U(MoveTemp(Value)); });
	}
	~TVariant() { Destroy(); }
	/* Copies into a temporary first, so the old value is still intact while the copy is made. */
	TVariant& operator=(const TVariant& Other) { return this != &Other ? *this = TVariant(Other) : *this; }
	TVariant& operator=(TVariant&& Other)
	{
		if (this != &Other)
		{
			/* Must come first, because Destroy needs the old TypeIndex, which the constructor
			   below overwrites. */
			Destroy();
			new (this) TVariant(MoveTemp(Other));
		}
		return *this;
	}

	template<typename U> bool IsType() const { return TypeIndex == IndexOfType<U>(); }
	template<typename U> U& Get()
	{
		Check<U>();
		return *reinterpret_cast<U*>(Storage);
	}
	template<typename U> const U& Get() const
	{
		Check<U>();
		return *reinterpret_cast<const U*>(Storage);
	}
	template<typename U> const U& Get(const std::type_identity_t<U>& DefaultValue) const
	{
		return IsType<U>() ? *reinterpret_cast<const U*>(Storage) : DefaultValue;
	}
	template<typename U> U* TryGet() { return IsType<U>() ? reinterpret_cast<U*>(Storage) : nullptr; }
	template<typename U> const U* TryGet() const { return IsType<U>() ? reinterpret_cast<const U*>(Storage) : nullptr; }
	template<typename U> void Set(std::type_identity_t<U>&& Value) { *this = TVariant(TInPlaceType<U>(), MoveTempIfPossible(Value)); }
	template<typename U> void Set(const std::type_identity_t<U>& Value) { *this = TVariant(TInPlaceType<U>(), Value); }
	/* The new value is complete before the old one is destroyed, so Args may refer to the value
	   held now. */
	template<typename U, typename... ArgTypes> void Emplace(ArgTypes&&... Args) { *this = TVariant(TInPlaceType<U>(), Forward<ArgTypes>(Args)...); }
	SIZE_T GetIndex() const { return TypeIndex; }

	template<typename Functor> decltype(auto) VisitValue(Functor&& Func) { return VisitAs<0, T, Ts...>(Func, Storage); }
	/* The cast lets both overloads share VisitAs; the const types in the list make the value const
	   again for Func. */
	template<typename Functor> decltype(auto) VisitValue(Functor&& Func) const { return VisitAs<0, const T, const Ts...>(Func, const_cast<uint8*>(Storage)); }

	bool operator==(const TVariant& Other) const
	{
		return TypeIndex == Other.TypeIndex && VisitValue([&Other]<typename U>(const U& Value) { return Value == *reinterpret_cast<const U*>(Other.Storage); });
	}

private:
	/* Compares TypeIndex with one position after another. For three types and a TypeIndex of 2, it
	   passes 0 and 1 and then calls Func for the last type without a comparison. Func must return
	   the same type for every alternative. */
	template<SIZE_T Index, typename First, typename... Rest, typename Functor> decltype(auto) VisitAs(Functor&& Func, uint8* Data) const
	{
		if constexpr (sizeof...(Rest) > 0)
		{
			if (TypeIndex != Index)
				return VisitAs<Index + 1, Rest...>(Func, Data);
		}
		return Func(*reinterpret_cast<First*>(Data));
	}
	void Destroy()
	{
		VisitValue([]<typename U>(U& Value) { Value.~U(); });
	}
	template<typename U> void Check() const
	{
		if (UNLIKELY(!IsType<U>()))
			UE::Core::Private::OnInvalidIndex(IndexOfType<U>(), TypeIndex);
	}

	/* Takes the strictest alignment of the listed types. */
	alignas(T) alignas(Ts...) uint8 Storage[MaxSize()];
	/* Zero matches the default constructor, which builds a T. */
	uint8 TypeIndex = 0;
};

template<typename Functor, typename VariantType> decltype(auto) Visit(Functor&& Callable, VariantType&& Variant)
{
	return Variant.VisitValue(Forward<Functor>(Callable));
}
