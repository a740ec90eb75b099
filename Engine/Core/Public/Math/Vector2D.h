/*
 * Computes with pairs of numbers. The lengths build on one another: Distance subtracts and calls
 * Size, which takes the root of SizeSquared, and Normalize stores what GetSafeNormal makes from
 * the same square. The named products forward to the operators | and ^. Definitions that need the
 * complete type follow the struct, among them the two constants and a constructor of TVector.
 */
#pragma once

#include "Math/Vector.h"

namespace UE::Math
{
	/** A point or direction in a plane. */
	template<typename T> struct TVector2
	{
		using FReal = T;

		/* The index functions count from the address of X, so Y must directly follow it. Index 0
		   is X, 1 is Y, and no other index is valid. */
		T X, Y;

		/* A plain declaration leaves X and Y without a value, while empty braces set both to 0. */
		TVector2() = default;
		constexpr TVector2(T InX, T InY)
			: X(InX)
			, Y(InY)
		{}
		explicit constexpr TVector2(T F)
			: X(F)
			, Y(F)
		{}
		template<typename IntType>
		TVector2(const TIntPoint<IntType>& V)
			: X((T)V.X)
			, Y((T)V.Y)
		{}
		explicit constexpr TVector2(EForceInit)
			: X(0)
			, Y(0)
		{}
		explicit constexpr TVector2(const TVector<T>& V)
			: X(V.X)
			, Y(V.Y)
		{}
		explicit TVector2(const TVector4<T>& V)
			: X(V.X)
			, Y(V.Y)
		{}
		template<typename U>
			requires(!std::is_same_v<T, U>)
		explicit constexpr TVector2(const TVector2<U>& V)
			: X((T)V.X)
			, Y((T)V.Y)
		{}

		static const TVector2 ZeroVector, UnitVector;
		static constexpr TVector2 Zero() { return TVector2(0, 0); }
		static constexpr TVector2 One() { return TVector2(1, 1); }

		T& operator[](int32 Index) { return (&X)[Index]; }
		T operator[](int32 Index) const { return (&X)[Index]; }
		T& Component(int32 Index) { return (&X)[Index]; }
		T Component(int32 Index) const { return (&X)[Index]; }
		void Set(T InX, T InY)
		{
			X = InX;
			Y = InY;
		}

		constexpr TVector2 operator+(const TVector2& V) const { return TVector2(X + V.X, Y + V.Y); }
		constexpr TVector2 operator-(const TVector2& V) const { return TVector2(X - V.X, Y - V.Y); }
		constexpr TVector2 operator*(const TVector2& V) const { return TVector2(X * V.X, Y * V.Y); }
		constexpr TVector2 operator/(const TVector2& V) const { return TVector2(X / V.X, Y / V.Y); }
		constexpr TVector2 operator-() const { return TVector2(-X, -Y); }
		/* The number is converted to T first, so an int or a double works with a float vector and
		   the result keeps its type. */
		template<typename U>
			requires std::is_arithmetic_v<U>
		constexpr TVector2 operator+(U F) const
		{
			return TVector2(X + (T)F, Y + (T)F);
		}
		template<typename U>
			requires std::is_arithmetic_v<U>
		constexpr TVector2 operator-(U F) const
		{
			return TVector2(X - (T)F, Y - (T)F);
		}
		template<typename U>
			requires std::is_arithmetic_v<U>
		constexpr TVector2 operator*(U F) const
		{
			return TVector2(X * (T)F, Y * (T)F);
		}
		template<typename U>
			requires std::is_arithmetic_v<U>
		constexpr TVector2 operator/(U F) const
		{
			/* One division serves both components, so the last digit may differ from that of X /
			   F. If F is 0, a component of 0 becomes NaN and other finite ones become infinite. */
			const T R = T(1) / (T)F;
			return TVector2(X * R, Y * R);
		}
		TVector2& operator+=(const TVector2& V)
		{
			X += V.X;
			Y += V.Y;
			return *this;
		}
		TVector2& operator-=(const TVector2& V)
		{
			X -= V.X;
			Y -= V.Y;
			return *this;
		}
		TVector2& operator*=(const TVector2& V)
		{
			X *= V.X;
			Y *= V.Y;
			return *this;
		}
		TVector2& operator/=(const TVector2& V)
		{
			X /= V.X;
			Y /= V.Y;
			return *this;
		}
		/* F is a copy, so V *= V.X scales both components by the old X. */
		template<typename U>
			requires std::is_arithmetic_v<U>
		TVector2& operator*=(U F)
		{
			X *= (T)F;
			Y *= (T)F;
			return *this;
		}
		template<typename U>
			requires std::is_arithmetic_v<U>
		TVector2& operator/=(U F)
		{
			return *this *= T(1) / (T)F;
		}
		constexpr T operator|(const TVector2& V) const { return X * V.X + Y * V.Y; }
		/* Gives the signed area between the vectors: (1, 0) ^ (0, 1) is 1, the swapped order gives
		   -1, and parallel vectors give 0. Like |, it binds more weakly than + and ==, so put it
		   in parentheses. */
		constexpr T operator^(const TVector2& V) const { return X * V.Y - Y * V.X; }
		constexpr T Dot(const TVector2& V) const { return *this | V; }
		static constexpr T DotProduct(const TVector2& A, const TVector2& B) { return A | B; }
		static constexpr T CrossProduct(const TVector2& A, const TVector2& B) { return A ^ B; }
		/* The result may equal neither input: (1, 5) and (3, 2) give (1, 2). */
		static constexpr TVector2 Min(const TVector2& A, const TVector2& B) { return TVector2(FMath::Min(A.X, B.X), FMath::Min(A.Y, B.Y)); }
		static constexpr TVector2 Max(const TVector2& A, const TVector2& B) { return TVector2(FMath::Max(A.X, B.X), FMath::Max(A.Y, B.Y)); }

		constexpr bool operator==(const TVector2& V) const { return X == V.X && Y == V.Y; }
		constexpr bool operator!=(const TVector2& V) const { return !(*this == V); }
		/** Returns whether both components are smaller. */
		constexpr bool operator<(const TVector2& V) const { return X < V.X && Y < V.Y; }
		/* Both components must agree, so (1, 5) and (2, 3) are neither smaller nor greater than
		   each other. These operators therefore give no order for sorting, and !(A < B) does not
		   mean A >= B. */
		constexpr bool operator>(const TVector2& V) const { return X > V.X && Y > V.Y; }
		constexpr bool operator<=(const TVector2& V) const { return X <= V.X && Y <= V.Y; }
		constexpr bool operator>=(const TVector2& V) const { return X >= V.X && Y >= V.Y; }
		/* The tolerance applies to each axis, not to the distance, and a difference equal to it
		   still passes. NaN in a component gives false. */
		bool Equals(const TVector2& V, T Tolerance = UE_KINDA_SMALL_NUMBER) const { return std::fabs(X - V.X) <= Tolerance && std::fabs(Y - V.Y) <= Tolerance; }
		bool IsNearlyZero(T Tolerance = UE_KINDA_SMALL_NUMBER) const { return std::fabs(X) <= Tolerance && std::fabs(Y) <= Tolerance; }
		constexpr bool IsZero() const { return X == 0 && Y == 0; }
		/* Infinite components count too. */
		bool ContainsNaN() const { return !std::isfinite(X) || !std::isfinite(Y); }

		T Size() const { return std::sqrt(SizeSquared()); }
		T Length() const { return Size(); }
		constexpr T SizeSquared() const { return X * X + Y * Y; }
		static T Distance(const TVector2& A, const TVector2& B) { return (A - B).Size(); }
		static constexpr T DistSquared(const TVector2& A, const TVector2& B) { return (A - B).SizeSquared(); }
		constexpr T GetMax() const { return FMath::Max(X, Y); }
		constexpr T GetMin() const { return FMath::Min(X, Y); }
		T GetAbsMax() const { return FMath::Max(std::fabs(X), std::fabs(Y)); }
		TVector2 GetAbs() const { return TVector2(std::fabs(X), std::fabs(Y)); }
		/* A component of 0 gives 1, so the result has no zeros. */
		TVector2 GetSignVector() const { return TVector2(X >= 0 ? 1 : -1, Y >= 0 ? 1 : -1); }
		/* Tolerance is compared with the squared length, so 0.01 rejects lengths up to 0.1.
		   Shorter vectors, and those with NaN, give zero instead of a division by a tiny root. For
		   (3, 4) the square is 25, the factor 0.2 and the result (0.6, 0.8). */
		TVector2 GetSafeNormal(T Tolerance = UE_SMALL_NUMBER) const
		{
			const T S = SizeSquared();
			return S > Tolerance ? *this * (T(1) / std::sqrt(S)) : Zero();
		}
		void Normalize(T Tolerance = UE_SMALL_NUMBER) { *this = GetSafeNormal(Tolerance); }
		TIntPoint<int32> IntPoint() const;

		FString ToString() const;
		bool InitFromString(const FString& Text);
		bool Serialize(FArchive& Ar)
		{
			Ar << *this;
			return true;
		}
		bool NetSerialize(FArchive& Ar, class UPackageMap* Map, bool& bOutSuccess)
		{
			Ar << *this;
			bOutSuccess = true;
			return true;
		}
	};

	template<typename T> inline constexpr TVector2<T> TVector2<T>::ZeroVector{ 0, 0 };
	template<typename T> inline constexpr TVector2<T> TVector2<T>::UnitVector{ 1, 1 };

	template<typename U, typename T>
		requires std::is_arithmetic_v<U>
	constexpr TVector2<T> operator*(U Scale, const TVector2<T>& V)
	{
		return V * Scale;
	}

	template<typename T>
	TVector<T>::TVector(const TVector2<T>& V, T InZ)
		: X(V.X)
		, Y(V.Y)
		, Z(InZ)
	{}

	template<typename T> CORE_API uint32 GetTypeHash(const TVector2<T>& V);
	template<typename T> CORE_API FArchive& operator<<(FArchive& Ar, TVector2<T>& V);
}
