/*
 * Integer arithmetic in the plane, which FIntRect uses for its corners. The plain operators build
 * new points, and the compound ones assign the result of the plain ones, so both forms give the
 * same numbers. No operation checks for overflow or for division by zero. Conversions from and to
 * floating-point vectors are defined here too, where the point is a complete type.
 */
#pragma once

#include "Math/Vector2D.h"

namespace UE::Math
{
	/** A point in a plane with whole numbers. */
	template<typename IntType> struct TIntPoint
	{
		IntType X, Y;

		/* Leaves X and Y unset in a plain declaration such as TIntPoint P; and an initialiser of
		   {} or ForceInit gives zeros. */
		TIntPoint() = default;
		constexpr TIntPoint(IntType InX, IntType InY)
			: X(InX)
			, Y(InY)
		{}
		explicit constexpr TIntPoint(IntType V)
			: X(V)
			, Y(V)
		{}
		explicit constexpr TIntPoint(EForceInit)
			: X(0)
			, Y(0)
		{}

		static const TIntPoint ZeroValue;

		/* Reaches Y as the element behind X, so the two must stay adjacent and in this order.
		   Index is not checked and must be 0 or 1. */
		IntType& operator[](int32 Index) { return (&X)[Index]; }
		IntType operator[](int32 Index) const { return (&X)[Index]; }
		constexpr bool operator==(const TIntPoint&) const = default;
		constexpr TIntPoint operator+(const TIntPoint& V) const { return TIntPoint(X + V.X, Y + V.Y); }
		constexpr TIntPoint operator-(const TIntPoint& V) const { return TIntPoint(X - V.X, Y - V.Y); }
		constexpr TIntPoint operator*(IntType F) const { return TIntPoint(X * F, Y * F); }
		/* Cuts towards zero: (-7, 7) / 2 gives (-3, 3). */
		constexpr TIntPoint operator/(IntType F) const { return TIntPoint(X / F, Y / F); }
		TIntPoint& operator+=(const TIntPoint& V) { return *this = *this + V; }
		TIntPoint& operator-=(const TIntPoint& V) { return *this = *this - V; }
		TIntPoint& operator*=(IntType F) { return *this = *this * F; }
		TIntPoint& operator/=(IntType F) { return *this = *this / F; }
		constexpr TIntPoint ComponentMin(const TIntPoint& V) const { return TIntPoint(FMath::Min(X, V.X), FMath::Min(Y, V.Y)); }
		constexpr TIntPoint ComponentMax(const TIntPoint& V) const { return TIntPoint(FMath::Max(X, V.X), FMath::Max(Y, V.Y)); }
		constexpr IntType GetMax() const { return FMath::Max(X, Y); }
		constexpr IntType GetMin() const { return FMath::Min(X, Y); }
		IntType Size() const { return (IntType)std::sqrt((double)SizeSquared()); }
		/* Widens before multiplying, since 100000 * 100000 does not fit into 32 bits. */
		constexpr int64 SizeSquared() const { return int64(X) * X + int64(Y) * Y; }
		/* (9, 8) with D = 4 gives (3, 2). */
		static TIntPoint DivideAndRoundUp(TIntPoint V, IntType D) { return TIntPoint(FMath::DivideAndRoundUp(V.X, D), FMath::DivideAndRoundUp(V.Y, D)); }

		FString ToString() const;
		bool InitFromString(const FString& Text);
		bool Serialize(FArchive& Ar)
		{
			Ar << *this;
			return true;
		}
	};

	template<typename IntType> inline constexpr TIntPoint<IntType> TIntPoint<IntType>::ZeroValue{ 0, 0 };

	template<typename T>
	template<typename IntType>
	TVector<T>::TVector(const TIntPoint<IntType>& V)
		: X((T)V.X)
		, Y((T)V.Y)
		, Z(0)
	{}
	template<typename T> TIntPoint<int32> TVector2<T>::IntPoint() const { return TIntPoint<int32>(FMath::RoundToInt32(X), FMath::RoundToInt32(Y)); }

	template<typename IntType> CORE_API uint32 GetTypeHash(const TIntPoint<IntType>& V);
	template<typename IntType> CORE_API FArchive& operator<<(FArchive& Ar, TIntPoint<IntType>& V);
}
