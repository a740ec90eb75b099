/*
 * Stores a rectangle as two corners and a validity flag, for bounds in two dimensions. It grows
 * from empty one point at a time through operator+=, and adding a rectangle or a list of points
 * comes down to that same operator. The measuring and testing methods use the corners alone and do
 * not read the flag.
 */
#pragma once

#include "Math/Vector2D.h"

namespace UE::Math
{
	/** An axis-aligned rectangle. */
	template<typename T> struct TBox2
	{
		TVector2<T> Min;
		TVector2<T> Max;
		uint8 bIsValid;

		TBox2()
			: TBox2(ForceInit)
		{}
		explicit constexpr TBox2(EForceInit)
			: Min(0, 0)
			, Max(0, 0)
			, bIsValid(0)
		{}
		constexpr TBox2(const TVector2<T>& InMin, const TVector2<T>& InMax)
			: Min(InMin)
			, Max(InMax)
			, bIsValid(1)
		{}
		TBox2(const TVector2<T>* Points, int32 Count)
			: TBox2(ForceInit)
		{
			for (int32 I = 0; I < Count; ++I)
			{
				*this += Points[I];
			}
		}
		template<typename ArrayType>
			requires requires(const ArrayType& A) {
				A.GetData();
				A.Num();
			}
		explicit TBox2(const ArrayType& Points)
			: TBox2(Points.GetData(), (int32)Points.Num())
		{}
		void Init() { *this = TBox2(ForceInit); }

		bool operator==(const TBox2& Other) const { return Min == Other.Min && Max == Other.Max; }
		TBox2& operator+=(const TVector2<T>& P)
		{
			/* While the flag is 0 the corners are placeholders, so the first point becomes both of
			   them. Both lines must read the flag before it is set below. */
			Min = bIsValid ? TVector2<T>::Min(Min, P) : P;
			Max = bIsValid ? TVector2<T>::Max(Max, P) : P;
			bIsValid = 1;
			return *this;
		}
		/* Adding two opposite corners covers the whole of Other, also if this rectangle is still
		   empty. An invalid Other is skipped, because its corners would count as real points. */
		TBox2& operator+=(const TBox2& Other) { return !Other.bIsValid ? *this : (*this += Other.Min) += Other.Max; }
		TBox2 operator+(const TVector2<T>& P) const { return TBox2(*this) += P; }
		TBox2 operator+(const TBox2& Other) const { return TBox2(*this) += Other; }
		TVector2<T> GetCenter() const { return (Min + Max) * T(0.5); }
		TVector2<T> GetExtent() const { return (Max - Min) * T(0.5); }
		TVector2<T> GetSize() const { return Max - Min; }
		T GetArea() const { return (Max.X - Min.X) * (Max.Y - Min.Y); }
		TBox2 ExpandBy(T W) const { return TBox2(Min - TVector2<T>(W, W), Max + TVector2<T>(W, W)); }
		TBox2 ShiftBy(const TVector2<T>& Offset) const { return TBox2(Min + Offset, Max + Offset); }
		/* Raises the point to Min and then lowers it to Max. For a rectangle from (0, 0) to (4,
		   4), the point (7, 2) gives (4, 2), at a squared distance of 9. */
		TVector2<T> GetClosestPointTo(const TVector2<T>& P) const { return TVector2<T>::Min(TVector2<T>::Max(P, Min), Max); }
		T ComputeSquaredDistanceToPoint(const TVector2<T>& P) const { return (GetClosestPointTo(P) - P).SizeSquared(); }
		/* Rectangles that only share an edge or a corner intersect, whereas IsInside leaves out
		   points on the edge. */
		bool Intersect(const TBox2& Other) const { return Min.X <= Other.Max.X && Other.Min.X <= Max.X && Min.Y <= Other.Max.Y && Other.Min.Y <= Max.Y; }
		bool IsInside(const TVector2<T>& P) const { return P.X > Min.X && P.X < Max.X && P.Y > Min.Y && P.Y < Max.Y; }
		bool IsInsideOrOn(const TVector2<T>& P) const { return P.X >= Min.X && P.X <= Max.X && P.Y >= Min.Y && P.Y <= Max.Y; }
		bool IsInside(const TBox2& Other) const { return IsInside(Other.Min) && IsInside(Other.Max); }

		FString ToString() const;
		bool Serialize(FArchive& Ar)
		{
			Ar << *this;
			return true;
		}
	};

	template<typename T> CORE_API FArchive& operator<<(FArchive& Ar, TBox2<T>& B);
}
