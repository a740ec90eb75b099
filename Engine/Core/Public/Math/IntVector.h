/*
 * Componentwise integer arithmetic for pairs and triples. The pair can only be added, subtracted,
 * indexed and compared, while the triple also scales, divides, takes remainders and converts from
 * and to TVector. The compound operators go through the plain ones, so a change to a plain
 * operator reaches both. Results stay in IntType without a check for overflow; Size alone widens
 * its products first.
 */
#pragma once

#include "Math/Vector.h"

namespace UE::Math
{
	/** A pair of whole numbers. */
	template<typename IntType> struct TIntVector2
	{
		/* operator[] steps from X to Y in memory, so keep them adjacent and in this order. */
		IntType X, Y;

		/* X and Y stay unset in a plain declaration; the ForceInit constructor sets zeros. */
		TIntVector2() = default;
		constexpr TIntVector2(IntType InX, IntType InY)
			: X(InX)
			, Y(InY)
		{}
		explicit constexpr TIntVector2(IntType V)
			: X(V)
			, Y(V)
		{}
		explicit constexpr TIntVector2(EForceInit)
			: X(0)
			, Y(0)
		{}
		IntType& operator[](int32 Index) { return (&X)[Index]; }
		IntType operator[](int32 Index) const { return (&X)[Index]; }
		constexpr bool operator==(const TIntVector2&) const = default;
		constexpr TIntVector2 operator+(const TIntVector2& V) const { return TIntVector2(X + V.X, Y + V.Y); }
		constexpr TIntVector2 operator-(const TIntVector2& V) const { return TIntVector2(X - V.X, Y - V.Y); }
	};

	/** A point in space with whole numbers. */
	template<typename IntType> struct TIntVector3
	{
		/* Both index operators, [] and (), walk through memory from X, so these must stay adjacent
		   and in this order. The index is not checked and must lie between 0 and 2. */
		IntType X, Y, Z;

		TIntVector3() = default;
		constexpr TIntVector3(IntType InX, IntType InY, IntType InZ)
			: X(InX)
			, Y(InY)
			, Z(InZ)
		{}
		explicit constexpr TIntVector3(IntType V)
			: X(V)
			, Y(V)
			, Z(V)
		{}
		/** Cuts off the fractions. */
		explicit constexpr TIntVector3(const TVector<double>& V)
			: X((IntType)V.X)
			, Y((IntType)V.Y)
			, Z((IntType)V.Z)
		{}
		explicit constexpr TIntVector3(EForceInit)
			: X(0)
			, Y(0)
			, Z(0)
		{}

		static const TIntVector3 ZeroValue;

		IntType& operator[](int32 Index) { return (&X)[Index]; }
		IntType operator[](int32 Index) const { return (&X)[Index]; }
		IntType& operator()(int32 Index) { return (&X)[Index]; }
		IntType operator()(int32 Index) const { return (&X)[Index]; }
		constexpr bool operator==(const TIntVector3&) const = default;
		constexpr TIntVector3 operator+(const TIntVector3& V) const { return TIntVector3(X + V.X, Y + V.Y, Z + V.Z); }
		constexpr TIntVector3 operator-(const TIntVector3& V) const { return TIntVector3(X - V.X, Y - V.Y, Z - V.Z); }
		constexpr TIntVector3 operator*(IntType F) const { return TIntVector3(X * F, Y * F, Z * F); }
		/* Cuts towards zero, so -7 / 4 gives -1. F must not be 0. */
		constexpr TIntVector3 operator/(IntType F) const { return TIntVector3(X / F, Y / F, Z / F); }
		/* The remainder takes the sign of the component: -7 % 4 gives -3, not 1. Code that wraps
		   coordinates into a grid has to add F to negative results. */
		constexpr TIntVector3 operator%(IntType F) const { return TIntVector3(X % F, Y % F, Z % F); }
		TIntVector3& operator+=(const TIntVector3& V) { return *this = *this + V; }
		TIntVector3& operator-=(const TIntVector3& V) { return *this = *this - V; }
		TIntVector3& operator*=(IntType F) { return *this = *this * F; }
		TIntVector3& operator/=(IntType F) { return *this = *this / F; }
		constexpr bool IsZero() const { return X == 0 && Y == 0 && Z == 0; }
		constexpr IntType GetMax() const { return FMath::Max3(X, Y, Z); }
		constexpr IntType GetMin() const { return FMath::Min3(X, Y, Z); }
		/* The products are computed in 64 bits so that large 32-bit components do not overflow.
		   The root loses its fraction: (1, 1, 1) gives 1. */
		IntType Size() const { return (IntType)std::sqrt((double)(int64(X) * X + int64(Y) * Y + int64(Z) * Z)); }
		/* Counts the blocks of size D that cover V along each axis: (9, 8, 1) with D = 4 gives (3,
		   2, 1). */
		static TIntVector3 DivideAndRoundUp(const TIntVector3& V, IntType D)
		{
			return TIntVector3(FMath::DivideAndRoundUp(V.X, D), FMath::DivideAndRoundUp(V.Y, D), FMath::DivideAndRoundUp(V.Z, D));
		}

		FString ToString() const;
		bool InitFromString(const FString& Text);
		bool Serialize(FArchive& Ar)
		{
			Ar << *this;
			return true;
		}
	};

	/* Defined outside of the struct because a constexpr object of this type needs the complete
	   type. */
	template<typename IntType> inline constexpr TIntVector3<IntType> TIntVector3<IntType>::ZeroValue{ 0, 0, 0 };

	/* Large numbers may be rounded: a float holds each whole number exactly only up to 2^24. */
	template<typename T>
	template<typename IntType>
	TVector<T>::TVector(const TIntVector3<IntType>& V)
		: X((T)V.X)
		, Y((T)V.Y)
		, Z((T)V.Z)
	{}

	template<typename IntType> CORE_API uint32 GetTypeHash(const TIntVector2<IntType>& V);
	template<typename IntType> CORE_API uint32 GetTypeHash(const TIntVector3<IntType>& V);
	template<typename IntType> CORE_API FArchive& operator<<(FArchive& Ar, TIntVector2<IntType>& V);
	template<typename IntType> CORE_API FArchive& operator<<(FArchive& Ar, TIntVector3<IntType>& V);
}
