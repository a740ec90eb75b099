/*
 * Computes with four numbers whose operators treat W like the other components, while SizeSquared3
 * and GetSafeNormal leave it out. Construction from fewer values sets W to 1 by default, but Zero
 * and EForceInit set it to 0. The compound operators compute a whole new vector and then assign
 * it, so an operand may be the vector itself. The TVector constructor that takes this type follows
 * the struct, where its members are known.
 */
#pragma once

#include "Math/Vector2D.h"

namespace UE::Math
{
	/** Any four numbers, such as a point with its weight. */
	template<typename T> struct alignas(16) TVector4
	{
		using FReal = T;

		/* The index functions rely on this order without gaps, so index 0 is X and 3 is W. */
		T X, Y, Z, W;

		/* TVector4(5) is (5, 0, 0, 1), whereas TVector2(5) fills both components. Without
		   explicit, a single number would silently become a vector. */
		explicit constexpr TVector4(T InX = 0, T InY = 0, T InZ = 0, T InW = 1)
			: X(InX)
			, Y(InY)
			, Z(InZ)
			, W(InW)
		{}
		constexpr TVector4(const TVector<T>& V, T InW = 1)
			: X(V.X)
			, Y(V.Y)
			, Z(V.Z)
			, W(InW)
		{}
		constexpr TVector4(const TVector2<T>& XY, const TVector2<T>& ZW)
			: X(XY.X)
			, Y(XY.Y)
			, Z(ZW.X)
			, W(ZW.Y)
		{}
		TVector4(const FLinearColor& Color);
		explicit constexpr TVector4(EForceInit)
			: X(0)
			, Y(0)
			, Z(0)
			, W(0)
		{}
		template<typename U>
			requires(!std::is_same_v<T, U>)
		explicit constexpr TVector4(const TVector4<U>& V)
			: X((T)V.X)
			, Y((T)V.Y)
			, Z((T)V.Z)
			, W((T)V.W)
		{}

		static constexpr TVector4 Zero() { return TVector4(0, 0, 0, 0); }
		static constexpr TVector4 One() { return TVector4(1, 1, 1, 1); }

		T& operator[](int32 Index) { return (&X)[Index]; }
		T operator[](int32 Index) const { return (&X)[Index]; }
		T& Component(int32 Index) { return (&X)[Index]; }
		T Component(int32 Index) const { return (&X)[Index]; }
		void Set(T InX, T InY, T InZ, T InW)
		{
			X = InX;
			Y = InY;
			Z = InZ;
			W = InW;
		}
		constexpr TVector4 operator-() const { return TVector4(-X, -Y, -Z, -W); }
		/* W is added too: two points with a W of 1 give 2, and their difference gives 0. */
		constexpr TVector4 operator+(const TVector4& V) const { return TVector4(X + V.X, Y + V.Y, Z + V.Z, W + V.W); }
		constexpr TVector4 operator-(const TVector4& V) const { return TVector4(X - V.X, Y - V.Y, Z - V.Z, W - V.W); }
		constexpr TVector4 operator*(const TVector4& V) const { return TVector4(X * V.X, Y * V.Y, Z * V.Z, W * V.W); }
		constexpr TVector4 operator/(const TVector4& V) const { return TVector4(X / V.X, Y / V.Y, Z / V.Z, W / V.W); }
		constexpr TVector4 operator*(T F) const { return TVector4(X * F, Y * F, Z * F, W * F); }
		constexpr TVector4 operator/(T F) const { return *this * (T(1) / F); }
		TVector4& operator+=(const TVector4& V) { return *this = *this + V; }
		TVector4& operator-=(const TVector4& V) { return *this = *this - V; }
		TVector4& operator*=(const TVector4& V) { return *this = *this * V; }
		TVector4& operator*=(T F) { return *this = *this * F; }
		constexpr bool operator==(const TVector4& V) const { return X == V.X && Y == V.Y && Z == V.Z && W == V.W; }
		constexpr bool operator!=(const TVector4& V) const { return !(*this == V); }
		bool Equals(const TVector4& V, T Tolerance = UE_KINDA_SMALL_NUMBER) const
		{
			return std::fabs(X - V.X) <= Tolerance && std::fabs(Y - V.Y) <= Tolerance && std::fabs(Z - V.Z) <= Tolerance && std::fabs(W - V.W) <= Tolerance;
		}
		T SizeSquared3() const { return X * X + Y * Y + Z * Z; }
		T Size() const { return std::sqrt(SizeSquared()); }
		/* Includes W, and so does Size: (3, 4, 0, 1) gives 26 here but 25 in SizeSquared3. */
		T SizeSquared() const { return X * X + Y * Y + Z * Z + W * W; }
		/* Scales X, Y and Z to length 1 and clears W, so (3, 4, 0, 1) becomes (0.6, 0.8, 0, 0).
		   Tolerance limits the squared length, and a vector that does not exceed it gives four
		   zeros. */
		TVector4 GetSafeNormal(T Tolerance = UE_SMALL_NUMBER) const
		{
			const T S = SizeSquared3();
			return S > Tolerance ? TVector4(X, Y, Z, 0) * (T(1) / std::sqrt(S)) : Zero();
		}
		bool ContainsNaN() const { return !std::isfinite(X) || !std::isfinite(Y) || !std::isfinite(Z) || !std::isfinite(W); }

		FString ToString() const;
		bool InitFromString(const FString& Text);
		bool Serialize(FArchive& Ar)
		{
			Ar << *this;
			return true;
		}
	};

	/* Drops W without dividing by it, so (2, 4, 6, 2) becomes (2, 4, 6). */
	template<typename T>
	TVector<T>::TVector(const TVector4<T>& V)
		: X(V.X)
		, Y(V.Y)
		, Z(V.Z)
	{}

	template<typename T> CORE_API uint32 GetTypeHash(const TVector4<T>& V);
	template<typename T> CORE_API FArchive& operator<<(FArchive& Ar, TVector4<T>& V);
}
